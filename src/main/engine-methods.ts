// Which engine methods may be asked from where, and how long an answer may take.

/**
 * What a page may ask. No method that hands out a secret may ever join this list: those are asked by the main process
 * alone, and an account's key reaches the engine only through it.
 */
export const RENDERER_METHODS: ReadonlySet<string> = new Set([
  // workspaces
  'workspace.list',
  'workspace.create',
  'workspace.update',
  'workspace.open',
  'workspace.intent',
  'workspace.order',
  'workspace.move',
  'workspace.move.undo',
  'workspace.move.finish',
  'workspace.archive',
  'workspace.archived',
  'workspace.restore',
  'workspace.delete',
  'view.state',
  // servers
  'server.list',
  'server.save',
  'server.remove',
  'server.test',
  'server.connect',
  'server.answers',
  'server.trustHost',
  'server.duplicate',
  'server.group',
  'server.import',
  'server.order',
  'server.secrets',
  'server.publicKey',
  'owner.forget',
  'owner.register',
  'vault.state',
  // files
  'files.upload',
  'files.cancel',
  'files.drops',
  'files.places',
  'files.list',
  'files.read',
  'files.op',
  'files.copy',
  'files.resolve',
  'files.toTerminal',
  'files.write',
  'files.keepDraft',
  'files.dropDraft',
  'files.watch',
  'files.unwatch',
  'attachments.locate',
  // git
  'git.run',
  'git.branches',
  'git.stashes',
  'git.diff',
  'git.commitRows',
  'git.mergeCount',
  'git.writers',
  'git.suggest',
  // terminals
  'terminal.send',
  'terminal.brief',
  'terminal.cwd',
  'terminal.clear',
  'terminal.resumeCommand',
  'terminal.name',
  'terminal.history',
  'terminal.external',
  'terminal.convert',
  // conversations and sessions
  'conversations.list',
  'conversations.locate',
  'sessions.list',
  'sessions.end',
  // attention and approvals
  'attention.clear',
  'attention.list',
  'attention.settings',
  'attention.session',
  'attention.diagnostic',
  'approval.answer',
  'approval.list',
  // chat
  'chat.attach',
  'chat.detach',
  'chat.post',
  // history
  'history.list',
  'history.reopen',
  'history.rename',
  'history.forget',
  'history.stop',
  'history.sessions',
  'history.tail',
  'history.resume',
  // portals
  'portal.host',
  'portal.reply',
  'portal.tunnel',
  'portal.release',
  'portal.probe',
  'portal.profiles.list',
  'portal.profiles.create',
  'portal.profiles.rename',
  'portal.profiles.delete',
  'whatsapp.settings',
  'whatsapp.jobs',
  'whatsapp.cancel',
  // drawings
  'draw.load',
  'draw.save',
  'draw.host',
  'draw.reply',
  // saved groups
  'savedGroups.list',
  'savedGroups.save',
  'savedGroups.live',
  'savedGroups.open',
  'savedGroups.undoOpen',
  'savedGroups.edit',
  'savedGroups.move',
  'savedGroups.delete',
  // cloud accounts
  'cloud.list',
  'cloud.save',
  'cloud.delete',
  'cloud.login',
  'cloud.cancelLogin',
  'cloud.check',
  'cloud.projects',
  'cloud.setSecret',
  'cloud.setAccess',
  'cloud.setProject',
  // agents
  'agents.accounts.list',
  'agents.accounts.create',
  'agents.accounts.update',
  'agents.accounts.delete',
  'agents.accounts.detect',
  'agents.accounts.import',
  'agents.check',
  'agents.external',
  'tasks.agent',
  // voice
  'voice.key',
  'voice.key.set',
  // setup
  'setup.status',
  'setup.refresh',
  'setup.stop',
  'setup.finish',
  // announcements
  'announcements.state',
  'announcements.seen',
  'announcements.check',
  // data that could not be used
  'data.loss',
  'data.lossRead',
  // cards and editors
  'nodes.copy',
  'editor.ssh',
  'editor.include',
]);

/** What the main process's own modules may ask. */
export const MAIN_METHODS: ReadonlySet<string> = new Set([
  'voice.key.get',
  'owner.verify',
  'portal.gone',
  'secret.reveal',
  'network.changed',
  'agents.accounts.setKey',
]);

const DEFAULT_LIMIT = 30_000;

/** Limits in milliseconds that replace the default; 0 means none. */
const LONG_METHODS: ReadonlyMap<string, number> = new Map([
  ['cloud.login', 660_000],
  ['savedGroups.open', 660_000],
  ['savedGroups.save', 120_000],
  ['setup.refresh', 120_000],
  ['sessions.list', 90_000],
  ['sessions.end', 90_000],
  ['agents.check', 60_000],
  ['agents.accounts.create', 90_000],
  ['agents.accounts.detect', 90_000],
  ['agents.accounts.import', 90_000],
  ['agents.accounts.delete', 90_000],
  ['owner.verify', 130_000],
  ['owner.register', 130_000],
  ['secret.reveal', 130_000],
  ['server.secrets', 130_000],
  ['server.publicKey', 130_000],
  // the engine ends git itself, and says so
  ['git.run', 0],
  ['git.suggest', 120_000],
  ['files.copy', 0],
  ['files.op', 0],
  ['files.toTerminal', 0],
  ['terminal.name', 90_000],
]);

export function timeLimit(method: string): number {
  return LONG_METHODS.get(method) ?? DEFAULT_LIMIT;
}
