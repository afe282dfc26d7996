// What is copied on a whiteboard: whiteboards get the elements themselves, other programs their text, or a picture of them.

import type { DrawPicture } from '../src/shared/drawings.ts';
import type { Element } from './elements.ts';
import { dataURLOf, exported } from './exported.ts';

const PADDING = 16;
/** A picture may be shown larger than the whiteboard was. */
const SHARPNESS = 2;

interface Copied {
  readonly type: string;
  readonly elements: readonly Element[];
  readonly files?: Readonly<Record<string, DrawPicture>>;
}

/** Null when it is a text of the person's. */
function copiedElements(text: string): Copied | null {
  try {
    const copied = JSON.parse(text) as Copied;
    return copied.type === 'excalidraw/clipboard' ? copied : null;
  } catch {
    return null;
  }
}

/** Null when there is more than text. */
function textOf(elements: readonly Element[]): string | null {
  const texts = elements.flatMap((element) => (element.type === 'text' ? element : []));
  if (texts.length < elements.length) return null;
  return texts
    .toSorted((a, b) => a.y - b.y || a.x - b.x)
    .map(({ originalText }) => originalText)
    .join('\n');
}

/** The elements travel in what the clipboard has for programs that know styled text. */
async function itemOf(json: string, { elements, files = {} }: Copied): Promise<ClipboardItem> {
  const text = textOf(elements);
  const content =
    text === null ? await exported(elements, files, PADDING, SHARPNESS) : new Blob([text], { type: 'text/plain' });
  const shown =
    text === null ? await pictureOf(content) : Object.assign(document.createElement('p'), { innerText: text });
  shown.dataset.kestrunDrawing = encodeURIComponent(json);
  return new ClipboardItem({
    [content.type]: content,
    'text/html': new Blob([shown.outerHTML], { type: 'text/html' }),
  });
}

async function pictureOf(content: Blob): Promise<HTMLImageElement> {
  const picture = new Image();
  picture.src = await dataURLOf(content);
  await picture.decode();
  picture.width = picture.naturalWidth / SHARPNESS;
  return picture;
}

/** The drawing component copies its elements as a text, which other programs would show as it stands. */
export function copyForOthers(): void {
  const { clipboard } = navigator;
  const writeText = clipboard.writeText.bind(clipboard);
  clipboard.writeText = async (text) => {
    const copied = copiedElements(text);
    if (!copied) return writeText(text);
    if (copied.elements.length === 0) return; // what was copied before stays
    try {
      await clipboard.write([await itemOf(text, copied)]);
    } catch (error) {
      reportError(error);
      await writeText(text); // whiteboards read it
    }
  };
  addEventListener('paste', pasted, true);
}

/** The component looks for its elements in plain text alone. */
function pasted(event: ClipboardEvent): void {
  const [, json] = /data-kestrun-drawing="([^"]+)"/.exec(event.clipboardData?.getData('text/html') ?? '') ?? [];
  if (!json || isWritten(event.target)) return;
  event.stopImmediatePropagation();
  event.preventDefault();
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', decodeURIComponent(json));
  event.target!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}

const isWritten = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && target.matches('input, textarea, [contenteditable]');
