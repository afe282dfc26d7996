/*
 * Drives the built chat page in a browser, sending it what the window would send, then checks what
 * it draws and what it posts back. One stage is opened for the whole run, and before each test the
 * messages heard so far are forgotten and the conversation is emptied. Most tests send a reset or
 * update, wait until it is drawn, and read the log by its data-id attributes. The page itself is
 * not reloaded between tests, so what a reset leaves alone, such as rows opened by hand, can carry
 * over. Whatever the page does later by itself is polled for.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { ChatItem, ChatRequest, ChatTool } from '../../src/shared/chat.ts';
import { EVERYTHING, INFO, longConversation } from '../pages/chat-samples.ts';
import { ChatStage } from './chat-stage.ts';

let stage: ChatStage;
// The connection state is given once here and not again by the reset before each test.
beforeAll(async () => {
  stage = await ChatStage.open();
  await stage.call('connection', { state: 'live' });
});
// The stage is undefined if opening failed, and the real error should not be hidden by a second
// one.
afterAll(() => stage?.close());
// Forgetting comes first: it waits for messages still on their way from the test before, and what
// the reset itself provokes is then kept for the new test.
beforeEach(async () => {
  await stage.forget();
  await stage.call('reset', { info: INFO, status: { busy: false }, requests: [], aside: null, items: [] });
});

const shown = (selector: string): Promise<string[]> => stage.chat.locator(selector).allInnerTexts();
/**
 * The id doubles as the text, so an expectation on shown text also tells which entry it is. What
 * is in `more` comes last and wins.
 */
const user = (id: string, more = {}): ChatItem => ({ id, kind: 'user', text: id, received: true, ...more });
/**
 * The source differs from both the html and the text, so a copied "# a" can have come from the
 * source alone.
 */
const text = (id: string, html: string, more = {}): ChatItem => {
  return { id, kind: 'text', html, source: `# ${id}`, text: id, ...more };
};
const tool = (id: string, name: string, input = {}, more: Partial<ChatTool> = {}): ChatItem => {
  return { id, kind: 'tool', tool: { name, input, ...more } };
};
/**
 * Gives the ids in document order, nested entries included, so it serves to check order as well as
 * presence.
 */
const ids = (selector: string): Promise<string[]> => stage.each(selector, 'one.dataset.id');
const order = (): Promise<string[]> => ids('#log [data-id]');

// This has to run before a test clicks into the page: opening the stage focuses the iframe
// element, and nothing has chosen the box inside it yet.
test('the first key in a page that has just come goes into the message box, also a blank', async () => {
  await stage.page.keyboard.type(' oi');
  expect(await stage.chat.locator('#input').inputValue()).toBe(' oi');
  // The box is emptied by hand, because the next tests work on this same page.
  await stage.chat.locator('#input').fill('');
});

test('every kind of entry shows, and the page reports no fault', async () => {
  await stage.call('reset', EVERYTHING);
  // Nested entries count too, so this holds only if each item gives exactly one element with a
  // data-id.
  expect(await stage.chat.locator('#log [data-id]').count()).toBe(EVERYTHING.items!.length);
  const told = await stage.told();
  // Comparing with an empty list, not a count, makes a failure print the messages themselves.
  expect(told.filter((one) => one.kestCSP || (one.kestChat as { type?: string })?.type === 'jsError')).toEqual([]);
});

// The same markup goes in by each way a text can arrive here: message, command, output, tool name,
// input key and value, notice, and the subjects of a group.
test('what comes from outside stays text', async () => {
  const markup = '<img src=x onerror="alert(1)"><b>x</b>';
  await stage.call('update', {
    items: [
      user('u', { text: markup }),
      tool('b', 'Bash', { command: markup }, { output: markup }),
      tool('e', markup, { [markup]: markup }),
      { id: 'n', kind: 'notice', level: 'info', text: markup },
    ],
    groups: [
      {
        id: 'g',
        members: ['b'],
        did: [{ kind: 'read', count: 1, subject: markup }],
        live: { kind: 'run', subject: markup },
      },
    ],
  });
  // A row is opened first so that its details are part of the check too.
  await stage.chat.locator('.row-head').first().click();
  // An img element would mean that the markup was parsed; as text it leaves none.
  expect(await stage.chat.locator('#log img').count()).toBe(0);
  expect((await shown('#log .bubble'))[0]).toBe(markup);
});

