// A window that stands above all others and never takes the keyboard. The browser makes none, but the desktop reads what a
// window is from its properties, which can be set between its making and its first showing.
import { PROPERTY_CHANGE, SUBSTRUCTURE_NOTIFY, words, type XDisplay } from '../x-display.ts';

const [ATOM, CARDINAL] = [4, 6];
/** The page may not open its window after all. */
const PATIENCE = 3000;

/** `browser`: the process whose next window it is. */
export async function nextIsBar(display: XDisplay, browser: number): Promise<void> {
  const { client, root } = display;
  const atoms = async (...names: string[]) => words(await Promise.all(names.map((name) => display.atom(name))));
  const atom = (name: string) => display.atom(name);
  const state = '_NET_WM_STATE';
  const states = await atom(state);
  const looks = new Map<number, { type: number; value: Buffer }>([
    [await atom('WM_HINTS'), { type: await atom('WM_HINTS'), value: words([1, 0, 0, 0, 0, 0, 0, 0, 0]) }], // takes no keys
    [await atom('_NET_WM_USER_TIME'), { type: CARDINAL, value: words([0]) }], // not opened by the person
    [await atom('_NET_WM_WINDOW_TYPE'), { type: ATOM, value: await atoms('_NET_WM_WINDOW_TYPE_NOTIFICATION') }],
    [states, { type: ATOM, value: await atoms(`${state}_ABOVE`, `${state}_SKIP_TASKBAR`, `${state}_SKIP_PAGER`) }],
    [await atom('WM_PROTOCOLS'), { type: ATOM, value: words([]) }], // by one of them it would ask for the keyboard itself
  ]);
  const process = await atom('_NET_WM_PID');
  /** The browser makes others beside it, which never show. */
  const made = new Set<number>();
  let isShown = false;

  const look = async (window: number): Promise<void> => {
    const { data } = await display.property(window, process);
    if (isShown || made.has(window) || data.length !== 4 || data.readUInt32LE() !== browser) return;
    made.add(window);
    await Promise.all([...looks.keys()].map((property) => dress(window, property)));
  };
  const dress = async (window: number, property: number): Promise<void> => {
    const { type, value } = looks.get(property)!;
    const { data } = await display.property(window, property);
    if (!data.equals(value)) client.ChangeProperty(0, window, property, type, 32, value);
  };
  const stop = display.events.on(({ name, wid, atom: property }) => {
    const ignore = (): void => {}; // many windows live only a moment
    if (name === 'CreateNotify' && !isShown) {
      client.ChangeWindowAttributes(wid, { eventMask: PROPERTY_CHANGE }); // it tells whose it is a little later
      look(wid).catch(ignore);
    } else if (name === 'PropertyNotify' && property === process && !isShown) look(wid).catch(ignore);
    else if (!made.has(wid)) return;
    // The browser goes on saying what the window is, also when it shows.
    else if (name === 'PropertyNotify' && looks.has(property)) dress(wid, property).catch(ignore);
    else if (name === 'MapNotify' || name === 'ReparentNotify') {
      isShown = true;
      looks.delete(states); // from now on the desktop's
    } else if (name === 'DestroyNotify' && made.delete(wid) && isShown) stop();
  });
  setTimeout(() => isShown || stop(), PATIENCE).unref();
  client.ChangeWindowAttributes(root, { eventMask: SUBSTRUCTURE_NOTIFY });
}
