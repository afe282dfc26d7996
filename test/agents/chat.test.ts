// Chats with the real agents, as the engine tells them to a page.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { parseAttention } from '../../src/shared/attention.ts';
import type { ChatConversation, ChatItem, ToolItem } from '../../src/shared/chat.ts';
import type { TailMessage } from '../../src/shared/history.ts';
import { ChatPage } from '../chat-page.ts';
import { pause, TestEngine, until, type TestClient } from '../engine.ts';
import { allowing, RealAgents } from './real-agents.ts';

/**
 * Puts Claude Code and Codex through the same kinds of turns in a chat, and compares what the
 * engine tells a page with what each agent is expected to do. The tests run at the same time on
 * one engine, one client and one work folder, so each has cards of its own, and files or titles
 * that both agents would share carry the agent's name. Many check the page twice: once as the turn
 * was told live, then after leaving the chat, emptying the page's last state and opening it again,
 * when the conversation has to be read anew.
 */
const agents = new RealAgents();
let engine: TestEngine;
let client: TestClient;

beforeAll(async () => {
  await agents.open();
  engine = await new TestEngine(agents.env).start();
  client = await engine.connect();
});

afterAll(async () => {
  await engine.dispose();
  await agents.dispose();
});

const BOTH = ['claude', 'codex'];

const chat = async (agent: string): Promise<ChatPage> =>
  new ChatPage(client, await client.card({ agent, directory: '~/work', chat: true })).attached();

/**
 * Items of the main conversation; what a subagent does has the id of its row as parent.
 */
const own = (page: ChatPage): ChatItem[] => page.sorted.filter(({ parent }) => parent === undefined);
/**
 * Takes the newest list of alerts from the events instead of asking for it. A card without an
 * alert gives ": ", as both parts fall back to nothing.
 */
const alertOf = ({ card }: ChatPage): string => {
  const alerts = parseAttention(client.events.findLast(({ name }) => name === 'attention.changed')!.payload);
  const { reason = '', text = '' } = alerts.find(({ node }) => node === card.node) ?? {};
  return `${reason}: ${text}`;
};
/**
 * A subagent shows on the page as a use of the tool "Agent", and that item is the row its steps
 * hang from.
 */
const isRow = (item: ChatItem): item is ToolItem => item.kind === 'tool' && item.tool.name === 'Agent';

test.concurrent.each(BOTH)('%s asks before it runs a command, and hears a refusal', async (agent) => {
  const page = await chat(agent);
  // Both agents run this at the same time in one folder, hence a file for each.
  await page.send(`run echo ${agent} >${agent}.txt; cat ${agent}.txt`);
  await page.post('allow', { id: (await page.request()).id });
  await page.hears('It has run.');
  expect(page.tools[0]).toMatchObject({
    name: 'Bash',
    status: 'done',
    result: { stdout: expect.stringContaining(agent) },
  });
  await page.send(`run rm ${agent}.txt`);
  const { id } = await page.request();
  await page.post('deny', { id, message: 'Keep it.' });
  await until('the end', () => !page.status.busy);
  // The file still has its line, so the refused command did not run.
  expect(agents.read(`${agent}.txt`)).toBe(`${agent}\n`);
  expect(page.requests).toEqual([]);

  // what the person wrote stays in sight, and so it does when the conversation is read again
  const shown = () => [page.tools.map(({ status }) => status), page.written.at(-1)];
  // The reason given with a refusal also counts as a message of the person, and must stand last
  // among those written.
  expect(shown()).toEqual([['done', 'denied'], 'Keep it.: received']);
  // Leaving the chat and opening it with an emptied state makes the page learn everything again;
  // without the emptying, a leftover value could pass for a new one.
  await page.face(false);
  page.last = {};
  await page.open();
  expect(shown()).toEqual([['done', 'denied'], 'Keep it.: received']);
});

