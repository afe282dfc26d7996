// Servers from end to end: the real engine, the system's ssh, and a real SSH server.
import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { afterEach, assert, beforeEach, test } from 'vitest';
import type { Server, ServerStatus, ServerTest } from '../src/shared/machine-records.ts';
import { say } from '../src/shared/said.ts';
import { LOCAL } from '../src/shared/target.ts';
import { TestEngine, until, type TestClient } from './engine.ts';
import { Network, PasswordUser, settingsOf, SSHServer, trustServer } from './ssh-server.ts';
import { commandLines, environments, everyFile } from './traces.ts';

let engine: TestEngine;
let client: TestClient;
let server: SSHServer;

// The server comes first because its folder becomes the engine's HOME. What a test writes to
// `.ssh` in that folder is therefore the personal configuration that the engine works with.
beforeEach(async () => {
  server = await new SSHServer().start();
  engine = new TestEngine({ HOME: server.folder });
  await engine.start();
  client = await engine.connect();
});

afterEach(async () => {
  await engine.dispose();
  await server.dispose();
});

const settings = (changes: Partial<Server> = {}): Server => settingsOf(server, changes);

/**
 * Saves the server with its key trusted and gives the alias by which cards refer to it.
 */
const trusted = (changes: Partial<Server> = {}, secret?: Record<string, string>): Promise<string> =>
  trustServer(client, settings(changes), secret);

/**
 * All statuses told for this alias so far, oldest first, so `at(-1)` is the present one.
 */
const statuses = (alias: string): ServerStatus[] =>
  client.events.flatMap(({ name, payload }) => {
    const status = payload as ServerStatus;
    return name === 'server.status' && status.alias === alias ? status : [];
  });

/**
 * Gives the error to be examined. A request that is granted fails the test here, and that failure
 * is not caught by the second handler.
 */
const refusal = (run: Promise<unknown>): Promise<{ code: string; message: string }> =>
  run.then(
    () => assert.fail('not refused'),
    (error: { code: string; message: string }) => error,
  );

// The program has to outlive the connection, so the shell prints its process id at the start and
// at the end. The same number after the reconnection proves that it is the same shell and not a
// new one.
test('a terminal on a server goes on through a lost connection', async () => {
  // Quotes, a dollar sign and a backslash at the end have to arrive as they are, not read by a
  // shell on the way.
  const alias = await trusted({ environment: ["CARTA=a 'b' $HOME \\"] });
  const card = await client.card({ target: { kind: 'host', alias } });
  const terminal = await client.attach(card);
  // 400 pauses of 0.01 seconds take at least four seconds, which leaves time to cut the connection
  // while the loop is running.
  terminal.type('echo "pid:$$ $CARTA"; for i in $(seq 1 400); do echo "linha $i"; sleep 0.01; done; echo fim:$$\r');
  await until('the first lines', () => terminal.text.includes('linha 9'));
  const [, pid] = /pid:(\d+) a 'b' \$HOME \\/.exec(terminal.text) ?? assert.fail(terminal.text);
  assert.notInclude(commandLines(), 'CARTA='); // it may be a key, and others use the server too

  const counted = {
    targets: [
      { target: LOCAL, count: 0 },
      { target: { kind: 'host', alias }, count: 1 },
    ],
  };
  // The payload is compared as a whole, so the entry for this computer has to be there even with a
  // count of 0.
  await until('the count', () =>
    isDeepStrictEqual(client.events.findLast(({ name }) => name === 'sessions.changed')?.payload, counted),
  );

  await server.stop();
  await until('the loss', () => terminal.exit);
  assert.equal(terminal.exit!.reason, 'lost');
  // While the server is away a new attach is told so by its code, and it does not start a session
  // elsewhere.
  assert.equal((await refusal(client.attach(card))).code, 'unreachable');

  await server.start();
  const again = await client.attach(card);
  await until('the end of the program', () => again.text.includes(`fim:${pid}`));
  const { text } = await client.ask<{ text: string }>('terminal.history', { ...card, lines: 3000 });
  // Includes the lines printed while nobody was connected. The line break keeps `linha 4` from
  // being found in `linha 40`.
  for (let line = 1; line <= 400; line++) assert.include(text, `linha ${line}\n`);
});

