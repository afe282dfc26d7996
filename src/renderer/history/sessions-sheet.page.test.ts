/*
 * Drives the sheet in a real browser page with a made-up host: filters, search, keys, late answers
 * and the choice of a workspace. Each test opens its own sheet over three conversations, and the
 * tests decide themselves when the end of a conversation arrives.
 */
import { userEvent } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { parseHistorySessions, type HistorySessions, type TailMessage } from '../../shared/history.ts';
import { currentSheet } from '../ui/sheet.ts';
import { SessionsSheet, type SessionsSheetHost } from './sessions-sheet.ts';
import '../styles/tokens.css';
import '../styles/kit.css';
import '../styles/history.css';

const here = { kind: 'local' };
const updated = new Date().toISOString(); // the latest come first
/**
 * `fields` is spread last, so a test can replace any of the defaults.
 */
const entry = (id: string, fields: object = {}) => ({
  ...{ id, title: `Conversa ${id}`, agent: 'codex', target: here, folder: '/srv/loja', conversation: `id-${id}` },
  ...{ updated, status: 'outside', ...fields },
});
/**
 * Goes through the real parser, so the sheet gets the same shapes as from the engine.
 */
const sessions = (entries: object[], scanning: object[] = []): HistorySessions =>
  parseHistorySessions({ entries, targets: [here], scanning });

let data: HistorySessions;
/**
 * The open requests by conversation id; calling one answers it, in whatever order the test wants.
 */
const tails = new Map<string, (messages: TailMessage[]) => void>();
const resume = vi.fn();
const closed = vi.fn();

beforeEach(() => {
  data = sessions([
    entry('a'),
    entry('b', { folder: '/srv/site', title: 'Preço' }),
    entry('c', { status: 'archived' }),
  ]);
  tails.clear();
  // Calls made while the sheet of the last test was closing must not count here.
  vi.clearAllMocks();
});
afterEach(() => currentSheet()?.close());

async function open(): Promise<SessionsSheet> {
  const sheet = new SessionsSheet({
    load: () => Promise.resolve(data),
    tail: ({ id }) => new Promise((answer) => tails.set(id, answer)),
    placeName: () => 'Aqui',
    online: () => true,
    workspaces: () => ['v', 'w'].map((id) => ({ id, name: `Espaço ${id}`, icon: '', color: null })),
    workspaceName: (id) => id,
    current: () => 'w',
    canChat: () => false,
    openPreview: () => null,
    goTo: vi.fn(),
    copy: vi.fn(),
    resume,
    closed,
  } satisfies SessionsSheetHost);
  sheet.open();
  // The rows come with the loaded data, a moment after the sheet opens.
  await vi.waitFor(() => expect(rows()).not.toEqual([]));
  return sheet;
}

const rows = () => [...document.querySelectorAll<HTMLElement>('[data-entry]')].map(({ dataset }) => dataset.entry);
const element = (selector: string) => document.querySelector<HTMLElement>(selector)!;
const title = () => element('.talk-title').textContent;

test('project, state and search narrow the list, and the chosen conversation stays beside it', async () => {
  const sheet = await open();
  await userEvent.click(element('[data-entry=a]'));
  await userEvent.click(element('[data-project=":/srv/site"]'));
  // The filter hides a from the list, yet the detail keeps it.
  expect([rows(), title()]).toEqual([['b'], 'Conversa a']);
  // The filters add up: c is in another folder and would stay hidden under this project.
  await userEvent.click(element('[data-project="*"]'));
  await userEvent.click(element('[data-value=archived]'));
  expect(rows()).toEqual(['c']);
  await userEvent.click(element('[data-value=all]'));
  // Found without the cedilla of 'Preço'.
  await userEvent.fill(element('input'), 'preco');
  expect(rows()).toEqual(['b']);
  // The chosen a is gone from the new data, so the detail moves on to b.
  data = sessions([entry('b', { title: 'Preço' })]);
  await sheet.reload();
  expect(title()).toBe('Preço');
});

test('from the search the arrows choose a conversation, and Enter opens it', async () => {
  await open();
  // Three presses down end on c, the last row, for a step past the end chooses nothing; one up is
  // b.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowDown}{ArrowUp}');
  expect(title()).toBe('Preço');
  // The search drops b from the list, so Enter takes the first row left, which is a.
  await userEvent.keyboard('conversa{Enter}');
  expect(resume).toHaveBeenCalledWith(expect.objectContaining({ id: 'a' }), 'w', false);
});

test('only the end of the conversation that was chosen last is shown', async () => {
  await open();
  await userEvent.click(element('[data-entry=a]'));
  await userEvent.click(element('[data-entry=b]'));
  // b answers first and a after it; the late answer must not replace what is shown.
  tails.get('b')!([{ mine: false, text: 'fim de b' }]);
  tails.get('a')!([{ mine: false, text: 'fim de a' }]);
  await vi.waitFor(() => expect(element('.bubble').textContent).toBe('fim de b'));
});

test('a conversation goes on in the workspace that the person picks', async () => {
  await open();
  await userEvent.click(element('[data-entry=b]'));
  await userEvent.click(element('[name=destination]'));
  // The first item is 'v', while 'w' is on screen and would be the default.
  await userEvent.click(element('.kest-menu [role^=menuitem]'));
  await userEvent.click(element('[name=resume-terminal]'));
  expect(resume).toHaveBeenCalledWith(data.entries[1], 'v', false);
  // The button closes the sheet before it resumes, and the sheet reports that once.
  expect(closed).toHaveBeenCalledOnce();
});
