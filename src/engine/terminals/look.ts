// What an emulator shows of a session's output, for whoever has to read it where no tmux can be asked.
import type { IBufferLine } from '@xterm/headless';
import type { Look } from '../sessions/pane.ts';
import type { Size } from './session.ts';

function withoutFaint(line: IBufferLine): string {
  const cells = Array.from({ length: line.length }, (_, x) => line.getCell(x)!);
  return cells
    .filter((cell) => cell.getWidth() > 0)
    .map((cell) => (cell.isDim() ? ' ' : cell.getChars() || ' '))
    .join('')
    .trimEnd();
}

export async function lookAt(output: Uint8Array, { cols, rows }: Size): Promise<Look> {
  const { default: emulator } = await import('@xterm/headless'); // most engines never need it
  const screen = new emulator.Terminal({ cols, rows, scrollback: 0, allowProposedApi: true });
  await new Promise<void>((drawn) => screen.write(output, drawn));
  const { active } = screen.buffer;
  const lines = Array.from({ length: rows }, (_, y) => active.getLine(active.baseY + y)!);
  const look = {
    rows: lines.map((line) => line.translateToString(true)),
    written: lines.map(withoutFaint),
    x: active.cursorX,
    y: active.cursorY,
  };
  screen.dispose();
  return look;
}
