/*
 * Turns the state of the engine into the words that cover the window while it cannot be used.
 * `engineNotice` picks the title and detail without touching the page, and null means that nothing
 * needs to be said. `EngineOverlay` writes the result into elements the page already has.
 */
import type { EngineStatus } from '../../shared/bridge.ts';
import type { EngineFault } from '../../shared/engine-fault.ts';
import { saidText } from '../base/engine-text.ts';
import { t } from '../base/i18n.ts';
import { byId } from '../ui/element.ts';

/** Why the engine does not start, where the person can help it. */
function faultNotice({ kind, place }: EngineFault): { title: string; detail: string } {
  // There is no default, so the compiler points here when a new kind of fault has no text yet.
  switch (kind) {
    case 'denied':
      return {
        title: t('O Kestrun não pode guardar seus dados'),
        detail: t('%@ é de outra conta deste computador, ou só pode ser lido. Mude isso, e o Kestrun continua.', place),
      };
    case 'full':
      return {
        title: t('O disco está cheio'),
        detail: t('O Kestrun precisa de espaço em %@ para começar.', place),
      };
    case 'inUse':
      return {
        title: t('Outro Kestrun usa os mesmos dados'),
        detail: t('Os dados ficam em %@. Quando o outro terminar, este continua.', place),
      };
    case 'taken':
      return {
        title: t('O Kestrun já está aberto'),
        detail: t('Outra janela usa o motor em %@. Feche-a para continuar aqui.', place),
      };
  }
}

/** What the person is told while the engine is not there. It has no buttons: the link tries again by itself. */
export function engineNotice(status: EngineStatus): { title: string; detail: string } | null {
  // `ready` is the one state that answers null, which is what hides the overlay.
  switch (status.state) {
    case 'ready':
      return null;
    case 'connecting':
      return { title: t('Conectando ao motor…'), detail: status.socket };
    case 'starting':
      return { title: t('Iniciando o motor…'), detail: status.bin ?? '' };
    case 'missing':
      // A known fault comes first, since it tells the person what to change. Without one, the text
      // depends on whether the path of an engine is known.
      if (status.fault) return faultNotice(status.fault);
      return {
        title: t('Motor não encontrado'),
        detail: status.bin
          ? t('O motor em %@ não respondeu. Procurando em %@.', status.bin, status.socket)
          : t('Nenhum kest-engine escutando em %@. Inicie o motor ou defina KEST_ENGINE_BIN.', status.socket),
      };
    case 'incompatible':
      // `said` is preferred when present; `reason` is the fallback.
      return { title: t('Motor incompatível'), detail: status.said ? saidText(status.said) : status.reason };
    case 'lost':
      return { title: t('Sem conexão com o motor'), detail: t('Tentando de novo…') };
  }
}

/**
 * Looks its elements up once, when it is created, so they must be in the page by then.
 */
export class EngineOverlay {
  private readonly el = byId('engine-state');
  private readonly title = byId('engine-title');
  private readonly detail = byId('engine-detail');

  show(status: EngineStatus): void {
    const notice = engineNotice(status);
    this.el.hidden = !notice;
    // The old texts and `data-state` stay in place while hidden; the next notice overwrites all
    // three.
    if (!notice) return;
    this.el.dataset.state = status.state;
    this.title.textContent = notice.title;
    this.detail.textContent = notice.detail;
  }
}
