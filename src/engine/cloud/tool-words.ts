// What the providers' tools mean by the sentences with which they fail. Only what they say of a login counts against it: a
// hotel's network, a company's proxy or a broken installation tell nothing of the account.

import type { Result } from '../run-program.ts';
import type { Look } from './provider.ts';
import type { ToolName } from './tools.ts';

export type Meaning = 'loggedOut' | 'expired' | 'refused' | 'unreachable';

const WORDS: Readonly<Record<ToolName, readonly (readonly [Meaning, RegExp])[]>> = {
  gcloud: [
    ['loggedOut', /do not currently have an active account|no credentialed accounts/i],
    ['expired', /invalid_grant|invalid_rapt|reauthentication (required|failed)|problem reauthenticating/i],
  ],
  aws: [
    ['loggedOut', /unable to locate credentials|token for .* does not exist/i],
    ['refused', /InvalidClientTokenId|SignatureDoesNotMatch|AuthFailure|UnrecognizedClient/],
    ['expired', /ExpiredToken|UnauthorizedException|\(401\)|has expired|GetRoleCredentials operation: No access/],
  ],
};

export function meaningOf(tool: ToolName, { stderr }: Pick<Result, 'stderr'>): Meaning {
  return WORDS[tool].find(([, words]) => words.test(stderr))?.[0] ?? 'unreachable';
}

/** How the account stands, by a request that failed. */
export function failedLook(tool: ToolName, answer: Result): Look {
  const state = meaningOf(tool, answer);
  return state === 'refused' ? { state: 'expired', message: complaint(answer) } : { state };
}

/** What a failing tool said last, without its own name and that of the request. */
export function complaint({ stderr, stdout }: Pick<Result, 'stderr' | 'stdout'>): string {
  const lines = (stderr.trim() || stdout.trim()).split('\n').filter((line) => line.trim() !== '');
  const told = lines.find((line) => /error/i.test(line)) ?? lines.at(-1) ?? '';
  return told.replace(/^(ERROR: )?(\([\w.-]+\) )?(An error occurred \(\w+\)[^:]*: )?/, '').trim();
}
