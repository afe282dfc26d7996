// The links of a terminal: web addresses and paths in its text, and the hyperlinks that programs write. A plain click
// belongs to the terminal, only Ctrl+click opens.

import type { IBufferCellPosition, ILink, ILinkProvider, Terminal } from '@xterm/xterm';
import { Disposers } from '../../shared/disposers.ts';
import type { Target } from '../../shared/target.ts';
import { native } from '../base/native.ts';
import { listen } from '../ui/element.ts';
import { openPath } from '../ui/open-guard.ts';
import { fileURLPath, findLinks, linkPath } from './find-links.ts';

const opens = (event: MouseEvent | KeyboardEvent) => event.ctrlKey || event.metaKey;

/** A line that wraps over more rows than this, such as a whole file without a line break, is read in part. */
const MOST_ROWS = 20;

export interface LinkPlace {
  readonly target: Target;
  readonly directory: string | null | undefined;
  readonly windows: boolean;
  /** Answers whether the page shows in the window. */
  showThere?(address: string): boolean;
}

/** Answers whether the click was one that opens. */
export function openLink(text: string, event: MouseEvent, place: LinkPlace): boolean {
  const { target, directory, windows } = place;
  if (!opens(event)) return false;
  if (/^https?:\/\//i.test(text)) {
    if (!place.showThere?.(text)) void native().openExternal(text);
    return true;
  }
  const path = fileURLPath(text, windows) ?? linkPath(text, directory, windows);
  if (target.kind === 'local' && path !== undefined) void openPath(path);
  return true;
}

/** The text of the line to which a row belongs, with the place of each of its UTF-16 units: wide characters take two. */
function wholeLine(term: Terminal, row: number): { text: string; places: IBufferCellPosition[] } {
  const { active } = term.buffer;
  const goesOn = (at: number) => active.getLine(at)?.isWrapped === true;
  let first = row;
  while (goesOn(first) && row - first < MOST_ROWS) first--;
  const places: IBufferCellPosition[] = [];
  let text = '';
  for (let at = first; at === first || (goesOn(at) && at - row < MOST_ROWS); at++) {
    const line = active.getLine(at);
    for (let column = 0; line && column < line.length; column++) {
      const cell = line.getCell(column);
      if (!cell || cell.getWidth() === 0) continue;
      const left = column === line.length - 1 && goesOn(at + 1); // by a wide character that went on to the next row
      const chars = cell.getChars() || (left ? '' : ' ');
      text += chars;
      for (let unit = 0; unit < chars.length; unit++) places.push({ x: column + 1, y: at + 1 });
    }
  }
  return { text, places };
}

/** Finds the links of the line under the pointer. */
export function linkProvider(term: Terminal, open: (text: string, event: MouseEvent) => void): ILinkProvider {
  return {
    provideLinks(y, answer) {
      const { text: line, places } = wholeLine(term, y - 1);
      const links = findLinks(line).map(({ start, end, text }): ILink => {
        let keys = new Disposers();
        const link: ILink = {
          text,
          range: { start: places[start]!, end: places[end - 1]! },
          decorations: { underline: false, pointerCursor: false },
          activate: (event) => open(text, event),
          hover(event) {
            // the emulator puts its own object in place of these decorations, once this has returned
            queueMicrotask(() => decorate(opens(event)));
            keys = new Disposers();
            for (const key of ['keydown', 'keyup'] as const) {
              keys.add(listen(window, key, (pressed) => decorate(opens(pressed)), true));
            }
          },
          leave() {
            keys.dispose();
            decorate(false);
          },
        };
        const decorate = (on: boolean) => Object.assign(link.decorations!, { underline: on, pointerCursor: on });
        return link;
      });
      answer(links.length > 0 ? links : undefined);
    },
  };
}
