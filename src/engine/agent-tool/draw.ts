// `kest draw`: agents read and draw on the whiteboards of their own workspace.

import { DRAW_OPS, type DrawOp } from '../../shared/drawings.ts';
import { fieldsOf } from '../../shared/validate.ts';
import type { Node } from '../../shared/workspace.ts';
import type { WindowCalls } from '../window-calls.ts';
import type { Workspaces } from '../workspaces/index.ts';
import type { KestCall, KestSubject } from './kest.ts';

const HELP = `usage: kest draw COMMAND [--card ID] [CONTENT]

  list              the drawings of this workspace
  read              the elements of a drawing, as JSON
  add ELEMENTS      new elements; prints their ids
  update ELEMENTS   changes elements: each has an "id" and the fields to change
  remove ID…        deletes elements
  diagram TEXT      draws a Mermaid diagram below what is there; prints the ids
  image             the drawing as a PNG: kest draw image > drawing.png

--card may be left out when the workspace has one drawing. CONTENT is one argument; - reads it from the standard input.

ELEMENTS is a JSON list. An element has a "type" (rectangle, ellipse, diamond, text, arrow, line), "x", "y", "w", "h", and
may have a "text", a "color" and a "background" (#rrggbb). Arrows and lines join elements with "from" and "to"; elements of
the same list can be named by an "id" of your own:

  kest draw add '[{"id":"a","type":"rectangle","x":0,"y":0,"w":160,"h":70,"text":"API"},
    {"id":"b","type":"ellipse","x":280,"y":0,"w":160,"h":70,"text":"Queue"},{"type":"arrow","from":"a","to":"b"}]'`;

const NO_DRAWING = 'this workspace has no drawing; the person can make one with the Draw tool';

/**
 * The list is widened to plain strings, as its includes would otherwise accept nothing but a
 * DrawOp.
 */
const isOp = (word: string | undefined): word is DrawOp => (DRAW_OPS as readonly (string | undefined)[]).includes(word);

export function drawSubject(workspaces: Pick<Workspaces, 'find'>, agents: WindowCalls): KestSubject {
  // A workspace that is not found counts as one without drawings.
  const drawingsOf = (call: KestCall): readonly Node[] =>
    workspaces.find(call.workspace)?.nodes.filter(({ kind }) => kind === 'draw') ?? [];
  return {
    name: 'draw',
    summary: 'read and draw on the whiteboards of this workspace',
    async run(call) {
      const { op, card, rest } = parsed(call.args);
      // Help needs no drawing, so it is answered first. Behind a command, --help counts only as
      // the sole word: "add --help" prints the help, "add x --help" does not.
      if (op === undefined || /^(help|-h|--help)$/.test(op) || rest.join() === '--help') return HELP;
      const drawings = drawingsOf(call);
      // Answered before a drawing is chosen, so it works with none or with several, and --card
      // makes no difference to it.
      if (op === 'list') return drawings.map(({ id, title }) => `${id}  ${title || 'Draw'}`).join('\n') || NO_DRAWING;
      if (!isOp(op)) throw new Error(`there is no command "${op}"\n\n${HELP}`);
      // Content is read and checked before the drawing is chosen, so bad content is reported
      // first.
      const args = await argsOf(op, rest, call);
      const { id: node, draw } = chosen(drawings, card);
      const look = draw?.look ?? 'sketch';
      const answer = await agents.ask({ workspace: call.workspace, node, look, op, args }, call.signal);
      // What is read is spread over lines, indented by one space; other answers stay on one line.
      if (op !== 'image') return JSON.stringify(answer, null, op === 'read' ? 1 : 0);
      // The picture goes out as bytes: a string would get a line end added by kestTool, which
      // would change the file.
      return Buffer.from(String(fieldsOf(answer).png), 'base64');
    },
  };
}

interface Parsed {
  readonly op: string | undefined;
  readonly card: string | null;
  readonly rest: readonly string[];
}

/**
 * The first --card is taken out together with the word behind it, wherever it stands: "read --card
 * ab12" gives the op "read", the card "ab12" and an empty rest.
 */
function parsed(args: readonly string[]): Parsed {
  const at = args.indexOf('--card');
  const [op, ...rest] = at < 0 ? args : args.toSpliced(at, 2);
  // A --card with nothing behind it becomes '', not null, so that it matches no drawing instead of
  // falling back to the only one.
  return { op, card: at < 0 ? null : (args[at + 1] ?? ''), rest };
}

function chosen(drawings: readonly Node[], card: string | null): Node {
  if (drawings.length === 0) throw new Error(NO_DRAWING);
  // The start of an id is enough from four characters on; a shorter one matches nothing. Without
  // --card all drawings stay, which settles the choice only when there is one.
  const found = card === null ? drawings : drawings.filter(({ id }) => card.length >= 4 && id.startsWith(card));
  if (found.length === 1) return found[0]!;
  const names = drawings.map(({ id, title }) => `  ${id}  ${title || 'Draw'}`).join('\n');
  throw new Error(`${found.length === 0 ? 'no drawing has this id' : 'which drawing? Name it with --card'}:\n${names}`);
}

async function argsOf(op: DrawOp, rest: readonly string[], call: KestCall): Promise<object> {
  if (op === 'read' || op === 'image') {
    if (rest.length > 0) throw new Error(`${op} prints to the standard output, and takes no "${rest.join(' ')}"`);
    return {};
  }
  if (op === 'remove') {
    if (rest.length === 0) throw new Error('remove needs the ids of elements');
    return { ids: rest };
  }
  // Words are joined by spaces, so a text without quotes arrives whole, though runs of blanks
  // between its words shrink to one.
  const content = rest.length === 1 && rest[0] === '-' ? await call.input() : rest.join(' ');
  if (content.trim() === '') throw new Error(`${op} needs its content: see kest draw`);
  if (op === 'diagram') return { text: content };
  let elements: unknown;
  try {
    elements = JSON.parse(content);
  } catch (error) {
    throw new Error(`the elements are no JSON: ${(error as Error).message}`, { cause: error });
  }
  // A single object is taken as a list of one; null or a bare number fails the check below.
  const list = Array.isArray(elements) ? elements : [elements];
  if (!list.every((element) => typeof element === 'object' && element !== null)) {
    throw new Error('the elements must be a JSON list of objects');
  }
  return { elements: list };
}
