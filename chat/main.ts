// An agent's conversation as a page of its own, framed in the agent's card. The engine sends what to show, whole or in
// changes (`update.ts` applies them and redraws the page in one fixed order); what the person does goes back as messages.
//
//   link           the way to the window and back      conversation/   items, groups, scrolling, finding
//   state          everything the page knows           tools/          the rows of the agent's tools
//   kest           what the window may call            around/         what stands around the conversation
//                                                      voice/          dictation and polishing
//
// A part of the page fills the elements that `index.html` has for it; its texts stand in `texts/`, its look in `styles/`.
import { followTheme, reportErrors } from '../src/framed/window-link.ts';
import { startAround } from './around/start.ts';
import { startConversation } from './conversation/start.ts';
import { inspect } from './inspect.ts';
import { kest } from './kest.ts';
import { hearCalls, post } from './link.ts';
import { openLinks } from './open-links.ts';
import { translatePage } from './translate-page.ts';
import { startVoice } from './voice/start.ts';
import { relayToWindow } from './window-gestures.ts';

reportErrors(post);
hearCalls(kest);
followTheme();
relayToWindow();
openLinks();
translatePage();
startConversation();
startAround();
startVoice();
Object.assign(window, { kest: { ...kest, inspect } });
post({ type: 'ready' });
