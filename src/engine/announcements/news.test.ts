/*
 * Drives the methods of newsArea through callMethod on a database in memory, and notes the names
 * of the events sent. Calling start again on the same database plays a restart; another database
 * with isNew plays a new computer.
 */
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { parseAnnouncement, type AnnouncementsState } from '../../shared/announcements.ts';
import { callMethod } from '../method.ts';
import { newsArea } from './news.ts';

const announcements = ['first', 'second'].map((id) => parseAnnouncement({ id, locales: { pt: { title: id } } })!);

test('each announcement is pending until it was seen, also after a restart; on a new computer none is', async () => {
  const db = new Database(':memory:');
  const told: string[] = [];
  const start = (isNew = false, on = db) => {
    const { methods } = newsArea({ db: on, events: { send: (name) => told.push(name) }, isNew, announcements });
    return (name: string, params = {}) =>
      callMethod(new Map(Object.entries(methods)), `announcements.${name}`, params) as Promise<AnnouncementsState>;
  };
  const ask = start();
  expect((await ask('state', { fresh: true })).pending?.id).toBe('second');
  expect((await ask('seen', { id: 'second' })).pending?.id).toBe('first');
  // An id that is not in the list is neither kept nor told, so the one event below comes from
  // "second".
  await ask('seen', { id: 'withdrawn' });
  expect(told).toEqual(['announcements.changed']);
  // The new area has only the table to go by: "second" is still seen, and marking "first" leaves
  // nothing pending.
  const again = start();
  await again('seen', { id: 'first' });
  expect(await again('state')).toMatchObject({ pending: null, latest: { id: 'second' } });
  expect((await start(true, new Database(':memory:'))('state')).pending).toBeNull();
});
