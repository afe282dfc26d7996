// Cloud accounts with the providers' real tools, where they are installed. What the person has set up for accounts of their own
// stands around them, and must never count.
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, assert, beforeAll, test, vi } from 'vitest';
import { parseCloudState, type CloudAccount } from '../src/shared/cloud.ts';
import { AGENT } from './cloud-home.ts';
import { CloudService, hasSignOn, REAL } from './cloud-service.ts';
import { TestEngine, until, type TestClient, type TestTerminal } from './engine.ts';

// The limit holds for the tests alone; hooks such as beforeAll keep their own timeout.
vi.setConfig({ testTimeout: 180_000 }); // each command loads all of a large tool

/**
 * One service stands behind all the tests here, and they change its accounts and isOver as they
 * go, so whatever a test leaves set is what the next one meets. It exists even when no tool is
 * installed, while engine and client stay undefined then.
 */
const service = new CloudService();
let engine: TestEngine;
let client: TestClient;

beforeAll(async () => {
  // Without either tool nothing is started. That is fine for the tests because each calls skip
  // before it touches the client.
  if (!REAL.aws && !REAL.gcloud) return;
  // The order counts: the engine is built from service.env, so the service runs and the agent's
  // program is in place before that.
  await service.start();
  service.program('claude', AGENT);
  engine = await new TestEngine(service.env).start();
  client = await engine.connect();
});
afterAll(async () => {
  // The engine is undefined if beforeAll returned early. It goes before the service, whose
  // environment it runs in.
  await engine?.dispose();
  service.dispose();
});

/**
 * The fields given to save are spread over these, one level deep: an aws object has to be passed
 * whole. A save that names no provider makes a Google account.
 */
const INPUT = {
  ...{ name: 'ACME', group: null, project: '', region: 'us-east-1', mode: 'read', sessionHours: 0, warnMinutes: 30 },
  applicationDefault: false,
};
const SSO = { auth: 'sso', ssoStartUrl: 'https://acme.awsapps.com/start', ssoRegion: 'us-east-1', accessKeyId: '' };

async function save(fields: object): Promise<string> {
  const { account } = await client.ask<{ account: { id: string } }>('cloud.save', { account: { ...INPUT, ...fields } });
  return account.id;
}

/**
 * Asks for the list anew each time, so the result is a snapshot that later changes do not reach.
 * An unknown id gives undefined despite the exclamation mark.
 */
const find = async (id: string): Promise<CloudAccount> =>
  parseCloudState(await client.ask('cloud.list')).accounts.find((one) => one.id === id)!;

/** The account's state after somebody has looked. */
async function checked(id: string): Promise<string> {
  // Taken before the check is asked for; otherwise the result of an earlier check could pass for
  // the new one.
  const before = (await find(id)).session.checkedAt;
  await client.ask('cloud.check', { minimumInterval: 0 });
  for (;;) {
    const { state, checkedAt } = (await find(id)).session;
    // Both conditions are needed: the state may still be the old one before the check begins, and
    // 'checking' is no result. The loop has no limit but the test's own.
    if (state !== 'checking' && checkedAt !== before) return state;
    await new Promise((done) => setTimeout(done, 50));
  }
}

async function run(agent: TestTerminal, command: string, expected: RegExp): Promise<void> {
  // Only what is printed from here on counts, so output of an earlier command cannot satisfy the
  // pattern.
  const from = agent.text.length;
  agent.type(`${command}\r`);
  // Line breaks become spaces because a dot in a pattern does not match them; an expected text may
  // thus run over several lines.
  await until(`${command}: ${String(expected)}`, () => expected.test(agent.text.slice(from).replace(/\r?\n/g, ' ')));
}

/** An agent whose card is joined to those of the accounts. */
async function agentFor(accounts: readonly string[]): Promise<TestTerminal> {
  const card = await client.card({ agent: 'claude', title: 'Ana', directory: '~' });
  const intent = (wish: object) => client.change(card.workspace, wish);
  for (const account of accounts) {
    // The card's node has to exist before it can be connected, so the two changes go one after the
    // other for each account.
    const { node } = await intent({ kind: 'createCloudCard', frame: { x: 700, y: 0, w: 340, h: 360 }, account });
    await intent({ kind: 'connectNodes', from: card.node, to: node, connectionKind: 'context' });
  }
  const agent = await client.attach(card, 300);
  // Commands typed before the agent reports itself ready could be lost.
  await until('the agent', () => agent.text.includes('[pronto]'));
  return agent;
}

async function saveKey(accessKeyId: string): Promise<string> {
  // The later keys win over those of SSO. The secret travels in a request of its own, and no
  // sign-in happens here.
  const id = await save({ provider: 'aws', name: 'Key', aws: { ...SSO, auth: 'accessKey', accessKeyId } });
  await client.ask('cloud.setSecret', { id, secret: 'x' });
  return id;
}

