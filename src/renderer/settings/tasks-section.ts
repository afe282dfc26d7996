// Who does the program's small tasks, and who decides alerts in doubt.

import {
  resolveTasks,
  TASKS_AGENTS,
  tasksAgentLabel,
  tasksAgentName,
  type TasksAgentState,
  type TasksChoice,
} from '../../shared/tasks-agent.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { button, Picker, Segmented } from '../ui/forms.ts';
import { tip } from '../ui/tip.ts';
import type { SettingsParts } from './parts.ts';
import { statusLine, type StatusKind } from './status-line.ts';

export interface TasksHost {
  /** Nothing until the engine has looked for the agents. */
  state(): TasksAgentState | undefined;
  choice(): TasksChoice;
  choose(choice: TasksChoice): void;
}

export function tasksStatus(state: TasksAgentState | undefined, choice: TasksChoice): [StatusKind, string] {
  if (!state) return ['busy', t('Procurando os agentes…')];
  const { agents, using } = state;
  if (!using) {
    return ['error', t('Nenhum agente das tarefas neste computador: instale o Claude Code ou o Codex.')];
  }
  const name = tasksAgentName(using);
  if (choice !== 'auto' && choice !== using) {
    return ['waiting', t('%@ não encontrado · usando %@', tasksAgentLabel(choice), name)];
  }
  if (agents.some(({ agent, signedIn }) => agent === using && !signedIn)) return ['waiting', t('%@ · sem login', name)];
  return ['on', t('Usando %@ · conta Principal', name)];
}

export function tasksSection(host: TasksHost, { section, row }: SettingsParts): HTMLElement {
  const [state, choice] = [host.state(), host.choice()];
  const automatic = state && resolveTasks('auto', state.agents);
  const offered = TASKS_AGENTS.filter(
    (name) => name === choice || (state?.agents ?? []).some((one) => one.agent === name),
  );
  const choices = [
    { value: 'auto', label: automatic ? t('Automático (%@)', tasksAgentName(automatic)) : t('Automático') },
    ...offered.map((value) => ({ value, label: tasksAgentName(value) })),
  ];
  const picker = new Picker(choices, choice, 'tasks-agent');
  picker.onChange = (value) => host.choose(value as TasksChoice);
  const about = t(
    'Escreve as mensagens de commit e de merge, decide os alertas em dúvida e dá nome aos chats, com um modelo pequeno e a conta Principal do agente. O Automático usa o Claude Code e, sem ele, o Codex. O Cursor CLI fica de fora: mesmo no modo sem edição ele lê arquivos fora da pasta e usa a web.',
  );
  const el = section(
    t('Tarefas do Kestrun (roda neste computador)'),
    row(t('Quem faz'), statusLine('tasks-status', ...tasksStatus(state, choice)), picker.el),
    h('div', 'kest-note', about),
  );
  el.dataset.name = 'tasks-agent';
  return el;
}

export interface JudgeHost {
  readonly tasks: TasksHost;
  judge(): 'agent' | 'rules';
  chooseJudge(judge: 'agent' | 'rules'): void;
  showAgents(): void;
}

function judgeStatus(judge: 'agent' | 'rules', state: TasksAgentState | undefined): [StatusKind, string] {
  if (judge === 'rules') return ['on', t('Sem consulta a modelo: só as regras e a espera de 30 s')];
  if (!state) return ['busy', t('Procurando os agentes…')];
  if (state.using) return ['on', t('Pelo agente das tarefas: %@', tasksAgentName(state.using))];
  return ['error', t('Sem agente das tarefas neste computador: avisa pelas regras e pela espera de 30 s')];
}

export function judgeSection(host: JudgeHost, { section, row }: SettingsParts): HTMLElement {
  const judge = host.judge();
  const choices = [
    { value: 'agent', label: t('Agente das tarefas') },
    { value: 'rules', label: t('Só as regras') },
  ];
  const choice = new Segmented(choices, judge, 'judge');
  choice.onChange = (value) => host.chooseJudge(value as typeof judge);
  const controls = h('div', 'settings-buttons');
  if (judge === 'agent') {
    const change = button(t('Trocar…'), 'small ghost', () => host.showAgents(), 'tasks-agent-change');
    tip(change, { title: t('Ajustes › Agentes › Tarefas do Kestrun') }, '');
    controls.append(change);
  }
  controls.append(choice.el);
  const about = t(
    'Só é consultado quando um agente parou com algo rodando por trás: lê a última mensagem dele e diz se ele espera você ou o próprio trabalho. Sem consulta, o aviso vem se o agente não continuar sozinho 30 s depois que a tarefa acabar.',
  );
  return section(
    t('Quando estiver em dúvida (roda neste computador)'),
    row(t('Quem decide'), statusLine('judge-status', ...judgeStatus(judge, host.tasks.state())), controls),
    h('div', 'kest-note', about),
  );
}
