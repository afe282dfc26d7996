// What agents, permission modes and effort levels are called.
import { state } from './state.ts';
import { t } from './texts.ts';

/**
 * Each value is a function, so the translation is looked up when a name is asked for and not while
 * the module loads. Two levels share one name, so a name can't be turned back into its level.
 */
const EFFORTS: ReadonlyMap<string, () => string> = new Map([
  ['none', () => t('Nenhum')],
  ['minimal', () => t('Mínimo')],
  ['low', () => t('Baixo')],
  ['medium', () => t('Médio')],
  ['high', () => t('Alto')],
  ['xhigh', () => t('Extra alto')],
  ['max', () => t('Máximo')],
  ['ultra', () => 'Ultracode'],
  ['ultracode', () => 'Ultracode'],
]);

/** The levels above all others. */
export const ULTRA: ReadonlySet<string> = new Set(['ultra', 'ultracode']);

/**
 * A level that the map lacks is shown as it came: 'low' gives the text for 'Baixo', while an
 * unlisted 'extreme' stays 'extreme'.
 */
export const effortName = (level: string): string => EFFORTS.get(level)?.() ?? level;

export interface ChatMode {
  readonly value: string;
  readonly name: string;
  readonly detail: string;
}

/** Claude Code's. */
const USUAL_MODES = ['default', 'acceptEdits', 'plan', 'auto'];

/**
 * The second text may be left out, as for `manual`, which has the name of `default` but no detail.
 * A value listed here is not thereby on offer: `modes` decides that from `state.info.modes` or the
 * usual four.
 */
const MODES: Readonly<Record<string, () => readonly [name: string, detail?: string]>> = {
  default: () => [t('Pedir permissão'), t('Pergunta antes de editar arquivos e rodar comandos')],
  manual: () => [t('Pedir permissão')],
  acceptEdits: () => [t('Aceitar edições'), t('Edita sem perguntar; comandos ainda pedem')],
  plan: () => [t('Plano'), t('Só lê e propõe um plano antes de mudar algo')],
  auto: () => [t('Automático'), t('Um classificador revisa cada ação e só pergunta o que for arriscado')],
  bypassPermissions: () => [t('Sem permissões')],
  dontAsk: () => [t('Não perguntar')],
  // Codex's
  readOnly: () => [t('Só leitura'), t('Pergunta antes de editar arquivos e usar a rede')],
  workspace: () => [t('Editar na pasta'), t('Edita e roda comandos na pasta; pergunta para sair dela')],
  fullAccess: () => [t('Acesso total'), t('Edita e roda tudo, com a rede, sem perguntar')],
};

function modeOf(value: string): ChatMode {
  // `hasOwn` keeps a value such as 'toString' from finding what every object inherits. An unknown
  // mode becomes its own name, with an empty detail.
  const [name, detail = ''] = Object.hasOwn(MODES, value) ? MODES[value]!() : [value];
  return { value, name, detail };
}

/** Those that the person may choose. */
export const modes = (): readonly ChatMode[] => (state.info.modes ?? USUAL_MODES).map(modeOf);

/**
 * Works for a mode that `modes` doesn't offer, since it looks in the whole table.
 */
export const modeName = (value: string): string => modeOf(value).name;

/** In a sentence, and whole. */
const AGENTS: ReadonlyMap<string, readonly [name: string, label: string]> = new Map([
  ['claude', ['Claude', 'Claude Code']],
  ['codex', ['Codex', 'Codex']],
  ['antigravity', ['Antigravity', 'Antigravity']],
]);

/**
 * Both a missing agent and one that the map lacks end up with the entry of 'claude', so the two
 * functions below always have a pair to read.
 */
const names = () => AGENTS.get(state.info.agent ?? 'claude') ?? AGENTS.get('claude')!;

export const agentName = (): string => names()[0];
export const agentLabel = (): string => names()[1];

/** No summary can be asked of it, and it has no effort above all others. */
export const speaksACP = (): boolean => state.info.agent === 'antigravity';
