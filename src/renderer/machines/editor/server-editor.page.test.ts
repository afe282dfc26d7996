import '../../styles/tokens.css';
import '../../styles/kit.css';
import '../../styles/sheets.css';
import '../../styles/servers.css';
import { userEvent } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SecretAnswer } from '../../../shared/bridge.ts';
import { parseServer } from '../../../shared/machine-records.ts';
import type { EngineReply } from '../../../shared/protocol.ts';
import { setFeatures } from '../../base/features.ts';
import { currentSheet } from '../../ui/sheet.ts';
import { ServerBook } from '../book.ts';
import { ServerEditor } from './server-editor.ts';

/**
 * The one server in the engine's list, and the base that edit lays its changes over.
 */
const saved = { id: 'S', alias: 'api', name: 'API', host: 'h', user: 'ana', auth: 'password', hasSecret: true };

let asked: [method: string, params: { server?: object; secret?: object }][];
let answers: Record<string, EngineReply[]>;
let secrets: SecretAnswer[];
let hide: () => void;
let book: ServerBook;

beforeEach(async () => {
  setFeatures(['servers', 'serverSecrets']);
  asked = [];
  answers = {};
  secrets = [{ value: 'segredo' }];
  const api = {
    async request(method: string, params: unknown): Promise<EngineReply> {
      asked.push([method, params as object]);
      // Queued replies are used up in order for each method; after the last one the defaults below
      // answer.
      const answer = answers[method]?.shift();
      if (answer) return answer;
      if (method === 'server.list') return { ok: { servers: [saved], groups: [] } };
      if (method === 'server.secrets') return { ok: { password: true, privateKey: true, passphrase: false } };
      // A new server that is saved takes over the id S from this reply, and so finds its record
      // when the book is loaded again.
      return { ok: { id: 'S', key: null } };
    },
  };
  // Showing and copying draw on the same queue. It gives undefined once it is empty, so a test
  // must queue one answer for each request that it causes.
  const next = vi.fn(async () => secrets.shift());
  const bridge = { revealServerSecret: next, copyServerSecret: next, onSecretsHide: (run: () => void) => (hide = run) };
  Object.assign(window, { kestNative: bridge });
  book = new ServerBook(api);
  await book.load();
  // Forgets the book's own request, so that the tests count only what the editor sends.
  asked = [];
  edit = (server) => new ServerEditor(api, book, server && parseServer({ ...saved, ...server })).open();
});

afterEach(() => {
  // One test fakes the timers, and the next one needs the real ones.
  vi.useRealTimers();
  currentSheet()?.close();
});

let edit: (server: object | null) => ServerEditor;
const by = (name: string) => document.querySelector<HTMLInputElement>(`[name="${name}"]`)!;
const press = (name: string) => userEvent.click(by(name));
const sent = (method: string) => asked.filter(([name]) => name === method).map(([, params]) => params);
const shown = () => document.querySelector('.secret-shown')?.textContent;

/**
 * Each entry is a way for a shown password to go. The text names the test, and the last one also
 * tells the loop to fake the timers.
 */
const ways: [what: string, leave: () => unknown][] = [
  ['the window loses the focus', () => window.dispatchEvent(new Event('blur'))],
  ['the screen locks', () => hide()],
  ['another way of entering is chosen', () => userEvent.click(document.querySelector('[data-value="key"]')!)],
  ['its time is over', () => vi.advanceTimersByTime(30_000)],
];

for (const [what, leave] of ways) {
  test(`a shown password is gone when ${what}`, async () => {
    // Must come before the password is shown: only a timer that was set after this can be moved on
    // by 30 seconds.
    if (what === 'its time is over') vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    edit({});
    await vi.waitFor(() => expect(sent('server.secrets')).toHaveLength(1));
    by('show-password').click();
    await vi.waitFor(() => expect(shown()).toBe('segredo'));
    await leave();
    expect(shown()).toBeUndefined();
    // The markup is searched too, so a secret left in an attribute or a hidden element would fail
    // the test.
    expect(currentSheet()!.el.innerHTML).not.toContain('segredo');
  });
}

test('closing the editor ends the owner’s confirmation, and a late secret is dropped', async () => {
  let answer: (value: SecretAnswer) => void = () => {};
  // Stays open until the editor has closed. The vault then has to notice that the sheet is gone
  // and drop the value.
  const late = new Promise<SecretAnswer>((settle) => (answer = settle));
  Object.assign((window as unknown as { kestNative: object }).kestNative, { revealServerSecret: () => late });
  edit({});
  await press('show-password');
  await press('cancel');
  expect(sent('owner.forget')).toHaveLength(1);
  answer({ value: 'segredo' });
  await late;
  expect(document.documentElement.innerHTML).not.toContain('segredo');
});

test('where the system cannot ask, the window does; Enter on “Cancelar” is no', async () => {
  // The first press takes one answer and ends with the no. The second takes two: the wish to
  // confirm, then the value for the repeated request after the yes.
  secrets = [{ needsConfirm: true }, { needsConfirm: true }, { value: 'segredo' }];
  edit({});
  await press('show-password');
  const layer = () => document.querySelector<HTMLElement>('.secret-confirm');
  await vi.waitFor(() => expect(layer()).not.toBeNull());
  layer()!.querySelector<HTMLElement>('[name=cancel]')!.focus();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(currentSheet()!.el.textContent).toContain('Cancelado: nada foi mostrado.'));
  await press('show-password');
  await vi.waitFor(() => expect(layer()).not.toBeNull());
  // No focus is set this time, because the question puts it on its yes button.
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(shown()).toBe('segredo'));
  expect(document.activeElement).toBe(by('hide-password'));
});

