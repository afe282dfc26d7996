// Over a file that a merge left in conflict. Keeping a side settles every conflict that is left in it, so there is one bar,
// and it says of how many places it speaks.
import type { PaneConflict, TreeAgent } from '../src/shared/viewer.ts';
import { button, el, wrap } from './element.ts';
import { icon } from './icons.ts';
import { post } from './link.ts';
import { t } from './texts.ts';

/**
 * `show` and `setAgents` each bring one half of what the bar needs, in either order, and both
 * redraw it whole. Without conflicts it hides.
 */
export class ConflictBar {
  readonly el = el('div', 'notice conflicts');
  private readonly goTo: (line: number) => void;
  private conflicts: readonly PaneConflict[] = [];
  private agents: readonly TreeAgent[] = [];
  /**
   * Clicks on the text since the last `show`. Modulo the number of conflicts they go round: with
   * 2, to the first, the second and the first again. `setAgents` leaves it alone, so a redraw does
   * not lose the place.
   */
  private next = 0;

  constructor(goTo: (line: number) => void) {
    this.goTo = goTo;
    this.el.hidden = true;
  }

  show(conflicts: readonly PaneConflict[]): void {
    this.conflicts = conflicts;
    this.next = 0;
    this.render();
  }

  setAgents(agents: readonly TreeAgent[]): void {
    this.agents = agents;
    this.render();
  }

  private render(): void {
    const { agents, conflicts } = this;
    const [first] = conflicts;
    this.el.hidden = !first;
    if (!first) return;
    const count = conflicts.length;
    const text = count === 1 ? t('1 conflito neste arquivo') : t('{0} conflitos neste arquivo', count);
    // Only a first conflict with an `end` above 0 can be handed to an agent, and then to the first
    // agent listed. Keeping a side is offered either way.
    const isText = first.end > 0;
    const agent = isText ? agents[0] : undefined;
    // The message names no place, as it settles them all; the labels are those of the first
    // conflict.
    const keep = (side: 'ours' | 'theirs', label: string) =>
      button(count === 1 ? t('Ficar com {0}', label) : t('Ficar com {0} em tudo', label), 'small', () =>
        post({ type: 'keep', side }),
      );
    this.el.replaceChildren(
      icon('warning', 15),
      button(text, 'notice-text link', () => this.goTo(conflicts[this.next++ % count]!.start)),
      wrap(
        'notice-buttons',
        keep('ours', first.oursLabel),
        keep('theirs', first.theirsLabel),
        ...(agent
          ? [
              button(t('Pedir para {0} resolver', agent.title || agent.kind), 'small', () =>
                post({ type: 'resolve', agent: agent.id }),
              ),
            ]
          : []),
      ),
    );
  }
}
