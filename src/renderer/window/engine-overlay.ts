import type { EngineStatus } from '../../shared/bridge.ts';
import { t } from '../base/i18n.ts';
import { byId } from '../ui/element.ts';

/** What the person is told while the engine is not there. It has no buttons: the link tries again by itself. */
export function engineNotice(status: EngineStatus): { title: string; detail: string } | null {
  switch (status.state) {
    case 'ready':
      return null;
    case 'connecting':
      return { title: t('Conectando ao motor…'), detail: status.socket };
    case 'starting':
      return { title: t('Iniciando o motor…'), detail: status.bin ?? '' };
    case 'missing':
      return {
        title: t('Motor não encontrado'),
        detail: status.bin
          ? t('O motor em %@ não respondeu. Procurando em %@.', status.bin, status.socket)
          : t('Nenhum kest-engine escutando em %@. Inicie o motor ou defina KEST_ENGINE_BIN.', status.socket),
      };
    case 'incompatible':
      return { title: t('Motor incompatível'), detail: status.reason ?? '' };
    case 'lost':
      return { title: t('Sem conexão com o motor'), detail: t('Tentando de novo…') };
  }
}

export class EngineOverlay {
  private readonly el = byId('engine-state');
  private readonly title = byId('engine-title');
  private readonly detail = byId('engine-detail');

  show(status: EngineStatus): void {
    const notice = engineNotice(status);
    this.el.hidden = !notice;
    if (!notice) return;
    this.el.dataset.state = status.state;
    this.title.textContent = notice.title;
    this.detail.textContent = notice.detail;
  }
}
