/*
 * Drives the approval sheets in a browser page and reads back which request is on screen and which
 * answers came out. Requests go in through `add` and `replace`, clicks and keys go to the sheet
 * that shows, and the `answer` callback fills `answers`. Both shared variables are made anew
 * before each test. The style sheets are needed because one test reads a computed style. Waits
 * stand where the next sheet may come a little after the step that brings it.
 */
import '../styles/kit.css';
import '../styles/cloud.css';
import '../styles/to-the-end.css';
import { userEvent } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ownTime } from '../../../test/pages/own-time.ts';
import { parseApproval, parseApprovalList } from '../../shared/approvals.ts';
import { ARM_MS } from '../base/typing-watch.ts';
import { confirm, currentSheet } from '../ui/sheet.ts';
import { ApprovalSheets } from './approval-sheets.ts';

/**
 * Goes through `parseApproval`, so the sheets get a checked request. `cloud` is spread last and
 * wins over the defaults, as in `{ offersFree: true }`.
 */
const request = (id: string, cloud: object = {}) =>
  parseApproval({
    ...{ id, workspace: 'w', expires: '2030-01-01T00:00:00Z', kind: 'cloudCommand' },
    asker: { node: 'n', title: 'Ana' },
    cloud: { account: 'a', name: 'ACME', command: 'gcloud x', risk: 'write', mode: 'ask', ...cloud },
  });

/**
 * Stays unparsed, unlike `request`: the last test hands such raw items to the list parser, and the
 * other tests parse it themselves. `fields` wins over each default above it.
 */
const command = (id: string, fields: object = {}) => ({
  ...{ id, workspace: 'w', expires: '2030-01-01T00:00:00Z', kind: 'agentCommand' },
  ...{ asker: { node: 'n', title: 'Ana' }, shell: { node: 's', title: 'Servidor' } },
  ...{ machine: 'Areia', how: 'card', command: 'npm start', ...fields },
});

let answers: [string, string][];
let sheets: ApprovalSheets;

beforeEach(() => {
  answers = [];
  sheets = new ApprovalSheets({ answer: (id, answer) => answers.push([id, answer]) });
});
afterEach(() => {
  // Before the close below: with requests still waiting, closing another sheet would bring the
  // next of them up.
  sheets.reset();
  currentSheet()?.close();
});

/**
 * The id of the request on screen, or undefined while none shows, also when a sheet of another
 * sort is open.
 */
const shown = () => document.querySelector<HTMLElement>('[data-approval]')?.dataset.approval;

test('requests come one by one, and each is answered once', async () => {
  sheets.add(request('a', { offersFree: true }));
  sheets.add(request('b'));
  expect(shown()).toBe('a');
  await userEvent.click(document.querySelector('[name=free15]')!);
  await vi.waitFor(() => expect(shown()).toBe('b'));
  // Takes the request off the screen without an entry in `answers`.
  sheets.done('b'); // answered elsewhere
  expect(shown()).toBeUndefined();
  // Names both requests again although one was answered here and the other elsewhere; neither may
  // come back.
  sheets.replace([request('a'), request('b')]); // a list that was on its way
  expect(shown()).toBeUndefined();
  expect(answers).toEqual([['a', 'free15']]);
});

test('what still waits when the engine is lost comes again with it, also after an answer that did not arrive', async () => {
  for (const id of ['a', 'b']) sheets.add(request(id));
  // Stands for the lost engine: it drops the request on screen as well as the one that waits
  // behind it.
  sheets.reset();
  expect(shown()).toBeUndefined();
  sheets.replace([request('a'), request('b')]);
  expect(shown()).toBe('a');
  await userEvent.click(document.querySelector('[name=refuse]')!);
  sheets.reset();
  // Without this, `a` would count as answered and the list below would skip it, as in the test
  // above.
  sheets.unheard('a');
  sheets.replace([request('a'), request('b')]);
  expect(shown()).toBe('a');
});

test('no stray key answers; Escape refuses once the sheet has stood for a moment', async () => {
  // Puts the clock in the test's hands, so that the sheet's first moment lasts until `pass` is
  // called.
  const pass = ownTime();
  sheets.add(request('k'));
  // Both keys come before `ARM_MS` has gone by. The sheet must stay, and the single answer at the
  // end shows that neither key counted.
  await userEvent.keyboard('{Enter}{Escape}');
  expect(shown()).toBe('k');
  pass(ARM_MS);
  await userEvent.keyboard('{Escape}');
  expect(answers).toEqual([['k', 'refuse']]);
});

test('a double click answers one request, and not the next one too', async () => {
  for (const id of ['a', 'b']) sheets.add(parseApproval(command(id)));
  await vi.waitFor(() => expect(shown()).toBe('a'));
  // The second click falls when `b` may already be up, with its own button of the same name.
  await userEvent.dblClick(document.querySelector('[name=once]')!);
  await vi.waitFor(() => expect([shown(), answers]).toEqual(['b', [['a', 'once']]]));
  await userEvent.click(document.querySelector('[name=refuse]')!);
  // The next sheet still takes a click that is meant for it: one answer for `a`, one for `b`.
  expect(answers).toHaveLength(2);
});

