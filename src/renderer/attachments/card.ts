// A file on the canvas: pictures, videos and PDFs show, a text can be edited in its card, every other file stands as its
// icon and name. The main process serves its content, which the engine keeps.

import { byteCount } from '../../shared/byte-count.ts';
import { report } from '../../shared/report.ts';
import { fieldsOf } from '../../shared/validate.ts';
import type { FileInfo, Node } from '../../shared/workspace.ts';
import { api } from '../base/api.ts';
import { has } from '../base/features.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { CardView } from '../cards/card.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { boardIcon, fileSymbol } from '../ui/icons.ts';
import { openAttachment } from '../ui/open-guard.ts';
import type { PdfView } from '../viewer/pdf-view.ts';
import { fileParts } from './file-parts.ts';
import type { TextEditor } from './text-editor.ts';

type Face = 'icon' | 'image' | 'video' | 'pdf' | 'editor';

/** These use the mouse themselves. */
const SHIELDED: ReadonlySet<Face> = new Set(['video', 'pdf', 'editor']);

export class FileCard extends CardView {
  readonly workspaceId: string;
  /** Shown in place of the file. */
  editor: TextEditor | null = null;
  pdf: PdfView | null = null;
  private readonly view = h('div', 'file-view');
  private readonly foot = h('div', 'card-foot file-foot');
  private footKey = '';
  private viewKey = '';
  /** The address of a picture or video that the browser could not show. */
  private broken = '';
  /** Where the file was that shows from its own place, when it is no longer there. */
  private lost: string | null = null;

  constructor(node: Node, workspaceId: string) {
    super(node, true);
    this.workspaceId = workspaceId;
    this.content.append(this.view, this.foot);
    listen(this.view, 'dblclick', () => !SHIELDED.has(this.face) && void this.openFile());
    this.show();
    if (this.file.asset === null) void this.look();
  }

  get file(): FileInfo {
    return this.node.file!;
  }

  /** Of the file's content, as the page asks for it. */
  get url(): string {
    const { asset, size } = this.file;
    const version = encodeURIComponent(`${asset ?? ''} ${size}`);
    return `file/${encodeURIComponent(this.workspaceId)}/${encodeURIComponent(this.id)}?v=${version}`;
  }

  get footerText(): string {
    return this.foot.textContent;
  }

  /** A text, which the engine lets the window edit. */
  get canEdit(): boolean {
    return this.file.text === true && has('fileEditor');
  }

  get wantsEditor(): boolean {
    return this.canEdit && this.file.editor === true && fileParts.now !== null;
  }

  private get face(): Face {
    const { kind } = this.file;
    if (this.isLost) return 'icon';
    if (this.wantsEditor) return 'editor';
    if (kind === 'pdf') return fileParts.now ? 'pdf' : 'icon';
    return (kind === 'image' || kind === 'video') && this.broken !== this.url ? kind : 'icon';
  }

  private get isLost(): boolean {
    return this.file.asset === null && this.lost !== null;
  }

  /** With the system's own program for it. */
  async openFile(): Promise<boolean> {
    const opened = await openAttachment(this.workspaceId, this.id).catch((error: unknown) => {
      report(error);
      return false;
    });
    if (this.file.asset === null) void this.look();
    return opened;
  }

  override updated(): void {
    this.show();
  }

  override focusContent(): void {
    const part: { focus(): void } | null = this.editor ?? this.pdf ?? this.view.querySelector('video');
    part?.focus();
  }

  override goOnTyping(text: string): void {
    this.editor?.type(text);
  }

  override settled(): void {
    this.pdf?.sharpen();
  }

  override didResize(): void {
    this.pdf?.sharpen();
  }

  override dispose(): void {
    this.leaveFace();
    super.dispose();
  }

  show(): void {
    const { kind, name, size } = this.file;
    const about = kind === 'folder' ? [name] : [name, byteCount(size, currentLanguage())];
    const footKey = about.join('\n');
    if (footKey !== this.footKey) {
      this.footKey = footKey;
      this.foot.replaceChildren(...about.map((text, index) => h('span', index === 0 ? 'cut' : 'file-size', text)));
    }
    const { face } = this;
    // the engine's own copy holds the same; an editor follows its file by itself
    const viewKey = JSON.stringify(face === 'editor' ? [face] : [face, kind, name, size, this.isLost]);
    if (viewKey === this.viewKey) {
      this.editor?.follow(this.file);
      return;
    }
    this.viewKey = viewKey;
    this.leaveFace();
    this.shield!.hidden = !SHIELDED.has(face);
    this.el.classList.toggle('editing-file', face === 'editor');
    this.view.replaceChildren(this.faceElement(face));
  }

  private leaveFace(): void {
    this.editor?.dispose();
    this.pdf?.dispose();
    this.editor = this.pdf = null;
  }

  private faceElement(face: Face): HTMLElement {
    switch (face) {
      case 'editor':
        this.editor = fileParts.now!.editor(this);
        return this.editor.page.view.el;
      case 'pdf':
        this.pdf = fileParts.now!.pdf(this.url);
        return this.pdf.el;
      case 'image':
        return this.picture();
      case 'video':
        return this.video();
      case 'icon':
        return this.icon();
    }
  }

  private picture(): HTMLElement {
    const el = h('img', 'moves-card');
    el.alt = this.file.name;
    el.draggable = false;
    el.decoding = 'async';
    el.src = this.url;
    listen(el, 'error', () => this.giveUp());
    return el;
  }

  private video(): HTMLElement {
    const el = h('video');
    el.controls = true;
    el.preload = 'metadata';
    el.src = this.url;
    listen(el, 'error', () => this.giveUp());
    return el;
  }

  /** It stands as its icon, which opens the file elsewhere. */
  private giveUp(): void {
    this.broken = this.url;
    this.show();
    if (this.file.asset === null) void this.look();
  }

  /** Whether the file is still where it was. */
  private async look(): Promise<void> {
    const reply = await api.request('attachments.locate', { workspace: this.workspaceId, node: this.id });
    if (!('ok' in reply)) return;
    const { exists, path } = fieldsOf(reply.ok);
    const lost = exists === false && typeof path === 'string' ? path : null;
    if (lost === this.lost) return;
    this.lost = lost;
    this.broken = '';
    this.show();
  }

  private icon(): HTMLElement {
    const el = drawn('file-icon moves-card', boardIcon(fileSymbol(this.file.kind), 44, { stroke: 1.1 }));
    const problem = this.isLost
      ? lostText(this.file, this.lost!)
      : this.broken === this.url && t('Não dá para mostrar aqui. Dois cliques abrem no programa do sistema.');
    if (problem) el.append(h('span', 'file-broken', problem));
    return el;
  }
}

const lostText = ({ kind }: FileInfo, path: string): string =>
  kind === 'folder'
    ? t('A pasta não está mais em %@. Dois cliques procuram de novo.', path)
    : t('O arquivo não está mais em %@. Dois cliques procuram de novo.', path);
