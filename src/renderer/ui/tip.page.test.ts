/*
 * Hovers, clicks and waits in a real page to check when a tooltip shows, when it stays silent and
 * where it stands. Every test starts with three buttons and a pointer parked in the page's corner.
 * The waits are real time and lean on the delays in `tip.ts`: 400 ms of rest, and 500 ms in which
 * the next bubble needs none.
 */
import { userEvent } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import '../styles/kit.css';
import '../styles/menus.css';
import '../styles/tips.css';
import { h } from './element.ts';
import { closeMenu, showMenu } from './menu.ts';
import { installTips, tip } from './tip.ts';

const buttons: HTMLElement[] = [];

beforeEach(async () => {
  // Only the first call installs anything, so one `Tooltips` object and its state live on through
  // all the tests. That is why the click below has to reset it.
  installTips();
  for (const title of ['Mão', 'Nota', 'Seta']) {
    const el = document.body.appendChild(h('button', '', title));
    el.style.cssText = 'display: block; margin: 40px; padding: 10px';
    tip(el, { title, key: title[0] });
    buttons.push(el);
  }
  // The press runs `dismiss`, which sets `warmUntil` to 0. Without it a bubble from the test
  // before could make the first one here show at once.
  await userEvent.click(document.body, { position: { x: 1, y: 1 } }); // the window has the focus, and nothing is warm
});

afterEach(() => {
  for (const el of buttons.splice(0)) el.remove();
});

const shown = () => {
  const bubble = document.querySelector<HTMLElement>('.kest-tip:not([hidden])');
  return bubble?.querySelector('.kest-tip-name')?.textContent;
};
const wait = (ms: number) => new Promise((done) => setTimeout(done, ms));

/** Moves the mouse onto a control. Answers how long it rests there until this bubble shows: 0 when that is at once. */
async function restOn(control: HTMLElement, title: string): Promise<number> {
  const rested = new Promise<number>((done) => {
    const came = ({ timeStamp }: Event) => {
      // Polls with timers until the bubble has the wanted title, then measures from the event's
      // own time stamp, which shares its clock with `performance.now()`.
      const look = () => (shown() === title ? done(performance.now() - timeStamp) : setTimeout(look));
      if (shown() === title) done(0);
      else look();
    };
    // The tooltips listen on the document in the capture phase, so they have handled this event
    // before the control hears it. A warm bubble is therefore already there, and the answer is
    // exactly 0.
    control.addEventListener('pointerover', came, { once: true });
  });
  await userEvent.hover(control);
  return rested;
}

test('a bubble shows after a rest, the next one at once, and after a pause it takes a rest again', async () => {
  const [hand, note, arrow] = buttons as [HTMLElement, HTMLElement, HTMLElement];
  // Ten milliseconds below the delay of 400, as slack for the clocks.
  expect(await restOn(hand, 'Mão')).toBeGreaterThan(390);
  expect(await restOn(note, 'Nota')).toBe(0);
  // `tip` on the control whose bubble is showing draws that bubble again, with no new rest.
  tip(note, { title: 'Nova nota' });
  expect(shown()).toBe('Nova nota');
  await userEvent.hover(document.body, { position: { x: 1, y: 1 } });
  expect(shown()).toBeUndefined();
  // Longer than the 500 ms for which leaving a bubble keeps the next one quick.
  await wait(550);
  expect(await restOn(arrow, 'Seta')).toBeGreaterThan(390);
});

const anew: [what: string, goes: (control: HTMLElement) => void][] = [
  ['draws itself anew', (control) => control.remove()],
  ['gives its place to another like it', (control) => (control.style.display = 'none')],
];