test.concurrent.each(BOTH)('%s: subagents ask after the main turn, and report in their own rows', async (agent) => {
  const page = await chat(agent);
  await page.send('agents');
  await page.hears('They work.');
  // The subject of an activity is the command in work, so a step can be recognised by its text. A
  // task may have no activity yet.
  const doing = () => (page.status.background ?? []).map(({ activity }) => activity?.subject);
  await until('a subagent’s step', () => doing().includes('touch from-agent.txt'));
  await allowing(page, () => page.sorted.filter(isRow).every(({ tool }) => tool.status === 'done'));
  const rows = page.sorted.filter(isRow);
  // Capitals are levelled because only the words of the description matter. The order is that of
  // the rows, so the subagent that reports later keeps its place as the third.
  expect(rows.map(({ tool }) => [String(tool.input.description).toLowerCase(), tool.outputHTML])).toEqual([
    ['list the files', '<p>It has run.</p>\n'],
    ['write a file', '<p>It has run.</p>\n'],
    ['write another file', '<p>It has run, later.</p>\n'],
  ]);
  // The kinds of the items below one row, in the order of the page.
  const steps = (id: string) => page.sorted.filter(({ parent }) => parent === id).map(({ kind }) => kind);
  for (const { id } of rows) expect(steps(id)).toContain('tool');
  // Every tool of the main conversation is a row: no command of a subagent has slipped in among
  // them.
  expect(own(page).filter(({ kind }) => kind === 'tool')).toEqual(rows);
  expect(page.status.background).toEqual([]);

  // read again, nothing of it is lost
  await until('rest', () => !page.status.busy);
  const before = rows.map(({ id }) => steps(id));
  await page.face(false);
  page.last = {};
  await page.open();
  expect(page.sorted.filter(isRow).map(({ tool }) => tool.status)).toEqual(['done', 'done', 'done']);
  // The ids are those from before the reading. A row that came back under another id would have no
  // steps here, while each had at least a tool.
  expect(rows.map(({ id }) => steps(id))).toEqual(before);
});

test.concurrent(
  'Codex hears what the person wants instead of what a subagent asks for, though its turn is over',
  async () => {
    const page = await chat('codex');
    await page.send('agents');
    await page.hears('They work.');
    // Both must hold at once: the main turn has ended, and a subagent's request is still open.
    await until('the end', () => !page.status.busy && page.requests.length > 0);
    await page.post('deny', { id: page.requests[0]!.id, message: 'leave it' });
    // The refusal comes back as an answer to a message, so the words reached Codex itself and
    // began a turn.
    await page.hears('You said: leave it');
  },
);

test.concurrent.each(BOTH)(
  '%s: why a message had no answer is there when the conversation is read again',
  async (agent) => {
    const page = await chat(agent);
    await page.send('limit');
    // The size is checked first because an empty page has no last item to ask for its kind.
    await until('the end', () => page.items.size > 0 && page.sorted.at(-1)!.kind === 'result');
    await page.face(false);
    page.last = {};
    await page.open();
    // The whole item is searched as text, so the status may stand in any of its fields.
    expect(JSON.stringify(page.sorted.at(-1))).toContain('429');
  },
);

test.concurrent.each(BOTH)('%s: a subagent can be stopped', async (agent) => {
  const page = await chat(agent);
  await page.send('agents');
  await page.hears('They work.');
  // The task has an id of its own for stopping it, and the id of the tool use that leads to its
  // row.
  const { id, toolUseID } = page.status.background!.at(-1)!;
  await page.post('stopTask', { id });
  // Looked up anew each time, so that it gives the item as the page holds it now.
  const row = () => page.items.get(toolUseID!) as ToolItem;
  await until('its end', () => row().tool.status === 'error');
  expect(page.status.background!.map((task) => task.id)).not.toContain(id);
});

test.concurrent.each(BOTH)('%s asks questions', async (agent) => {
  const page = await chat(agent);
  await page.send('ask');
  const { id, kind, input } = await page.request();
  expect([kind, (input.questions as { question: string }[])[0]?.question]).toEqual([
    'question',
    'Which colour shall it have?',
  ]);
  // The turn of Codex ends with the question still open. The answer then goes to it as a new
  // message, while Claude Code gets it within the same turn; hence the two different replies
  // below.
  if (agent === 'codex') await until('the end', () => !page.status.busy); // it does not wait
  await page.post('answer', { id, answers: { 'Which colour shall it have?': 'Blue' } });
  await page.hears(agent === 'codex' ? 'You said: Blue' : 'Thank you: I know what you want.');
  // The page shows question and answer on two lines for both agents, however the answer travelled.
  expect(page.tools[0]?.output).toBe('Which colour shall it have?\nBlue');
  expect(page.requests).toEqual([]);
});

test.concurrent('Claude Code plans, and leaves the plan mode when the plan is approved', async () => {
  const page = await chat('claude');
  await page.send('plan');
  await until('the plan', () => page.requests[0]?.toolName === 'ExitPlanMode');
  // Read while the approval is still open, since the mode goes back to default once it is given.
  expect(page.info.permissionMode).toBe('plan');
  await allowing(page, () => page.texts.includes('The plan is done.'));
  const plan = page.tools.find(({ name }) => name === 'ExitPlanMode');
  expect(plan?.planHTML).toContain('<h1>Plan: a greeting</h1>');
  // The plan is shown from planHTML; an output beside it would show the outcome a second time.
  expect(plan?.output).toBeUndefined();
  expect(page.info.permissionMode).toBe('default');
});

