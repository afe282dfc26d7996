// The proof that the person at the machine is its owner, which opens the vault for them until it is revoked.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { OwnerPrompt } from '../../shared/machine-records.ts';
import { told } from '../method.ts';
import { runProgram } from '../run-program.ts';

/** Declared to the system by the file `kestrun.policy`, which a package installs. */
const ACTION = 'app.kestrun.desktop.reveal-secret';
const POLICY = `/usr/share/polkit-1/actions/${ACTION}.policy`;
const PATIENCE = 120_000;

export type Verified = { ok: true; method: string } | { ok: false; available: false };

/** Answers with the exit code; null when the program cannot be started or the person does not answer it. */
export type ExitCode = (file: string, args: readonly string[], input?: string) => Promise<number | null>;

const exitCode: ExitCode = async (file, args, input) =>
  runProgram([file, ...args], { timeout: PATIENCE, input }).then(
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
    if (turn !== this.turn) throw told('cancelled', 'A confirmação foi interrompida.');
    this.confirmed = true;
    return { ok: true, method };
  }

  /** How the proof is asked for on this computer. */
  async prompt(): Promise<OwnerPrompt> {
    const code = await this.run('pkaction', ['--action-id', ACTION]);
    if (code === 0) return 'system';
    return code !== null && (await this.run('pkexec', ['--version'])) === 0 ? 'unregistered' : 'window';
  }

  /** Teaches the system the prompt, which takes the administrator's password once. */
  async register(): Promise<void> {
    // What is written comes from this process: a file of the person's could be changed while the system asks.
    const policy = readFileSync(join(__dirname, 'kestrun.policy'), 'utf8');
    const code = await this.run('pkexec', ['sh', '-c', 'umask 022 && cat >"$0"', POLICY], policy);
    if (code !== 0) throw told('refused', 'O sistema não deu a permissão de administrador.');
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
        throw told('cancelled', 'A confirmação foi cancelada.');
      default:
        throw told('refused', 'O sistema não confirmou que é você.');
    }
  }
}
