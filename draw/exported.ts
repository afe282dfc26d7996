/*
 * Turns drawing elements into a PNG on white, and a blob into a data URL. The two are independent;
 * copying a drawing uses one after the other.
 */
import { exportToBlob } from '@excalidraw/excalidraw';
import type { DrawPicture } from '../src/shared/drawings.ts';
import type { Element } from './elements.ts';

type Options = Parameters<typeof exportToBlob>[0];

/** A picture of the elements as on white paper. */
export function exported(
  elements: readonly Element[],
  files: Readonly<Record<string, DrawPicture>>,
  padding: number,
  scale = 1,
): Promise<Blob> {
  return exportToBlob({
    elements: elements as Options['elements'],
    files: files as unknown as Options['files'],
    appState: { exportBackground: true, viewBackgroundColor: '#ffffff', exportWithDarkMode: false },
    mimeType: 'image/png',
    exportPadding: padding,
    // Size and scale must grow together: 100 by 50 at scale 2 gives 200 by 100 pixels with the
    // same content.
    getDimensions: (width: number, height: number) => ({ width: width * scale, height: height * scale, scale }),
  });
}

export async function dataURLOf(blob: Blob): Promise<string> {
  const reader = new FileReader();
  reader.readAsDataURL(blob);
  // Handlers may be set after the reading began, since its events come only in a later task.
  await new Promise((resolve, reject) => Object.assign(reader, { onload: resolve, onerror: reject }));
  return String(reader.result);
}
