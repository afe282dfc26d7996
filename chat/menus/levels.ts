// The agent's present model, and how much it may think.
import type { ChatModel } from '../../src/shared/chat.ts';
import { ULTRA } from '../names.ts';
import { state } from '../state.ts';

export const currentModel = (): ChatModel | undefined => {
  const { models, currentModel: value } = state.info;
  return models?.find((model) => model.value === value);
};

/**
 * The ultracode flag wins over whatever effort is set beside it.
 */
export const currentEffort = (): string | undefined => (state.info.ultracode ? 'ultracode' : state.info.effort);

/** Lowest first. */
export function effortLevels(): readonly string[] {
  const { agent = 'claude', effort, ultracode, ultracodeAvailable } = state.info;
  const model = currentModel();
  // A known model decides its own levels, even if it has none. Without one, the effort in use is
  // the only level, unless it belongs to ULTRA.
  const own = model ? (model.efforts ?? []) : effort && !ULTRA.has(effort) ? [effort] : [];
  return agent === 'claude' && (ultracode || ultracodeAvailable) ? [...own, 'ultracode'] : own;
}
