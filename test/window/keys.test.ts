/*
 * Presses the window's shortcuts and checks after each sequence that an expression in the page
 * becomes true. The helpers build those expressions as strings, and three tables pair them with
 * keys: single sequences, runs of several steps, and keys whose feature may be absent. All tests
 * share one window with three terminals. What is put back before each test is the workspace, the
 * camera, the selection and the focus, but not groups, sidebar, font size or added cards. The
 * order of the rows therefore matters, and a row that changes one of these needs another that
 * takes it back.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { Intent } from '../../src/shared/intents.ts';
import { WholeApp } from './whole-app.ts';

// Every shortcut, pressed in the real window.
//
//   A  B     A is chosen and the keyboard is on the canvas before each
//   C

let app: WholeApp;

beforeAll(async () => {
  app = await WholeApp.start();
  const id = await app.firstWorkspace('Loja');
  await app.workspace('Infra');
  // The text '/usr' is what the row for selecting all of a terminal's text looks for later. Cards
  // are 400 wide, the width that the runs about layout compare with.
  const shell = (title: string, x: number, y: number): Intent => ({
    kind: 'createTerminal',
    title,
    target: { kind: 'local' },
    directory: '/usr',
    frame: { x, y, w: 400, h: 300 },
  });
  await app.send(id, [shell('A', 0, 0), shell('B', 420, 0), shell('C', 0, 320)]);
  // `every` is true for an empty list, so the count has to be checked along with it.
  await app.until(
    `__kest.cards().length === 3 && __kest.cards().every(({ id }) => __kest.terminal(id).state === 'live')`,
  );
});
afterAll(() => app?.stop());

/** What a key can change: the cards, the view, the bars, what is open and what has the keyboard. */
const seen = () =>
  app.run<string>(`JSON.stringify([
    __kest.view(), __kest.current(), __kest.cameraGoal(), __kest.lifted(), __kest.sidebarHidden(), __kest.board(),
    document.querySelectorAll('.sheet, .kest-menu, .panel:not([hidden])').length, document.activeElement.id,
  ])`);

// Opening the first workspace comes before everything else, since card A is looked up and selected
// in it. The focus comes last, so that none of the steps before it can leave the keyboard
// elsewhere.
beforeEach(async () => {
  await app.run('__kest.open(__kest.workspaces()[0].id)');
  if (
    await app.run(
      `document.querySelector('.sheet, .attn-panel, .palette:not([hidden]), #leader-hint:not([hidden])') !== null`,
    )
  )
    await app.page.keyboard.press('Escape');
  // The zoom of 0.8 is the start for the rows about the camera: nearer gives 0.9, farther 0.7, and
  // the rows that expect 1 can't pass without a change.
  await app.run(`__kest.putBack(); __kest.setCam({ x: 300, y: 120, zoom: 0.8 })`);
  await app.run(`__kest.select(['${(await app.card('A')).id}'])`);
  await app.page.locator('#viewport').focus();
});

/**
 * Splits at spaces, so the space key itself has to be written as Space. The keys follow each other
 * without waiting for what they cause, which some runs rely on.
 */
async function press(keys: string): Promise<void> {
  for (const key of keys.split(' ')) await app.page.keyboard.press(key);
}

const LEADER = 'Control+Shift+Space';
/**
 * `join` puts commas between the titles, so 'B' holds only when B alone is selected.
 */
const chosen = (titles: string) =>
  `__kest.cards().filter((card) => card.selected).map((card) => card.title).join() === '${titles}'`;
/**
 * Compares where the camera is going, not where it is, so a movement under way doesn't matter. The
 * tolerance is for rounding: in floating point 0.8 - 0.1 gives 0.7000000000000001.
 */
const zoom = (value: number) => `Math.abs(__kest.cameraGoal().zoom - ${value}) < 1e-9`;
const keyboard = (title: string) =>
  `__kest.cards().some((card) => card.title === '${title}' && __kest.terminal(card.id).focused)`;
const groups = (number: number) => `Object.keys(__kest.view().groups).length === ${number}`;
/**
 * Takes a place in the list of workspaces: 0 is the one opened before each test, 1 the next.
 */
const shown = (workspace: number) => `__kest.switching().current === __kest.workspaces()[${workspace}].id`;
/**
 * Completes a path on the first card's terminal, which is the one that Control+1 leads to in the
 * rows using it.
 */
const terminal = (holds: string) => `__kest.terminal(__kest.cards()[0].id).${holds}`;
/**
 * Gives the element or null, so it can stand as a condition by itself or be negated with a `!` in
 * front.
 */
