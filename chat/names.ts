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

/** Offered when the agent names none. */
const MODES = (): ChatMode[] => [
  {
    value: 'default',
    name: t('Pedir permissão'),
    detail: t('Pergunta antes de editar arquivos e rodar comandos'),
  },
  { value: 'acceptEdits', name: t('Aceitar edições'), detail: t('Edita sem perguntar; comandos ainda pedem') },
  { value: 'plan', name: t('Plano'), detail: t('Só lê e propõe um plano antes de mudar algo') },
  {
    value: 'auto',
    name: t('Automático'),
    detail: t('Um classificador revisa cada ação e só pergunta o que for arriscado'),
  },
];

/** Modes that the list may lack. */
const MODE_NAMES: ReadonlyMap<string, () => string> = new Map([
  ['default', () => t('Pedir permissão')],
  ['manual', () => t('Pedir permissão')],
  ['acceptEdits', () => t('Aceitar edições')],
  ['plan', () => t('Plano')],
  ['auto', () => t('Automático')],
  ['bypassPermissions', () => t('Sem permissões')],
  ['dontAsk', () => t('Não perguntar')],
]);

export const modes = (): readonly ChatMode[] => (state.info.modes?.length ? state.info.modes : MODES());

export const modeName = (value: string): string =>
  modes().find((mode) => mode.value === value)?.name ?? MODE_NAMES.get(value)?.() ?? value;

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
