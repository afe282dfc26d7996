// What the window asks about files, here and on servers.
import { parseFileRef } from '../../shared/files.ts';
import { listOf, oneOf, optional, recordOf } from '../../shared/record.ts';
import { parseTarget, type Target } from '../../shared/target.ts';
import { bool, obj, optStr, str, strings } from '../../shared/validate.ts';
import type { Node } from '../../shared/workspace.ts';
import { Turns } from '../gate.ts';
import { method, params, type EngineArea, type Events } from '../method.ts';
import { Copies } from './copies.ts';
import type { Base } from './disk.ts';
import { mustBeAbsolute, type Disks } from './disks.ts';
import type { FileDrafts } from './drafts.ts';
import { filesList } from './listings.ts';
import { deleteItems, makeItem, moveItem, renameItem } from './operations.ts';
import { folderPlaces } from './places.ts';
import { refused } from './problems.ts';
import { writeText } from './text-format.ts';
import { trashItems } from './trash-items.ts';
import { Watches } from './watches.ts';

const FEATURES = ['files', 'files.write', 'files.watch', 'files.drafts', 'copyProgress', 'dropsFolder'];

/**
 * What the area takes from the rest of the engine. Parsing and the choice of disk happen here; the
 * disks, drafts and cards belong to others.
 */
export interface FileAreaOptions {
  readonly disks: Disks;
  readonly drafts: FileDrafts;
  readonly events: Events;
  readonly env: Readonly<Record<string, string | undefined>>;
  /**
   * Undefined for a card that is not there, which `files.toTerminal` answers with a refusal.
   */
  node(workspace: string, node: string): Node | undefined;
  /** A file of this computer was written by the window. */
  written(path: string, size: number): void;
}

/**
 * Spread into the parameters of each method that works on a machine, so `target` is read in the
 * same way everywhere.
 */
const WHERE = { target: parseTarget };
const CARD = { workspace: str, node: str };

/**
 * One parser for each operation, under the name that `op` carries. A new operation needs an entry
 * here, its name in `parseKind` and a case in `operate`.
 */
const OPERATIONS = {
  rename: recordOf({ ...WHERE, path: str, name: str }),
  mkdir: recordOf({ ...WHERE, folder: str, name: str }),
  touch: recordOf({ ...WHERE, folder: str, name: str }),
  trash: recordOf({ ...WHERE, paths: strings }),
  delete: recordOf({ ...WHERE, paths: strings }),
  move: recordOf({ ...WHERE, path: str, into: str, name: str }),
};

type Operations = typeof OPERATIONS;
/**
 * Makes one record for each operation and joins them into a union, so that `op` tells TypeScript
 * which fields are there: with "rename" come `target`, `path` and `name`, with "mkdir" `target`,
 * `folder` and `name`.
 */
type Operation = { [K in keyof Operations]: { op: K } & ReturnType<Operations[K]> }[keyof Operations];

const parseKind = oneOf('rename', 'mkdir', 'touch', 'trash', 'delete', 'move');

/**
 * `op` is read first because it decides which other fields are needed: "touch" goes on to the
 * parser that wants `folder` and `name`. An unknown name fails before it can be looked up in
 * `OPERATIONS`. The cast is there because TypeScript does not connect `op` with the result of its
 * own parser.
 */
function parseOperation(value: unknown): Operation {
  const op = parseKind(obj(value, 'params').op, 'params.op');
  return { op, ...OPERATIONS[op](value, 'params') } as Operation;
}

/**
 * How the text is to be written down. `files.write` gathers these fields in `written` and passes
 * them to `writeText`; each may be left out.
 */
const format = {
  encoding: optional(oneOf('utf8', 'latin1')),
  bom: optional(bool),
  eol: optional(oneOf('lf', 'crlf')),
};

/**
 * Begins the key of a save's turn: `/etc/hosts` gives `api:/etc/hosts` on the server `api` and
 * `:/etc/hosts` here, so equal paths on two machines do not wait for each other.
 */
const machine = (target: Target): string => (target.kind === 'host' ? target.alias : '');

/**
 * The methods find the disk of their target first and then work on it alike, whether it is here or
 * on a server. Places, watches and the trash are for this computer only, and each refuses a server
 * itself.
 */
export class FileArea {
  readonly area: EngineArea;
  private readonly options: FileAreaOptions;
  private readonly disks: Disks;
  private readonly copies: Copies;
  private readonly watches: Watches;
  /** Two saves of one file would both find it unchanged. */
  private readonly writes = new Turns();

  /**
   * `disks`, `copies` and `watches` have to be set before `area`: the functions that build its
   * methods take them from `this` at once, and would otherwise keep undefined.
   */
  constructor(options: FileAreaOptions) {
    this.options = options;
    this.disks = options.disks;
    this.copies = new Copies(options.disks, options.events);
    this.watches = new Watches(options.disks.local, options.events);
    this.area = {
      features: FEATURES,
      methods: { ...this.readingMethods(), ...this.changingMethods(), ...this.cardMethods() },
      // A window that goes takes its watches with it, while copies run on. Only `dispose` stops
      // those too, and it hands back what `stop` returns.
      clientGone: () => this.watches.closeAll(),
      dispose: () => {
        this.watches.closeAll();
        return this.copies.stop();
      },
    };
  }

