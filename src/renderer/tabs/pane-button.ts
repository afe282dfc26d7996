// The buttons of a pane's header: what the card offers, with the texts that explain them.

import { h, listen } from '../ui/element.ts';
import { markup } from '../ui/markup.ts';
import { revealTitle } from '../ui/reveal.ts';
import { tip, type TipText } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';

/** From left to right. */
export const PANE_ORDER = [
  'rename',
  'nameByAI',
  'link',
  'face',
  'duplicate',
  'tree',
  'shell',
  'editor',
  'maestro',
  'reconnect',
  'reload',
  'device',
  'send',
  'reveal',
  'noteBar',
] as const;

export type PaneKey = (typeof PANE_ORDER)[number];

export interface PaneItem {
  readonly key: PaneKey;
  /** A drawing of 16 px. */
  readonly icon: string;
  /** Tells in full what the button does. */
  readonly title: string;
  readonly active?: boolean;
  /** Shown as a badge when it is above 0. */
  readonly count?: number;
  run?(button: HTMLElement): void;
  /** Shown in place of a button. */
  readonly element?: HTMLElement;
}

const TIP_OF: Readonly<Partial<Record<PaneKey, keyof typeof TIPS>>> = {
  rename: 'rename',
  nameByAI: 'nameByAI',
  link: 'linkPane',
  duplicate: 'duplicate',
  tree: 'treeBeside',
  shell: 'shellBeside',
  editor: 'editor',
  reconnect: 'reconnect',
  reload: 'reload',
  send: 'send',
};

export function paneTip({ key, title, active }: PaneItem): TipText {
  if (key === 'maestro') return active ? TIPS.stopMaestro() : TIPS.makeMaestro();
  if (key === 'reveal') return title === revealTitle('fileTree') ? TIPS.revealTree() : TIPS.revealFile();
  const entry = TIP_OF[key];
  return entry ? TIPS[entry]() : { title };
}

/** The card keeps the keyboard while the button is pressed. */
export function paneButton(drawing: string, text: TipText, long: string, name: string): HTMLButtonElement {
  const el = h('button', 'icon-button pane-button');
  el.type = 'button';
  el.dataset.test = name;
  el.innerHTML = markup(drawing);
  tip(el, text, long);
  listen(el, 'mousedown', (event) => event.preventDefault());
  return el;
}
