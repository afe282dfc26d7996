// The scripts of a page and of the frames in it, as the page script speaks from each of them.
import { PORTAL_HEAR, PORTAL_SAY, type PortalHears } from '../../shared/portal-link.ts';
import type { Session } from '../pipe.ts';

/** Where a script of a page runs: the page itself, or a frame in it. */
export interface GuestContext {
  id: number;
  /** Other processes have contexts with the same numbers, and a page changes its process. */
  unique: string;
  origin: string;
  session: Session;
}

export class PageContexts {
  /** By frame. */
  private readonly known = new Map<string, GuestContext>();
  /** Every frame that there has been. */
  private readonly frames = new Set<string>();

  /** `script`: the page script, which the browser now and then forgets between two documents. */
  follow(session: Session, script: string): void {
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId, isDefault } = (context.auxData ?? {}) as { frameId?: string; isDefault?: boolean };
      if (!frameId || !isDefault) return;
      this.frames.add(frameId);
      this.known.set(frameId, { id: context.id, unique: context.uniqueId, origin: context.origin, session });
      ensureScript(session, context.uniqueId, script).catch(() => {}); // the page has gone meanwhile
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextUniqueId: unique }) => {
      for (const [frame, context] of this.known) if (context.unique === unique) this.known.delete(frame);
    });
  }

  hasFrame(id: string): boolean {
    return this.frames.has(id);
  }

  ofFrame(id: string): GuestContext | undefined {
    return this.known.get(id);
  }

  find(id: number, session?: Session): GuestContext | undefined {
    return [...this.known.values()].find((one) => one.id === id && (!session || one.session === session));
  }

  clear(): void {
    this.known.clear();
  }
}

async function ensureScript(session: Session, uniqueContextId: string, script: string): Promise<void> {
  const missing = { expression: `!('${PORTAL_HEAR}' in globalThis)`, uniqueContextId };
  const { result } = await session.send('Runtime.evaluate', missing);
  if (result.value !== true) return;
  await session.send('Runtime.addBinding', { name: PORTAL_SAY });
  await session.send('Runtime.evaluate', { expression: script, uniqueContextId });
}

/** Calls the page script there. */
export async function tellPage<K extends keyof PortalHears>(
  { id, session }: GuestContext,
  name: K,
  ...args: Parameters<PortalHears[K]>
): Promise<unknown> {
  const { result } = await session.send('Runtime.callFunctionOn', {
    functionDeclaration: `function(name,...args){return globalThis.${PORTAL_HEAR}?.[name](...args)}`,
    arguments: [name, ...args].map((value) => ({ value })),
    executionContextId: id,
    returnByValue: true,
    userGesture: true,
  });
  return result.value;
}
