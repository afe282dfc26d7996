/*
 * Keeps a row on the card for each recent download and renews it whenever another state of the
 * same id comes in. all holds the latest state of each download, rows only what is still
 * displayed. An id that is in all but not in rows has been put away, and later states do not bring
 * it back.
 */
import { byteCount } from '../../shared/byte-count.ts';
import type { PortalDownload } from '../../shared/portal-bridge.ts';
import { report } from '../../shared/report.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { h } from '../ui/element.ts';
import { button, iconButton } from '../ui/forms.ts';
import { treeIcon } from '../ui/icons.ts';

const MOST = 3;
/** A finished one does not cover the page for ever. */
const SHOWN_MS = 20_000;

const sizeText = (bytes: number): string => byteCount(bytes, currentLanguage());

/** What the page gave, at the bottom of the card, newest last. */
export class PortalDownloads {
  readonly el = h('div', 'pt-downloads');
  readonly all: PortalDownload[] = [];
  private readonly rows = new Map<string, HTMLElement>();

  show(download: PortalDownload): void {
    const index = this.all.findIndex(({ id }) => id === download.id);
    if (index < 0) this.all.push(download);
    else this.all[index] = download;
    const before = this.rows.get(download.id);
    if (index >= 0 && !before) return; // the person has put it away
    const row = this.row(download);
    this.rows.set(download.id, row);
    if (download.state === 'done') setTimeout(() => this.drop(download.id), SHOWN_MS);
    if (before) before.replaceWith(row);
    else this.el.append(row);
    // A Map keeps the order of first insertion, and setting a known id does not move it, so the
    // first key is the oldest row.
    while (this.rows.size > MOST) this.drop([...this.rows.keys()][0]!);
  }

  private drop(id: string): void {
    this.rows.get(id)?.remove();
    this.rows.delete(id);
  }

  private row({ id, name, path, state, received, total }: PortalDownload): HTMLElement {
    const el = h('div', 'pt-download');
    el.dataset.state = state;
    const texts = {
      running: total > 0 ? t('%@ de %@', sizeText(received), sizeText(total)) : sizeText(received),
      done: t('Baixado'),
      failed: t('Não baixou'),
    };
    el.append(h('span', 'cut grow', name), h('span', 'pt-download-state', texts[state]));
    if (state === 'done') {
      const show = () => void native().portalShowDownload(path).catch(report);
      el.append(button(t('Mostrar na pasta'), 'ghost small', show, 'show'));
    }
    // Only a known total gives a share: 50 of 200 bytes sets 0.25. Such a row has no close button
    // while it runs; with an unknown total, or once ended, it has one.
    if (state === 'running' && total > 0) {
      el.style.setProperty('--done', String(received / total));
    } else el.append(iconButton(treeIcon('xmark', 11), { title: t('Fechar') }, () => this.drop(id)));
    return el;
  }
}
