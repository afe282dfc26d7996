/*
 * Checks which card has the keyboard after clicks, menus, sheets, panels, undo, a change of
 * workspace and a restart. One window with two terminals, `left` and `right`, is started once and
 * used by all tests in their order. Before each test the keyboard is put into `left`, so a test
 * that ends in `left` shows that the keyboard came back. Some tests count the cards of the
 * workspace, which is why earlier ones delete what they add. The last test puts both terminals
 * into one folder, so a test that needs them side by side belongs before it.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { LOCAL } from '../../src/shared/target.ts';
import { WholeApp } from './whole-app.ts';

// What is typed next, after everyday things done with the mouse, goes into a terminal and never to the canvas, where letters
// choose tools.

let app: WholeApp;
let workspace: string;
let left: string;
let right: string;

// The terminals lie side by side with a gap of 60: `left` ends at x 500 and `right` begins at 560.
// They are created in this order, which makes `right` the second terminal for Control+2.
beforeAll(async () => {
  app = await WholeApp.start({ env: { KEST_LANG: '', LANG: 'pt_BR.UTF-8' } });
  workspace = await app.firstWorkspace('Loja');
  left = await app.terminal(workspace, 'Esquerda', { x: 0, y: 0, w: 500, h: 360 });
  right = await app.terminal(workspace, 'Direita', { x: 560, y: 0, w: 500, h: 360 });
  await app.run('__kest.setCam({ x: 290, y: 160, zoom: 1 })');
});
afterAll(() => app?.stop());
beforeEach(async () => {
  await app.run(`__kest.focusCard('${left}')`);
});

/**
 * Waits instead of checking once, because the focus may arrive later than the click or key that
 * causes it. The optional access keeps it waiting while the card is not there yet, as after a
 * restart.
 */
const has = (card: string) => app.until(`__kest.terminal('${card}')?.focused`);
const press = (key: string) => app.page.keyboard.press(key);

test('after the menu of its tab, the person goes on in the card', async () => {
  await (await app.tab('Esquerda')).click({ button: 'right' });
  await app.page.getByRole('menuitem').first().waitFor();
  await press('Escape');
  await has(left);
});

test('the buttons of the window and over a terminal leave the keyboard there', async () => {
  // Two clicks on the same button: the second undoes the first, so the following clicks meet the
  // window as it was.
  for (const _ of ['larger', 'as before']) {
    await app.page.locator('.light-zoom').first().click();
    await has(left);
  }
  // The sidebar is hidden by key and shown by its button, which tests both ways and ends where it
  // began.
  for (const key of ['hidden', 'shown']) {
    if (key === 'hidden') await press('Control+Shift+KeyS');
    else await app.page.getByRole('button', { name: 'Mostrar a barra lateral' }).click();
    await app.until(`__kest.sidebarHidden() === ${key === 'hidden'}`);
    await has(left);
  }
  await app.page.mouse.click(700, 3); // where the window is taken to move it
  await has(left);
  // The shell ends, and the button that the card then offers starts another. That button had the
  // mouse, yet the keyboard has to be in the terminal once it is live.
  await app.type(left, 'exit');
  await app.page.locator(`.card[data-id="${left}"] .to-button`).click();
  await app.until(`__kest.terminal('${left}').state === 'live'`);
  await has(left);
});

test('a press between the parts of a card leaves the keyboard in it, on the canvas as in a tab', async () => {
  const at = { frame: { x: 0, y: 400, w: 400, h: 280 }, target: LOCAL };
  const [tree] = await app.send(workspace, [{ kind: 'createFileTree', ...at, root: app.folder }]);
  const filter = app.page.locator('.ft-filter');
  // Both views are tried because the card is placed differently in them. The position of the
  // filter is therefore measured again in each round.
  for (const view of ['canvas', 'tabs']) {
    await app.run(`(__kest.setView('${view}'), __kest.focusCard('${tree}'))`);
    await app.until(`document.activeElement.matches('.ft-list') && __kest.tabs().active === ${view === 'tabs'}`);
    const { x, y } = (await filter.boundingBox())!;
    // Three pixels above the filter lies a part of the card that takes no keyboard itself.
    await app.page.mouse.click(x + 60, y - 3);
    // A letter that reached the canvas could choose a tool. The list still having the focus and
    // the tool still being 'select' show that it did not.
    await press('KeyR');
    await app.until(`document.activeElement.matches('.ft-list') && __kest.tool() === 'select'`);
  }
  // The last round ended in tabs, while later tests need the canvas.
  await app.run(`__kest.setView('canvas')`);
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: [tree!] }]);
});

