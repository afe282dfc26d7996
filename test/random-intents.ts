/*
 * Draws one intent at random that fits the given workspace, using the caller's source of random
 * numbers. Ids, groups, a frame and other parts are drawn first, whether they are needed or not;
 * then one entry of the list of kinds is chosen and called, and it may draw more. The same numbers
 * and the same workspace thus lead to the same intent. Where the workspace has nothing to choose
 * from, the id `gone` takes its place, so intents for missing things come up as well.
 */
import { isLinear } from '../src/shared/arrows.ts';
import type { Intent } from '../src/shared/intents.ts';
import type { Workspace } from '../src/shared/workspace.ts';

/** An intent such as a person might send who sees this workspace. */
export function randomIntent(random: () => number, workspace: Workspace): Intent {
  // With four entries a draw of 0.6 gives index 2. An empty list gives undefined and so the
  // fallback, as does an entry that is null.
  const pick = <T>(list: readonly T[], otherwise: T): T => list[Math.floor(random() * list.length)] ?? otherwise;
  const number = (below: number) => Math.floor(random() * below);
  const coin = () => random() < 0.5;
  const ids = workspace.nodes.map((node) => node.id);
  const node = pick(ids, 'gone');
  // May be the same card as `node`, so a card is sometimes connected to itself or split beside
  // itself.
  const other = pick(ids, 'gone');
  // lines do not stick to each other
  const bound = workspace.nodes.filter(({ drawing }) => !drawing || !isLinear(drawing)).map(({ id }) => id);
  // When every node is a line this is `gone`, even though the workspace is not empty.
  const lineEnd = pick(bound, 'gone');
  // One to three ids without repetition; in an empty workspace it is just `gone`.
  const some = [...new Set([node, other, ...(coin() ? [pick(ids, 'gone')] : [])])];
  // Each group once, in the order in which the nodes first name it. Cards without a group add
  // nothing.
  const groups = [...new Set(workspace.nodes.flatMap((card) => card.group ?? []))];
  const group = pick(groups, 'gone');
  const groupOrNone = coin() ? group : null;
  const folder = pick(Object.keys(workspace.folders ?? {}), 'gone');
  // Positions lie on a grid of 50, from 0 to 1950, and the width is 200, 300 or 400.
  const frame = { x: number(40) * 50, y: number(40) * 50, w: 200 + number(3) * 100, h: 150 };
  const target = { kind: 'local' } as const;
  const point = { x: number(2000), y: number(2000) };
  const color = pick(['red', 'blue'], 'red');
  const name = `nome ${number(100)}`;

  // These are functions so that just the chosen one takes further random numbers. Adding or moving
  // an entry changes what a given seed leads to. Undo stands alone and also shares an entry with
  // redo, which makes it three times as frequent as redo.
  const kinds: (() => Intent)[] = [
    () => ({ kind: 'createTerminal', frame, target, title: name, agent: pick(['claude', null], null) }),
    () => ({ kind: 'createNote', frame, text: name, ...(coin() && { group: groupOrNone, insertAfter: node }) }),
    () => ({ kind: 'createFileTree', frame, target, root: '/a/b' }),
    () => ({ kind: 'createPortal', frame, target }),
    () => ({ kind: 'createDrawCard', frame }),
    () => ({ kind: 'addText', frame, text: name }),
    () => ({
      kind: 'addShape',
      shape: pick(['arrow', 'ellipse'], 'arrow'),
      from: point,
      to: { x: 0, y: 0 },
      startTarget: lineEnd,
    }),
    () => ({ kind: 'newTab', node, make: pick(['note', 'shell', 'terminal'], 'note') }),
    () => ({ kind: 'duplicateNodes', nodes: some }),
    () => ({ kind: coin() ? 'undo' : 'redo' }),
    () => ({ kind: 'undo' }),
    () => ({
      kind: 'moveNodes',
      moves: some.map((id, index) => ({ node: id, frame: { ...frame, x: frame.x + index * 90 } })),
    }),
    () => ({ kind: 'renameNode', node, title: name }),
    () => ({ kind: 'deleteNodes', nodes: [node] }),
    () => ({ kind: 'archiveNodes', nodes: some, keepRunning: coin() }),
    () => ({ kind: 'raiseNode', node }),
    () => ({ kind: 'setBlurred', nodes: some, blurred: coin() }),
    () => ({ kind: 'setPinned', node, pinned: coin() }),
    () => ({ kind: 'setDock', node, dock: coin() ? { side: 'left', width: 300 } : null }),
    () => ({ kind: 'setPortal', node, url: 'https://example.org', title: name }),
    () => ({ kind: 'setNoteText', node, text: name }),
    () => ({ kind: 'setNoteStyle', node, color, fontSize: number(40) }),
    () => ({ kind: 'setChatMode', node, chat: coin() }),
    () => ({ kind: 'setDrawLook', node, look: 'clean' }),
    () => ({ kind: 'connectNodes', from: node, to: other, connectionKind: 'context' }),
    () => ({
      kind: 'disconnect',
      connections: [pick(workspace.connections, { id: 'gone', from: '', to: '', kind: '' }).id],
    }),
    () => ({ kind: 'groupNodes', nodes: some, name }),
    () => (coin() ? { kind: 'ungroup', group } : { kind: 'ungroup', nodes: some }),
    () => ({ kind: 'renameGroup', group, name }),
    () => ({ kind: 'groupsReorder', order: [...groups].reverse() }),
    () => ({ kind: 'fold', nodes: some }),
    () => ({ kind: 'spread', folder }),
    () => ({ kind: 'addToFolder', nodes: some, target: pick(ids, 'gone') }),
    () => ({ kind: 'takeOutOfFolder', node, frame }),
    () => ({ kind: 'openTab', node }),
    () => ({ kind: 'tabsSetView', view: coin() ? 'tabs' : 'canvas', selected: coin() ? node : null }),
    () => ({ kind: 'tabsShowGroup', group: groupOrNone }),
    () => ({ kind: 'tabsActivate', card: node }),
    () => ({ kind: 'tabsSplit', card: node, beside: other, side: pick(['left', 'right', 'top', 'bottom'], 'left') }),
    () => ({ kind: 'tabsUnsplit', card: node }),
    () => ({ kind: 'tabsSetFractions', card: node, path: [], fractions: [random(), random()] }),
    () => ({ kind: 'tabsMoveToGroup', cards: some, group: groupOrNone }),
    () => ({ kind: 'tabsMakeGroup', cards: some, name }),
    () => ({ kind: 'tabsDropOnTabs', cards: some }),
    () => ({ kind: 'setRole', node, role: name }),
    () => ({ kind: 'setMaestro', node, maestro: coin() }),
    () => ({ kind: 'setText', node, text: coin() ? name : ' ' }),
    () => ({ kind: 'setDrawing', nodes: some, width: number(20), text: name }),
    () => ({ kind: 'moveArrowEnd', node, end: coin() ? 0 : 1, point, target: lineEnd }),
  ];
  // The list is never empty, so the fallback is there for the types alone.
  return pick(kinds, kinds[0]!)();
}
