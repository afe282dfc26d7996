/*
 * Browser tests for agents started outside the app and for the list of running tmux sessions. The
 * first half drives an ExternalController through the engine's news, its badges and its question
 * before a conversion; the second half mounts a SessionsSection in the page with a mocked host.
 * Both talk to the same fake `api`, which logs each request in `asked` and replies from `answers`.
 * Replies must be set before the action that asks for them, since they are looked up at the moment
 * of the request.
 */
import '../styles/tokens.css';
import '../styles/kit.css';
import '../styles/sheets.css';
import { userEvent } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { EngineReply } from '../../shared/protocol.ts';
import { parseExternalAgents, type TmuxSession } from '../../shared/running-sessions.ts';
import { LOCAL } from '../../shared/target.ts';
import type { Node } from '../../shared/workspace.ts';
import { setFeatures } from '../base/features.ts';
import { SessionsSection } from '../new-terminal/running-sessions.ts';
import { terminalBadges } from '../terminals/badges.ts';
import { currentSheet } from '../ui/sheet.ts';
import { ExternalController } from './started-outside.ts';

let asked: [method: string, params: unknown][];
let answers: Record<string, EngineReply | Promise<EngineReply>>;
const api = {
  async request(method: string, params: unknown): Promise<EngineReply> {
    asked.push([method, params]);
    // The entry may be a promise, which lets a test keep a reply on its way for as long as it
    // needs.
    return answers[method] ?? { ok: {} };
  },
};

beforeEach(() => {
  localStorage.clear();
  setFeatures(['convert', 'adopt', 'attention', 'chat', 'maestro']);
  [asked, answers] = [[], {}];
});

afterEach(() => {
  currentSheet()?.close();
  // The section is put straight into the body, so closing the sheet would not take it away.
  document.body.replaceChildren();
});

const press = (name: string) => userEvent.click(document.querySelector(`[name="${name}"]`)!);
const of = (method: string) => asked.filter(([name]) => name === method).map(([, params]) => params);

/**
 * The last column is the waitForIdle that the engine must receive; null means that no conversion
 * may be requested at all.
 */
const answered: [what: string, working: boolean, button: string, wait: boolean | null][] = [
  ['an idle agent is converted at once', false, 'convert', false],
  ['a busy agent may finish first', true, 'convert-later', true],
  ['… or is not waited for', true, 'convert-now', false],
  ['a cancelled question converts nothing', true, 'cancel', null],
];

for (const [what, working, button, wait] of answered) {
  test(what, async () => {
    const outside = new ExternalController({ api, toast: vi.fn(), changed: vi.fn() });
    // The controller must first know the card as an outside agent, or confirm returns without
    // asking anything.
    outside.receive(parseExternalAgents({ cards: { n: 'cursor' } }));
    answers['terminal.external'] = { ok: { agent: 'cursor', working } };
    // Not awaited yet: the promise settles only after a button is pressed further down.
    const done = outside.confirm('w', 'n', 'Testes');
    await vi.waitFor(() => expect(currentSheet()?.name).toBe('convert'));
    expect(currentSheet()!.body.textContent).not.toContain('chat'); // that agent has none
    await press(button);
    await done;
    expect(of('terminal.convert')).toEqual(wait === null ? [] : [{ workspace: 'w', node: 'n', waitForIdle: wait }]);
  });
}

test('a card says that its agent is from outside, then how its conversion goes', () => {
  const changed = vi.fn<(nodes: ReadonlySet<string>) => void>();
  const outside = new ExternalController({ api, toast: vi.fn(), changed });
  // terminalBadges is given no controller: the extra badges reach it through the hook that the
  // controller's constructor sets.
  const badges = () => terminalBadges({ id: 'n', kind: 'terminal', terminal: {} } as Node).map(({ text }) => text);
  outside.receive(parseExternalAgents({ cards: { n: 'claude', other: 'a newer agent' } }));
  // An agent name that this version does not know is dropped by the parser, so its card cannot be
  // converted.
  expect([badges(), outside.canConvert('n'), outside.canConvert('other')]).toEqual([['externo'], true, false]);
  outside.receive(parseExternalAgents({ cards: { n: 'claude' }, converting: { n: 'waiting' } }));
  expect([badges(), outside.canConvert('n')]).toEqual([['converte quando parar'], false]);
  // An empty message means that no card is external any more, because each message replaces the
  // whole picture.
  outside.receive(parseExternalAgents({}));
  expect(badges()).toEqual([]);
  expect([...changed.mock.lastCall![0]]).toEqual(['n']); // it must lose its badge
  // Unlike an unknown agent, an unknown phase is an error, and the message gives the path to the
  // value.
  expect(() => parseExternalAgents({ converting: { n: 'asleep' } })).toThrow('agents.external.converting.n');
});

