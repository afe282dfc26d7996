import { report } from '../../shared/report.ts';
import { obj, optStr, str } from '../../shared/validate.ts';
import { parseCamera, type Camera } from '../../shared/workspace.ts';
import { remember, remembered } from '../base/remember.ts';

const KEY = 'view';
const PAUSE_MS = 500;

interface View {
  workspace: string | null;
  /** By workspace, as the cameras are. */
  readonly cards: Map<string, string>;
  readonly cameras: Map<string, Camera>;
}

/** As the page before this one left it. */
export function storedView(): View {
  const view: View = { workspace: null, cards: new Map(), cameras: new Map() };
  try {
    const { workspace, cards, cameras } = obj(JSON.parse(remembered(KEY) ?? '{"cameras":{}}'), KEY);
    view.workspace = optStr(workspace, 'workspace');
    for (const [id, card] of Object.entries(obj(cards ?? {}, 'cards'))) view.cards.set(id, str(card, id));
    for (const [id, camera] of Object.entries(obj(cameras, 'cameras'))) view.cameras.set(id, parseCamera(camera));
  } catch (error) {
    report(error);
  }
  return view;
}

interface Shown {
  readonly current: { readonly id: string } | null;
  readonly boards: ReadonlyMap<string, { readonly cam: Camera; readonly chosen: { readonly activeId: string | null } }>;
}

/** Which workspace was on screen, and in each the card in use and the view: for the next start, and for a page opened again. */
export class LastView {
  readonly workspace: string | null;
  private readonly cards: View['cards'];
  private readonly cameras: View['cameras'];
  private readonly canvas: Shown;
  private waits = false;

  constructor(canvas: Shown) {
    this.canvas = canvas;
    const { workspace, cards, cameras } = storedView();
    this.workspace = workspace;
    this.cards = cards;
    this.cameras = cameras;
    addEventListener('pagehide', () => this.keep());
  }

  camera(workspace: string): Camera | undefined {
    return this.cameras.get(workspace);
  }

  /** The card that was in use when the page before this one closed. */
  card(workspace: string): string | undefined {
    return this.cards.get(workspace);
  }

  forget(workspace: string): void {
    this.cards.delete(workspace);
    this.cameras.delete(workspace);
  }

  /** Asked on every frame of a camera move, and whenever an agent does something: it may never be quiet. */
  schedule(): void {
    if (this.waits) return;
    this.waits = true;
    setTimeout(() => {
      this.waits = false;
      this.keep();
    }, PAUSE_MS);
  }

  keep(): void {
    const { current, boards } = this.canvas;
    if (!current) return;
    const inUse = new Map<string, string | null>(this.cards);
    for (const [id, { cam, chosen }] of boards) {
      this.cameras.set(id, cam);
      inUse.set(id, chosen.activeId);
    }
    const cards = Object.fromEntries([...inUse].filter(([, card]) => card !== null));
    remember(KEY, JSON.stringify({ workspace: current.id, cards, cameras: Object.fromEntries(this.cameras) }));
  }
}
