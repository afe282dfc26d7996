// `kest`, the program with which agents use what stands on the canvas: `kest SUBJECT …`. Each subject is a file of its own.
import { fieldsOf } from '../../shared/validate.ts';
import { inEnglish } from '../in-english.ts';
import { base64, type AgentTool, type ToolCall } from './agent-tools.ts';

/** An agent's `kest SUBJECT …`, without these two words. */
export interface KestCall {
  readonly args: readonly string[];
  /** The agent's card. */
  readonly card: string;
  /** The workspace that it lies in. */
  readonly workspace: string;
  readonly cwd: string;
  readonly signal: AbortSignal;
  /** All that the command is given on its standard input. */
  input(): Promise<string>;
}

/** What a command prints, and the code that it ends with. */
export interface Outcome {
  readonly out: string | Uint8Array;
  readonly err?: string;
  readonly code: number;
}

type Answer = string | Uint8Array | Outcome;

export interface KestSubject {
  readonly name: string;
  /** What it is for, in one line: `kest` alone shows it. */
  readonly summary: string;
  /** The person is asked before it does anything for an agent on a server. */
  readonly asksAfar?: true;
  /** Answers what the command prints; what it throws is told to the agent and fails the command. */
  run(call: KestCall): Promise<Answer>;
}

/** `workspaceOf`: the workspace of a card, null when the card is gone. */
export function kestTool(subjects: readonly KestSubject[], workspaceOf: (card: string) => string | null): AgentTool {
  const width = Math.max(...subjects.map(({ name }) => name.length));
  const helpFor = ({ isAfar }: ToolCall): string => {
    const usable = subjects.filter(({ asksAfar }) => asksAfar || !isAfar);
    const lines = usable.map(({ name, summary }) => `  ${name.padEnd(width)}  ${summary}`);
    return ['usage: kest SUBJECT …', ...lines].join('\n');
  };

  const answer = (call: ToolCall): Promise<Answer> | string => {
    const [name, ...args] = call.args;
    if (name === undefined || /^(help|-h|--help)$/.test(name)) return helpFor(call);
    const subject = subjects.find((one) => one.name === name);
    if (!subject) throw new Error(`there is no "${name}"\n${helpFor(call)}`);
    if (call.isAfar && !subject.asksAfar)
      throw new Error(`"kest ${name}" works only for agents on the person's computer`);
    const workspace = workspaceOf(call.card);
    if (workspace === null) throw new Error('the card of this agent is closed');
    const { card, cwd, signal } = call;
    return subject.run({ args, card, workspace, cwd, signal, input: () => inputOf(call) });
  };

  return async (call) => {
    try {
      const { out, err = '', code } = outcomeOf(await answer(call));
      call.send({ out: base64(wholeLines(out)) });
      call.send({ err: base64(wholeLines(err)) });
      call.send({ exit: code });
    } catch (error) {
      call.send({ err: base64(`kest: ${inEnglish(error)}\n`) });
      call.send({ exit: 1 });
    }
    return true;
  };
}

const outcomeOf = (answer: Answer): Outcome =>
  typeof answer === 'string' || answer instanceof Uint8Array ? { out: answer, code: 0 } : answer;

const wholeLines = (said: string | Uint8Array): string | Uint8Array =>
  typeof said !== 'string' || said === '' || said.endsWith('\n') ? said : `${said}\n`;

function inputOf({ lines, send, signal }: ToolCall): Promise<string> {
  const pieces: Buffer[] = [];
  return new Promise((resolve) => {
    const end = (): void => resolve(Buffer.concat(pieces).toString());
    signal.addEventListener('abort', end, { once: true });
    lines.on('line', (text: string) => {
      const { in: bytes, end: isEnd } = fieldsOf(JSON.parse(text));
      if (typeof bytes === 'string') pieces.push(Buffer.from(bytes, 'base64'));
      if (isEnd) end();
      else send({ reads: true });
    });
    send({ reads: true });
  });
}
