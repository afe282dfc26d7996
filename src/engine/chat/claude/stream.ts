// An answer of Claude Code while it is being written.
import type { ChatActivity } from '../../../shared/chat.ts';
import { fieldsOf, type Fields } from '../../../shared/validate.ts';
import type { PageState } from '../page-state.ts';
import { AGENT, under, type Speaker } from '../speaker.ts';
import { isStep, stepKind } from '../steps.ts';
import { blockId, toolOf } from './items.ts';

/** It writes them for minutes: their row comes with their first word, and counts their lines. */
const SCRIPTS: ReadonlySet<unknown> = new Set(['Workflow']);

/**
 * Events of a block carry just an index, so the id from the speaker's last message_start is kept
 * and joined with that index into the item's id. A block is then put, written to and ended under
 * this one id, and settle closes what a broken-off answer left open.
 */
export class ClaudeStream {
  private readonly page: PageState;
  /** The message that each of them is writing. */
  private readonly messages = new Map<Speaker, string>();
  /**
   * Items still marked as streaming, with who writes them, so that settle ends those of one
   * speaker and leaves the others open.
   */
  private readonly writing = new Map<string, Speaker>();
  /**
   * Found by the block's id, because the deltas know nothing else; `row` is the id of the tool
   * call, under which the item stands on the page.
   */
  private readonly scripts = new Map<string, { readonly row: string; lines: number }>();

  constructor(page: PageState) {
    this.page = page;
  }

  heard(event: Fields, speaker: Speaker): void {
    if (event.type === 'message_start') {
      const { id } = fieldsOf(event.message);
      if (typeof id === 'string') this.messages.set(speaker, id);
      return;
    }
    const message = this.messages.get(speaker);
    // Without a message_start before it, an event has no item to belong to and is dropped.
    if (message === undefined || typeof event.index !== 'number') return;
    const id = blockId(message, event.index);
    if (event.type === 'content_block_start') this.begin(id, fieldsOf(event.content_block), speaker);
    if (event.type === 'content_block_delta') {
      const { text, thinking, partial_json: json } = fieldsOf(event.delta);
      const more = typeof text === 'string' ? text : thinking;
      if (typeof more === 'string') this.page.write(id, more);
      if (typeof json === 'string') this.wrote(id, json);
    }
    if (event.type === 'content_block_stop') this.end(id);
  }

  /** What was broken off stays as it is. */
  settle(speaker: Speaker): void {
    for (const [id, writer] of this.writing) if (writer === speaker) this.end(id);
    this.messages.delete(speaker);
  }

  private begin(id: string, block: Fields, speaker: Speaker): void {
    const place = { id, streaming: true, ...under(speaker) };
    const tell = (kind: ChatActivity['kind']): void => {
      // A subagent's blocks do not change what the page says the agent itself is doing.
      if (speaker === AGENT) this.page.report({ activity: { kind } });
    };
    if (block.type === 'text') {
      this.page.put({ kind: 'text', html: '', source: '', text: '', ...place });
      tell('answer');
    } else if (block.type === 'thinking') {
      this.page.put({ kind: 'thinking', html: '', ...place });
      tell('think');
    } else {
      // what it wants to do is known when all of it has come
      const { name } = block;
      if (typeof name === 'string' && isStep({ name })) tell(stepKind(name));
      if (!SCRIPTS.has(name) || typeof block.id !== 'string') return;
      this.scripts.set(id, { row: block.id, lines: 0 });
      this.page.put({ kind: 'tool', id: block.id, tool: toolOf(String(name), {}), ...under(speaker) });
      // Leaves before `writing` is set: this row was not put as streaming, so there is no mark to
      // take off at its end.
      return;
    }
    this.writing.set(id, speaker);
  }

  private wrote(id: string, json: string): void {
    const script = this.scripts.get(id);
    // The piece is raw JSON, where a line break inside a string is a backslash and an n. A piece
    // with two of them adds 2; after an earlier 3 the row shows "+5".
    const lines = json.split('\\n').length - 1;
    if (!script || lines === 0) return;
    script.lines += lines;
    const progress = `+${script.lines}`;
    this.page.edit(script.row, (item) => (item.kind === 'tool' ? { ...item, tool: { ...item.tool, progress } } : item));
  }

  private end(id: string): void {
    this.scripts.delete(id);
    // False for tools and for blocks that have already ended, so their items are not edited.
    if (!this.writing.delete(id)) return;
    this.page.edit(id, (item) => ({ ...item, streaming: false }));
  }
}
