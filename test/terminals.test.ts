// Terminals of cards through the real engine, kept by tmux and by the engine itself.
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { pause, TestEngine, until, type TestClient, type TestTerminal } from './engine.ts';

/** Without programs on its path the engine finds no tmux. The shell's own path does not come from there. */
const keepers: [name: string, env: Record<string, string>][] = [
  ['tmux', { SHELL: '/bin/sh' }],
  ['the engine itself', { SHELL: '/bin/sh', PATH: '/nowhere' }],
];

/** Types a command that prints a word which the typed line does not hold, and waits for it. */
async function does(terminal: TestTerminal, command: string): Promise<void> {
  // A new word for each call, so that one left on the screen by an earlier call cannot end the
  // wait.
  const word = `done${Math.floor(Math.random() * 1e9)}`;
  // The shell drops the empty quotes: `echo done''123` prints `done123`, while the echo of the
  // typed line keeps the quotes and does not match. The semicolon lets the word come even when the
  // command fails.
  terminal.type(`${command}; echo ${word.slice(0, 4)}''${word.slice(4)}\r`);
  await until(command, () => terminal.text.includes(word));
}

// The whole group runs once for each keeper. Each run has one engine for all its tests, so cards
// and sessions of earlier tests may still be there in later ones.
describe.each(keepers)('kept by %s', (name, env) => {
  let engine: TestEngine;
  let client: TestClient;
  const mark = (file: string): string => join(engine.folder, file);

  beforeAll(async () => {
    engine = await new TestEngine(env).start();
    client = await engine.connect();
  });
  afterAll(() => engine.dispose());

  test('quick commands lose none of their output, also while the window holds it back', async () => {
    // Eight rounds of five terminals at once give forty short commands, enough chances for output
    // to get lost between a program's last write and its end.
    for (let round = 0; round < 8; round++) {
      await Promise.all(
        Array.from({ length: 5 }, async (_, index) => {
          // The last words have no line break after them, so an unfinished line has to arrive too.
          const command = `seq -f "line %g of a quick command" 1 9000; printf 'the very last;'`;
          const terminal = await client.attach(await client.card({ command }));
          // One of the five is held back for 100 ms. Its command may end meanwhile, and the output
          // must still come in full once the flow is back.
          if (index === 0) client.link.sendFlow(terminal.channel, false);
          if (index === 0) setTimeout(() => client.link.sendFlow(terminal.channel, true), 100);
          // The text is read right after the exit is known, with no further wait, so all output
          // has to be delivered before the exit.
          await until('the end', () => terminal.exit);
          // Takes out sequences such as `\x1b[0m` and `\x1b[?25l`, which would otherwise stand
          // between the lines that the pattern expects side by side.
          const shown = terminal.text.replace(/\x1b\[[\d;?]*\w/g, '');
          expect(shown).toMatch(/line 8999 of a quick command\r\nline 9000 of a quick command\r\nthe very last;\s*$/);
          expect(terminal.exit).toEqual({ channel: terminal.channel, code: 0, reason: 'ended' });
        }),
      );
    }
  });

  test('a program that is killed while it follows the focus takes no other terminal with it', async () => {
    const other = await client.attach(await client.card());
    await does(other, 'true');
    for (const seconds of [0, 0.5]) {
      // `\033[?1004h` asks the terminal to report focus. `$$` is the shell of the command itself,
      // and signal 9 gives it no chance to switch the reports off again. It dies once at once and
      // once after half a second.
      const command = `printf '\\033[?1004h'; sleep ${seconds}; kill -9 $$`;
      const killed = await client.attach(await client.card({ command }));
      await until('its end', () => killed.exit);
      // Harm to the other terminal could follow a little after the exit, so the check waits for
      // it.
      await pause(300);
    }
    await does(other, 'echo still here');
  });

  test('a session goes on without a viewer, and a new viewer sees its screen', async () => {
    const card = await client.card();
    const first = await client.attach(card);
    // The variable is not exported and lives only in this shell process. Reading it back later
    // shows that the same shell went on, not a new one in the same folder.
    await does(first, 'echo first line; cd /usr/share; x=kept');
    await client.ask('terminal.detach', { channel: first.channel });
    const again = await client.attach(card, 90, 20);
    await until('the old screen', () => again.text.includes('first line'));
    // `stty size` tells rows before columns, the reverse of `attach`: 90 columns and 20 rows read
    // as `20 90`. The loop is there because the new size may reach the shell after the command
    // does.
    const takes = (size: string) => does(again, `until [ "$(stty size)" = '${size}' ]; do sleep 0.1; done`);
    await takes('20 90');
    await does(again, 'echo "x is $x"');
    expect(again.text).toContain('x is kept');
    expect(await client.ask('terminal.cwd', card)).toEqual({ directory: '/usr/share' });
    await client.ask('terminal.resize', { channel: again.channel, cols: 70, rows: 10 });
    await takes('10 70');
    // a late answer would be typed into the shell
    expect(again.text).not.toContain('\x1b[>c');
  });

  test('tells the folder of the shell when that of the programs in front is not to be had', async () => {
    const card = await client.card();
    const terminal = await client.attach(card);
    // The job in the background sits in `/`. Its folder must not be taken for that of the card.
    terminal.type('(cd /; exec sleep 60) & cd /usr/share\r');
    // The `true` that leads this pipeline ends at once, so the folder of the group in front cannot
    // be read from its first process, and the answer falls back to the shell's `/usr/share`.
    terminal.type(`true | { sleep 0.5; printf 'in %s' front; sleep 60; }\r`); // their first one has ended
    await until('the programs', () => terminal.text.includes('in front'));
    expect(await client.ask('terminal.cwd', card)).toEqual({ directory: '/usr/share' });
  });

  test('an ended command is shown before it is run again', async () => {
    // Each run adds a line to the file, so its lines count the runs.
    const card = await client.card({ command: `echo run >>${mark('runs')}; sleep 0.3; exit 7` });
    const first = await client.attach(card);
    await client.ask('terminal.detach', { channel: first.channel });
    // The command needs about 0.3 s, so it ends while no viewer is attached.
    await pause(800);
    const second = await client.attach(card);
    await until('the missed end', () => second.exit);
    expect(second.exit).toMatchObject({ code: 7, reason: 'ended' });
    // The second viewer was only shown the end that was missed. This third one starts the command
    // again, which makes two lines in the file, not three.
    const third = await client.attach(card);
    await until('the end', () => third.exit);
    await expect.poll(() => existsSync(mark('runs'))).toBe(true);
    expect(engine.read('runs')).toBe('run\nrun\n');
  });

  test('what was copied in one card is told to no program of another', async () => {
    const [copying, asking] = [await client.attach(await client.card()), await client.attach(await client.card())];
    // Escape sequence 52 sets the clipboard to text in base64. Two copies are made, and neither
    // the latest nor the earlier one may leak.
    await does(copying, `printf '\\033]52;c;%s\\a' "$(printf 'a secret' | base64)"`);
    await does(copying, `printf '\\033]52;c;%s\\a' "$(printf 'another' | base64)"`);
    // The question mark asks for the clipboard. In raw mode with `min 0 time 10` the read gives up
    // after one second, so no answer leaves an empty file instead of a hanging test. `stty sane`
    // then brings back a usable shell.
    await does(
      asking,
      `stty -echo raw min 0 time 10; printf '\\033]52;c;?\\a'; dd bs=1000 count=1 of=${mark('told')} 2>/dev/null; stty sane`,
    );
    const told = engine.read('told');
    for (const text of ['a secret', 'another']) expect(told).not.toContain(Buffer.from(text).toString('base64'));
  });

  test('folders and commands are data, and a command runs in no other folder', async () => {
    // The name holds a command in tmux's format syntax, one in the shell's, both kinds of quotes
    // and a semicolon. Were any of it expanded, `pwd` would print another name. The length, 4 or
    // 17, differs between the two keepers.
    const folder = mark(`#(touch ${name.length}) $(touch b) '";`);
    mkdirSync(folder);
    // The semicolon at the end is part of the command. tmux would read it as the end of its own
    // command if it were passed on as it is.
    const terminal = await client.attach(await client.card({ directory: folder, command: 'pwd >../where;' }));
    await until('the end', () => terminal.exit);
    expect(engine.read('where')).toBe(`${folder}\n`);
    const directory = '/no such folder';
    // With its folder missing the command is refused, as `rm -r build` could delete something else
    // in another place. A plain shell, below, opens in the home folder instead.
    const lost = client.attach(await client.card({ directory, command: 'rm -r build' }));
    await expect(lost).rejects.toThrow(directory);
    const shell = await client.attach(await client.card({ directory }));
    shell.type('echo "in $PWD"\r');
    await until('the home folder', () => shell.text.includes(`in ${engine.folder}`));
  });

  test('a paused terminal sends nothing, and its program goes on', async () => {
    const terminal = await client.attach(await client.card());
    await does(terminal, 'true');
    client.link.sendFlow(terminal.channel, false);
    terminal.type(`seq 1000000; echo all >${mark('all')}\r`);
    await pause(50);
    const heard = () => client.ask('workspace.list'); // whatever the engine sent before has come
    await heard();
    const { bytes } = terminal;
    // The file is written only after `seq` has ended, so its existence shows that the program was
    // not stopped by the paused viewer.
    await until('the program', () => existsSync(mark('all')));
    await heard();
    expect(terminal.bytes).toBe(bytes);
    client.link.sendFlow(terminal.channel, true);
    // The typed line also holds this number, but between a space and a semicolon. Only the printed
    // one stands between a line break and an escape or carriage return.
    await until('the last line', () => /\n1000000[\x1b\r]/.test(terminal.text));
  });

  test('a deleted card ends its session, also a shell that runs one command after the other', async () => {
    const card = await client.card();
    const terminal = await client.attach(card);
    // `exec` puts bash in the place of the first shell, so the id written next is that of the
    // session's main process.
    terminal.type('exec /bin/bash --norc\r');
    await does(terminal, `echo $$ >${mark('pid')}`);
    // Each `sleep` is a new short process. Ending just the program in front would let the loop go
    // on with the next one.
    terminal.type('while :; do /bin/sleep 0.05; done\r');
    await pause(100);
    await client.change(card.workspace, { kind: 'deleteNodes', nodes: [card.node] });
    await until('the shell to end', () => !existsSync(`/proc/${engine.read('pid').trim()}`));
  });

  test('deleting a card that was never opened leaves the programs of others alone', async () => {
    const terminal = await client.attach(await client.card());
    // The status is 0 only if `sleep` ran to its end, while a signal would give another number.
    // The typed line shows `slept:$?` and does not match.
    terminal.type('sleep 0.8; echo slept:$?\r');
    await pause(300);
    // This card is never attached. Deleting it has to end nothing, least of all the session in
    // which `sleep` is running.
    const { workspace, node } = await client.card();
    await client.change(workspace, { kind: 'deleteNodes', nodes: [node] });
    await until('the program', () => terminal.text.includes('slept:0'));
  });

  test('Ctrl+C ends a flood at once', async () => {
    const terminal = await client.attach(await client.card());
    terminal.type(`yes a line of a flood that goes on and on\r`);
    await pause(500);
    const { bytes } = terminal;
    terminal.type('\x03');
    // The word comes only after what was still under way from the flood, so the difference in
    // bytes below covers all that arrived after Ctrl+C.
    await does(terminal, 'true');
    expect(terminal.bytes - bytes).toBeLessThan(5_000_000); // half a second of it; the benchmark holds the narrow bar
  });
});

test('a later engine finds the sessions with their lines', async () => {
  const engine = await new TestEngine({ SHELL: '/bin/sh' }).start();
  try {
    const client = await engine.connect();
    const card = await client.card();
    const before = await client.attach(card, 80, 24);
    // Prints 199 zeros and a 7. At 80 columns they fill three rows, of 80, 80 and 40, which the
    // history has to give back as one line.
    await does(before, `printf '%0200d\\n' 7`);
    // Fifty lines do not fit into 24 rows, so the first ones have to come from what scrolled away,
    // with their red kept. The shell's id is saved for comparison after the restart.
    await does(before, `printf '\\033[31m'; seq -f 'old %g' 50; echo $$ >${join(engine.folder, 'pid')}`);
    // SIGKILL leaves the engine no time to save or close anything, so the new one has to find the
    // session by itself.
    await engine.stop('SIGKILL');
    await engine.start();
    const later = await engine.connect();
    const after = await later.attach(card, 80, 24);
    await until('the screen', () => after.text.includes('old 50'));
    // The same process id proves that this is the old shell and not a new one with the old text.
    await does(after, `[ $$ = $(cat ${join(engine.folder, 'pid')}) ] && echo same''shell`);
    expect(after.text).toContain('sameshell');
    const history = async () => (await later.ask<{ text: string }>('terminal.history', { ...card, lines: 3000 })).text;
    await expect.poll(async () => (await history()).trimEnd().split('\n').at(-1)).toMatch(/[#$]$/); // its prompt is back
    const text = await history();
    expect(text).toMatch(/\x1b\[31m.*old 1\nold 2\n/);
    expect(text).toMatch(/^([#$] )?0{199}7$/m); // a line that wraps is one line; the prompt may come after what was typed
    const { line } = await later.ask<{ line: string }>('terminal.resumeCommand', card);
    const beside = await later.attach(await later.card({ command: line }), 80, 24);
    await until('the same screen in another terminal', () => beside.text.includes('sameshell'));
    // Switches to the alternate screen, as full-screen programs do. While it is on, the history is
    // told as empty.
    await does(after, 'printf "\\033[?1049h"');
    expect(await later.ask('terminal.history', { ...card, lines: 3000 })).toEqual({ text: '' });
  } finally {
    await engine.dispose();
  }
});

test('what is typed before the session has drawn reaches its program, and ends nothing else', async () => {
  const engine = await new TestEngine({ SHELL: '/bin/sh' }).start();
  try {
    const client = await engine.connect();
    const card = await client.card();
    await does(await client.attach(card), 'true');
    for (let round = 0; round < 3; round++) {
      const again = await client.attach(card);
      // Typed right after attaching, without a wait for the screen. `cat` then holds the terminal
      // until the Ctrl+C of the next viewer, and the round number keeps words of earlier rounds
      // from matching.
      again.type(`clear; echo lis''tens${round}; cat > /dev/null\r`);
      await until('the program', () => again.text.includes(`listens${round}`));
      const last = await client.attach(card);
      // Sent at once as well. It has to interrupt `cat` and not the viewer that is just being
      // opened, whose exit therefore stays null.
      last.type('\x03');
      await until('the interruption', () => last.text.includes('^C'));
      expect(last.exit).toBeNull();
    }
  } finally {
    await engine.dispose();
  }
});

test('a card that is deleted while its agent starts leaves no session behind', async () => {
  const home = mkdtempSync('/tmp/kh-');
  // Bash reads this file as it starts as a login shell and waits there until `deleted` exists.
  // That holds the start open for as long as the test needs.
  writeFileSync(join(home, '.bash_profile'), 'until test -f ~/deleted; do sleep 0.1; done\n');
  const engine = await new TestEngine({ SHELL: '/bin/bash', HOME: home }).start();
  try {
    const client = await engine.connect();
    const card = await client.card({ agent: 'claude', continueLast: true });
    // The refusal comes while the test is busy with other steps. Caught here it becomes a plain
    // value to check later, not an unhandled rejection.
    const attached = client.attach(card).catch((refusal: unknown) => refusal);
    await pause(200);
    await client.change(card.workspace, { kind: 'deleteNodes', nodes: [card.node] });
    // Lets the shell go on, and only after the card is gone, so the engine has to notice the
    // deletion in the middle of the start.
    writeFileSync(join(home, 'deleted'), '');
    expect(await attached).toMatchObject({ code: 'refused' });
    const { sessions } = await client.ask('sessions.list', { target: { kind: 'local' } });
    expect(sessions).toEqual([]);
  } finally {
    await engine.dispose();
    rmSync(home, { recursive: true });
  }
});

test('a folder cannot pass for another session by its name', async () => {
  const engine = await new TestEngine({ SHELL: '/bin/sh' }).start();
  try {
    const client = await engine.connect();
    // The line break and the tabs make the path look like a further row in a table of sessions. A
    // list split at these characters would show a second session with a false title.
    const inside = join(engine.folder, 'a\nours\t11\t/dev/pts/0\t%9\t$9\t1\tfalsa\tsh\t1\t\t');
    mkdirSync(inside, { recursive: true });
    const terminal = await client.attach(await client.card({ title: 'Loja' }));
    // The patterns spare typing the line break and the tabs, which the shell would act on as keys.
    await does(terminal, `cd '${engine.folder}'/a*/dev/pts/*`);
    const { sessions } = await client.ask('sessions.list', { target: { kind: 'local' } });
    // The list has to match in length too, so exactly one session may be told.
    expect(sessions).toMatchObject([{ title: 'Loja' }]);
  } finally {
    await engine.dispose();
  }
});

test('a program that ends while nobody looks leaves the next terminal alone', async () => {
  const engine = await new TestEngine({ SHELL: '/bin/sh' }).start();
  try {
    const client = await engine.connect();
    const { channel } = await client.attach(await client.card({ command: 'sleep 0.2' }));
    await client.ask('terminal.detach', { channel });
    await pause(500);
    await does(await client.attach(await client.card()), 'true');
  } finally {
    await engine.dispose();
  }
});

/** A server of tmux ends with its last session. What asks it for another one in that moment gets this answer. */
const ENDING = `#!/bin/sh
case "$*" in *new-session*)
  if mkdir "$0.asked" 2>/dev/null; then
    echo 'server exited unexpectedly' >&2
    exit 1
  fi
esac
PATH=\${PATH#*:} exec tmux "$@"
`;

test('a terminal opens also in the moment in which the last other one ends', async () => {
  const programs = mkdtempSync('/tmp/kp-');
  // Goes first on the path. Its first `new-session` fails, with the folder `tmux.asked` made as
  // the mark; later calls drop this folder from the path and run the real tmux.
  writeFileSync(join(programs, 'tmux'), ENDING, { mode: 0o755 });
  const engine = await new TestEngine({ SHELL: '/bin/sh', PATH: `${programs}:${process.env.PATH}` }).start();
  try {
    const client = await engine.connect();
    await does(await client.attach(await client.card()), 'true');
    // Shows that the failure did take place, so the terminal above opened in spite of it.
    expect(existsSync(join(programs, 'tmux.asked'))).toBe(true);
  } finally {
    await engine.dispose();
    rmSync(programs, { recursive: true });
  }
});