/**
 * Each row gives a tool call and the label and side note it must show. Several differ in one
 * detail: an error without output was not finished, but one with an empty output did run; an
 * offset of 0 is not mentioned, 9 is; an edit with an empty patch counts "+0 −0", one without a
 * result counts nothing. A delay of 90 seconds is told as 2 min, 59 stays in seconds. The name
 * "constructor" is there because plain objects inherit a property of that name, so a careless
 * lookup would find something for it.
 */
const TOOLS: [name: string, input: object, more: Partial<ChatTool>, label: string, meta: string][] = [
  ['Bash', { command: 'make test' }, { status: 'running' }, 'Rodando make test', ''],
  ['Bash', { command: 'make test' }, { status: 'error' }, 'Não terminou make test', ''],
  ['Bash', { command: 'make test' }, { status: 'error', output: '' }, 'Rodou make test', ''],
  ['Bash', { command: 'cat a', actions: [{ type: 'read', path: '/home/ana/loja/src/a.ts' }] }, {}, 'Leu a.ts', 'src'],
  ['UserShell', { command: 'ls' }, { result: { exitCode: 2 } }, 'Você rodou ls', 'código 2'],
  ['Read', { file_path: '/etc/hosts', offset: 0 }, {}, 'Leu hosts', '/etc'],
  ['Read', { file_path: '/home/ana/loja/a.ts', offset: 9 }, {}, 'Leu a.ts (a partir da linha 9)', ''],
  ['Edit', { file_path: '/x/a.ts' }, { result: { structuredPatch: [] } }, 'Editou a.ts', '+0 −0'],
  ['Edit', { file_path: '/x/a.ts' }, {}, 'Editou a.ts', ''],
  ['Patch', { changes: [{}, {}, {}] }, { status: 'error' }, 'Não editou 3 arquivos', '+0 −0'],
  ['Glob', { pattern: '*.ts' }, { result: { numFiles: 0 } }, 'Procurou arquivos *.ts', '0 arquivos'],
  ['WebFetch', { url: 'not an address' }, {}, 'Abriu not an address', ''],
  ['ToolSearch', { query: 'select:Read, Grep,' }, {}, 'Carregou Read, Grep', ''],
  ['ScheduleWakeup', { delaySeconds: 90, reason: 'depois' }, {}, 'Agendou a retomada em 2 min', 'depois'],
  ['ScheduleWakeup', { delaySeconds: 59 }, {}, 'Agendou a retomada em 59 s', ''],
  ['Workflow', { script: `x({ name: 'deploy ', description: "vai" })` }, {}, 'Workflow deploy', ''],
  ['mcp__my_server__do_thing', {}, {}, 'do thing · my server', ''],
  ['constructor', {}, {}, 'constructor', ''],
];

test('a picture of an answer is fetched from nowhere', async () => {
  await stage.call('update', { items: [text('a', '<img src="https://example.com/seen.png">')] });
  // Messages without a report add nothing to the list, so what remains is the reports alone.
  const reports = async () => (await stage.told()).flatMap(({ kestCSP }) => kestCSP ?? []);
  // The browser reports a blocked load in its own time, possibly after the drawing that `call`
  // waits for, hence the poll.
  await expect.poll(reports).toEqual([{ directive: 'img-src', blocked: 'https://example.com/seen.png' }]);
});

test('each tool is told in its own words', async () => {
  // Ids come from the position, since tool names repeat in the table.
  await stage.call('update', { items: TOOLS.map(([name, input, more], at) => tool(`t${at}`, name, input, more)) });
  // This runs inside the page for each row. A part that is absent gives an empty string, the same
  // as an empty one.
  const words = `['.row-label', '.row-meta'].map((part) => one.querySelector(part)?.innerText.trim() ?? '')`;
  const rows = await stage.each('#log .row', words);
  expect(rows).toEqual(TOOLS.map(([, , , label, meta]) => [label, meta]));
});

