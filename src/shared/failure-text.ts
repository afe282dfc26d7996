// Why something did not work, for the person.
import type { ErrorRecord } from './protocol.ts';
import { inWords, type Translate } from './said.ts';

/** Failures of the way to the engine itself: nobody worded them, and their message is for the log. */
function textOfCode(code: string, t: Translate): string | null {
  switch (code) {
    case 'lost':
      return t('O motor do Kestrun parou. Ele volta sozinho: tente de novo em instantes.');
    case 'timeout':
      return t('O motor do Kestrun não respondeu a tempo. Veja se já está feito antes de tentar de novo.');
    case 'unsupported':
      return t('O motor do Kestrun é de outra versão e não sabe fazer isso. Saia do Kestrun e abra-o de novo.');
    case 'bad_request':
      return t('O motor do Kestrun não entendeu o pedido, e nada mudou. Saia do Kestrun e abra-o de novo.');
    case 'unreadable':
      return t('O motor do Kestrun respondeu algo que esta janela não entende. Saia do Kestrun e abra-o de novo.');
    default:
      return null;
  }
}

/** What another program has said stays in its words. */
export const failureText = ({ code, msg, said }: ErrorRecord, t: Translate): string =>
  said ? inWords(said, t) : (textOfCode(code, t) ?? msg);
