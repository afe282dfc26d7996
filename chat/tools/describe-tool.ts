/*
 * Turns a tool call into the view its row is drawn from. The tables of the sibling modules are
 * merged into one map by tool name, and a name found in none of them gets a generic view with its
 * raw input and output.
 */
import type { ToolItem } from '../../src/shared/chat.ts';
import { el } from '../element.ts';
import { t } from '../texts.ts';
import { AGENT_TOOLS } from './agent-tools.ts';
import { FILE_TOOLS } from './file-tools.ts';
import { outputPanel, panel, pre } from './panels.ts';
import { SEARCH_TOOLS } from './search-tools.ts';
import { SHELL_TOOLS } from './shell-tools.ts';
import { TASK_TOOLS } from './task-tools.ts';
import type { ToolView } from './tool-view.ts';

/**
 * On a name present in two tables, the later table in this list wins.
 */
const KNOWN: ReadonlyMap<string, (item: ToolItem) => ToolView> = new Map(
  [SHELL_TOOLS, FILE_TOOLS, SEARCH_TOOLS, AGENT_TOOLS, TASK_TOOLS].flatMap((views) => Object.entries(views)),
);

export const describeTool = (item: ToolItem): ToolView => (KNOWN.get(item.tool.name) ?? unknownTool)(item);

/** Tools of other programs are called "mcp__server__tool". */
function unknownTool({ tool }: ToolItem): ToolView {
  const words = (name: string): string => name.replaceAll('_', ' ');
  // The server part is lazy, so it ends at the first double underscore: "mcp__a__b__c" gives
  // server "a" and name "b__c". Without a match both stay undefined and the full name is shown.
  const [, server, name] = /^mcp__(.+?)__(.+)$/s.exec(tool.name) ?? [];
  return {
    icon: 'tool',
    label: name ? [el('b', '', words(name)), ` · ${words(server!)}`] : [el('b', '', tool.name)],
    body: [() => panel(t('Entrada'), pre(JSON.stringify(tool.input ?? {}, null, 2))), outputPanel(tool)],
  };
}