// The limit lies between 40 and 41 changed lines. `patch(40)` has one removed and 39 added lines
// besides the unchanged one, which makes 40, and opens by itself; `patch(41)` stays closed.
test('small edits show themselves, unless they are steps of a group; the person’s choice outlasts a reset', async () => {
  const patch = (lines: number) => ({
    result: { structuredPatch: [{ oldStart: 10, newStart: 12, lines: [' a', '-b', ...Array(lines - 1).fill('+c')] }] },
  });
  const items = [tool('small', 'Edit', {}, patch(40)), tool('large', 'Edit', {}, patch(41))];
  // Two changed lines would be few enough to open, but this edit belongs to a group and must stay
  // closed.
  items.push({ ...tool('step', 'Edit', {}, patch(2)), group: 'step' });
  const open = () => ids('#log .row.open');
  await stage.call('update', { items });
  expect(await open()).toEqual(['small']);
  expect((await shown('#log .diff-number')).slice(0, 3)).toEqual(['12', '11', '13']);
  // Both rows are turned to the opposite of what their size gives, so after the reset the two can
  // be told apart from fresh defaults.
  await stage.chat.locator('[data-id=small] > .row-head').click();
  await stage.chat.locator('[data-id=large] > .row-head').click();
  await stage.call('reset', { items });
  expect(await open()).toEqual(['large']);
});

test('a tool row waits for the person as long as its request does', async () => {
  // The request names its row by `toolUseID`, which equals the id of the tool entry.
  const request: ChatRequest = { id: 'q', kind: 'permission', toolName: 'Bash', input: {}, toolUseID: 'b' };
  await stage.call('update', { items: [tool('b', 'Bash', { command: 'rm a' }, { status: 'running', progress: '3' })] });
  // An update changes only what it names: the tool row stays although no items are sent along.
  await stage.call('update', { requests: [request] });
  expect(await shown('#log .row-meta')).toEqual(['esperando você']);
  // An empty list is not the same as leaving the field out: it takes the request away, and the row
  // goes back to its progress.
  await stage.call('update', { requests: [] });
  expect((await shown('#log .row-meta'))[0]).toContain('3');
});

test('a growing answer replaces only what changed, and is copied as its source', async () => {
  await stage.call('update', { items: [text('a', '<p>um</p><ul><li>dois</li></ul>', { streaming: true })] });
  // Marks the elements themselves. An element drawn anew would come without the mark, even with
  // the same text.
  await stage.read(`document.querySelectorAll('#log p, #log li').forEach((one) => (one.kept = true))`);
  // While the answer streams, the cursor sits at its innermost last piece, the list entry, not on
  // the answer as a whole.
  expect(await shown('#log .cursor')).toEqual(['dois']);
  expect(await stage.chat.locator('.answer-actions').count()).toBe(0);
  await stage.call('update', {
    items: [text('a', '<p>um</p><ul><li>dois</li><li>três</li></ul><pre><code>x</code></pre>')],
  });
  // "um" and "dois" are still the same elements, and "três" is the only new one.
  expect(await stage.each('#log p, #log li', `'kept' in one`)).toEqual([true, true, false]);
  expect(await stage.chat.locator('#log .cursor').count()).toBe(0);
  await stage.chat.locator('#log .answer').hover();
  await stage.chat.locator('.answer-actions button').click();
  await stage.chat.locator('.code-block').hover();
  await stage.chat.locator('.code-copy').click();
  // The answer is copied as its source, the code block as its bare code.
  await expect.poll(async () => (await stage.posted('copy')).map((message) => message.text)).toEqual(['# a', 'x']);
  // Selecting the whole log must give the words of the conversation alone, without labels of
  // buttons.
  await stage.read(`getSelection().selectAllChildren(document.getElementById('log'))`);
  expect((await stage.read<string>('getSelection().toString()')).split(/\s+/)).toEqual(['um', 'dois', 'três', 'x']);
});

