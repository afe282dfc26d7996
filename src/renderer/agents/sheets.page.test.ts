/*
 * Browser tests for two sheets around agent accounts: one makes an account, the other imports
 * folders found on a machine. Both work on a real AgentAccounts whose request function records
 * every call in `asked` and replies from `answers` by method name. A test puts its replies in
 * place before it opens the sheet, then clicks and types like a person and checks the page
 * together with the recorded requests. That shared state is made anew before each test, and a
 * sheet still open is closed after it.
 */
import '../styles/tokens.css';
import '../styles/kit.css';
import '../styles/forms.css';
import '../styles/menus.css';
import '../styles/sheets.css';
import { userEvent } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AgentAccount } from '../../shared/agent-accounts.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import { setFeatures } from '../base/features.ts';
import type { Choice } from '../ui/forms.ts';
import { currentSheet } from '../ui/sheet.ts';
import { AgentAccounts } from './accounts.ts';
import { importSheet } from './import-sheet.ts';
import { machinesChanged } from './machine-pickers.ts';
import { newAccountSheet } from './new-account-sheet.ts';

const id = '6f9619ff-8b86-4011-b42d-00c04fc964ff';
const account = { id, agent: 'codex', target: { kind: 'local' }, name: 'Trabalho', kind: 'apiKey' };

let asked: [method: string, params: Record<string, unknown>][];
let answers: Record<string, (params: Record<string, unknown>) => EngineReply | Promise<EngineReply>>;
let machines: Choice[];
let accounts: AgentAccounts;

beforeEach(() => {
  setFeatures(['agentAccounts']);
  asked = [];
  answers = { 'agents.accounts.list': () => ({ ok: { accounts: [account] } }) };
  machines = [
    { value: '', label: 'Este computador' },
    { value: 'api', label: 'API' },
  ];
  accounts = new AgentAccounts({
    async request(method, params) {
      // Recorded before the answer is awaited, so a request whose reply is still pending can
      // already be checked.
      asked.push([method, params as Record<string, unknown>]);
      // A method without an entry gets an empty ok, so a test sets only the replies it depends on.
      return answers[method]?.(params as Record<string, unknown>) ?? { ok: {} };
    },
  });
});

afterEach(() => currentSheet()?.close());

const by = (name: string) => document.querySelector<HTMLInputElement>(`[name="${name}"]`)!;
const press = (selector: string) => userEvent.click(document.querySelector(selector)!);
const of = (method: string) => asked.filter(([name]) => name === method).map(([, params]) => params);
/**
 * The text of all alerts joined with nothing between them, and an empty string when there are
 * none.
 */
const problem = () => [...document.querySelectorAll('[role=alert]')].map((el) => el.textContent).join('');

test('a refused key does not make a second account', async () => {
  // The first attempt fails and every later one succeeds.
  const keys = vi
    .fn<(id: string, key: string) => Promise<EngineReply>>()
    .mockResolvedValueOnce({ err: { code: 'lost', msg: 'socket closed' } })
    .mockResolvedValue({ ok: {} });
  Object.assign(window, { kestNative: { setAgentAccountKey: keys } });
  answers['agents.accounts.create'] = () => ({ ok: { account } });
  const created = vi.fn<(made: AgentAccount) => void>();
  newAccountSheet({ accounts, machines: () => machines }, { machine: '', agent: 'codex', created });
  await press('[data-value=apiKey]');
  await userEvent.fill(by('account-name'), ' Cliente Ágil! ');
  // A name alone is not enough: the button waits for the key.
  expect(by('create').disabled).toBe(true);
  await userEvent.fill(by('account-key'), 'um');
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(problem()).toContain('O motor do Kestrun parou.'));
  // The refused key is cleared from its field, while the name stays, so typing a new key is enough
  // to try again.
  expect(by('account-key').value).toBe('');
  await userEvent.fill(by('account-key'), 'dois');
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(created).toHaveBeenCalledOnce());
  // The array must match in length too: two presses of Enter, one create request. ' Cliente Ágil!
  // ' is trimmed for the name, and for the folder it becomes cliente-agil, without accent or
  // exclamation mark.
  expect(of('agents.accounts.create')).toMatchObject([
    { agent: 'codex', kind: 'apiKey', name: 'Cliente Ágil!', folder: '~/.codex-cliente-agil', isDefault: false },
  ]);
  // Both attempts carry the id that the single create request returned.
  expect(keys.mock.calls).toEqual([
    [id, 'um'],
    [id, 'dois'],
  ]);
});

test('folders found on one machine are never imported on another', async () => {
  // Holds the resolver of the local search, so that the test can let it finish after another
  // machine is chosen.
  let late: (reply: EngineReply) => void = () => {};
  const found = (folder: string, known = false) => ({
    agent: 'claude',
    kind: 'unknown',
    name: folder,
    folder,
    known,
    x: 1,
  });
  answers['agents.accounts.detect'] = ({ target }) =>
    (target as { kind: string }).kind === 'local'
      ? new Promise((settle) => (late = settle))
      : { ok: { candidates: [found('/api/a'), found('/api/b', true)] } };
  answers['agents.accounts.import'] = () => ({ ok: { problems: ['/api/a sumiu', 'e mais uma coisa'] } });
  importSheet({ accounts, machines: () => machines }, '');
  expect(by('import').disabled).toBe(true);
  await press('[name=account-machine]');
  await press('.kest-menu-item:last-child');
  // The local reply comes last, when the sheet already stands on the other machine, and must not
  // replace what was found there.
  late({ ok: { candidates: [found('/home/ana/x')] } });
  await vi.waitFor(() => expect(by('import').disabled).toBe(false));
  await press('[name=import]');
  await vi.waitFor(() => expect(problem()).toBe('/api/a sumiu\ne mais uma coisa'));
  // /api/b is already known and is left out. /api/a goes back whole, with even the extra field x
  // that the search returned.
  expect(of('agents.accounts.import')).toEqual([
    { target: { kind: 'host', alias: 'api' }, candidates: [found('/api/a')] },
  ]);

  machines = machines.slice(0, 1); // the server leaves the book
  machinesChanged();
  // The chosen machine is gone, so the picker falls back to the first choice, and what was found
  // on the lost machine can no longer be imported.
  expect(document.querySelector('.picker-label')!.textContent).toBe('Este computador');
  expect(by('import').disabled).toBe(true);
});
