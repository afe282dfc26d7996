/** The colours that workspaces, cards and roles may have, in the order in which they are offered. */
export const WORKSPACE_COLORS: ReadonlyMap<string, string> = new Map([
  ['gray', '#B4B7CC'],
  ['blue', '#0A84FF'],
  ['green', '#30D158'],
  ['purple', '#BF5AF2'],
  ['orange', '#FF9F0A'],
  ['pink', '#FF375F'],
  ['red', '#FF453A'],
  ['teal', '#40C8E0'],
]);

const MUTED = 'var(--muted)';

export const WORKSPACE_COLOR_NAMES: readonly string[] = [...WORKSPACE_COLORS.keys()];

/** A workspace without a colour follows the theme, and so do gray and a name that the table lacks. */
export function workspaceColor(name: string | null | undefined): string {
  return (name !== 'gray' && WORKSPACE_COLORS.get(name ?? '')) || MUTED;
}

/** A colour of the table is mixed towards the text until it reads on both themes. */
export function tintIcon(el: HTMLElement, name: string | null | undefined): void {
  const color = workspaceColor(name);
  el.classList.toggle('tinted', color !== MUTED);
  el.style.setProperty('--tint', color);
}
