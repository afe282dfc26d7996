/*
 * Runs the cards against real workspaces in a database in memory, through archiving, a change
 * while archived, and restoring.
 */
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { LOCAL } from '../../shared/target.ts';
import { Workspaces } from '../workspaces/index.ts';
import { TerminalCards } from './terminal-cards.ts';

test('the terminals of an archived workspace stay out, also when something in it changes', () => {
  const workspaces = new Workspaces(new Database(':memory:'), { send() {} });
  const cards = new TerminalCards(workspaces);
  const id = workspaces.create('A', '', null);
  const frame = { x: 0, y: 0, w: 100, h: 100 };
  workspaces.intent(id, 0, { kind: 'createTerminal', frame, target: LOCAL, title: 'Um' });
  const titles = () => [...cards.all()].map(({ title }) => title);
  const rename = (title: string) =>
    workspaces.change(id, (draft) => {
      draft.nodes = draft.nodes.map((node) => ({ ...node, title }));
    });
  expect(titles()).toEqual(['Um']);
  workspaces.archive(id);
  expect(titles()).toEqual([]);
  // The cards were read again just above, so `follow` has a map to work on, and only its search in
  // the list of workspaces keeps this card from coming back.
  rename('Dois');
  expect(titles()).toEqual([]);
  workspaces.restore(id);
  expect(titles()).toEqual(['Dois']);
});
