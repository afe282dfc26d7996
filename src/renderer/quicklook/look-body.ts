// What Quick Look shows of a file: the picture, the video, the pages, the text, or only its name.

import type { Disposer } from '../../shared/disposers.ts';
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { boardIcon, fileSymbol } from '../ui/icons.ts';
import { PdfView } from '../viewer/pdf-view.ts';
import type { LookItem, LookKind } from './look-item.ts';

const MOST_TEXT = 2 * 1024 * 1024;
/** A zero byte among these tells that a file is no text. */
const LOOKED_AT = 8192;
/** A text is laid out where it is in sight, so it stands in parts of at least so many characters. */
const PART = 8000;

export interface LookBody {
  readonly el: HTMLElement;
  readonly dispose?: Disposer;
}

/** `failed`: the browser cannot show it after all. */
export function bodyOf({ name, url }: LookItem, kind: LookKind, failed: () => void): LookBody {
  if (kind === 'pdf') {
    const view = new PdfView(url);
    return { el: view.el, dispose: () => view.dispose() };
  }
  if (kind === 'video') {
    const video = h('video');
    Object.assign(video, { src: url, controls: true, autoplay: true, onerror: failed });
    return { el: video, dispose: () => video.removeAttribute('src') };
  }
  const image = h('img');
  image.onerror = failed;
  image.src = url;
  image.alt = name;
  return { el: image };
}

export interface LookText {
  readonly text: string;
  /** There is more in the file. */
  readonly goesOn: boolean;
}

/** The beginning of the file's text, or null when it holds none. An answer may bring less than was asked for. */
export async function textAt(url: string): Promise<LookText | null> {
  const parts: Uint8Array<ArrayBuffer>[] = [];
  let length = 0;
  let size = MOST_TEXT;
  while (length < Math.min(size, MOST_TEXT)) {
    const response = await fetch(url, { headers: { range: `bytes=${length}-${MOST_TEXT - 1}` } }).catch(() => null);
    size = Number(response?.headers.get('content-range')?.split('/')[1] ?? NaN);
    if (response?.status === 416 && size === length) break; // an empty file has no part
    if (response?.status !== 206) return null;
    const part = new Uint8Array(await response.arrayBuffer());
    if (part.length === 0 || (length === 0 && part.subarray(0, LOOKED_AT).includes(0))) return null;
    parts.push(part);
    length += part.length;
  }
  return { text: await new Blob(parts).text(), goesOn: size > length };
}

export function textBody({ goesOn, text }: LookText): HTMLElement {
  const el = h('pre');
  el.tabIndex = 0;
  for (let from = 0; from < text.length;) {
    const end = text.indexOf('\n', from + PART) + 1 || text.length;
    el.append(h('div', 'ql-part', text.slice(from, end)));
    from = end;
  }
  if (goesOn) el.append(h('p', 'ql-more', t('O arquivo continua: aqui estão os primeiros 2 MB.')));
  return el;
}

export function otherBody(name: string): HTMLElement {
  const el = h('div', 'ql-other');
  el.append(
    drawn('ql-glyph', boardIcon(fileSymbol('other'), 44, { stroke: 1.1 })),
    h('p', '', name),
    h('small', '', t('Sem visualização.')),
  );
  return el;
}
