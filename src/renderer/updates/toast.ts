// Tells at the foot of the window that a new version is there, and lets the person change to it now.
import type { UpdateFailure, UpdateState } from '../../shared/updates.ts';
import { saidText } from '../base/engine-text.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { installURL } from '../base/site.ts';
import { drawn, h } from '../ui/element.ts';
import { icon } from '../ui/icons.ts';
import { pill } from '../ui/panel.ts';
import { tip } from '../ui/tip.ts';
import { toastBox } from '../ui/toast-box.ts';
import { showReleaseNotes } from './notes-sheet.ts';
import { releaseItems } from './notes.ts';

type Ready = Extract<UpdateState, { state: 'ready' }>;

/**
 * Each state that is told redraws the whole box or hides it. The pills are built anew each time
 * and hold the version they were drawn for; only the put-off version outlives a redraw, and only
 * as long as this object.
 */
export class UpdateToast {
  private readonly el: HTMLElement;
  private readonly install: () => void;
  /** The version that the person has put off. */
  private dismissed: string | null = null;

  constructor(parent: HTMLElement, install: () => void) {
    this.el = toastBox(parent, 'update-toast');
    this.install = install;
  }

  show(state: UpdateState): void {
    // Putting off 1.4.0 hides every later `ready` for 1.4.0, a failed one included, while 1.4.1
    // shows again. An installation that is running is shown even for a version that was put off.
    const isNews = state.state === 'installing' || (state.state === 'ready' && state.version !== this.dismissed);
    this.el.hidden = !isNews;
    if (!isNews) return;
    // Only `installing` and `ready` get here, and both carry a version.
    const { version } = state;
    if (state.state === 'installing') this.fill(t('Instalando o Kestrun %@…', version));
    else if (state.failed) this.showFailure(version, state.failed);
    else this.offer(state);
  }

  private offer({ version, notes, onQuit }: Ready): void {
    const text = onQuit
      ? t('O Kestrun %@ está pronto e instala quando você sair do Kestrun.', version)
      : t('O Kestrun %@ está pronto para instalar.', version);
    // Handing over the install gives the sheet its own restart button.
    const news = () => showReleaseNotes(version, notes, this.install);
    // Without items there is no pill for the news, since the sheet would have no changes to list.
    this.fill(
      text,
      ...(releaseItems(notes).length > 0 ? [pill(t('Novidades'), news, { name: 'notes' })] : []),
      this.later(version),
      pill(t('Reiniciar'), this.install, { name: 'restart', filled: true }),
    );
  }

  /**
   * The sentence stays short, and what the system said goes into a tip: on the copy pill for a
   * command, on the words for a folder or a message.
   */
  private showFailure(version: string, failed: UpdateFailure): void {
    const again = pill(t('Tentar de novo'), this.install, { name: 'restart', filled: true });
    const later = this.later(version);
    switch (failed.kind) {
      case 'deb': {
        const text = t('O Kestrun %@ não instalou: faltou a permissão de administrador.', version);
        return void this.fill(text, copyCommand(failed.command), later, again);
      }
      case 'folder': {
        const text = t('O Kestrun %@ não pode trocar o próprio arquivo nesta pasta.', version);
        const address = installURL(currentLanguage());
        // The address is there whenever this runs, because the pill is only made when there is
        // one.
        const open = () => void native().openExternal(address!);
        // No pill tries again here: the site takes that place, and without an address only the one
        // for later is left.
        const site = address ? [pill(t('Abrir o site'), open, { name: 'site', filled: true })] : [];
        return tip(this.fill(text, later, ...site), { title: failed.folder });
      }
      case 'other':
        tip(this.fill(t('Não deu para instalar o Kestrun %@.', version), later, again), {
          title: saidText(failed.message),
        });
    }
  }

  private later(version: string): HTMLElement {
    const put = () => {
      // Noted before the next state comes, which `show` compares with it.
      this.dismissed = version;
      this.el.hidden = true;
    };
    return pill(t('Depois'), put, { name: 'later' });
  }

  /** Answers the element of the text. */
  private fill(text: string, ...pills: readonly HTMLElement[]): HTMLElement {
    const words = h('span', 'cards-toast-text', text);
    // Replaces the pills of the state before, so none of them can act on an older version.
    this.el.replaceChildren(drawn('toast-icon', icon('download', 16, { stroke: 1.8 })), words, ...pills);
    return words;
  }
}

function copyCommand(command: string): HTMLElement {
  const el = pill(
    t('Copiar o comando'),
    () => {
      native().writeClipboard(command);
      // The new label stays until the next state draws a fresh pill.
      el.textContent = t('Copiado');
    },
    { name: 'copy-command' },
  );
  tip(el, { title: command });
  return el;
}
