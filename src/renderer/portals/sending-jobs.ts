/*
 * Keeps one row for each sending job, found by its id. `show` builds a fresh row for each report
 * and puts it in the old one's place, so the order stays; the stop button only asks, and the row
 * changes when the next report comes.
 */
import type { SendingJob } from '../../shared/messenger.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { button, iconButton } from '../ui/forms.ts';
import { treeIcon } from '../ui/icons.ts';

/** Messages that an agent sends to many chats, at the bottom of the card. The person can stop them. */
export class SendingRows {
  readonly el = h('div', 'pt-sending');
  private readonly rows = new Map<string, HTMLElement>();
  private readonly stop: (id: string) => void;

  constructor(stop: (id: string) => void) {
    this.stop = stop;
  }

  show(job: SendingJob): void {
    const before = this.rows.get(job.id);
    if (!before && job.state !== 'running') return; // it ended before this window, or the person has put it away
    const row = this.row(job);
    this.rows.set(job.id, row);
    if (before) before.replaceWith(row);
    else this.el.append(row);
  }

  /**
   * Forgetting the id matters as much as removing the row: a late report of an ended job then
   * finds no row and adds none.
   */
  drop(id: string): void {
    this.rows.get(id)?.remove();
    this.rows.delete(id);
  }

  private row({ id, asker, total, sent, failed, state }: SendingJob): HTMLElement {
    const el = h('div', 'pt-download');
    el.dataset.state = state;
    // Failed messages count as progress: 6 sent and 2 failed of 10 fill 0.8, while the text says 6
    // of 10 and names the 2 failures apart.
    el.style.setProperty('--done', state === 'running' ? String((sent + failed) / total) : '0');
    const texts = {
      running: t('%@ manda mensagens', asker),
      done: t('%@ mandou as mensagens', asker),
      stopped: t('Disparo de %@ parado', asker),
    };
    const count = t('%lld de %lld', sent, total) + (failed > 0 ? ` · ${t('%lld falharam', failed)}` : '');
    el.append(h('span', 'cut grow', texts[state]), h('span', 'pt-download-state', count));
    if (state === 'running') el.append(button(t('Parar'), 'ghost small', () => this.stop(id), 'stop-sending'));
    else el.append(iconButton(treeIcon('xmark', 11), { title: t('Fechar') }, () => this.drop(id)));
    return el;
  }
}
