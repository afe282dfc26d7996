// One window's page as the shell knows it: which document is loaded, which script context speaks, and the calls that go
// both ways. Frames and scripts beside the page speak through the same door, so every call tells where it came from.
import { randomUUID } from 'node:crypto';
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import { Disposers, type Disposer } from '../shared/disposers.ts';
import type { KeyAction, KeymapState } from '../shared/keymap.ts';
import { HEAR, KEY_WORLD, PORTS_SCRIPT, SAY, type Heard, type Said, type WindowPlace } from '../shared/page-link.ts';
import { attempt } from '../shared/report.ts';
import type { Session } from './pipe.ts';
import { PagePorts, type PagePort } from './ports.ts';

const BRIDGE_TRIES = 3;
/** By it the app window's page knows the key watchers of its frames. */
const PASS = /* @__PURE__ */ randomUUID(); // what runs ahead of the program does without it

export interface PageEvents {
  ask(place: Place, channel: string, args: unknown[]): unknown;
  tell(place: Place, channel: string, args: unknown[]): void;
  /** From the window's own page or the key watcher of a frame. */
  key(place: Place, action: KeyAction | null, state: KeymapState): void;
  place(bounds: WindowPlace): void;
  /** The page's title strip was clicked twice. */
  zoom(): void;
  /** A document of the window gained or lost the focus, or was hidden or shown. */
  look(): void;
  /** A new context that keys are decided in. */
  watching(place: Place): void;
}

/** What the bridge script is in a window: see there. */
export type PageRole = 'page' | 'popup';

export interface PageSource {
  bridge: string;
  /** Null for the session of a frame: nothing in it is the window's own page. */
  main: { frame: string; role: PageRole } | null;
}

/** A script context that can speak: the page itself, a frame in it, or the key watcher of either. */
export class Place {
  /** The window's own document, with the page's own scripts. */
  readonly main: boolean;
  readonly keyWatcher: boolean;
  readonly ports = new PagePorts();
  readonly origin: string;
  private readonly session: Session;
  private readonly id: string;
  private gone = false;
  private readonly owned = new Disposers();

  constructor(session: Session, context: Protocol.Runtime.ExecutionContextDescription, mainFrame: string | null) {
    this.session = session;
    this.id = context.uniqueId;
    this.origin = context.origin;
    const { isDefault, frameId } = (context.auxData ?? {}) as { isDefault?: boolean; frameId?: string };
    this.main = isDefault === true && mainFrame !== null && frameId === mainFrame;
    this.keyWatcher = isDefault !== true && context.name === KEY_WORLD;
  }

  /** The document was reloaded or closed. */
  isDestroyed(): boolean {
    return this.gone;
  }

  /** For what lives only as long as this document. */
  whenDestroyed(run: Disposer): void {
    this.owned.add(run);
  }

  hear(...message: Heard): Promise<unknown> {
    return this.call(`function(m){${HEAR}(...JSON.parse(m))}`, JSON.stringify(message));
  }

  push(channel: string, payload: unknown): void {
    this.hear('push', channel, payload).catch(() => {}); // the page has gone meanwhile
  }

  /** Gives the page one end of a new message port, as a window message with this key and channel. */
  openPort(key: string, channel: number): PagePort {
    const { id, port } = this.ports.add();
    this.hear('open', id, key, channel).catch(() => port.ended());
    return port;
  }

  /** The path of a file object of the page, by the number under which the page offers it. */
  async filePath(id: number): Promise<string> {
    const found = (await this.call(`function(id){return ${HEAR}('file',id)}`, id)) as {
      result: Protocol.Runtime.RemoteObject;
    };
    const { objectId } = found.result;
    if (!objectId) return '';
    const { path } = await this.session.send('DOM.getFileInfo', { objectId });
    this.session.tell('Runtime.releaseObject', { objectId });
    return path;
  }

  destroy(): void {
    this.gone = true;
    this.owned.dispose();
    this.ports.end();
  }

  private call(functionDeclaration: string, value: string | number): Promise<unknown> {
    const place = { uniqueContextId: this.id, silent: true };
    return this.session.send('Runtime.callFunctionOn', { functionDeclaration, ...place, arguments: [{ value }] });
  }
}

/** Follows the contexts of one session: a page's, or that of a frame which runs in a process of its own. */
export class Places {
  /** The page's own document, once it has begun to load. */
  main: Place | null = null;
  private readonly session: Session;
  private readonly source: PageSource;
  private readonly events: PageEvents;
  private readonly places = new Map<number, Place>();
  /** Settles when the document now loading has its bridge. */
  private bridged: Promise<void> | null = null;

