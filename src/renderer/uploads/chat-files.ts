// Files for an agent's chat: chosen, dropped or pasted. Pictures join the next message; every other file is named in it, by
// its path on the machine where the agent runs, and is sent there first when that is another one.
import type { ChatImage } from '../../shared/bridge.ts';
import { CHAT_IMAGE_READ_BYTES, chatImageType } from '../../shared/chat-files.ts';
import { MAX_UPLOAD_BYTES } from '../../shared/protocol.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import type { TerminalCard } from '../terminals/card.ts';
import type { Toast } from '../ui/toasts.ts';
import { fitPicture } from './chat-picture.ts';
import { chatPaths, refusedPathsWarning, typeRefused } from './typed-paths.ts';
import { base64Bytes, fileToBase64 } from './upload-files.ts';
import type { Uploads } from './uploads.ts';

/** A file on its way into the next message. `path`: on this computer, or empty. */
type ChatFile =
  | ({ readonly kind: 'image'; readonly path: string; readonly name: string } & ChatImage)
  | {
      readonly kind: 'file';
      readonly path: string;
      readonly name: string;
      /**
       * paste() sets it from the clipboard's `dirs`; it travels on to `uploads.pathsThere` with
       * the path.
       */
      readonly isFolder?: boolean;
      /**
       * Base64 of the content. Missing when it was not read; the file can then be named by its
       * path but not sent.
       */
      readonly data?: string;
    };

/** A picture that stays too large however it is shrunk goes as a file. */
async function fit(file: ChatFile): Promise<ChatFile> {
  if (file.kind === 'file') return file;
  const { path, name, mediaType, data } = file;
  const fitted = await fitPicture({ mediaType, data });
  // The fitted type and data are spread last, so they replace the old ones while path and name
  // stay. The fallback keeps the data, because the file may have to be sent.
  return fitted ? { ...file, ...fitted } : { kind: 'file', path, name, data };
}

const picturesOf = (files: readonly ChatFile[]): ChatImage[] =>
  files.flatMap((file) => (file.kind === 'image' ? { mediaType: file.mediaType, data: file.data } : []));

/**
 * Choosing, dropping and pasting each turn what they find into ChatFile entries and end in add(),
 * which attaches the pictures and inserts the paths of the rest. Only pasted text goes to the chat
 * directly, and what is too large ends at `refuseTotal`.
 */
export class ChatFiles {
  private readonly uploads: Pick<Uploads, 'focus' | 'mustSend' | 'pathsThere' | 'quoteStyle' | 'refuseTotal' | 'send'>;
  private readonly toast: Toast;

  constructor(uploads: ChatFiles['uploads'], toast: Toast) {
    this.uploads = uploads;
    this.toast = toast;
  }

  /** The person chooses them. */
  async pick(card: TerminalCard): Promise<void> {
    const options = { title: t('Anexar arquivos'), button: t('Anexar'), withData: this.uploads.mustSend(card) };
    const { files, tooBig } = await native().pickFiles(options);
    if (tooBig === undefined) await this.add(card, Promise.resolve(files));
    else this.uploads.refuseTotal(tooBig);
  }

  async drop(card: TerminalCard, files: readonly File[]): Promise<void> {
    await this.add(card, this.read(card, files));
  }

  /** None when they are too large or cannot be read, which the person is told. */
  private async read(card: TerminalCard, files: readonly File[]): Promise<readonly ChatFile[]> {
    // The paths come first, because a file without one must be read whatever the card is.
    const paths = await Promise.all(files.map((file) => native().pathForFile(file)));
    const mustRead = (index: number): boolean => this.uploads.mustSend(card) || !paths[index];
    const isPicture = ({ name, size }: File): boolean =>
      chatImageType(name) !== undefined && size <= CHAT_IMAGE_READ_BYTES;
    // Summed before anything is read. Pictures are left out even though they are read below, as
    // isPicture holds each to a limit of its own. A text of 30 MiB with a path on a local card
    // adds 0.
    const total = files.reduce((sum, file, index) => sum + (mustRead(index) && !isPicture(file) ? file.size : 0), 0);
    if (total > MAX_UPLOAD_BYTES) {
      this.uploads.refuseTotal(total);
      return [];
    }
    // All reads start at once. Promise.all keeps the order of the files, and a single failure
    // discards the whole lot: add() then gets an empty list and ends before the focus.
    const read = files.map(async (file, index): Promise<ChatFile> => {
      const known = { path: paths[index]!, name: file.name || 'arquivo' };
      if (isPicture(file)) {
        return { kind: 'image', ...known, mediaType: chatImageType(file.name)!, data: await fileToBase64(file) };
      }
      // Spreading `false` adds nothing, so a file that need not be read has no `data`.
      return { kind: 'file', ...known, ...(mustRead(index) && { data: await fileToBase64(file) }) };
    });
    try {
      return await Promise.all(read);
    } catch (error) {
      this.toast(t('Não deu para ler o arquivo: %@', (error as Error).message), 'error');
      return [];
    }
  }

