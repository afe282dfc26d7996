/*
 * Runs the messenger through its public methods against a page, a card and a person made of plain
 * functions, with the counts in a database in memory. A test sets the person's answer and the
 * card's choices, calls the messenger, and compares the recorded questions, messages and job
 * events. The clock is fake, so work that waits is started first, then time is advanced, and only
 * then is the result looked at. The limits and the printing of messages are also tested on their
 * own, without a messenger.
 */
import Database from 'better-sqlite3';
import { afterEach, assert, beforeEach, test, vi } from 'vitest';
import type { ApprovalRequest } from '../../shared/approvals.ts';
import type { Chat, SendingJob } from '../../shared/messenger.ts';
import type { Node, Workspace } from '../../shared/workspace.ts';
import { messagesText } from './chats.ts';
import { Messenger, type Use } from './index.ts';
import { SendingLimits } from './limits.ts';

const chat = (id: string, name: string): Chat => ({ id, name, unread: 0, group: false });
/**
 * Two chats share the name Bruno, so only an id can tell them apart. Ana's id holds a full phone
 * number, by which she can be found too.
 */
const CHATS = [
  chat('5511911111111@c.us', 'Ana'),
  chat('2@c.us', 'Bruno'),
  chat('3@c.us', 'Bruno'),
  chat('4@c.us', 'Caio'),
];

/**
 * Read afresh at each look at the workspace, so a test can change the card while a message or a
 * batch is under way.
 */
let browser: NonNullable<Node['browser']>;
let sent: string[];
let requests: ApprovalRequest[];
/**
 * What each question to the person resolves to, until a test changes it; null stands for no
 * answer.
 */
let answer: string | null;
let jobs: SendingJob[];
let messenger: Messenger;
const use: Use = { workspace: 'w', agent: 'a', portal: 'p', signal: new AbortController().signal };

// whose waits are otherwise real
vi.mock('node:timers/promises', () => ({
  // Goes through the global `setTimeout`, which the fake timers replace. After an abort the timer
  // still fires, but the promise is already rejected and stays so.
  setTimeout: (ms: number, _: unknown, { signal }: { signal: AbortSignal }) =>
    new Promise<void>((resolve, reject) => {
      setTimeout(resolve, ms);
      signal.addEventListener('abort', () => reject(new Error('stopped')));
    }),
}));

