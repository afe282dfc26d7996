/*
 * Builds what the person reads about a version: a list of changes, a link to all the news, and a
 * sheet that joins both. The list and the link are each null when there is nothing to show, so a
 * caller has to test them before appending.
 */
import { changelogURL } from '../base/site.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { h } from '../ui/element.ts';
import { button } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { Sheet } from '../ui/sheet.ts';
import { releaseItems } from './notes.ts';

/** Nothing when the notes say nothing in any language. */
export function whatChanged(notes: string | undefined): HTMLElement | null {
  // A language without items of its own falls back to the first section that has some, so this is
  // empty only when no section has any.
  const items = releaseItems(notes);
  if (items.length === 0) return null;
  const box = h('div', 'release-notes');
  const list = h('ul');
  list.append(...items.map((item) => h('li', '', item)));
  box.append(h('strong', '', t('O que mudou')), list);
  return box;
}

/** Leads to the page with the news of all versions. Nothing where there is no such page. */
export function changelogLink(version: string): HTMLElement | null {
  const address = changelogURL(currentLanguage(), version);
  if (!address) return null;
  const el = button(t('Todas as novidades'), '', () => void native().openExternal(address), 'changelog');
  // Replaces whatever classes the button came with, so that it looks like a link.
  el.className = 'text-link';
  return el;
}

/** `restart`: that version waits to be installed. */
export function showReleaseNotes(version: string, notes: string | undefined, restart?: () => void): void {
  const sheet = new Sheet({
    icon: icon('sparkles', 24, { stroke: 1.6 }),
    title: t('O que há de novo no Kestrun %@', version),
    width: 480,
    name: 'release-notes',
  });
  sheet.el.classList.add('wrap-title');
  const [changes, link] = [whatChanged(notes), changelogLink(version)];
  if (changes) sheet.body.append(changes);
  if (link) sheet.footerLeft.append(link);
  const close = button(restart ? t('Depois') : t('Fechar'), 'secondary', () => sheet.close(), 'later');
  sheet.footerRight.append(close);
  if (restart) {
    // The sheet goes first, so it is not left open while the restart is under way or if it does
    // not happen.
    const go = () => {
      sheet.close();
      restart();
    };
    sheet.footerRight.append(button(t('Reiniciar agora'), 'primary', go, 'restart'));
  }
  sheet.open(close);
}
