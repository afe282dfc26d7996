// A file on the canvas: pictures and videos show, every other file stands as its icon and name. The main process serves
// its content, which the engine keeps.

import type { FileInfo, Node } from '../../shared/workspace.ts';
import { report } from '../../shared/report.ts';
import { CardView } from '../canvas/card.ts';
import { openAttachment } from '../open-guard.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { boardIcon, fileSymbol } from '../ui/icons.ts';
import { fileSize } from './file-size.ts';

export class FileCard extends CardView {
  readonly workspaceId: string;
  private readonly view = h('div', 'file-view');
  private readonly foot = h('div', 'card-foot file-foot');
  private shown = '';

  constructor(node: Node, workspaceId: string) {
    super(node, node.file?.kind === 'video');
    this.workspaceId = workspaceId;
    this.content.append(this.view, this.foot);
    // a video has its own use for two clicks
    listen(this.view, 'dblclick', () => this.file.kind !== 'video' && void this.openFile());
    this.show();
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

  /** With the system's own program for it. */
  openFile(): Promise<boolean> {
    return openAttachment(this.workspaceId, this.id).catch((error: unknown) => {
      report(error);
      return false;
    });
  }

  override updated(): void {
    this.show();
  }

  private show(): void {
    const { kind, name, size } = this.file;
    const key = JSON.stringify([kind, name, size]); // the engine's own copy holds the same
    if (key === this.shown) return;
    this.shown = key;
    const about = kind === 'folder' ? [name] : [name, fileSize(size)];
    this.foot.replaceChildren(...about.map((text, index) => h('span', index === 0 ? 'cut' : 'file-size', text)));
    this.view.replaceChildren(kind === 'image' ? this.picture() : kind === 'video' ? this.video() : this.icon());
  }

  private picture(): HTMLElement {
    const el = h('img', 'moves-card');
    el.alt = this.file.name;
    el.draggable = false;
    el.decoding = 'async';
    el.src = this.url;
    listen(el, 'error', () => el.replaceWith(this.icon()));
    return el;
  }

  private video(): HTMLElement {
    const el = h('video');
    el.controls = true;
    el.preload = 'metadata';
    el.src = this.url;
    listen(el, 'error', () => el.replaceWith(this.icon()));
    return el;
  }

  private icon(): HTMLElement {
    const { kind } = this.file;
    const el = drawn('file-icon moves-card', boardIcon(fileSymbol(kind), 44, { stroke: 1.1 }));
    return el;
  }
}
