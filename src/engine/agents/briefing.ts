// What every agent on this computer is told at its start, since nobody else tells it that `kest` exists. It is a part of every
// question to its model, so it stays short; the commands explain themselves.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { CodingAgent } from '../../shared/coding-agents.ts';

/** On one line: it stands among the arguments of a process, which are listed line by line. */
export const BRIEFING = [
  'You run in a card on the canvas of Kestrun, where the person works with you.',
  'With the command `kest` you use what else stands there:',
  '`kest card` the notes, files, shells and other agents that a cable joins to your card,',
  '`kest portal` the web pages joined to it, `kest draw` the drawings of the workspace.',
  'Each of them alone prints its help; `kest card list` tells what is joined to you now.',
  'When the person speaks of the note, the shell, the page or the drawing, they most likely mean these.',
  'Prefer a joined shell for what they want to watch, such as a server or a long test:',
  'they see all that you run in it.',
].join(' ');

/** Codex's sandbox keeps its commands from the engine, and finding that out costs a question each time. */
const SANDBOX = ' Run `kest` with escalated permissions: without them it reaches nothing.';

/**
 * The options with which an agent is told. Codex takes one such text, so the person's own, in its folder, keeps its place. The
 * other agents have no way to be told without a message that they would answer.
 */
export async function briefed(agent: CodingAgent, text: string, codexFolder: () => Promise<string>): Promise<string[]> {
  if (agent === 'claude') return ['--append-system-prompt', text];
  if (agent !== 'codex') return [];
  const settings = await readFile(join(await codexFolder(), 'config.toml'), 'utf8').catch(() => '');
  if (/^\s*developer_instructions\s*=/m.test(settings)) return [];
  return ['-c', `developer_instructions=${JSON.stringify(text + SANDBOX)}`];
}
