/*
 * Answers where the file behind a card is. A request names a workspace and a node; the node is
 * looked up anew at each call, and whether it carries a note decides which of the two stores
 * locates it.
 */
import { str } from '../../shared/validate.ts';
import { method, params, told, type EngineArea } from '../method.ts';
import type { NoteFiles } from '../notes/index.ts';
import type { Workspaces } from '../workspaces/index.ts';
import type { Attachments } from './attachments.ts';

export { Attachments } from './attachments.ts';

export interface AttachmentAreaOptions {
  readonly workspaces: Workspaces;
  readonly attachments: Attachments;
  readonly notes: NoteFiles;
}

/** The files behind cards: those that were put on the canvas, and the notes'. */
export function attachmentArea({ workspaces, attachments, notes }: AttachmentAreaOptions): EngineArea {
  const locate = ({ workspace, node: id }: { workspace: string; node: string }): object => {
    const node = workspaces.node(workspace, id);
    // The card may be gone by the time the window asks, so this is told as an answer for the
    // person, before either store is touched.
    if (!node) throw told('missing', 'O cartão não existe mais.');
    return node.note ? notes.locate(node) : attachments.locate(node);
  };
  return {
    features: ['attachments', 'fileEditor'],
    methods: { 'attachments.locate': method(params({ workspace: str, node: str }), locate) },
  };
}
