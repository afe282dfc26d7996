// The announcements of this version, and which of them the person has seen on this computer.
import type { Database } from 'better-sqlite3';
import type { Announcement, AnnouncementsState } from '../../shared/announcements.ts';
import { str } from '../../shared/validate.ts';
import { method, noParams, params, type EngineArea, type Events } from '../method.ts';
import { RELEASES } from './releases.ts';

/**
 * Runs at each start, hence "if not exists". An id's presence is all that is stored.
 */
const SCHEMA = `
  create table if not exists announcements_seen (id text primary key) without rowid;
`;

export interface NewsOptions {
  readonly db: Database;
  readonly events: Events;
  /** On a computer that is new to the program nothing is news. */
  readonly isNew: boolean;
  readonly announcements?: readonly Announcement[];
}

/**
 * The table is read once; afterwards the set in memory answers and mark keeps both in step,
 * writing the table first so that a failed write does not count as seen.
 */
export function newsArea({ db, events, isNew, announcements = RELEASES }: NewsOptions): EngineArea {
  db.exec(SCHEMA);
  const see = db.prepare('insert or ignore into announcements_seen (id) values (?)');
  const seen = new Set(db.prepare('select id from announcements_seen').pluck().all() as string[]);
  const mark = (id: string): void => {
    see.run(id);
    seen.add(id);
  };
  // Only the announcements of this start are marked, so one that is added later will still be
  // pending.
  if (isNew) for (const { id } of announcements) mark(id);
  // Relies on the latest standing last: with "first" and "second" both unseen, "second" is
  // pending, and "first" follows once that is seen.
  const state = (): AnnouncementsState => ({
    pending: announcements.findLast(({ id }) => !seen.has(id)) ?? null,
    latest: announcements.at(-1) ?? null,
    lastCheck: null,
  });
  return {
    features: ['announcements'],
    methods: {
      'announcements.state': method(noParams, state),
      'announcements.check': method(noParams, state),
      'announcements.seen': method(params({ id: str }), ({ id }) => {
        // Unknown or already seen ids send no event but still get the state. Marking comes before
        // sending, so the event carries the new state.
        if (announcements.some((one) => one.id === id) && !seen.has(id)) {
          mark(id);
          events.send('announcements.changed', state());
        }
        return state();
      }),
    },
  };
}
