// What the measurements of the running window put into its page: times that only the page itself can tell.

/** In a frame's callback: when this frame has been drawn. */
const drawn = (): Promise<number> =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => resolve(performance.now());
    port2.postMessage(null);
  });

/** The emulator writes its rows in frame callbacks, so what stands in them is drawn with the same frame. */
const screenOf = (card: string): Element => document.querySelector(`.card[data-id="${card}"] .xterm-rows`)!;

function until(what: () => boolean): Promise<number> {
  return new Promise((resolve) => {
    const look = (): void => {
      if (what()) void drawn().then(resolve);
      else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
}

let keyAt = 0;
let clickAt = 0;
addEventListener('keydown', ({ timeStamp }) => (keyAt = timeStamp), true);
addEventListener('pointerup', ({ timeStamp }) => (clickAt = timeStamp), true);

/** How long each key took from the press until its letter was drawn. The card's program echoes what is typed. */
function watchKeys(card: string, letter: string): { times: number[]; stop(): void } {
  const screen = screenOf(card);
  const letters = (): number => screen.textContent!.split(letter).length;
  const times: number[] = [];
  const pressed: number[] = [];
  const press = ({ timeStamp }: KeyboardEvent): void => void pressed.push(timeStamp);
  addEventListener('keydown', press, true);
  let before = letters();
  const observer = new MutationObserver(() => {
    const now = letters();
    if (now <= before) return;
    const shown = pressed.splice(0, now - before);
    before = now;
    void drawn().then((at) => times.push(...shown.map((from) => at - from)));
  });
  observer.observe(screen, { childList: true, characterData: true, subtree: true });
  const stop = (): void => {
    observer.disconnect();
    removeEventListener('keydown', press, true);
  };
  return { times, stop };
}

/** From the last key until the text stands on the card's screen. */
async function shown(card: string, text: string): Promise<number> {
  const screen = screenOf(card);
  return (await until(() => screen.textContent!.includes(text))) - keyAt;
}

/** From the click to come until the frame that shows the other workspace is drawn. */
function watchSwitch(workspace: string): { time: Promise<number> } {
  const shown = (): boolean => document.querySelector(`.world[data-ws="${workspace}"]:not(.hidden)`) !== null;
  return { time: until(shown).then((at) => at - clickAt) };
}

/** The times between the frames that the page draws from now on. */
function watchFrames(): { times: number[]; stop(): void } {
  const times: number[] = [];
  let last = 0;
  let running = true;
  const tick = (now: number): void => {
    if (last > 0) times.push(now - last);
    last = now;
    if (running) requestAnimationFrame(tick);
  };
  requestAnimationFrame(tick);
  return { times, stop: () => (running = false) };
}

Object.assign(window, { probe: { shown, watchFrames, watchKeys, watchSwitch } });
