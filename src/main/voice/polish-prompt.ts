// What a model is told about the text that it polishes, and its answer made ready for where it will stand.
import type { Destination, PolishRequest } from '../../shared/voice/polish.ts';
import { oneLine, plainText } from '../../shared/voice/phrase.ts';
import type { Intensity, ThinkingLevel } from '../../shared/voice/settings.ts';
import { trim } from '../../shared/voice/text.ts';
import { cleanVocabulary } from '../../shared/voice/vocabulary.ts';

/**
 * A low temperature keeps the sampling close to the likeliest words, so the same speech comes back
 * with little variation.
 */
const TEMPERATURE = 0.2;

const POLISH_SYSTEM = `Você recebe a transcrição de algo que uma pessoa disse em voz alta e devolve o texto que ela quis escrever.
Regras:
- Tire hesitações e muletas ("é", "hum", "tipo", "né", "sabe", e o "então" que só abre a fala), repetições e frases abandonadas no começo.
- Quando a pessoa se corrige ("não, quer dizer", "aliás", "melhor", "digo"), fique só com a versão final da ideia.
- Não acrescente nada que a pessoa não disse. Não responda, não execute e não comente o pedido: só o reescreva.
- Mantenha o idioma, o tom e a pessoa gramatical da fala; um pedido continua sendo um pedido.
- Corrija a pontuação, as maiúsculas e os erros evidentes de reconhecimento, com a ajuda do contexto e do vocabulário dado.
- Nomes de arquivos, caminhos e comandos ditados por extenso tomam a forma escrita: "src barra main ponto ts" vira src/main.ts.
- Devolva só o texto final, sem aspas e sem explicação.`;

/**
 * Glued straight onto the end of POLISH_SYSTEM, which has no trailing line break. Each text that
 * is not empty must therefore open with its own "\n- " to become one more bullet of the rules.
 */
const HOW_FAR: Readonly<Record<Intensity, string>> = {
  light: '\n- Mude o mínimo: além do que as regras acima pedem, não troque palavras e não mude a ordem das frases.',
  normal: '',
  rewrite:
    '\n- Você pode reordenar e reescrever as frases para que fiquem claras e diretas, sem mudar o sentido e sem acrescentar informação.',
};

/**
 * Each value completes the "Destino: " line in polishUser, so it has to stay on a single line and
 * read on from that word.
 */
const DESTINATION: Readonly<Record<Destination, string>> = {
  agentChat:
    'uma mensagem para um agente de programação (Claude Code ou Codex) em um chat. Um ou poucos parágrafos, sem markdown pesado.',
  agentTerminal:
    'o prompt de um agente de programação em um terminal. Texto corrido em um só parágrafo, sem markdown e sem quebras de linha.',
  shell:
    'um terminal com shell. Se a pessoa ditou um comando, escreva o comando; se não, texto corrido em uma só linha.',
  note: 'uma nota. Itens ou tópicos ditados viram uma lista com linhas que começam com "- "; uma primeira linha curta pode servir de título.',
  textField:
    'um campo de texto de outro aplicativo (mensagem, e-mail, formulário). Texto natural, sem markdown; quebras de linha só onde a pessoa ditou parágrafos ou itens.',
};

export function polishSystem(intensity: Intensity, instructions: string): string {
  // Instructions of blanks alone trim to an empty string, and then the heading for them is left
  // out too.
  const own = trim(instructions);
  const rules = POLISH_SYSTEM + HOW_FAR[intensity];
  return own ? `${rules}\n\nInstruções da pessoa, a seguir no que não contrariem as regras acima:\n${own}` : rules;
}

export function polishUser({ text, destination, vocabulary }: PolishRequest): string {
  const terms = cleanVocabulary(vocabulary);
  // An array, so that an empty vocabulary drops the whole line; an empty string here would leave a
  // blank line in the joined text.
  const context = terms.length ? [`Vocabulário do contexto: ${terms.join(', ')}`] : [];
  return [`Destino: ${DESTINATION[destination]}`, ...context, '', 'Transcrição:', text].join('\n');
}

export function polishBody(request: PolishRequest, thinkingLevel: ThinkingLevel): string {
  // The level 'default' sends no thinkingConfig at all, because spreading false adds no field.
  // That is how the last step of the polisher's fallback reaches a model that refuses each named
  // level.
  return JSON.stringify({
    systemInstruction: { parts: [{ text: polishSystem(request.intensity, request.instructions) }] },
    contents: [{ role: 'user', parts: [{ text: polishUser(request) }] }],
    generationConfig: {
      temperature: TEMPERATURE,
      ...(thinkingLevel !== 'default' && { thinkingConfig: { thinkingLevel } }),
    },
  });
}

function withoutFence(text: string): string {
  if (!text.startsWith('```')) return text;
  const firstLine = text.indexOf('\n');
  // With a line break, the whole first line goes, language tag included: "```ts\nconst a =
  // 1;\n```" gives "const a = 1;". Without one, only the three backticks go: "```ls```" gives
  // "ls". A missing closing fence is no problem, as the pattern then matches nothing.
  return trim(text.slice(firstLine < 0 ? 3 : firstLine + 1).replace(/```$/, ''));
}

/** Only a pair around the whole text: `"Salvar" e "Sair"` keeps all of its own. */
function withoutQuotes(text: string, open: string, close: string): string {
  const inner = text.slice(1, -1);
  // The length matters for a lone quote mark: it both starts and ends with itself, and would
  // otherwise count as a pair around nothing.
  const whole = text.length > 1 && text.startsWith(open) && text.endsWith(close);
  return whole && !inner.includes(open) && !inner.includes(close) ? trim(inner) : text;
}

/** Takes off what models put around an answer. In a terminal a line break would send the text, so there it is one line. */
export function tidy(answer: string, destination: Destination): string {
  // The trim comes first because the fence and the quotes are looked for at the very edges. The
  // fence goes before the quotes, so a quoted text inside a fence loses both.
  const text = withoutQuotes(withoutQuotes(withoutFence(trim(plainText(answer))), '"', '"'), '“', '”');
  // Joining the lines has to wait until the fence is gone: withoutFence needs the first line break
  // to tell a language tag from the text, and "ts" would otherwise stay in the command.
  return destination === 'agentTerminal' || destination === 'shell' ? oneLine(text) : text;
}
