// The first press on a card at rest selects it, and never reaches this page. Who double-clicks there wants to come in: the
// drawing component, which only sees the second half, would begin a text and write the next keys into it.

/** The longest time between both presses of a double click. */
const DOUBLE_MS = 1000;

export function enterByDoubleClick(): void {
  let [last, pressedTwice] = [-Infinity, false];
  const pressed = ({ timeStamp }: MouseEvent): void => {
    pressedTwice = timeStamp - last < DOUBLE_MS;
    last = timeStamp;
  };
  addEventListener('mousedown', pressed, true);
  addEventListener('dblclick', (event) => pressedTwice || event.stopImmediatePropagation(), true);
}
