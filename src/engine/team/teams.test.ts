/*
 * Checks what a Maestro hears of its recruits, when, and that it hears it once. Teams runs here on
 * stubs: a fixed workspace, a conversation in an array and a record `now` that a test changes
 * midway to play the agents and the person. What reaches a Maestro or the person lands in `told`,
 * in order. Some tests ask directly through `goesOn` or `wait`; others move a fake clock so that
 * the timer in Teams looks by itself.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { terminal, workspaceOf } from '../../../test/cards.ts';
import type { LastTurn } from '../agents/kept-conversation.ts';
import type { Sign } from '../attention/signs.ts';
import { fromAgent } from '../chat/from-agent.ts';
import { Teams } from './teams.ts';

const spec = { target: { kind: 'local' }, agent: 'claude', chat: false, color: null } as const;
const workspace = workspaceOf([
  terminal('maestro', { terminal: { ...spec, maestro: true } }),
  terminal('recruit', { title: 'Testes', terminal: { ...spec, recruiter: 'maestro' } }),
  terminal('silent', { terminal: { ...spec, recruiter: 'maestro' } }),
]);

type Doing = Sign['doing'] | null;

afterEach(() => void vi.useRealTimers());

/** `asked`: what the recruit has done last, and for whom. */
function teams(maestro: Doing, recruit: Doing, asked = fromAgent('Loja', 'teste'), isDeaf = false) {
  // Holds messages to Maestros and calls to the person alike, so an empty list means that neither
  // happened.
  const told: string[] = [];
  const now = {
    maestro,
    recruit,
    workspace: 'w' as string | null,
    turn: 'complete' as LastTurn['state'],
    isInReach: true,
    /** While the person writes to the Maestro. */
    meanwhile: (): Promise<unknown> => Promise.resolve(),
  };
  // Lives outside `start`, so a second Teams reads what the first has written, as the next engine
  // would.
  let kept: readonly string[] = [];
  // The stub gives out this very array: a test that pushes to it or empties it changes the
  // conversation.
  const last = [
    { mine: true, text: asked },
    { mine: false, text: 'passou' },
  ];
  const start = (): Teams =>
    new Teams({
      workspaces: { find: () => workspace, workspaceOf: () => now.workspace },
      kept: { read: () => kept, write: (cards) => void (kept = cards) },
      callPerson: ({ card }) => void told.push(`${card} calls the person`),
      messages: {
        // Each card but the Maestro shares the state of `recruit`, also `silent`.
        doing: (card) => Promise.resolve(card === 'maestro' ? now.maestro : now.recruit),
        lastTurn: () => Promise.resolve({ id: '', state: now.turn, text: '', fault: null }),
        isInReach: () => now.isInReach,
        last: (card) => Promise.resolve(card === 'silent' ? [] : last),
        // The check runs behind the wait for the person, as news may grow old in that time; if it
        // throws, nothing is recorded as told.
        tell: async (card, sender, text, _, mustStill) => {
          if (isDeaf) throw new Error('nothing was sent');
          await now.meanwhile();
          mustStill?.();
          told.push(`${sender} → ${card}: ${text}`);
        },
      },
    });
  return { last, made: start(), now, start, told };
}

/** The next look at the recruits that are followed. */
const looks = () => vi.advanceTimersByTimeAsync(30_000);

test('a Maestro that rests is told once how its recruit has ended, and nobody alerts the person meanwhile', async () => {
  const { made, told } = teams('still', 'still');
  expect(await made.goesOn('recruit')).toBe(true);
  expect(told).toEqual(['Testes → maestro: passou']);
  // The second time the recruit rests, as its Maestro knows this end; the answer stays true
  // without another message.
  expect(await made.goesOn('recruit')).toBe(true);
  expect(told).toHaveLength(1);
  expect(await made.goesOn('maestro')).toBe(false); // now all have finished
});

test('a Maestro hears how its recruit has ended when nothing alerts of it, also from the next engine, and once', async () => {
  // `performance` stays real here, since no limit in time matters to this test.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { made, now, start, told } = teams('working', 'working');
  made.follow('recruit');
  await looks();
  now.recruit = 'still';
  await looks();
  // The Maestro is at work, so the news is held back and the recruit stays among the kept ones.
  expect(told).toEqual([]);
  vi.clearAllTimers(); // that engine ends
  now.maestro = 'still';
  start();
  await looks();
  expect(told).toEqual(['Testes → maestro: passou']);
  // By now the recruit has been told of and is no longer kept, so this engine has nobody to
  // follow.
  const next = start();
  await looks();
  expect(await next.goesOn('maestro')).toBe(false);
  expect(told).toHaveLength(1);
});

