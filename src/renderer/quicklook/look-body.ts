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

export interface LookBody {
  readonly el: HTMLElement;
  readonly dispose?: Disposer;
}

export function bodyOf({ name, url }: LookItem, kind: LookKind): LookBody {
  if (kind === 'pdf') {
    const view = new PdfView(url);
    return { el: view.el, dispose: () => view.dispose() };
  }
  if (kind === 'video') {
    const video = h('video');
    Object.assign(video, { src: url, controls: true, autoplay: true });
    return { el: video, dispose: () => video.removeAttribute('src') };
  }
  const image = h('img');
  image.src = url;
  image.alt = name;
  return { el: image };
}

/** The file's text, or null when it holds none. */
export async function textAt(url: string): Promise<string | null> {
  const response = await fetch(url, { headers: { range: `bytes=0-${MOST_TEXT - 1}` } }).catch(() => null);
  if (!response?.ok) return null;
  const bytes = new Uint8Array(await response.arrayBuffer()).subarray(0, MOST_TEXT);
  return bytes.subarray(0, LOOKED_AT).includes(0) ? null : new TextDecoder().decode(bytes);
}

export function textBody(text: string): HTMLElement {
  const el = h('pre', '', text);
  el.tabIndex = 0;
  return el;
}

export function otherBody(name: string): HTMLElement {
  const el = h('div', 'ql-other');
  el.append(
    drawn('ql-glyph', boardIcon(fileSymbol('other'), 44)),
    h('p', '', name),
    h('small', '', t('Sem visualização.')),
  );
  return el;
}