const element = (selector: string) => `document.querySelector('${selector}')`;

/** Closing a terminal that has just shown something asks first. */
const resting = '__kest.cards().every(({ id }) => __kest.terminal(id).quiet > 3000)';

/**
 * Some rows lean on the one before: 'no group' removes what 'a group' made, with Alt+1 in between
 * needing it, and the sidebar and the font size go one way and then back. For the bare arrows, the
 * walk from A goes right to B, left to A and down to C. The card before A is C, because the order
 * runs round at its ends.
 */
const keys: [what: string, keys: string, then: string][] = [
  ['the next card, with the keyboard', 'Control+Tab', `${chosen('B')} && ${keyboard('B')}`],
  ['the chosen card gets the keyboard', 'Enter', keyboard('A')],
  ['the card before', 'Control+Shift+Tab', chosen('C')],
  ['the card on the right, with the keyboard', `${LEADER} ArrowRight`, `${chosen('B')} && ${keyboard('B')}`],
  ['then bare arrows walk on', `${LEADER} ArrowRight ArrowLeft ArrowDown`, chosen('C')],
  ['the chosen card, with the keyboard', `${LEADER} e`, `${zoom(1)} && ${keyboard('A')}`],
  ['the second terminal', 'Control+2', keyboard('B')],
  ['nearer', 'Control+Equal', zoom(0.9)],
  ['farther', 'Control+Minus', zoom(0.7)],
  ['everything in view', 'Control+0', zoom(1)],
  ['the selection in view', `${LEADER} z`, zoom(1)],
  ['actual size', `${LEADER} 0`, zoom(1)],
  ['focus mode', 'Control+Shift+Enter', '__kest.lifted()'],
  ['a cable begins, and Escape drops it', 'Control+Shift+l Escape', '!__kest.board().linking'],
  ['a group', 'Control+Shift+g', groups(1)],
  ['the first group of the bar', 'Alt+1', `__kest.groupBar().lastClick`],
  ['no group', `${LEADER} g`, groups(0)],
  ['who waits and who works', 'Control+Shift+o', element('.attn-panel')],
  ['the sheet for a new terminal', 'Control+Shift+t', element('.sheet')],
  ['the sheet for a new workspace', 'Control+Shift+n', element('.sheet')],
  ['what the leader leads to', LEADER, element('#leader-hint:not([hidden])')],
  ['all sessions', 'Control+Shift+h', element('[data-sheet=sessions]')],
  ['the history, and away again', 'Control+Shift+y Control+Shift+y', `!${element('[data-panel=history]')}`],
  ['the palette', 'Control+Shift+p', element('.palette:not([hidden])')],
  ['the palette goes', 'Control+Shift+p Control+Shift+p', `!${element('.palette:not([hidden])')}`],
  ['the palette of the servers', 'Control+Shift+k', element('.server-palette:not([hidden])')],
  ['no sidebar', 'Control+Shift+s', '__kest.sidebarHidden()'],
  ['the sidebar', 'Control+Shift+s', '!__kest.sidebarHidden()'],
  ['the next workspace', 'Control+Shift+PageDown', shown(1)],
  ['the one before', 'Control+Shift+PageDown Control+Shift+BracketLeft', shown(0)],
  ['the second workspace', `${LEADER} 2`, shown(1)],
  ['the second workspace, by two taps of Ctrl', 'Control Control 2', shown(1)],
  ['find in a terminal', 'Control+1 Control+Shift+f', terminal('find?.focused')],
  ['all of its text', 'Control+1 Control+Shift+a', terminal(`selection.includes('/usr')`)],
  ['a larger font', `${LEADER} =`, '__kest.settings().general.fontSize === 14'],
  ['a smaller font', `${LEADER} -`, '__kest.settings().general.fontSize === 13'],
];

// The two places in the title take the description and the keys, so a failure names the shortcut.
test.each(keys)('%s: %s', async (_what, sequence, then) => {
  await press(sequence);
  await app.until(then);
});

