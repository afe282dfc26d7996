// The chat of a card in the real window. The test says what the engine would say.
import type { ChatFn, ChatPayload } from '../../../src/shared/chat.ts';
import { pageOrigin } from '../../../src/shared/addresses.ts';
import { BACKGROUND, FULL_INFO, PERMISSION, QUESTION, TODOS } from '../../pages/chat-around-samples.ts';
import { EVERYTHING } from '../../pages/chat-samples.ts';
import type { Screens, Stage } from './stage.ts';

/**
 * Posts a message into the chat's frame as the engine's side would. The JSON is pasted into the
 * code as an object literal, and the browser delivers it only if the frame has the chat's origin.
 */
async function call(stage: Stage, fn: ChatFn, arg: unknown): Promise<void> {
  const message = JSON.stringify({ fn, arg });
  await stage.app.run(
    `document.querySelector('iframe.chat-frame').contentWindow.postMessage(${message}, '${pageOrigin('chat')}')`,
  );
}

const page = (stage: Stage) => stage.page.frameLocator('iframe.chat-frame');

/** The chat with everything in it, but for what a screen changes. */
async function chat(stage: Stage, changes: ChatPayload = {}) {
  // Waits until the card either runs its terminal or already shows the chat. An earlier screen may
  // have left the chat open, so the keys that open it are pressed only if it is not shown.
  await stage.show('Talk');
  const { id } = await stage.app.card('Orders');
  await stage.app.until(`__kest.terminal('${id}')?.state === 'live' || __kest.chat('${id}')?.shows`);
  if (!(await stage.app.run(`__kest.chat('${id}')?.shows`))) {
    await stage.app.run(`__kest.focusCard('${id}')`);
    await stage.page.keyboard.press('Control+Shift+KeyJ');
  }
  await stage.app.until(`__kest.chat('${id}')?.ready`);
  await page(stage).locator('#model-chip:not(:empty)').waitFor(); // the engine has told all it knows
  const card = await stage.near(id);
  // The offline screen has no cleanup of its own; this brings the connection back for whichever
  // chat comes next.
  await call(stage, 'connection', { state: 'live' });
  // Later spreads win: the samples, then this quiet state, then the screen's changes. So chat-busy
  // replaces the status that is not busy, and chat-empty replaces the items, while the rest stays.
  const calm = { info: FULL_INFO, status: { busy: false }, requests: [], aside: null };
  await call(stage, 'reset', { ...EVERYTHING, ...calm, ...changes });
  await stage.page.waitForTimeout(250);
  return card;
}

/**
 * Clicks a control of the calm chat and then sends the sample info again, because the engine's own
 * answer would otherwise show in the picture and differ between runs.
 */
async function opened(stage: Stage, control: string) {
  const card = await chat(stage);
  await page(stage).locator(control).click();
  await stage.page.waitForTimeout(400); // the engine answers with its own numbers
  await call(stage, 'update', { info: FULL_INFO });
  await stage.page.waitForTimeout(100);
  return card;
}

export const chats: Screens = {
  chat: (stage) => chat(stage),
  'chat-begin': async (stage) => {
    const card = await chat(stage);
    await page(stage)
      .locator('#log')
      .evaluate((log) => {
        // Scrolls the container and the log itself, so the beginning shows whichever of them does
        // the scrolling.
        (log.closest('#scroll') ?? log.parentElement ?? log).scrollTop = 0;
        log.scrollTop = 0;
      });
    await stage.page.waitForTimeout(200);
    return card;
  },
  'chat-empty': (stage) => chat(stage, { items: [], groups: [] }),
  'chat-busy': (stage) => chat(stage, { status: BACKGROUND, items: [...EVERYTHING.items!, TODOS] }),
  'chat-permission': (stage) => chat(stage, { status: { busy: true }, requests: [PERMISSION] }),
  'chat-question': (stage) => chat(stage, { status: { busy: true }, requests: [QUESTION] }),
  'chat-model': (stage) => opened(stage, '#model-chip'),
  'chat-mode': (stage) => opened(stage, '#mode-chip'),
  'chat-effort': (stage) => opened(stage, '#effort-chip'),
  'chat-usage': (stage) => opened(stage, '#context'),
  'chat-commands': async (stage) => {
    // Clicking the input gives it the focus, which the typed slash needs to open the commands.
    const card = await opened(stage, '#input');
    await stage.page.keyboard.type('/');
    // A slash left in the input would show up in the next chat picture.
    stage.after = () => page(stage).locator('#input').fill('');
    return card;
  },
  'chat-offline': async (stage) => {
    const card = await chat(stage);
    await call(stage, 'connection', { state: 'offline' });
    await stage.page.waitForTimeout(250);
    return card;
  },
};