test('it names the first thing that is missing, and sends only the secret of the chosen way', async () => {
  edit(null);
  // Tries to save, then gives the complaint and the name of the control that got the focus.
  const missing = async () => {
    await press('save');
    return [document.querySelector('.server-error')!.textContent, (document.activeElement as HTMLInputElement).name];
  };
  expect(await missing()).toEqual(['Dê um nome ao servidor.', 'name']);
  await userEvent.fill(by('name'), ' API ');
  await userEvent.fill(by('host'), '10.0.0.1');
  await userEvent.fill(by('port'), '22.5');
  expect(await missing()).toEqual(['A porta vai de 1 a 65535.', 'port']);
  // An empty port counts as 22, so the next complaint is about the password.
  await userEvent.fill(by('port'), '');
  await userEvent.fill(by('user'), 'ana');
  expect(await missing()).toEqual(['Digite a senha do servidor.', 'password']);
  // Typed and then abandoned: once the way is a key, this password must not be among the secrets
  // sent.
  await userEvent.fill(by('password'), ' com espaços ');
  await userEvent.click(document.querySelector('[data-value="key"]')!);
  expect(await missing()).toEqual(['Cole a chave privada.', 'privateKey']);
  await userEvent.fill(by('privateKey'), '\nCHAVE\n\n');
  // “A=1” and “B=” fit, the latter after its leading spaces are cut. “9=x” begins with a digit,
  // “solta” has no sign, and blank lines vanish.
  await userEvent.fill(by('environment'), 'A=1\n  B=\n9=x\nsolta\n\n');
  await press('save');
  await vi.waitFor(() => expect(currentSheet()).toBeUndefined());
  const [{ server, secret } = {}] = sent('server.save');
  expect(secret).toEqual({ privateKey: 'CHAVE\n' });
  expect(server).toMatchObject({ name: 'API', port: 22, auth: 'key', keyInVault: true, environment: ['A=1', 'B='] });
});

test('a stored key that is to be replaced must be pasted, also when the vault answers late', async () => {
  edit({ auth: 'key', keyInVault: true });
  // Clicked before the vault has answered that it holds a private key. The wish to replace the key
  // must outlast that answer.
  by('swapKey').click();
  // The public key is asked for only after the answer about the secrets has been taken in, so the
  // late answer has arrived by now.
  await vi.waitFor(() => expect(sent('server.publicKey')).toHaveLength(1));
  await press('save');
  expect(document.querySelector('.server-error')!.textContent).toBe('Cole a chave privada.');
  expect(sent('server.save')).toEqual([]);
});

test('a test saves first, asks about an unknown key over the open editor, and tries again', async () => {
  const hostKey = { alias: 'api', name: 'API', host: 'h', fingerprint: 'SHA256:x', keyType: 'ED25519' };
  // An unknown key first, then success: one question and one more attempt.
  answers['server.test'] = [{ ok: { ok: false, message: '', hostKey } }, { ok: { ok: true, message: 'Linux 6' } }];
  edit({});
  await press('test');
  await vi.waitFor(() => expect(currentSheet()?.name).toBe('host-key'));
  expect(currentSheet()!.body.querySelector('.code-box')!.textContent).toBe('ED25519 SHA256:x');
  await userEvent.keyboard('senha com espaço{Enter}'); // the person had gone on in the editor
  // The Enter typed in passing must neither close the question nor trust the key.
  expect([currentSheet()?.name, sent('server.trustHost')]).toEqual(['host-key', []]);
  await press('confirm');
  await vi.waitFor(() => expect(document.querySelector('.test-result')!.textContent).toBe('Linux 6'));
  expect(sent('server.trustHost')).toEqual([{ alias: 'api', fingerprint: 'SHA256:x' }]);
  // One save for two attempts, since only the connection is tried again.
  expect([sent('server.save').length, by('cancel').textContent]).toEqual([1, 'Fechar']);
});

test('where the system could ask for the owner’s password, that is offered once, and until then nothing else is said', async () => {
  // The offer is remembered beyond one editor, so an old mark would spoil the first round.
  localStorage.clear();
  const state = { ok: { keyring: false, prompt: 'unregistered' } };
  answers['vault.state'] = [state, state];
  // Both rounds get the same state. Only the mark left by the first one keeps the second from
  // offering again.
  for (const offered of [true, false]) {
    edit({});
    await vi.waitFor(() => expect(currentSheet()!.el.textContent).toContain('que não tem cofre do sistema'));
    expect(currentSheet()!.el.textContent).not.toContain('senha do sistema');
    await userEvent.fill(by('password'), 'nova');
    await press('save');
    await vi.waitFor(() => expect(currentSheet()?.name).toBe(offered ? 'owner-prompt' : undefined));
    if (offered) await press('register');
  }
  expect(sent('owner.register')).toHaveLength(1);
});
