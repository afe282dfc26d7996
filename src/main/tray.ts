// The tray icon, by which the hidden window comes back. Its menu also tells what keeps the computer awake.
import { type KeepAwakeStatus, statusText } from '../shared/keep-awake.ts';
import type { KeepAwakeSettings } from '../shared/settings.ts';
import type { TrayContent, TrayEntry, TrayLook } from '../shell/index.ts';
import type { Translate } from './translate.ts';

export interface TrayHost {
  product: string;
  /** A square PNG file. */
  icon: string;
  open(): void;
  /** A tray has the icon now. */
  shown(): void;
  quit(): void;
  /** Opens the documentation; null where there is none. */
  docs: (() => void) | null;
  status(): KeepAwakeStatus;
  change(patch: Partial<KeepAwakeSettings>): void;
  t: Translate;
}

const ICON_SIZE = 48;

export async function trayContent(host: TrayHost): Promise<TrayContent> {
  const icon = await pixels(host.icon).catch(() => null);
  return { title: host.product, icon, click: host.open, shown: host.shown, ...trayLook(host) };
}

export function trayLook({ product, open, docs, quit, status: read, change, t }: TrayHost): TrayLook {
  const status = read();
  const text = statusText(status, t);
  return {
    tip: `${product} · ${text}`,
    entries: [
      { id: 'abrir', label: t('Abrir o %@', product), click: open },
      ...(docs ? [{ id: 'documentacao', label: t('Documentação do Kestrun'), click: docs }] : []),
      {},
      { id: 'estado', label: text },
      { id: 'acordado', label: t('Manter acordado'), entries: awakeEntries(status, change, t) },
      {},
      { id: 'sair', label: t('Sair do %@', product), click: quit },
    ],
  };
}

function awakeEntries({ settings, lid }: KeepAwakeStatus, change: TrayHost['change'], t: Translate): TrayEntry[] {
  const { mode: current, lidClosed } = settings;
  const choice = (mode: KeepAwakeSettings['mode'], label: string): TrayEntry => ({
    id: `acordado-${mode}`,
    label,
    mark: 'radio',
    checked: mode === current,
    click: () => change({ mode }),
  });
  const modes = [
    choice('off', t('Desligado')),
    choice('working', t('Enquanto agentes trabalham')),
    choice('always', t('Sempre')),
  ];
  if (!lid.supported) return modes;
  const closed: TrayEntry = {
    id: 'acordado-tampa',
    label: t('Também com a tampa fechada'),
    mark: 'checkmark',
    checked: lidClosed,
    disabled: current === 'off',
    click: () => change({ lidClosed: !lidClosed }),
  };
  return [...modes, {}, closed];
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
