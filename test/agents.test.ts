// Coding agents from end to end: the real engine, tmux, and a real SSH server; small programs stand in for the agents.
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, assert, beforeAll, test } from 'vitest';
import type { AccountCandidate, AgentAccount } from '../src/shared/agent-accounts.ts';
import type { ConversationLocation, SavedConversation } from '../src/shared/conversations.ts';
import { say as saying, type Said } from '../src/shared/said.ts';
import type { Target } from '../src/shared/target.ts';
import { AgentHome, HERE, MACHINES, opened, say } from './agent-home.ts';
import { TestEngine, until, type TestClient } from './engine.ts';
import { settingsOf, trustServer } from './ssh-server.ts';
import { commandLines, everyFile } from './traces.ts';

/**
 * One home, engine and client serve all tests here, so accounts, folders and conversations of one
 * test are still there in the next. New names must not clash with earlier ones.
 */
const agentHome = new AgentHome();
const { path: home, server } = agentHome;
let engine: TestEngine;
let client: TestClient;

// The home comes first because the engine starts with its environment, and the server must be
// trusted before a test opens a card on it.
beforeAll(async () => {
  await agentHome.open();
  engine = await new TestEngine(agentHome.env).start();
  client = await engine.connect();
  await trustServer(client, settingsOf(server));
});

afterAll(async () => {
  await engine.dispose();
  await agentHome.dispose();
});

/**
 * `more` is spread last, so it can add an account or replace a default. Without an account,
 * conversations of an added account do not show up.
 */
const list = async (agent: string, target: Target, directory: string, more = {}): Promise<SavedConversation[]> => {
  const asked = { agent, target, directory, untitled: true, ...more };
  return (await client.ask<{ conversations: SavedConversation[] }>('conversations.list', asked)).conversations;
};

for (const [where, target] of MACHINES) {
  test.each(['claude', 'codex'])(
    `%s takes up a chosen conversation in an account and a folder on ${where}`,
    async (agent) => {
      const name = `Trabalho ${where}`;
      // Both machines have the same home, so the folder carries agent and kind of target:
      // `~/.claude-t-local` here and `~/.claude-t-host` on the server. With one name for both, the
      // second run would ask for a folder already in use.
      const made = {
        target,
        agent,
        kind: 'subscription',
        name,
        folder: `~/.${agent}-t-${target.kind}`,
        isDefault: true,
      };
      const { account } = await client.ask<{ account: AgentAccount }>('agents.accounts.create', made);
      // The tilde is given, the full path comes back.
      assert.equal(account.folder, join(home, `.${agent}-t-${target.kind}`));

      const start = { agent, target, account: account.id, directory: '~/loja' };
      const card = await client.card(start);
      const first = await client.attach(card, 200);
      const { id } = await opened(first);
      // This first message becomes the title by which the conversation is listed below.
      await say(first, 'conserte o menu');

      const saved = await list(agent, target, '~/loja', { account: account.id });
      // The owner is the card that runs the conversation: its title, workspace and node.
      assert.deepInclude(saved[0], { id, title: 'conserte o menu', owner: { title: 'T', ...card } });
      // The same account has nothing in the other folder, and the list without the account must
      // not show this conversation either.
      assert.deepEqual(await list(agent, target, '~/site', { account: account.id }), []);
      assert.isFalse((await list(agent, target, '~/loja')).some((one) => one.id === id));
      const asked = { agent, target, directory: '~/site', account: account.id };
      const found = await client.ask<ConversationLocation>('conversations.locate', { ...asked, id });
      // Asked from `~/site`, the conversation is found in `loja`: the machine was reached, but the
      // folder is not the one asked for.
      assert.deepEqual(found, { reached: true, folder: join(home, 'loja'), inFolder: false });

      const again = await client.attach(await client.card({ ...start, conversation: id }), 200);
      const root = account.folder;
      assert.deepInclude(await opened(again), { program: agent, how: 'resumed', id, folder: join(home, 'loja'), root });
      // Claude Code knows its conversations only in their own folders
      const afar = await client.card({ ...start, directory: '~/site', conversation: id });
      // The same card for `~/site` therefore opens in `loja` with claude and stays in `site` with
      // codex, both times with the same id.
      const folder = join(home, agent === 'claude' ? 'loja' : 'site');
      assert.deepInclude(await opened(await client.attach(afar, 200)), { how: 'resumed', id, folder });
      // For claude the card itself now keeps the full path of the folder it was moved to; for
      // codex it keeps the directory as it was written.
      assert.equal((await client.spec(afar))?.directory, agent === 'claude' ? folder : '~/site');
      const last = await client.attach(await client.card({ ...start, continueLast: true }), 200);
      assert.deepInclude(await opened(last), { how: 'resumed', id });
      // The last conversation is sought by folder. The one resumed above still belongs to `loja`,
      // even where codex ran it in `site`, so here a new one starts.
      const fresh = await client.attach(await client.card({ ...start, directory: '~/site', continueLast: true }), 200);
      assert.deepInclude(await opened(fresh), { how: 'new', folder: join(home, 'site') });
      await client.detachAll(); // a server lets only so many terminals in at once
    },
  );
}