test.concurrent('Claude Code’s effort goes up to Ultracode, also when it starts again', async () => {
  const page = await chat('claude');
  await until('the offer', () => page.info.ultracodeAvailable);
  await page.post('effort', { value: 'ultracode' });
  await until('the choice', () => page.info.ultracode);
  await page.post('restart');
  // The state from before the restart still says ultracode, and would make the check below pass by
  // itself.
  page.last = {};
  await page.live();
  expect(page.info.ultracode).toBe(true);
  await page.post('effort', { value: 'low' });
  // Ultracode is a mark of its own beside the effort, so choosing "low" has to clear the one and
  // set the other.
  await until('the choice', () => !page.info.ultracode && page.info.effort === 'low');
});

test.concurrent('Claude Code keeps a list of its tasks', async () => {
  const page = await chat('claude');
  await page.send('todo');
  // The list is told again with every change, and the last one holds. There is none before the
  // first, hence the optional steps.
  const list = () =>
    page.tools.findLast(({ name }) => name === 'TodoWrite')?.input.todos as { status: string }[] | undefined;
  await until('a task under way', () => list()?.some(({ status }) => status === 'in_progress'));
  expect(list()).toHaveLength(3);
  await until('the end', () => list()?.every(({ status }) => status === 'completed'));
  // The tools by which the agent keeps its tasks do not show under their own names, only as the
  // one list.
  expect(page.tools.filter(({ name }) => name.startsWith('Task'))).toEqual([]);
});

test.concurrent('a workflow of Claude Code tells its phases, and what its agents do', async () => {
  const page = await chat('claude');
  await page.send('workflow');
  // The script can be read line by line while it is still being written, before the request to run
  // it is answered.
  await until('the lines of its script', () => page.tools[0]?.progress?.startsWith('+'));
  await page.post('allow', { id: (await page.request()).id });
  // Undefined before the workflow starts and again after its end, when it moves to the finished
  // ones.
  const flow = () => page.status.background?.find(({ kind }) => kind === 'local_workflow');
  await until('an agent at work', () => flow()?.agents?.some(({ state }) => state === 'running'));
  expect(flow()).toMatchObject({ name: 'count-things', phases: ['Look', 'Tell'] });
  // Each agent of the workflow carries the number of its phase; "look-one" belongs to phase 1.
  expect(flow()!.agents!.map(({ label, phase }) => [label, phase])).toContainEqual(['look-one', 1]);
  await until('its end', () => page.status.finished?.length === 1);
  expect(page.status.finished).toMatchObject([{ name: 'count-things', ending: 'completed' }]);
});

test.concurrent('a command of Claude Code goes on in the background, and can be stopped', async () => {
  const page = await chat('claude');
  await page.send('run sleep 4 && touch slept.txt');
  await allowing(page, () => page.texts.includes('It has run.'));
  expect(page.status.finished ?? []).toEqual([]); // the agent waited for it
  await page.send('background 60');
  await allowing(page, () => page.texts.includes('It goes on in the background.'));
  const [task] = page.status.background!;
  // The 60 in the message ends up as the count in the command, which tells this task from others.
  expect(task).toMatchObject({ kind: 'local_bash', command: expect.stringContaining('seq 60') });
  // Output of a background task is asked for by its id and then comes in the status under that id.
  await page.post('taskOutput', { id: task!.id });
  await until('its output', () => page.status.outputs?.[task!.id]?.text?.includes('tick 1'));
  await page.post('stopTask', { id: task!.id });
  await until('its end', () => page.status.background?.length === 0);
});

test.concurrent.each(BOTH)('%s stops, and its answer is not being written any more', async (agent) => {
  const page = await chat(agent);
  await page.send('slow');
  await until('an answer', () => page.texts[0]?.includes('A line of'));
  await page.post('interrupt');
  await until('the end', () => !page.status.busy);
  // Only some kinds of items have the mark, so its presence is tested before its value.
  expect(page.sorted.filter((item) => 'streaming' in item && item.streaming)).toEqual([]);
  // The interrupted turn still closes with a result, and its subtype tells that it did not end by
  // itself.
  expect(page.sorted.at(-1)).toMatchObject({ kind: 'result', stats: { subtype: 'error_during_execution' } });

  await page.send('run rm -f none.txt');
  await page.request();
  // Stopped while a request is open: the command never began, so it must count as denied and not
  // as an error.
  await page.post('interrupt');
  await until('the end', () => !page.status.busy);
  expect(page.tools.map(({ status }) => status)).toEqual(['denied']); // nothing has failed
});

