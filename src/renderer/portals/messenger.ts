// The person's messenger in a portal. What its page can do is a script of its own, which only goes into that page, and only
// once an agent may use it.
import { native } from '../base/native.ts';
import type { GuestView } from './guest-view.ts';

const SITE = 'web.whatsapp.com';
/** What the script leaves in the page. */
const FUNCTIONS = 'kestMessenger';

/** Tests have a page of their own. */
let testHost: string | null = null;
let script: Promise<string> | undefined;

export async function learnTestHost(): Promise<void> {
  testHost = await native().portalWhatsAppTestHost();
}

export function isMessenger(address: string | null): boolean {
  if (!address || !URL.canParse(address)) return false;
  const { host, hostname } = new URL(address);
  return hostname.replace(/\.$/, '') === SITE || host === testHost;
}

/** The page may change after its address was looked at, and before the code runs: so the code itself looks again. */
export function elsewhere(code: string): string {
  const hosts = JSON.stringify([SITE, `${SITE}.`, testHost]);
  return `if (${hosts}.includes(location.host)) throw new Error('agents may not use WhatsApp'); ${code}`;
}

async function load(): Promise<string> {
  const answer = await fetch('./messenger-page.js');
  if (!answer.ok) throw new Error(`messenger-page.js: ${answer.status}`);
  return answer.text();
}

export async function askMessenger(view: GuestView, op: 'chats' | 'messages' | 'send', args: object): Promise<unknown> {
  if ((await view.script(`'${FUNCTIONS}' in globalThis`)) !== true) {
    script ??= load();
    script.catch(() => (script = undefined));
    await view.script(`(()=>{${await script}\n})()`);
  }
  return view.script(`await globalThis.${FUNCTIONS}.${op}(${JSON.stringify(args)})`);
}
