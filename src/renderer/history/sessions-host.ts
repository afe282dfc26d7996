/*
 * Joins the sheet of conversations to the engine and the boards. Reading goes through requests
 * whose failures become null or an empty list, so the sheet need not know of errors. Going to a
 * card or resuming one passes through `Reopening`, which gathers what is typed until the card is
 * there; every way out after `expect` has to end in a shown card or in `giveUp`.
 */
import {
  parseHistorySessions,
  parseReopened,
  parseTail,
  type ArchivedWorkspace,
  type SessionEntry,
} from '../../shared/history.ts';
import { report } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import { logged } from '../base/logged.ts';
import type { Closing } from './closing.ts';
import type { HistoryHost } from './host.ts';
import type { Reopening } from './reopening.ts';
import type { SessionsSheetHost } from './sessions-sheet.ts';

const LONGEST_TITLE = 40;
const CARD_SIZE = { w: 640, h: 420 };

/**
 * The archived workspaces are needed for their names, as conversations may stand in them.
 */
interface Listed extends HistoryHost {
  archived(): readonly ArchivedWorkspace[];
}

/** What the sheet of all conversations asks for. */
export function sessionsHost(
  host: Listed,
  reopening: Reopening,
  closing: Closing,
  closed: () => void,
): SessionsSheetHost {
  return {
    async load(scan) {
      const reply = await host.api.request('history.sessions', { scan });
      return 'err' in reply ? null : logged('history.sessions', () => parseHistorySessions(reply.ok));
    },
    async tail({ target, agent, conversation, account }) {
      const asked = { target, agent, conversation, ...(account && { account }) };
      const reply = await host.api.request('history.tail', asked);
      // A refused and an unreadable answer both count as no messages, and the detail falls back to
      // its preview.
      return 'err' in reply ? [] : (logged('history.tail', () => parseTail(reply.ok)) ?? []);
    },
    openPreview({ workspace, node }) {
      const board = workspace === null ? null : host.board(workspace);
      return board && node !== null ? closing.previewOf(board, node) : null;
    },
    placeName: (target) => host.placeName(target),
    online: (target) => host.online(target),
    workspaces: () => host.workspaces(),
    // An id that is in neither list gives an empty name.
    workspaceName: (id) => [...host.workspaces(), ...host.archived()].find((one) => one.id === id)?.name ?? '',
    current: () => host.current(),
    canChat: () => host.chatAvailable(),
    goTo({ workspace, node }) {
      if (workspace === null || node === null) return;
      // Before anything is awaited, so that the first keys are not lost to the old field.
      reopening.expect();
      reopening.goTo(workspace, node).catch(report);
    },
    resume: (entry, into, chat) => void resume(host, reopening, entry, into, chat).catch(report),
    copy: (text) => host.copy(text),
    closed,
  };
}

/**
 * An archived card comes back as itself, and `chat` plays no part; a conversation from outside
 * gets a new card.
 */
async function resume(
  host: HistoryHost,
  reopening: Reopening,
  entry: SessionEntry,
  into: string,
  chat: boolean,
): Promise<void> {
  const { status, workspace, node, inArchivedWorkspace, conversation, target, agent, folder, account } = entry;
  if (status === 'archived') {
    // Null tells `reopen` to use the old place. From 'w' into 'w' gives null, from 'w' into 'v'
    // gives 'v'.
    const isHome = into === workspace && !inArchivedWorkspace;
    if (workspace === null || node === null) return;
    reopening.expect();
    return reopening.reopen(workspace, [node], isHome ? null : into);
  }
  reopening.expect();
  // The board is needed before the request, to find a free frame on it.
  const board = conversation === null ? null : await host.open(into);
  if (!board) return reopening.giveUp();
  reopening.expect(); // the workspace that has come into view took the keyboard
  const reply = await host.api.request('history.resume', {
    workspace: into,
    ...{ target, agent, folder, title: shortened(entry.title), conversation },
    chat: chat && host.chatAvailable(),
    frame: host.freeFrame(board, CARD_SIZE),
    ...(account && { account }),
  });
  // Stays undefined after an error, an unreadable answer or an empty list of nodes.
  const card = 'err' in reply ? undefined : logged('history.resume', () => parseReopened(reply.ok))?.nodes[0];
  if (card !== undefined) reopening.whenShown(board, card);
  else reopening.giveUp();
  if ('err' in reply) host.toast(t('Não deu para retomar: %@', reply.err.msg), 'error');
}

/**
 * Counts whole characters, so no emoji is split in half: 41 become 39 and the ellipsis, 40 in all.
 */
function shortened(title: string): string {
  const characters = [...title];
  return characters.length > LONGEST_TITLE ? `${characters.slice(0, LONGEST_TITLE - 1).join('')}…` : title;
}
