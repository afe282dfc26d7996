// What agents do with a page. The engine has checked that the agent may: a cable joins its terminal to the card.
import { keyStroke } from '../../shared/key-stroke.ts';
import { NOT_CLEARED } from '../../shared/messenger.ts';
import type { PortalDialog } from '../../shared/portal-bridge.ts';
import { EngineError } from '../../shared/protocol.ts';
import { num, obj, str } from '../../shared/validate.ts';
import { webAddress } from '../../shared/web-address.ts';
import type { PortalCard } from './card.ts';
import { askMessenger, elsewhere, isMessenger } from './messenger.ts';
import type { OpenDialog } from './notices.ts';

/**
 * The values are unchecked. Each operation passes what it needs through `str` or `num`, except
 * those of the messenger, which hand the whole on to `askMessenger`.
 */
type Args = Readonly<Record<string, unknown>>;

const LOAD_MS = 30_000;
const STEP_MS = 50;

const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/** The page has come, or it did not in time: then it is what it is. `last`: why the page before it had not come. */
async function loaded(card: PortalCard, before: number, last: PortalCard['failure']): Promise<object> {
  // `busy` alone is not enough, for it may not be set yet right after `go`. If the count was 3,
  // the wait lasts until it has changed and the card is no longer busy. A failure equal to `last`
  // does not end the wait, as it may be left from the page before. Running out of time is no error
  // by itself: title and address are returned as they are.
  const end = performance.now() + LOAD_MS;
  const isComing = (): boolean => card.busy || card.stats.loads === before;
  while (performance.now() < end && (!card.failure || card.failure === last) && isComing()) await pause(STEP_MS);
  if (card.failure) throw new EngineError('failed', card.failure);
  const { title, url } = card.state();
  return { title, url };
}

async function centre(card: PortalCard, selector: string): Promise<{ x: number; y: number }> {
  // `JSON.stringify` turns the selector into a literal, so quotes in it cannot break the script.
  // The scrolling must be instant because the box is measured right after it. A box at x 10 with a
  // width of 40 gives 30.
  const found = await card.view.script(`(() => {
    const el = document.querySelector(${JSON.stringify(selector)});
    el?.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' });
    const box = el?.getBoundingClientRect();
    return box && { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  })()`);
  if (!found) throw new Error(`no element matches ${selector}`);
  const { x, y } = obj(found, 'place');
  return { x: num(x, 'x'), y: num(y, 'y') };
}

async function click(card: PortalCard, args: Args): Promise<void> {
  const { x, y } = args.selector
    ? await centre(card, str(args.selector, 'selector'))
    : { x: num(args.x, 'x'), y: num(args.y, 'y') };
  const place = { x, y, button: 0, mods: 0 };
  // The pointer moves there first, as a hand would, so the page can react to hovering before the
  // press. `buttons` is 1 only while the button is held.
  await card.view.input({ kind: 'move', ...place, buttons: 0, clicks: 0 });
  await card.view.input({ kind: 'press', ...place, buttons: 1, clicks: 1 });
  await card.view.input({ kind: 'release', ...place, buttons: 0, clicks: 1 });
}

/**
 * For a field inside a shadow root, `document.activeElement` gives only the host, hence the loop.
 * Frames count as fields, because from here the focus within them shows only as the frame itself.
 */
const HAS_FIELD = `(() => {
  let el = document.activeElement;
  while (el?.shadowRoot?.activeElement) el = el.shadowRoot.activeElement;
  return el !== null && (el.isContentEditable || /^(INPUT|TEXTAREA|IFRAME|OBJECT|EMBED)$/.test(el.tagName));
})()`;

async function type(card: PortalCard, text: string): Promise<void> {
  if (!(await card.view.script(HAS_FIELD))) throw new Error('no field has the focus: click one first');
  await card.view.input({ kind: 'text', text });
}

/** As people write it: `Enter`, `Control+A`. */
async function press(card: PortalCard, chord: string): Promise<void> {
  // The last part is the key, the ones before it are held: `Control+A` gives `A` with `Control`.
  // Arguments are evaluated in order, so `pop` has already taken the key out when `parts` is
  // passed. A lone `+` would split into two empty parts.
  const parts = chord === '+' ? ['+'] : chord.split('+');
  const stroke = { ...keyStroke(parts.pop() ?? '', parts), repeat: false };
  await card.view.input({ kind: 'keyDown', ...stroke });
  await card.view.input({ kind: 'keyUp', ...stroke });
}

async function go(card: PortalCard, to: Parameters<PortalCard['go']>[0]): Promise<object> {
  // Pages out of view sleep, and many draw nothing then. Any script wakes them, and the agent reads the next page at once.
  card.view.script('0').catch(() => {});
  // Taken before `card.go`: the count may move while it runs, and `loaded` would then wait for a
  // load that has already come.
  const { failure, stats } = card;
  const before = stats.loads;
  await card.go(to);
  return loaded(card, before, failure);
}

const historyStep =
  (to: 'back' | 'forward' | 'reload') =>
  async (card: PortalCard): Promise<object> => {
    const { back, forward } = card.state();
    if ((to === 'back' && !back) || (to === 'forward' && !forward)) throw new Error('there is no such page');
    return go(card, to);
  };

