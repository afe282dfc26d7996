// The agent's side of each program of ours that agents find first (`gcloud`, `aws`, `kest`): it hands the command to the
// engine and prints what comes back. Where the engine leaves the command alone, it becomes the computer's own tool.
//
// This function is written into a file of its own and runs there: it may use nothing from outside it.

export function agentTool(): void {
  const { spawnSync } = require('node:child_process') as typeof import('node:child_process');
  const { accessSync, constants } = require('node:fs') as typeof import('node:fs');
  const { createConnection } = require('node:net') as typeof import('node:net');
  const { delimiter, dirname, join } = require('node:path') as typeof import('node:path');
  const { createInterface } = require('node:readline') as typeof import('node:readline');
  const { argv, env, stdin, stdout, stderr } = process;
  const [, file = '', socketPath = '', tool = '', ...args] = argv;

  /** An agent may have removed the folder that it is in. */
  const folder = (): string => {
    try {
      return process.cwd();
    } catch {
      return env.PWD ?? '/';
    }
  };

  const ownTool = (): void => {
    const folders = (env.PATH ?? '').split(delimiter).filter((folder) => folder && folder !== dirname(file));
    const program = folders
      .map((folder) => join(folder, tool))
      .find((path) => {
        try {
          accessSync(path, constants.X_OK);
          return true;
        } catch {
          return false;
        }
      });
    if (!program) {
      stderr.write(`${tool}: command not found\n`);
      process.exit(127);
    }
    process.exit(spawnSync(program, args, { stdio: 'inherit' }).status ?? 1);
  };

  const { KESTRUN_CARD: card, KESTRUN_CARD_KEY: key, KESTRUN_ACCOUNT: account } = env;
  let isTaken = false;
  // the computer's own login could be another account than the one that this agent is meant to use
  const gone = (error?: NodeJS.ErrnoException | boolean): void => {
    const isForbidden = typeof error === 'object' && /^(EPERM|EACCES)$/.test(error.code ?? '');
    // an output that names the sandbox itself is taken for a fault of it, and is not shown to the person
    const why = isForbidden
      ? `${tool} cannot reach it from inside your restrictions, so nothing was run. Ask to run this command with escalated permissions.`
      : isTaken
        ? 'its engine ended before the answer came. The command may have run: look before you run it again.'
        : 'its engine is not running, so nothing was run. Try again when it is.';
    stderr.write(`Kestrun: ${why}\n`);
    process.exit(75);
  };
  if (!card || !key) {
    stderr.write('Kestrun: KESTRUN_CARD and KESTRUN_CARD_KEY are not set here, so nothing was run.\n');
    process.exit(75);
  }
  const socket = createConnection(socketPath);
  const print = (to: NodeJS.WriteStream, bytes: string): void => {
    if (to.write(Buffer.from(bytes, 'base64')) || socket.isPaused()) return;
    socket.pause();
    to.once('drain', () => socket.resume());
  };
  stdout.on('error', () => process.exit(141)); // nobody reads on, as behind "| head"
  socket.on('error', gone);
  socket.on('close', gone);
  socket.once('connect', () => {
    const send = (message: object): void => void socket.write(`${JSON.stringify(message)}\n`);
    send({ card, key, tool, args, cwd: folder(), account });
    createInterface({ input: socket }).on('line', (text) => {
      isTaken = true;
      const { own, out, err, exit, reads } = JSON.parse(text) as Record<string, unknown>;
      if (own) {
        socket.removeAllListeners('close');
        socket.destroy();
        ownTool();
      }
      if (typeof out === 'string') print(stdout, out);
      if (typeof err === 'string') print(stderr, err);
      if (typeof exit === 'number') {
        socket.removeAllListeners('close');
        socket.end();
        process.exitCode = exit;
        stdin.destroy();
      }
      if (!reads) return;
      if (stdin.isTTY) return send({ end: true });
      if (stdin.listenerCount('data') > 0) return void stdin.resume();
      stdin.on('data', (bytes: Buffer) => {
        stdin.pause(); // until the command has taken them
        send({ in: bytes.toString('base64') });
      });
      stdin.on('end', () => send({ end: true }));
    });
  });
}
