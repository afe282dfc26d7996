import { say } from './say.ts';

/** While something of the page is dragged, the browser takes the mouse in other measures. */
export function tellDrags(): void {
  addEventListener('dragstart', (event) => {
    setTimeout(() => event.defaultPrevented || say({ kind: 'drag' })); // the page may do it by itself
  });
}