test.concurrent.each(BOTH)('%s lets go of what the person takes back before it has begun', async (agent) => {
  const page = await chat(agent);
  await page.send('hello');
  await page.hears('You said: hello');
  // Milliseconds between sending and stopping. The spread lets the interruption arrive before,
  // while and after the agent takes the message.
  for (const moment of [0, 2, 4, 6, 8, 12, 20]) {
    const before = page.items.size;
    // Not awaited here, so the interruption can leave while the message is still under way.
    const sent = page.send('slow');
    if (moment > 0) await pause(moment);
    await Promise.all([sent, page.post('interrupt')]);
    // A round adds at least two items, the message and its result. With 2 items before, the page
    // needs 4, so the result of the round before cannot end the wait.
    await until('the end', () => page.items.size > before + 1 && page.sorted.at(-1)?.kind === 'result');
  }
  await page.send('bye');
  await page.hears('You said: bye');
  // No text but the two echoes is left: none of the seven stopped turns has shown any of its
  // answer.
  expect(page.texts.filter((text) => text.startsWith('You said'))).toEqual(page.texts);
});

test.concurrent.each(BOTH)(
  '%s: a command that nobody had allowed when the agent was stopped never ran',
  async (agent) => {
    const page = await chat(agent);
    await page.send(`run touch ${agent}-stopped`);
    await page.request();
    await page.post('interrupt');
    await until('the end', () => !page.status.busy);
    // The match also checks the length, so there is exactly one use of a tool, and it was denied.
    expect(page.tools).toMatchObject([{ status: 'denied' }]);
    await page.face(false);
    page.last = {};
    await page.open();
    // The same has to follow from the conversation as it was stored, where no live status helps.
    expect(page.tools).toMatchObject([{ status: 'denied' }]);
  },
);

test.concurrent.each(BOTH)('%s makes way for a message, and remembers what the person ran', async (agent) => {
  const page = await chat(agent);
  await page.post('shell', { command: 'echo one' });
  await until('its end', () => page.tools[0]?.status === 'done');
  await page.send('slow');
  await until('an answer', () => page.texts[0]?.includes('A line of'));
  // Hurrying a message stops the answer in progress, so "slow" gets its end before "hello" begins.
  await page.send('hello', true);
  await page.hears('You said: hello');
  // Reduces the page to its turns: the text of each message and "end" for each result, with all
  // other items left out.
  const turns = page.sorted.flatMap((item) => (item.kind === 'user' ? item.text : item.kind === 'result' ? 'end' : []));
  expect(turns).toEqual(['slow', 'end', 'hello', 'end']);
  await page.post('shell', { command: 'echo two' });
  await until('its end', () => page.tools[1]?.status === 'done');
  const { session: conversation } = await client.ask<{ session: string }>('attention.session', page.card);
  const wish = { target: { kind: 'local' }, agent, conversation };
  const { messages } = await client.ask<{ messages: TailMessage[] }>('history.tail', wish);
  // The history holds only the two messages as the person's own; the commands they ran do not
  // count as messages.
  expect(messages.filter(({ mine }) => mine).map(({ text }) => text)).toEqual(['slow', 'hello']);
  await page.face(false);
  page.last = {};
  await page.open();
  const ran = page.tools.map(({ name, input, result }) => [name, input.command, result?.stdout]);
  // Both commands come back with their output after the reading, though one ran before the first
  // message and the other after the last turn.
  expect(ran).toEqual(['one', 'two'].map((word) => ['UserShell', `echo ${word}`, `${word}\n`]));
});

test.concurrent('Claude Code finds an order among the messages that waited', async () => {
  const page = await chat('claude');
  await page.send('think');
  await until('work', () => page.status.busy);
  // Sent in turn while the agent is busy, so all three wait together with the order in their
  // middle. It has to be carried out as an order, and not be joined to its neighbours as text.
  for (const text of ['one', '/context', 'two']) await page.send(text);
  await page.hears('You said: two');
  expect(page.texts).toContain('You said: one');
  expect(page.texts.some((text) => text.startsWith('Context Usage'))).toBe(true);
});

test.concurrent.each(BOTH)('%s says that its context is full, or that the person wanted the summary', async (agent) => {
  const page = await chat(agent);
  // Three answers: undefined while nothing is summed up, true when the agent does it by itself,
  // false when the person asked. The waits below compare strictly to tell them apart.
  const isAutomatic = () => page.status.compacting?.automatic;
  await page.send('full');
  await until('the end', () => page.texts.length > 0 && !page.status.busy);
  await page.send('more');
  await until('its summary', () => isAutomatic() === true);
  await page.hears('You said: more');
  await page.post('compact');
  await until('the summary', () => isAutomatic() === false);
});

