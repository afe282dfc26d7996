import { report } from '../../shared/report.ts';
import { obj, optStr } from '../../shared/validate.ts';
import { parseCamera, type Camera } from '../../shared/workspace.ts';
import { remember, remembered } from '../base/remember.ts';

const KEY = 'view';
const PAUSE_MS = 500;

interface View {
  workspace: string | null;
  card: string | null;
  readonly cameras: Map<string, Camera>;
}

/** As the page before this one left it. */
export function storedView(): View {
  const view: View = { workspace: null, card: null, cameras: new Map() };
  try {
    const { workspace, card, cameras } = obj(JSON.parse(remembered(KEY) ?? '{"cameras":{}}'), KEY);
    view.workspace = optStr(workspace, 'workspace');
    view.card = optStr(card, 'card');
    for (const [id, camera] of Object.entries(obj(cameras, 'cameras'))) view.cameras.set(id, parseCamera(camera));
  } catch (error) {
    report(error);
  }
  return view;
}

interface Shown {
  readonly current: { readonly id: string; readonly chosen: { readonly activeId: string | null } } | null;
  readonly boards: ReadonlyMap<string, { readonly cam: Camera }>;
}

/** Which workspace was on screen with which card in use, and where the view stood in each: for the next start, and for a page opened again. */
export class LastView {
  readonly workspace: string | null;
  readonly card: string | null;
  private readonly cameras: View['cameras'];
  private readonly canvas: Shown;
  private waits = false;

  constructor(canvas: Shown) {
    this.canvas = canvas;
    const { workspace, card, cameras } = storedView();
    this.workspace = workspace;
    this.card = card;
    this.cameras = cameras;
    addEventListener('pagehide', () => this.keep());
  }

  camera(workspace: string): Camera | undefined {
    return this.cameras.get(workspace);
  }

  forget(workspace: string): void {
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
    for (const [id, { cam }] of boards) this.cameras.set(id, cam);
    const cameras = Object.fromEntries(this.cameras);
    remember(KEY, JSON.stringify({ workspace: current.id, card: current.chosen.activeId, cameras }));
  }
}