test('how a turn ended shows under the pointer, and covers nothing before it', async () => {
  const end = (id: string): ChatItem => ({ id, kind: 'result', stats: { isError: false, durationMs: 65_000 } });
  await stage.call('update', { items: [text('a', '<p>a</p>'), end('one'), user('u', { failed: true }), end('two')] });
  // Playwright refuses to click a button that something else covers, so the click also proves that
  // an invisible ending does not lie over it.
  await stage.chat.getByRole('button', { name: 'Tentar de novo' }).click();
  // The computed style is a string, and it is polled because it may still be on its way to its
  // final value.
  const opacity = (id: string) => stage.each<string>(`[data-id=${id}]`, 'getComputedStyle(one).opacity');
  await expect.poll(() => opacity('one')).toEqual(['0']); // the pointer may have come from there
  await stage.chat.locator('[data-id=one]').hover();
  await expect.poll(() => opacity('one')).toEqual(['1']);
});

test('only the last answer of a turn can be copied', async () => {
  // The turns end at the message "u", at the divider "d" and at the end of the log. The answer "a"
  // is followed by "b" in the same turn, so it is not a last one.
  const items = [text('a', 'a'), tool('t', 'LS'), text('b', 'b'), user('u'), text('c', 'c')];
  await stage.call('update', { items: [...items, { id: 'd', kind: 'divider' }, text('e', 'e')] });
  expect(await ids('#log .final')).toEqual(['b', 'c', 'e']);
});

test('steps follow their group, also into another one', async () => {
  const step = (id: string, group: string): ChatItem => ({ ...tool(id, 'LS', { path: id }), group });
  await stage.call('update', { items: [step('a', 'a'), step('b', 'a'), step('c', 'c')] });
  // No summaries have been sent for the two groups yet, so both lines show the general word.
  expect(await shown('.group-line')).toEqual(['Pensando', 'Pensando']);
  // The step "b" is sent again under another group, and has to leave the old one instead of
  // showing twice.
  await stage.call('update', {
    items: [step('b', 'c')],
    groups: [
      { id: 'a', members: ['a'], did: [{ kind: 'read', count: 1, subject: 'a' }] },
      {
        id: 'c',
        members: ['b', 'c'],
        did: [{ kind: 'read', count: 2 }],
        live: { kind: 'read', subject: 'd' },
        waiting: true,
      },
    ],
  });
  expect(await order()).toEqual(['a', 'b', 'c']);
  // A single thing done is named by its subject; without a subject the count is told. What is live
  // and the waiting follow it.
  expect(await shown('.group-line')).toEqual(['Leu a', 'Leu 2 arquivos\n· lendo d · esperando você']);
  // With its only step gone, "a" has nothing left to hold. "c" loses its summary but still has two
  // steps, so one group remains.
  await stage.call('update', { removed: ['a'], removedGroups: ['a', 'c'] });
  expect(await stage.chat.locator('.group').count()).toBe(1);
});

test('a subagent keeps its steps when its card is drawn again', async () => {
  await stage.call('update', { items: [tool('s', 'Task', { description: 'x' }, { status: 'running' })] });
  await stage.call('update', { items: [{ ...tool('step', 'LS', { path: 'a' }), parent: 's' }] });
  // The new card comes without its steps, so the page has to carry over the one it already shows.
  await stage.call('update', { items: [tool('s', 'Task', { description: 'y' }, { outputHTML: '<p>fim</p>' })] });
  expect(await stage.chat.locator('[data-id=s] .children > [data-id=step]').count()).toBe(1);
});

