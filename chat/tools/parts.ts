// What the lines and bodies of tools are made of.
import type { ToolItem } from '../../src/shared/chat.ts';
import type { BodyPart } from '../conversation/row.ts';
import { el } from '../element.ts';
import type { IconName } from '../icons.ts';
import { asText, basename, firstLine, shortPath } from '../words.ts';
import { mdBox, outputPanel, panel, pre } from './panels.ts';
import type { ToolView } from './tool-view.ts';

const CODE_LENGTH = 90;

export type Input = Readonly<Record<string, unknown>>;

export const inputOf = ({ tool }: ToolItem): Input => tool.input ?? {};
export const isRunning = ({ tool }: ToolItem): boolean => tool.status === 'running';

export const code = (value: unknown): HTMLElement => el('span', 'code', firstLine(value, CODE_LENGTH));
export const bold = (value: unknown): HTMLElement => el('b', '', asText(value));
export const boldName = (path: unknown): HTMLElement => bold(basename(path));

/** The folder of a file, from the agent's own. */
export function folderOf(path: unknown): HTMLElement[] {
  const folder = shortPath(path).replace(/\/?[^/]*$/, '');
  if (!folder) return [];
  const made = el('span', 'path');
  made.append(el('bdi', '', folder)); // it is cut at its start
  return [made];
}

export const text =
  (title: string, value: unknown): (() => HTMLElement) =>
  () =>
    panel(title, pre(asText(value)));

/** Left out when there is nothing to show. */
export const textIfAny = (title: string, value: unknown): BodyPart | null =>
  asText(value) ? text(title, value) : null;

export const mdIfAny = (title: string, html: string | undefined): BodyPart | null =>
  html ? () => panel(title, mdBox(html)) : null;

/** A line with what the tool gave back, and nothing else to tell. */
export const plain =
  (icon: IconName, label: (input: Input) => ToolView['label']) =>
  (item: ToolItem): ToolView => ({
    icon,
    label: label(inputOf(item)),
    body: [outputPanel(item.tool)],
  });
