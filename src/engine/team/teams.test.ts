import { expect, test } from 'vitest';
import { terminal, workspaceOf } from '../../../test/cards.ts';
import type { Sign } from '../attention/signs.ts';
import { fromAgent } from '../chat/from-agent.ts';
import { Teams } from './teams.ts';

const spec = { target: { kind: 'local' }, agent: 'claude', chat: false, color: null } as const;
const workspace = workspaceOf([
  terminal('maestro', { terminal: { ...spec, maestro: true } }),
  terminal('recruit', { title: 'Testes', terminal: { ...spec, recruiter: 'maestro' } }),
]);

type Doing = Sign['doing'] | null;

/** `asked`: what the recruit has done last, and for whom. */
function teams(maestro: Doing, recruit: Doing, asked = fromAgent('Loja', 'teste'), isDeaf = false) {
  const told: string[] = [];
  const last = [
    { mine: true, text: asked },
    { mine: false, text: 'passou' },
  ];
  const made = new Teams({
    workspaces: { find: () => workspace, workspaceOf: () => 'w' },
    messages: {
      doing: (card) => Promise.resolve(card === 'maestro' ? maestro : recruit),
      last: () => Promise.resolve(last),
      tell: (card, sender, text) => {
        if (isDeaf) return Promise.reject(new Error('nothing was sent'));
        told.push(`${sender} → ${card}: ${text}`);
        return Promise.resolve();
      },
    },
  });
  return { last, made, told };
}

test('a Maestro that rests is told once how its recruit has ended, and nobody alerts the person meanwhile', async () => {
  const { made, told } = teams('still', 'still');
  expect(await made.goesOn('recruit')).toBe(true);
  expect(told).toEqual(['Testes → maestro: passou']);
  expect(await made.goesOn('recruit')).toBe(true);
  expect(told).toHaveLength(1);
  expect(await made.goesOn('maestro')).toBe(false); // now all have finished
});

test('a recruit that answers another order with the same words has finished again', async () => {
  const { last, made } = teams('working', 'still');
  const wait = () => made.wait('maestro', ['recruit'], new AbortController().signal);
  expect(await wait()).toMatchObject([{ what: 'has finished', said: 'passou' }]);
  expect(await wait()).toEqual([]);
  last.push({ mine: true, text: fromAgent('Loja', 'mais uma vez') }, { mine: false, text: 'passou' });
  expect(await wait()).toMatchObject([{ what: 'has finished', said: 'passou' }]);
});

test.each<[what: string, card: string, team: ReturnType<typeof teams>, goesOn: boolean]>([
  ['a Maestro at work comes back to its recruits', 'recruit', teams('working', 'still'), true],
  ['one whose recruit works has not finished', 'maestro', teams('still', 'working'), true],
  ['one that is gone hears nothing', 'recruit', teams(null, 'still'), false],
  ['nor does one that takes no message', 'recruit', teams('still', 'still', undefined, true), false],
  ['what the person asked a recruit is theirs', 'recruit', teams('still', 'still', 'e o login?'), false],
])('%s', async (_, card, { made, told }, goesOn) => {
  expect(await made.goesOn(card)).toBe(goesOn);
  expect(told).toEqual([]);
});
