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

type Configurable = typeof markdownLanguage.parser & {
  configure(change: { remove: readonly string[] }): typeof markdownLanguage.parser;
};

const parser = (markdownLanguage.parser as Configurable).configure({ remove: LEFT_OUT });

export const noteMarkdown: Extension = new Language(markdownLanguage.data, parser, [], 'markdown').extension;
