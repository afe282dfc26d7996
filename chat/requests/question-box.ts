// One question: its options, and a field for another answer.
import type { ChatQuestion, ChatQuestionOption } from '../../src/shared/chat.ts';
import { el, wrap } from '../element.ts';
import { t } from '../texts.ts';

/**
 * Holds the state of one question in its own inputs: `answer` is read from them each time and
 * never stored. Clicks, arrow keys and `pick` all end in `chose`, typing ends in `typed`, and both
 * report through the callbacks, which do nothing until the owner sets them.
 */
export class QuestionBox {
  readonly el = el('fieldset', 'question-box');
  readonly question: ChatQuestion;
  onChange = (): void => {};
  /** The person chose the one answer. */
  onDecided = (): void => {};
  /** Enter in the field of the other answer. */
  onEnter = (): void => {};
  /**
   * In the order of `question.options`; the index is what ties a control to its option.
   */
  private readonly controls: readonly HTMLInputElement[];
  private readonly other = el('input', 'other-answer');
  /** The arrows choose each option that they pass: that decides nothing yet. */
  private walking = false;

  constructor(question: ChatQuestion, group: string) {
    this.question = question;
    const { other } = this;
    const options = question.options ?? [];
    this.controls = options.map(() => {
      const control = el('input');
      control.type = question.multiSelect ? 'checkbox' : 'radio';
      // Radio buttons of one name exclude each other, so `group` must differ from question to
      // question.
      control.name = group;
      // The keydown comes before the change that an arrow causes, so `chose` already knows about
      // it. Another key, such as the space bar, ends the walking.
      control.addEventListener('keydown', ({ key }) => (this.walking = key.startsWith('Arrow')));
      control.addEventListener('pointerdown', () => (this.walking = false));
      control.addEventListener('change', () => this.chose(control));
      return control;
    });
    other.type = 'text';
    other.placeholder = other.ariaLabel = t('Outra resposta…');
    other.addEventListener('input', () => this.typed());
    other.addEventListener('keydown', (event) => {
      // While an input method is composing, Enter confirms its text and must not send anything. An
      // empty field leaves Enter alone too.
      if (event.key !== 'Enter' || event.isComposing || other.value.trim() === '') return;
      event.preventDefault();
      this.onEnter();
    });
    const rows = options.map((option, index) => optionRow(option, this.controls[index]!));
    this.el.append(el('legend', '', question.question), ...rows, other);
  }

  /** The chosen labels, and the other answer. */
  get answer(): string {
    const chosen = (this.question.options ?? []).filter((_, index) => this.controls[index]!.checked);
    // With options A and C checked and 'maybe' typed, this gives 'A, C, maybe'. Empty texts are
    // filtered out, so an untouched question gives ''.
    return [...chosen.map(({ label }) => label), this.written].filter((text) => text).join(', ');
  }

  get written(): string {
    return this.other.value.trim();
  }

  /** By its number from 0. Answers whether there is such an option. */
  pick(index: number): boolean {
    // An index out of range, or the NaN of a key that is no number, finds no control.
    const control = this.controls[index];
    if (!control) return false;
    control.checked = this.question.multiSelect ? !control.checked : true;
    this.walking = false;
    // Setting `checked` from code fires no change event, so the handler is called by hand.
    this.chose(control);
    return true;
  }

  private chose(control: HTMLInputElement): void {
    // A question with one answer holds either an option or a typed text, so choosing clears the
    // field. `onChange` runs before `onDecided`, which lets the owner redraw with the new answer
    // first.
    const decided = !this.question.multiSelect && control.checked;
    if (decided) this.other.value = '';
    this.onChange();
    if (decided && !this.walking) this.onDecided();
  }

  private typed(): void {
    // The other half of that rule: typing unchecks the options. Emptying the field doesn't bring
    // the earlier choice back.
    if (!this.question.multiSelect && this.other.value !== '')
      for (const control of this.controls) control.checked = false;
    this.onChange();
  }
}

const optionRow = ({ label, description, preview }: ChatQuestionOption, control: HTMLInputElement): HTMLElement =>
  wrap(
    'label',
    'option',
    control,
    wrap(
      'span',
      'option-words',
      el('span', 'option-label', label),
      description && el('span', 'option-detail', description),
      preview && el('span', 'option-preview code', preview),
    ),
  );
