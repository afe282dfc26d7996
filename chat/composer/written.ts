// What a text in the message box asks for, besides being said to the agent.

/** What follows "!": a command for the card's machine. */
export const shellCommand = (text: string): string | null => /^\s*!([^]*)$/.exec(text)?.[1]!.trim() ?? null;

/** What follows "/btw"; empty when nothing does. */
export const sideQuestion = (text: string): string => /^\s*\/btw\s([^]*)$/.exec(text)?.[1]!.trim() ?? '';

/** The name of a command that stands alone. */
export const wholeCommand = (text: string): string | null => /^\/(\S+)$/.exec(text.trim())?.[1] ?? null;
