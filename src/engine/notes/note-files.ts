// Every note lies as a markdown file in the engine's folder too, named by its card: programs can read it there, and what
// they change in it reaches the card. The file of a deleted note goes to the trash under a name that can be read.

import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  watch,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { changeNode } from '../../shared/draft.ts';
import { attempt, report } from '../../shared/report.ts';
import { joined } from '../../shared/text-changes.ts';
import type { Node, NoteSpec } from '../../shared/workspace.ts';

import { told } from '../method.ts';
import { readableName } from '../readable-name.ts';
import type { WorkspaceChange, Workspaces } from '../workspaces/index.ts';

type Note = Node & { readonly note: NoteSpec };

export interface NoteFilesOptions {
  readonly workspaces: Workspaces;
  /** The engine's folder of data. */
  readonly folder: string;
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
/** A full disk may have room again; on Windows nobody changes a file that another program has open. */
const AGAIN_MS = 3000;
/** A larger text did not come from a note. */
const MOST_BYTES = 1_000_000;

/** Notes from outside have a file of their own somewhere else. */
const isOurs = (node: Node | undefined): node is Note => node?.note !== undefined && !node.note.outside;

const nameOf = ({ title }: Node, text: string): string => {
  const line = /\S.*/.exec(text)?.[0] ?? '';
  return `${readableName(title || line)}${ENDING}`;
};

export class NoteFiles {
  private readonly options: NoteFilesOptions;
  private readonly folder: string;
  private readonly settling = new Map<string, NodeJS.Timeout>();
  /** The note whose text was just read from its file. */
  private taking: string | null = null;
  /** Notes whose files could not take a newer text yet, with the text that both last had. */
  private readonly late = new Map<string, string>();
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
    this.late.delete(node.id);
    const path = this.pathOf(node.id);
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
      const before = texts.get(node.id);
      if (isOurs(node) && before !== node.note.text && node.id !== this.taking) this.write(node, before);
    }
    for (const node of gone) if (!this.options.isClosed(node.id)) this.remove(node);
  }

  /**
   * Whole or not at all: another program may be reading it. What one has written since the text was as `before` joins the new
   * one, and comes to the card as soon as the file is looked at.
   */
  private write({ id, note }: Note, before = note.text): void {
    const path = this.pathOf(id);
    const base = this.late.get(id) ?? before;
    this.late.set(id, base);
    try {
      const there = existsSync(path) ? readFileSync(path, 'utf8') : base;
      const text = (there !== base && joined(base, note.text, there)) || note.text;
      writeFileSync(`${path}.new`, text, { mode: 0o600 });
      renameSync(`${path}.new`, path);
      this.late.delete(id);
    } catch (error) {
      this.stirred(id + ENDING, AGAIN_MS);
      // an older text would come back into the card after a restart, as if another program had written it
      for (const old of [`${path}.new`, path]) rmSync(old, { force: true, recursive: true });
      throw error;
    }
  }

  private writeAgain(note: Note): void {
    try {
      this.write(note);
    } catch {
      // it was told the first time
    }
  }

  private stirred(name: string, settle = SETTLE_MS): void {
    if (!name.endsWith(ENDING)) return;
    clearTimeout(this.settling.get(name));
    const settled = (): void => {
      this.settling.delete(name);
      attempt(() => this.take(name.slice(0, -ENDING.length)));
    };
    this.settling.set(name, setTimeout(settled, settle).unref());
  }

  private take(id: string): void {
    const { workspaces } = this.options;
    const workspace = workspaces.workspaceOf(id);
    const node = workspace === null ? undefined : workspaces.node(workspace, id);
    if (workspace === null || !isOurs(node)) return;
    if (this.late.has(id)) return this.writeAgain(node);
    const file = statSync(this.pathOf(id), { throwIfNoEntry: false });
    if (!file?.isFile() || file.size > MOST_BYTES) return;
    const text = readFileSync(this.pathOf(id), 'utf8');
    if (text === node.note.text) return;
    this.taking = id;
    try {
      workspaces.change(workspace, (draft) =>
        changeNode(draft, id, (now) => ({ ...now, note: { ...node.note, text } })),
      );
    } finally {
      this.taking = null;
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