// Stopping the SSH server leaves tmux running, so a restart of the whole machine is imitated by
// ending tmux as well.
test('after a server was restarted, a new session goes on below what the window still shows', async () => {
  const card = await client.card({ target: { kind: 'host', alias: await trusted() } });
  const terminal = await client.attach(card);
  // The typed line shows the sum and just the output shows 42, so the echo of the command cannot
  // satisfy the wait.
  terminal.type('echo eu:$((6*7))\r');
  await until('the answer', () => terminal.text.includes('eu:42'));
  await server.stop();
  await until('the loss', () => terminal.exit);
  // The socket's folder has a name that is not known beforehand, so it is found by its beginning.
  const [tmux] = readdirSync(server.folder).filter((name) => name.startsWith('tmux-'));
  execFileSync('tmux', ['-S', join(server.folder, tmux!, 'kestrun'), 'kill-server']);
  await server.start();
  // What the window still has on its screen goes along with the request, so that the new session
  // can start below it.
  const shown = { retry: true, shown: '$ echo\neu:42' };
  const again = await client.attach(card, 100, 30, shown);
  // The order matters: the old lines, then the notice, then a fresh prompt.
  await until('the new session', () => /echo[^]*eu:42[^]*\[Kestrun\] The session ended\.[^]*[#$] /.test(again.text));
});

test('without tmux a lost connection ends the programs, and a new session goes on below their lines', async () => {
  const programs = join(server.home, 'bin');
  mkdirSync(programs);
  // Links to everything in /usr/bin but tmux make up a PATH in which the shell finds the usual
  // programs and no tmux.
  for (const name of readdirSync('/usr/bin').filter((program) => program !== 'tmux'))
    symlinkSync(`/usr/bin/${name}`, join(programs, name));
  writeFileSync(join(server.home, '.bashrc'), `PATH=${programs}\n`);
  const card = await client.card({ target: { kind: 'host', alias: await trusted() } });
  const terminal = await client.attach(card);
  terminal.type('echo eu:$((6*7))\r');
  await until('the answer', () => terminal.text.includes('eu:42'));

  await server.stop();
  await until('the loss', () => terminal.exit);
  assert.equal(terminal.exit!.reason, 'lost');
  await server.start();
  const again = await client.attach(card);
  // Nothing is handed over as shown this time, so the old lines have to come from what was kept of
  // the terminal.
  await until('the new session', () => /eu:42[^]*\[Kestrun\] The session ended\.[^]*[#$] $/.test(again.text));
  again.type('exit 3\r');
  await until('its end', () => again.exit);
  // A shell that ends by itself reports its exit code and `ended`, as distinct from the `lost`
  // above.
  assert.deepInclude(again.exit, { code: 3, reason: 'ended' });
});

// The second terminal comes back to a shell that hangs in its startup file. The first one must
// keep its session meanwhile.
test('a terminal that comes back leaves the others alone, however long a program takes to start there', async () => {
  const target = { kind: 'host', alias: await trusted() } as const;
  const terminal = await client.attach(await client.card({ target }));
  const busy = join(server.home, 'busy');
  writeFileSync(busy, '');
  // Written after the first terminal was attached, so that one is already past it. The loop holds
  // a new shell until the file `busy` is removed.
  writeFileSync(join(server.home, '.bashrc'), 'while [ -e ~/busy ]; do sleep 0.1; done\n');
  setTimeout(() => rmSync(busy), 5000);
  await client.attach(await client.card({ target }), 100, 30, { retry: true });
  terminal.type('echo ainda:$((6 * 7))\r');
  await until('the same session', () => terminal.text.includes('ainda:42'));
  assert.isNull(terminal.exit);
});

// The engine reaches the server through a network in between, which can fall silent without
// closing the connection. That leaves an attempt hanging, the case in which a shared queue would
// block the terminal on this computer.
test('a server that never answers holds up no other terminal', async () => {
  const network = await new Network(server.port).start();
  const alias = await trusted({ port: network.port });
  const [far, near] = [await client.card({ target: { kind: 'host', alias } }), await client.card()];
  network.cut();
  // Left unawaited on purpose: it has to be pending while the other terminal is used.
  const waiting = refusal(client.attach(far));
  await until('the attempt', () => statuses(alias).at(-1)!.state === 'connecting');
  const terminal = await client.attach(near);
  terminal.type('echo perto:$((6 * 7))\r');
  await until('the other terminal', () => terminal.text.includes('perto:42'));
  assert.equal(statuses(alias).at(-1)!.state, 'connecting'); // the attempt goes on all the while
  // Removing the server ends the pending attempt, so the promise from above settles now.
  await client.ask('server.remove', { id: 'A' });
  assert.equal((await waiting).code, 'unreachable');
  // The removed server is no longer known, hence `refused` here, where the interrupted attempt
  // gave `unreachable`.
  assert.equal((await refusal(client.attach(far))).code, 'refused');
  network.dispose();
});

test('a connection that has fallen silent is known long before it is given up', async () => {
  const network = await new Network(server.port).start();
  const alias = await trusted({ port: network.port });
  const terminal = await client.attach(await client.card({ target: { kind: 'host', alias } }));
  assert.deepEqual(await client.ask('server.answers', { alias }), { answers: true });
  network.cut();
  // The question gets its answer while the terminal still counts as connected, as the next line
  // shows.
  assert.deepEqual(await client.ask('server.answers', { alias }), { answers: false });
  assert.isNull(terminal.exit);
  network.dispose();
});

// The account's name is the measure: if it is missing from the server's log, the engine stopped
// before it tried to log in. The check is made once for an unknown key and once for a changed one.
test('nothing is sent to a server before its key is trusted, nor after it has changed', async () => {
  const personal = join(server.folder, '.ssh/known_hosts');
  const { host, port } = server;
  mkdirSync(join(server.folder, '.ssh'));
  // The person's own known_hosts already lists the right key. That is not enough to be trusted
  // here; it is just reported as `personal: 'same'`.
  writeFileSync(personal, `[${host}]:${port} ${readFileSync(join(server.folder, 'host.pub'), 'utf8')}`);
  const before = readFileSync(personal, 'utf8');
  await client.ask('server.save', { server: settings() });
  const card = await client.card({ target: { kind: 'host', alias: 'areia' } });

  // Takes out what the log held so far, so the check below sees this attempt alone.
  server.takeLog();
  assert.equal((await refusal(client.attach(card))).code, 'refused');
  assert.notInclude(server.takeLog(), server.user);
  const { hostKey } = statuses('areia').at(-1)!;
  // The fingerprint is worked out by ssh-keygen too, so the engine's value is compared with an
  // independent one.
  const shown = execFileSync('ssh-keygen', ['-lf', join(server.folder, 'host.pub')], { encoding: 'utf8' });
  assert.include(shown, hostKey!.fingerprint);
  assert.deepInclude(hostKey, { alias: 'areia', name: 'Areia', host, keyType: 'ED25519', personal: 'same' });

  // Trust is given to one particular fingerprint; another one is refused and changes nothing.
  await refusal(client.ask('server.trustHost', { alias: 'areia', fingerprint: 'SHA256:other' }));
  await client.ask('server.trustHost', { alias: 'areia', fingerprint: hostKey!.fingerprint });
  assert.notProperty(statuses('areia').at(-1), 'hostKey');
  const terminal = await client.attach(card);

  await server.stop();
  // The key is replaced while the server is down, so the next connection meets a stranger at a
  // known address.
  server.newHostKey();
  await server.start();
  await until('the loss', () => terminal.exit);
  server.takeLog();
  const { code, message } = await refusal(client.attach(card));
  assert.equal(code, 'refused');
  assert.match(message, /A chave de “Areia” mudou/);
  assert.notInclude(server.takeLog(), server.user);
  // For a changed key both are told, the trusted and the present fingerprint, so that a person can
  // compare them.
  assert.deepInclude(statuses('areia').at(-1)!.hostKey, { known: hostKey!.fingerprint, fingerprint: newFingerprint() });
  // Trusting a key leaves the person's own file as it was, byte for byte.
  assert.equal(readFileSync(personal, 'utf8'), before);
});

test('a server that was reinstalled goes on as before once its new key is trusted, and so do those behind it', async () => {
  const account = new PasswordUser(server.home);
  try {
    await client.ask('server.group', { action: 'add', name: 'Casa' });
    // Settings beyond the address, so the comparison at the end can notice if renewed trust drops
    // one of them.
    const kept = { auth: 'password', user: account.name, environment: ['CARTA=a'], group: 'Casa' };
    const gate = await trusted(kept, { password: account.password });
    const inner = settings({ id: 'B', name: 'Dentro', jumpServerID: 'A' });
    await client.ask('server.save', { server: inner });
    // The first test of the inner server cannot succeed yet; it is made to learn the key that has
    // to be trusted.
    const behind = await client.ask<ServerTest>('server.test', { id: 'B' });
    await client.ask('server.trustHost', { alias: behind.hostKey!.alias, fingerprint: behind.hostKey!.fingerprint });
    const before = await client.ask('server.list');

    await server.stop();
    server.newHostKey();
    // One restart changes the key for both entries, because they lead to the same server.
    await server.start();
    // the way in goes through the other one, whose new key is asked about first
    for (const alias of [gate, behind.hostKey!.alias]) {
      const { ok, hostKey } = await client.ask<ServerTest>('server.test', { id: 'B' });
      // In the first round the question is about the outer server, and in the second, with that
      // one trusted, about the inner one.
      assert.deepEqual([ok, hostKey?.alias], [false, alias]);
      await client.ask('server.trustHost', { alias, fingerprint: hostKey!.fingerprint });
    }
    for (const id of ['A', 'B']) assert.isTrue((await client.ask<ServerTest>('server.test', { id })).ok);
    assert.deepEqual(await client.ask('server.list'), before);
  } finally {
    account.dispose();
  }
});

test('a host of the person’s own configuration that is reached by a command is reached so here too', async () => {
  // A small Node program stands for the command: it joins its input and output to the server's
  // port. The configured host name cannot be resolved, so success proves that the command was
  // used.
  const to = `require("net").connect(${server.port}, "${server.host}")`;
  const command = `${process.execPath} -e 'const s = ${to}; process.stdin.pipe(s).pipe(process.stdout)'`;
  mkdirSync(join(server.folder, '.ssh'));
  writeFileSync(
    join(server.folder, '.ssh/config'),
    `Host tunel\n  HostName nowhere.invalid\n  IdentityFile ${server.keyPath}\n  ProxyCommand ${command}\n`,
  );
  await client.ask('server.import', { group: 'Do ssh' });
  const { servers } = await client.ask<{ servers: Server[] }>('server.list');
  await client.ask('server.save', { server: { ...servers[0]!, name: 'Túnel' } }); // an edit leaves it as it is
  const { id } = servers[0]!;
  const { hostKey } = await client.ask<ServerTest>('server.test', { id });
  await client.ask('server.trustHost', { alias: 'tunel', fingerprint: hostKey!.fingerprint });
  assert.isTrue((await client.ask<ServerTest>('server.test', { id })).ok);
});

// Both the gate and the server behind it ask for passwords, and just one is in the vault. It
// belongs to the server behind, so ssh must not offer it when the gate is the one asking.
test('a gate on the way of the person’s own command is not told the password of the server behind it', async () => {
  const gate = await new SSHServer().start();
  const account = new PasswordUser(gate.home);
  try {
    const own = `-o StrictHostKeyChecking=no -o UserKnownHostsFile=/dev/null -i ${gate.keyPath}`;
    // `%h` and `%p` stay as they are for ssh to fill in with the host and port of the server
    // behind.
    const command = `ssh ${own} -p ${gate.port} -W %h:%p ${account.name}@${gate.host}`;
    mkdirSync(join(server.folder, '.ssh'));
    const { host, port } = server;
    const lines = ['Host atras', `HostName ${host}`, `Port ${port}`, `ProxyCommand ${command}`];
    writeFileSync(join(server.folder, '.ssh/config'), `${lines.join('\n  ')}\n`);
    await client.ask('server.import', { group: 'Do ssh' });
    const { servers } = await client.ask<{ servers: Server[] }>('server.list');
    await trustServer(client, { ...servers[0]!, auth: 'password' }, { password: account.password });

    await gate.stop();
    // Without public keys the command's own key no longer opens the gate, and its ssh has to look
    // for a password.
    await gate.start(['PubkeyAuthentication no']); // it asks for a password from now on
    await client.ask('server.test', { id: servers[0]!.id });
    const log = gate.takeLog();
    // The name in the log shows that the attempt got as far as the gate; without this the next
    // check would prove nothing.
    assert.include(log, account.name);
    assert.notInclude(log, 'Accepted password');
  } finally {
    account.dispose();
    await gate.dispose();
  }
});

test('what stops the person’s own command on the way is told, and its gate’s key is not taken for the server’s', async () => {
  const known = join(server.folder, 'known');
  const other = readFileSync(`${server.keyPath}.pub`, 'utf8'); // the gate had another key before
  // Pairs the gate's address with a different key, so the command's ssh stops with a failed host
  // key check.
  writeFileSync(known, `[${server.host}]:${server.port} ${other}`);
  const gate = `ssh -o UserKnownHostsFile=${known} -i ${server.keyPath} -p ${server.port} -W %h:%p ${server.host}`;
  mkdirSync(join(server.folder, '.ssh'));
  writeFileSync(join(server.folder, '.ssh/config'), `Host atras\n  HostName 127.0.0.1\n  ProxyCommand ${gate}\n`);
  await client.ask('server.import', { group: 'Do ssh' });
  const { servers } = await client.ask<{ servers: Server[] }>('server.list');
  // The comparison is exact: a `hostKey` in the answer would fail it, and with it the offer to
  // trust the gate's key as the server's.
  assert.deepEqual(await client.ask('server.test', { id: servers[0]!.id }), {
    ok: false,
    message: say('O comando que leva a “%@” (ProxyCommand) falhou: %@', ...['atras', 'Host key verification failed.']),
  });
});

test('a server learns nothing of this computer’s environment by the name of its folders', async () => {
  // The single quotes keep `${HOME}` as literal text in the folder's name on the server.
  writeFileSync(join(server.home, '.bashrc'), `HOME='${server.home}/casa\${HOME}'\n`); // ssh would put in what it has here
  const target = { kind: 'host', alias: await trusted() };
  const terminal = await client.attach(await client.card({ target, agent: 'claude' }));
  await until('what comes of the agent', () => terminal.text !== '' || terminal.exit);
  // The engine's HOME is the server's folder, so a name filled in on this side would show up as
  // `/casa` followed by that path.
  assert.notInclude(server.takeLog(), `/casa${server.folder}`);
});

/**
 * ssh-keygen prints the length, the fingerprint and then the comment, so the second field is the
 * fingerprint.
 */
const newFingerprint = (): string => {
  const shown = execFileSync('ssh-keygen', ['-lf', join(server.folder, 'host.pub')], { encoding: 'utf8' });
  return shown.split(' ')[1]!;
};

// Looks for the password where others could see it, in command lines, environments and the
// engine's files, while a session that needs it is open. After that come a wrong password and the
// rule for showing one.
test('a password reaches ssh from the vault and stands nowhere else', async () => {
  const account = new PasswordUser(server.home);
  try {
    const alias = await trusted({ auth: 'password', user: account.name }, { password: account.password });
    const wrong = settings({ id: 'B', name: 'Errada', auth: 'password', user: account.name });
    const card = await client.card({ target: { kind: 'host', alias } });
    const terminal = await client.attach(card);
    terminal.type('echo eu:$(whoami)\r');
    await until('the name', () => terminal.text.includes(`eu:${account.name}`));
    assert.notInclude(commandLines() + environments(), account.password);
    assert.notInclude(everyFile(engine.folder), account.password);

    await client.ask('server.save', { server: wrong, secret: { password: 'x' } });
    const { hostKey } = await client.ask<ServerTest>('server.test', { id: 'B' });
    // The second entry leads to the same server but has its own alias, so its key has to be
    // trusted separately.
    await client.ask('server.trustHost', { alias: 'errada', fingerprint: hostKey!.fingerprint });
    const test = await client.ask<ServerTest>('server.test', { id: 'B' });
    assert.deepEqual([test.ok, test.message], [false, say('“%@” não aceitou a senha de %@.', 'Errada', account.name)]);

    // A secret is not shown until the owner has been verified.
    assert.equal((await refusal(reveal('A', 'password'))).code, 'refused');
    // The system offers no way to verify here, which is why the next request uses the one in the
    // app.
    assert.deepEqual(await client.ask('owner.verify', { reason: '' }), { ok: false, available: false });
    await client.ask('owner.verify', { reason: '', inApp: true });
    assert.deepEqual(await reveal('A', 'password'), { value: account.password });
    // A secret that was never saved gives null and not a refusal, so the two cases can be told
    // apart.
    assert.deepEqual(await reveal('A', 'passphrase'), { value: null });
    await client.ask('owner.forget');
    // Forgetting takes the permission back, and the same request is refused again.
    await refusal(reveal('A', 'password'));
  } finally {
    account.dispose();
  }
});

const reveal = (id: string, kind: string): Promise<unknown> =>
  client.ask('secret.reveal', { scope: 'server', id, kind });

// The server accepts this key, so each failure comes from opening it on this computer. The message
// has to say so for a missing and for a wrong password.
test('a key whose password is missing or wrong is not called one that the server refuses', async () => {
  const keyPath = server.makeKey('locked', 'segredo da chave');
  server.authorize(readFileSync(`${keyPath}.pub`, 'utf8'));
  // Trusting the host's key works without the password of the private one, so just the login is
  // left to fail.
  await trusted({ keyPath });
  const test = async (passphrase?: string): Promise<unknown> => {
    // Without a passphrase the request has no `secret` at all, so the first run finds nothing in
    // the vault.
    await client.ask('server.save', { server: settings({ keyPath }), ...(passphrase && { secret: { passphrase } }) });
    return (await client.ask<ServerTest>('server.test', { id: 'A' })).message;
  };
  const missing =
    'Não achei a senha da chave de “%@” no cofre deste computador. Edite o servidor para guardá-la de novo.';
  assert.deepEqual(await test(), say(missing, 'Areia'));
  const wrong = 'Não consegui abrir a chave privada: ela está incompleta, ou a senha dela não confere.';
  assert.deepEqual(await test('outra'), say(wrong));
  // A test that succeeds has no message.
  assert.isUndefined(await test('segredo da chave'));
});

test('a pasted key with a password of its own opens a server behind another one', async () => {
  await trusted({ name: 'Porta' });
  const inner = await new SSHServer().start();
  try {
    const keyPath = inner.makeKey('pasted', 'segredo da chave');
    inner.authorize(readFileSync(`${keyPath}.pub`, 'utf8'));
    const secret = { privateKey: readFileSync(keyPath, 'utf8'), passphrase: 'segredo da chave' };
    // There is no path to the key; its text goes to the vault along with its password, and the way
    // leads through the first server.
    const behind = { id: 'B', name: 'Dentro', port: inner.port, keyPath: null, keyInVault: true, jumpServerID: 'A' };
    const alias = await trusted(behind, secret);
    assert.deepEqual(await client.ask('server.test', { id: 'B' }), { ok: true });
    const { key } = await client.ask<{ key: string }>('server.publicKey', { id: 'B' });
    // The middle field is the key itself. The comment behind it may differ and is left out.
    assert.equal(key.split(' ')[1], readFileSync(`${keyPath}.pub`, 'utf8').split(' ')[1]);

    const card = await client.card({ target: { kind: 'host', alias } });
    const terminal = await client.attach(card);
    terminal.type('echo $HOME $SSH_CONNECTION\r');
    // The home folder of the inner server shows that the terminal did not end up on the one in
    // front.
    await until('the answer', () => terminal.text.includes(inner.home));
    // The second line is the first one of the key's own content; the line above it is a heading
    // that many files could hold.
    assert.notInclude(everyFile(engine.folder), secret.privateKey.split('\n')[1]!);

    await client.ask('server.remove', { id: 'A' });
    const { servers } = await client.ask<{ servers: Server[] }>('server.list');
    // Removing the server in front keeps the one behind and clears its way in, so it names no
    // server that is gone.
    assert.deepEqual(
      servers.map(({ id, jumpServerID }) => [id, jumpServerID]),
      [['B', null]],
    );
  } finally {
    await inner.dispose();
  }
});

test('a server that opens no more sessions is not called lost', async () => {
  await server.stop();
  await server.start(['MaxSessions 1']); // the connection itself takes it
  const target = { kind: 'host', alias: await trusted() };
  // The shared connection stands but has no room for another session. The refusal has to say that
  // instead of reporting a loss.
  const { message } = await refusal(client.ask('files.list', { target, paths: ['~'] }));
  assert.match(message, /^O servidor não abre mais sessões/);
});

// The names contain what shells, paths and terminals would act on. The same files go to a server
// and to this computer, and both have to treat them alike.
test('uploaded files keep their names and stay in their folder', async () => {
  const alias = await trusted();
  const names = [
    "it's $HOME `id` \\n é.txt",
    '../../.ssh/authorized_keys',
    '-rf',
    '..',
    'a\n\x1b[31mb',
    'C:\\x\\y.png',
  ];
  // A name keeps what follows its last slash or backslash: the first one becomes `n é.txt`.
  // Control characters are dropped, and `..`, which cannot name a file, becomes `arquivo`.
  const kept = ["it's $HOME `id` \\n é.txt".split('\\').at(-1), 'authorized_keys', '-rf', 'arquivo', 'a[31mb', 'y.png'];
  // The values run from 0 to 250. As 251 is prime, the pattern does not line up with blocks of a
  // usual size, so a lost or swapped block would show.
  const bytes = Buffer.from(Array.from({ length: 300_000 }, (_, at) => at % 251));
  const files = [...names, 'igual', 'igual'].map((name) => ({ name, data: bytes.toString('base64') }));
  for (const target of [{ kind: 'host', alias }, { kind: 'local' }]) {
    const card = await client.card({ target });
    const { paths } = await client.ask<{ paths: string[] }>('files.upload', { ...card, files });
    assert.deepEqual(
      paths.map((path) => path.slice(path.lastIndexOf('/') + 1)),
      [...kept, 'igual', 'igual'],
    );
    // Two files called `igual` keep that name and still get different paths, so neither overwrites
    // the other.
    assert.equal(new Set(paths).size, paths.length);
    for (const path of paths) {
      assert(path.startsWith(target.kind === 'local' ? engine.folder : server.home));
      assert(bytes.equals(readFileSync(path)));
    }
  }
});

test('six terminals and their commands share one connection, with the keys of this computer', async () => {
  const socket = join(server.folder, 'agent');
  const agent = spawn('ssh-agent', ['-D', '-a', socket], { stdio: 'ignore' });
  // A second engine, because the one from beforeEach was started without this agent's socket in
  // its environment.
  const other = new TestEngine({ HOME: server.folder, SSH_AUTH_SOCK: socket });
  try {
    const env = { ...process.env, SSH_AUTH_SOCK: socket };
    // The agent needs a moment to make its socket, so adding the key is tried until it succeeds.
    await until('the agent', () => spawnSync('ssh-add', ['-q', server.keyPath], { env }).status === 0);
    // Replaces the shared client, since the helpers above speak through it; the first engine is
    // still cleaned up after the test.
    client = await (await other.start()).connect();
    const alias = await trusted({ auth: 'system', keyPath: null, forwardAgent: true });
    server.takeLog();
    // All six start at once, when there is no open terminal yet to share a connection with.
    const cards = await Promise.all(Array.from({ length: 6 }, () => client.card({ target: { kind: 'host', alias } })));
    const terminals = await Promise.all(cards.map((card) => client.attach(card)));
    const folders = cards.map((card) => client.ask('terminal.cwd', { ...card }));
    for (const answer of await Promise.all([...folders, ...folders]))
      assert.deepEqual(answer, { directory: server.home });
    for (const terminal of terminals) {
      terminal.type('ssh-add -l | wc -l | sed s/^/chaves:/\r');
      // The typed line has `chaves:` followed by a slash, so the 1 can come from the output alone.
      // It is the one key of this computer's agent, seen on the server.
      await until('the keys', () => terminal.text.includes('chaves:1'));
    }
    // Six terminals and their questions about folders caused a single login.
    assert.lengthOf(server.takeLog().match(/Accepted publickey/g)!, 1);
  } finally {
    await other.dispose();
    agent.kill();
  }
});