test('a card is in use once it has the keyboard, by whichever way', async () => {
  await app.run(`__kest.focusCard('${left}')`);
  await has(left);
  // The focus is set on the text field directly, past `focusCard`, so the window has to notice by
  // itself that another card is in use.
  await app.run(`document.querySelector('.card[data-id="${right}"] .term textarea').focus()`); // as a menu gives it back
  await app.until(`__kest.terminal('${right}').active`);
});

test('a card that comes into view behind a sheet has the keyboard when the sheet is closed', async () => {
  await press('Control+Shift+KeyT');
  await app.until(`document.activeElement.closest('[data-sheet=new-terminal]')`);
  // The card is asked for while the sheet is open. The sheet must keep the keyboard, and the card
  // gets it only after Escape.
  await app.run(`__kest.focusCard('${right}')`); // as the click on an alert does
  await app.page.keyboard.type('meu');
  await app.page.mouse.click(20, 880); // beside the sheet
  // The text is typed in two parts round the click, so "meu banco" in one field shows that the
  // click beside the sheet didn't take the keyboard away.
  await app.page.keyboard.type(' banco');
  expect(await app.run('document.activeElement.value')).toBe('meu banco');
  await press('Escape');
  await has(right);
});

test('under a sheet no key opens what nobody sees, or leads into a card', async () => {
  await press('Control+Shift+KeyT');
  await app.until(`document.activeElement.closest('[data-sheet=new-terminal]')`);
  // Had one of these keys opened something or led into a card, the text typed next would not be
  // whole in the sheet's field, or Escape would not lead back to `left`.
  for (const key of ['KeyP', 'KeyY', 'KeyO', 'Enter', 'Tab']) await press(`Control+Shift+${key}`);
  await app.page.keyboard.type('meu banco');
  expect(await app.run('document.activeElement.value')).toBe('meu banco');
  await press('Escape');
  await has(left);
});

test('whatever was open takes neither letters nor shortcuts from the next card', async () => {
  const surfaces = {
    menu: async () => (await app.tab('Esquerda')).click({ button: 'right' }),
    panel: () => press('Control+Shift+KeyO'),
    palette: () => press('Control+Shift+KeyK'),
    appearance: () => app.page.getByRole('button', { name: 'Aparência', exact: true }).click(),
  };
  // Each surface is left open on purpose, and Control+2 has to lead out of it into `right`. The
  // name in the echoed text differs per round, so a line from an earlier round can't satisfy the
  // wait.
  for (const [name, open] of Object.entries(surfaces)) {
    await app.run(`__kest.focusCard('${left}')`);
    await open();
    await press('Control+Digit2');
    await has(right);
    await app.page.keyboard.type(`echo ${name} 12`);
    // The lines are joined because the text may be broken over two of them in a narrow terminal.
    await app.until(`__kest.terminal('${right}').lines.join('').includes('echo ${name} 12')`);
    // Clears the line, which was never entered, so that the next round starts with an empty one.
    await press('Control+KeyU');
    // Beginning a link shows that shortcuts work too. Escape has to end it, or the next round
    // would begin in the middle of linking.
    await press('Control+Shift+KeyL');
    await app.until(`document.body.classList.contains('linking')`);
    await press('Escape');
    await app.until(`!document.body.classList.contains('linking')`);
  }
});

