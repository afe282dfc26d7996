import { listen } from '../ui/element.ts';

/** The kind of drag data that a dragged tab or pane header carries; its text is the id of the card. */
export const TAB_DRAG = 'application/x-kestrun-tab';

export const carriesTab = ({ dataTransfer }: DragEvent): boolean => dataTransfer?.types.includes(TAB_DRAG) === true;

/** The row takes tabs that are dropped on it, and lights up while one is over it. */
export function acceptTabs(row: HTMLElement, drop: (card: string) => void): void {
  const light = (on: boolean) => row.classList.toggle('tab-over', on);
  listen(row, 'dragover', (event) => {
    if (!carriesTab(event)) return;
    event.preventDefault();
    event.dataTransfer!.dropEffect = 'move';
    light(true);
  });
  listen(row, 'dragleave', ({ relatedTarget }) => {
    if (!row.contains(relatedTarget as Node | null)) light(false);
  });
  listen(row, 'drop', (event) => {
    if (!carriesTab(event)) return;
    event.preventDefault();
    light(false);
    const card = event.dataTransfer!.getData(TAB_DRAG);
    if (card) drop(card);
  });
}
