/*
 * Types into notes in the real window while the engine is slow, stopped, killed or cut off, and
 * compares what the window shows with what the engine has stored. One app serves the whole file
 * and is quit and started again on the same folder, so each test makes notes of its own and goes
 * by their ids. Signals to the engine's process create the bad moments, and polling bridges the
 * time that a text needs to arrive.
 */
import assert from 'node:assert/strict';
import { appendFileSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { kill } from 'node:process';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EngineClient } from '../../src/main/engine-client.ts';
import { WeakLink } from '../long/weak-link.ts';
import { WholeApp } from './whole-app.ts';

// Writing notes, in the real window and with the real engine.

let app: WholeApp;
let workspace: string;
beforeAll(async () => {
  app = await WholeApp.start();
  workspace = await app.firstWorkspace('Loja');
});
afterAll(() => app?.stop());

interface Shown {
  text: string;
  selection: { from: number; to: number };
  focused: boolean;
}
/**
 * What the window shows at this moment, which may be ahead of the engine.
 */
const note = (id: string) => app.run<Shown>(`__kest.note('${id}')`);

/**
 * What the engine holds. A note that it does not know gives undefined, so a poll simply goes on.
 */
const stored = async (id: string) => {
  const opened = await app.ask<{ workspace: { nodes: { id: string; note?: { text: string } }[] } }>('workspace.open', {
    id: workspace,
  });
  return opened.workspace.nodes.find((node) => node.id === id)?.note?.text;
};

/**
 * Makes a note by keyboard and returns once a note has the focus, so that the next keys go into
 * it. The new id is the one that was not there before.
 */
async function newNote(): Promise<string> {
  await app.until('__kest.current()'); // after a start
  const before = (await app.cards()).map(({ id }) => id);
  await app.page.keyboard.press('Control+Shift+Space');
  await app.page.keyboard.press('KeyD');
  await app.until(
    `__kest.cards().length > ${before.length} && __kest.cards().some(({ id }) => __kest.note(id)?.focused)`,
  );
  return (await app.cards()).find(({ id }) => !before.includes(id))!.id;
}

test('what is typed fast arrives whole, however late the engine answers', async () => {
  const id = await newNote();
  const text = 'A reunião ficou para sexta, às dez. Levar os números de maio e a lista dos clientes que saíram.';
  await app.page.keyboard.type(text.slice(0, 30), { delay: 20 });
  // SIGSTOP freezes the engine without ending it: the connection stays, and no answer comes. The
  // first 30 letters are typed before this, the next 40 during it, and the rest after it.
  kill(app.enginePid, 'SIGSTOP');
  try {
    await app.page.keyboard.type(text.slice(30, 70), { delay: 20 });
    await pause(500);
  } finally {
    // In `finally`, because a frozen engine would hold up the tests that follow.
    kill(app.enginePid, 'SIGCONT');
  }
  await app.page.keyboard.type(text.slice(70), { delay: 20 });
  await expect.poll(() => stored(id)).toBe(text);
  assert.deepEqual([(await note(id)).text, (await note(id)).focused], [text, true]);
  assert.deepEqual(await app.run('__kest.cspViolations()'), []);
});

test('what is typed while there is no engine reaches the next one', async () => {
  const id = await newNote();
  const { enginePid } = app;
  kill(enginePid, 'SIGKILL');
  // The loss must have been noticed first. Otherwise the wait for `ready` below could pass on the
  // old state.
  await app.until(`__kest.status !== 'ready'`);
  await app.page.keyboard.type('sem motor', { delay: 60 });
  await app.until(`__kest.status === 'ready'`);
  await expect.poll(() => stored(id)).toBe('sem motor');
  assert.equal((await note(id)).text, 'sem motor');
});

test('a text typed right before quitting is there again', async () => {
  const id = await newNote();
  await app.page.keyboard.type('último');
  // Quits without waiting for the text to be stored, which is the point of this test.
  await app.quit();
  await app.again();
  await app.until(`__kest.note('${id}') !== null`);
  assert.equal((await note(id)).text, 'último');
});

