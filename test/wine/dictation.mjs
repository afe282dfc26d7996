// Dictation into another program on Windows, with real keys: `node scripts/windows.mjs`, then `node test/wine/dictation.mjs`. The
// other program is Wine's Notepad, whose menus open when Alt is tapped; the speech service is a stand-in. It takes xdotool.
import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { build } from 'esbuild';
import { engineOf, underWine, until } from './wine.mjs';

const parts = `export * from './voice-service.ts'; export * from './tone.ts';`;
const { outputFiles } = await build({
  ...{ bundle: true, write: false, platform: 'node', format: 'esm' },
  stdin: { contents: parts, loader: 'ts', resolveDir: join(import.meta.dirname, '..') },
});
const { GOOD_KEY, tone, VoiceService } = await import(
  `data:text/javascript,${encodeURIComponent(outputFiles[0].text)}`
);

const RIGHT_ALT = '108';

await underWine(async (wine) => {
  const service = await VoiceService.start();
  const sound = join(wine.folder, 'tone.wav');
  writeFileSync(sound, tone());
  rmSync(join(wine.program, 'package-type'), { force: true }); // an installed copy asks nobody but the real service
  wine.env.KEST_GEMINI_URL = service.address;
  wine.env.KEST_USER_DATA = wine.path(join(wine.person, 'AppData/Roaming/Kestrun'));
  wine.switches = ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${sound}`];
  const page = await wine.openFirst();
  const ask = (text) => page.evaluate(text);
  const x = (...args) => spawnSync('xdotool', args, { env: wine.env, encoding: 'utf8' }).stdout.trim();
  const phase = (wanted) => until(wanted, () => ask(`__kest.voice().phase === '${wanted}'`));

  await until('the voice', () => ask('__kest.voice()?.button'));
  await engineOf(page)('voice.key.set', { key: GOOD_KEY });
  const opened = page.context().waitForEvent('page');
  await page.keyboard.press('Control+,');
  const settings = await opened;
  await settings.locator('[name=page-voice]').click();
  await settings.locator('[name=voice-anywhere]').click();
  await settings.locator('[data-name=voice-anywhere-status]').waitFor();
  await settings.close();

  const letter = join(wine.drive, 'letter.txt');
  writeFileSync(letter, '');
  wine.compile('clipboard');
  wine.run('C:\\clipboard.exe', 'put', 'C:\\letter.txt');
  const isStillCopied = () => {
    wine.run('C:\\clipboard.exe', 'get', 'C:\\note.txt');
    assert.match(readFileSync(join(wine.drive, 'note.txt'), 'latin1'), /\\letter\.txt$/m);
  };
  wine.run('start', 'notepad', 'C:\\letter.txt');
  const window = await until('Notepad', () => x('search', '--onlyvisible', '--name', 'letter'));
  x('mousemove', '--window', window, '200', '200', 'click', '1');
  await pause(500);
  /** Once the text is in: no key may come in between while Ctrl is down. */
  const reads = async (text) => {
    await phase('idle');
    await pause(1000);
    x('key', 'ctrl+s');
    await until(text, () => readFileSync(letter, 'latin1') === text);
  };
  const tap = (times) => {
    const once = ['keydown', RIGHT_ALT, 'sleep', '0.06', 'keyup', RIGHT_ALT, 'sleep', '0.06'];
    x(...Array.from({ length: times }, () => once).flat());
  };

  x('keydown', RIGHT_ALT, 'sleep', '0.05', 'click', '1', 'keyup', RIGHT_ALT);
  x('keydown', 'Shift_L', 'keydown', RIGHT_ALT, 'sleep', '0.05', 'keyup', RIGHT_ALT, 'keyup', 'Shift_L');
  await pause(1000);
  assert.ok(await ask(`__kest.voice().phase === 'idle'`), 'the key was not tapped alone');
  tap(1);
  const live = await service.liveCall();
  await phase('listening');
  live.final('Bom dia');
  live.final(', pessoal');
  live.interim('tudo certo');
  await until('what is heard', () => ask(`__kest.voice().interim === 'tudo certo'`));
  await pause(1000);
  wine.picture('dictation');
  x('key', 'Return');
  await reads('Bom dia, pessoal tudo certo\r\n');
  isStillCopied();
  console.log('Three phrases and Return went into Notepad, and the copied file is still copied.');

  service.polish = () => 'Oi';
  x('key', 'ctrl+Home', ...Array.from('Bom dia', () => 'shift+Right'));
  tap(2);
  await until('what is selected', () => service.polishes.length > 0);
  assert.match(service.polishes[0].user, /\nBom dia$/);
  await reads('Oi, pessoal tudo certo\r\n');
  isStillCopied();
  console.log('Two taps polished what was selected.');

  tap(1);
  (await service.liveCall(1)).interim('nada disso');
  await until('what is heard', () => ask(`__kest.voice().interim === 'nada disso'`));
  x('key', 'Escape');
  await reads('Oi, pessoal tudo certo\r\n');
  await service.stop();
});
