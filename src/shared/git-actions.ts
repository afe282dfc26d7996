// What a person can have git do in a repository. Paths are relative to its top folder.

import { oneOf, optional, recordOf, type RecordOf } from './record.ts';
import { bool, obj, ProtocolError, str, strings } from './validate.ts';

const branch = recordOf({ name: str, isRemote: bool });

const KINDS = {
  pull: {},
  push: {},
  fetch: {},
  /** `all`: every tracked change too, as a merge needs. */
  commit: { paths: strings, message: str, all: bool },
  checkout: { branch },
  newBranch: { name: str, switchTo: bool, publish: bool },
  /** Into the current branch, or into the one named. */
  merge: { branch: str, noFastForward: bool, message: str, into: optional(branch) },
  abortMerge: {},
  concludeMerge: { resolved: strings },
  /** Settles a conflict by taking one side of it. */
  keep: { side: oneOf('ours', 'theirs'), path: str },
  stashSave: { message: str },
  stashApply: { ref: str },
  stashPop: { ref: str },
  stashDrop: { ref: str },
  /** `tracked` go back to the last commit, `new` ones away. */
  discard: { tracked: strings, new: strings },
} satisfies Readonly<Record<string, Parameters<typeof recordOf>[0]>>;

export type GitActionKind = keyof typeof KINDS;

export type GitActionOf<K extends GitActionKind> = {
  [P in K]: { readonly kind: P } & RecordOf<(typeof KINDS)[P]>;
}[K];

export type GitAction = GitActionOf<GitActionKind>;

export function parseGitAction(value: unknown, path = 'action'): GitAction {
  const kind = str(obj(value, path).kind, `${path}.kind`);
  if (!Object.hasOwn(KINDS, kind)) throw new ProtocolError(`${path}.kind: ação desconhecida "${kind}"`);
  return { kind, ...recordOf(KINDS[kind as GitActionKind])(value, path) } as GitAction;
}

/** Whether the action reaches other computers. */
export const isNetwork = (action: GitAction): boolean =>
  ['pull', 'push', 'fetch'].includes(action.kind) || (action.kind === 'newBranch' && action.publish);
