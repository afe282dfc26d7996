// What the editor of a file and the view of its diff have in common.
import { history, historyKeymap, indentWithTab, defaultKeymap } from '@codemirror/commands';
import { bracketMatching, indentOnInput, indentUnit, syntaxHighlighting } from '@codemirror/language';
import { highlightSelectionMatches, search, searchKeymap } from '@codemirror/search';
import { EditorState, type Extension } from '@codemirror/state';
import {
  drawSelection,
  EditorView,
  highlightActiveLine,
  highlightActiveLineGutter,
  highlightSpecialChars,
  keymap,
  rectangularSelection,
} from '@codemirror/view';
import { colors } from './colors.ts';
import { findPanel } from './find-panel.ts';
import { t } from './texts.ts';

/** To read, mark and search. */
export const reading: Extension = [
  // Only these end a line: the window asks for the file's own line ends on a save, and any other stays as it stands.
  EditorState.lineSeparator.of('\n'),
  EditorView.clipboardInputFilter.of((text) => text.replace(/\r\n?/g, '\n')),
  highlightSpecialChars(),
  drawSelection(),
  rectangularSelection(),
  highlightSelectionMatches({ minSelectionLength: 2 }),
  syntaxHighlighting(colors),
  search({ top: true, createPanel: findPanel }),
  keymap.of(searchKeymap),
  EditorView.contentAttributes.of({ 'aria-label': t('Arquivo') }),
  EditorView.contentAttributes.of({ spellcheck: 'false', autocorrect: 'off', autocapitalize: 'off' }),
];

export const editing: Extension = [
  history(),
  indentOnInput(),
  bracketMatching(),
  highlightActiveLine(),
  highlightActiveLineGutter(),
  keymap.of([...defaultKeymap, ...historyKeymap, indentWithTab]),
];

const LOOKED_AT = 400;

/** New lines are indented as the others are. */
export function indentationOf(lines: Iterable<string>): Extension {
  const counts = new Map<string, number>();
  let last = 0;
  let number = 0;
  for (const line of lines) {
    if (++number > LOOKED_AT) break;
    const [blank = ''] = /^[\t ]*/.exec(line)!;
    if (blank.length === line.length) continue;
    const unit = blank.startsWith('\t') ? '\t' : ' '.repeat(Math.abs(blank.length - last));
    last = blank.startsWith('\t') ? 0 : blank.length;
    if (unit === '\t' || unit.length > 1) counts.set(unit, (counts.get(unit) ?? 0) + 1);
  }
  const [most] = [...counts].toSorted(([, one], [, other]) => other - one);
  return indentUnit.of(most && most[0].length <= 8 ? most[0] : '  ');
}