  private readingMethods(): EngineArea['methods'] {
    const { disks, watches } = this;
    const { drafts } = this.options;
    return {
      'files.list': method(
        params({ ...WHERE, paths: strings, git: optStr, open: optStr }),
        async ({ target, ...request }) => filesList(await disks.of(target), request),
      ),
      'files.read': method(params({ ...WHERE, path: str }), async ({ target, path }) => {
        const disk = await disks.of(target);
        const content = await disk.read(mustBeAbsolute(disk, path));
        // `drafts` is in the answer only when at least one is kept for this file.
        const kept = drafts.of(target, disk, path);
        return kept.length > 0 ? { ...content, drafts: kept } : content;
      }),
      'files.places': method(params(WHERE), async ({ target }) => {
        if (target.kind !== 'local') throw refused('Só este computador tem estas pastas.');
        return { places: await folderPlaces(this.options.env) };
      }),
      'files.watch': method(
        params({ ...WHERE, folders: strings, git: optStr, file: optStr }),
        async ({ target, ...request }) => {
          // Has to be refused here: `Watches` was given the local disk alone, and the request
          // passed on no longer says which machine was meant.
          if (target.kind !== 'local') throw refused('Só as pastas deste computador podem ser observadas.');
          return { watch: await watches.open(request) };
        },
      ),
      'files.unwatch': method(params({ watch: str }), ({ watch }) => watches.close(watch)),
    };
  }

  private changingMethods(): EngineArea['methods'] {
    const { copies } = this;
    const { drafts } = this.options;
    return {
      'files.op': method(parseOperation, (operation) => this.operate(operation)),
      'files.write': method(
        params({ ...WHERE, path: str, text: str, ...format, base: optStr, force: bool }),
        async ({ target, path, text, base, force, ...written }) => {
          const disk = await this.disks.of(target);
          const full = mustBeAbsolute(disk, path);
          // `force` wins over a base that came along. With base "r1", force gives "any" and no
          // force gives "r1"; with neither, it is "new".
          const wanted: Base = force ? 'any' : (base ?? 'new');
          // The turn covers the whole of `disk.write`, which gets the base, so a second save of
          // this file is compared with what the first one left. The full path is in the key, so
          // other files do not wait.
          const now = await this.writes.take(`${machine(target)}:${full}`, () =>
            disk.write(full, writeText(text, written), wanted),
          );
          // Reached only when the write succeeded, with the size that the disk answered rather
          // than the length of the text.
          if (target.kind === 'local') this.options.written(full, now.size);
          return now;
        },
      ),
      'files.keepDraft': method(params({ ...WHERE, id: str, path: str, text: str, base: optStr }), (draft) =>
        drafts.keep(draft),
      ),
      'files.dropDraft': method(params({ id: str }), ({ id }) => drafts.drop(id)),
      'files.copy': method(
        params({
          item: parseFileRef,
          into: recordOf({ ...WHERE, path: str }),
          name: str,
          replace: bool,
          transfer: optStr,
        }),
        (request) => copies.copy(request),
      ),
      'files.cancel': method(params({ transfer: str }), ({ transfer }) => copies.cancel(transfer)),
    };
  }

  private cardMethods(): EngineArea['methods'] {
    return {
      'files.drops': method(params(WHERE), async ({ target }) => ({
        path: await (await this.disks.of(target)).drops(),
      })),
      'files.toTerminal': method(
        params({ ...CARD, items: listOf(parseFileRef) }),
        async ({ workspace, node, items }) => {
          // Also undefined when the card is there but is no terminal. The items are brought to the
          // machine that the card names, since the request itself names none for the terminal.
          const terminal = this.options.node(workspace, node)?.terminal;
          if (!terminal) throw refused('Este terminal não existe mais.');
          return { paths: await this.copies.bring(items, terminal.target) };
        },
      ),
    };
  }

  /**
   * Each case hands the work to a function of its own and ends there. There is no default: an
   * operation without a case would do nothing and still be answered as done.
   */
  private async operate(operation: Operation): Promise<void> {
    const disk = await this.disks.of(operation.target);
    switch (operation.op) {
      case 'mkdir':
      case 'touch':
        return makeItem(disk, operation.op, operation.folder, operation.name);
      case 'rename': {
        // The drafts follow the file to the path that the renaming answered. This comes after it,
        // so a renaming that fails leaves them under the old path.
        const to = await renameItem(disk, operation.path, operation.name);
        return this.options.drafts.moved(operation.target, disk, operation.path, to);
      }
      case 'move': {
        // As with a renaming, the drafts go along only once the item has arrived, under the path
        // where it ended up.
        const to = await moveItem(disk, operation.path, operation.into, operation.name);
        return this.options.drafts.moved(operation.target, disk, operation.path, to);
      }
      case 'delete':
        return deleteItems(disk, operation.paths);
      case 'trash':
        // Refused rather than turned into "delete", so that asking for the trash does not remove
        // anything for good on a server.
        if (operation.target.kind !== 'local') throw refused('Os servidores não têm lixeira.');
        return trashItems(disk, operation.paths);
    }
  }
}
