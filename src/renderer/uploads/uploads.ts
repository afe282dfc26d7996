// Files for a terminal: pasted, or dropped on it. The terminal gets their paths on its machine, typed at its prompt. Files
// of this computer are copied to a server first; what has no path at all is sent to the engine, which stores it there.
import type { FileRef } from '../../shared/files.ts';
import { parseUploaded } from '../../shared/machine-records.ts';
import { MAX_UPLOAD_BYTES } from '../../shared/protocol.ts';
import { LOCAL } from '../../shared/target.ts';
import type { EngineApi } from '../base/api.ts';
import { parsed } from '../base/engine-text.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import type { TerminalCard } from '../terminals/card.ts';
import type { Toast } from '../ui/toasts.ts';
import type { ChatFiles } from './chat-files.ts';
import { refusedPathsWarning, typedPaths, typeRefused, type QuoteStyle } from './typed-paths.ts';
import {
  base64Bytes,
  fileToBase64,
  MAX_CALL_BYTES,
  megabytes,
  uploadBatches,
  type UploadFile,
} from './upload-files.ts';

export interface UploadHost {
  api: EngineApi;
  toast: Toast;
  /** The system that the engine runs on; null while it is not ready. */
  platform(): string | null;
  /** Gives the card the keyboard, when it is still on screen. Files may take long, and then find the person elsewhere: so first. */
  focus(terminal: TerminalCard): void;
  /** What takes the files of cards that show their chat. */
  inChat(run: (files: ChatFiles) => Promise<void>): void;
  /** Where the files lie on the terminal's machine, copied there first when it is another one; null after a notice. */
  pathsThere(terminal: TerminalCard, refs: readonly FileRef[]): Promise<readonly string[] | null>;
}

/** A file or folder of this computer. */
export interface KnownPath {
  readonly path: string;
  readonly isFolder?: boolean;
}

const isRemote = ({ target }: TerminalCard): boolean => target.kind === 'host';

export class Uploads {
  private readonly host: UploadHost;

  constructor(host: UploadHost) {
    this.host = host;
  }

  quoteStyle(terminal: TerminalCard): QuoteStyle {
    return !isRemote(terminal) && this.host.platform() === 'windows' ? 'windows' : 'posix';
  }

  /** The terminal's server gets files only by their content. */
  mustSend(terminal: TerminalCard): boolean {
    return isRemote(terminal) && !has('files');
  }

  /** Where files of this computer lie on the terminal's machine; null after a notice. */
  async pathsThere(terminal: TerminalCard, files: readonly KnownPath[]): Promise<readonly string[] | null> {
    if (!isRemote(terminal)) return files.map(({ path }) => path);
    const refs = files.map(({ path, isFolder = false }) => ({ target: LOCAL, path, isFolder }));
    return this.host.pathsThere(terminal, refs);
  }

  async paste(terminal: TerminalCard): Promise<void> {
    if (terminal.showsChat) return this.host.inChat((chat) => chat.paste(terminal));
    const mustSend = this.mustSend(terminal);
    const found = await native().clipboardPayload(mustSend, true);
    switch (found.kind) {
      case 'text':
        return terminal.input.paste(found.text);
      case 'tooBig':
        this.refuseTotal(found.bytes);
        return;
      case 'image':
        return this.upload(terminal, [found.file]);
      case 'files':
        if (mustSend) return this.upload(terminal, found.files ?? []);
        return this.typeKnown(
          terminal,
          found.paths.map((path) => ({ path, isFolder: found.dirs.includes(path) })),
        );
    }
  }

  private async typeKnown(terminal: TerminalCard, files: readonly KnownPath[]): Promise<void> {
    this.focus(terminal);
    const paths = await this.pathsThere(terminal, files);
    if (paths) this.type(terminal, paths);
  }

  async drop(terminal: TerminalCard, files: readonly File[]): Promise<void> {
    if (files.length === 0) return;
    if (terminal.showsChat) return this.host.inChat((chat) => chat.drop(terminal, files));
    const paths = await Promise.all(files.map((file) => native().pathForFile(file)));
    if (!this.mustSend(terminal) && paths.every(Boolean)) {
      return this.typeKnown(
        terminal,
        paths.map((path) => ({ path })),
      );
    }
    const total = files.reduce((sum, { size }) => sum + size, 0);
    if (total > MAX_UPLOAD_BYTES) {
      this.refuseTotal(total);
      return;
    }
    const read = files.map(async (file) => ({ name: file.name || 'arquivo', data: await fileToBase64(file) }));
    let uploads: UploadFile[];
    try {
      uploads = await Promise.all(read);
    } catch (error) {
      return this.host.toast(t('Não deu para ler o arquivo: %@', (error as Error).message), 'error');
    }
    await this.upload(terminal, uploads);
  }

  focus(terminal: TerminalCard): void {
    this.host.focus(terminal);
  }

  /** Types the paths at the terminal's prompt. */
  type(terminal: TerminalCard, paths: readonly string[]): void {
    const style = this.quoteStyle(terminal);
    const refused = paths.filter((path) => typeRefused(path, style));
    if (refused.length > 0) this.host.toast(refusedPathsWarning(refused), 'error');
    const text = typedPaths(paths, style);
    if (text !== '') terminal.input.paste(text);
  }

  async upload(terminal: TerminalCard, files: readonly UploadFile[]): Promise<void> {
    this.focus(terminal);
    const paths = await this.send(terminal, files);
    if (paths) this.type(terminal, paths);
  }

  /** Where the files now lie on the terminal's machine; null after a notice. */
  async send({ workspaceId, id }: TerminalCard, files: readonly UploadFile[]): Promise<string[] | null> {
    if (!has('files.upload')) return this.refuse(t('Este motor ainda não recebe arquivos colados.'));
    const total = files.reduce((sum, { data }) => sum + base64Bytes(data), 0);
    if (total > MAX_UPLOAD_BYTES) return this.refuseTotal(total);
    const batches = uploadBatches(files);
    if (!batches) {
      const text = t('Um arquivo passa do tamanho que o motor recebe de uma vez (%@).', megabytes(MAX_CALL_BYTES));
      return this.refuse(text);
    }
    const paths: string[] = [];
    for (const batch of batches) {
      const asked = { workspace: workspaceId, node: id, files: batch };
      const reply = parsed(await this.host.api.request('files.upload', asked), parseUploaded);
      if ('err' in reply) return this.refuse(t('O motor não recebeu o arquivo: %@', reply.err.msg));
      paths.push(...reply.ok);
    }
    return paths;
  }

  refuseTotal(bytes: number): null {
    return this.refuse(t('Grande demais para colar: %@ (até %@).', megabytes(bytes), megabytes(MAX_UPLOAD_BYTES)));
  }

  private refuse(text: string): null {
    this.host.toast(text, 'error');
    return null;
  }
}
