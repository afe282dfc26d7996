/*
 * Plays runs of `WindowsLid` against a real temporary folder and power plans kept in memory, and
 * checks that the person's lid actions come back after a release, a crash, a quit or a failed
 * command. Runs share nothing but the folder and the plans, so a later one knows of an earlier one
 * only through its note. The watcher is a stub that does nothing, which leaves the giving back to
 * the runs themselves.
 */
import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { LidAction } from './powercfg.ts';
import type { RunResult } from './run-program.ts';
import { WindowsLid } from './windows-lid.ts';

const BALANCED = '381b4222-f694-41f0-9685-ff5bb260df2e';
const SAVER = 'a1841308-3541-4fab-bc81-f71556f20b4a';

/** The power plans of a computer, behind the program that reads and sets them. */
class Plans {
  active = BALANCED;
  /** Commands that fail. */
  broken: string[] = [];
  /**
   * No action starts at 0, since 0 is what a hold sets and giving back touches only sides that are
   * 0 now.
   */
  readonly lid: Record<string, LidAction> = { [BALANCED]: { ac: 1, dc: 2 }, [SAVER]: { ac: 3, dc: 1 } };

  /**
   * An arrow property, because it is handed over bare as `powercfgSync` and still needs `this`.
   * The two skipped places are the names of the lid's setting.
   */
  readonly run = ([flag = '', scheme = '', , , value]: readonly string[]): RunResult => {
    const lid = this.lid[scheme];
    // A plan that is not in `lid` fails like a broken command, so deleting its key is enough to
    // delete the plan.
    if (this.broken.includes(flag) || (scheme && !lid)) return { code: 1, stdout: '', stderr: 'Acesso negado.\r\n' };
    if (flag === '/setacvalueindex') lid!.ac = Number(value);
    if (flag === '/setdcvalueindex') lid!.dc = Number(value);
    if (flag === '/getactivescheme') return ok(`GUID do Esquema: ${this.active.toUpperCase()}  (Equilibrado)\r\n`);
    // The minimum comes first as a decoy: the parser must take the last two values.
    return ok(flag === '/qh' ? `Mínimo: 0x00000000\r\nAC: ${hex(lid!.ac)}\r\nDC: ${hex(lid!.dc)}\r\n\r\n` : '');
  };
}

const ok = (stdout: string): RunResult => ({ code: 0, stdout, stderr: '' });
const hex = (value: number): string => `0x${value.toString(16).padStart(8, '0')}`;

let folder: string;
let plans: Plans;

/** A run of the app. One that is not asked to end has been killed. */
const start = (pid: number): WindowsLid =>
  new WindowsLid({
    ...{ folder: join(folder, 'acordado'), pid, log: () => {}, watch: () => {}, settle: 0 },
    ...{ powercfg: async (args) => plans.run(args), powercfgSync: plans.run },
  });

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kest-lid-'));
  plans = new Plans();
});
afterEach(() => rmSync(folder, { recursive: true }));

test('a closed lid does nothing while it is held, and then what the person had set', async () => {
  const lid = start(1);
  await lid.apply(true, true);
  expect([plans.lid[BALANCED], lid.status().holding]).toEqual([{ ac: 0, dc: 0 }, true]);
  plans.lid[BALANCED]!.dc = 3; // the person changes it meanwhile
  await lid.apply(true, false);
  expect([plans.lid[BALANCED], lid.status().holding]).toEqual([{ ac: 1, dc: 3 }, false]);
  expect(readdirSync(join(folder, 'acordado'))).toEqual([]);
});

test('the start after a crash gives the lid back, also when it is wanted again at once', async () => {
  await start(1).apply(true, true);
  const next = start(2);
  // The copy is taken after the recovery and before the queued hold, which would set the same
  // object to zeros again.
  const recovered = next.recoverOnLaunch().then(() => ({ ...plans.lid[BALANCED] }));
  const held = next.apply(true, true);
  expect(await recovered).toEqual({ ac: 1, dc: 2 });
  await held;
  expect(next.status()).toMatchObject({ holding: true, restored: true });
  next.stopForQuit();
  expect(plans.lid[BALANCED]).toEqual({ ac: 1, dc: 2 });
  // After `stopForQuit` the lid is closed to new holds, so this changes nothing.
  await next.apply(true, true);
  expect(plans.lid[BALANCED]).toEqual({ ac: 1, dc: 2 });
});

test('what cannot be given back is not forgotten, whichever plan is in use by then', async () => {
  await start(1).apply(true, true);
  plans.broken = ['/qh'];
  await start(2).recoverOnLaunch();
  plans.broken = ['/setacvalueindex'];
  const third = start(3);
  await third.recoverOnLaunch();
  await third.shutdown();
  // The mains side is set first and its failure ends the attempt, so the battery side is not tried
  // either and the note stays.
  expect(third.status()).toMatchObject({ error: 'Acesso negado.', restored: false });
  plans.broken = [];
  plans.active = SAVER;
  const fourth = start(4);
  await fourth.apply(true, true);
  // The fourth run skips `recoverOnLaunch`, yet finds the note of the other plan while taking hold
  // and restores that plan before it changes this one.
  expect(plans.lid).toEqual({ [BALANCED]: { ac: 1, dc: 2 }, [SAVER]: { ac: 0, dc: 0 } });
  await fourth.shutdown();
  expect(plans.lid[SAVER]).toEqual({ ac: 3, dc: 1 });
});

test('what a quit cannot give back is left to the watcher', async () => {
  const lid = start(1);
  await lid.apply(true, true);
  plans.broken = ['/setacvalueindex'];
  await lid.shutdown();
  lid.stopForQuit();
  // The failed shutdown keeps the token as well as the note, because a real watcher acts only when
  // both exist.
  expect(readdirSync(join(folder, 'acordado')).sort()).toEqual(['tampa-windows.json', 'vigia-1-1.token']);
});

test('a plan that was deleted has taken its action with it', async () => {
  await start(1).apply(true, true);
  delete plans.lid[BALANCED];
  // Another plan must be active: if the unreadable plan were still the active one, that would
  // count as a failure and the note would stay.
  plans.active = SAVER;
  await start(2).recoverOnLaunch();
  expect(existsSync(join(folder, 'acordado/tampa-windows.json'))).toBe(false);
});

test('a plan that takes only half of the change gets that half back', async () => {
  // The mains side goes to 0 before the battery side fails. Giving back then sets only the mains
  // side, as the battery side still reads 2, so the broken command is not needed again.
  plans.broken = ['/setdcvalueindex'];
  const lid = start(1);
  await lid.apply(true, true);
  expect([plans.lid[BALANCED], lid.status()]).toMatchObject([
    { ac: 1, dc: 2 },
    { holding: false, error: 'Acesso negado.' },
  ]);
});
