// What agents, permission modes and effort levels are called.
import type { ChatMode } from '../src/shared/chat.ts';
import { state } from './state.ts';
import { t } from './texts.ts';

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

export const effortName = (level: string): string => EFFORTS.get(level)?.() ?? level;

type ModeWords = Required<Pick<ChatMode, 'name' | 'detail'>>;

/** An agent may know modes beside these, and brings their words. */
const MODES: ReadonlyMap<string, () => ModeWords> = new Map([
  ['default', () => ({ name: t('Pedir permissão'), detail: t('Pergunta antes de editar arquivos e rodar comandos') })],
  ['manual', () => ({ name: t('Pedir permissão'), detail: t('Pergunta antes de editar arquivos e rodar comandos') })],
  ['acceptEdits', () => ({ name: t('Aceitar edições'), detail: t('Edita sem perguntar; comandos ainda pedem') })],
  ['plan', () => ({ name: t('Plano'), detail: t('Só lê e propõe um plano antes de mudar algo') })],
  [
    'auto',
    () => ({
      name: t('Automático'),
      detail: t('Um classificador revisa cada ação e só pergunta o que for arriscado'),
    }),
  ],
  ['bypassPermissions', () => ({ name: t('Sem permissões'), detail: '' })],
  ['dontAsk', () => ({ name: t('Não perguntar'), detail: '' })],
  ['readOnly', () => ({ name: t('Só leitura'), detail: t('Pergunta antes de editar arquivos e usar a rede') })],
  [
    'workspace',
    () => ({ name: t('Editar na pasta'), detail: t('Edita e roda comandos na pasta; pergunta para sair dela') }),
  ],
  ['fullAccess', () => ({ name: t('Acesso total'), detail: t('Edita e roda tudo, com a rede, sem perguntar') })],
]);

const inWords = (mode: ChatMode): Required<ChatMode> => ({
  ...{ name: mode.value, detail: '', ...mode },
  ...MODES.get(mode.value)?.(),
});
const unnamed = (value: string): Required<ChatMode> => inWords({ value });

export const modes = (): readonly Required<ChatMode>[] =>
  state.info.modes?.length ? state.info.modes.map(inWords) : ['default', 'acceptEdits', 'plan', 'auto'].map(unnamed);

export const modeName = (value: string): string =>
  (modes().find((mode) => mode.value === value) ?? unnamed(value)).name;

/** In a sentence, and whole. */
const AGENTS: ReadonlyMap<string, readonly [name: string, label: string]> = new Map([
  ['claude', ['Claude', 'Claude Code']],
  ['codex', ['Codex', 'Codex']],
  ['antigravity', ['Antigravity', 'Antigravity']],
]);

const names = () => AGENTS.get(state.info.agent ?? 'claude') ?? AGENTS.get('claude')!;

export const agentName = (): string => names()[0];
export const agentLabel = (): string => names()[1];

/** No summary can be asked of it, and it has no effort above all others. */
export const speaksACP = (): boolean => state.info.agent === 'antigravity';
