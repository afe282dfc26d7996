// Takes pictures of all screens in all their looks, and writes beside them what a machine finds wrong.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { AREAS, FIRST } from './gallery/areas.ts';
import { Findings } from './gallery/findings.ts';
import { Judge } from './gallery/judge.ts';
import { chosenLooks, type Size } from './gallery/looks.ts';
import { isWindow } from './gallery/parts.ts';
import { Pictures } from './gallery/pictures.ts';
import { Stage, type Screen, type Screens } from './gallery/stage.ts';
import { fill } from './gallery/world.ts';

const args = process.argv.slice(2);
const names = args.filter((arg) => !arg.startsWith('--'));
/**
 * Arguments with two dashes choose looks and are passed on without the dashes; the others are
 * beginnings of screen names.
 */
const looks = chosenLooks(args.filter((arg) => arg.startsWith('--')).map((arg) => arg.slice(2)));
/**
 * Without names every screen is taken. A beginning is enough, so canvas picks canvas, canvas-near
 * and canvas-find alike.
 */
const chosen = (screens: Screens) =>
  Object.entries(screens).filter(([name]) => names.length === 0 || names.some((start) => name.startsWith(start)));

const stage = new Stage();
const pictures = new Pictures();
const findings = new Findings();
const judge = await Judge.load();
/** The focus depends on neither language, theme nor size. */
const focused = new Set<string>();

/**
 * Opens the screen once for a language and size, then pictures and judges it in each theme without
 * opening it again. If the screen gives back another window, that one is judged; otherwise it is
 * the main window.
 */
async function take(name: string, screen: Screen, size: Size): Promise<void> {
  await stage.rest();
  const part = await screen(stage);
  const page = isWindow(part) ? part : stage.page;
  for (const theme of looks.themes) {
    const look = `${stage.language}-${theme}-${size}`;
    for (const shown of new Set([stage.page, page])) await shown.emulateMedia({ colorScheme: theme });
    await stage.still();
    await pictures.take(name, look, page, part);
    findings.add(name, look, await judge.faults(page));
  }
  if (focused.has(name)) return;
  // Noted before the check, so a check that fails is not repeated. A screen that did not open is
  // not noted and gets its turn in the next size or language.
  focused.add(name);
  findings.add(name, 'keyboard', await judge.focus(page));
}

async function walk(screens: Screens): Promise<void> {
  const some = chosen(screens);
  if (some.length === 0) return;
  for (const language of looks.languages) {
    await stage.rest();
    await stage.speak(language);
    for (const size of looks.sizes) {
      await stage.rest();
      await stage.size(size);
      for (const [name, screen] of some) {
        // A screen that fails becomes a finding and the walk goes on. The picture's name carries
        // no look, so a later failure of the same screen replaces it.
        await take(name, screen, size).catch(async (error: Error) => {
          await stage.page.screenshot({ path: join(pictures.folder, `${name}.missing.png`) }).catch(() => {});
          findings.add(name, `${language}-${size}`, [
            `did not show: ${error.message.split('\n').slice(0, 3).join(' ')}`,
          ]);
        });
      }
    }
  }
}

try {
  await stage.open();
  await walk(FIRST);
  // The first screens need a window without workspaces, so filling waits for them, and is skipped
  // if no area was asked for.
  if (chosen(AREAS).length > 0) {
    await fill(stage);
    await walk(AREAS);
  }
} catch (error) {
  console.error(error); // what was taken until then is still worth a look
  // Only sets the code, so that closing, the sheets and the findings still follow.
  process.exitCode = 1;
} finally {
  await stage.close();
}
await pictures.sheets();
writeFileSync(join(pictures.folder, 'findings.txt'), findings.text);
console.log(`${findings.text}\n${pictures.folder}`);
