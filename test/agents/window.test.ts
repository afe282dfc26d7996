// A person and the real agents, through the window: keys, clicks, and what stands on the screen.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WholeApp } from '../window/whole-app.ts';
import { RealAgents } from './real-agents.ts';

const agents = new RealAgents();
let app: WholeApp;

beforeAll(async () => {
  await agents.open();
  app = await WholeApp.start({ env: { ...agents.env, KEST_LANG: 'en' } });
  await app.firstWorkspace('Work');
});

afterAll(async () => {
  await app?.stop();
  await agents.dispose();
});

/** An agent's card with its chat, as somebody uses it. */
class Card {
  readonly id: string;

  constructor(id: string) {
    this.id = id;
  }

  get page() {
    return app.page.frameLocator(`.card[data-id="${this.id}"] iframe.chat-frame`);
  }

  async focus(): Promise<void> {
    await app.until(`__kest.chat('${this.id}')?.ready`, 20);
    await app.run(`__kest.focusCard('${this.id}')`);
    await app.until(`__kest.chat('${this.id}').focused`, 20);
    await this.page.locator('#input:focus').waitFor({ timeout: 20_000 });
  }

  async say(text: string): Promise<void> {
    await this.focus();
    await app.page.keyboard.type(text);
    await app.page.keyboard.press('Enter');
  }

  /** By the keyboard: what the agent says meanwhile moves the buttons. */
  press(button: string): Promise<void> {
    return this.page.getByRole('button', { name: button }).first().press('Enter', { timeout: 20_000 });
  }

  allow(command: string): Promise<void> {
    const request = this.page.locator('.request', { hasText: command });
    return request.getByRole('button', { name: 'Allow' }).first().press('Enter', { timeout: 20_000 });
  }

  choose(answer: string): Promise<void> {
    return this.page
      .locator('.option:visible', { hasText: answer })
      .locator('input')
      .press('Space', { timeout: 20_000 });
  }

  shows(text: string): Promise<void> {
    return this.page.getByText(text).last().waitFor({ timeout: 20_000 });
  }

  hides(text: string): Promise<void> {
    return this.page.getByText(text).first().waitFor({ state: 'hidden', timeout: 20_000 });
  }

  /** Its agent takes messages, though nothing has been written. */
  async connects(): Promise<void> {
    const state = () =>
      this.page
        .locator('body')
        .evaluate('kest.inspect.connection()')
        .catch(() => '');
    await expect.poll(state, { timeout: 20_000 }).toBe('live');
  }
}

const cards = new Map<string, Card>();

test.each(['claude', 'codex'])('%s in its chat: permissions, questions, subagents, an interrupt', async (agent) => {
  await app.page.keyboard.press('Control+Shift+T');
  await app.page.locator('.sheet [name=directory]').fill('~/work');
  await app.page.locator('.sheet [name=command]').fill(agent);
  await app.page.keyboard.press('Enter');
  await app.until(`__kest.cards().length === ${cards.size + 1}`, 20);
  const { id } = (await app.cards()).at(-1)!;
  const card = new Card(id);
  cards.set(agent, card);
  await app.run(`__kest.action({ kind: 'zoomFit' })`);
  await card.connects();

  await card.say(`run touch ${agent}.txt`);
  await card.press('Allow');
  await card.shows('It has run.');
  await card.say(`run rm ${agent}.txt`);
  await card.shows('asks for permission');
  await app.page.keyboard.press('Escape');
  await card.shows(agent === 'claude' ? 'It has run.' : 'Done');
  expect(existsSync(join(agents.home, 'work', `${agent}.txt`))).toBe(true);

  await card.say('ask');
  await card.choose('Blue');
  await card.choose('Window');
  await card.press('Answer');
  await card.shows('Thank you: I know what you want.');

  await card.say('agents');
  await card.shows('They work.');
  if (agent === 'codex') await card.allow('ls -a');
  await card.allow('touch from-agent.txt');
  await card.allow('touch from-agent-2.txt');
  await card.hides('In the background');

  await card.say('slow');
  await card.shows('A line of a long answer');
  await app.page.keyboard.press('Escape');
  await card.shows('Stopped');
});

test('Claude Code plans, and runs a command in the background', async () => {
  const card = cards.get('claude')!;
  await card.say('plan');
  await card.press('Approve');
  await card.press('Allow');
  await card.shows('The plan is done.');
  await card.say('background 60');
  await card.press('Allow');
  await card.shows('It goes on in the background.');
  await card.press('Stop');
});

test.each(['claude', 'codex'])('%s goes on in its terminal and in the chat again', async (agent) => {
  const card = cards.get(agent)!;
  await card.focus();
  await app.page.keyboard.press('Control+Shift+KeyJ');
  await app.until(`__kest.terminal('${card.id}').lines.join('').includes('for shortcuts')`, 20);
  await app.page.keyboard.press('Control+Shift+KeyJ');
  await card.connects();
  await card.shows('They work.');
});

test('the conversations are there after the engine was killed, and after a new start of the app', async () => {
  const asking = cards.get('claude')!;
  const box = asking.page.locator('#input');
  await asking.say('ask');
  await asking.shows('Which colour');
  await box.fill('this waits');
  await box.press('Enter');
  await asking.shows('Queued');
  await asking.page.locator('.other-answer:visible').fill('half an ans');

  process.kill(app.enginePid, 'SIGKILL');
  await app.until(`__kest.status !== 'ready'`, 20);
  await app.until(`__kest.status === 'ready'`, 20);
  await expect.poll(() => box.inputValue(), { timeout: 20_000 }).toBe('this waits\n\nhalf an ans');
  await box.fill('');
  for (const card of cards.values()) {
    await card.connects();
    await card.say('still there?');
    await card.shows('You said: still there?');
  }
  await app.end();
  await app.again();
  for (const card of cards.values()) {
    await card.connects();
    await card.shows('You said: still there?');
  }
});
