import { markdownLanguage } from '@codemirror/lang-markdown';
import { Language } from '@codemirror/language';
import type { Extension } from '@codemirror/state';

/**
 * What surprises in a note stays plain text: a line over a dash as a heading, an indented line as code, markup, tables and
 * small raised or lowered letters.
 */
const LEFT_OUT = [
  'SetextHeading',
  'IndentedCode',
  'HTMLBlock',
  'HTMLTag',
  'LinkReference',
  'Table',
  'Subscript',
  'Superscript',
  'Emoji',
];

/** A paragraph is read anew with each key. What lies further in it, in characters, stays plain text. */
const FURTHEST = 50_000;

interface Inline {
  readonly offset: number;
  readonly end: number;
}

const plainFarOff = {
  name: 'PlainFarOff',
  before: 'Escape',
  parse: ({ offset, end }: Inline, _: number, at: number): number => (at - offset < FURTHEST ? -1 : end),
};

type Configurable = typeof markdownLanguage.parser & {
  configure(change: { remove: readonly string[]; parseInline: unknown[] }): typeof markdownLanguage.parser;
};

export const noteParser = (markdownLanguage.parser as Configurable).configure({
  remove: LEFT_OUT,
  parseInline: [plainFarOff],
});

export const noteMarkdown: Extension = new Language(markdownLanguage.data, noteParser, [], 'markdown').extension;
