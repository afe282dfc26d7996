/*
 * Plays short key sequences into `Keymap` and checks what the last key leads to. `key` turns a
 * compact text into the event fields that `match` reads, and the table of cases pairs such texts
 * with an expected action, or with a word for a key that gave none. The loop below makes one test
 * of each row, with a clock of its own, so that time limits are checked without waiting. The tests
 * after it cover what the table does not: Windows, state handed from one keymap to another, and
 * the chords of a whiteboard.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { Keymap, whiteboardKey, type KeyInput } from './keymap.ts';

const MODIFIERS = { Ctrl: 'ctrlKey', Shift: 'shiftKey', Alt: 'altKey', Meta: 'metaKey' } as const;

/** "Ctrl+Shift+KeyT"; a leading "-" releases the key, a trailing "*" is a repeat of a held one. */
function key(text: string): KeyInput {
  // "Ctrl+Tab*" leaves `Ctrl` and `Tab`: the last part is the code, those before it are modifiers.
  // The two marks are read again from the whole text below.
  const parts = text.replace(/^-|\*$/g, '').split('+');
  const input = { ctrlKey: false, shiftKey: false, altKey: false, metaKey: false };
  for (const name of parts.slice(0, -1)) input[MODIFIERS[name as keyof typeof MODIFIERS]] = true;
  return {
    ...input,
    type: text.startsWith('-') ? 'keyup' : 'keydown',
    code: parts.at(-1)!,
    repeat: text.endsWith('*'),
  };
}

/**
 * Press and release come at the same moment. The Ctrl flag stays false here, which does no harm,
 * because the keymap knows the Ctrl keys by their code.
 */
const tapCtrl = ['ControlLeft', '-ControlLeft'];
const LEADER = 'Ctrl+Shift+Space';
/**
 * No action, and the page still gets the key.
 */
const passes = 'passes';
/**
 * No action either, but the key is kept from the page.
 */
const swallowed = 'swallowed';

// Numbers in the list of keys are pauses in ms. The outcome is that of the last key.
const cases: [what: string, keys: (string | number)[], outcome: object | string, tabs?: boolean][] = [
  ['a chord of the table', ['Ctrl+Shift+KeyT'], { kind: 'newTerminal' }],
  ['a chord outside the table', ['Ctrl+Shift+KeyZ'], passes],
  ['Ctrl and Tab walk forwards', ['Ctrl+Tab'], { kind: 'adjacentNode', step: 1 }],
  ['Ctrl, Shift and Tab walk backwards', ['Ctrl+Shift+Tab'], { kind: 'adjacentNode', step: -1 }],
  ['a held chord closes one card', ['Ctrl+Shift+KeyW', 'Ctrl+Shift+KeyW*'], swallowed],
  ['a held chord goes on from card to card', ['Ctrl+Tab', 'Ctrl+Tab*'], { kind: 'adjacentNode', step: 1 }],
  ['Ctrl and a digit', ['Ctrl+Digit4'], { kind: 'focusTerminal', index: 4 }],
  ['the number pad is no digit row', ['Ctrl+Numpad4'], passes],
  ['Ctrl+V pastes by itself', ['Ctrl+KeyV'], passes],
  ['Ctrl and Alt together type a character', ['Ctrl+Alt+Digit2'], passes],
  ['Shift+Insert', ['Shift+Insert'], { kind: 'paste' }],
  ['Ctrl+Insert', ['Ctrl+Insert'], { kind: 'copy', insert: true }],
  ['Alt and a digit', ['Alt+Digit3'], { kind: 'goToGroup', index: 3 }],
  ['Alt, Shift and a digit', ['Alt+Shift+Digit3'], passes],
  ['F11', ['F11'], { kind: 'fullscreen' }],
  ['Shift+F11', ['Shift+F11'], passes],

  ['the leader tells that it is armed', [LEADER], { kind: 'leader', armed: true }],
  ['the leader and a key of its table', [LEADER, 'KeyT'], { kind: 'organize' }],
  ['the leader after its time', [LEADER, 1600, 'KeyT'], passes],
  ['the leader is spent by one key', [LEADER, 'KeyT', '-KeyT', 'KeyT'], passes],
  ['the leader loses an unknown key', [LEADER, 'KeyQ'], { kind: 'leader', armed: false }],
  ['the leader and a digit', [LEADER, 'Digit2'], { kind: 'workspace', index: 2 }],
  ['a held leader chord stays armed', [LEADER, 400, `${LEADER}*`, `${LEADER}*`, 'KeyD'], { kind: 'newNote' }],
  ['Shift may still be down after the leader', [LEADER, '-Space', 'Shift+KeyD'], { kind: 'newNote' }],
  ['a held key after the leader types nothing', [LEADER, 'KeyT', 'KeyT*'], swallowed],

  ['arrows go on after the leader', [LEADER, 'ArrowLeft', 'ArrowUp'], { kind: 'goToCard', direction: 'up' }],
  ['a held arrow keeps walking', [LEADER, 'ArrowLeft', 'ArrowLeft*'], { kind: 'goToCard', direction: 'left' }],
  ['a cable is walked along', [LEADER, 'ArrowLeft', 'Comma'], { kind: 'walkConnection', step: -1 }],
  ['Escape ends the walk', [LEADER, 'ArrowLeft', 'Escape'], swallowed],
  ['after the walk an arrow is an arrow', [LEADER, 'ArrowLeft', 'Escape', 'ArrowLeft'], passes],
  ['a letter ends the walk and is typed', [LEADER, 'ArrowLeft', 'KeyA'], passes],
  ['tabs take the first arrow', [LEADER, 'ArrowLeft'], { kind: 'goToCard', direction: 'left' }, true],
  ['tabs have no walk', [LEADER, 'ArrowLeft', '-ArrowLeft', 'ArrowLeft'], passes, true],

  ['two taps of Ctrl arm the digits', [...tapCtrl, 300, ...tapCtrl, 'Digit3'], { kind: 'workspace', index: 3 }],
  ['slow taps arm nothing', [...tapCtrl, 450, ...tapCtrl, 'Digit3'], passes],
  ['the armed digits run out', [...tapCtrl, 300, ...tapCtrl, 1600, 'Digit3'], passes],
  ['Ctrl+C is no tap', ['ControlLeft', 'Ctrl+KeyC', '-ControlLeft', 100, ...tapCtrl, 'Digit3'], passes],
  ['another modifier spoils the tap', ['ControlLeft', 'Ctrl+ShiftLeft', '-ControlLeft', ...tapCtrl, 'Digit3'], passes],
];