test('what the engine did not take before the window closed is there again', async () => {
  // The second note is made last and has the keyboard, so the first words go into `other`.
  const [id, other] = [await newNote(), await newNote()];
  // Both are taken now, as they belong to the run that is about to end.
  const { enginePid, page } = app;
  kill(enginePid, 'SIGSTOP');
  await page.keyboard.type('parado', { delay: 20 });
  // The first word has become a change that the frozen engine cannot confirm. What follows is
  // typed on top of it.
  await app.until(`__kest.view().nodes.some(({ note }) => note?.text === 'parado')`);
  await page.keyboard.type(' e só');
  await app.run(`__kest.focusCard('${id}')`);
  await page.keyboard.type('sem resposta');
  await app.quit();
  // A frozen process cannot end by itself, but SIGKILL works on it. The new start gets a new
  // engine, which can have these texts from the window alone.
  kill(enginePid, 'SIGKILL');
  await app.again();
  await expect.poll(() => Promise.all([id, other].map(stored))).toEqual(['sem resposta', 'parado e só']);
});

test('a text whose window ended before it heard of its arrival leaves what an agent has written since', async () => {
  // The app has to be down while the link is laid in its folder, so that the next start finds it
  // there.
  await app.end();
  const link = new WeakLink(app.folder);
  await app.again();
  const id = await newNote();
  await app.page.keyboard.type('Ata');
  await expect.poll(() => stored(id)).toBe('Ata');
  // From here the window hears nothing back, while its text still reaches the engine, as the file
  // shows below.
  link.silence();
  await app.page.keyboard.insertText(' de hoje'); // at once: the rest of a slow word would wait for an answer
  const file = join(app.folder, `engine/notes/${id}.md`);
  await expect.poll(() => readFileSync(file, 'utf8')).toBe('Ata de hoje');
  // Without an answer the window keeps the text for its next start. This is the copy that must not
  // overwrite newer work.
  await expect.poll(() => app.rememberedTexts()).toContain('Ata de hoje');
  await app.end();
  link.remove();
  // Written to the file directly, as an agent would do it, while no window is open.
  appendFileSync(file, '\n- feito');
  const token = readFileSync(join(app.folder, 'engine.token'), 'utf8').trim();
  const socketPath = join(app.folder, 'engine.sock');
  // Asks the engine without a window, to be sure that it has taken in the added line before the
  // app starts again.
  const engine = await EngineClient.connect({ socketPath, version: '1', variant: 'standard', token });
  const read = async () => JSON.stringify(await engine.request('workspace.open', { id: workspace }));
  await expect.poll(read).toContain('- feito');
  engine.close();
  await app.again();
  // The remembered text has been dealt with and is dropped, and the added line is still there.
  await expect.poll(() => app.rememberedTexts()).toBe('');
  assert.equal(await stored(id), 'Ata de hoje\n- feito');
});

test('undo belongs to the note while it has the keyboard, then to the canvas', async () => {
  const id = await newNote();
  await app.page.keyboard.type('um');
  // With the keyboard in the note, one undo takes back the typing and leaves the card.
  await app.page.keyboard.press('Control+KeyZ');
  assert.equal((await note(id)).text, '');
  await app.page.locator('#viewport').focus();
  // Waits for the engine to hold the emptied text before the canvas begins to undo.
  await expect.poll(() => stored(id)).toBe('');
  await app.page.keyboard.press('Control+KeyZ');
  await app.page.keyboard.press('Control+KeyZ');
  await app.until(`__kest.note('${id}') === null`);
});

