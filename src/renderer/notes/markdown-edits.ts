// What the formatting buttons of a note do to its text: plain functions, which know no editor.

export interface TextRange {
  readonly from: number;
  readonly to: number;
}

export interface EditedText {
  readonly text: string;
  readonly selection: TextRange;
}

export type NoteEdit = (text: string, selection: TextRange) => EditedText;

export type InlineMarker = '**' | '*' | '~~' | '`';
export type LineStyle = 'heading' | 'bullet' | 'checklist';

const FENCE = '```';
const DEEPEST_HEADING = 3;

/** Asterisks that stand together may be several markers: one is italic, two are bold, three are both. */
function holds(run: number, marker: InlineMarker): boolean {
  return marker === '*' ? run % 2 === 1 : run >= marker.length;
}

function runLength(text: string, at: number, step: 1 | -1, sign: string): number {
  let length = 0;
  while (text[at + length * step] === sign) length++;
  return length;
}

/** Wraps the selection, or unwraps it when the marker stands on both sides already. The marker may be selected too. */
export function toggleInline(marker: InlineMarker): NoteEdit {
  const sign = marker[0]!;
  const { length } = marker;
  return (text, { from, to }) => {
    // a marker beside a blank would not count as one
    const chosen = text.slice(from, to);
    if (chosen.trim() !== '') {
      from += chosen.length - chosen.trimStart().length;
      to -= chosen.length - chosen.trimEnd().length;
    }
    const cut = (start: number, end: number): EditedText => ({
      text: text.slice(0, start - length) + text.slice(start, end) + text.slice(end + length),
      selection: { from: start - length, to: end - length },
    });
    const both = (before: number, after: number) => holds(before, marker) && holds(after, marker);
    if (both(runLength(text, from - 1, -1, sign), runLength(text, to, 1, sign))) return cut(from, to);
    const wrapped = to - from > 2 * length;
    if (wrapped && both(runLength(text, from, 1, sign), runLength(text, to - 1, -1, sign))) {
      return cut(from + length, to - length);
    }
    return {
      text: text.slice(0, from) + marker + text.slice(from, to) + marker + text.slice(to),
      selection: { from: from + length, to: to + length },
    };
  };
}

interface Line {
  readonly indent: string;
  readonly mark: string;
  readonly rest: string;
}

const LINE: Readonly<Record<'heading' | 'list', RegExp>> = {
  heading: /^()((?:#{1,6} +)?)(.*)$/s,
  list: /^(\s*)((?:(?:[-*+]|\d+[.)]) +(?:\[[ xX]\] +)?)?)(.*)$/s,
};

const MARKS = { bullet: '- ', checklist: '- [ ] ' } as const;
const HAS_MARK = { bullet: /^[-*+] +(?!\[[ xX]\] )/, checklist: /\[[ xX]\] +$/ } as const;

/** The mark that every line of the selection gets. */
function nextMark(style: LineStyle, lines: readonly Line[]): string {
  const marks = lines.map(({ mark }) => mark);
  if (style !== 'heading') return marks.every((mark) => HAS_MARK[style].test(mark)) ? '' : MARKS[style];
  const level = marks[0]!.trim().length;
  return level >= DEEPEST_HEADING ? '' : `${'#'.repeat(level + 1)} `;
}

/** The whole lines that the selection touches. */
function linesAt(text: string, { from, to }: TextRange): TextRange {
  const end = text.indexOf('\n', to);
  return { from: text.lastIndexOf('\n', from - 1) + 1, to: end < 0 ? text.length : end };
}

/** Headings go from none over three levels back to none; list and task marks are added, or removed when all lines have them. */
export function toggleLines(style: LineStyle): NoteEdit {
  return (text, selection) => {
    const block = linesAt(text, selection);
    const lines = text.slice(block.from, block.to).split('\n');
    const pattern = LINE[style === 'heading' ? 'heading' : 'list'];
    const parsed = lines.map((line): Line => {
      const [, indent = '', mark = '', rest = ''] = pattern.exec(line)!;
      return { indent, mark, rest };
    });
    const written = parsed.filter(({ mark, rest }) => mark + rest !== '');
    const next = nextMark(style, written.length > 0 ? written : parsed);

    let at = block.from;
    let grown = 0;
    let { from, to } = selection;
    const edited = parsed.map((line, index) => {
      const { indent, mark, rest } = line;
      const skipped = written.length > 0 && !written.includes(line);
      const start = at + indent.length;
      const added = skipped ? 0 : next.length - mark.length;
      // a place inside the old mark goes behind the new one
      const moved = (place: number, now: number) =>
        place < start || skipped ? now : place < start + mark.length ? start + grown + next.length : now + added;
      from = moved(selection.from, from);
      to = moved(selection.to, to);
      at += lines[index]!.length + 1;
      grown += added;
      return skipped ? indent : indent + next + rest;
    });
    return { text: text.slice(0, block.from) + edited.join('\n') + text.slice(block.to), selection: { from, to } };
  };
}

/** Fences the lines that the selection touches, and selects them. */
export const codeBlock: NoteEdit = (text, selection) => {
  const { from, to } = linesAt(text, selection);
  const start = from + FENCE.length + 1;
  const fenced = `${FENCE}\n${text.slice(from, to)}\n${FENCE}`;
  return { text: text.slice(0, from) + fenced + text.slice(to), selection: { from: start, to: start + to - from } };
};
