// The drawing component, and the few things that the rest of the page asks of it. Nothing else here knows how it is drawn.

import {
  CaptureUpdateAction,
  Excalidraw,
  getCommonBounds,
  MainMenu,
  reconcileElements,
  restoreElements,
} from '@excalidraw/excalidraw';
import type { BinaryFileData, ExcalidrawImperativeAPI, ExcalidrawProps } from '@excalidraw/excalidraw/types';
import { createElement } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { el } from '../src/framed/element.ts';
import type { DrawCalls, DrawCamera, DrawLook, DrawPicture, Scene } from '../src/shared/drawings.ts';
import type { Element } from './elements.ts';
import { post } from './link.ts';
import { inLook, isInOtherLook, LOOKS } from './look.ts';
import { lookSwitch } from './look-switch.ts';
import { hint } from './notices.ts';
import { isWorker, language, startLook, startTheme } from './parameters.ts';

const ZOOM = { least: 0.1, most: 30 };
const OPTIONS: ExcalidrawProps['UIOptions'] = {
  canvasActions: { changeViewBackgroundColor: false, export: false, loadScene: false, saveToActiveFile: false },
};

export function openWhiteboard(): Promise<Whiteboard> {
  const host = el('main');
  document.body.append(host);
  const root = createRoot(host);
  return new Promise((resolve) => {
    const board: Whiteboard = new Whiteboard(root, (api) => {
      board.api = api;
      setTimeout(() => resolve(board)); // it takes no drawing while it builds itself
    });
  });
}

export class Whiteboard {
  api!: ExcalidrawImperativeAPI;
  changed: () => void = () => {};
  private readonly root: Root;
  private readonly opened: (api: ExcalidrawImperativeAPI) => void;
  private look = startLook;
  private theme: 'dark' | 'light' = startTheme;
  private isLoaded = false;
  private size = { w: innerWidth, h: innerHeight };

  constructor(root: Root, opened: (api: ExcalidrawImperativeAPI) => void) {
    this.root = root;
    this.opened = opened;
    this.render();
    // copying and pasting ask whether the keyboard is in the whiteboard itself
    const takeKeyboard = (): void => {
      const isFree = document.activeElement === document.body;
      if (isFree) document.querySelector<HTMLElement>('.excalidraw-container')?.focus({ preventScroll: true });
    };
    addEventListener('focus', takeKeyboard);
    addEventListener('resize', () => setTimeout(() => this.keepMiddle())); // the component takes its size first
  }

  /** Also those that were deleted, which other edits must hear of. */
  get elements(): readonly Element[] {
    return this.api.getSceneElementsIncludingDeleted();
  }

  get pictures(): Readonly<Record<string, DrawPicture>> {
    return this.api.getFiles();
  }

  get lookNow(): DrawLook {
    return this.look;
  }

  get isEmpty(): boolean {
    return this.api.getSceneElements().length === 0;
  }

  /** Nothing is open, written or half drawn. */
  get isIdle(): boolean {
    const { activeTool, contextMenu, editingTextElement, newElement, openDialog, openMenu, openPopup } =
      this.api.getAppState();
    const open = contextMenu ?? editingTextElement ?? newElement ?? openDialog ?? openMenu ?? openPopup;
    return !open && activeTool.type === 'selection';
  }

  /** Answers false when nothing was chosen. */
  deselect(): boolean {
    const { selectedElementIds } = this.api.getAppState();
    if (!Object.values(selectedElementIds).some(Boolean)) return false;
    this.api.updateScene({ appState: { selectedElementIds: {}, selectedGroupIds: {} } });
    return true;
  }

  /** What was drawn while the first drawing was on its way stays. Answers whether there was something. */
  load({ camera, look, scene }: DrawCalls['load']): boolean {
    const { api } = this;
    const drawn = this.isLoaded ? [] : this.elements;
    this.look = look;
    this.render();
    this.addPictures(scene?.files ?? {});
    const stored = (scene?.elements ?? []) as unknown as readonly Element[];
    api.updateScene({
      elements: [...restoreElements(stored, null, { repairBindings: true }), ...drawn],
      appState: { ...this.nextItems, viewBackgroundColor: 'transparent' },
      captureUpdate: CaptureUpdateAction.NEVER,
    });
    this.isLoaded = true;
    if (isInOtherLook(api.getSceneElements(), look)) void this.redrawInLook();
    if (camera) this.setCamera(camera);
    else if (drawn.length === 0) this.showAll();
    this.showHint();
    return drawn.length > 0;
  }

  /** Both edits stay; of an element that both have changed, the one that was changed more often. */
  merge(scene: Scene): void {
    this.addPictures(scene.files);
    const theirs = restoreElements(scene.elements as unknown as readonly Element[], null);
    type Theirs = Parameters<typeof reconcileElements>[1];
    const own = this.api.getSceneElementsIncludingDeleted();
    const elements = reconcileElements(own, theirs as unknown as Theirs, this.api.getAppState());
    this.api.updateScene({ elements, captureUpdate: CaptureUpdateAction.NEVER });
  }

