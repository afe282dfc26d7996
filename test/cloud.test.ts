// Cloud accounts from end to end: the real engine, and small programs in the place of the providers' tools.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, assert, beforeAll, test } from 'vitest';
import { parseApproval, type Approval } from '../src/shared/approvals.ts';
import { parseAttention } from '../src/shared/attention.ts';
import { parseCloudState, type CloudAccount, type CloudState } from '../src/shared/cloud.ts';
import { CloudHome, RIGHT_KEY } from './cloud-home.ts';
import { pause, TestEngine, until, type TestClient, type TestTerminal } from './engine.ts';
import { everyFile } from './traces.ts';

/**
 * Shared by all the tests. Its marks steer the small programs and stay set until they are cleared,
 * so each test that sets one takes it back before it ends.
 */
const home = new CloudHome();
let engine: TestEngine;
let client: TestClient;

beforeAll(async () => {
  // The variable must not reach commands that run for a joined account: the one called Outra has
  // no project, and its output below has to show an empty one instead of my-own.
  engine = await new TestEngine({ ...home.env, CLOUDSDK_CORE_PROJECT: 'my-own' }).start(); // for the computer's own account
  client = await engine.connect();
});
afterAll(async () => {
  await engine.dispose();
  await home.dispose();
});

/**
 * The fields given to save replace these one by one. The mode 'ask' means that even reading
 * commands wait for the person.
 */
const INPUT = {
  ...{ name: 'ACME', group: null, project: '', region: '', mode: 'ask', sessionHours: 0, warnMinutes: 30 },
  applicationDefault: true,
};

const state = async (): Promise<CloudState> => parseCloudState(await client.ask('cloud.list'));
const find = async (id: string): Promise<CloudAccount> => (await state()).accounts.find((one) => one.id === id)!;

async function save(fields: object = {}): Promise<string> {
  const { account } = await client.ask<{ account: { id: string } }>('cloud.save', { account: { ...INPUT, ...fields } });
  return account.id;
}

/** The states of accounts that the window has heard of since. */
const told = (from = 0): string[] =>
  client.events
    .slice(from)
    .flatMap(({ payload }) => (payload as CloudState | null)?.accounts ?? [])
    .map(({ session }) => session.state);

async function reached(id: string, wanted: CloudAccount['session']['state']): Promise<void> {
  // Asks the engine itself instead of waiting for events, so a state already reached returns at
  // once. A state that never comes ends only with the test's time limit.
  for (let now = await find(id); now.session.state !== wanted; now = await find(id)) {
    await pause(20);
  }
}

test('a sign-in in the browser, one that is given up, and one that ends', async () => {
  const id = await save();
  assert.deepEqual(await client.ask('cloud.login', { id }), { email: 'ana@acme.com' });
  const account = await find(id);
  assert.equal(account.session.state, 'valid');
  assert.isTrue(existsSync(join(engine.folder, 'engine/cloud', id)));
  assert.deepEqual(
    account.projects!.map((project) => project.id),
    ['acme-prod', 'acme-test'],
  );
  assert.isFalse(existsSync(join(home.path, 'own-gcloud'))); // the computer's own set-up

  // With this mark the check lasts long enough for a login to begin while it is still under way.
  home.mark('slow');
  await client.ask('cloud.check', { minimumInterval: 0 });
  await until('the check', () => told().includes('checking')); // its answer comes while the browser waits
  // Not awaited, because the request stays open until it is cancelled below.
  const waiting = client.ask('cloud.login', { id });
  await until('the browser', () =>
    client.events.some(({ payload }) => (payload as CloudState | null)?.loggingIn === id),
  );
  await reached(id, 'loggingIn');
  // This time stems from before the check. Once it changes, the check's answer has come in, and it
  // has come in while the account is logging in.
  const before = account.session.checkedAt;
  while ((await find(id)).session.checkedAt === before) await pause(20);
  await client.ask('cloud.cancelLogin');
  // Giving up is no error: the login resolves with an empty answer, and the account goes back to
  // valid, not to signed out.
  assert.deepEqual(await waiting, {});
  await reached(id, 'valid');

  home.mark('expired');
  await client.ask('cloud.check', { minimumInterval: 0 });
  await reached(id, 'expired');
  // Events up to here include earlier 'checking' states; the assertion below must look only at
  // those that follow.
  const expired = client.events.length;
  await client.ask('cloud.check', { minimumInterval: 0 });
  // Lifted after the check has been asked for, while 'slow' is still set. The account has to pass
  // from expired to valid without a state between.
  home.mark('expired', false);
  await reached(id, 'valid');
  assert.notInclude(told(expired), 'checking'); // it stays among those that need the person
  home.mark('slow', false);
  await client.ask('cloud.delete', { id });
  assert.deepEqual((await state()).accounts, []);
  assert.isFalse(existsSync(join(engine.folder, 'engine/cloud', id)));
});

