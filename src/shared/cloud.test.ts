/*
 * Checks how raw cloud records are read and what the rules derive from them: label, urgency, mode
 * and order. Accounts pass through the parser first, so the rules get its defaults and converted
 * values. The rules that depend on time are given NOW, which keeps their limits exact to the
 * millisecond.
 */
import { expect, test } from 'vitest';
import { parseCloudAccount, parseCloudState, type CloudAccount } from './cloud.ts';
import { effectiveMode, panelOrder, providerLine, remaining, splitRole, urgency } from './cloud-rules.ts';

const HOUR = 3_600_000;
const NOW = Date.parse('2026-05-01T12:00:00Z');
const base = { id: 'a', name: 'ACME', access: { mode: 'ask' }, session: { state: 'valid' } };
/**
 * The spread is shallow: a given `session` replaces the whole base one, and `access: undefined`
 * takes the base one away.
 */
const account = (fields: object = {}): CloudAccount => parseCloudAccount({ ...base, ...fields });
const aws = (auth: string, fields: object = {}) => ({
  provider: 'aws',
  providerTitle: 'AWS',
  aws: { auth, ...fields },
});

test('absent fields have their defaults, and only some may be null', () => {
  expect(account()).toMatchObject({
    ...{ provider: 'gcloud', providerTitle: 'Google Cloud', warnMinutes: 30, applicationDefault: true },
    ...{ projects: null, log: [], aws: null, workspaces: 0 },
    access: { askDestructive: true },
  });
  const faults: [object, string][] = [
    [{ provider: null }, 'account.provider: esperava texto'],
    [{ access: undefined }, 'account.access: esperava um objeto'],
    [{ session: { state: 'gone' } }, 'account.session.state: valor desconhecido "gone"'],
  ];
  for (const [fault, told] of faults) expect(() => account(fault)).toThrow(told);
});

test('an engine that knows only one tool tells of it in its own way', () => {
  expect(parseCloudState({ installed: false }).tools).toEqual({ gcloud: false, aws: null });
  expect(parseCloudState({}).tools).toEqual({ gcloud: null, aws: null });
  // Once `tools` is there, `installed` no longer counts: gcloud is unknown, not false.
  expect(parseCloudState({ installed: false, tools: { aws: true } }).tools).toEqual({ gcloud: null, aws: true });
});

test('a role stands behind the first slash', () => {
  expect(splitRole('123/Admin/eu')).toEqual({ account: '123', role: 'Admin/eu' });
  for (const none of [null, '', '123', '/Admin', '123/']) expect(splitRole(none)).toBeNull();
});

/**
 * Without an "@", or with a start address that is no URL, the provider stands alone.
 */
const lines: [string, object][] = [
  ['Google Cloud', {}],
  ['Google Cloud', { email: 'ana' }],
  ['Google Cloud · acme.com', { email: 'ana@acme.com' }],
  ['AWS · acme.awsapps.com', aws('sso', { ssoStartUrl: 'https://acme.awsapps.com/start' })],
  ['AWS', aws('sso', { ssoStartUrl: 'acme' })],
  ['AWS · 123', aws('accessKey', { accountId: '123' })],
];
test.each(lines)('%s', (line, fields) => expect(providerLine(account(fields))).toBe(line));

/**
 * Puts the login 8 hours before NOW plus the minutes, so exactly those minutes remain: 30 gives
 * 1800 s, the warning limit itself, and one second more is still fine.
 */
const left = (minutes: number) => ({ sessionHours: 8, loggedInAt: new Date(NOW - 8 * HOUR + minutes * 60_000) });
const urgencies: [string, object][] = [
  ['fine', left(30 + 1 / 60)],
  ['soon', left(30)],
  ['ended', left(0)],
  ['ended', { ...left(200), session: { state: 'expired' } }],
  ['fine', { ...left(0), ...aws('accessKey') }], // a key does not end
];
test.each(urgencies)('a login is %s', (level, fields) => {
  // JSON turns the Date into ISO text, which the parser must make a number before hours can be
  // added to it.
  const read = account(JSON.parse(JSON.stringify(fields)) as object);
  expect(urgency(read, NOW)).toBe(level);
});

test('a free time is over at its very end, and who needs the person comes first', () => {
  const access = { mode: 'free', freeUntil: NOW, freeUntilQuit: false, askDestructive: true } as const;
  expect(effectiveMode(access, NOW)).toBe('ask');
  expect(effectiveMode(access, NOW - 1)).toBe('free');
  // "Água" and "agua" compare as equal, so the stable sort keeps their given order; numeric
  // comparison puts 2 before 10.
  const names = ['conta 10', 'Água', 'agua', 'conta 2'].map((name) => account({ name }));
  const ended = account({ name: 'z', session: { state: 'loggedOut' } });
  expect(panelOrder([...names, ended], NOW).map(({ name }) => name)).toEqual([
    'z',
    'Água',
    'agua',
    'conta 2',
    'conta 10',
  ]);
  // Without a login time the end is unknown: null, since 0 would mean ended.
  expect(remaining(account(), NOW)).toBeNull();
});
