/*
 * Runs the workbench layout on small groups of cards and checks the relations between the
 * resulting frames rather than fixed positions. Most positions are read against another card, so
 * the tests hold wherever the block lands. The last test calls `partner` directly, since its
 * choice depends only on links and recent use.
 */
import { expect, test } from 'vitest';
import { partner, workbenchTable, type Link, type WorkbenchMember } from './workbench.ts';

const area = { x: 0, y: 0, w: 1600, h: 900 };
const member = (
  id: string,
  role: WorkbenchMember['role'],
  x: number,
  rest: Partial<WorkbenchMember> = {},
): WorkbenchMember => ({
  id,
  role,
  kind: role === 'surface' ? 'wide' : 'terminal',
  frame: { x, y: 0, w: 600, h: 400 },
  panel: false,
  attachment: false,
  ...rest,
});

test('agents beside the principal one open columns of their own, and a tool follows the agent it is linked to', () => {
  const members = [
    member('a', 'agent', 0),
    member('b', 'agent', 700),
    member('web', 'surface', 1400),
    member('sh', 'tool', 2100),
    member('label', 'annotation', 710, { frame: { x: 710, y: -40, w: 100, h: 30 } }),
  ];
  // One link each for `a` and `b`: the tie for principal goes to the leftmost card, `a`, and `web`
  // becomes its partner on the stage.
  const links: Link[] = [
    ['a', 'web'],
    ['b', 'sh'],
  ];
  const { shown, principal } = workbenchTable(members, links, undefined, undefined, [], area, [])!;
  expect(principal).toBe('a');
  const { a, b, web, sh, label } = Object.fromEntries(shown) as Record<string, { x: number; y: number; w: number }>;
  expect(web!.y).toBe(a!.y);
  expect(web!.x).toBeGreaterThan(a!.x + a!.w);
  expect(b!.x).toBe(web!.x + web!.w + 120);
  expect(sh!.x).toBe(b!.x + b!.w + 40);
  expect([label!.x - b!.x, label!.y - b!.y]).toEqual([10, -40]);
});

test('a page too wide for the room under the stage goes below the tools beside it', () => {
  const tools = ['x', 'y', 'z'].map((id) => member(id, 'tool', 700));
  const page = member('page', 'surface', 1400, { kind: 'fixed', frame: { x: 1400, y: 0, w: 2000, h: 300 } });
  // The page has no link, so it is no partner and falls into the first column, where its width of
  // 2000 runs into the tools.
  const links = tools.map(({ id }): Link => ['a', id]);
  const { shown } = workbenchTable([member('a', 'agent', 0), ...tools, page], links, 'a', undefined, [], area, [])!;
  const last = shown.get('z')!;
  expect(shown.get('page')!.y).toBe(last.y + last.h + 40);
});

test('the partner is the linked card used last, else one of the other kind', () => {
  const members = [member('a', 'agent', 0), member('b', 'agent', 700), member('web', 'surface', 1400)];
  // The principal stands at either end of a link, which shows that direction does not count. The
  // unknown `x` in the recent list is skipped.
  const links: Link[] = [
    ['a', 'b'],
    ['web', 'a'],
  ];
  expect(partner('a', members, links, ['x', 'b', 'web'])).toBe('b');
  expect(partner('a', members, links, [])).toBe('web');
});
