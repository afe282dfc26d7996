// The links of a terminal: web addresses and paths in its text, and the hyperlinks that programs write. A plain click
// belongs to the terminal, only Ctrl+click opens.

import type { IBufferLine, ILink, ILinkProvider, Terminal } from '@xterm/xterm';
import type { Target } from '../../shared/target.ts';
import { native } from '../base/native.ts';
import { openPath } from '../ui/open-guard.ts';
import { fileURLPath, findLinks, linkPath } from './find-links.ts';

const opens = (event: MouseEvent) => event.ctrlKey || event.metaKey;

export interface LinkPlace {
  readonly target: Target;
  readonly directory: string | null | undefined;
  readonly windows: boolean;
}

/** Answers whether the click was one that opens. */
export function openLink(text: string, event: MouseEvent, { target, directory, windows }: LinkPlace): boolean {
  if (!opens(event)) return false;
  if (/^https?:\/\//i.test(text)) {
    void native().openExternal(text);
    return true;
  }
  const path = fileURLPath(text, windows) ?? linkPath(text, directory, windows);
  if (target.kind === 'local' && path !== undefined) void openPath(path);
  return true;
}

/** For each UTF-16 unit of a line's text the column that it stands in: wide characters take two. */
function columnsOf(line: IBufferLine): number[] {
  const columns: number[] = [];
  for (let column = 0; column < line.length; column++) {
    const cell = line.getCell(column);
    if (!cell || cell.getWidth() === 0) continue;
    for (let unit = 0; unit < (cell.getChars().length || 1); unit++) columns.push(column);
  }
  return columns;
}

/** Finds the links of the line under the pointer. */
export function linkProvider(term: Terminal, open: (text: string, event: MouseEvent) => void): ILinkProvider {
  return {
    provideLinks(y, answer) {
      const line = term.buffer.active.getLine(y - 1);
      const found = line ? findLinks(line.translateToString(true)) : [];
      if (!line || found.length === 0) return answer(undefined);
      const columns = columnsOf(line);
      answer(
        found.map(({ start, end, text }) => {
          const link: ILink = {
            text,
            range: { start: { x: columns[start]! + 1, y }, end: { x: columns[end - 1]! + 1, y } },
            decorations: { underline: false, pointerCursor: false },
            activate: (event) => open(text, event),
            hover: (event) => decorate(opens(event)),
            leave: () => decorate(false),
          };
          // The emulator puts its own object in place of these decorations and follows what is set there.
          const decorate = (on: boolean) => Object.assign(link.decorations!, { underline: on, pointerCursor: on });
          return link;
        }),
      );
    },
  };
}
