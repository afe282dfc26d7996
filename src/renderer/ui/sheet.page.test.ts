/*
 * Drives the modal sheets in a browser page with their stylesheets loaded, because focus, key
 * routing and measured button widths decide the results. A button that holds the focus before each
 * test stands for what the person was doing, and keys then go to whatever has the focus. Questions
 * return promises, so a test starts one, acts on the sheet and only then awaits the answer. Open
 * sheets live in a list inside the sheet module, which outlasts the page's elements and has to be
 * emptied between tests.
 */
import '../styles/tokens.css';
import '../styles/kit.css';
import '../styles/buttons.css';
import '../styles/sheets.css';
import { userEvent } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ownTime } from '../../../test/pages/own-time.ts';
import { setUiWindow } from '../base/native.ts';
import { h } from './element.ts';
import { textArea } from './forms.ts';
import { ICONS } from './icons.ts';
import { showMenu } from './menu.ts';
import { confirmedOpen } from './open-guard.ts';
import { ask, askText, confirm, currentSheet, Sheet } from './sheet.ts';

let opener: HTMLButtonElement;

beforeEach(() => {
  opener = document.body.appendChild(h('button', '', 'abrir'));
  opener.focus();
});

afterEach(() => {
  // Closing takes a sheet off the module's list, which ends the loop; clearing the body alone
  // would leave it current for the next test.
  while (currentSheet()) currentSheet()!.close();
  document.body.replaceChildren();
});

/**
 * A sheet moves the focus in its own animation frame. This callback is queued after that one, and
 * the timeout lets the whole frame finish before the test goes on.
 */
const frame = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
const named = (name: string) => document.querySelector<HTMLElement>(`.sheet [name=${name}]`)!;
const question = { title: 'Apagar o servidor “db-1”?', confirm: 'Apagar', danger: true };

/**
 * The focus starts on the confirm button, the last in the sheet: Shift+Tab goes back to Cancelar,
 * while Tab wraps round to the cross in the head.
 */
const answers: [how: string, keys: string, answer: boolean][] = [
  ['Enter on the focused answer', '{Enter}', true],
  ['Escape', '{Escape}', false],
  ['Enter on the other button', '{Shift>}{Tab}{/Shift}{Enter}', false],
  ['Enter on the cross, reached around the end', '{Tab}{Enter}', false],
];

for (const [how, keys, answer] of answers) {
  test(`a question is answered ${answer ? 'yes' : 'no'} by ${how}, and the focus goes back`, async () => {
    const given = confirm(question);
    await frame();
    expect(document.activeElement).toBe(named('confirm'));
    await userEvent.keyboard(keys);
    expect(await given).toBe(answer);
    expect(currentSheet()).toBeUndefined();
    expect(document.activeElement).toBe(opener);
  });
}

test('Escape closes a sheet that has not got the focus yet', async () => {
  const given = confirm(question);
  // No frame has passed, so the key goes to the opener outside the sheet and reaches it only
  // through the capturing listener on the window.
  opener.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
  expect(await given).toBe(false);
});

test('a new sheet answers the open question with no; a stacked one gives the lead back', async () => {
  const first = confirm(question);
  const sheet = new Sheet({ icon: ICONS.server, title: 'Servidor' }).open();
  expect(await first).toBe(false);
  const tested = document.createElement('button');
  sheet.body.append(tested);
  tested.focus();
  const above = new Sheet({ icon: ICONS.server, title: 'Senha', stacked: true }).open();
  // A disabled button cannot take the focus back, so the sheet's own element gets it when the
  // stacked one closes.
  tested.disabled = true; // while its work goes on
  await frame();
  await userEvent.keyboard('{Escape}');
  expect(above.isOpen).toBe(false);
  expect(currentSheet()).toBe(sheet);
  expect(document.activeElement).toBe(sheet.el);

  // A sheet that is not stacked closes all those of its window, the stacked one and the one
  // beneath it, so one element remains.
  new Sheet({ icon: ICONS.server, title: 'Senha', stacked: true }).open();
  const last = new Sheet({ icon: ICONS.server, title: 'Outro' }).open();
  expect([sheet.isOpen, currentSheet()]).toEqual([false, last]);
  expect(document.querySelectorAll('.sheet')).toHaveLength(1);
});

