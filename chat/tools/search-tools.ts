/*
 * Builds the views for searches over files, the web and the tools themselves. Each entry takes its
 * label from the call's input and its panel from the output, which is left out while nothing has
 * been printed.
 */
import type { ToolItem } from '../../src/shared/chat.ts';
import { pieces, t } from '../texts.ts';
import { asText, basename } from '../words.ts';
import { outputPanel } from './panels.ts';
import { bold, code, inputOf, isRunning, text } from './parts.ts';
import type { ToolView, ToolViews } from './tool-view.ts';

const SELECT = 'select:';

/** The host of an address, or the whole text when it is none. */
function hostOf(address: string): string {
  // The URL constructor throws on text that is no full address, and some schemes parse but have an
  // empty host. Both cases give the text back unchanged, so the label has something to show.
  try {
    return new URL(address).host || address;
  } catch {
    return address;
  }
}

function files(item: ToolItem): ToolView {
  // The count comes from the result, so it can be missing; the loose == null below then drops
  // meta. Zero is a real count and is shown, in the plural.
  const count = item.tool.result?.numFiles;
  const meta = count === 1 ? t('{0} arquivo', count) : t('{0} arquivos', count);
  return {
    icon: 'search',
    label: pieces(t('Procurou arquivos {0}'), code(inputOf(item).pattern)),
    meta: count == null ? [] : [meta],
    body: [outputPanel(item.tool, t('Arquivos'))],
  };
}

export const SEARCH_TOOLS: ToolViews = {
  Glob: files,
  Grep: (item) => {
    const { pattern, path } = inputOf(item);
    return {
      icon: 'search',
      label: path
        ? pieces(t('Buscou {0} em {1}'), code(pattern), basename(path))
        : pieces(t('Buscou {0}'), code(pattern)),
      body: [outputPanel(item.tool, t('Resultado'))],
    };
  },
  // The request panel shows the prompt, or the address when no prompt was given.
  WebFetch: (item) => {
    const { url, prompt } = inputOf(item);
    return {
      icon: 'globe',
      label: pieces(t(isRunning(item) ? 'Abrindo {0}' : 'Abriu {0}'), bold(hostOf(asText(url)))),
      body: [text(t('Pedido'), prompt || url), outputPanel(item.tool, t('Resposta'))],
    };
  },
  WebSearch: (item) => ({
    icon: 'globe',
    label: pieces(t(isRunning(item) ? 'Pesquisando {0}' : 'Pesquisou {0}'), bold(inputOf(item).query)),
    body: [outputPanel(item.tool, t('Resultados'))],
  }),
  ToolSearch: (item) => {
    const query = asText(inputOf(item).query);
    // Cut before the prefix is checked, but used only when the query starts with SELECT.
    // "select:Read,, Edit" becomes "Read, Edit": names are trimmed and empty ones dropped. Any
    // other query is shown whole, as code.
    const names = query.slice(SELECT.length).split(',');
    const loaded = names.map((name) => name.trim()).filter((name) => name !== '');
    return {
      icon: 'search',
      label: query.startsWith(SELECT)
        ? pieces(t('Carregou {0}'), bold(loaded.join(', ')))
        : pieces(t('Buscou ferramentas: {0}'), code(query)),
      body: [outputPanel(item.tool)],
    };
  },
};
