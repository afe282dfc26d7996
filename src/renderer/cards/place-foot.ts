import type { Target } from '../../shared/target.ts';
import { drawn, h } from '../ui/element.ts';
import { icon } from '../ui/icons.ts';

/** The folder, and the machine unless it is this computer; without a folder the machine's name. */
export function placeText(target: Target, directory: string | null | undefined, machine: string): string {
  if (directory == null) return machine;
  const folder = directory || '~';
  return target.kind === 'host' ? `${machine}:${folder}` : folder;
}

/** The bar under a terminal or a file tree, with the place that it shows. */
export class PlaceFoot {
  readonly el = h('div', 'card-foot term-foot');
  private readonly text = h('bdi');

  constructor() {
    const place = h('span', 'term-place');
    place.append(this.text);
    this.el.append(drawn('term-folder', icon('folder', 13)), place);
  }

  /** `machine` is its name, as the person knows it. */
  show(target: Target, directory: string | null | undefined, machine: string): void {
    const text = placeText(target, directory, machine);
    if (text === this.text.textContent) return;
    this.text.textContent = text;
    this.el.title = text;
  }
}