  /** As one step that the person can take back. */
  change(elements: readonly Element[]): void {
    this.api.updateScene({ elements, captureUpdate: CaptureUpdateAction.IMMEDIATELY });
  }

  addPictures(pictures: Readonly<Record<string, DrawPicture>>): void {
    this.api.addFiles(Object.values(pictures) as unknown as BinaryFileData[]);
  }

  // How it shows.

  setTheme(theme: 'dark' | 'light'): void {
    this.theme = theme;
    this.render();
  }

  /** Follows the card, which others may change too. */
  setLook(look: DrawLook): void {
    if (look === this.look) return;
    this.look = look;
    this.render();
    void this.redrawInLook();
  }

  /** No step of its own: the card's look is what the person takes back. */
  private async redrawInLook(): Promise<void> {
    await this.fontLoaded();
    this.api.updateScene({
      elements: restoreElements(inLook(this.elements, this.look), null, {
        refreshDimensions: true,
        repairBindings: true,
      }),
      appState: this.nextItems,
      captureUpdate: CaptureUpdateAction.NEVER,
    });
  }

  /** Texts are measured: their font must be there. */
  async fontLoaded(more = ''): Promise<void> {
    const texts = this.elements.map((element) => (element.type === 'text' ? element.text : ''));
    await document.fonts.load(`20px ${LOOKS[this.look].font.name}`, texts.join('') + more || 'a');
  }

  private get nextItems() {
    const { font, roughness } = LOOKS[this.look];
    return { currentItemFontFamily: font.family, currentItemRoughness: roughness };
  }

  /** The canvas shows the page at this size: the drawing is painted with as many pixels. */
  setScale(scale: number): void {
    Object.defineProperty(window, 'devicePixelRatio', { value: scale, configurable: true });
    this.api.refresh();
    this.render();
  }

  zoomAt(x: number, y: number, factor: number): void {
    const { offsetLeft, offsetTop, scrollX, scrollY, zoom } = this.api.getAppState();
    const next = Math.min(ZOOM.most, Math.max(ZOOM.least, zoom.value * factor));
    const shift = 1 / next - 1 / zoom.value;
    this.setCamera({ x: scrollX + (x - offsetLeft) * shift, y: scrollY + (y - offsetTop) * shift, zoom: next });
  }

  /** Everything that is drawn, no larger than it is. */
  showAll(): void {
    if (!this.isEmpty) {
      this.api.scrollToContent(undefined, {
        fitToViewport: true,
        viewportZoomFactor: 0.85,
        maxZoom: 1,
        animate: false,
      });
    }
  }

  /** Where new things have room: below what is there. */
  get below(): { readonly x: number; readonly y: number } {
    const elements = this.api.getSceneElements();
    if (elements.length === 0) return { x: 0, y: 0 };
    const [left, , , bottom] = getCommonBounds(elements);
    return { x: left, y: bottom + 60 };
  }

  /** What stood in the middle of a small card stands there too when the card is lifted or shown as a tab. */
  private keepMiddle(): void {
    const { w, h } = this.size;
    this.size = { w: innerWidth, h: innerHeight };
    if (!this.isLoaded) return;
    const { scrollX, scrollY, zoom } = this.api.getAppState();
    const [x, y] = [(innerWidth - w) / 2, (innerHeight - h) / 2];
    this.setCamera({ x: scrollX + x / zoom.value, y: scrollY + y / zoom.value, zoom: zoom.value });
  }

  private setCamera({ x, y, zoom }: DrawCamera): void {
    type Zoom = ReturnType<ExcalidrawImperativeAPI['getAppState']>['zoom'];
    this.api.updateScene({ appState: { scrollX: x, scrollY: y, zoom: { value: zoom } as Zoom } });
  }

  private showHint(): void {
    hint.show(!isWorker && this.isLoaded && this.isEmpty);
  }

  private render(): void {
    document.documentElement.dataset.theme = this.theme;
    const props: ExcalidrawProps = {
      excalidrawAPI: this.opened,
      langCode: language,
      theme: this.theme,
      UIOptions: OPTIONS,
      handleKeyboardGlobally: true,
      validateEmbeddable: false,
      aiEnabled: false,
      detectScroll: false,
      renderTopRightUI: (isNarrow) => (isNarrow ? null : lookSwitch(this.look)), // the foot of the card has it too
      onLinkOpen: ({ link }, event) => {
        event.preventDefault();
        if (link && URL.canParse(link)) post({ type: 'link', url: link });
      },
      onChange: () => {
        if (!this.isLoaded) return;
        this.showHint();
        this.changed();
      },
      onScrollChange: (x, y, { value }) => {
        if (this.isLoaded) post({ type: 'camera', camera: { x, y, zoom: value } });
      },
    };
    this.root.render(createElement(Excalidraw, props, createElement(MainMenu)));
  }
}
