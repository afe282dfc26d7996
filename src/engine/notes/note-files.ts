// Every note lies as a markdown file in the engine's folder too, named by its card: programs can read it there, and what
// they change in it joins what the person writes in the card, who can take back what they delete. The file of a deleted note
// goes to the trash under a name that can be read.

import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  watch,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { changeNode, type Draft } from '../../shared/draft.ts';
import { attempt, report } from '../../shared/report.ts';
import { joined, takesAway } from '../../shared/text-changes.ts';
import type { Node, NoteSpec } from '../../shared/workspace.ts';

import { isFull } from '../database.ts';
import { told } from '../method.ts';
import { readableName } from '../readable-name.ts';
import type { WorkspaceChange, Workspaces } from '../workspaces/index.ts';
import { KnownTexts } from './known-texts.ts';

type Note = Node & { readonly note: NoteSpec };

export interface NoteFilesOptions {
  readonly workspaces: Workspaces;
  /** The engine's folder of data. */
  readonly folder: string;
  /** When an engine last stored something, before this one began: what was written in the files since is not in the cards. */
  readonly storedAt: number;
  /** Whether the history keeps the closed card. */
  readonly isClosed: (card: string) => boolean;
  /** Moves a file to the trash; answers what went wrong, if anything did. */
  readonly trash: (path: string) => Promise<string | null>;
}

const ENDING = '.md';
/** Other files in the folder are not ours to delete. */
const OWN_NAME = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\.md$/;
/** Programs write a file in several steps. */
const SETTLE_MS = 300;
/** Who writes without a pause is not kept waiting for one. */
const LONGEST_MS = 1000;
/** A full disk may have room again; on Windows nobody changes a file that another program has open. */
const AGAIN_MS = 3000;
/** A larger text did not come from a note. */
const MOST_BYTES = 8_000_000;

/** Notes from outside have a file of their own somewhere else. */
const isOurs = (node: Node | undefined): node is Note => node?.note !== undefined && !node.note.outside;

const nameOf = ({ title }: Node, text: string): string => {
  const line = /\S.*/.exec(text)?.[0] ?? '';
  return `${readableName(title || line)}${ENDING}`;
};

export class NoteFiles {
  private readonly options: NoteFilesOptions;
  private readonly folder: string;
  private readonly settling = new Map<string, { readonly since: number; timer: NodeJS.Timeout }>();
  /** Whatever else a file says is by another program. */
  private readonly known = new KnownTexts();
  /** One after the other: each takes a process, and all notes may go at once. */
  private trashing: Promise<void> = Promise.resolve();

  constructor(options: NoteFilesOptions) {
    const { workspaces, folder } = options;
    this.options = options;
    this.folder = join(folder, 'notes');
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    workspaces.changed.on((change) => this.follow(change));
    workspaces.listed.on(() => this.tidy());
    // where files cannot be watched, their notes can still be written in the window
    attempt(() =>
      watch(this.folder, { persistent: false }, (_, name) => name && this.stirred(name)).on('error', report),
    );
    // agents go on while no engine runs; but a power failure may leave a file empty
    for (const name of readdirSync(this.folder).filter((one) => OWN_NAME.test(one))) {
      const { mtimeMs, size } = statSync(join(this.folder, name));
      if (mtimeMs > options.storedAt && size > 0) this.stirred(name);
    }
  }

  /** Where the note's file lies, for programs that open it. */
  locate(node: Node): object {
    if (!isOurs(node)) throw told('missing', 'Este cartão não tem um arquivo aqui.');
    const path = this.pathOf(node.id);
    if (!existsSync(path)) this.write(node);
    return { path, name: nameOf(node, node.note.text), kind: 'other', size: statSync(path).size, exists: true };
  }

  /** The note will not come back to a canvas. */
  remove(node: Node): void {
    if (!isOurs(node)) return;
    const path = this.pathOf(node.id);
    this.known.forget(node.id);
    if (node.note.text.trim() === '') return rmSync(path, { force: true });
    const gone = this.freePath('deleted', nameOf(node, node.note.text));
    writeFileSync(gone, node.note.text, { mode: 0o600 });
    const told = (problem: string | null): void => {
      if (problem !== null) report(new Error(`a nota ficou em ${gone}: ${problem}`));
    };
    this.trashing = this.trashing.then(() => this.options.trash(gone).then(told).catch(report));
    rmSync(path, { force: true });
  }

  /** A text that is too long for its card, also for one that is no note. Only the person deletes its file. */
  keepText(card: Node, text: string): string {
    const path = this.freePath('long', nameOf(card, text));
    writeFileSync(path, text, { mode: 0o600, flush: true }); // before the card lets go of it
    return path;
  }

  /** The engine ends. The next one would take what was just written for older than the cards. */
  settle(): void {
    for (const name of [...this.settling.keys()]) this.settled(name);
  }