test('a held key goes on only where it was pressed', async () => {
  const frame = { x: 0, y: 400, w: 400, h: 280 };
  const notes = await app.send(
    workspace,
    ['fica', 'vai'].map((text) => ({ kind: 'createNote', frame, text })),
  );
  // These are expressions for the page, not the notes themselves, so each use reads the current
  // state.
  const [stays, goes] = notes.map((id) => `__kest.note('${id}')`);
  await app.until(goes!);
  await app.run(`__kest.focusCard('${notes[1]}')`);
  await press('Control+Shift+KeyW');
  await app.until(`document.querySelector('[data-sheet=delete-cards] :focus')`);
  // The key goes down on the confirmation and stays down while the note is deleted and the
  // keyboard moves to the other one. Further calls of `down` without an `up` count as repeats of
  // the held key.
  await app.page.keyboard.down('Enter');
  await app.until(`${stays}.focused`);
  for (const _ of ['held', 'still']) await app.page.keyboard.down('Enter');
  await app.page.keyboard.up('Enter');
  await app.page.keyboard.type('x');
  await app.until(`['xfica', 'ficax'].includes(${stays}.text)`); // without another line, wherever the cursor was
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: [notes[0]!] }]);
});

test('a panel keeps the Tab key to itself until Escape closes it', async () => {
  await press('Control+Shift+KeyY');
  await app.until(`document.activeElement.dataset.panel === 'history'`);
  // Nine steps of Tab; had the last one ended outside the panel, `closest` would give null.
  for (let at = 0; at < 9; at++) await press('Tab');
  expect(await app.run(`document.activeElement.closest('[data-panel]') !== null`)).toBe(true);
  await press('Escape');
  await has(left);
  expect(await app.page.locator('[data-panel]').count()).toBe(0);
});

test('keys alone lead from a terminal to its menu, round the bars of the window, and back to it', async () => {
  await app.run(`__kest.focusCard('${right}')`);
  await app.page.getByRole('group', { name: 'Direita' }).getByRole('textbox').waitFor(); // as a screen reader names it
  await press('ContextMenu');
  await app.page.getByRole('menuitem', { name: 'Renomear…' }).waitFor();
  await press('Escape');
  await has(right);
  // The selected row gets the focus by script, so the way into the sidebar is no part of what is
  // tested.
  const toSidebar = () => app.run(`document.querySelector('.side-row.selected').focus()`);
  await toSidebar();
  await press('Shift+F10');
  await app.page.getByRole('menuitem', { name: 'Arquivar workspace…' }).waitFor();
  // The first Escape closes the menu and the second leaves the sidebar for the card in use.
  await press('Escape');
  await press('Escape');
  await has(right);
  await toSidebar();
  // The limit of 40 ends the loop when Tab never reaches a card; the check after it then fails
  // instead of the loop running on.
  for (let at = 0; at < 40 && (await app.run(`document.activeElement.closest('.card') === null`)); at++)
    await press('Tab');
  await has(right); // and not the first card of the canvas
});

test('what is typed right after a shell was asked for waits for it', async () => {
  await press('Control+Shift+KeyT');
  await app.until(`document.activeElement.closest('[data-sheet=new-terminal]')`);
  await press('Shift+Enter');
  // Nothing is waited for between the request and the typing, since keys that arrive before the
  // shell does are the case in question.
  await app.page.keyboard.type('echo cedo');
  // Two terminals and the new one make 3, so a card left over by an earlier test would break this
  // wait.
  await app.until(`__kest.cards().length === 3`);
  const { id } = (await app.cards()).at(-1)!;
  await app.until(`__kest.terminal('${id}').lines.join('').includes('echo cedo')`);
  // `left` had the keyboard before the sheet, so text that came too early could have ended up
  // there.
  expect(await app.run(`__kest.terminal('${left}').lines.join('')`)).not.toContain('cedo');
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: [id] }]);
});

test('what is typed right after another workspace was asked for is for the card in use there', async () => {
  const other = await app.workspace('Outra');
  // `void` drops the result of `open`, so the call gives back nothing to wait for; the next line
  // waits for the change itself.
  await app.run(`void __kest.open('${other}')`);
  await app.until(`__kest.current().id === '${other}'`);
  const there = await app.terminal(other, 'Lá');
  await app.run(`__kest.focusCard('${there}')`);
  const says = (card: string, text: string) =>
    app.until(`__kest.terminal('${card}')?.lines.join('').includes('${text}')`);
  await press('Control+Shift+PageUp');
  // The typing follows the shortcut at once. A wait in between would let the change finish first
  // and hide the case.
  await app.page.keyboard.type('echo aqui');
  await says(left, 'echo aqui');
  await press('Control+Shift+PageDown');
  await app.page.keyboard.type('echo ali');
  await says(there, 'echo ali');
  await press('Control+Shift+PageUp');
  await has(left);
  // "echo aqui" was typed but never entered, and it would stand in the way of what later tests
  // type into `left`.
  await press('Control+KeyU');
});

