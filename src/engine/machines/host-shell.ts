// Scripts that run on a server. Their arguments come over the standard input, behind which the script's own input follows:
// there they may be many, and any bytes at all.
import type { ChildProcess } from 'node:child_process';
import { Transform, type Readable } from 'node:stream';
import { outputOf, type Output, type OutputOptions } from '../child-output.ts';
import { toBytes } from '../path-bytes.ts';
import { told } from '../method.ts';
import { quoted } from '../quoted.ts';
import { refusedSession } from './failures.ts';
import type { RemoteMachine } from './host.ts';

/** The first line of the input becomes the arguments. `read` takes no byte beyond it. */
export const READ_ARGUMENTS = `LC_ALL=C; export LC_ALL; n='\n'; IFS= read -r a; eval "set -- $a"; unset a n`;

export const argumentLine = (args: readonly string[]): Buffer =>
  toBytes(`${args.map((argument) => quoted(argument).replaceAll('\n', `'"$n"'`)).join(' ')}\n`);

/** Start-up files of the shell there may print something before it. */
const MARK = 0x1e;
/** How ssh itself ends. */
const LOST = 255;

export interface ScriptOptions extends OutputOptions {
  /** It may take minutes. */
  readonly long?: boolean;
}

export class HostShell {
  private readonly machine: Pick<RemoteMachine, 'start'>;

  constructor(machine: Pick<RemoteMachine, 'start'>) {
    this.machine = machine;
  }

  /** What it prints begins behind the mark: see `behindMark`. */
  async start(script: string, args: readonly string[], long = true): Promise<ChildProcess> {
    const text = `printf '\\036'; ${READ_ARGUMENTS}\n${script}`;
    const child = await this.machine.start(['sh', '-c', text, 'sh'], { long });
    child.stdin!.on('error', () => {}); // how it ended tells more
    child.stdin!.write(argumentLine(args));
    return child;
  }

  async run(script: string, args: readonly string[], options: ScriptOptions = {}): Promise<Output> {
    const child = await this.start(script, args, options.long ?? false);
    const output = await outputOf(child, options);
    const mark = output.stdout.indexOf(MARK);
    if (mark < 0 || output.code === LOST) {
      throw refusedSession(output.stderr) ?? told('unreachable', 'A conexão com o servidor caiu.');
    }
    return { ...output, stdout: output.stdout.subarray(mark + 1) };
  }
}

export function behindMark(stream: Readable): Readable {
  let found = false;
  const rest = new Transform({
    transform(piece: Buffer, _, done) {
      if (found) return done(null, piece);
      const mark = piece.indexOf(MARK);
      found = mark >= 0;
      return found ? done(null, piece.subarray(mark + 1)) : done();
    },
  });
  stream.on('error', (error) => rest.destroy(error));
  return stream.pipe(rest);
}
