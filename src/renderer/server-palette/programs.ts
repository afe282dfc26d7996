import { choiceInfo } from '../agents/choices.ts';

/** What the palette opens on a machine, and the keys for it. */
export const PROGRAMS = [
  { program: 'shell', keys: '↩' },
  { program: 'claude', keys: 'Ctrl↩' },
  { program: 'codex', keys: 'Alt↩' },
] as const;

export type Program = (typeof PROGRAMS)[number]['program'];

export const programLabel = (program: Program): string => choiceInfo(program).label;
