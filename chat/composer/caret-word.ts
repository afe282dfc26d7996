// The word at the caret that a menu follows, and the commands that fit it.
import type { ChatCommand } from '../../src/shared/chat.ts';

export interface Token {
  readonly kind: '/' | '@';
  readonly query: string;
  /** Where its sign stands. */
  readonly start: number;
}

const MOST = 60;

export function tokenIn(before: string): Token | null {
  const command = /^\/(\S*)$/.exec(before);
  if (command) return { kind: '/', query: command[1]!, start: 0 };
  const file = /(?:^|\s)@([^\s@]*)$/.exec(before);
  return file ? { kind: '@', query: file[1]!, start: before.length - file[1]!.length - 1 } : null;
}

type Named = Pick<ChatCommand, 'name' | 'aliases'>;

interface Match<C> {
  readonly command: C;
  readonly alias?: string;
  readonly rank: number;
}

/** Names that begin with the query, aliases that do, then those that only contain it. */
export function rankCommands<C extends Named>(commands: readonly C[], query: string): Match<C>[] {
  const wanted = query.toLowerCase();
  const has = (text: string): boolean => text.toLowerCase().includes(wanted);
  const late = (text: string): number => (text.toLowerCase().startsWith(wanted) ? 0 : 2);
  return commands
    .flatMap((command): Match<C>[] => {
      if (has(command.name)) return [{ command, rank: late(command.name) }];
      const alias = command.aliases?.find(has);
      return alias === undefined ? [] : [{ command, alias, rank: 1 + late(alias) }];
    })
    .toSorted((one, other) => one.rank - other.rank)
    .slice(0, MOST);
}