test('Ctrl+Z brings a deleted note back, and takes nothing from the one that has the keyboard since', async () => {
  const { keyboard } = app.page;
  for (const text of ['fica', 'volta']) {
    await newNote();
    await keyboard.type(text);
  }
  // Sorted, since the order of the cards may change when one comes back.
  const texts = () => app.run<string[]>('__kest.cards().map(({ id }) => __kest.note(id)?.text).sort()');
  const focused = (text: string) => `__kest.cards().some(({ id }) => __kest.note(id)?.focused ${text})`;
  const before = await texts();
  await keyboard.press('Control+Shift+KeyW');
  // Enter must go to the sheet. Pressed before the sheet has the focus, it would add a line to the
  // note.
  await app.until(`document.querySelector('[data-sheet=delete-cards] :focus')`);
  await keyboard.press('Enter');
  // After the deletion another note gets the keyboard. Nothing was typed in it since, so the undo
  // must reach past it to the deleted card.
  await app.until(focused(`&& __kest.note(id).text !== 'volta'`));
  await keyboard.press('Control+KeyZ');
  await app.until(focused(`&& __kest.note(id).text === 'volta'`));
  assert.deepEqual(await texts(), before);
});

test('the bar formats, colours and deletes the selected note', async () => {
  const id = await newNote();
  await app.page.keyboard.type('tarefa');
  // Selects the word, so that the bold marks enclose it: `tarefa` becomes `**tarefa**`, and the
  // list puts `- [ ] ` before it.
  await app.page.keyboard.press('Shift+Home');
  const bar = app.page.locator('#notebar');
  await bar.getByRole('button', { name: 'Negrito' }).click();
  await bar.getByRole('button', { name: 'Lista de tarefas' }).click();
  await bar.getByRole('button', { name: 'Aumentar a letra' }).click();
  await bar.getByRole('button', { name: 'Cor da nota' }).click();
  await app.page.getByRole('menuitem', { name: 'Azul' }).click();
  await app.until(`__kest.note('${id}').color === 'blue' && __kest.note('${id}').fontSize === 15`);
  assert.equal((await note(id)).text, '- [ ] **tarefa**');
  await bar.getByRole('button', { name: 'Excluir' }).click();
  await app.page.locator('.sheet').getByRole('button', { name: 'Excluir' }).click();
  await app.until(`__kest.note('${id}') === null`);
});

test.each([0.5, 1, 2])('at zoom %s the mouse selects the letters that it is dragged over', async (zoom) => {
  const text = '# Plano\n\numa **palavra** e outras coisas';
  const frame = { x: 2000, y: 2000, w: 340, h: 300 };
  const [id] = await app.send(workspace, [{ kind: 'createNote', frame, text }]);
  // The middle of the frame: 2000 + 340 / 2 = 2170 and 2000 + 300 / 2 = 2150.
  await app.run(`__kest.centerOn(2170, 2150, ${zoom})`);
  await app.until(`__kest.note('${id}')?.shown.length === 3`);
  // Measures the word on the screen, zoom included. The third line ends with a text node after the
  // bold word, and the range covers `outras` in it.
  const ends = await app.run<{ left: number; right: number; y: number }>(`(() => {
    const line = document.querySelectorAll('.card[data-id="${id}"] .cm-line')[2];
    const text = line.lastChild;
    const range = document.createRange();
    range.setStart(text, text.data.indexOf('outras'));
    range.setEnd(text, text.data.indexOf(' coisas'));
    const { left, right, top, bottom } = range.getBoundingClientRect();
    return { left, right, y: (top + bottom) / 2 };
  })()`);
  await app.page.mouse.move(ends.left + zoom, ends.y); // a mouse stands on whole pixels
  await app.page.mouse.down();
  await app.page.mouse.move(ends.right - zoom, ends.y, { steps: 5 });
  await app.page.mouse.up();
  const selected = async () => {
    const { selection } = await note(id!);
    // The positions count in the source text, with its marks and line breaks, so they cut the word
    // out of `text` itself.
    return text.slice(selection.from, selection.to);
  };
  await expect.poll(selected).toBe('outras');
  await app.run(`__kest.select([])`);
  // The next zoom puts its note in the same place, so this one has to go.
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: [id!] }]);
});
