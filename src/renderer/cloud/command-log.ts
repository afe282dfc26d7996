/*
 * Draws the newest commands of an account's log as lines with time, mark, asker and command.
 * show() may be called at every refresh, since it touches the page only when the visible lines
 * differ.
 */
import type { CloudLogEntry } from '../../shared/cloud.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { tip } from '../ui/tip.ts';

const SHOWN = 6;

/**
 * Local time with both parts padded: five past nine gives 09:05.
 */
const clock = (time: number): string => {
  const date = new Date(time);
  return [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':');
};

function line({ asker, code, command, date, mark, outcome }: CloudLogEntry): HTMLElement {
  const el = h('div', 'cloud-command cut');
  const sign = h('span', '', mark);
  // The exit code counts only for a command that ran: 0 is good, anything else an error.
  sign.dataset.tone = outcome !== 'ran' ? 'waiting' : code === 0 ? 'running' : 'error';
  const time = clock(date);
  el.append(`${time} `, sign, ` ${asker}  ${command}`);
  tip(el, { title: `${time} ${mark} ${asker}  ${command}` });
  return el;
}

/** The last commands that agents asked for, the latest first. */
export class CommandLog {
  readonly el = h('div', 'cloud-log');
  private drawn = '';

  show(log: readonly CloudLogEntry[]): void {
    // The log runs from old to new: of eight entries, the last six are shown, the eighth first.
    const shown = log.slice(-SHOWN).toReversed();
    const key = JSON.stringify(shown);
    if (key === this.drawn) return;
    this.drawn = key;
    const none = h('div', 'cloud-none', t('Nenhum comando de agente ainda.'));
    this.el.replaceChildren(...(shown.length > 0 ? shown.map(line) : [none]));
  }
}