test.each(anew)('a press silences a control until the pointer has left it, also when it %s', async (_what, goes) => {
  const [hand, note] = buttons as [HTMLElement, HTMLElement];
  hand.onclick = () => {
    // The clone copies the `data-tip` attributes but not the `onclick` property, so it has the
    // same tooltip text and a click on it makes no further copy.
    const again = hand.cloneNode(true) as HTMLElement;
    hand.before(again);
    goes(hand);
    buttons.push(again);
  };
  await userEvent.hover(hand);
  await vi.waitFor(() => expect(shown()).toBe('Mão'));
  await userEvent.click(hand);
  // Another position, so that the mouse has really moved. Otherwise the clone would be silent for
  // lack of movement, and the comparison of texts would go untested.
  await userEvent.hover(buttons.at(-1)!, { position: { x: 4, y: 4 } });
  await wait(500);
  expect(shown()).toBeUndefined();
  // The press also ended the warm time, so the neighbour takes its full rest.
  expect(await restOn(note, 'Nota')).toBeGreaterThan(390);
  await userEvent.hover(buttons.at(-1)!);
  await vi.waitFor(() => expect(shown()).toBe('Mão'));
});

test('a pressed control stays silent while something covers it and goes again under a mouse at rest', async () => {
  const [hand, note] = buttons as [HTMLElement, HTMLElement];
  const veil = h('div');
  veil.style.cssText = 'position: fixed; inset: 0';
  // The veil takes the pointer off the button without any movement, and `unsilence` only lifts the
  // silence when the screen position has changed.
  hand.onclick = () => document.body.append(veil);
  await userEvent.click(hand);
  await wait(100);
  veil.remove();
  await wait(600);
  expect(shown()).toBeUndefined();
  await userEvent.hover(note);
  await userEvent.hover(hand);
  await vi.waitFor(() => expect(shown()).toBe('Mão'));
});

test('a control that comes under a mouse at rest shows nothing', async () => {
  const [hand, note] = buttons as [HTMLElement, HTMLElement];
  await userEvent.click(hand);
  hand.remove(); // the others move up
  // Waits until the browser has noticed what now lies under the unmoved mouse. Only then does the
  // 500 ms wait prove anything.
  await vi.waitFor(() => expect(note.matches(':hover')).toBe(true));
  await wait(500);
  expect(shown()).toBeUndefined();
});

test('touch, a held button and disabled controls show nothing', async () => {
  const [hand, note, arrow] = buttons as [HTMLElement, HTMLElement, HTMLElement];
  // `tip` has removed the `title` attribute, so the exception for titles that explain a disabled
  // control does not apply.
  arrow.ariaDisabled = 'true';
  hand.dispatchEvent(new PointerEvent('pointerover', { pointerType: 'touch', bubbles: true }));
  await wait(450);
  expect(shown()).toBeUndefined();
  note.dispatchEvent(new PointerEvent('pointerover', { pointerType: 'mouse', buttons: 1, bubbles: true }));
  await wait(450);
  expect(shown()).toBeUndefined();
  await userEvent.hover(arrow);
  await wait(450);
  expect(shown()).toBeUndefined();
});

test('the bubble of a row whose submenu is open leaves that one free', async () => {
  const submenu = () => [{ label: 'Principal', run: () => {} }];
  showMenu([{ label: 'Conta', submenu }], { at: new DOMRect(20, 20, 0, 0) });
  const row = document.querySelector<HTMLElement>('.kest-menu-item')!;
  tip(row, { title: 'Login' });
  // Marks the entry as a row, which is what makes `render` look for its submenu and place the
  // bubble by that.
  row.dataset.tipBeside = '';
  await restOn(row, 'Login');
  const bubble = document.querySelector('.kest-tip')!.getBoundingClientRect();
  // The first menu holds the row, the second is its submenu. Near the top of the window the bubble
  // goes below it.
  const opened = document.querySelectorAll('.kest-menu')[1]!.getBoundingClientRect();
  expect(bubble.top).toBeGreaterThan(opened.bottom);
  // The menu is not among `buttons`, so `afterEach` would leave it open.
  closeMenu();
});
