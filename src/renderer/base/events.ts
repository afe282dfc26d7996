import { report } from '../../shared/report.ts';
import { ProtocolError } from '../../shared/validate.ts';

interface Route {
  parse(payload: unknown): unknown;
  run(value: never): void;
}

/** Takes every engine event to the one part of the window that owns it. What nobody owns is dropped. */
export class EngineEvents {
  private readonly routes = new Map<string, Route>();

  /** `run` only ever gets what `parse` let through, so a malformed event changes nothing. */
  on<T>(name: string, parse: (payload: unknown) => T, run: (value: T) => void): void {
    if (this.routes.has(name)) throw new Error(`two owners for the event ${name}`);
    this.routes.set(name, { parse, run });
  }

  receive(name: string, payload: unknown): void {
    const route = this.routes.get(name);
    if (!route) return;
    try {
      route.run(route.parse(payload) as never);
    } catch (error) {
      if (error instanceof ProtocolError) console.warn(`${name} inválido:`, error.message);
      else report(error);
    }
  }
}
