/*
 * Runs Vault, Seal and Owner with a real database and key file, while an in-memory keyring and
 * scripted exit codes take the place of the system. The secrets tests write through Vault, then
 * look at the database's list of kinds, the keyring's map or the bytes on disk to see where a
 * secret ended up. The owner tests hand Owner a function that answers for the programs it would
 * start, so that no prompt appears. The folder and the database are made anew before every test,
 * so no secret or key passes from one test to the next.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, assert, beforeEach, test } from 'vitest';
import { openDatabase, type Database } from '../database.ts';
import { Owner } from './owner.ts';
import { Seal } from './sealed.ts';
import { Vault, type Keyring } from './vault.ts';

let folder: string;
let db: Database;

beforeEach(() => {
  folder = mkdtempSync('/tmp/kv-');
  db = openDatabase(join(folder, 'db'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/**
 * The methods are async, so what `check` throws reaches Vault as a rejected promise, as a refusal
 * by a real keyring would. `find` does not look at `locked`.
 */
class Ring implements Keyring {
  readonly secrets = new Map<string, string>();
  locked = false;

  private check(): void {
    if (this.locked) throw new Error('locked');
  }
  async find(): Promise<void> {}
  async get(name: string): Promise<string | null> {
    this.check();
    return this.secrets.get(name) ?? null;
  }
  async set(name: string, text: string): Promise<void> {
    this.check();
    this.secrets.set(name, text);
  }
  async delete(name: string): Promise<void> {
    this.check();
    this.secrets.delete(name);
  }
}

const seal = () => new Seal(join(folder, 'key'));
/**
 * Latin-1 turns each byte into one character, so plain ASCII text can be searched for even inside
 * binary files. It reads the whole folder, the key and whatever the database puts beside its main
 * file included.
 */
const onDisk = () =>
  readdirSync(folder)
    .map((name) => readFileSync(join(folder, name), 'latin1'))
    .join();

test('without a keyring, secrets lie sealed with a key that only the account can read', async () => {
  await new Vault(db, seal(), null).set('server:A', 'password', 'segredo');
  assert.notInclude(onDisk(), 'segredo');
  // The mask drops the file type bits from the mode and leaves the permissions: 0o600 is read and
  // write for the account, nothing for group and others.
  assert.equal(statSync(join(folder, 'key')).mode & 0o777, 0o600);
  const later = new Vault(db, seal(), null);
  assert.equal(await later.get('server:A', 'password'), 'segredo');
  // The blob was sealed under the name `server:A/password`. After this change `get` opens it as
  // `server:B/password`, the authentication fails, and Vault reports that and answers null.
  db.exec("update secrets set owner = 'server:B'");
  assert.isNull(await later.get('server:B', 'password'), 'a secret cannot stand in for another');
});

test('a keyring holds the secrets, but one that stays locked is done without', async () => {
  const ring = new Ring();
  const vault = new Vault(db, seal(), ring);
  await vault.set('server:A', 'password', 'um');
  assert.deepEqual([...ring.secrets], [['server:A/password', 'um']]);
  ring.locked = true;
  assert.deepEqual(vault.kinds('server:A'), ['password']);
  // The keyring refuses, so the row now carries the sealed `dois` while the ring still holds the
  // old `um`. Vault reads the row first, which is why the next `get` answers `dois` though the
  // ring is locked.
  await vault.set('server:A', 'password', 'dois');
  assert.equal(await vault.get('server:A', 'password'), 'dois');
  ring.locked = false;
  await vault.set('server:A', 'passphrase', 'três');
  // `forget` does not wait for the keyring, yet the ring can be checked right after it: `delete`
  // in Ring has no await, so its body has run by the time the call returns.
  vault.forget('server:A');
  assert.deepEqual([vault.kinds('server:A'), ring.secrets.has('server:A/passphrase')], [[], false]);
});