test('an access key is tried, and its secret lies in no file', async () => {
  const aws = { auth: 'accessKey', ssoStartUrl: '', ssoRegion: '', accessKeyId: 'AKIA1234' };
  const id = await save({ provider: 'aws', aws });
  // A wrong secret can be stored without complaint; it is the login that tries it. The refusal
  // leaves the account in place as expired, so a new secret can be set on the same id.
  await client.ask('cloud.setSecret', { id, secret: 'errada' });
  const refused = await client.ask('cloud.login', { id }).catch((error: Error) => error.message);
  assert.match(String(refused), /security token is invalid/);
  assert.equal((await find(id)).session.state, 'expired');
  await client.ask('cloud.setSecret', { id, secret: RIGHT_KEY });
  await client.ask('cloud.login', { id });
  const { email, aws: known, session } = await find(id);
  assert.equal(session.state, 'valid');
  assert.equal(email, 'arn:aws:iam::123456789012:user/ana');
  assert.deepInclude(known, { hasSecret: true, accountId: '123456789012' });
  // Searched after the login that used the secret and before the account is deleted, when a file
  // holding it would still be there.
  assert.notInclude(everyFile(engine.folder), RIGHT_KEY);
  await client.ask('cloud.delete', { id });
});

test("a company's sign-on offers its accounts and roles", async () => {
  const aws = { auth: 'sso', ssoStartUrl: 'https://acme.awsapps.com/start', ssoRegion: 'us-east-1', accessKeyId: '' };
  const id = await save({ provider: 'aws', aws });
  assert.deepEqual(await client.ask('cloud.login', { id }), { email: 'ana@acme.com' });
  const { project, projects } = await find(id);
  // The sign-on only offers; none of the roles is taken by itself, even though a login has
  // succeeded.
  assert.isNull(project);
  assert.deepEqual(projects, [
    { id: '111/Admin', name: 'Admin', group: 'Loja · 111' },
    { id: '222/Admin', name: 'Admin', group: 'Site · 222' },
  ]);
  assert.isFalse(existsSync(join(home.path, '.aws')));
  await client.ask('cloud.delete', { id });
});

test('texts that could pass for options or lines of a file are refused', async () => {
  // A project that begins with dashes would be read as an option on a command line. A line break
  // in the region would add a second setting to an AWS file, and credential_process names a
  // command that the tool runs.
  for (const fields of [{ project: '--flags-file=x' }, { region: 'us\ncredential_process = sh' }]) {
    // If the save went through, this would be the new id and fail the match.
    const told = await save(fields).catch((error: Error) => error.message);
    assert.match(told, /caracteres/);
  }
});

/** Waits for what the agent's command has printed since. */
async function run(agent: TestTerminal, command: string, expected: RegExp): Promise<void> {
  const from = agent.text.length;
  agent.type(`${command}\r`);
  // Line breaks are dropped, not replaced, so a word that the terminal wrapped is whole again for
  // the pattern.
  await until(command, () => expected.test(agent.text.slice(from).replace(/\r?\n/g, '')));
}