test('a sheet that opens by itself is answered by no key that goes on with the typing', async () => {
  const pass = ownTime();
  const submitted = vi.fn();
  const sheet = new Sheet({ icon: ICONS.server, title: 'Pedido', armMs: 300, onSubmit: submitted });
  const yes = sheet.footerRight.appendChild(h('button'));
  // Button and onSubmit share one mock, so a key that answered twice would count as 2.
  yes.onclick = submitted;
  sheet.open(yes);
  await frame();
  // 350 ms is more than the 300 of armMs, so only the first key after a rest can answer; the
  // letters use that chance up, and the Enter and Escape behind them are swallowed.
  const rest = () => pass(350);
  await userEvent.keyboard('{Enter} {Escape}');
  rest();
  await userEvent.keyboard('ls {Enter}{Escape}'); // somebody who writes on after a moment of thought
  expect([sheet.isOpen, submitted.mock.calls.length]).toEqual([true, 0]);
  rest();
  yes.focus();
  await userEvent.keyboard(' ');
  expect([sheet.isOpen, submitted.mock.calls.length]).toEqual([true, 1]);
  rest();
  await userEvent.keyboard('{Escape}');
  expect(sheet.isOpen).toBe(false);
});

test('who writes on after a wrong key deletes nothing, and Enter at once still does', async () => {
  const pass = ownTime();
  const late = confirm(question);
  await frame();
  pass(10);
  // The blank would press the focused delete button. It is swallowed because the question is a
  // dangerous one, and the letters after it make the Enter count as writing too.
  await userEvent.keyboard(' e continuo{Enter}');
  expect(currentSheet()).toBeDefined();
  pass(900);
  await userEvent.keyboard('{Enter}');
  // Nothing has been written since this second question opened, so its Enter needs no rest.
  const atOnce = confirm(question);
  await frame();
  await userEvent.keyboard('{Enter}');
  expect(await Promise.all([late, atOnce])).toEqual([true, true]);
});

test('a key that a busy window handles late does not count as pressed after a rest', async () => {
  const sheet = new Sheet({ icon: ICONS.server, title: 'Pedido', armMs: 300 }).open();
  // Both events are created together and carry nearly the same timeStamp, though they are
  // dispatched 350 ms apart. Measured by dispatch, the rest would pass the 300 of armMs and Escape
  // would close the sheet.
  const [letter, escape] = ['s', 'Escape'].map(
    (key) => new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
  ) as [KeyboardEvent, KeyboardEvent];
  document.activeElement!.dispatchEvent(letter);
  await new Promise((done) => setTimeout(done, 350));
  document.activeElement!.dispatchEvent(escape);
  expect(sheet.isOpen).toBe(true);
});

test('a question in another window leaves the sheet of this one open', async () => {
  const sheet = new Sheet({ icon: ICONS.server, title: 'Servidor' }).open();
  const other = document.body.appendChild(document.createElement('iframe'));
  setUiWindow(other.contentWindow!);
  const given = confirm(question);
  // A sheet reads its window once, when constructed, so resetting here leaves the question in the
  // iframe.
  setUiWindow();
  expect(sheet.isOpen).toBe(true);
  currentSheet()!.close();
  expect([await given, currentSheet()]).toEqual([false, sheet]);
  sheet.close();
  other.remove();
});