test('an agent that finds no last conversation by itself starts a new one', async () => {
  const card = await client.card({ agent: 'cursor', directory: '~/site', continueLast: true });
  assert.deepInclude(await opened(await client.attach(card, 200)), { program: 'cursor-agent', how: 'new' });
});

test.each(MACHINES)('an API key reaches the agent on %s and stands nowhere else', async (_, target) => {
  for (const agent of ['claude', 'codex']) {
    const made = { target, agent, kind: 'apiKey', name: 'Chave', folder: `~/.${agent}-k-${target.kind}` };
    const { account } = await client.ask<{ account: AgentAccount }>('agents.accounts.create', made);
    // Differs for each agent and machine, as in `sk-claude-local-0123456789`, so a key from
    // another round cannot pass for this one.
    const key = `sk-${agent}-${target.kind}-0123456789`;
    await client.ask('agents.accounts.setKey', { id: account.id, key });
    const terminal = await client.attach(await client.card({ target, agent, account: account.id }), 200);
    assert.equal((await opened(terminal)).key, key);

    const { accounts } = await client.ask<{ accounts: AgentAccount[] }>('agents.accounts.list');
    // The list tells that there is a key, and counts the one card just made with the account.
    assert.deepInclude(
      accounts.find(({ id }) => id === account.id),
      { hasKey: true, cards: 1 },
    );
    // Sought only after the agent has shown the key, as not finding it earlier would prove
    // nothing, and before the terminals are detached.
    assert.notInclude(JSON.stringify(client.events), key);
    assert.notInclude(commandLines(), key);
    for (const folder of [engine.folder, server.folder]) assert.notInclude(everyFile(folder), key);
    await client.detachAll();
  }
});

test('an agent’s card goes on in its own conversation after the computer was off', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/site', continueLast: true });
  const before = await client.attach(card, 200);
  const { id } = await opened(before);
  await say(before, 'troque o rodapé');
  // A second, later conversation in the same folder. A card that merely took up the folder's last
  // one would now get this one instead of its own.
  const other = await client.attach(await client.card({ agent: 'claude', directory: '~/site' }), 200);
  await say(other, 'outro assunto');
  assert.lengthOf(await list('claude', HERE, '~/site'), 2);

  // Ends the tmux server on the engine's socket, and with it the agents in it, as switching off
  // would. The wait for the exit keeps the next attach from meeting the old terminal.
  execFileSync('tmux', ['-S', join(engine.folder, 'engine/tmux.sock'), 'kill-server']);
  await until('the end', () => before.exit);
  assert.deepInclude(await opened(await client.attach(card, 200)), { how: 'resumed', id });
});

