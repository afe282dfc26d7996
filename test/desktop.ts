// A desktop of its own without a screen, where programs are driven by real keys.
import { execFileSync, spawn, spawnSync, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as pause } from 'node:timers/promises';
import { startXServer, type XServer } from './x-server.ts';

const TOOLS = ['Xvfb', 'openbox', 'xdotool'];

export class TestDesktop {
  private readonly server: XServer;
  private readonly processes: ChildProcess[] = [];

  private constructor(server: XServer) {
    this.server = server;
  }

  /** Those of the tools that this computer lacks. */
  static missing(...more: string[]): string[] {
    return [...TOOLS, ...more].filter((tool) => spawnSync('sh', ['-c', `command -v ${tool}`]).status !== 0);
  }

  static async start(): Promise<TestDesktop> {
    const desktop = new TestDesktop(await startXServer('-screen', '0', '1280x800x24'));
    desktop.run('openbox');
    await pause(300);
    return desktop;
  }

  get env(): Record<string, string> {
    return { DISPLAY: this.server.display, WAYLAND_DISPLAY: '' };
  }

  run(program: string, args: readonly string[] = [], env: Record<string, string> = {}): ChildProcess {
    const process_ = spawn(program, args, { env: { ...process.env, ...this.env, ...env }, stdio: 'ignore' });
    this.processes.push(process_);
    return process_;
  }

  /** Starts a program and waits until its window has the keyboard. */
  async open(name: string, program: string, args: readonly string[]): Promise<void> {
    this.run(program, args);
    for (let tries = 0; tries < 100; tries++) {
      await pause(100);
      try {
        this.tool('search', '--onlyvisible', '--class', name, 'windowactivate', '--sync');
        return;
      } catch {
        // not there yet, or another window went while it was looked for
      }
    }
    throw new Error(`${program} shows no window`);
  }

  /** A command of xdotool. */
  tool(...args: string[]): string {
    return execFileSync('xdotool', args, { env: { ...process.env, ...this.env }, timeout: 20_000, stdio: 'pipe' })
      .toString()
      .trim();
  }

  async stop(): Promise<void> {
    for (const one of this.processes.reverse()) {
      if (one.exitCode !== null || one.signalCode !== null) continue;
      one.kill();
      await once(one, 'exit');
    }
    this.server.stop();
  }
}
