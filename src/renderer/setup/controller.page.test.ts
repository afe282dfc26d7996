/*
 * Drives the setup controller, with the screens it draws, against a host that answers from memory.
 * Before each test the page, the features and the host are made anew; `answers` holds what the
 * engine would reply, and a test may change it midway. Requests and the host's calls `finished`
 * and `newTerminal` land in the one list `asked`, so a test can tell both what was asked and what
 * was not. `setEnabled(true)` has to come before `connected()` or `open()`, which otherwise show
 * nothing.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { setFeatures } from '../base/features.ts';
import { SetupController, type SetupHost } from './controller.ts';

let answers: Record<string, unknown>;
let asked: string[];
let host: SetupHost;
let setup: SetupController;

beforeEach(() => {
  localStorage.clear();
  document.body.innerHTML = '<div id="app"><button id="behind"></button></div>';
  setFeatures(['setup', 'voice']);
  [answers, asked] = [{ 'setup.status': {}, 'setup.refresh': {}, 'setup.finish': { completed: true } }, []];
  host = {
    api: {
      request: async (method) => {
        asked.push(method);
        // A method without an entry, such as `setup.stop`, gets an error reply, which leaves the
        // controller's status as it was.
        return method in answers ? { ok: answers[method] } : { err: { code: 'failed', msg: '' } };
      },
    },
    app: document.getElementById('app')!,
    autoShow: true,
    installKind: 'deb',
    finished: () => asked.push('finished'),
    newTerminal: (agent) => asked.push(`terminal ${agent}`),
    newServer: () => {},
    newWorkspace: () => {},
    keys: () => '',
    toast: () => {},
    shownChanged: () => {},
  };
  setup = new SetupController(host);
  setup.setEnabled(true);
});
afterEach(() => setup.hide());

const press = (name: string) => document.querySelector<HTMLElement>(`[data-action=${name}]`)!.click();
const behind = () => document.getElementById('behind')!.inert;

test('it shows by itself until it is finished, and what it made inert lives again', async () => {
  await setup.connected();
  expect([setup.drawn, behind()]).toEqual(['welcome', true]);
  expect(setup.key({ kind: 'newTerminal' })).toBe(true);
  expect(setup.key({ kind: 'copy' })).toBe(false);
  press('begin');
  setup.go('accounts');
  // The welcome step has begun a look already and its reply is still being waited for, so the
  // later steps share that one request.
  expect(asked.filter((method) => method === 'setup.refresh')).toHaveLength(1);
  setup.changed({ tools: [{ tool: 'claude', state: 'installed' }], run: { purpose: 'install', running: true } });
  // An unreadable status is dropped whole: the running installation from the call before still
  // counts, and so the next line starts nothing.
  setup.changed({ tools: 'nonsense' });
  setup.install('codex'); // one at a time
  expect(setup.terminal).toBeNull();
  setup.go('done');
  expect(setup.key({ kind: 'newTerminal' })).toBe(true); // as the card says
  expect([setup.shown, behind(), setup.key({ kind: 'newTerminal' })]).toEqual([false, false, false]);
  // The run was still going, hence `setup.stop`; claude was the installed agent, hence its
  // terminal. A quick start does not go through `finish()`, so `finished` stays out.
  expect(asked).toEqual(expect.arrayContaining(['setup.stop', 'setup.finish', 'terminal claude']));
  expect(asked).not.toContain('finished');
  await setup.connected();
  expect(setup.shown).toBe(true); // the engine still says that it was not finished
  answers['setup.status'] = { completed: true };
  setup.hide();
  await setup.connected();
  expect(setup.shown).toBe(false);
});

test('what the engine tells ends no press, and takes the keyboard from no button', async () => {
  setup.open();
  const place = () => document.querySelector<HTMLElement>('[data-action=continue]')!;
  place().focus();
  await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)));
  expect(document.activeElement).toBe(place());
  const pressed = place();
  pressed.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  setup.changed({});
  // Between pointerdown and pointerup the old button has to stay in the page, or the click would
  // be lost with it.
  expect(place()).toBe(pressed);
  pressed.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
  await expect.poll(place).not.toBe(pressed);
});

test('the step about the voice is there only with its field, which keeps what is being typed in it', async () => {
  setup.open();
  setup.go('voice');
  expect(setup.drawn).toBe('done');
  const draw = () => Object.assign(document.createElement('input'), { name: 'voice-key' });
  const other = new SetupController({ ...host, voiceField: () => draw });
  // Closed first, so that the second screen finds the page free and makes inert, and later frees,
  // what is behind it by itself.
  setup.hide();
  other.setEnabled(true);
  other.open();
  other.go('voice');
  document.querySelector<HTMLElement>('[name=voice-key]')!.focus();
  other.changed({});
  expect((document.activeElement as HTMLInputElement).name).toBe('voice-key');
  expect(document.querySelector('[data-step=voice][aria-current]')).not.toBeNull();
  other.hide();
});

test('what cannot be installed here is offered in neither step', () => {
  setup.open();
  // Nothing is awaited in this test, so the reply to `setup.refresh` cannot replace this status
  // before the loop has ended.
  setup.changed({
    tools: ['claude', 'codex'].map((tool) => ({ tool, state: 'missing', installable: tool === 'claude' })),
    accounts: ['claude', 'codex'].map((agent) => ({ agent, state: 'notInstalled' })),
  });
  for (const step of ['tools', 'accounts'] as const) {
    setup.go(step);
    const offers = [...document.querySelectorAll<HTMLElement>('[data-action^=install-]')];
    expect(offers.map(({ dataset }) => dataset.action)).toEqual(['install-claude']);
  }
});