test('an open menu has the keys, a text area keeps Enter, and a press beside the sheet goes nowhere', async () => {
  const submitted = vi.fn();
  const pressed = vi.fn();
  // The backdrop stops pointerdown from bubbling, so this handler on the body must stay silent.
  document.body.onpointerdown = pressed;
  const sheet = new Sheet({ icon: ICONS.server, title: 'Nota', onSubmit: submitted });
  const area = textArea();
  sheet.body.append(area);
  sheet.open();
  await frame();
  await userEvent.keyboard('a{Enter}b');
  expect(area.value).toBe('a\nb');
  expect(submitted).not.toHaveBeenCalled();

  showMenu([{ label: 'Loja', run() {} }], { at: { x: 0, y: 0 } });
  await userEvent.keyboard('{Escape}');
  expect(sheet.isOpen).toBe(true);
  await userEvent.click(sheet.backdrop, { position: { x: 2, y: 2 } });
  expect(sheet.isOpen).toBe(true);
  expect(pressed).not.toHaveBeenCalled();
  document.body.onpointerdown = null;
});

test('a text is asked for with the old one selected, and comes back trimmed', async () => {
  const name = askText({ title: 'Renomear', value: 'Login' });
  await frame();
  // The old text is selected, so typing replaces it; otherwise “Login” would be part of the
  // answer.
  await userEvent.keyboard('  Testes {Enter}');
  expect(await name).toBe('Testes');
  const cancelled = askText({ title: 'Renomear', value: 'Login' });
  named('cancel').click();
  expect(await cancelled).toBeUndefined();
});

/**
 * The width needed is three buttons, two gaps of 8 and 36 more: 352 fits in 440, 502 widens the
 * sheet, and 652 exceeds the limit of 620, so the buttons are stacked at the old width.
 */
const rows: [width: number, footer: string, sheet: string][] = [
  [100, 'sheet-foot', '440px'],
  [150, 'sheet-foot', '502px'],
  [200, 'sheet-foot stacked', '440px'],
];

for (const [width, footer, sheetWidth] of rows) {
  test(`three buttons of ${width} px make room for themselves`, async () => {
    // The style must be there before ask(), which measures the buttons as soon as the sheet opens.
    const style = document.head.appendChild(h('style', '', `.kest-button { width: ${width}px; padding: 0 }`));
    const buttons = ['Salvar', 'Descartar'].map((label) => ({ label, kind: 'secondary' as const }));
    const given = ask({ icon: ICONS.warning, title: 'Sair?', message: '', name: 'sair', buttons, cancel: 'Cancelar' });
    const sheet = currentSheet()!;
    const right = (el: Element) => el.getBoundingClientRect().right;
    // Negative when the rightmost button edge lies inside the sheet; −18 means 18 px to spare.
    const beside = Math.max(...[...sheet.footer.querySelectorAll('button')].map(right)) - right(sheet.el);
    style.remove();
    expect([sheet.footer.className, sheet.el.style.width]).toEqual([footer, sheetWidth]);
    expect(beside).toBeLessThanOrEqual(-18);
    // A row shows the buttons reversed, with the first choice at the right; a stack keeps the
    // given order. The answer is the index in `buttons` either way, so Descartar gives 1.
    expect(sheet.footer.textContent).toBe(
      footer.includes('stacked') ? 'SalvarDescartarCancelar' : 'CancelarDescartarSalvar',
    );
    [...sheet.footer.querySelectorAll('button')].find((el) => el.textContent === 'Descartar')!.click();
    expect(await given).toBe(1);
  });
}

test('a program opens only after the person has agreed', async () => {
  // In a replacement string `$&` stands for the matched text, so this name shows whether the path
  // enters the message literally.
  const open = vi.fn(
    async (agreed: boolean) => agreed || { confirm: 'program' as const, path: 'C:\\bin\\rodar$&.exe' },
  );
  const refused = confirmedOpen(open);
  await vi.waitFor(() => expect(currentSheet()?.body.textContent).toContain('“rodar$&.exe” é um programa'));
  currentSheet()!.close();
  expect(await refused).toBe(false);
  // The only call is the one without consent: refusing must not lead to a second with true.
  expect(open.mock.calls).toEqual([[false]]);

  const agreed = confirmedOpen(open);
  await vi.waitFor(() => expect(currentSheet()).toBeDefined());
  named('confirm').click();
  expect(await agreed).toBe(true);
});
