// What the tooltip of each named control says. The texts are looked up when the control is built.

import { t } from '../base/i18n.ts';
import { leader } from '../base/shortcuts.ts';
import { revealLabel } from './reveal.ts';
import type { TipText } from './tip.ts';

/**
 * Each entry is a function, so `t` and `leader` run at every call and not once when the module
 * loads. `satisfies` checks each result against `TipText` but keeps the exact names, so a misspelt
 * `TIPS` name does not compile. `key` is the text that `tip` stores for the chip.
 */
export const TIPS = {
  // the tool bar
  select: () => ({ title: t('Selecionar'), key: 'V', line: t('Escolher e mover cartões') }),
  hand: () => ({ title: t('Mão'), key: 'H', line: t('Arraste para mover a tela') }),
  terminal: () => ({ title: t('Terminal'), key: 'T', line: t('Clique onde ele fica') }),
  note: () => ({ title: t('Nota'), key: 'N', line: t('Clique onde ela fica') }),
  // With no `key`, `tip` deletes any `data-tip-key` left from an earlier text, and the empty chip
  // is hidden.
  attach: () => ({ title: t('Anexar'), line: t('Ou arraste arquivos para o canvas') }),
  fileTree: () => ({ title: t('Árvore de arquivos'), key: 'F', line: t('De qualquer máquina') }),
  portal: () => ({ title: t('Portal'), key: 'P', line: t('Uma página da web no canvas') }),
  draw: () => ({ title: t('Draw'), key: 'X', line: t('Um quadro para desenhar') }),
  cloud: () => ({ title: t('Contas na nuvem'), key: leader('U'), line: t('Google Cloud ou AWS') }),
  text: () => ({ title: t('Texto'), key: 'L', line: t('Escreva direto no canvas') }),
  rectangle: () => ({ title: t('Retângulo'), key: 'R' }),
  diamond: () => ({ title: t('Losango'), key: 'D' }),
  ellipse: () => ({ title: t('Elipse'), key: 'O' }),
  arrow: () => ({ title: t('Seta'), key: 'A', line: t('Acompanha os cartões que ela liga') }),
  // Title alone: both the chip and the second line are hidden.
  line: () => ({ title: t('Linha') }),

  // the bar of the selected card
  rename: () => ({ title: t('Renomear') }),
  nameByAI: () => ({ title: t('Renomear com IA'), line: t('Um nome curto pelo que você escreveu') }),
  connect: () => ({ title: t('Conectar'), key: 'Ctrl⇧L', line: t('Arraste até outro cartão') }),
  // Shares its chip with `asTerminal`, its counterpart. If the shortcut changes, both entries need
  // the new text.
  asChat: () => ({ title: t('Ver como chat'), key: 'Ctrl⇧J', line: t('A mesma conversa, no chat do Kestrun') }),
  asTerminal: () => ({ title: t('Ver como terminal'), key: 'Ctrl⇧J', line: t('A mesma conversa, na tela do agente') }),
  asFile: () => ({ title: t('Ver como arquivo'), line: t('O ícone, o nome e o tamanho') }),
  asEditor: () => ({ title: t('Abrir no editor de texto'), line: t('Editar aqui mesmo, no cartão') }),
  duplicate: () => ({ title: t('Duplicar'), key: 'Ctrl⇧D', line: t('Outro terminal na mesma pasta') }),
  treeBeside: () => ({ title: t('Árvore ao lado'), key: 'Ctrl⇧E', line: t('A pasta do terminal, ligada a ele') }),
  shellBeside: () => ({ title: t('Shell ao lado'), key: leader('S'), line: t('Na mesma pasta, ligado a este cartão') }),
  editor: () => ({ title: t('Abrir no editor'), line: t('VS Code ou Cursor') }),
  makeMaestro: () => ({ title: t('Tornar Maestro'), line: t('O agente monta um time de agentes') }),
  stopMaestro: () => ({ title: t('Deixar de ser Maestro'), line: t('Os recrutas continuam') }),
  // `revealLabel` supplies the whole title, here and in `revealFile`, so only the line tells the
  // two apart.
  revealTree: () => ({ title: revealLabel(), line: t('A pasta da árvore') }),
  revealFile: () => ({ title: revealLabel(), line: t('O arquivo do cartão') }),
  saveGroup: () => ({ title: t('Salvar grupo'), line: t('Para abrir de novo depois') }),
  // Same title as `moveCards`. The tooltips compare titles alone when a pressed control vanishes
  // and another takes its place, so these two would count as the same control and the silence
  // would carry over.
  moveGroup: () => ({ title: t('Mover para workspace'), line: t('O grupo vai para outro workspace') }),
  moveCards: () => ({ title: t('Mover para workspace'), line: t('Os cartões vão para outro workspace') }),
  // `fold` and `spread` undo each other and name the same shortcut, so their chips must change
  // together.
  fold: () => ({ title: t('Juntar em pasta'), key: leader('P'), line: t('Os cartões viram abas de um cartão só') }),
  spread: () => ({ title: t('Espalhar'), key: leader('P'), line: t('Os cartões voltam ao canvas') }),
  focus: () => ({ title: t('Modo foco'), key: 'Ctrl⇧↵', line: t('Num painel sobre o canvas') }),
  standard: () => ({ title: t('Modo padrão'), key: leader('↵'), line: t('Os cartões encaixados na tela') }),
  reconnect: () => ({ title: t('Reconectar') }),
  // `delete` is a reserved word but a legal property name, so `TIPS.delete` works. The chip's text
  // does not pass through `t` and reads the same in every language.
  delete: () => ({ title: t('Excluir'), key: 'Delete' }),

  // the lower right corner
  voice: () => ({ title: t('Falar com o Kestrun'), line: t('Dite para o cartão escolhido') }),
  group: () => ({ title: t('Agrupar'), key: 'Ctrl⇧G', line: t('Os escolhidos andam juntos') }),
  ungroup: () => ({ title: t('Desagrupar'), key: leader('G') }),
  fitAll: () => ({ title: t('Ver tudo'), key: 'Ctrl 0', line: t('Todos os cartões na tela') }),
  // The chip holds a typographic minus sign, not the hyphen that a keyboard event reports. It is
  // text to read, not a value to compare with pressed keys.
  zoomOut: () => ({ title: t('Afastar'), key: 'Ctrl −' }),
  zoomIn: () => ({ title: t('Aproximar'), key: 'Ctrl +' }),

  // the group bar
  groups: () => ({ title: t('Grupos'), line: t('Um clique leva a vista ao grupo') }),
  moreGroups: () => ({ title: t('Mais grupos'), line: t('Os que não couberam na barra') }),

  // the sidebar
  overview: () => ({ title: t('Agora'), key: 'Ctrl⇧O', line: t('O que roda e quem precisa de você') }),
  // The chip matches the one of `showSidebar`, but the titles differ, so a button that swaps one
  // entry for the other needs a new `tip` call to say the right thing.
  hideSidebar: () => ({ title: t('Ocultar a barra lateral'), key: 'Ctrl⇧S' }),
  showSidebar: () => ({ title: t('Mostrar a barra lateral'), key: 'Ctrl⇧S' }),
  newWorkspace: () => ({ title: t('Novo workspace'), key: 'Ctrl⇧N' }),
  newServer: () => ({ title: t('Novo servidor'), line: t('Ou um grupo, ou importar') }),
  settings: () => ({ title: t('Ajustes'), key: 'Ctrl,' }),
  appearance: () => ({ title: t('Aparência'), line: t('Claro, escuro ou do sistema') }),
  // The line skips `t` on purpose of its content: each language is named in itself, so it can be
  // recognised whatever language the interface is in.
  language: () => ({ title: t('Idioma'), line: 'Português, English, Español' }),
  history: () => ({ title: t('Histórico'), key: 'Ctrl⇧Y', line: t('Os cartões fechados neste workspace') }),
  // The line is the same string as in `saveGroup`. Rewording only one of them gives `t` a second
  // text to look up.
  savedGroups: () => ({ title: t('Grupos salvos'), key: leader('Y'), line: t('Para abrir de novo depois') }),

  // tabs mode
  newTab: () => ({ title: t('Nova aba'), line: t('Terminal, agente, nota, portal…') }),
  moreTabs: () => ({ title: t('Mais abas'), line: t('As que não couberam') }),
  dictate: () => ({ title: t('Falar'), line: t('Ditar o texto com a voz') }),
  more: () => ({ title: t('Mais'), line: t('Tudo o que o cartão faz') }),
  unsplit: () => ({ title: t('Separar em aba própria'), line: t('Esta parte sai da divisão') }),
  // Unlike `unsplit`, whose part lives on in a tab of its own, this one sends the part to the
  // history, and the line says so before the click.
  closePart: () => ({ title: t('Fechar parte'), key: 'Ctrl⇧W', line: t('Só esta vai para o histórico') }),
  reload: () => ({ title: t('Recarregar') }),
  send: () => ({ title: t('Enviar para um agente'), line: t('No chat dele, ou digitado no terminal') }),
  // The line gives the consequence, not the gesture: linked cards are the ones an agent uses.
  linkPane: () => ({ title: t('Ligar a outro cartão'), line: t('O agente usa os cartões ligados') }),
} satisfies Record<string, () => TipText>;