test('an access key at AWS', async ({ skip }) => {
  skip(!REAL.aws, 'the AWS CLI is not installed');
  // The rejection is turned into a value. If the login went through by mistake, its answer would
  // become "[object Object]" and fail the match.
  const wrong = await client.ask('cloud.login', { id: await saveKey('AKIAWRONG') }).catch((error: Error) => error);
  assert.match(String(wrong), /A AWS recusou a chave: The security token included in the request is invalid/);
  const id = await saveKey('AKIARIGHT');
  assert.deepEqual(await client.ask('cloud.login', { id }), { email: 'arn:aws:iam::999:user/ana' });

  const agent = await agentFor([id]);
  await run(agent, 'aws s3 ls', /of-akiaright/);
  // The 7 comes through the pipe, so this passes only if the real tool can read the agent's
  // standard input. The service's last request then shows that the value arrived.
  await run(agent, 'echo 7 | aws s3api list-objects --bucket a --max-keys file:///dev/stdin; echo "code:$?"', /code:0/);
  assert.include(service.asked.at(-1), 'max-keys=7');
  // Process substitution, unlike standard input, has to end in a message that names the argument.
  await run(agent, 'aws s3api list-objects --bucket a --max-keys file://<(echo 7)', /cannot read <\(/);
});

test("a company's sign-on at AWS: its accounts and roles, beside another account, and its end", async ({ skip }) => {
  skip(!hasSignOn, 'version 2 of the AWS CLI is not installed');
  const id = await save({ provider: 'aws', name: 'Sign-on', aws: SSO });
  // A sign-on that succeeds but offers no account must count as a failed login. The same account
  // then logs in below once there is something to offer.
  service.accounts = {};
  const none = await client.ask('cloud.login', { id }).catch((error: Error) => error.message);
  assert.match(String(none), /não deu acesso a nenhuma conta/);
  service.accounts = { 111: 'Loja', 222: 'Site' };
  assert.deepEqual(await client.ask('cloud.login', { id }), { email: 'ana@acme.com' });
  // Two accounts with two roles each give four entries. The id is account/role, the group is the
  // account's name and number, and the order is compared too.
  const offered = ['111/Admin Loja · 111', '111/Reader Loja · 111', '222/Admin Site · 222', '222/Reader Site · 222'];
  assert.deepEqual(
    (await find(id)).projects!.map((project) => `${project.id} ${project.group}`),
    offered,
  );

  const agent = await agentFor([id, await saveKey('AKIARIGHT')]);
  // With two AWS accounts joined, a bare command must not pick one. It ends with code 126 and
  // shows how to name the account; the quotes around the name are optional.
  const choice = /joined to 2 accounts.*KESTRUN_ACCOUNT='?Sign-on'? aws s3 ls.*code:126/;
  await run(agent, 'aws s3 ls; echo "code:$?"', choice);
  await run(agent, 'KESTRUN_ACCOUNT=Key aws s3 ls', /of-akiaright/);
  // Signing in does not choose a role, so even a named account cannot be used until setProject.
  await run(agent, 'KESTRUN_ACCOUNT=Sign-on aws s3 ls', /has not chosen yet/);
  await client.ask('cloud.setProject', { id, project: '222/Reader' });
  // The choice '222/Reader' is taken apart: 222 becomes the account's number, and its name is
  // found as Site.
  assert.deepInclude((await find(id)).aws, { accountId: '222', accountName: 'Site' });
  await run(agent, 'KESTRUN_ACCOUNT=Sign-on aws s3 ls', /of-asia222reader/);
  assert.isFalse(existsSync(join(service.home, '.aws')));

  // the token lasts an hour, the sign-on much longer
  const own = join(engine.folder, 'engine/cloud', id, '.aws');
  // Only files that hold an access token are aged; others in the cache stay as they are. Listing
  // the projects must then still work, which takes a renewed token.
  for (const name of readdirSync(join(own, 'sso/cache'))) {
    const file = join(own, 'sso/cache', name);
    const token = JSON.parse(readFileSync(file, 'utf8')) as object;
    if ('accessToken' in token) writeFileSync(file, JSON.stringify({ ...token, expiresAt: '2020-01-01T00:00:00Z' }));
  }
  const { projects } = await client.ask<{ projects: object[] }>('cloud.projects', { id });
  assert.lengthOf(projects, offered.length);

  service.isOver = true;
  // While these remain, the tool could answer from them and the check would not notice that the
  // sign-on has ended.
  rmSync(join(own, 'cli'), { recursive: true }); // what the role may do for an hour
  assert.equal(await checked(id), 'expired');
  // The service is shared, so the next test needs it back as it was.
  service.isOver = false;
});

test('a sign-in at Google in the browser, and its projects', async ({ skip }) => {
  skip(!REAL.gcloud, 'gcloud is not installed');
  const id = await save({ name: 'Google' });
  assert.deepEqual(await client.ask('cloud.login', { id }), { email: 'ana@acme.com' });
  assert.deepEqual(
    (await find(id)).projects!.map((project) => project.id),
    ['acme-prod'],
  );
  const agent = await agentFor([id]);
  // The tab between the two values is shown as a bar. After it comes nothing or None and then the
  // space that stands for the line break: a project is listed, but none is chosen yet.
  await run(
    agent,
    "gcloud info --format='value(config.account,config.project)' | tr '\\t' '|'",
    /ana@acme.com\|(None)? /,
  );
});
