/*
 * Builds the updates page of the settings from what the updater's watch holds at that moment. The
 * page is a snapshot: nothing here listens for changes, so a new state shows only when the page is
 * built again. A null or 'off' state leaves out the search row, the status and the section about
 * searching, and a note under the product name tells why. In the other states the search row comes
 * first and the rows for the state follow it.
 */
import type { UpdateState } from '../../shared/updates.ts';
import { saidText } from '../base/engine-text.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { button } from '../ui/forms.ts';
import { tip } from '../ui/tip.ts';
import { changelogLink, whatChanged } from '../updates/notes-sheet.ts';
import type { UpdateWatch } from '../updates/watch.ts';
import type { SettingsParts } from './parts.ts';
import { statusLine, type StatusKind } from './status-line.ts';

export interface UpdatesPageHost {
  readonly product: string;
  readonly version: string;
  /** Never looks for updates, whatever it was built from. */
  readonly isDevelopmentCopy: boolean;
  /** Nothing while the engine is not ready. */
  readonly engine: string | undefined;
  readonly watch: UpdateWatch;
  /** Nothing while there are no announcements. */
  readonly announcement: { summary: string | null; show(): void } | undefined;
}

/**
 * States in which a new search cannot be started. 'ready' is among them, so an update waiting to
 * be installed also disables the button; 'idle' and 'error' leave it enabled.
 */
const BUSY: readonly UpdateState['state'][] = ['checking', 'downloading', 'ready', 'installing'];

export function updatesPage(host: UpdatesPageHost, { section, row }: SettingsParts): HTMLElement[] {
  const { announcement, engine, product, version, watch } = host;
  const { state } = watch;
  // Null counts as inactive, like 'off'. The check also narrows the type, so the block below can
  // use the state without testing for null again.
  const isActive = state !== null && state.state !== 'off';
  const own = row(product, ownNote(host), value(version));
  if (state?.state === 'off') tip(own, { title: t(state.reason) });
  const rows = [own];
  if (isActive) {
    const look = button(t('Procurar atualizações agora'), 'secondary', () => watch.check(), 'update-check');
    look.disabled = BUSY.includes(state.state);
    rows.push(row(t('Última procura'), lastCheck(watch), look), ...updateStatus(state, watch, row));
  }
  if (engine !== undefined) rows.push(row(t('Motor'), '', value(engine)));
  const news = changelogLink(version);
  if (news) rows.push(row(t('Novidades'), '', news));
  if (announcement) rows.push(lastAnnouncement(announcement, row));
  const about = t(
    'O Kestrun procura a cada 4 horas e baixa a versão nova sozinho, com a assinatura conferida. No Windows e no AppImage ela instala quando você sai do Kestrun; no .deb, em Reiniciar (o sistema pede a senha). Os terminais continuam onde estavam.',
  );
  return [
    section(t('Versão'), ...rows),
    ...(isActive ? [section(t('Procura e instalação'), h('div', 'kest-note', about))] : []),
  ];
}

const value = (text: string): HTMLElement => h('span', 'settings-value', text);

/**
 * Explains why this copy does not search, and is empty when it does. The order matters: the
 * development copy gets its own advice first, whatever reason the updater gives.
 */
function ownNote({ isDevelopmentCopy, watch: { state } }: UpdatesPageHost): string {
  if (state !== null && state.state !== 'off') return '';
  if (isDevelopmentCopy) {
    return t(
      'Esta é a cópia de desenvolvimento (Kestrun DEV): ela nunca procura nem baixa atualizações. Para atualizar, instale por cima o pacote novo do Kestrun DEV.',
    );
  }
  // Past the first check the state is either null or 'off', so a reason exists whenever the state
  // does. The comparison uses the untranslated reason; translation happens only for the tip.
  if (!state || state.reason === 'app de desenvolvimento') {
    return t('Esta é uma versão de desenvolvimento: ela não procura atualizações. A versão publicada procura sozinha.');
  }
  return t('Esta cópia não procura atualizações sozinha.');
}

function lastCheck({ lastCheck: at }: UpdateWatch): string {
  if (at === null) return t('ainda não');
  return new Intl.DateTimeFormat(currentLanguage(), { dateStyle: 'medium', timeStyle: 'short' }).format(at);
}

function lastAnnouncement(
  { summary, show }: NonNullable<UpdatesPageHost['announcement']>,
  row: SettingsParts['row'],
): HTMLElement {
  const see = button(t('Ver'), 'secondary', show, 'announcement-show');
  // Without a summary the row stays, with 'Nenhum agora' as its text and nothing for the button to
  // show.
  see.disabled = summary === null;
  return row(t('Último comunicado'), summary ?? t('Nenhum agora'), see);
}

/**
 * Turns a state into the rows under the search button. Most states give one status line, 'ready'
 * gives a row with its own button, and 'off' or an 'idle' that has not searched yet gives none.
 */
export function updateStatus(state: UpdateState, watch: UpdateWatch, row: SettingsParts['row']): HTMLElement[] {
  const line = (kind: StatusKind, text: string) => [statusLine('update-status', kind, text)];
  switch (state.state) {
    case 'checking':
      return line('busy', t('Procurando atualizações…'));
    case 'downloading':
      // The percentage is added outside the translated text: version 2.0.0 at 41 gives 'Baixando o
      // Kestrun 2.0.0… 41%'.
      return line('busy', `${t('Baixando o Kestrun %@…', state.version)} ${state.percent}%`);
    case 'installing':
      return line('busy', t('Instalando o Kestrun %@…', state.version));
    case 'ready':
      return readyRows(state, watch, row);
    case 'error': {
      const why = saidText(state.message);
      const text = state.refused
        ? t('Atualização recusada: a assinatura não confere.')
        : t('Não deu para procurar atualizações: %@', why);
      const lines = line('error', text);
      // The refusal text does not include the reason, so the tip is where the person can still
      // read it.
      tip(lines[0]!, { title: why });
      return lines;
    }
    case 'idle':
      // Without a finished search the page must not claim that the version is the newest, so
      // nothing is said.
      return state.checkedAt === undefined ? [] : line('on', t('Você está na versão mais nova.'));
    case 'off':
      return [];
  }
}

function readyRows(
  state: Extract<UpdateState, { state: 'ready' }>,
  watch: UpdateWatch,
  row: SettingsParts['row'],
): HTMLElement[] {
  const install = button(t('Reiniciar'), 'primary', () => watch.install(), 'update-install');
  const changes = whatChanged(state.notes);
  const title = t('O Kestrun %@ está pronto para instalar.', state.version);
  return [row(title, readyNote(state), install), ...(changes ? [changes] : [])];
}

/**
 * A failed installation takes the place of the usual promise, and each kind names its own way out.
 * The install button stays beside the note in every case. Only without a failure does onQuit
 * decide whether the note says that quitting installs too.
 */
function readyNote({ failed, onQuit }: Extract<UpdateState, { state: 'ready' }>): string {
  switch (failed?.kind) {
    case 'deb':
      return t(
        'A instalação não terminou: o sistema não deu a permissão de administrador. Instale pelo terminal: %@',
        failed.command,
      );
    case 'folder':
      return t(
        'O Kestrun não consegue trocar o próprio arquivo: a pasta %@ não deixa gravar. Baixe a versão nova no site.',
        failed.folder,
      );
    case 'other':
      return t('A instalação não terminou: %@', saidText(failed.message));
    case undefined:
      return onQuit
        ? t('Instala sozinho quando você sai do Kestrun. Reiniciar troca de versão agora, sem perder os terminais.')
        : t('Reiniciar troca de versão sem perder os terminais.');
  }
}