for (const [what, keys, outcome, tabs = false] of cases) {
  test(what, () => {
    // A fresh keymap for each case, since an armed leader, a walk or a spent key would otherwise
    // reach into the next one.
    const keymap = new Keymap('linux');
    keymap.tabs = tabs;
    // Any start but 0 would do: the keymap reads a last tap at 0 as no tap at all.
    let now = 1_000_000;
    let result: object | string = '';
    for (const step of keys) {
      // Only pauses move the clock; keys take no time. So 300 falls inside the 400 ms of a double
      // tap and 450 outside, and 1600 outlasts the 1500 ms of the leader.
      if (typeof step === 'number') now += step;
      else {
        const { action, consume } = keymap.match(key(step), now);
        // Each key overwrites the result of the one before, so earlier keys only set the state up.
        result = action ?? (consume ? swallowed : passes);
      }
    }
    assert.deepEqual(result, outcome);
  });
}

test('Ctrl+V is an action on Windows, where the page cannot paste by itself', () => {
  // No time is passed, as this chord does not depend on the clock. The whole match is compared,
  // `consume` included.
  assert.deepEqual(new Keymap('win32').match(key('Ctrl+KeyV')), { action: { kind: 'paste' }, consume: true });
});

test('another frame goes on where the first one was', () => {
  const [first, second] = [new Keymap('linux'), new Keymap('linux')];
  // Armed at 1000, the leader holds until 2500, so the key at 1500 still finds it.
  first.match(key(LEADER), 1000);
  // This carries over the leader, the digits, the walk and the tabs mode. A half-done tap of Ctrl
  // and the spent key stay with the first keymap.
  second.state = first.state;
  assert.deepEqual(second.match(key('KeyD'), 1500).action, { kind: 'newNote' });
});

test('a whiteboard keeps its own chords', () => {
  assert.equal(whiteboardKey(key('Ctrl+Shift+KeyZ')), true);
  assert.equal(whiteboardKey(key('Ctrl+Shift+KeyT')), false);
  // Alt rules the chord out even for a key in the whiteboard's set.
  assert.equal(whiteboardKey(key('Ctrl+Shift+Alt+KeyZ')), false);
});
