// What can be read of a page: its picture, its cookies, and whatever a script gives.
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import type { Session } from '../pipe.ts';

const SCRIPT_PATIENCE = 55_000;
/** The browser makes no taller ones. */
const TALLEST = 16_000;

const AS_PNG = `async (data) => {
  const picture = await createImageBitmap(new Blob([Uint8Array.from(atob(data), (part) => part.charCodeAt(0))]));
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  canvas.getContext('2d').drawImage(picture, 0, 0);
  const bytes = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
  return btoa(bytes.reduce((text, byte) => text + String.fromCharCode(byte), ''));
}`;

export class PageReader {
  private readonly session: Session;
  private readonly frame: string;

  constructor(session: Session, frame: string) {
    this.session = session;
    this.frame = frame;
  }

  /** PNG in base64. `longest`: of its sides, in pixels. */
  async shot({ full = false, longest = Infinity }: { full?: boolean; longest?: number }): Promise<string> {
    const { session } = this;
    const { cssContentSize, cssLayoutViewport } = await session.send('Page.getLayoutMetrics');
    const { width, height } = full
      ? cssContentSize
      : { width: cssLayoutViewport.clientWidth, height: cssLayoutViewport.clientHeight };
    const { pageX, pageY } = cssLayoutViewport;
    const seen = { width, height: Math.min(height, TALLEST) };
    const scale = Math.min(1, longest / Math.max(seen.width, seen.height));
    const clip = { x: full ? 0 : pageX, y: full ? 0 : pageY, ...seen, scale };
    const { data } = await session.send('Page.captureScreenshot', { format: 'png', clip, captureBeyondViewport: full });
    return data;
  }

  /** As it would be printed, in base64. */
  async pdf(): Promise<string> {
    const paper = { paperWidth: 8.27, paperHeight: 11.69, preferCSSPageSize: true }; // A4, unless the page says otherwise
    return (await this.session.send('Page.printToPDF', paper)).data;
  }

  /** `own`: out of the page's reach. Fails with what the code throws. */
  async run(code: string, own = false): Promise<unknown> {
    const { result, exceptionDetails } = await within(this.evaluate(code, own), SCRIPT_PATIENCE);
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value ?? (result.type === 'undefined' ? null : (result.description ?? null));
  }

  async cookies(url: string): Promise<Protocol.Network.Cookie[]> {
    return (await this.session.send('Network.getCookies', { urls: [url] })).cookies;
  }

  /** A picture of the page, as PNG. */
  async image(url: string): Promise<Uint8Array> {
    const { content, base64Encoded } = await this.session.send('Page.getResourceContent', { frameId: this.frame, url });
    const data = base64Encoded ? content : Buffer.from(content).toString('base64');
    return Buffer.from(String(await this.run(`(${AS_PNG})(${JSON.stringify(data)})`, true)), 'base64');
  }

  private async evaluate(expression: string, own: boolean): Promise<Protocol.Runtime.EvaluateResponse> {
    const { session } = this;
    const world = own && { contextId: await this.ownWorld() };
    const how = { awaitPromise: true, userGesture: true, replMode: !own };
    const given = await session.send('Runtime.evaluate', { expression, ...how, ...world });
    const { objectId } = given.result;
    if (!objectId || given.exceptionDetails) return given;
    // as in a console, a promise at the end has not been waited for
    const functionDeclaration = 'async function () { return this; }';
    const whole = { objectId, functionDeclaration, awaitPromise: true, returnByValue: true };
    const answer = session.send('Runtime.callFunctionOn', whole);
    return answer.finally(() => session.tell('Runtime.releaseObject', { objectId })); // else it stays in memory with its page
  }

  private async ownWorld(): Promise<number> {
    const world = await this.session.send('Page.createIsolatedWorld', { frameId: this.frame, worldName: 'kestrun' });
    return world.executionContextId;
  }
}

function within<T>(work: Promise<T>, limit: number): Promise<T> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('the page does not answer')), limit);
  });
  return Promise.race([work, late]).finally(() => clearTimeout(timer));
}
