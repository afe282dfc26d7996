/*
 * Draws a notice of the conversation: one with detailHTML becomes a row with the detail as its
 * body, any other a plain line. The same line stands in for an item whose drawing threw an error.
 */
import type { NoticeItem } from '../../src/shared/chat.ts';
import { el, icon, wrap } from '../element.ts';
import { fromEngine } from '../markup.ts';
import type { Piece } from '../texts.ts';
import { mdBox } from '../tools/panels.ts';
import { row } from './row.ts';

export function renderNotice({ id, level, text, html, detailHTML }: NoticeItem): HTMLElement {
  const look = level ?? 'info';
  const name = level === 'info' ? 'info' : 'warning';
  if (detailHTML) {
    return row(id, `notice-row ${look}`, { icon: name, label: [text], body: [() => mdBox(detailHTML)] });
  }
  // Markup from the engine wins over the plain text.
  return noticeLine(look, html ? fromEngine(html) : text, name);
}

export const noticeLine = (level: string, words: Piece, name: 'info' | 'warning' | '' = 'warning'): HTMLElement =>
  wrap('div', `notice ${level}`, name && icon(name), wrap('p', '', words ?? el('span')));
