// The proof that the person at the machine is its owner, which opens the vault for them until it is revoked.
import { EngineError } from '../method.ts';
import { runProgram } from '../run-program.ts';

/** Declared to the system by the file `kestrun.policy`, which a package installs. */
const ACTION = 'app.kestrun.desktop.reveal-secret';
const PATIENCE = 120_000;

export type Verified = { ok: true; method: string } | { ok: false; available: false };

/** Answers with the exit code; null when the program cannot be started or the person does not answer it. */
export type ExitCode = (file: string, args: readonly string[]) => Promise<number | null>;

const exitCode: ExitCode = async (file, args) =>
  runProgram([file, ...args], { timeout: PATIENCE }).then(
    ({ code }) => code,
    () => null,
  );

export class Owner {
  private readonly run: ExitCode;
  private confirmed = false;
  /** Raised by each `forget`: a prompt that was on screen then no longer counts. */
  private turn = 0;

  constructor(run = exitCode) {
    this.run = run;
  }

  get isConfirmed(): boolean {
    return this.confirmed;
  }

  /** `inApp`: the person has confirmed in the window, which counts only where the system cannot ask. */
  async verify(inApp: boolean): Promise<Verified> {
    if (this.confirmed) return { ok: true, method: 'held' };
    const { turn } = this;
    const method = (await this.asked()) ? 'polkit' : inApp && 'app';
    if (!method) return { ok: false, available: false };
    if (turn !== this.turn) throw new EngineError('cancelled', 'A confirmação foi interrompida.');
    this.confirmed = true;
    return { ok: true, method };
  }

  forget(): void {
    this.turn++;
    this.confirmed = false;
  }

  /** Answers false where the system has no prompt for this. */
  private async asked(): Promise<boolean> {
    if ((await this.run('pkaction', ['--action-id', ACTION])) !== 0) return false;
    const subject = ['--process', String(process.pid)];
    switch (await this.run('pkcheck', ['--action-id', ACTION, ...subject, '--allow-user-interaction'])) {
      case 0:
        return true;
      case 2: // the desktop has nothing that could show the prompt
        return false;
      case 3:
        throw new EngineError('cancelled', 'A confirmação foi cancelada.');
      default:
        throw new EngineError('refused', 'O sistema não confirmou que é você.');
    }
  }
}
