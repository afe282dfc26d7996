// Questions of the agent, one at a time. Choosing the only answer of a question goes on to the next one.
import type { ChatQuestion, ChatRequest } from '../../src/shared/chat.ts';
import { REFUSALS } from '../../src/shared/refusals.ts';
import { saveDraft } from '../composer/box.ts';
import { button, el, wrap } from '../element.ts';
import { hold } from '../held.ts';
import { post } from '../link.ts';
import { agentName } from '../names.ts';
import { t } from '../texts.ts';
import { QuestionBox } from './question-box.ts';
import type { RequestCard } from './request-card.ts';

/** The choice shows before the next question takes its place. */
const MOVE_ON_MS = 180;

/**
 * Input without a list of questions gives an empty card instead of an error; `last` and `key`
 * allow for that.
 */
const questionsOf = ({ input }: ChatRequest): readonly ChatQuestion[] =>
  Array.isArray(input?.questions) ? (input.questions as ChatQuestion[]) : [];

/**
 * Shows one `QuestionBox` at a time and collects the answers of all. `shown` is the only record of
 * the position: `goTo` changes it, and `refresh` derives from it what is hidden, marked or
 * counted. Each change in a box also runs `refresh`, which keeps the held text and the draft up to
 * date.
 */
class QuestionCard implements RequestCard {
  readonly el = el('section', 'request question');
  private readonly request: ChatRequest;
  private readonly boxes: readonly QuestionBox[];
  private readonly tabs: readonly HTMLButtonElement[];
  private readonly count = el('span', 'count');
  private readonly previous = button(t('Anterior'), 'button', () => this.goTo(this.shown - 1));
  private readonly next = button(t('Próximo'), 'button primary', () => this.goTo(this.shown + 1));
  private readonly answer = button(t('Responder'), 'button primary', () => this.send());
  private shown = 0;
  /** The question whose only answer was just chosen. */
  private decided: number | null = null;
  private isSent = false;

  constructor(request: ChatRequest) {
    this.request = request;
    const questions = questionsOf(request);
    this.boxes = questions.map((question, index) => {
      // The request's id and the index together make a radio group that no other question of this
      // card shares.
      const box = new QuestionBox(question, `${request.id}:${index}`);
      box.onChange = () => this.refresh();
      box.onDecided = () => {
        this.decided = index;
        // By the time this fires the card may have left the page, and then nothing moves.
        setTimeout(() => this.el.isConnected && this.moveOn(), MOVE_ON_MS);
      };
      // Enter in the last question's field sends all answers; in an earlier one it only goes on.
      box.onEnter = () => (index === this.last ? this.send() : this.goTo(index + 1));
      return box;
    });
    this.tabs = questions.map(({ question, header }, index) => {
      const tab = button(header || String(index + 1), 'question-tab', () => this.goTo(index));
      tab.title = question;
      return tab;
    });
    const several = questions.length > 1;
    const skip = () => {
      // Set before posting, so that `written` gives '' from here on and text in a skipped card no
      // longer counts as unsent.
      this.isSent = true;
      post({ type: 'deny', id: request.id, message: REFUSALS.question });
    };
    this.el.classList.toggle('wizard', several);
    this.el.append(
      wrap('div', 'request-head', el('small', '', t('O {0} perguntou', agentName())), several && this.count),
      ...(several ? [wrap('div', 'question-tabs', ...this.tabs)] : []),
      ...this.boxes.map((box) => box.el),
      wrap('div', 'choices', button(t('Pular'), 'button', skip), el('i', 'gap'), this.previous, this.answer, this.next),
    );
    // Must come last: `refresh` reads the boxes and the tabs.
    this.refresh();
  }

  private get last(): number {
    // Stays 0 when there are no questions, so the limits in `goTo` hold.
    return Math.max(0, this.boxes.length - 1);
  }

  private get onward(): HTMLButtonElement {
    return this.shown === this.last ? this.answer : this.next;
  }

  private moveOn(): void {
    // Moves only if the person is still at the question just decided; whoever went elsewhere
    // during the pause stays there. At the last question `goTo` stops at the end, so choosing
    // there sends nothing by itself.
    if (this.decided === this.shown) this.goTo(this.shown + 1);
    this.decided = null;
  }

  private goTo(index: number): void {
    // Read before `refresh`, since hiding an element can cost it the focus. If the focused element
    // is then out of sight, the button that leads onward takes over.
    const focused = document.activeElement;
    // Keeps the position in range: with three questions, 3 becomes 2 and -1 becomes 0.
    this.shown = Math.max(0, Math.min(index, this.last));
    this.refresh();
    // from a button, digits choose and Enter goes on
    if (this.el.contains(focused) && !focused!.checkVisibility()) this.onward.focus({ preventScroll: true });
    this.el.scrollIntoView({ block: 'nearest' });
  }

  private refresh(): void {
    const { shown, last } = this;
    this.boxes.forEach((box, index) => (box.el.hidden = index !== shown));
    this.count.textContent = t('{0} de {1}', shown + 1, this.boxes.length);
    this.tabs.forEach((tab, index) => {
      tab.classList.toggle('current', index === shown);
      tab.classList.toggle('answered', this.boxes[index]!.answer !== '');
      tab.ariaCurrent = index === shown ? 'step' : null;
    });
    this.previous.hidden = shown === 0;
    this.next.hidden = shown === last;
    this.answer.hidden = shown !== last;
    const written = this.written();
    // Holds the request while it has unsent text, and releases it once the fields are empty.
    hold(this.request.id, written !== '', written);
    saveDraft();
  }

  private send(): void {
    // Answers are keyed by the question's text, and unanswered questions are left out. Sending is
    // possible with some, or all, still open.
    const answers = Object.fromEntries(
      this.boxes.filter(({ answer }) => answer !== '').map(({ question, answer }) => [question.question, answer]),
    );
    // Has to be read before `isSent` is set, because `written` gives '' after that. Without any
    // typed text the message has no such field.
    const written = this.written();
    this.isSent = true;
    post({ type: 'answer', id: this.request.id, answers, ...(written && { written }) });
  }

  written(): string {
    if (this.isSent) return '';
    // An empty text turns into an empty list, which `flatMap` drops, so no blank paragraphs arise
    // between the others.
    return this.boxes.flatMap(({ written }) => written || []).join('\n\n');
  }

  key(key: string): boolean {
    this.moveOn(); // whoever types fast means the next question
    // '2' picks index 1. 'Escape' becomes NaN and picks nothing, so the answer is false.
    return this.boxes[this.shown]?.pick(Number(key) - 1) ?? false;
  }
}

export const questionCard = (request: ChatRequest): RequestCard => new QuestionCard(request);