  constructor(session: Session, source: PageSource, events: PageEvents) {
    this.session = session;
    this.source = source;
    this.events = events;
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const place = new Place(session, context, source.main?.frame ?? null);
      this.places.set(context.id, place);
      if (place.main) this.main = place;
      if (place.main || place.keyWatcher) events.watching(place);
      if (place.main && context.origin.startsWith('https:')) void this.bridge(); // before the page is busy
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => this.drop(executionContextId));
    session.on('Runtime.executionContextsCleared', () => this.clear());
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      const place = this.places.get(executionContextId);
      if (name === SAY && place) attempt(() => this.heard(place, JSON.parse(payload) as Said));
    });
    this.arrange().catch(() => {}); // the page has gone meanwhile
  }

  /** A worker of the page or of a frame in it. Only the page's own can have this address, and carries its message ports. */
  adoptWorker(session: Session, address: string): void {
    const { main } = this;
    if (!main || address !== main.origin + PORTS_SCRIPT) return;
    const { ports } = main;
    ports.carriedBy(session);
    session.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === SAY) attempt(() => ports.heard(JSON.parse(payload) as Said));
    });
    session.tell('Runtime.enable');
    session.tell('Runtime.addBinding', { name: SAY });
  }

  /** Another document comes in the place of the page. */
  leave(): void {
    this.bridged = null;
  }

  /** Settles when the page's own scripts may run. */
  bridge(): Promise<void> {
    this.bridged ??= this.ensureBridge().catch(() => {}); // the page has gone meanwhile
    return this.bridged;
  }

  /**
   * Runs the bridge where it is missing: what was arranged comes too late for the first document, which loads meanwhile,
   * and about one start in a hundred the browser forgets it between two documents.
   */
  private async ensureBridge(): Promise<void> {
    const { session, source } = this;
    if (source.main?.role !== 'page') return; // a pop-up has no scripts of its own
    const run = `typeof ${SAY} === 'function' && (${this.script('page')}, typeof ${HEAR} === 'function')`;
    const expression = `location.host !== '' && ${run}`; // and not in the empty document before the page
    for (let tries = 0; tries < BRIDGE_TRIES; tries++) {
      const answer = await session.send('Runtime.evaluate', { expression }).catch(() => null);
      if (answer?.result.value === true) return;
      await this.arrange();
    }
  }

  private arrange(): Promise<unknown> {
    const { session } = this;
    const { main } = this.source;
    const before = 'Page.addScriptToEvaluateOnNewDocument';
    return Promise.all([
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: SAY }),
      main && session.send(before, { source: this.script(main.role), runImmediately: main.role === 'popup' }),
      session.send(before, { source: this.script('frame'), worldName: KEY_WORLD }),
    ]);
  }

  private script(role: string): string {
    return `((kestRole,kestPass)=>{${this.source.bridge}\n})('${role}','${PASS}')`;
  }

  /** The key watchers of frames, and the page itself. */
  *watchers(): Iterable<Place> {
    for (const place of this.places.values()) if (place.main || place.keyWatcher) yield place;
  }

  clear(): void {
    for (const id of [...this.places.keys()]) this.drop(id);
  }

  private drop(id: number): void {
    const place = this.places.get(id);
    this.places.delete(id);
    if (place === this.main) this.main = null;
    place?.destroy();
  }

  private heard(place: Place, said: Said): void {
    const { events } = this;
    const ours = place.main || place.keyWatcher;
    switch (said[0]) {
      case 'ask':
        return this.answer(place, said[1], () => events.ask(place, said[2], said[3]));
      case 'tell':
        return events.tell(place, said[1], said[2]);
    }
    if (!ours) return;
    if (said[0] === 'key') events.key(place, said[1], said[2]);
    else if (said[0] === 'look') events.look();
    else if (place.main && said[0] === 'path') this.answer(place, said[1], () => place.filePath(said[1]));
    else if (place.main && said[0] === 'place') events.place(said[1]);
    else if (place.main && said[0] === 'zoom') events.zoom();
  }

  private answer(place: Place, id: number, run: () => unknown): void {
    const settled = new Promise((resolve) => resolve(run()));
    settled
      .then((value) => place.hear('answer', id, value))
      .catch((error: unknown) => place.hear('refuse', id, error instanceof Error ? error.message : String(error)))
      .catch(() => {}); // the page has gone meanwhile
  }
}
