export interface ActionBarState {
  /** The selected cards; empty while another bar takes this one's place. */
  ids: readonly string[];
  /** The group that was chosen by its name. */
  group: { id: string; name: string } | null;
  lifted: string | null;
  cables: boolean;
  /** Cables of the one selected card. */
  links: number;
  chat: { shows: boolean } | null;
  fileFace: { editor: boolean } | null;
  terminal: boolean;
  tree: boolean;
  shellBeside: boolean;
  editor: 'terminal' | 'tree' | null;
  reveal: 'file' | 'tree' | null;
  wand: { on: boolean } | null;
  convert: boolean;
  nameByAI: { naming: boolean } | null;
  reconnect: boolean;
  folder: 'fold' | 'spread' | null;
  move: boolean;
  save: boolean;
}

/** A button whose member is missing is not shown, whatever the state says. */
export interface ActionBarHost {
  rename(id: string): void;
  nameByAI?(id: string): void;
  connect(id: string): void;
  connectGesture(id: string, event: PointerEvent): void;
  focus(id: string): void;
  format(ids: readonly string[]): void;
  remove(): void;
  fold?(): void;
  spread?(): void;
  move?(anchor: DOMRect): void;
  chatMode?(id: string, chat: boolean): void;
  fileView?(id: string, editor: boolean): void;
  duplicate?(id: string): void;
  fileTree?(id: string): void;
  shellBeside?(id: string): void;
  editors?(id: string, anchor: DOMRect): void;
  reveal?(id: string): void;
  reconnect(ids: readonly string[]): void;
  maestro?(id: string): void;
  saveGroup?(): void;
  convert?(id: string): void;
}
