import { report } from '../../shared/report.ts';
import { obj, optStr } from '../../shared/validate.ts';
import { parseCamera, type Camera } from '../../shared/workspace.ts';
import { remember, remembered } from '../base/remember.ts';

const KEY = 'view';
const QUIET_MS = 500;

interface Shown {
  readonly current: { readonly id: string; readonly chosen: { readonly activeId: string | null } } | null;
  readonly boards: ReadonlyMap<string, { readonly cam: Camera }>;
}

/** Which workspace was on screen with which card in use, and where the view stood in each: for the next start, and for a page opened again. */
export class LastView {
  /** As the page before this one left it. */
  readonly workspace: string | null = null;
  readonly card: string | null = null;
  private readonly cameras = new Map<string, Camera>();
  private readonly canvas: Shown;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(canvas: Shown) {
    this.canvas = canvas;
    try {
      const { workspace, card, cameras } = obj(JSON.parse(remembered(KEY) ?? '{"cameras":{}}'), KEY);
      this.workspace = optStr(workspace, 'workspace');
      this.card = optStr(card, 'card');
      for (const [id, camera] of Object.entries(obj(cameras, 'cameras'))) this.cameras.set(id, parseCamera(camera));
    } catch (error) {
      report(error);
    }
    addEventListener('pagehide', () => this.keep());
  }

  camera(workspace: string): Camera | undefined {
    return this.cameras.get(workspace);
  }

  forget(workspace: string): void {
    this.cameras.delete(workspace);
  }

  /** Asked on every frame of a camera move. */
  schedule(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.keep(), QUIET_MS);
  }

  keep(): void {
    const { current, boards } = this.canvas;
    if (!current) return;
    for (const [id, { cam }] of boards) this.cameras.set(id, cam);
    const cameras = Object.fromEntries(this.cameras);
    remember(KEY, JSON.stringify({ workspace: current.id, card: current.chosen.activeId, cameras }));
  }
}
