/*
 * Runs names and statuses through serviceFault: a status may arrive as text, null means the
 * network, and an unlisted 500 stays silent.
 */
import { expect, test } from 'vitest';
import { serviceFault } from './service-fault.ts';

test.each([
  ['authentication_failed', 401, 'account'],
  ['overloaded', 529, 'overloaded'],
  ['unknown', null, 'network'],
  ['', 429, 'limit'],
  ['', '401', 'account'],
  ['usageLimitExceeded', undefined, 'limit'],
  ['server_error', 500, 'silent'],
])('“%s” with status %s means %s', (name, status, fault) => expect(serviceFault(name, status)).toBe(fault));