test('a recruit that the person has stopped, or that is out of reach, has not finished', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  const { made, now, told } = teams('still', 'working');
  made.follow('recruit');
  await looks();
  Object.assign(now, { recruit: null, isInReach: false });
  // Two minutes, longer than the 60 seconds an agent has to start. They do not count, because
  // being out of reach sets that time anew at each look.
  for (let look = 0; look < 4; look++) await looks();
  now.isInReach = true; // its agent takes a while to come back
  await looks();
  Object.assign(now, { recruit: 'still', turn: 'aborted' });
  await looks();
  // Being stopped is not an end that is told by message, but whoever waits hears of it, as the
  // next lines show.
  expect(told).toEqual([]);
  expect(await made.wait('maestro', ['recruit'], new AbortController().signal)).toMatchObject([
    { what: 'was stopped before it had finished' },
  ]);
  // The conversation is the same, but the kind of end belongs to what was told, so this is news
  // again.
  now.turn = 'complete'; // they had it go on
  await looks();
  expect(told).toEqual(['Testes → maestro: passou']);
});

test('the person is called once to a recruit that does not begin, also while they write to its Maestro', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  const { made, now, start, told } = teams('still', 'still');
  // Never resolves: the person goes on writing, and the message to the Maestro hangs. The looks at
  // `silent` must go on regardless.
  now.meanwhile = () => new Promise(() => {});
  for (const card of ['recruit', 'silent']) made.follow(card);
  // Four looks make 120 seconds, past the 60 in which a recruit must begin.
  for (let look = 0; look < 4; look++) await looks();
  // The next engine takes it that the person was already called to the recruits it finds kept, so
  // no second call comes.
  start();
  for (let look = 0; look < 4; look++) await looks();
  expect(told).toEqual(['silent calls the person']);
});

test('what a Maestro has heard by waiting, while the person wrote there, is not told once more', async () => {
  const { made, now, told } = teams('still', 'still');
  // While the message is held up, the Maestro hears the same news by waiting. The check then finds
  // it old, and the message is dropped.
  now.meanwhile = () => made.wait('maestro', ['recruit'], new AbortController().signal);
  expect(await made.goesOn('recruit')).toBe(true);
  expect(told).toEqual([]);
});

test('a Maestro hears of a recruit whose conversation nobody can read', async () => {
  const { last, made, told } = teams('still', 'still');
  last.length = 0;
  expect(await made.goesOn('recruit')).toBe(true);
  expect(await made.goesOn('recruit')).toBe(true);
  expect(told).toEqual(['Testes → maestro: I have finished.']);
});

test('a recruit that answers another order with the same words has finished again', async () => {
  const { last, made } = teams('working', 'still');
  const wait = () => made.wait('maestro', ['recruit'], new AbortController().signal);
  expect(await wait()).toMatchObject([{ what: 'has finished', said: 'passou' }]);
  // Null, as the end is known and nobody works. More messages make it news again, even if the last
  // words are the same.
  expect(await wait()).toBeNull();
  last.push({ mine: true, text: fromAgent('Loja', 'mais uma vez') }, { mine: false, text: 'passou' });
  expect(await wait()).toMatchObject([{ what: 'has finished', said: 'passou' }]);
});

test('a Maestro waits on while the person has not answered its recruit, and hears when they close it', async () => {
  const { last, made, now } = teams('working', 'asking');
  const wait = () => made.wait('maestro', ['recruit'], new AbortController().signal);
  expect(await wait()).toMatchObject([{ what: 'waits for the person' }]);
  const news = wait();
  // Less than the 1.5 seconds between two looks: the question already told does not end the wait
  // at once.
  expect(await Promise.race([news, pause(500, 'it waits')])).toBe('it waits');
  last.push({ mine: false, text: 'permitido' }); // for a moment it still looks as if it asked
  // One look falls in between and still finds the recruit asking, but the conversation has just
  // changed, so this does not count as a new question.
  setTimeout(() => (now.recruit = 'still'), 1500);
  expect(await news).toMatchObject([{ what: 'has finished', said: 'permitido' }]);
  now.workspace = null;
  expect(await wait()).toMatchObject([{ what: 'was closed' }]);
});

// No row leads to a message; they differ in whether somebody else than the person goes on with the
// work. The teams are made when the table is built, one for each row, so no state is shared.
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
