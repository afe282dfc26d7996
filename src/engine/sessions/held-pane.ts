// The same as `Pane` for a terminal that no tmux holds.
import { stripVTControlCharacters } from 'node:util';
import type { Place } from '../terminals/places.ts';
import type { ServerName } from '../terminals/tmux-servers.ts';
import { CONTROLS, Pane, type Look } from './pane.ts';

/** By tmux's names. */
const KEYS: Readonly<Record<string, string>> = { Enter: '\r', 'C-c': '\x03', 'C-u': '\x15' };

/** Node knows only those without a Windows path in them. */
const TITLES = /\x1b\][^\x07\x1b]*(\x07|\x1b\\)/g;

class HeldPane extends Pane {
  private readonly place: Place;
  private readonly id: string;

  constructor(place: Place, id: string) {
    super(place, 'ours', id);
    this.place = place;
    this.id = id;
  }

  /** Its card tells that it has ended, and offers to start it again. */
  override restart(): Promise<void> {
    return this.place.keeper.end(this.id);
  }

  override press(...keys: readonly string[]): Promise<void> {
    return this.type(keys.map((key) => KEYS[key] ?? '').join(''));
  }

  override async type(text: string): Promise<void> {
    await this.place.keeper.type?.(this.id, text);
  }

  override paste(text: string): Promise<void> {
    const plain = text.replace(CONTROLS, ' ');
    return this.type(plain.includes('\n') ? `\x1b[200~${plain.replaceAll('\n', '\r')}\x1b[201~` : plain);
  }

  override async look(): Promise<Look | null> {
    return (await this.place.keeper.look?.(this.id)) ?? null;
  }

  override async text(): Promise<string> {
    const screen = await this.place.keeper.screen(this.id);
    return stripVTControlCharacters(
      Buffer.from(screen ?? '')
        .toString()
        .replace(TITLES, ''),
    );
  }
}

/** `target`: as `Pane` takes it. */
export const paneIn = (place: Place, server: ServerName, target: string): Pane =>
  place.tmux ? new Pane(place, server, target) : new HeldPane(place, target.replace(/:$/, ''));