test('a request that another sheet pushed aside comes again, unanswered', async () => {
  sheets.add(request('o'));
  const asked = confirm({ title: 'Apagar?', confirm: 'Sim' });
  // The new sheet takes the place of the request, and being pushed aside must not count as a
  // refusal.
  expect([shown(), answers]).toEqual([undefined, []]);
  currentSheet()!.close();
  await asked;
  await vi.waitFor(() => expect(shown()).toBe('o'));
  expect(answers).toEqual([]);
});

test('a request waits until the sheet that the person fills in is done', async () => {
  const asked = confirm({ title: 'Apagar?', confirm: 'Sim' });
  sheets.add(request('w'));
  expect(shown()).toBeUndefined();
  currentSheet()!.close();
  await asked;
  await vi.waitFor(() => expect(shown()).toBe('w'));
});

test('an agent’s command is shown with where it runs, and allowed as far as the person chooses', async () => {
  // Each answer doubles as the id of its request, so the pairs expected at the end are simply
  // `[answer, answer]`.
  for (const answer of ['once', 'session', 'refuse']) {
    sheets.add(parseApproval(command(answer)));
    const sheet = document.querySelector<HTMLElement>('[data-sheet=agent-command]')!;
    // `textContent` joins title and subtitle with nothing between them, hence `"Servidor"Areia`.
    expect(sheet.querySelector('.sheet-titles')!.textContent).toBe('Ana quer rodar em "Servidor"Areia · no cartão');
    expect(sheet.querySelector('.request-command')!.textContent).toBe('npm start');
    await userEvent.click(sheet.querySelector(`[name=${answer}]`)!);
  }
  sheets.add(parseApproval(command('afar', { from: 'Nuvem', fromAlias: 'nuvem' })));
  expect(document.querySelector('.sheet-subtitle')!.textContent).toBe('de Nuvem para Areia · no cartão');
  expect(document.querySelector('[name=trust]')).toBeNull(); // the engine does not offer it
  sheets.done('afar');
  // The shell is the asker's own node, and the machine has no name, so the title speaks of this
  // computer.
  sheets.add(parseApproval(command('here', { how: 'recruit', shell: { node: 'n', title: '' }, machine: '' })));
  expect(document.querySelector('.sheet-titles')!.textContent).toMatch(/^Ana quer abrir um terminal neste computador/);
  // The last two requests add nothing here: one was taken back with `done`, the other is still
  // open.
  expect(answers).toEqual(['once', 'session', 'refuse'].map((answer) => [answer, answer]));
});

test('a command reads in the order in which it runs', () => {
  // U+202E turns the reading direction round, and U+2066 and U+2069 open and close an isolated
  // stretch, so the harmless comment would seem to come first.
  const text = 'ls \u202e\u2066; rm -r x\u2069 \u2066# only looks\u2069'; // would show as: ls # only looks ; rm -r x
  sheets.add(parseApproval(command('agent', { command: text })));
  sheets.add(request('cloud', { command: text }));
  // In the order of the `add` calls, since one request shows at a time: `cloud` is in the page
  // only after `done('agent')`.
  for (const id of ['agent', 'cloud']) {
    const read = document.querySelector(`[data-approval=${id}] .request-command`)!.textContent;
    expect(read).toBe('ls ⟨U+202E⟩⟨U+2066⟩; rm -r x⟨U+2069⟩ ⟨U+2066⟩# only looks⟨U+2069⟩');
    sheets.done(id);
  }
});

test('what lies below the end of its box is told of until it has been seen, and no name turns a sentence round', async () => {
  // `shown` is a function because the style changes with scrolling and must be read anew at each
  // poll.
  const told = (id: string) => {
    const box = document.querySelector(`[data-approval=${id}] .request-command`)!;
    return { box, shown: () => getComputedStyle(box, '::after').visibility };
  };
  sheets.add(parseApproval(command('short')));
  expect(told('short').shown()).toBe('hidden');
  sheets.done('short');

  const asker = { node: 'a', title: 'Ana\u202e' };
  // Sixty line breaks push `rm -r x` below the visible part of the box.
  sheets.add(parseApproval(command('long', { asker, command: `ls${'\n'.repeat(60)}rm -r x` })));
  const { box, shown } = told('long');
  await expect.poll(shown).toBe('visible');
  box.scrollTop = box.scrollHeight;
  await expect.poll(shown).toBe('hidden');
  expect(document.querySelector('.sheet-titles')!.textContent).toMatch(/^Ana⟨U\+202E⟩ quer rodar/);
  sheets.done('long');
});

test('a request of a kind that this window does not know leaves the others', () => {
  // `x` has an unknown kind and `y` an unknown `how`. Each is dropped alone, and `a` comes
  // through.
  const items = [command('x', { kind: 'newer' }), command('y', { how: 'thought' }), command('a')];
  expect(parseApprovalList({ items }).map(({ id }) => id)).toEqual(['a']);
});
