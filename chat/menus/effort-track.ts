// The track of the effort panel: a mark for each level, and a thumb that goes from one to the next.
import { el } from '../element.ts';
import { effortName, ULTRA } from '../names.ts';
import { t } from '../texts.ts';

/** The first and last mark stand this far from the ends of the track. */
const INSET = 14;

/** From 0 to 1; a single level stands in the middle. */
export const placeOf = (levels: readonly string[], level: string): string =>
  String(levels.length < 2 ? 0.5 : Math.max(0, levels.indexOf(level)) / (levels.length - 1));

/**
 * A slider built for one fixed list of levels. While the pointer drags, only the thumb moves;
 * onChoose hears the level at the end of the drag, or at each arrow key.
 */
export class EffortTrack {
  readonly el = el('div', 'effort-track');
  /** The person holds the thumb. */
  isHeld = false;
  private readonly levels: readonly string[];
  private readonly onChoose: (level: string) => void;
  private level = '';

  constructor(levels: readonly string[], level: string, onChoose: (level: string) => void) {
    this.levels = levels;
    this.onChoose = onChoose;
    const marks = levels.map((one) => {
      const mark = el('i', ULTRA.has(one) ? 'effort-mark ultra-mark' : 'effort-mark');
      mark.title = effortName(one);
      mark.style.setProperty('--at', placeOf(levels, one));
      return mark;
    });
    const track = this.el;
    track.append(el('i', 'effort-fill'), ...marks, el('i', 'effort-thumb'));
    track.role = 'slider';
    track.tabIndex = 0;
    track.ariaLabel = t('Effort');
    track.ariaValueMin = '0';
    track.ariaValueMax = String(levels.length - 1);
    this.moveTo(level);

    track.addEventListener('pointerdown', (press) => {
      this.isHeld = true;
      // With the capture, moves still arrive here when the pointer leaves the track, and
      // lostpointercapture ends the drag however it stops.
      track.setPointerCapture(press.pointerId);
      this.moveTo(this.nearest(press));
    });
    track.addEventListener('pointermove', (move) => this.isHeld && this.moveTo(this.nearest(move)));
    track.addEventListener('lostpointercapture', () => {
      // Cleared before onChoose runs, because renderEffort skips its redraw while the thumb is
      // held.
      this.isHeld = false;
      this.onChoose(this.level);
    });
    track.addEventListener('keydown', (event) => this.key(event));
  }

  private moveTo(level: string | undefined): void {
    // Callers may pass a level from beyond the list, which is undefined; the thumb then stays
    // where it is.
    if (level === undefined) return;
    this.level = level;
    this.el.style.setProperty('--level', placeOf(this.levels, level));
    this.el.ariaValueNow = String(this.levels.indexOf(level));
    this.el.ariaValueText = effortName(level);
  }

  /**
   * Turns the pointer's place into the closest level, counted between the first and last mark.
   * With five levels on a track 228 wide, a pointer 130 from the left gives (130 - 14) / 200 =
   * 0.58, times 4 is 2.32, so the level at index 2. An empty list gives undefined.
   */
  private nearest({ clientX }: PointerEvent): string | undefined {
    const { left, width } = this.el.getBoundingClientRect();
    const share = (clientX - left - INSET) / Math.max(1, width - 2 * INSET);
    return this.levels[Math.round(Math.max(0, Math.min(1, share)) * (this.levels.length - 1))];
  }

  private key(event: KeyboardEvent): void {
    const step = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 }[event.key];
    if (!step) return;
    event.preventDefault();
    // At either end the step leads out of the list and moveTo ignores it, yet onChoose still gets
    // the present level.
    this.moveTo(this.levels[this.levels.indexOf(this.level) + step]);
    this.onChoose(this.level);
  }
}
