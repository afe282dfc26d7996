import '../styles/tokens.css';
import '../styles/kit.css';
import '../styles/buttons.css';
import '../styles/forms.css';
import '../styles/menus.css';
import '../styles/sheets.css';
import '../styles/panels.css';
import '../styles/history.css';
import '../styles/canvas.css';
import '../styles/cloud.css';
import { userEvent } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { card, workspaceOf } from '../../../test/cards.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import type { Board } from '../canvas/board.ts';
import { closeMenu } from '../ui/menu.ts';
import { currentSheet } from '../ui/sheet.ts';
import { CloudCard } from './card.ts';
import { CloudController } from './cloud.ts';

/**
 * The spread is shallow: a field given here replaces the whole default object, so passing access
 * drops the default access altogether.
 */
const account = (id: string, fields: object = {}) => ({
  ...{ id, name: id, email: `ana@${id}.com`, access: { mode: 'ask' }, session: { state: 'valid' } },
  ...fields,
});
const expired = { session: { state: 'expired' } };
const key = { provider: 'aws', aws: { auth: 'accessKey', accessKeyId: 'AKIA1234', hasSecret: true } };

/**
 * Every request in the order it was made. Some tests check the order itself, so nothing may be
 * sorted or merged here.
 */
let asked: [method: string, params: Record<string, unknown>][];
let answers: Record<string, () => EngineReply>;
let intents: object[];
let shown: string[];
let cloud: CloudController;

beforeEach(() => {
  [asked, intents, shown] = [[], [], []];
  answers = {};
  // The workspace starts with one card, for acme. Putting acme therefore shows card c, while
  // putting another account has to create one.
  const node = card('c', { kind: 'cloud', cloud: { account: 'acme' } });
  const board = {
    cards: new Map([['c', null]]),
    store: {
      view: workspaceOf([node]),
      // The created id is always c, which board.cards already holds, so put() finds the card at
      // once and its waiting loop never sleeps.
      intent: (intent: object) => {
        intents.push(intent);
        return Promise.resolve({ status: 'ok', created: ['c'] });
      },
    },
  } as unknown as Board;
  cloud = new CloudController({
    api: {
      async request(method, params) {
        asked.push([method, params as Record<string, unknown>]);
        // A method without an entry succeeds with an empty object. Entries are functions so that
        // one can also act before it answers, as the cloud.login entry does when it tells of a new
        // state.
        return answers[method]?.() ?? { ok: {} };
      },
    },
    parent: document.body,
    toast: () => {},
    current: () => board,
    freeFrame: (_board, size) => ({ x: 0, y: 0, ...size }),
    show: (_board, id) => void shown.push(id),
    remove: () => {},
    changed: () => {},
    closeOthers: () => {},
  });
  cloud.aws = true;
  // Needed before anything else: while disabled, the controller ignores states and opens neither
  // panel nor sheet.
  cloud.setEnabled(true);
});

afterEach(() => {
  closeMenu();
  currentSheet()?.close();
  // Stops the controller's interval too, which would otherwise go on redrawing during later tests.
  cloud.setEnabled(false);
  document.body.replaceChildren();
});

/**
 * Called with no accounts it gives a known, empty state, which cards treat differently from no
 * state at all.
 */
const tell = (...accounts: object[]) => cloud.receive({ accounts, tools: { gcloud: true, aws: true } });
const press = (selector: string) => userEvent.click(document.querySelector(selector)!);
const by = (name: string) => document.querySelector<HTMLInputElement>(`.sheet [name="${name}"]`)!;
const of = (method: string) => asked.filter(([name]) => name === method).map(([, params]) => params);

test('the panel begins with what needs the person, and its digits follow that order', async () => {
  tell(account('acme'), account('zeta', expired));
  cloud.openPanel();
  const rows = () => [...document.querySelectorAll<HTMLElement>('.cloud-row')].map((row) => row.dataset.account);
  // zeta was told second but has expired, so it comes first. The digits below count these rows: 2
  // is acme and 1 is zeta.
  expect(rows()).toEqual(['zeta', 'acme']);
  expect(document.querySelector('.cloud-list')!.textContent).toContain('Precisam de você · 1');
  await press('[data-account=zeta] [name=login]');
  expect(of('cloud.login')).toEqual([{ id: 'zeta' }]);
  await userEvent.keyboard('2');
  expect(cloud.panelOpen).toBe(false);
  await vi.waitFor(() => expect(shown).toEqual(['c'])); // it has a card already
  expect(intents).toEqual([]);
  cloud.openPanel();
  await userEvent.keyboard('1');
  await vi.waitFor(() => expect(intents).toMatchObject([{ kind: 'createCloudCard', account: 'zeta' }]));
});