test('the earlier part comes in above, in order, and the view does not move', async () => {
  // The position in the conversation decides where an entry goes, so ids and positions are kept
  // the same number.
  const at = (pos: number, more = {}): ChatItem => user(`p${pos}`, { pos, ...more });
  const later = Array.from({ length: 40 }, (_, index) => at(20 + index));
  // A late step whose group begins at position 5, in the part that the page lacks. Its own
  // position puts it between p21 and p22 until then.
  const late: ChatItem = { ...tool('s22', 'LS'), pos: 21.5, group: 's5' };
  await stage.call('reset', { earlier: 20, items: [...later.slice(0, 2), late, ...later.slice(2)] });
  expect(await stage.posted('earlier')).toEqual([]); // the top is far away
  await stage.read(`document.getElementById('scroll').scrollTop = 100`);
  // The ask names position 20, the `earlier` of the reset, and goes out once although polling
  // takes time.
  await expect.poll(() => stage.posted('earlier')).toEqual([{ type: 'earlier', before: 20 }]);
  // p24 serves as a fixed point: its place on the screen must survive all that is put in above it.
  const top = () => stage.read<number>(`document.querySelector('[data-id=p24]').getBoundingClientRect().top`);
  const before = await top();

  await stage.call('update', { items: [at(3)] }); // it belongs to what the page does not have yet
  await stage.call('update', { prepend: { before: 7, earlier: 0, items: [at(4)], groups: [] } }); // answers another ask
  // Neither of the two updates has brought anything in, so the oldest entry is still p20.
  expect((await order())[0]).toBe('p20');
  const first: ChatItem = { ...tool('s5', 'LS'), pos: 5, group: 's5' };
  // The positions 0 to 19 come in, with the group's first step in the place of p5. p3 is among
  // them, and must show once although it was sent before.
  const items = Array.from({ length: 20 }, (_, pos) => (pos === 5 ? first : at(pos)));
  await stage.call('update', {
    prepend: { before: 20, earlier: 0, items, groups: [{ id: 's5', members: ['s5', 's22'] }] },
  });
  // "s22" has left its place after p21 and joined "s5", since the group now lists both.
  expect((await order()).slice(3, 9)).toEqual(['p3', 'p4', 's5', 's22', 'p6', 'p7']);
  // Less than two pixels of movement is let through, for rounding.
  expect(Math.abs((await top()) - before)).toBeLessThan(2);
  expect(await stage.chat.locator('#earlier').isVisible()).toBe(false);
});

test('the view follows the end, until the person reads higher up', async () => {
  // `toEnd` is the height still hidden below the view: 0 means that the end is in sight. It is
  // rounded because scroll positions can be fractions.
  const position = async () => {
    const place = 'one.scrollTop, Math.round(one.scrollHeight - one.scrollTop - one.clientHeight)';
    const [[top, toEnd] = []] = await stage.each<number[]>('#scroll', `[${place}]`);
    return { top, toEnd };
  };
  await stage.call('reset', { items: longConversation(300) });
  expect((await position()).toEnd).toBe(0);
  await stage.call('update', { items: longConversation(5, 300) });
  expect((await position()).toEnd).toBe(0);
  await stage.read(`document.getElementById('scroll').scrollTop -= 400`);
  const jump = stage.chat.locator('#jump');
  // Scrolling up does not bring the button by itself; it is clicked only after new entries have
  // come.
  expect(await jump.isVisible()).toBe(false);
  // The last 19 children are left out. Appending pushes more entries into this selection and none
  // out, so the places from before can still be found.
  const places = () =>
    stage.each<number>('#log > :nth-last-child(n+20)', 'Math.round(one.getBoundingClientRect().top)');
  // The lowest of these entries that starts above 300 pixels is remembered, and its exact place
  // must turn up again.
  const before = (await places()).findLast((top) => top < 300);
  await stage.call('update', { items: longConversation(5, 305) });
  expect(await places()).toContain(before);
  await jump.click();
  // The way down may take a moment, so the end is polled for.
  await expect.poll(async () => (await position()).toEnd).toBe(0);
  expect(await jump.isVisible()).toBe(false);
});

test('finding lights what is shown, and follows the conversation', async () => {
  const field = stage.chat.locator('#find-field');
  const count = stage.chat.locator('#find-count');
  await stage.call('update', {
    items: [
      user('Pedido um'),
      { ...tool('s', 'LS', { path: 'pedido' }), group: 's' },
      text('a', '<p>o PEDIDO dois</p>'),
    ],
  });
  await stage.call('find');
  await field.fill('pedido');
  // Capitals make no difference, so the message and the answer both count. The step in the closed
  // group holds the word too, but is not shown and not counted.
  await expect.poll(() => count.innerText()).toBe('1 de 2');
  await field.press('Enter');
  expect(await count.innerText()).toBe('2 de 2');
  await stage.call('update', { items: [user('pedido três')] });
  // The new match adds to the total, while the person stays at the second one.
  await expect.poll(() => count.innerText()).toBe('2 de 3');
  // Opening the group shows its step, which makes four matches. Which of them is current is left
  // open.
  await stage.chat.locator('.group-line').click();
  await field.fill('pedido');
  await expect.poll(() => count.innerText()).toMatch(/ de 4$/);
  await field.fill('nada disso');
  expect(await count.innerText()).toBe('Nada encontrado');
  await field.press('Escape');
  expect(await stage.chat.locator('#find').isVisible()).toBe(false);
  expect(await stage.read('document.activeElement.id')).toBe('input');
});

