import { Terminal } from '@xterm/headless';
import { expect, test } from 'vitest';
import { Recording } from './recording.ts';

const bytes = (text: string): Uint8Array => Buffer.from(text);

/** What an emulator shows of a replay, and what it answers to the program. */
async function shown(recording: Recording): Promise<{ lines: string[]; terminal: Terminal; answers: string }> {
  const terminal = new Terminal({ cols: 80, rows: 5, scrollback: 5000, allowProposedApi: true });
  let answers = '';
  terminal.onData((data) => (answers += data));
  await new Promise<void>((done) => terminal.write(recording.replay(), done));
  const { active } = terminal.buffer;
  const lines = Array.from({ length: active.length }, (_, y) => active.getLine(y)!.translateToString(true));
  return { lines, terminal, answers };
}

test('a replay shows what was printed and asks the emulator nothing', async () => {
  const recording = new Recording();
  recording.push(bytes('olá'));
  recording.push(
    bytes(' \x1b[c\x1b[>c\x1b[6n\x1b[>0q\x1b[?2026$p\x1b]11;?\x07\x1b]52;c;Zm9v\x07\x1bP$qm\x1b\\\x1b[31mred\x1b[m'),
  );
  const { lines, answers } = await shown(recording);
  expect(lines[0]).toBe('olá red');
  expect(answers).toBe('');
});

test('modes outlive the output that set them', async () => {
  const recording = new Recording();
  for (const piece of ['\x1b[?1049h\x1b[?20', '04;1000h', '\x1b[?1000l']) recording.push(bytes(piece));
  for (let line = 0; line < 60_000; line++)
    recording.push(bytes(`line ${line} of a long output that fills it all\r\n`));
  const { lines, terminal } = await shown(recording);
  expect(terminal.buffer.active.type).toBe('alternate');
  expect(terminal.modes).toMatchObject({ bracketedPasteMode: true, mouseTrackingMode: 'none' });
  expect(lines.at(-2)).toContain('line 59999 ');
  expect(recording.replay().length).toBeLessThan(2.1 * 1024 * 1024);
});

test.each(['', '\x1b[?1049h\x1b[Heditor\x1b[?1049l', '\x1b[?1049h\x1b[Heditor'])(
  'other output goes on below %j',
  async (last) => {
    const recording = new Recording();
    recording.push(bytes(`um\r\ndois${last}`));
    recording.push(recording.plain());
    recording.push(bytes('\r\ntrês'));
    expect((await shown(recording)).lines.slice(0, 3)).toEqual(['um', 'dois', 'três']);
  },
);
