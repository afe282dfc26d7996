// The boxes inside the rows of tools, and inside requests and reports.
import type { ChatTool } from '../../src/shared/chat.ts';
import { decorate } from '../conversation/code-blocks.ts';
import { el, wrap } from '../element.ts';
import { fromEngine } from '../markup.ts';
import { t } from '../texts.ts';
import { terminalPre } from './terminal-pre.ts';

export const panel = (title: string, child: HTMLElement): HTMLElement =>
  wrap('div', 'panel', title && el('div', 'panel-title', title), child);

export const pre = (text: string | undefined, className = ''): HTMLPreElement =>
  el('pre', `scrolls ${className}`.trim(), text);

/** Markup of the engine, with its code blocks framed. */
export function mdBox(html: string): HTMLElement {
  const content = fromEngine(html);
  decorate(content);
  return wrap('div', 'md scrolls', content);
}

function printed({ result, output }: ChatTool): string {
  const streams = [result?.stdout, result?.stderr].filter((text) => text).map((text) => text!.replace(/\n$/, ''));
  return streams.join('\n') || output || '';
}

/** What a tool printed, or null. Text of the error stream is no error by itself: only a failed tool is. */
export function outputPanel(tool: ChatTool, title = t('Saída'), terminal = false): (() => HTMLElement) | null {
  const text = printed(tool);
  if (!text) return null;
  const look = tool.status === 'error' ? 'error' : '';
  return () => panel(title, terminal ? terminalPre(text, `scrolls ${look}`.trim()) : pre(text, look));
}
