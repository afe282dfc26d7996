import { existsSync } from 'node:fs';
import type { ShellWindow } from '../shell/index.ts';
import type { FileDialogs, OpenDialog } from './desktop.ts';

/** The system's dialogs over the app window. */
export class WindowDialogs implements FileDialogs {
  /** What a tool that is attached to this process answers in the person's place, without a dialog. */
  instead: readonly string[] | null = null;
  private readonly window: () => ShellWindow | null;

  constructor(window: () => ShellWindow | null) {
    this.window = window;
  }

  async pick({ several = false }: OpenDialog): Promise<string[]> {
    if (this.instead) return this.instead.filter((path) => existsSync(path)).slice(0, several ? undefined : 1);
    return (await this.window()?.pickFiles({ multiple: several })) ?? [];
  }
}