const LEAVES = new Set(['back', 'forward', 'reload']);

const messenger =
  (op: Parameters<typeof askMessenger>[1]) =>
  (card: PortalCard, args: Args): Promise<unknown> => {
    if (!isMessenger(card.address)) throw new Error('this portal does not show WhatsApp');
    return askMessenger(card.view, op, args);
  };

const OPERATIONS: Readonly<Record<string, (card: PortalCard, args: Args, cleared: boolean) => Promise<unknown>>> = {
  async open(card, { url }) {
    const address = webAddress(str(url, 'url'));
    if (!address) throw new Error('not an address of the web');
    return go(card, { url: address });
  },
  back: historyStep('back'),
  forward: historyStep('forward'),
  reload: historyStep('reload'),
  text: (card) => card.view.script('document.body?.innerText ?? ""'),
  eval: (card, { code }, cleared) => card.view.script(cleared ? str(code, 'code') : elsewhere(str(code, 'code'))),
  click,
  type: (card, { text }) => type(card, str(text, 'text')),
  key: (card, { key }) => press(card, str(key, 'key')),
  async scroll(card, { dx, dy }) {
    const { w, h } = card.pageSize;
    await card.view.input({ kind: 'wheel', x: w / 2, y: h / 2, dx: num(dx, 'dx'), dy: num(dy, 'dy'), mods: 0 });
  },
  shot: async (card) => ({ png: await card.view.picture() }),
  tabs: (card) => card.view.tabs(),
  cookies: (card) => card.view.cookies(card.address),
  network: (card, { limit }) => card.view.requests(num(limit, 'limit')),
  console: (card, { limit }) => card.view.console(num(limit, 'limit')),
  chats: messenger('chats'),
  messages: messenger('messages'),
  send: messenger('send'),
};

const ANSWERS: Readonly<Record<PortalDialog['type'], string>> = {
  alert: 'yes',
  confirm: 'yes|no',
  prompt: 'TEXT|no',
  beforeunload: 'yes|no',
  login: 'NAME:PASSWORD|no',
};

/** The page stands still meanwhile, so whatever is asked of it would wait for the person. */
function waits({ dialog: { type, message } }: OpenDialog): Error {
  const asks = {
    beforeunload: 'whether to leave it, for what was written in it may be lost',
    login: `for a name and a password for ${message}`,
  }[type as string];
  return new Error(
    `the page ${type === 'alert' ? 'says' : 'asks'} ${asks ?? `“${message}”`}, and waits: kest portal answer ${ANSWERS[type]}`,
  );
}

function answer(card: PortalCard, text: string): void {
  const { open } = card.notices;
  if (!open) throw new Error('the page asks nothing');
  const { type, value } = open.dialog;
  // `no` in any case refuses, except for an alert, which can only be acknowledged. A prompt or
  // login gets the text as written; a confirm gets the dialog's own value for `yes`, and for
  // `maybe` the question is told again.
  const isNo = text.toLowerCase() === 'no';
  const isText = type === 'prompt' || type === 'login';
  if (!isText && !isNo && text.toLowerCase() !== 'yes') throw waits(open);
  open.answer(isNo && type !== 'alert' ? null : isText ? text : value);
}

/** `cleared`: the engine lets this agent do it on the messenger's page too. */
export async function runForAgent(card: PortalCard, op: string, args: Args, cleared: boolean): Promise<unknown> {
  // `Object.hasOwn` keeps inherited names such as `toString` from passing as operations.
  const run = Object.hasOwn(OPERATIONS, op) ? OPERATIONS[op] : undefined;
  if (!run && op !== 'answer') throw new Error(`a portal cannot do "${op}"`);
  // The goal is checked before anything loads, so an agent that is not cleared can neither act on
  // the messenger's page nor open it.
  const goal = op === 'open' ? webAddress(str(args.url, 'url')) : null;
  if (!cleared && (isMessenger(card.address) || isMessenger(goal))) throw new Error(NOT_CLEARED);
  // Has to come before the check for an open dialog, which would refuse the very answer it waits
  // for.
  if (!run) return answer(card, str(args.text, 'text'));
  const { open, opened } = card.notices;
  if (open) throw waits(open);
  const work = async (): Promise<unknown> => {
    if (op !== 'open') {
      if (!card.address) throw new Error('the portal has no page yet: see "open"');
      const ready = card.ready();
      await (LEAVES.has(op) ? ready.catch(() => {}) : ready); // a page that did not come can be left, or tried again
    }
    return run(card, args, cleared);
  };
  let stop = () => {};
  // The listener is in place before `work` starts, so no dialog is missed. Losing the race does
  // not stop the work; it only frees the agent to answer.
  const asked = new Promise<never>((_, reject) => (stop = opened.on((dialog) => reject(waits(dialog)))));
  card.setAgents(1);
  try {
    const answer = await Promise.race([work(), asked]);
    // The page can change while the operation runs, so its result is held back if it may come from
    // the messenger.
    if (answer && !cleared && isMessenger(card.address)) throw new Error('the page has become WhatsApp meanwhile');
    return answer;
  } finally {
    stop();
    card.setAgents(-1);
  }
}
