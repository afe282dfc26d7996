/*
 * Tables of cases for the two pure decisions behind Ctrl+Z: who owns it, judged from facts about
 * the focused element, and whether a key means undo or redo. No page is needed, since the facts
 * are plain objects.
 */
import { expect, test } from 'vitest';
import { undoKey, undoOwner, type UndoFacts, type UndoOwner } from './undo-owner.ts';

/**
 * Each row is spread over these facts and names only what differs from them.
 */
const canvas: UndoFacts = { tag: 'DIV', readOnly: false, contentEditable: false, inEditor: false, inTerminal: false };
const terminal: Partial<UndoFacts> = { tag: 'TEXTAREA', inTerminal: true };

/**
 * The rows also fix the order of the questions: a key already taken beats the tab, and the tab
 * beats a terminal being text.
 */
const owners: [where: string, facts: Partial<UndoFacts>, owner: UndoOwner][] = [
  ['the canvas', {}, 'canvas'],
  ['a terminal', terminal, 'content'],
  ['a terminal that was only taken by its tab', { ...terminal, keyboardByTab: true }, 'canvas'],
  ['a field of the sidebar', { tag: 'INPUT', inputType: 'text', outsideCanvas: true }, 'content'],
  ['a field that cannot be written in', { tag: 'INPUT', readOnly: true }, 'canvas'],
  ['a checkbox', { tag: 'INPUT', inputType: 'checkbox' }, 'canvas'],
  ['a button of the sidebar', { tag: 'BUTTON', outsideCanvas: true }, 'none'],
  ['a page in a card', { tag: 'IFRAME' }, 'content'],
  ['the canvas under a sheet', { modalOpen: true }, 'none'],
  ['a key that something else took', { defaultPrevented: true, keyboardByTab: true }, 'none'],
];

test.each(owners)('Ctrl+Z with the keyboard in %s', (_where, facts, owner) => {
  expect(undoOwner({ ...canvas, ...facts })).toBe(owner);
});

/**
 * False is undo, true is redo, and undefined leaves the key alone.
 */
const keys: [code: string, held: string, redo: boolean | undefined][] = [
  ['KeyZ', 'ctrl', false],
  ['KeyZ', 'ctrl shift', true],
  ['KeyY', 'ctrl', true],
  ['KeyY', 'ctrl shift', undefined],
  ['KeyZ', 'ctrl alt', undefined],
  ['KeyZ', '', undefined],
];

test.each(keys)('%s with “%s” held: redo is %s', (code, held, redo) => {
  const [ctrlKey, shiftKey, altKey] = ['ctrl', 'shift', 'alt'].map((name) => held.includes(name)) as [
    boolean,
    boolean,
    boolean,
  ];
  expect(undoKey({ code, ctrlKey, shiftKey, altKey, metaKey: false })).toBe(redo);
});
