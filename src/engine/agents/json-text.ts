// Texts out of lines of JSON that may have been cut off anywhere.
import { withoutLead } from '../chat/from-agent.ts';

/** The first text under one of these names. */
export function textIn(line: string, ...names: readonly string[]): string | null {
  const [, written] = new RegExp(`"(?:${names.join('|')})": ?"((?:[^"\\\\]|\\\\.)*)`).exec(line) ?? [];
  return written === undefined ? null : unescaped(written);
}

/** Without the person's own commands and what they printed, which came to the agent with their words. */
export const withoutCommands = (line: string): string =>
  line.replace(/"text": ?"<bash-(?:input|stdout)>(?:[^"\\]|\\.)*"/g, '"":""');

function unescaped(written: string): string {
  try {
    return JSON.parse(`"${written.replace(/\\u[0-9a-fA-F]{0,3}$/, '')}"`) as string;
  } catch {
    return written;
  }
}

const LONGEST_TITLE = 200;

/** One line, not too long. */
export function titleOf(text: string): string {
  const line = withoutLead(text).replace(/\s+/g, ' ').trim();
  return line.length > LONGEST_TITLE ? `${line.slice(0, LONGEST_TITLE - 1).trimEnd()}…` : line;
}

const FENCE_OR_HEADING = /^ *(```.*|#{1,6} )/gm;
const EMPHASIS_OR_CODE = /(\*\*|`)(?=\S)([^*`\n]+)(?<=\S)\1/g;

/** What an agent said, as a plain line: outside its chat the marks of its markdown only disturb. */
export const saidLine = (text: string): string =>
  titleOf(text.replace(FENCE_OR_HEADING, '').replace(EMPHASIS_OR_CODE, '$2'));
