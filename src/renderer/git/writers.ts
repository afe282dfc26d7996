import { parseWriters, type GitWriter } from '../../shared/git.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { remember, remembered } from '../base/remember.ts';

const KEY = 'gitWriter';
const keyOf = ({ provider, model }: GitWriter): string => `${provider}:${model}`;

let known: readonly GitWriter[] | null = null;

/** The models that can write messages. The engine is asked once in a window's life. */
export async function loadWriters(api: EngineApi): Promise<readonly GitWriter[]> {
  if (known) return known;
  const reply = await api.request('git.writers', {});
  return (known = 'ok' in reply ? parseWriters(reply.ok) : []);
}

/** The person's choice, else the first. */
export const chosenWriter = (): GitWriter | null =>
  known?.find((writer) => keyOf(writer) === remembered(KEY)) ?? known?.[0] ?? null;

export const chooseWriter = (writer: GitWriter): void => remember(KEY, keyOf(writer));

export const writerName = (writer: GitWriter | null): string =>
  writer ? `${writer.provider === 'codex' ? 'Codex' : 'Claude'} · ${writer.name}` : 'Claude · Haiku';
