/*
 * Builds the title and message of the question asked before cards are deleted. deleteQuestion
 * counts the notes, the outside notes and the portals without a profile; two helpers turn the
 * counts into a sentence or null. What is not null is joined with a space, so the message is empty
 * when no note file or portal data is concerned.
 */
import type { Node } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';

/** What becomes of the notes' files. Notes that came from outside leave their file where it is. */
export function noteFilesFate(notes: number, outside: number): string | null {
  // Outside notes must be counted in notes too: 3 notes with 1 outside leave 2 own, which leads to
  // the mixed sentence at the end.
  const own = notes - outside;
  if (notes === 0) return null;
  if (outside === 0) {
    return own === 1 ? t('O arquivo da nota vai para a Lixeira.') : t('Os arquivos das notas vão para a Lixeira.');
  }
  if (own === 0) {
    return outside === 1
      ? t('O arquivo da nota fica onde está: só o cartão sai do canvas.')
      : t('Os arquivos das notas ficam onde estão: só os cartões saem do canvas.');
  }
  return t('As notas criadas no Kestrun vão para a Lixeira; os arquivos de fora ficam onde estão.');
}

function portalDataFate(portals: number): string | null {
  if (portals === 0) return null;
  return portals === 1
    ? t('Os cookies e dados de sites do portal são apagados.')
    : t('Os cookies e dados de sites dos portais são apagados.');
}

export function deleteQuestion(nodes: readonly Node[]): { title: string; message: string } {
  const notes = nodes.filter((node) => node.kind === 'note');
  const outside = notes.filter((node) => node.note?.outside).length;
  const portals = nodes.filter((node) => node.kind === 'browser' && !node.browser?.profile).length; // others share theirs
  const [first] = nodes;
  // A single card is asked about by its title, even when it is a note.
  const title =
    nodes.length === 1 && first
      ? t('Excluir "%@"?', first.title || t('Sem título'))
      : notes.length === nodes.length
        ? t('Excluir %lld notas?', notes.length)
        : t('Excluir %lld itens?', nodes.length);
  const message = [noteFilesFate(notes.length, outside), portalDataFate(portals)];
  return { title, message: message.filter(Boolean).join(' ') };
}