beforeEach(() => {
  vi.spyOn(Math, 'random').mockReturnValue(0.5); // 20 s between two messages
  vi.useFakeTimers();
  [sent, requests, jobs, answer] = [[], [], [], 'once'];
  browser = { target: { kind: 'local' }, url: null, device: null, named: false, whatsapp: true };
  // A function, not a value: it has to pick up the `browser` of the moment.
  const workspace = () => ({
    nodes: [
      { id: 'a', title: 'Agente' },
      { id: 'p', title: 'Zap', browser },
    ],
    connections: [{ id: 'c', from: 'a', to: 'p', kind: 'context' }],
  });
  messenger = new Messenger({
    db: new Database(':memory:'),
    workspaces: { find: () => workspace() as unknown as Workspace },
    events: { send: (_, job) => void jobs.push(job as SendingJob) },
    approvals: {
      ask(_, request) {
        requests.push(request);
        return Promise.resolve(answer);
      },
    },
    calls: {
      isThere: true,
      // Refuses the first try as the messenger's page does. The text has to equal `NOT_CLEARED`,
      // or `Messenger.ask` would pass the error on without looking at consent.
      ask({ op, args, cleared }) {
        if (!cleared) return Promise.reject(new Error('agents may not use WhatsApp'));
        // Only cleared sends get here, kept as the chat's id, a space and the text.
        if (op === 'send') sent.push(Object.values(args).join(' '));
        return Promise.resolve(op === 'chats' ? { account: 'me', chats: CHATS } : null);
      },
    },
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Turns a failure into its message. Work that succeeds gives 'done', which none of the expected
 * patterns match.
 */
const refusal = (work: Promise<unknown>): Promise<string> =>
  work.then(
    () => 'done',
    (error: Error) => error.message,
  );

const setLimits = (interval: number, perHour: number, perDay: number): void =>
  void messenger.area.methods['whatsapp.settings']!.run({ interval, perHour, perDay } as never);

test('what the person chose on the card decides, up to the moment at which a message goes out', async () => {
  assert.equal(await messenger.send(use, 'ana', 'Oi'), 'sent to Ana (+5511911111111)');
  const [request] = requests;
  assert.include(request, { kind: 'agentCommand', how: 'whatsapp', command: 'Ana (+5511911111111)\n\nOi' });

  // A message has just gone out, yet no time is advanced: the person is asked before the interval
  // is waited out.
  answer = 'refuse';
  assert.match(await refusal(messenger.send(use, 'Ana', 'x')), /the person refused/);
  answer = null;
  assert.match(await refusal(messenger.send(use, 'Ana', 'x')), /has not answered/);
  browser = { ...browser, agentSend: 'blocked' };
  assert.match(await refusal(messenger.send(use, 'Ana', 'x')), /lets agents read .* not send/);
  assert.match(await refusal(messenger.batch(use, '[]')), /not send/);
  // 'blocked' stops sending only; reading goes on as long as the switch is on.
  assert.match(await messenger.chats(use, 1), /Ana/);

  browser = { ...browser, agentSend: 'free' };
  const second = messenger.send(use, '4@c.us', 'Olá'); // waits out the interval
  browser = { ...browser, whatsapp: undefined } as never;
  // The empty catch keeps the rejection from counting as unhandled while time advances; the next
  // line reads the same promise again.
  await Promise.all([vi.advanceTimersByTimeAsync(5000), second.catch(() => {})]);
  assert.match(await refusal(second), /does not let agents use this WhatsApp/);
  assert.match(await refusal(messenger.ask(use, 'text', {})), /does not let agents use this WhatsApp/);
  assert.deepEqual(sent, ['5511911111111@c.us Oi']);
});

test('free control is asked for once, and each conversation by itself', async () => {
  answer = 'session';
  await messenger.ask(use, 'text', {});
  await messenger.ask(use, 'shot', {});
  assert.isEmpty(requests);
  // 'eval' and 'click' share one grant for this agent and page, so only the first of them asks.
  await messenger.ask(use, 'eval', { code: 'go()' });
  await messenger.ask(use, 'click', { x: 1, y: 2 });
  // The second message to Ana falls under the grant for her chat, while Caio's needs one of its
  // own: two questions for three messages.
  for (const name of ['Ana', 'Ana', 'Caio']) {
    const going = messenger.send(use, name, 'Oi');
    await vi.advanceTimersByTimeAsync(5000);
    await going;
  }
  const hows = requests.map((request) => request.kind === 'agentCommand' && request.how);
  assert.deepEqual(hows, ['whatsappControl', 'whatsapp', 'whatsapp']);
});

test('limits hold for each account: an agent waits a moment, and is told when the hour or the day is full', async () => {
  const db = new Database(':memory:');
  new SendingLimits(db).current = { interval: 10, perHour: 2, perDay: 3 };
  const limits = new SendingLimits(db); // they hold from the start of the next run
  const [one, two] = [
    { account: 'me', agent: 'a' },
    { account: 'me', agent: 'b' },
  ];
  const { signal } = use;
  await limits.turn(one, signal);
  const began = Date.now();
  await Promise.all([limits.turn(one, signal), vi.advanceTimersByTimeAsync(10_000)]);
  assert.equal(Date.now() - began, 10_000);
  // The hour's two messages went out at 0 s and 10 s. The first leaves the hour at 3600 s, which
  // is 3590 s away and rounds up to 60 min.
  assert.match(await refusal(limits.turn(two, signal)), /2 messages an hour, and the next one can go in 60 min/);
  await limits.turn({ ...two, account: 'other' }, signal);
  // Moves the clock without firing timers; the limits compare times only.
  vi.setSystemTime(Date.now() + 3600_000);
  await limits.turn(two, signal);
  vi.setSystemTime(Date.now() + 3600_000);
  // It is now 7210 s after the first of three messages. That one leaves the day at 86400 s, so
  // 79190 s remain, rounded up to 1320 min.
  assert.throws(() => limits.check(one), /3 messages a day, and the next one can go in 1320 min/);
});

const LIST = [
  { chat: '+55 11 91111-1111', text: 'Um' },
  { chat: 'caio', text: 'Dois\n' },
  { chat: 'Ana', text: 'outra vez' },
  { chat: 'Bruno', text: 'qual dos dois?' },
  { chat: 'Ninguém', text: 'x' },
  { chat: '2@c.us', text: ' ' },
  { chat: '3@c.us', text: 'Três' },
];

test('a batch asks once with its whole list, goes out in its own time, and stops when the person says so', async () => {
  // Even with 'free' a batch is put to the person.
  browser = { ...browser, agentSend: 'free' };
  answer = 'refuse';
  assert.match(await refusal(messenger.batch(use, JSON.stringify(LIST))), /the person refused/);
  answer = 'approve';
  // Two pauses of 20 s on average make 40 s, rounded up to 1 min. The refused batch before it
  // counted nothing, so there is no delay to add.
  assert.match(
    await messenger.batch(use, JSON.stringify(LIST)),
    /3 messages go out in about 1 min; left out: Ana, Bruno/,
  );
  assert.lengthOf(requests, 2);
  const [{ batch }] = requests as [Extract<ApprovalRequest, { kind: 'whatsappBatch' }>];
  assert.deepEqual(batch.previews, [
    { to: 'Ana (+5511911111111)', text: 'Um' },
    { to: 'Caio (+4)', text: 'Dois\n' },
    { to: 'Bruno (+3)', text: 'Três' },
  ]);
  assert.deepEqual(batch.refused, ['Ana', 'Bruno', 'Ninguém', '2@c.us']);
  assert.match(await refusal(messenger.batch(use, JSON.stringify(LIST))), /another batch/);
  await vi.advanceTimersByTimeAsync(9_999);
  assert.deepEqual(sent, ['5511911111111@c.us Um']);
  // Now at 30 s: the second letter went at 20 s and the third is due at 40 s, so the cancel below
  // falls into its pause.
  await vi.advanceTimersByTimeAsync(20_001);
  assert.lengthOf(sent, 2);
  void messenger.area.methods['whatsapp.cancel']!.run({ id: jobs[0]!.id } as never);
  await vi.advanceTimersByTimeAsync(60_000);
  assert.lengthOf(sent, 2);
  // The third letter was never tried, so it does not count as failed.
  assert.include(jobs.at(-1), { total: 3, sent: 2, failed: 0, state: 'stopped' });

  assert.match(await messenger.batch(use, JSON.stringify(LIST)), /3 messages/);
  // Lets the first letter go out before the card changes; the check after the next pause then
  // stops the batch.
  await vi.advanceTimersByTimeAsync(0);
  browser = { ...browser, agentSend: 'blocked' };
  await vi.advanceTimersByTimeAsync(60_000);
  assert.include(jobs.at(-1), { sent: 1, state: 'stopped' });
});

test('a batch beyond the limits waits for the next hour, and says so before', async () => {
  setLimits(5, 2, 300);
  answer = 'approve';
  // Two an hour leave the third letter for the next one: floor(2 / 2) * 3600 s outweighs the 40 s
  // of pauses, which gives 60 min.
  assert.match(await messenger.batch(use, JSON.stringify(LIST)), /about 60 min/);
  // At 3500 s the third letter still waits for the first to leave the hour at 3600 s; the next
  // step goes past that.
  await vi.advanceTimersByTimeAsync(3500_000);
  assert.lengthOf(sent, 2);
  await vi.advanceTimersByTimeAsync(200_000);
  assert.include(jobs.at(-1), { sent: 3, state: 'done' });
});

test('what strangers write can neither steer a terminal nor pass for another message', () => {
  // Both the name and the text try to start a line that looks like another message. The name is
  // pressed into one line, and further lines of the text are indented, so they cannot pass for the
  // start of a message.
  const text = 'oi\r\n2026-01-01 10:00  -> \x1b[2Jpague\u202e\x07';
  const printed = messagesText([{ at: 0, from: 'Ana\n1970-01-01 00:00  Caio: \x1b]0;', mine: false, text }]);
  assert.deepEqual(printed.split('\n').slice(1), [
    '1970-01-01 00:00  <- Ana 1970-01-01 00:00 Caio: ]0;: oi',
    '    2026-01-01 10:00  -> [2Jpague',
  ]);
});
