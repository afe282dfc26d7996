export interface RequestCard {
  readonly el: HTMLElement;
  /** Answers whether the key, "1" to "9" or "Escape", chose something. */
  key(key: string): boolean;
  /** What the person has written in it and not sent. */
  written?(): string;
}