test('a conversation goes on in its card’s folder after that has moved to another place', async () => {
  const [old, now] = [join(home, 'antes'), join(home, 'agora')];
  mkdirSync(old);
  // The card names the link `agora`, while the agent reports the folder behind it, `antes`. The
  // list must find the conversation by the link all the same.
  symlinkSync(old, now);
  const card = await client.card({ agent: 'codex', directory: '~/agora' });
  const before = await client.attach(card, 200);
  const { id, folder } = await opened(before);
  assert.equal(folder, old);
  await say(before, 'arrume a casa');
  assert.lengthOf(await list('codex', HERE, '~/agora'), 1);
  execFileSync('tmux', ['-S', join(engine.folder, 'engine/tmux.sock'), 'kill-server']);
  await until('the end', () => before.exit);
  // Removes only the link, not the folder it leads to. It has to go first, since a folder cannot
  // be renamed onto a link. Afterwards `antes`, where the conversation began, no longer exists,
  // and the card must resume it in `agora`.
  rmSync(now);
  renameSync(old, now);
  assert.deepInclude(await opened(await client.attach(card, 200)), { how: 'resumed', id, folder: now });
});

test('a card’s agent starts again in another account, with its conversation, and in the main one too when that is deleted', async () => {
  const made = { target: HERE, agent: 'claude', kind: 'subscription', name: 'Nova', folder: '~/.claude-nova' };
  const { account } = await client.ask<{ account: AgentAccount }>('agents.accounts.create', made);
  const card = await client.card({ agent: 'claude', directory: '~/loja' });
  const terminal = await client.attach(card, 200);
  const { id } = await opened(terminal);
  await say(terminal, 'mude a cor');

  // With `carry` the conversation goes along: the id stays the same while the root changes to the
  // new account's folder.
  const move = { kind: 'setTerminalAccount', node: card.node, account: account.id, carry: true };
  // The agent starts again in the same terminal, whose text still holds the first opening line.
  // Without this mark `opened` would find that one and return at once.
  let from = terminal.text.length;
  await client.change(card.workspace, move);
  assert.deepInclude(await opened(terminal, from), { how: 'resumed', id, root: join(home, '.claude-nova') });

  from = terminal.text.length;
  // Deleting the account restarts its card in the main one, still with the same conversation, and
  // the card no longer names an account. The folder goes to the trash with its projects rather
  // than being erased.
  await client.ask('agents.accounts.delete', { id: account.id, deleteFolder: true });
  assert.deepInclude(await opened(terminal, from), { how: 'resumed', id, root: join(home, '.claude') });
  assert.notProperty(await client.spec(card), 'account');
  assert.isFalse(existsSync(join(home, '.claude-nova')));
  assert.isTrue(existsSync(join(home, '.local/share/Trash/files/.claude-nova/projects')));

  execFileSync('tmux', ['-S', join(engine.folder, 'engine/tmux.sock'), 'kill-server']);
  await until('the end', () => terminal.exit);
  // Only events from here on count, as the terminal may have been woken before. This time the
  // agent has already ended when the account changes, so the change itself must open the terminal
  // again.
  const seen = client.events.length;
  await client.change(card.workspace, { ...move, account: 'principal' });
  const isWoken = ({ name, payload }: { name: string; payload: unknown }) =>
    name === 'terminal.woken' && (payload as { node: string }).node === card.node;
  await until('the terminal opens again', () => client.events.slice(seen).some(isWoken));
});