/** Keys one after the other, each from where the one before led. */
const runs: [what: string, steps: [keys: string, then: string][]][] = [
  [
    'standard mode and back',
    [
      [`${LEADER} Enter`, `__kest.standardIds().length === 1 && __kest.cards()[0].frame.w > 400`],
      [`${LEADER} Enter`, `__kest.standardIds().length === 0 && __kest.cards()[0].frame.w === 400 && ${zoom(0.8)}`],
    ],
  ],
  [
    'to a group that the terminal in use is not in, and the keyboard goes along',
    [
      ['Control+Shift+g', groups(1)],
      [`${LEADER} ArrowRight`, keyboard('B')],
      ['Alt+1', keyboard('A')],
      [`Control+1 ${LEADER} g`, groups(0)],
    ],
  ],
  [
    'a copy and a shell beside it, and both are deleted',
    [
      ['Control+Shift+d', `__kest.cards().length === 4 && ${keyboard('A')}`],
      [`${LEADER} s`, `__kest.view().connections.length === 1 && ${keyboard('Shell')} && ${resting}`],
      ['Control+Shift+w', `__kest.cards().length === 4 && ${resting}`],
      ['Control+Shift+Tab Control+Shift+w', '__kest.cards().length === 3'],
    ],
  ],
  [
    'to another workspace and back into the same card',
    [
      ['Control+1', keyboard('A')],
      ['Control+Shift+PageDown', '__kest.cards().length === 0'],
      ['Control+Shift+PageUp', `__kest.cards().length === 3 && ${keyboard('A')}`],
    ],
  ],
  [
    'on the way to another workspace, and the new note is there, with what was typed for it',
    [
      [
        `Control+Shift+PageDown ${LEADER} d o i`,
        `${shown(1)} && __kest.view().nodes.map(({ note }) => note.text).join() === 'oi'`,
      ],
      ['Control+Shift+PageUp', '__kest.cards().length === 3'],
    ],
  ],
  [
    'a panel on the way to another workspace, which has the keyboard there',
    [
      ['Control+1', keyboard('A')],
      ['Control+Shift+PageDown', shown(1)],
      ['Control+Shift+PageUp Control+Shift+y', `__kest.cards().length === 3 && ${element('[data-panel=history]')}`],
      ['Shift', `document.activeElement.closest('[data-panel=history]')`],
      ['Escape', `!${element('[data-panel=history]')}`],
    ],
  ],
  [
    'a new note, ready to be written in, and it is deleted',
    [
      [`${LEADER} d`, `${element('.note-area')}?.contains(document.activeElement)`],
      ['Control+Shift+w', element('[data-sheet=delete-cards] :focus')],
      ['Enter', '__kest.cards().length === 3'],
    ],
  ],
  [
    'the panels beside the canvas: each takes the place of the one before',
    [
      [`${LEADER} u`, element('[data-panel=cloud]')],
      [`${LEADER} y`, `${element('[data-panel=saved]')} && !${element('[data-panel=cloud]')}`],
      [`${LEADER} y`, `!${element('[data-panel=saved]')}`],
    ],
  ],
  [
    'organized to be read, and taken back',
    [
      [`${LEADER} t ${LEADER} t`, '__kest.cards()[0].frame.w > 400'],
      ['Control+z', '__kest.cards()[0].frame.w === 400'],
      [`${LEADER} r`, '__kest.cards()[0].frame.w > 400'],
      ['Control+z', '__kest.cards()[0].frame.w === 400'],
    ],
  ],
];

// A step's result is awaited before the next step, while keys within a step follow at once; that
// is how typing on the way to another workspace is tested. The runs need three cards of width 400
// and no group at their start. In the run with the copy the cards go from 3 to 4 and 5, then back
// to 4 and 3. The run that expects the second workspace to be empty must stay before the one that
// writes a note there, since that note is not deleted.
test.each(runs)('%s', async (_what, steps) => {
  for (const [sequence, then] of steps) {
    await press(sequence);
    await app.until(then);
  }
});

/** Shortcuts of what the engine may lack. */
const ofFeatures: [keys: string, feature: string][] = [
  ['Control+Shift+j', 'chat'],
  ['Control+Shift+h', 'history'],
  ['Control+Shift+y', 'history'],
  ['Control+Shift+o', 'attention'],
  ['Control+Shift+e', 'files'],
  [`${LEADER} j`, 'attention'],
  [`${LEADER} y`, 'savedGroups'],
  [`${LEADER} u`, 'cloud'],
  [`${LEADER} q`, 'no such key'],
];

test.each(ofFeatures)('%s does nothing without %s', async (sequence, feature) => {
  // With the feature present the key has its own effect, which the tables above cover where they
  // list it, so nothing is pressed here.
  if ((await app.run<string[]>('__kest.features()')).includes(feature)) return;
  // The state is taken as one JSON text, so `toBe` compares its content. Two objects fetched from
  // the page would never be identical, even with the same values.
  const before = await seen();
  await press(sequence);
  expect(await seen()).toBe(before);
});
