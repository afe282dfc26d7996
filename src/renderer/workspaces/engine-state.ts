import type { EngineStatus } from '../../shared/bridge.ts';
import { report } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import type { Toast } from '../ui/toasts.ts';

export interface StatusHost {
  /** Runs on every ready status: a repeated one may announce more. */
  features(names: readonly string[]): void;
  show(status: EngineStatus): void;
  /** The engine has become ready; `again` tells that it was ready before in this page. */
  connected(again: boolean): Promise<void>;
  /** The engine is not ready. Comes with every such status. */
  parked(): void;
}

/** Whether the engine can be asked now. If not, the person reads so. */
export function engineThere({ ready, toast }: { ready(): boolean; readonly toast: Toast }): boolean {
  const there = ready();
  if (!there) toast(t('Sem conexão com o motor.'), 'error');
  return there;
}

/** The engine as the window knows it: not ready, or ready. Only the step to ready starts the loads. */
export class EngineState {
  status: EngineStatus = { state: 'connecting', socket: '' };
  private readonly host: StatusHost;
  private everReady = false;

  constructor(host: StatusHost) {
    this.host = host;
  }

  get ready(): boolean {
    return this.status.state === 'ready';
  }

  /** The system that the engine runs on; null while it is not ready. */
  get platform(): string | null {
    return this.status.state === 'ready' ? this.status.platform : null;
  }

  set(status: EngineStatus): void {
    const before = this.ready;
    this.status = status;
    if (status.state === 'ready') this.host.features(status.features ?? []);
    this.host.show(status);
    if (!this.ready) return this.host.parked();
    if (before) return;
    const again = this.everReady;
    this.everReady = true;
    this.host.connected(again).catch(report);
  }
}