test('a card asks for how long before it frees its account', async () => {
  const shownCard = new CloudCard(card('c', { kind: 'cloud', cloud: { account: 'acme' } }), cloud.cards);
  document.body.append(shownCard.el);
  // With no state yet the card is given undefined for its account, not null, so it must not claim
  // that the account is gone.
  expect(shownCard.el.innerText).not.toContain('saiu'); // nobody knows yet
  tell(account('acme'));
  const chosen = () => shownCard.el.querySelector<HTMLElement>('.segment.chosen')!.dataset.value;
  // The engine refuses, so no new state comes, and the chosen segment must follow the state and
  // not the press.
  answers['cloud.setAccess'] = () => ({ err: { code: 'failed', msg: 'sem engine' } });
  await press('.card [data-value=read]');
  expect(chosen()).toBe('ask'); // what agents may do has not changed
  delete answers['cloud.setAccess'];
  // Forgets the refused request, so that index 0 below is the freeing and index 1 the locking.
  asked = [];
  await press('.card [data-value=free]');
  expect(chosen()).toBe('ask');
  await press('.cloud-free [data-value=quit]');
  // The segment just pressed has the focus and is the chosen one, so Enter confirms the balloon
  // instead of pressing that segment again.
  await userEvent.keyboard('{Enter}');
  expect(of('cloud.setAccess')).toEqual([{ id: 'acme', mode: 'free', untilQuit: true, askDestructive: true }]);
  tell(account('acme', { access: { mode: 'free', freeUntilQuit: true } }));
  expect(chosen()).toBe('free');
  await press('.card [name=lock]');
  expect(of('cloud.setAccess')[1]).toEqual({ id: 'acme', mode: 'ask', askDestructive: true });
  // Now the state is known and acme is not in it, so the card says that the account has left.
  tell();
  expect(shownCard.el.textContent).toContain('Esta conta saiu das Contas na nuvem.');
  shownCard.dispose();
});

test('a new key is saved, then its secret, then tried; the secret is nowhere else', async () => {
  tell();
  answers['cloud.save'] = () => ({ ok: { account: account('nova', { ...key, email: null }) } });
  cloud.edit(null);
  expect(by('confirm').disabled).toBe(true);
  // The spaces around the name are there to be trimmed: the saved account below is expected to be
  // called “Nova”.
  await userEvent.fill(by('name'), ' Nova ');
  await press('.sheet [value=aws]');
  await press('.sheet [data-value=accessKey]');
  await userEvent.fill(by('key-id'), 'AKIA1234');
  await userEvent.fill(by('secret'), 'segredo');
  await press('.sheet [name=confirm]');
  await vi.waitFor(() => expect(of('cloud.login')).toEqual([{ id: 'nova' }]));
  const methods = ['cloud.check', 'cloud.save', 'cloud.setSecret', 'cloud.login']; // the tools may be here only now
  expect(asked.map(([method]) => method)).toEqual(methods);
  expect(of('cloud.save')[0]).toMatchObject({ account: { name: 'Nova', provider: 'aws', applicationDefault: false } });
  // The whole save request is searched as text, so the secret would be found in whatever field it
  // had slipped into.
  expect(JSON.stringify(of('cloud.save'))).not.toContain('segredo');
  await vi.waitFor(() => expect(intents).toMatchObject([{ account: 'nova' }]));
});

test('signing in saves first, and takes the only project there is', async () => {
  tell();
  answers['cloud.save'] = () => ({ ok: { account: account('nova', { email: null }) } });
  answers['cloud.login'] = () => {
    // The new state arrives before the login's own reply, so the sheet has to cope with the
    // projects being known first.
    tell(account('nova', { projects: [{ id: 'acme-prod', name: 'Produção' }] }));
    return { ok: { email: 'ana@nova.com' } };
  };
  cloud.edit(null);
  await userEvent.fill(by('name'), 'Nova');
  // Both clicks happen in one go, with no wait between them, so the second one comes before the
  // first save can have been answered.
  for (let clicks = 0; clicks < 2; clicks++) by('login-google').click(); // two saves would make two accounts
  await vi.waitFor(() => expect(by('project').textContent).toBe('acme-prod'));
  expect(of('cloud.save')).toHaveLength(1);
  expect(document.querySelector('.sheet-subtitle')!.textContent).toBe('ana@nova.com');
  // offsetParent is null for an element that is not displayed: once the account is saved, its
  // provider can no longer be picked.
  expect(document.querySelector<HTMLElement>('.sheet .cloud-tile')!.offsetParent).toBeNull();
});

test('an old AWS tool leaves only the access key', async () => {
  cloud.receive({ tools: { aws: true }, awsSSO: false, awsVersion: '1.32.0' });
  cloud.edit(null);
  await press('.sheet [value=aws]');
  // With sign-on unavailable the choice has to move to the access key by itself; the test never
  // presses it.
  expect(document.querySelector<HTMLElement>('.sheet [data-name=auth] .chosen')!.dataset.value).toBe('accessKey');
  expect(document.querySelector<HTMLButtonElement>('.sheet [data-value=sso]')!.disabled).toBe(true);
});
