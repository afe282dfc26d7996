import type { Events } from './method.ts';

/** An event that tells a whole state. The client gets it only when it differs from what it was told last. */
export class StateEvent {
  private readonly events: Events;
  private readonly name: string;
  private told = '';

  constructor(events: Events, name: string) {
    this.events = events;
    this.name = name;
  }

  tell(state: unknown): void {
    const text = JSON.stringify(state);
    if (text === this.told) return;
    this.told = text;
    this.events.send(this.name, state);
  }

  /** A client that has just come knows nothing yet. */
  forget(): void {
    this.told = '';
  }
}
