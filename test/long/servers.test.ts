/*
 * Runs a long command on an SSH server through a network that can be made silent, and checks that
 * it goes on while nobody is connected. A local terminal shows that the engine still serves others
 * during the silence. The remote terminal must report its loss, after which the test attaches
 * again with growing waits. The shell's number and the full history then prove that it is the same
 * build, with no line missing.
 */
import { assert, test } from 'vitest';
import { pause, TestEngine, until, type TestTerminal } from '../engine.ts';
import { Network, settingsOf, SSHServer, trustServer } from '../ssh-server.ts';

const CUT = 90_000;
/**
 * At 0.1 s a line the build takes at least 110 s, longer than the 90 s of silence, so it is still
 * running when the network returns.
 */
const LINES = 1100;

test('a build on a server survives a network that is silent for 90 s', { timeout: 240_000 }, async () => {
  const server = await new SSHServer().start();
  const network = await new Network(server.port).start();
  const engine = await new TestEngine({ HOME: server.folder }).start();
  try {
    const client = await engine.connect();
    const alias = await trustServer(client, settingsOf(server, { port: network.port }));
    const card = await client.card({ target: { kind: 'host', alias } });
    const local = await client.attach(await client.card());
    const terminal = await client.attach(card);
    // `$$` is the shell's process number. The terminal also echoes the command as typed, but there
    // `pid:` is followed by `$$`, so the pattern for digits finds only the output.
    terminal.type(`echo "pid:$$"; for i in $(seq ${LINES}); do echo "linha $i"; sleep 0.1; done; echo "fim:$$"\r`);
    await until('the first lines', () => terminal.text.includes('linha 20'));
    const [, pid] = /pid:(\d+)/.exec(terminal.text)!;

    network.cut();
    // Not awaited here: the silence has to last while the steps below run.
    const healed = pause(CUT).then(() => network.heal());
    // The sum is there because the typed line contains no `42`; finding `perto:42` means that the
    // shell has answered.
    local.type('echo perto:$((6 * 7))\r');
    await until('the other terminal', () => local.text.includes('perto:42'), 500);
    await until('the loss', () => terminal.exit, 25_000);
    assert.equal(terminal.exit!.reason, 'lost');

    let again: TestTerminal | undefined;
    for (let attempt = 1; !again; attempt++) {
      // Waits 1, 2, 4 and 8 s, then 15 s each time. The loop has no limit of its own; the test's
      // timeout ends it.
      await pause(Math.min(15, 2 ** (attempt - 1)) * 1000);
      const { workspace, node } = card;
      const params = { workspace, node, cols: 100, rows: 30, retry: true };
      // A refusal becomes a value, so that the loop can tell the two expected codes from others,
      // which fail the test.
      const answer = await client
        .ask<{ channel: number }>('terminal.attach', params)
        .catch((error: { code: string }) => error);
      if ('channel' in answer) again = client.terminals.get(answer.channel) ?? (await client.attach(card));
      else assert.include(['unreachable', 'timeout'], answer.code);
    }
    await healed;
    await until('the end of the build', () => again.text.includes(`fim:${pid}`), 60_000);
    const { text } = await client.ask<{ text: string }>('terminal.history', { ...card, lines: 3000 });
    // The line feed keeps `linha 1` from being found in `linha 10`.
    for (let line = 1; line <= LINES; line++) assert.include(text, `linha ${line}\n`);
  } finally {
    network.dispose();
    await engine.dispose();
    await server.dispose();
  }
});
