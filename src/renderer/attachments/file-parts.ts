import type { PdfView } from '../viewer/pdf-view.ts';
import type { FileCard } from './card.ts';
import type { TextEditor } from './text-editor.ts';

export interface FileParts {
  pdf(url: string): PdfView;
  editor(card: FileCard): TextEditor;
}

/** What shows PDFs and edits texts loads after the window's start. A card that needs it shows its file's icon until then. */
export const fileParts: { now: FileParts | null } = { now: null };
