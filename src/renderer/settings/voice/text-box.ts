// A text that is stored while the person writes it. The page around it is drawn anew after every change, so this one
// element is put into each drawing: what was typed meanwhile is never taken back.
import { listen } from '../../ui/element.ts';
import { textArea } from '../../ui/forms.ts';

const PAUSE = 300;

export interface TextBoxOptions {
  name: string;
  label: string;
  placeholder: string;
  height: number;
  save(text: string): Promise<unknown>;
}

export class TextBox {
  readonly el: HTMLTextAreaElement;
  private readonly save: TextBoxOptions['save'];
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** What is stored, or on its way there. */
  private known = '';
  private storing = 0;

  constructor({ name, label, placeholder, height, save }: TextBoxOptions) {
    this.save = save;
    this.el = textArea({ mono: true, name, placeholder });
    this.el.ariaLabel = label;
    this.el.style.height = `${height}px`;
    const later = () => {
      clearTimeout(this.timer);
      this.timer = setTimeout(() => void this.store(), PAUSE);
    };
    listen(this.el, 'input', (event) => {
      if ((event as InputEvent).isComposing) clearTimeout(this.timer);
      else later();
    });
    listen(this.el, 'compositionend', later);
    listen(this.el, 'blur', () => void this.store());
  }

  /** For the next drawing. */
  showing(text: string): HTMLTextAreaElement {
    const { el, known } = this;
    if (el.value === known && text !== known && !this.storing) el.value = this.known = text;
    return el;
  }

  private async store(): Promise<void> {
    clearTimeout(this.timer);
    const { value } = this.el;
    if (value === this.known) return;
    this.known = value;
    this.storing++;
    await this.save(value);
    this.storing--;
  }
}
