// The services behind the pages' requests for files, the clipboard, editors and secrets, joined to their channels. What
// comes from a page is `unknown` down to the service that checks it.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { fieldsOf } from '../shared/validate.ts';
import { Attachments } from './attachments.ts';
import { fitPageImage } from './chat-image.ts';
import { ClipboardFiles } from './clipboard-files.ts';
import type { ClipboardAccess, FileDialogs, FileIcon, Log, Opener } from './desktop.ts';
import { Editors } from './editors.ts';
import type { EngineLink } from './engine-link.ts';
import type { IpcGuard } from './ipc-guard.ts';
import { OpenGuard, type Surroundings } from './open-guard.ts';
import { readPicked } from './picked-files.ts';
import { clearDelay, SecretClipboard } from './secret-clipboard.ts';
import { ServerSecrets } from './server-secrets.ts';
import type { Translate } from './translate.ts';

export interface ServiceNeeds {
  link: EngineLink;
  /** `writeEverywhere`: as if the text were selected, too. */
  clipboard: ClipboardAccess & { writeEverywhere(text: string): Promise<void> };
  dialogs: FileDialogs;
  opener: Opener;
  fileIcon: FileIcon;
  place: Surroundings;
  userData: string;
  t: Translate;
  log: Log;
  /** Sends a message to the app window when it is there. */
  send(channel: string): void;
}

export interface Services {
  guard: OpenGuard;
  attachments: Attachments;
  editors: Editors;
  secrets: ServerSecrets;
  secretClipboard: SecretClipboard;
}

type Ipc = Pick<IpcGuard, 'handle' | 'listen'>;

export function openServices(ipc: Ipc, needs: ServiceNeeds): Services {
  const { link, clipboard, opener, fileIcon, place, t, log } = needs;
  const guard = new OpenGuard(opener, place, log);
  const attachments = new Attachments({ ...needs, guard });
  const editors = new Editors(opener, fileIcon, place);
  const secretClipboard = new SecretClipboard(clipboard, place.platform, clearDelay(place.env), log);
  const secrets = new ServerSecrets({
    link,
    clipboard: secretClipboard,
    t,
    log,
    hide: () => needs.send('secrets:hide'),
  });

  ipc.handle('app:openExternal', (address: unknown) => guard.openExternal(address));
  ipc.handle('app:openPath', (path: unknown, confirmed: unknown) => guard.openPath(path, false, confirmed));
  ipc.handle('app:showInFolder', (path: unknown, confirmed: unknown) => guard.openPath(path, true, confirmed));

  ipc.handle('attachments:open', (workspace: unknown, node: unknown, confirmed: unknown) =>
    attachments.open(workspace, node, confirmed),
  );
  ipc.handle('attachments:reveal', (workspace: unknown, node: unknown) => attachments.reveal(workspace, node));
  ipc.handle('attachments:pick', (options: unknown) => attachments.pick(options));
  ipc.handle('attachments:save', (name: unknown, data: unknown) => attachments.savePasted(name, data));

  ipc.handle('editors:list', () => editors.installed());
  ipc.handle('editors:open', (id: unknown, folder: unknown) => editors.open(id, folder));

  ipc.handle('secrets:reveal', (id: unknown, kind: unknown, name: unknown, confirmed: unknown) =>
    secrets.fetch({ id, kind, name, confirmed }, false),
  );
  ipc.handle('secrets:copy', (id: unknown, kind: unknown, name: unknown, confirmed: unknown) =>
    secrets.fetch({ id, kind, name, confirmed }, true),
  );
  ipc.handle('accounts:setKey', (id: unknown, key: unknown) => secrets.setAccountKey(id, key));
  ipc.handle('dialog:keyFile', (button: unknown) => pickKeyFile(needs, button));

  ipc.handle('chat:pick', async (options: unknown) => {
    return readPicked(await attachments.pick(options), fieldsOf(options).withData === true);
  });
  ipc.handle('chat:fitImage', (image: unknown) => fitPageImage(image));
  openClipboard(ipc, new ClipboardFiles(clipboard, attachments, place.platform, log), needs);
  return { guard, attachments, editors, secrets, secretClipboard };
}

function openClipboard(ipc: Ipc, files: ClipboardFiles, { clipboard, log }: ServiceNeeds): void {
  ipc.handle('clipboard:read', () => clipboard.readText());
  ipc.handle('clipboard:readSelection', () => clipboard.readSelectionText());
  ipc.listen('clipboard:write', (given: unknown, selected: unknown) => {
    const text = String(given);
    (selected === true ? clipboard.writeEverywhere(text) : clipboard.write({ 'text/plain': text })).catch(
      (error: unknown) => log('[cópia] a área de transferência recusou:', error),
    );
  });
  ipc.handle('clipboard:writeNodes', (clip: unknown, cards: unknown) => files.writeNodes(clip, cards));
  ipc.handle('clipboard:readNodes', () => files.readNodes());
  ipc.handle('clipboard:writeFiles', (paths: unknown) => files.writeFiles(paths));
  ipc.handle('clipboard:files', () => files.files());
  ipc.handle('clipboard:payload', (withData: unknown, textFirst: unknown) => files.payload(withData, textFirst));
  ipc.handle('attachments:clipboard', () => files.canvas());
}

async function pickKeyFile({ dialogs, place }: ServiceNeeds, button: unknown): Promise<string | null> {
  const keys = join(place.home, '.ssh');
  const folder = existsSync(keys) ? keys : place.home;
  const [path] = await dialogs.pick({ folder, ...(typeof button === 'string' && { button }) });
  return path ?? null;
}
