/*
 * Drives `Around` with stub pages and a stub network name, so nothing is looked up on the real
 * machine. A stub page is on its way to one fixed host at most, and names the same askers whatever
 * host it is asked about. Each test keeps one `Around` for all its expectations, so their order
 * matters: an earlier answer fills the sets that later ones read.
 */
import { expect, test } from 'vitest';
import { Around } from './around.ts';

/** `asks`: from where those of its parts come that ask for anything. */
const page = (place: string, asks: string[] = [place], to = '') => ({
  place,
  comesFrom: (host: string) => host === to,
  askers: () => asks,
});

test('pages of a server get to machines around this computer only from there, or from the server itself', () => {
  const around = new Around(() => '');
  const reach = (host: string, ...pages: ReturnType<typeof page>[]) => around.mayReach(host, true, pages);
  expect(reach('10.0.0.1', page('site.test'))).toBe(false);
  expect(reach('10.0.0.1', page('localhost', ['site.test']))).toBe(false); // a foreign frame
  expect(reach('10.0.0.1', page('localhost'))).toBe(true);
  expect(reach('files.corp', page('intranet.corp'))).toBe(false);
  expect(reach('intranet.corp', page('site.test', [], 'intranet.corp'))).toBe(true);
  // Refused two calls ago; the call in between made intranet.corp an inside name, so its pages may
  // now ask others.
  expect(reach('files.corp', page('intranet.corp'))).toBe(true);
});

test('a name that has led elsewhere leads no page to a machine here, until this computer is in another network', () => {
  let network = 'home';
  const around = new Around(() => network);
  const there = [page('site.test')];
  expect(around.mayReach('site.test', false, there)).toBe(true);
  expect(around.mayReach('site.test', true, there)).toBe(false);
  expect(around.mayReach('site.test', true, [page('site.test', [], 'site.test')])).toBe(true); // only to be shown
  // Being shown above did not make site.test an inside name, because it was still in `outside`.
  expect(around.mayReach('10.0.0.1', true, there)).toBe(false);
  network = 'work';
  expect(around.mayReach('site.test', true, there)).toBe(true);
});
