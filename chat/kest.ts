// What the window and the engine may call on this page.
import type { ChatConnection, ChatConversation, ChatPayload } from '../src/shared/chat.ts';
import type { ChatImage } from '../src/shared/chat-messages.ts';
import { renderChrome } from './around/chrome.ts';
import { renderStatus } from './around/status.ts';
import { attachImages, restoreAttachments } from './composer/attachments.ts';
import { focusInput, insertText, restoreDraft, takeTyped } from './composer/box.ts';
import { showConversations } from './composer/conversations.ts';
import { whenWhole } from './composer/half-typed.ts';
import { giveBack } from './composer/stop.ts';
import { prepend } from './conversation/earlier.ts';
import { openFind } from './conversation/find.ts';
import { guarded, type PageCalls } from './link.ts';
import { infoChanged } from './menus/menus.ts';
import { state } from './state.ts';
import { applyPayload } from './update.ts';
import { showVoice, voiceBegin, voiceCommit, voiceEnd, voiceInterim, voiceReplace } from './voice/dictation.ts';
import { polished } from './voice/polish.ts';

/**
 * A payload with `prepend` is taken as that alone: its other fields are not applied.
 */
function update(payload: ChatPayload): void {
  // This line stands outside `guarded`, so the fallback keeps a null payload from throwing here.
  const { prepend: part, info, status, requests } = payload ?? {};
  if (part) {
    guarded('prepend', () => prepend(part));
    return;
  }
  guarded('update', () => applyPayload(payload, false));
  // Guarded apart from the step before, so it runs even when that one failed, and a failure is
  // reported under its own name.
  if (info || status || requests) guarded('models', () => infoChanged(info !== undefined));
}

function connection(next: ChatConnection<string>): void {
  // The clock starts only on the change to connecting, so repeated reports keep the first time. It
  // has to come before the next line, which overwrites the old state.
  if (next.state === 'connecting' && state.connection.state !== 'connecting') state.connectingSince = performance.now();
  state.connection = next;
  renderChrome();
}

/**
 * `hearCalls` finds these by name. A failure inside `guarded` is reported as fatal and asks for
 * everything again, while one thrown by another entry is caught in `hearCalls` and only reported.
 * `satisfies` checks the names and still keeps the exact type of each function.
 */
export const kest = {
  reset: (payload: ChatPayload) => guarded('reset', () => applyPayload(payload, true)),
  update,
  connection,
  switchPending: (pending: unknown) => {
    state.switchPending = Boolean(pending);
    renderStatus();
  },
  // Null counts as an empty list.
  conversations: (list: readonly ChatConversation[] | null) => showConversations(list ?? []),
  focus: focusInput,
  draft: whenWhole(restoreDraft),
  attach: (images: readonly ChatImage[]) => attachImages(images),
  pictures: (images: readonly ChatImage[]) => restoreAttachments(images),
  insert: whenWhole(insertText),
  typed: whenWhole(takeTyped),
  giveBack: whenWhole(giveBack),
  // `hearCalls` passes an argument to every call, and the arrow drops it.
  find: () => openFind(),
  voiceBegin: whenWhole(voiceBegin),
  voiceInterim: whenWhole(voiceInterim),
  voiceCommit: whenWhole(voiceCommit),
  voiceReplace: whenWhole(voiceReplace),
  voiceEnd: whenWhole(voiceEnd),
  voice: whenWhole(showVoice),
  polished: whenWhole(polished),
} satisfies PageCalls;
