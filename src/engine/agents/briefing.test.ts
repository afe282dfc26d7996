/*
 * Holds the briefing to its limits: for each kind of card the joined text must stay below a number
 * of words and on one line. For Codex it checks the option that carries the text, and that none is
 * given once the person's settings have `developer_instructions`.
 */
import { expect, test } from 'vitest';
import { briefed, briefingFor } from './briefing.ts';

test.each<[what: string, spec: Parameters<typeof briefingFor>[0], most: number]>([
  ['an agent', { target: { kind: 'local' } }, 130],
  ['a Maestro', { target: { kind: 'local' }, maestro: true }, 170],
  ['an agent on a server', { target: { kind: 'host', alias: 'areia' } }, 70],
  [
    'a role',
    { target: { kind: 'local' }, role: { name: 'Pintor', color: 'blue', instructions: 'Só azul.\nNada mais.' } },
    140,
  ],
])('what %s is told stays short, and on one line', (_, spec, most) => {
  expect(briefingFor(spec).split(' ').length).toBeLessThan(most); // it is paid for with every question
  expect(briefingFor(spec)).not.toContain('\n');
});

test('Codex is told beside its own settings, but never in place of what the person tells it there', async () => {
  const told = (settings: string) => briefed('codex', 'say "hi"', () => Promise.resolve(settings));
  // The option's value is a JSON string, so the quotes arrive escaped. The pattern is open at its
  // end because a sentence about the sandbox follows.
  expect((await told(''))[1]).toMatch(/^developer_instructions="say \\"hi\\"/);
  expect(await told('model = "x"\ndeveloper_instructions = "Write Portuguese."\n')).toEqual([]);
});
