// The desktop's own dialog for choosing files. Unlike the browser's it takes a title, the name of its button, and the folder
// that it starts in, also a hidden one.
import { fileURLToPath } from 'node:url';
import type { Variant } from '@jellybrick/dbus-next';
import type { Bus, Remote } from './bus.ts';

export interface FileWish {
  readonly title: string;
  readonly button?: string | undefined;
  readonly several: boolean;
  readonly folder?: string | undefined;
}

const SERVICE: Remote = {
  name: 'org.freedesktop.portal.Desktop',
  path: '/org/freedesktop/portal/desktop',
  interface: 'org.freedesktop.portal.FileChooser',
};
const ANSWER = { interface: 'org.freedesktop.portal.Request', member: 'Response' };

let last = 0;

/** The chosen paths; none when the person cancels. Fails on a desktop without such a dialog. */
export async function chooseFiles(bus: Bus, { title, button, several, folder }: FileWish): Promise<string[]> {
  const { Variant: Value } = bus.library;
  const token = `kestrun${++last}`;
  const request = `${SERVICE.path}/request/${bus.name.slice(1).replaceAll('.', '_')}/${token}`;
  let answer = (_uris: string[]): void => {};
  const answered = new Promise<string[]>((resolve) => (answer = resolve));
  const stop = await bus.onSignal(ANSWER, ([, results], path) => {
    if (path === request) answer(((results as Record<string, Variant<string[]>>).uris?.value ?? []) as string[]);
  });
  try {
    await bus.call(SERVICE, 'OpenFile', 'ssa{sv}', '', title, {
      handle_token: new Value('s', token),
      multiple: new Value('b', several),
      ...(button && { accept_label: new Value('s', button) }),
      ...(folder && { current_folder: new Value('ay', Buffer.from(`${folder}\0`)) }),
    });
    return (await answered).map((uri) => fileURLToPath(uri));
  } finally {
    stop();
  }
}
