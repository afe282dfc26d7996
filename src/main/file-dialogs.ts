import { existsSync } from 'node:fs';
import type { Desktop, ShellWindow } from '../shell/index.ts';
import type { FileDialogs, OpenDialog } from './desktop.ts';

/** The desktop's dialog, else the browser's, which knows only whether several files may be chosen. */
export class WindowDialogs implements FileDialogs {
  /** What a tool that is attached to this process answers in the person's place, without a dialog. */
  instead: readonly string[] | null = null;
  private readonly window: () => ShellWindow | null;
  private readonly desktop: Pick<Desktop, 'chooseFiles'>;

  constructor(window: () => ShellWindow | null, desktop: Pick<Desktop, 'chooseFiles'>) {
    this.window = window;
    this.desktop = desktop;
  }

  async pick({ several = false, button, title = button ?? '', folder }: OpenDialog): Promise<string[]> {
    if (this.instead) return this.instead.filter((path) => existsSync(path)).slice(0, several ? undefined : 1);
    const chosen = await this.desktop.chooseFiles({ title, button, several, folder });
    return chosen ?? (await this.window()?.pickFiles({ multiple: several })) ?? [];
  }
}