const session = (name: string, more: object = {}) => ({ name, path: '/home/ana/loja', adoptable: true, ...more });

function section() {
  const host = {
    api,
    placeName: () => 'Este computador',
    workspaceName: () => 'Loja',
    show: vi.fn(),
    bring: vi.fn(async (_target: unknown, _session: TmuxSession, _convert: boolean) => {}),
    close: vi.fn(),
    reopen: vi.fn(),
    homes: () => [],
    onSessionsChanged: vi.fn((_listener: () => void) => () => {}),
  };
  const made = new SessionsSection(host);
  document.body.append(made.el);
  made.setTarget(LOCAL);
  // The listener that the section handed to the host, so that a test can announce a change itself.
  return { host, made, changed: host.onSessionsChanged.mock.calls[0]![0] };
}

const names = () => [...document.querySelectorAll<HTMLElement>('.session-row')].map(({ dataset }) => dataset.session);

test('an outside agent is brought with its conversion, unless the person turned that off', async () => {
  answers['sessions.list'] = {
    ok: { target: LOCAL, home: '/home/ana', sessions: [session('work', { agent: 'claude', external: true })] },
  };
  const { host } = section();
  await vi.waitFor(() => expect(names()).toEqual(['work']));
  await press('bring');
  // A press on the option turns it off; it was on without the person doing anything, as the first
  // bring shows.
  await press('convert-on-bring');
  await press('bring');
  expect(host.bring.mock.calls.map(([, { name }, convert]) => [name, convert])).toEqual([
    ['work', true],
    ['work', false],
  ]);
});

test('ending asks, names the session exactly, and leads back to the sheet', async () => {
  // Session b has a title that differs from its name, to prove that the request carries the name
  // and not what is displayed.
  answers['sessions.list'] = { ok: { target: LOCAL, sessions: [session('a'), session('b', { title: 'Testes' })] } };
  const { host } = section();
  await vi.waitFor(() => expect(names()).toEqual(['a', 'b']));
  await userEvent.click(document.querySelector('[data-session=b] [name=end]')!);
  await press('cancel');
  expect(of('sessions.end')).toEqual([]);
  await userEvent.click(document.querySelector('[data-session=b] [name=end]')!);
  await press('confirm');
  expect(of('sessions.end')).toEqual([{ target: LOCAL, session: 'b' }]);
  // Once after the cancelled question and once after the confirmed one.
  expect(host.reopen).toHaveBeenCalledTimes(2);
});

test('a change that comes while the list is on its way is not missed', async () => {
  let first: (reply: EngineReply) => void = () => {};
  // The first request is left hanging on this promise.
  answers['sessions.list'] = new Promise((settle) => (first = settle));
  const { changed } = section();
  // Announced before the new reply is set: a second request sent right now would get the same
  // pending promise. The section must therefore remember the change and ask again once the first
  // reply is in, or 'gone' would stay on the list.
  changed();
  answers['sessions.list'] = { ok: { target: LOCAL, sessions: [] } };
  first({ ok: { target: LOCAL, sessions: [session('gone')] } });
  await vi.waitFor(() => expect(document.body.textContent).toContain('Nenhuma sessão tmux aqui.'));
});

test('an engine that cannot list sessions leaves no trace, on any machine', async () => {
  answers['sessions.list'] = { err: { code: 'unsupported', msg: 'não' } };
  const { made } = section();
  await vi.waitFor(() => expect(made.el.hidden).toBe(true));
  made.setTarget({ kind: 'host', alias: 'api' });
  // The count stays at 1 after the switch to another machine: one unsupported reply is enough to
  // stop asking.
  expect([made.el.hidden, of('sessions.list').length]).toEqual([true, 1]);
});
