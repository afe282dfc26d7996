import type { EngineReply } from '../../shared/protocol.ts';

/** The window's way to the engine. A refusal, a lost link or a time-out answers `err`; none of them rejects. */
export interface EngineApi {
  request(method: string, params: unknown): Promise<EngineReply>;
}
