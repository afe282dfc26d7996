// What the main process itself does with events of the engine, because it must also work while the window is hidden.
// Every event goes on to the window afterwards, whatever happens here.
import { localizedBody } from '../shared/alert-reasons.ts';
import { parseAttention, parseEffect, parseWork } from '../shared/attention.ts';
import type { Settings } from '../shared/settings.ts';
import type { Log } from './desktop.ts';
import type { Notifier } from './notifier.ts';
import type { KeepAwakeMain } from './power/keep-awake.ts';
import type { Translate } from './translate.ts';

export interface EventServices {
  notifier: Notifier;
  keepAwake: Pick<KeepAwakeMain, 'setWork' | 'setAttention'>;
  settings: { readonly value: Settings };
  t: Translate;
  log: Log;
}

export function engineEvent(name: string, payload: unknown, services: EventServices): void {
  try {
    if (name === 'effect') showEffect(payload, services);
    else if (name === 'attention.changed') {
      const items = parseAttention(payload);
      services.notifier.keepOnly(new Set(items.map((item) => item.node)));
      services.keepAwake.setAttention(items);
    } else if (name === 'work.changed') services.keepAwake.setWork(parseWork(payload).cards);
  } catch (error) {
    services.log(`[motor] ${name} inválido:`, error);
  }
}

function showEffect(payload: unknown, { notifier, settings, t }: EventServices): void {
  const effect = parseEffect(payload);
  if (effect.kind !== 'notify' || !settings.value.alerts.notify) return;
  const { title, body, node, workspace } = effect;
  void notifier.show({ title, body: localizedBody(body, t), node, workspace });
}