test.concurrent('Claude Code forgets a conversation that is cleared, and tells what each turn costs', async () => {
  const page = await chat('claude');
  await page.send('hello');
  await page.hears('You said: hello');
  // One number for each result; a turn without a known cost counts as 0.
  const cost = () => page.sorted.flatMap((item) => (item.kind === 'result' ? (item.stats.costUSD ?? 0) : []));
  const [first] = cost();
  expect(first).toBeGreaterThan(0);
  const { sessionID, contextWindow } = page.info;
  await page.send('/clear');
  await page.send('again');
  await page.hears('You said: again');
  // The earlier message is gone, and the order to clear does not show as a message either.
  expect([page.written, page.texts]).toEqual([['again: received'], ['You said: again']]);
  expect(page.info.sessionID).not.toBe(sessionID);
  expect(page.info.contextWindow).toBe(contextWindow);
  await page.send('/context');
  await until('its answer', () => page.texts.some((text) => text.startsWith('Context Usage')));
  await page.face(false);
  page.last = {};
  await page.open();
  await page.send('more');
  await page.hears('You said: more');
  // The cost of "again" has to be that of its turn, not a sum that grows: had "hello" cost 0.01,
  // it must stay below 0.02, also when it is read from the stored conversation.
  expect(cost()[0]).toBeLessThan(2 * first!);
  // The answer to the order is found once after the reading, neither lost nor doubled.
  expect(page.texts.filter((text) => text.startsWith('Context Usage'))).toHaveLength(1);
});

test.concurrent.each(BOTH)('%s: what waits to be read comes along into another conversation', async (agent) => {
  const before = await chat(agent);
  await before.send(`colours of ${agent}`);
  await before.hears(`You said: colours of ${agent}`);
  // The card has to go, because a conversation that another card still holds is not offered.
  await client.change(before.card.workspace, { kind: 'discardNodes', nodes: [before.card.node] });
  const page = await chat(agent);
  await page.send('slow');
  await until('work', () => page.status.busy);
  await page.send('hello');
  await page.post('conversations');
  const offered = () => page.last.conversations as ChatConversation[] | undefined;
  await until('the list', offered);
  // The title comes from the first message, and the agent's name in it keeps the two runs apart.
  const { id } = offered()!.find(({ title }) => title.includes(`colours of ${agent}`))!;
  page.last = {};
  await page.post('resume', { id });
  await page.live();
  // "slow" stays in the conversation that was left. "hello", which no agent had read, comes along
  // but is not sent by itself: it is marked as failed until the person sends it again.
  expect(page.written).toEqual([`colours of ${agent}: received`, 'hello: failed']);
  await page.post('resend', { id: page.sorted.at(-1)!.id });
  await page.hears('You said: hello');
});

test.concurrent.each(BOTH)('%s in a service that fails says so once, and why', async (agent) => {
  const page = await chat(agent);
  // Each result gives one entry even when it has no fault, so the length counts the turns.
  const faults = () => page.sorted.flatMap((item) => (item.kind === 'result' ? [item.stats.fault] : []));
  for (const [word, fault] of [
    ['refused', 'account'],
    ['limit', 'limit'],
  ]) {
    // The second word runs in the same chat, where one result stands already; the wait is for one
    // more than that.
    const before = faults().length;
    await page.send(word!);
    await until('the end', () => faults().length > before);
    expect(faults().at(-1)).toBe(fault);
    // The alert names the kind of stop, then a text with a status of three digits.
    await until('an alert that tells it', () => /^Parou: .+: .*\d{3}/.test(alertOf(page)));
    const said = own(page).filter(({ kind }) => kind === 'notice' || kind === 'text');
    // One notice or text for each failure: 1 after the first word, 2 after the second. A fault
    // told by both the agent and the engine would make it more.
    expect(said).toHaveLength(before + 1);
  }
});

test.concurrent(
  'a card is named after what was said in it, and the question for its name is no conversation',
  async () => {
    const page = await chat('claude');
    await page.send('hello');
    await page.hears('You said: hello');
    expect(await client.ask('terminal.name', { node: page.card.node })).toEqual({ title: 'Talk with a stand-in' });
    const folders = readdirSync(join(agents.home, '.claude/projects'));
    // The question for a name is put to an agent as well, and must leave no folder of
    // conversations behind.
    expect(folders.filter((name) => name.endsWith('tasks'))).toEqual([]);
  },
);
