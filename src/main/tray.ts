// The tray icon, by which the hidden window comes back.
import type { TrayContent } from '../shell/index.ts';
import type { Translate } from './translate.ts';

export interface TrayHost {
  product: string;
  /** A square PNG file. */
  icon: string;
  open(): void;
  quit(): void;
  t: Translate;
}

const ICON_SIZE = 48;

export async function trayContent({ product, icon, open, quit, t }: TrayHost): Promise<TrayContent> {
  const entries = [
    { label: t('Abrir o %@', product), click: open },
    { label: t('Sair do %@', product), click: quit },
  ];
  return { title: product, icon: await pixels(icon).catch(() => null), entries, click: open };
}

async function pixels(file: string): Promise<TrayContent['icon']> {
  const { default: sharp } = await import('sharp'); // a large library that the start must not wait for
  const image = await sharp(file).resize(ICON_SIZE, ICON_SIZE).ensureAlpha().raw().toBuffer();
  for (let at = 0; at < image.length; at += 4) {
    const [red, green, blue, alpha] = image.subarray(at, at + 4);
    image.set([alpha!, red!, green!, blue!], at);
  }
  return { width: ICON_SIZE, height: ICON_SIZE, pixels: image };
}
