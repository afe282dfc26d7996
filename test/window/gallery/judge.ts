import { build } from 'esbuild';
import { join } from 'node:path';
import type { Frame, Page } from 'playwright';

/** Judges how a page looks, by a script that runs inside it. */
export class Judge {
  private readonly script: string;

  private constructor(script: string) {
    this.script = script;
  }

  static async load(): Promise<Judge> {
    const { outputFiles } = await build({
      entryPoints: [join(import.meta.dirname, '../../pages/judge.ts')],
      bundle: true,
      write: false,
      format: 'iife',
      globalName: 'judging',
      target: 'chrome120',
    });
    return new Judge(outputFiles[0]!.text);
  }

  /** Of the page and of the pages framed in it that can be seen. */
  async faults(page: Page): Promise<string[]> {
    const isSeen = async (frame: Frame): Promise<boolean> =>
      frame.parentFrame() === null || (await frame.frameElement()).isVisible();
    const open = page.frames().filter((frame) => frame.url() !== 'about:blank');
    const seen = await Promise.all(open.map((frame) => isSeen(frame).catch(() => false)));
    const frames = open.filter((_, index) => seen[index]);
    const found = await Promise.all(
      frames.map((frame) => frame.evaluate<string[]>(`${this.script}; judging.judge()`).catch(() => [])),
    );
    return found.flat();
  }

  /** Moves the keyboard through every control, so a screen that closes when it is left comes last. */
  async focus(page: Page): Promise<string[]> {
    await page.evaluate(`document.activeElement.closest('.xterm') && document.activeElement.blur()`);
    await page.keyboard.press('F8'); // after a click the browser shows no focus
    return page.evaluate(`${this.script}; judging.unfocusable()`);
  }
}