  async paste(card: TerminalCard): Promise<void> {
    const { chat } = card;
    const found = await native().clipboardPayload(this.uploads.mustSend(card) || 'images', false);
    switch (found.kind) {
      case 'text':
        if (!found.text) return;
        chat?.call('insert', found.text);
        chat?.focus();
        return;
      case 'tooBig':
        this.uploads.refuseTotal(found.bytes);
        return;
      case 'image': {
        // The empty path matters if the picture stays too large: as a file it is then sent under
        // this name, not looked up on this computer.
        const picture = { kind: 'image', path: '', name: 'imagem.png', mediaType: 'image/png' } as const;
        await this.add(card, Promise.resolve([{ ...picture, data: found.file.data }]));
        return;
      }
      case 'files': {
        const read = new Map(found.files?.map((file) => [file.path, file]));
        const files = found.paths.map((path): ChatFile => {
          // A path without an entry in `read` gets its last part as name, split at either slash,
          // and no data. It then goes as a file, even if its name is that of a picture.
          const { name = path.split(/[/\\]/).at(-1)!, data } = read.get(path) ?? {};
          const mediaType = chatImageType(name);
          const isPicture = data !== undefined && mediaType && base64Bytes(data) <= CHAT_IMAGE_READ_BYTES;
          if (isPicture) return { kind: 'image', path, name, mediaType, data };
          return { kind: 'file', path, name, isFolder: found.dirs.includes(path), data };
        });
        await this.add(card, Promise.resolve(files));
      }
    }
  }

  private async add(card: TerminalCard, reading: Promise<readonly ChatFile[]>): Promise<void> {
    const { chat } = card;
    if (!chat) return;
    const fitting = reading.then((files) => Promise.all(files.map(fit)));
    // The chat gets a promise before any file is read or shrunk. It is awaited only after the
    // focus, so that shrinking does not hold the focus up.
    const attached = chat.attachPictures(fitting.then(picturesOf));
    if ((await reading).length === 0) return;
    this.uploads.focus(card);
    await attached;
    // Taken from the fitted list, not from `reading`: a picture that stayed too large has become a
    // file by now and must be named here.
    const others = (await fitting).filter((file) => file.kind === 'file');
    const paths = await this.pathsThere(card, others);
    const style = this.uploads.quoteStyle(card);
    // chatPaths leaves out the same paths by itself, so the others still reach the chat. When
    // nothing is left, `words` is empty and nothing is inserted.
    const refused = paths.filter((path) => typeRefused(path, style));
    if (refused.length > 0) this.toast(refusedPathsWarning(refused), 'error');
    const words = chatPaths(paths, style);
    if (words) chat.call('insert', words);
  }

  /** Where the agent finds the files. One without a path there and without data is left out. */
  private async pathsThere(card: TerminalCard, files: readonly (ChatFile & { kind: 'file' })[]): Promise<string[]> {
    const { uploads } = this;
    // When files must be sent, a path of this computer says nothing to the agent, so none counts
    // as known.
    const known = uploads.mustSend(card) ? [] : files.filter(({ path }) => path);
    const sent = files
      .filter((file) => !known.includes(file))
      .flatMap(({ name, data }) => (data === undefined ? [] : { name: name || 'arquivo', data }));
    const paths = known.length > 0 ? await uploads.pathsThere(card, known) : [];
    const stored = sent.length > 0 ? await uploads.send(card, sent) : [];
    // Known paths come before sent ones, whatever the order of the files: solto.txt without a
    // path, then b.txt with one, gives b.txt first. Null from either call counts as no paths, and
    // the other's still go in.
    return [...(paths ?? []), ...(stored ?? [])];
  }
}