test('accounts that the person has already are found and imported, and no folder in use becomes a new one', async () => {
  // `recursive` also lets a folder pass that is already there, as `.claude` may be from earlier
  // tests.
  for (const folder of ['.claude-velha', 'gcp', '.claude']) mkdirSync(join(home, folder), { recursive: true });
  writeFileSync(join(home, '.claude-velha/.credentials.json'), '{}');
  const line =
    "alias nuvem='CLAUDE_CODE_USE_VERTEX=1 ANTHROPIC_VERTEX_PROJECT_ID=loja GOOGLE_APPLICATION_CREDENTIALS=~/loja.json CLAUDE_CONFIG_DIR=~/gcp claude'\n";
  writeFileSync(join(home, '.bash_profile'), line, { flag: 'a' });
  // the tests' server has the same home, with folders of its own
  const detect = async () =>
    (
      await client.ask<{ candidates: AccountCandidate[] }>('agents.accounts.detect', { target: HERE })
    ).candidates.filter(({ name }) => ['nuvem', 'velha'].includes(name));
  const found = await detect();
  // One account takes its name and its settings from the alias, with the tilde made a full path;
  // the other is named after what follows `.claude-` in its folder.
  assert.deepEqual(found, [
    {
      agent: 'claude',
      kind: 'vertex',
      name: 'nuvem',
      folder: join(home, 'gcp'),
      project: 'loja',
      region: '',
      credentialPath: join(home, 'loja.json'),
      known: false,
    },
    { agent: 'claude', kind: 'subscription', name: 'velha', folder: join(home, '.claude-velha'), known: false },
  ]);
  // A copy of the first candidate with a folder that does not exist. It must yield one problem
  // without keeping the two good ones behind it from being imported.
  const gone = { ...found[0], folder: join(home, 'sumiu') };
  const { problems } = await client.ask<{ problems: Said[] }>('agents.accounts.import', {
    target: HERE,
    candidates: [gone, ...found],
  });
  assert.deepEqual(problems, [saying('%@: a pasta %@ não existe nesta máquina.', 'nuvem', gone.folder)]);
  assert.isTrue((await detect()).every(({ known }) => known));

  const google = { project: 'loja', region: 'us-east5', credentialPath: '~/loja.json' };
  const typed = { target: HERE, agent: 'claude', kind: 'vertex', name: 'Loja', folder: '~/.claude-loja', ...google };
  await client.ask('agents.accounts.create', typed);
  const { accounts } = await client.ask<{ accounts: AgentAccount[] }>('agents.accounts.list');
  const logins = accounts.flatMap(({ name, vertex }) => (vertex ? [[name, vertex.credentialPath]] : []));
  // Whether imported from the alias or typed with a tilde, the credential path is kept in full.
  // Accounts without Vertex are left out of the comparison.
  assert.deepEqual(
    logins,
    ['nuvem', 'Loja'].map((name) => [name, join(home, 'loja.json')]),
  );

  // The main account's folder, the home, the root, the home again by way of `..`, the folder of an
  // account just imported, and a file. Should one be accepted, the answer is no error code, and
  // the assertion names the folder.
  for (const folder of ['~/.claude', '~', '/', '~/site/..', '~/.claude-velha', '~/.bash_profile']) {
    const made = { target: HERE, agent: 'claude', kind: 'subscription', name: 'X', folder };
    const refused = await client.ask('agents.accounts.create', made).catch((error: { code: string }) => error.code);
    assert.equal(refused, 'refused', folder);
  }
});

test('a card is named after what the person wrote, by itself only until they name it', async () => {
  const card = await client.card({ agent: 'claude', directory: '~/loja', autoName: true });
  const terminal = await client.attach(card, 200);
  await opened(terminal);
  // Before the first message there is nothing to make a name from, so the request fails with a
  // sentence for the person.
  const early = await client.ask('terminal.name', card).catch((error: Error) => error.message);
  assert.equal(early, 'Ainda não há mensagens suas neste cartão para dar um nome.');
  await say(terminal, 'conserte o menu do site');
  // The name comes from the message: "conserte o menu do site" gives "Menu do site". Once named,
  // the card loses `autoName`.
  assert.deepEqual(await client.ask('terminal.name', card), { title: 'Menu do site' });
  assert.notProperty(await client.spec(card), 'autoName');
});

test('a question about a file reaches the agent, and never a shell', async () => {
  // Holds a command that a shell would run, and the sequence that ends a bracketed paste, after
  // which a terminal program takes what follows as typed keys.
  const text = 'Sobre /a:1: "$(touch x)";\x1b[201~';
  for (const [, target] of MACHINES) {
    const card = await client.card({ agent: 'codex', target, directory: '~/loja' });
    const terminal = await client.attach(card, 200);
    await opened(terminal);
    await client.ask('terminal.send', { ...card, text });
    // The text arrives whole and the command unexpanded, but the escape character has become a
    // space: `;\x1b[201~` is heard as `; [201~`.
    await until('the question', () => terminal.text.includes('[heard Sobre /a:1: "$(touch x)"; [201~]'));
    const shell = await client.card({ agent: 'shell', target });
    await client.attach(shell);
    // The same text for a card that runs a shell must be turned down, on both machines, as a shell
    // could carry it out.
    const refused = await client
      .ask('terminal.send', { ...shell, text })
      .catch((error: { code: string }) => error.code);
    assert.equal(refused, 'refused');
  }
});
