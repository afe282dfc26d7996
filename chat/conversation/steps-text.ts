// What a group's steps did or do, in the page's language. The engine tells it in Portuguese, put together from these
// phrases.
import { t } from '../texts.ts';

const PHRASES = [
  'Leu 1 arquivo',
  'Leu {0} arquivos',
  'Viu 1 imagem',
  'Viu {0} imagens',
  'Editou 1 arquivo',
  'Editou {0} arquivos',
  'Escreveu 1 arquivo',
  'Escreveu {0} arquivos',
  'Rodou 1 comando',
  'Rodou {0} comandos',
  'Fez 1 busca',
  'Fez {0} buscas',
  'Abriu 1 página',
  'Abriu {0} páginas',
  'Usou 1 ferramenta',
  'Usou {0} ferramentas',
  'Leu {0}',
  'Editou {0}',
  'Escreveu {0}',
  'Lendo {0}',
  'Vendo {0}',
  'Editando {0}',
  'Escrevendo {0}',
  'Rodando {0}',
  'Buscando {0}',
  'Abrindo {0}',
  'Usando {0}',
];

const KNOWN = PHRASES.map((phrase) => {
  const value = phrase.endsWith('{0}') ? '(.+)' : String.raw`(\d+)`;
  return { phrase, form: new RegExp(`^${phrase.replace('{0}', value)}$`, 'is') };
});

/** Before the next phrase; the name of a file may hold the same. */
const BETWEEN = /(?:, | e )(?=(?:leu|viu|editou|escreveu|rodou|fez|abriu|usou) )/;

const lower = (text: string): string => text.charAt(0).toLowerCase() + text.slice(1);

/** In lower case. A phrase that is not known stays as it came. */
function translated(part: string): string {
  for (const { phrase, form } of KNOWN) {
    const found = form.exec(part);
    if (found) return lower(t(phrase, ...found.slice(1)));
  }
  return part;
}

export function stepsText(text: string): string {
  const parts = text.split(BETWEEN).map(translated);
  const last = parts.pop()!;
  return parts.length === 0 ? last : t('{0} e {1}', parts.join(', '), last);
}