test('finding looks through the part of the conversation that the page does not have yet', async () => {
  // Only position 3 has the word, and it lies among the 20 entries held back at first.
  const at = (pos: number): ChatItem => user(`p${pos}`, { pos, text: pos === 3 ? 'o marmelo' : `pedido ${pos}` });
  const items = Array.from({ length: 60 }, (_, index) => at(index));
  await stage.call('reset', { earlier: 20, items: items.slice(20) });
  await stage.call('find');
  await stage.chat.locator('#find-field').fill('marmelo');
  const count = stage.chat.locator('#find-count');
  // With an earlier part still to come, nothing found here is not yet an answer.
  expect(await count.innerText()).toBe('Procurando…');
  // Here the search asks for the earlier part; the test has not scrolled.
  await expect.poll(() => stage.posted('earlier')).toEqual([{ type: 'earlier', before: 20 }]);
  await stage.call('update', { prepend: { before: 20, earlier: 0, items: items.slice(0, 20), groups: [] } });
  await expect.poll(() => count.innerText()).toBe('1 de 1');
  // The match was far above the view, so a place below its top edge means that the page has
  // scrolled to it.
  const top = await stage.read<number>(`document.querySelector('[data-id=p3]').getBoundingClientRect().top`);
  expect(top).toBeGreaterThan(0);
  // Closes the search, which would otherwise stay open for the next test.
  await stage.chat.locator('#find-field').press('Escape');
});

test('a broken update asks for everything again, a broken item only says so', async () => {
  await stage.call('update', null);
  expect(await stage.posted('needReset')).toHaveLength(1);
  await stage.call('update', { items: [{ id: 'x', kind: 'tool' }, user('u')] });
  // The broken entry keeps its place with a notice naming its kind, and the one after it is drawn
  // as usual.
  expect(await shown('#log [data-id]')).toEqual(['Não consegui mostrar este item (tool).', 'u']);
  // Still the one from the broken update: a single bad item is no reason to ask for the whole
  // conversation.
  expect(await stage.posted('needReset')).toHaveLength(1);
  await stage.send({ fn: 'zoom', arg: 2 });
  await stage.send({ fn: 'inspect' });
  // Nothing is forgotten within a test, so the count covers all four envelopes sent here.
  expect(await stage.posted('jsError')).toHaveLength(2);
});

test('undo, zoom and links over the page are the window’s', async () => {
  await stage.call('update', { items: [text('a', '<p><a href="mailto:a@b.c">a</a></p>')] });
  await stage.chat.locator('#log a').click();
  expect(await stage.posted('open')).toEqual([{ type: 'open', url: 'mailto:a@b.c' }]);
  await stage.send({ kestUndoToCanvas: true });
  // The first Control+z and Control+Shift+z are passed on, and Shift alone between them does not
  // end that. From Control+Alt+z on nothing is, not even the last Control+z.
  for (const key of ['Control+z', 'Shift', 'Control+Shift+z', 'Control+Alt+z', 'Control+z']) {
    await stage.page.keyboard.press(key);
  }
  // The iframe fills the window, so these coordinates are the same inside the chat page and come
  // back in the report.
  await stage.page.mouse.move(50, 60);
  await stage.page.keyboard.down('Control');
  await stage.page.mouse.wheel(0, 30);
  await stage.page.keyboard.up('Control');
  await expect.poll(async () => (await stage.told()).filter((one) => one.kestWheel)).toHaveLength(1);
  const told = await stage.told();
  expect(told.flatMap((one) => one.kestUndo ?? [])).toEqual(['undo', 'redo']);
  expect(told.find((one) => one.kestWheel)!.kestWheel).toMatchObject({ deltaY: 30, clientX: 50, clientY: 60 });
});