test('an agent uses an account only while it is joined to it, and as far as the person lets it', async () => {
  const id = await save();
  await client.ask('cloud.login', { id });
  await client.ask('cloud.setProject', { id, project: 'acme-prod' });
  const card = await client.card({ agent: 'claude', title: 'Ana', directory: '~' });
  const agent = await client.attach(card, 200);
  await until('the agent', () => agent.text.includes('[pronto]'));
  // The account is signed in and has a project, but no cable joins it to the agent's card yet, so
  // it must not be used.
  await run(agent, 'gcloud projects describe x', /\[gcloud by:nobody/); // the computer's own tool

  const intent = (wish: object) => client.change(card.workspace, wish);
  const frame = { x: 700, y: 0, w: 340, h: 360 };
  const { node } = await intent({ kind: 'createCloudCard', frame, account: id });
  const cable = await intent({ kind: 'connectNodes', from: card.node, to: node, connectionKind: 'context' });
  assert.equal((await find(id)).workspaces, 1);

  // Its length tells how many requests have been dealt with: the second call of answer finds 1
  // here and waits for a second request. A command started with run must therefore raise none.
  const asked: Approval[] = [];
  const answer = async (reply: string, command: string, expected: RegExp): Promise<void> => {
    const before = asked.length;
    const requests = (): Approval[] =>
      client.events.filter(({ name }) => name === 'approval.request').map(({ payload }) => parseApproval(payload));
    const from = agent.text.length;
    agent.type(`${command}\r`);
    await until('a request', () => requests().length > before);
    asked.push(requests().at(-1)!);
    // Looks at the latest attention event only, since each one stands for the whole list as it is
    // then.
    const waits = (): boolean => {
      const told = client.events.findLast(({ name }) => name === 'attention.changed')?.payload;
      return parseAttention(told).some(({ node, reason }) => node === card.node && reason === 'Pediu permissão');
    };
    await until('an alert, since nobody looks at the window', waits);
    await client.ask('approval.answer', { id: asked.at(-1)!.id, answer: reply });
    // Checked without waiting: the alert has to be gone by the time the answer is acknowledged.
    assert.isFalse(waits());
    await until(command, () => expected.test(agent.text.slice(from).replace(/\r?\n/g, '')));
  };
  await answer('once', 'gcloud projects describe x', /by:ana@acme.com in:\S+ project:acme-prod\] projects describe x/);
  // The shell goes on after a refusal and sees code 126.
  await answer('refuse', 'gcloud run deploy x; echo "code:$?"', /refused this command.*code:126/);
  await client.ask('cloud.setAccess', { id, mode: 'read', askDestructive: true });
  // Typed with run, which answers no request: if reading still asked, the command would never
  // print this.
  await run(agent, 'gcloud projects describe y', /by:ana@acme.com .* describe y/);
  // In the mode 'read' a writing command still asks. The reply free15 lets this one run and also
  // the next, which is not asked about.
  await answer('free15', 'gcloud run deploy x', /by:ana@acme.com .* run deploy x/);
  await run(agent, 'gcloud run deploy y', /by:ana@acme.com .* run deploy y/);
  // Deleting asks even during the free time, because askDestructive was set.
  await answer('refuse', 'gcloud projects delete x', /refused/);
  // Four requests for six commands. The last shows the mode 'free' that free15 brought about, and
  // a guarded command offers no free time. A request of another kind would give false and fail.
  assert.deepEqual(
    asked.map((one) => one.kind === 'cloudCommand' && [one.cloud.risk, one.cloud.mode, one.cloud.offersFree]),
    [
      ['read', 'ask', true],
      ['write', 'ask', true],
      ['write', 'read', true],
      ['guarded', 'free', false],
    ],
  );
  // Oldest first, with refused commands included. The command from before the account was joined
  // does not appear.
  assert.deepEqual(
    (await find(id)).log.map(({ outcome, askedPerson }) => [outcome, askedPerson]),
    [
      ['ran', true],
      ['refused', true],
      ['ran', false],
      ['ran', true],
      ['ran', false],
      ['refused', true],
    ],
  );
  // A million bytes are more than a pipe holds at once, so the input has to be passed on as it
  // flows and arrive complete.
  await run(agent, 'head -c 1000000 /dev/zero | gcloud storage cp - gs://x', /\[bytes:1000000]/);

  home.mark('expired');
  await run(agent, 'gcloud run services list', /Reauthentication failed/);
  // No check is asked for; the engine learns it from the failed command's own output.
  await reached(id, 'expired'); // nobody had to look
  assert.isTrue((await find(id)).sessionLearned);
  home.mark('expired', false);
  await client.ask('cloud.login', { id });

  // a second account of the same provider: the agent has to say which one
  const other = await save({ name: 'Outra', mode: 'read' });
  await client.ask('cloud.login', { id: other });
  const card2 = await intent({ kind: 'createCloudCard', frame, account: other });
  const cable2 = await intent({ kind: 'connectNodes', from: card.node, to: card2.node, connectionKind: 'context' });
  const choice = /joined to 2 accounts.*KESTRUN_ACCOUNT='?ACME'? gcloud.*KESTRUN_ACCOUNT='?Outra'? gcloud.*code:126/;
  await run(agent, 'gcloud projects describe z; echo "code:$?"', choice);
  // One variable in front of a command picks the account for that command alone.
  await run(agent, 'KESTRUN_ACCOUNT=Outra gcloud projects describe z', /by:ana@acme.com in:\S+ project:\] projects/);
  await intent({ kind: 'disconnect', connections: [cable2.connection] });
  // Naming an account whose cable is gone must fail, although the one remaining would leave no
  // doubt about which to use.
  await run(agent, 'KESTRUN_ACCOUNT=Outra gcloud projects describe z', /joined to no account "Outra"/); // and not on ACME

  await intent({ kind: 'disconnect', connections: [cable.connection] });
  // The same running agent falls back to the computer's own tool once the last cable is removed.
  await run(agent, 'gcloud projects describe z', /\[gcloud by:nobody/);
});
