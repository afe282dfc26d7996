// The floors of the window's rooms (`src/renderer`), from the ground up. The linter reads them here: a room uses only rooms of
// lower floors, also for a type.
import { posix, relative, sep } from 'node:path';

const FLOORS = [
  ['base', 'geometry'],
  ['ui'],
  ['announcements', 'cards', 'chat', 'folder-browser', 'git', 'machines', 'updates', 'viewer', 'workspaces'],
  ['attachments', 'board-items', 'notes', 'quicklook', 'terminals'],
  ['agents', 'canvas', 'uploads'],
  ['attention', 'cloud', 'drawings', 'filetree', 'groups', 'history', 'portals', 'settings', 'setup', 'tabs', 'voice'],
  ['action-bar', 'approvals', 'card-actions', 'new-terminal', 'saved-groups', 'server-palette', 'sidebar'],
  ['window'],
  ['inspect'],
];

const HOME = 'src/renderer/';
const floorOf = (room) => FLOORS.findIndex((rooms) => rooms.includes(room));

/** The files beside the rooms build the window: they stand on no floor. */
const roomOf = (file) => (file.startsWith(HOME) ? /^[^/]+(?=\/)/.exec(file.slice(HOME.length))?.[0] : undefined);

function check(context, { source }) {
  const file = relative(process.cwd(), context.filename).split(sep).join('/');
  const from = roomOf(file);
  if (!from || !source?.value?.startsWith('.') || file.endsWith('.test.ts')) return;
  const used = posix.join(posix.dirname(file), source.value);
  const to = roomOf(used);
  const say = (message) => context.report({ node: source, message });
  if (floorOf(from) < 0) say(`${from} stands on no floor yet: scripts/floors.mjs`);
  else if (!to && used.startsWith(HOME)) say('main.ts, app.ts and extras.ts build the window: no room uses them');
  else if (to && to !== from && floorOf(to) >= floorOf(from)) {
    say(`${from} may not use ${to}: rooms use lower floors only (scripts/floors.mjs)`);
  }
}

const floors = {
  create: (context) => ({
    ImportDeclaration: (node) => check(context, node),
    ExportNamedDeclaration: (node) => check(context, node),
    ExportAllDeclaration: (node) => check(context, node),
    ImportExpression: (node) => check(context, node),
  }),
};

export default { meta: { name: 'house' }, rules: { floors } };
