// The same where Windows runs: its shells want a script of their own beside the one that Git's shell finds.
import { writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { WithTools } from '../agents/agent-starts.ts';
import { pathOf } from '../startable.ts';
import { terminalEnvironment } from '../terminals/environment.ts';
import { ProgramFolder } from './program-folder.ts';

/**
 * The Node that runs this has no console, and one that it would share is not given to it: it takes its parent's. Pipes and
 * files it gets as any program does. Runs before the program in a process of its own, and may use nothing from outside it.
 */
function useConsole(): void {
  const { fstatSync, openSync } = require('node:fs') as typeof import('node:fs');
  const { createRequire } = require('node:module') as typeof import('node:module');
  const { isatty, WriteStream } = require('node:tty') as typeof import('node:tty');
  try {
    for (const [fd, name] of Object.entries({ 1: 'stdout', 2: 'stderr' })) {
      if (!fstatSync(Number(fd)).isCharacterDevice() || isatty(Number(fd))) continue;
      const { load } = createRequire(process.execPath)('koffi') as typeof import('koffi');
      load('kernel32.dll').func('bool __stdcall AttachConsole(uint32_t process)')(0xffffffff);
      Object.defineProperty(process, name, { value: new WriteStream(openSync('\\\\.\\CONOUT$', 'r+')) });
    }
  } catch {
    // there is none, so nobody reads what it prints
  }
}

export class WindowsProgramFolder extends ProgramFolder {
  override write(name: string, [node = '', ...line]: readonly string[]): void {
    const before = join(this.path, 'console.cjs');
    const whole = [node, '--require', before, ...line];
    super.write(name, whole);
    writeFileSync(before, `(${useConsole.toString()})();\n`);
    writeFileSync(join(this.path, `${name}.cmd`), `@${whole.map(inScript).join(' ')} %*\r\n`);
  }

  /** No start-up files stand between. */
  override with(command: readonly string[]): WithTools {
    const [name, folders] = pathOf(terminalEnvironment(process.env));
    return { command, env: { [name]: this.path + delimiter + folders } };
  }
}

/** Scripts are read in an old alphabet, and what a path has of other letters is most likely the person's name. */
function inScript(word: string): string {
  const { LOCALAPPDATA: own = '' } = process.env;
  const isInside = own !== '' && word.startsWith(own);
  return `"${isInside ? '%LOCALAPPDATA%' : ''}${word.slice(isInside ? own.length : 0).replaceAll('%', '%%')}"`;
}