test('after a start the person goes on in every workspace where they were there', async () => {
  const other = await app.workspace('Depois');
  const open = (id: string) => app.run(`void __kest.open('${id}')`);
  await open(other);
  await app.until(`__kest.current().id === '${other}'`);
  const used = await app.terminal(other, 'Usado');
  await app.terminal(other, 'Outro');
  // The card used is the first of the two, so coming back to it can't be mistaken for going to the
  // newest.
  await app.run(`__kest.focusCard('${used}')`);
  await open(workspace);
  await has(left);
  await app.quit();
  await app.again();
  await has(left);
  await open(other);
  await has(used);
  await open(workspace);
  await has(left);
});

test('Alt and a digit leads to a group as the person left it, and into the card that they used last there', async () => {
  const far = await app.terminal(workspace, 'Longe', { x: 4000, y: 0, w: 400, h: 300 });
  await app.send(workspace, [
    { kind: 'groupNodes', nodes: [left, right], name: 'Casa' },
    { kind: 'groupNodes', nodes: [far], name: 'Fora' },
  ]);
  await app.run(`__kest.focusCard('${right}')`);
  // The numbers are how many cards are laid out to be read when the group is entered again. The
  // first round expects 0, its double click lays out `left` and `right`, the second round expects
  // those 2, and its double click puts them back.
  for (const read of [0, 2]) {
    await press('Alt+Digit2');
    await app.page.keyboard.type('x');
    await app.until(`__kest.terminal('${far}').lines.join('').trim().endsWith('x')`);
    // Takes the x away again, so that the second round can't pass on the x of the first.
    await press('Backspace');
    await press('Alt+Digit1');
    await has(right);
    expect(await app.run('__kest.standardIds()')).toHaveLength(read);
    await app.page.getByRole('button', { name: 'Casa' }).last().dblclick(); // laid out to be read, and back
    await app.run(`__kest.focusCard('${right}')`);
  }
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: [far] }]);
});

test('whoever closes terminals goes on in the next one each time, and Ctrl+Z brings them back', async () => {
  const far = await app.terminal(workspace, 'Longe', { x: 0, y: 2000, w: 400, h: 300 });
  // A terminal that has just shown something would make the window ask before closing, and the
  // keys below would go to that question.
  await app.until(`['${left}', '${right}'].every((id) => __kest.terminal(id).quiet > 3000)`);
  await press('Control+Shift+KeyW');
  await has(right);
  await press('Control+Shift+KeyW');
  await has(far);
  expect(await app.cards()).toHaveLength(1);
  // The undo runs backwards: `left` was closed before `right`, so `right` returns first. The
  // second Ctrl+Z is pressed while `right` has the keyboard, and a shell that got it would show
  // ^Z.
  await press('Control+KeyZ');
  await has(right);
  await press('Control+KeyZ');
  await has(left);
  expect(await app.run(`__kest.terminal('${right}').lines.join('')`)).not.toContain('^Z');
});

test('a new tab has the keyboard', async () => {
  await app.send(workspace, [{ kind: 'addToFolder', nodes: [left], target: right }]);
  // The ids are noted before the click, so the new card is found as the one that is not among
  // them.
  const before = (await app.run<{ nodes: { id: string }[] }>('__kest.view()')).nodes.map(({ id }) => id);
  await app.run('__kest.setCam({ x: 290, y: 320, zoom: 1 })'); // clear of the bars
  await app.page.locator('.ftab-new:visible').first().click();
  await app.page.getByRole('menuitem', { name: 'Shell na mesma pasta' }).click();
  await app.until(
    `__kest.cards().some(({ id }) => !${JSON.stringify(before)}.includes(id) && __kest.terminal(id)?.focused)`,
  );
});