  private pathOf(id: string): string {
    return join(this.folder, id + ENDING);
  }

  private freePath(inside: string, name: string): string {
    const folder = join(this.folder, inside);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    let path = join(folder, name);
    for (let turn = 2; existsSync(path); turn++)
      path = join(folder, `${name.slice(0, -ENDING.length)} ${turn}${ENDING}`);
    return path;
  }

  private follow({ before, after, gone }: WorkspaceChange): void {
    const texts = new Map(before.nodes.filter(isOurs).map((node) => [node.id, node.note.text]));
    for (const node of after.nodes) {
      const text = texts.get(node.id);
      if (isOurs(node) && text !== node.note.text) this.keep(node, text);
    }
    for (const node of gone) if (!this.options.isClosed(node.id)) this.remove(node);
  }

  /**
   * `before`: what the card said until now, if it was there. What another program has just written waits to be joined with it,
   * and what one has written while the card was closed.
   */
  private keep(node: Note, before: string | undefined): void {
    const name = node.id + ENDING;
    const there = this.read(node.id);
    // a file that nobody has touched since the engine began may only be older than its card, after a crash
    const isNews = before === undefined ? there !== '' : this.settling.has(name);
    const known = this.known.last(node.id) ?? (isNews ? (before ?? node.note.text) : undefined);
    if (there === null || known === undefined || there === known) return this.write(node, there);
    if (this.known.last(node.id) === undefined) this.known.found(node.id, known);
    this.stirred(name);
  }

  /** `there`: what the file says now. */
  private write({ id, note }: Note, there: string | null = null): void {
    if (there !== note.text) this.fill(id, Buffer.from(note.text), there === null ? 'w' : 'r+');
    this.known.wrote(id, note.text);
  }

  /** It stays the same file: a program may go on writing at its end for minutes. */
  private fill(id: string, bytes: Buffer, flag: 'w' | 'r+'): void {
    const path = this.pathOf(id);
    try {
      writeFileSync(path, bytes, { flag, mode: 0o600 });
      truncateSync(path, bytes.length); // not before: whoever reads it meanwhile finds a text
    } catch (error) {
      this.stirred(id + ENDING, AGAIN_MS);
      rmSync(path, { force: true, recursive: true }); // half of it would come into the card, as if a program had written it
      throw error;
    }
  }

  /** With the line ends that notes have. */
  private read(id: string): string | null {
    const path = this.pathOf(id);
    const file = statSync(path, { throwIfNoEntry: false });
    if (!file?.isFile() || file.size > MOST_BYTES) return null;
    return readFileSync(path, 'utf8').replace(/\r\n?/g, '\n');
  }

  private stirred(name: string, settle = SETTLE_MS): void {
    if (!name.endsWith(ENDING)) return;
    const now = performance.now();
    const { since, timer } = this.settling.get(name) ?? { since: now };
    clearTimeout(timer);
    const wait = Math.max(0, Math.min(settle, since + Math.max(settle, LONGEST_MS) - now));
    this.settling.set(name, { since, timer: setTimeout(() => this.settled(name), wait).unref() });
  }

  private settled(name: string): void {
    clearTimeout(this.settling.get(name)?.timer);
    this.settling.delete(name);
    attempt(() => this.take(name.slice(0, -ENDING.length)));
  }

  private take(id: string): void {
    const { workspaces } = this.options;
    const workspace = workspaces.workspaceOf(id);
    const node = workspace === null ? undefined : workspaces.node(workspace, id);
    if (workspace === null || !isOurs(node)) return;
    const there = this.read(id);
    const { text: written } = node.note;
    const last = this.known.last(id);
    if (there === null || there === last) {
      if (last !== undefined && last !== written) this.write(node, there); // it could not take the newest text before
      return;
    }
    const text = joined(this.known.origin(id, there) ?? written, written, there);
    const forget = this.known.found(id, text === written ? written : there);
    if (text === written) return this.write(node, there);
    const edit = (draft: Draft): void => changeNode(draft, id, (now) => ({ ...now, note: { ...node.note, text } }));
    try {
      if (takesAway(written, text)) workspaces.step(workspace, 'edit', edit);
      else workspaces.change(workspace, edit);
    } catch (error) {
      forget(); // else the card's next text would take the place of what the program has written
      if (!isFull(error)) throw error;
      this.stirred(id + ENDING, AGAIN_MS);
    }
  }

  /** The notes of a deleted workspace lie in the trash with the rest of it. */
  private tidy(): void {
    const { workspaces, isClosed } = this.options;
    for (const name of readdirSync(this.folder)) {
      const id = name.slice(0, -ENDING.length);
      if (!OWN_NAME.test(name) || workspaces.workspaceOf(id) !== null || isClosed(id)) continue;
      rmSync(join(this.folder, name), { force: true });
    }
  }
}
