/*
 * Picks the renderer for one conversation entry by its `kind` and hands back the element that it
 * builds. Nothing is kept or put into the page here.
 */
import type { ChatItem } from '../../src/shared/chat.ts';
import { el, wrap } from '../element.ts';
import { t } from '../texts.ts';
import { renderTool } from '../tools/tool-row.ts';
import { renderText } from './answer.ts';
import { noticeLine, renderNotice } from './notice.ts';
import { renderResult } from './result.ts';
import { renderThinking } from './thinking.ts';
import { renderUser } from './user-message.ts';

/** The element of any entry of the conversation. */
export function renderItem(item: ChatItem): HTMLElement {
  switch (item.kind) {
    case 'user':
      return renderUser(item);
    case 'text':
      return renderText(item);
    case 'thinking':
      return renderThinking(item);
    case 'tool':
      return renderTool(item);
    case 'notice':
      return renderNotice(item);
    case 'result':
      return renderResult(item);
    case 'divider':
      return wrap('div', 'divider', el('span', '', t('Conversa resumida')));
    default: // a newer engine may know more kinds
      // The cast is for a kind the types don't list. Without a `text` it still gives a notice
      // line, with empty words, so the caller has an element either way.
      return noticeLine('info', (item as { text?: string }).text ?? '', '');
  }
}
