// Marked lines on their way to an agent: a pill over the text while there are some, and the box with the question.
import type { TreeAgent } from '../src/shared/viewer.ts';
import { button, el, hidden, iconButton, wrap } from './element.ts';
import { icon } from './icons.ts';
import { post } from './link.ts';
import type { Picked } from './picked-lines.ts';
import { lineCount, t } from './texts.ts';

/**
 * For a success only; a failure stays.
 */
const SENT_MS = 3000;

export class AskBox {
  readonly el = el('div', 'ask');
  private readonly language: () => string;
  private readonly offer = hidden(button('', 'ask-offer', () => this.open()));
  private readonly offerText = el('span');
  private readonly box = hidden(el('form', 'ask-box'));
  private readonly about = el('span', 'ask-about');
  private readonly choices = el('div', 'ask-agents');
  private readonly field = el('textarea');
  private readonly send = iconButton('send', t('Enviar (Enter)'), () => this.submit());
  private readonly said = hidden(el('p', 'ask-said'));
  private agents: readonly TreeAgent[] = [];
  /** An agent's id, or null for all. */
  private chosen: string | null = null;
  private picked: Picked | null = null;
  /**
   * Copied from `picked` when the box opens, and what `submit` sends: a selection that moves while
   * somebody types does not change what the question is about.
   */
  private asked: Picked | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(language: () => string) {
    this.language = language;
    const { box, field } = this;
    this.offer.append(icon('question', 14), this.offerText);
    this.choices.role = 'radiogroup';
    this.choices.ariaLabel = t('Para quem');
    this.said.role = 'status';
    field.rows = 2;
    field.placeholder = field.ariaLabel = t('O que você quer saber ou mudar aqui?');
    const close = iconButton('close', t('Fechar (Esc)'), () => this.close(), 14);
    box.append(wrap('ask-head', this.about, this.choices, close), wrap('ask-field', field, this.send));
    // A native submit would load a page in place of this one; questions leave through `post`
    // alone.
    box.addEventListener('submit', (event) => event.preventDefault());
    box.addEventListener('keydown', (event) => this.key(event));
    this.el.append(this.said, this.offer, box);
  }

  get isOpen(): boolean {
    return !this.box.hidden;
  }

  setPicked(picked: Picked | null): void {
    this.picked = picked;
    this.render();
  }

  /**
   * Also runs on each click on a choice, to move the check mark. A chosen agent that is gone gives
   * way to the first one, and null, for all, lasts only while there are two or more. With b chosen
   * out of a and b, a new list of just a chooses a.
   */
  setAgents(agents: readonly TreeAgent[]): void {
    this.agents = agents;
    const there = agents.some(({ id }) => id === this.chosen);
    if (!there && (this.chosen !== null || agents.length < 2)) this.chosen = agents[0]?.id ?? null;
    const choice = (id: string | null, label: string, title: string) => {
      const made = button(label, 'ask-agent', () => {
        this.chosen = id;
        this.setAgents(this.agents);
        // The clicked button has just been replaced, so the focus needs a new place.
        this.field.focus();
      });
      made.role = 'radio';
      made.title = title;
      made.ariaChecked = String(id === this.chosen);
      return made;
    };
    this.choices.replaceChildren(
      ...agents.map(({ id, kind, title }) => choice(id, title || kind, kind)),
      ...(agents.length > 1 ? [choice(null, t('Todos'), t('Todos'))] : []),
    );
    if (agents.length === 0) this.close();
    this.render();
  }

  private render(): void {
    const { agents, picked } = this;
    this.offer.hidden = !picked || agents.length === 0 || this.isOpen;
    if (picked) this.offerText.textContent = t('Perguntar sobre {0}', lineCount(picked.to - picked.from + 1));
  }

  private open(): void {
    const { picked } = this;
    if (!picked) return;
    this.asked = { ...picked, excerpt: picked.excerpt };
    const { from, to } = picked;
    this.about.textContent = from === to ? t('Linha {0}', from) : t('Linhas {0} a {1}', from, to);
    // Null also stands for no choice made yet, so opening turns it into the first agent. A
    // question to all is therefore chosen anew each time the box opens.
    if (this.chosen === null && this.agents.length > 0) this.chosen = this.agents[0]!.id;
    // Before `setAgents`, whose `render` hides the pill because the box is open.
    this.box.hidden = false;
    this.say('');
    this.setAgents(this.agents);
    this.field.focus();
  }

  close(): void {
    this.box.hidden = true;
    this.render();
  }

  /**
   * The disabled button doubles as the mark of a question under way. Enter in the field gets here
   * without the button, so it is checked here too, and only `answered` lifts it. An empty comment
   * is sent as well.
   */
  private submit(): void {
    const { agents, asked, chosen } = this;
    const comment = this.field.value.trim();
    if (!asked || this.send.disabled) return;
    this.send.disabled = true;
    const to = chosen === null ? agents.map(({ id }) => id) : [chosen];
    const { from, to: last } = asked;
    post({ type: 'ask', from, to: last, excerpt: asked.excerpt(), comment, agents: to, language: this.language() });
  }

  /** What became of the question. What was typed stays until somebody got it. */
  answered(reached: readonly string[], message?: string): void {
    this.send.disabled = false;
    if (reached.length === 0) {
      this.say(message ?? t('Não consegui enviar: o agente está fechado?'), true);
      return;
    }
    this.field.value = '';
    this.close();
    // `reduce` has no start value and relies on the return above for at least one title. Titles A,
    // B and C are joined in two steps: first A with B, then that with C.
    this.say(
      t(
        'Enviado para {0}',
        reached.reduce((all, title) => t('{0} e {1}', all, title)),
      ),
    );
  }

  /**
   * An empty text hides the line. The old timer goes first, or it would wipe a newer message too
   * early.
   */
  private say(text: string, failed = false): void {
    clearTimeout(this.timer);
    this.said.textContent = text;
    this.said.hidden = text === '';
    this.said.classList.toggle('failed', failed);
    if (text && !failed) this.timer = setTimeout(() => this.say(''), SENT_MS);
  }

  private key(event: KeyboardEvent): void {
    // An Enter that only confirms an input method's suggestion must not send.
    if (event.isComposing) return;
    if (event.key === 'Escape') this.close();
    else if (event.key === 'Enter' && !event.shiftKey && event.target === this.field) this.submit();
    else return;
    // Only for the keys handled above: Enter leaves no line break in the field, and listeners
    // further out do not see the key. Enter on a button returned earlier and still presses it.
    event.preventDefault();
    event.stopPropagation();
  }
}
