// An answer of Claude Code while it is being written.
import { capital } from '../../../shared/capital.ts';
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import type { PageState } from '../page-state.ts';
import { stepKind } from '../step-words.ts';
import { blockId } from './items.ts';

export class ClaudeStream {
  private readonly page: PageState;
  /** The message that is being written, by who says it. */
  private readonly messages = new Map<string, string>();
  private readonly writing = new Set<string>();

  constructor(page: PageState) {
    this.page = page;
  }

  heard(event: Fields, parent: string | undefined): void {
    const speaker = parent ?? '';
    if (event.type === 'message_start') {
      const { id } = fieldsOf(event.message);
      if (typeof id === 'string') this.messages.set(speaker, id);
      return;
    }
    const message = this.messages.get(speaker);
    if (message === undefined || typeof event.index !== 'number') return;
    const id = blockId(message, event.index);
    if (event.type === 'content_block_start') this.begin(id, fieldsOf(event.content_block), parent);
    if (event.type === 'content_block_delta') {
      const { text, thinking } = fieldsOf(event.delta);
      const more = typeof text === 'string' ? text : thinking;
      if (typeof more === 'string') this.page.write(id, more);
    }
    if (event.type === 'content_block_stop') this.end(id);
  }

  /** A turn that was broken off leaves its last text as it is. */
  settle(): void {
    for (const id of this.writing) this.end(id);
    this.messages.clear();
  }

  private begin(id: string, block: Fields, parent: string | undefined): void {
    const place = { id, streaming: true, ...(parent !== undefined && { parent }) };
    const isMain = parent === undefined;
    if (block.type === 'text') {
      this.page.put({ kind: 'text', html: '', source: '', text: '', ...place });
      if (isMain) this.page.report({ activity: 'Escrevendo' });
    } else if (block.type === 'thinking') {
      this.page.put({ kind: 'thinking', html: '', ...place });
      if (isMain) this.page.report({ activity: 'Pensando' });
    } else {
      // what it wants to do is known when all of it has come
      const kind = typeof block.name === 'string' && stepKind({ name: block.name, input: {} });
      if (isMain && kind) this.page.report({ activity: `${capital(kind.now)}…` });
      return;
    }
    this.writing.add(id);
  }

  private end(id: string): void {
    if (!this.writing.delete(id)) return;
    this.page.edit(id, (item) => ({ ...item, streaming: false }));
  }
}
