import { log } from './places.ts';

/** Marks the last answer of each turn: only that one offers to be copied. */
export function markAnswers(): void {
  const mark = (answer: Element | null, on: boolean): void => {
    if (answer && answer.classList.contains('final') !== on) answer.classList.toggle('final', on);
  };
  let last: Element | null = null;
  for (let entry = log.firstElementChild; entry; entry = entry.nextElementSibling) {
    const { classList } = entry;
    if (classList.contains('answer')) {
      mark(last, false);
      last = entry;
    } else if (classList.contains('user') || classList.contains('divider')) {
      mark(last, true);
      last = null;
    }
  }
  mark(last, true);
}