test('a removal that the keyring refuses fails, and the secret is still there', async () => {
  const ring = new Ring();
  const vault = new Vault(db, seal(), ring);
  await vault.set('voice', 'key', 'um');
  ring.locked = true;
  // Both handlers go to one `then` on purpose. With a `catch` behind it, the failure raised by
  // `assert.fail` would be swallowed too and the test could not fail.
  await vault.remove('voice').then(
    () => assert.fail('it said that the secret was gone'),
    () => {},
  );
  assert.deepEqual(vault.kinds('voice'), ['key']);
  ring.locked = false;
  await vault.remove('voice');
  assert.deepEqual([vault.kinds('voice'), ring.secrets.size], [[], 0]);
});

/**
 * `codes` gives the exit code by program name, and `answer` is either what `verify` returns or the
 * code of the error it throws. A dismissed prompt or a no stands even with `inApp` true; the
 * confirmation in the app counts just for the rows where the system cannot ask.
 */
const proofs: [what: string, codes: Record<string, number | null>, inApp: boolean, answer: unknown][] = [
  ['the system says yes', { pkaction: 0, pkcheck: 0 }, false, { ok: true, method: 'polkit' }],
  ['the person dismisses the prompt', { pkaction: 0, pkcheck: 3 }, true, 'cancelled'],
  ['the system says no', { pkaction: 0, pkcheck: 1 }, true, 'refused'],
  ['no desktop can show the prompt', { pkaction: 0, pkcheck: 2 }, true, { ok: true, method: 'app' }],
  ['there is no prompt, and nobody has confirmed', { pkaction: null }, false, { ok: false, available: false }],
  ['there is no prompt, and the person has confirmed in the app', { pkaction: 1 }, true, { ok: true, method: 'app' }],
];

for (const [what, codes, inApp, answer] of proofs) {
  test(`the owner's proof, when ${what}`, async () => {
    const owner = new Owner(async (file) => codes[file] ?? null);
    const given = await owner.verify(inApp).catch((error: { code: string }) => error.code);
    assert.deepEqual(given, answer);
    // A string answer stands for a thrown error, so it expects false here, as does an answer whose
    // `ok` is false.
    assert.equal(owner.isConfirmed, typeof answer === 'object' && (answer as { ok: boolean }).ok);
  });
}

/**
 * A program without an entry answers null, as if it could not be started. The last row reaches
 * `window` without `pkexec` being tried, since `pkaction` itself is missing.
 */
const prompts: [codes: Record<string, number | null>, prompt: string][] = [
  [{ pkaction: 0 }, 'system'],
  [{ pkaction: 1, pkexec: 0 }, 'unregistered'],
  [{ pkaction: 1, pkexec: null }, 'window'],
  [{ pkaction: null }, 'window'],
];
test.each(prompts)('with %j the owner is asked by the %s', async (codes, prompt) => {
  assert.equal(await new Owner(async (file) => codes[file] ?? null).prompt(), prompt);
});

test('the administrator is handed the policy itself, not a file that could change meanwhile', async () => {
  let given = '';
  await new Owner(async (file, _, input = '') => {
    if (file === 'pkexec') given = input;
    return 0;
  }).register();
  assert.include(given, '<action id="app.kestrun.desktop.reveal-secret">');
});

test('a yes that comes after the proof was revoked does not count', async () => {
  let answer: (code: number) => void = () => {};
  const owner = new Owner((file) =>
    file === 'pkaction' ? Promise.resolve(0) : new Promise((resolve) => (answer = resolve)),
  );
  const asked = owner.verify(false).catch((error: { code: string }) => error.code);
  // Lets the pending promise steps run, so that `verify` gets past `pkaction` and starts
  // `pkcheck`, which puts the real resolver into `answer`. Without this wait `answer(0)` would
  // call the empty function and `verify` would hang.
  await new Promise(setImmediate);
  // `verify` noted turn 0 when it began and this raises it to 1, so the exit code 0 that follows
  // ends in `cancelled`.
  owner.forget();
  answer(0);
  assert.deepEqual([await asked, owner.isConfirmed], ['cancelled', false]);
});
