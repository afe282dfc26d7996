// What every agent is told at its start, since nobody else tells it that `kest` exists. It is a part of every
// question to its model, so it stays short; the commands explain themselves.
import { mustBeTold, type CodingAgent } from '../../shared/coding-agents.ts';
import type { Role, TerminalSpec } from '../../shared/workspace.ts';

/** On one line: it stands among the arguments of a process, which are listed line by line. */
const BRIEFING = [
  'You run in a card on the canvas of Kestrun, where the person works with you.',
  'With the command `kest` you use what else stands there:',
  '`kest card` the notes, files, shells and other agents that a cable joins to your card,',
  '`kest portal` the web pages joined to it, `kest draw` the drawings of the workspace.',
  'Each of them alone prints its help; `kest card list` tells what is joined to you now.',
  'When the person speaks of the note, the shell, the page or the drawing, they most likely mean these.',
  'Prefer a joined shell for what they want to watch, such as a server or a long test:',
  'they see all that you run in it.',
].join(' ');

/** On a server, where the person must agree first. */
const AFAR = [
  'You run in a card on the canvas of Kestrun, where the person works with you.',
  'With the command `kest card` you use the notes, files, shells and other agents that a cable joins to your card.',
  'Alone it prints its help; `kest card list` tells what is joined to you now. The person may be asked first.',
].join(' ');

/** A Maestro's task as one. */
export const MAESTRO = [
  'You are a Maestro: you may split your task among agents that you recruit with `kest team`,',
  'each in a card beside yours. Do so when parts of it can be done at the same time, else work alone.',
].join(' ');

export const ofRole = ({ name, instructions }: Role): string =>
  [`Your role is "${name}".`, instructions].join(' ').replace(/\s+/g, ' ').trim();

/** All that a card's agent is told. */
export const briefingFor = ({ maestro, role, target }: Pick<TerminalSpec, 'maestro' | 'role' | 'target'>): string =>
  [target.kind === 'local' ? BRIEFING : AFAR, maestro && MAESTRO, role && ofRole(role)].filter(Boolean).join(' ');

/** Codex's sandbox keeps its commands from the engine, and finding that out costs a question each time. */
const SANDBOX = ' Run `kest` with escalated permissions: without them it reaches nothing.';

/**
 * The options with which an agent is told. Codex takes one such text, so the person's own, in its folder, keeps its place. The
 * others learn it by a message, which the person sends them with a button (`terminal.brief`).
 */
export async function briefed(
  agent: CodingAgent,
  text: string,
  codexSettings: () => Promise<string>,
): Promise<string[]> {
  if (agent === 'claude') return ['--append-system-prompt', text];
  if (mustBeTold(agent)) return [];
  if (/^\s*developer_instructions\s*=/m.test(await codexSettings())) return [];
  return ['-c', `developer_instructions=${JSON.stringify(text + SANDBOX)}`];
}
