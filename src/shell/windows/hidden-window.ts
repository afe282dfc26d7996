// A window that nobody sees. The system tells it of clicks on the tray's icon, of sleep, and of the end of the session.
import { answering, createWindow, dispatchMessage, peekMessage, setWindowValue, usualAnswer } from './functions.ts';

const ANSWERS = -4;
const MESSAGE_SIZE = 48;
/** In milliseconds: soon enough for a click. */
const LOOK = 50;

type Handler = (word: number, long: number) => number | void;

export class HiddenWindow {
  readonly handle: number;
  private readonly handlers = new Map<number, Handler>();

  constructor(title: string) {
    this.handle = createWindow(0, 'STATIC', title, 0, 0, 0, 0, 0, 0, 0, 0, 0);
    const answer = (window: number, message: number, word: number, long: number): number =>
      this.handlers.get(message)?.(word, long) ?? usualAnswer(window, message, word, long);
    setWindowValue(this.handle, ANSWERS, answering(answer as (...values: number[]) => number));
    const message = Buffer.alloc(MESSAGE_SIZE);
    setInterval(() => {
      while (peekMessage(message, 0, 0, 0, 1)) dispatchMessage(message);
    }, LOOK);
  }

  on(message: number, handler: Handler): void {
    this.handlers.set(message, handler);
  }
}
