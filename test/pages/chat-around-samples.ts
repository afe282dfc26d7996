// What stands around a conversation, as the engine sends it: for tests of the chat page, and to look at it.
import type { ChatInfo, ChatItem, ChatRequest, ChatStatus, ChatTask } from '../../src/shared/chat.ts';
import { INFO } from './chat-samples.ts';

/**
 * Read once when the module loads, so the times below keep fixed distances from each other, but
 * they age while the page stays open.
 */
const now = Date.now();
/**
 * Gives milliseconds, the unit of `Date.now()`: `minutes(90)` is 5,400,000, which puts the first
 * limit's reset an hour and a half after `now`.
 */
const minutes = (count: number): number => count * 60_000;

/**
 * The numbers agree with each other and with `INFO`, so change them together. The used parts,
 * 3,200 + 80,800, make its `contextUsed` of 84,000; the reserved 30,000 taken from its window of
 * 200,000 leaves `autoCompactAt` at 170,000. `usageWindow` repeats the share of the five-hour
 * limit. The models differ on purpose in shape: one has `fast`, one lacks it, and one is disabled
 * and has no efforts.
 */
export const FULL_INFO: ChatInfo = {
  ...INFO,
  sessionID: '0b5c6c1e-7f0a-4a57-9f0d-52a3f1f4d7aa',
  models: [
    { value: 'default', name: 'Opus 4.5', detail: 'O mais capaz', efforts: ['low', 'medium', 'high'], fast: true },
    { value: 'sonnet', name: 'Sonnet 4.5', detail: 'Para o dia a dia', efforts: ['low', 'medium', 'high'] },
    { value: 'haiku', name: 'Haiku 4.5', detail: 'Respostas rápidas', disabled: true },
  ],
  currentModel: 'default',
  customModels: true,
  modelsReload: true,
  ultracodeAvailable: true,
  commands: [
    { name: 'compact', detail: 'Resume a conversa', action: 'compact' },
    { name: 'review', detail: 'Revisa as mudanças deste ramo', hint: '[ramo]', aliases: ['rev'] },
    { name: 'clear', detail: 'Começa de novo' },
  ],
  terminalCommands: ['clear'],
  autoCompactAt: 170_000,
  contextParts: [
    { name: 'System prompt', tokens: 3200, kind: 'used' },
    { name: 'Messages', tokens: 80_800, kind: 'used' },
    { name: 'Autocompact buffer', tokens: 30_000, kind: 'reserved' },
  ],
  usageWindow: 0.42,
  subscription: 'max',
  limits: [
    { span: 'hours', hours: 5, share: 0.42, resetsAt: now + minutes(90) },
    { span: 'week', name: 'Opus', share: 0.86, resetsAt: now + minutes(3000) },
  ],
};

/**
 * An agent's `phase` counts from one, so 2 means the second name in `phases`. The three agents
 * cover three states with different fields: the finished one has an elapsed time, the running one
 * an idle time, and the queued one neither model nor tokens.
 */
const WORKFLOW: ChatTask = {
  id: 'w',
  kind: 'local_workflow',
  name: 'revisão',
  elapsedMs: 65_000,
  heardAt: now,
  pictureAt: now,
  phases: ['Ler', 'Conferir'],
  agents: [
    { state: 'done', phase: 1, label: 'leitor', model: 'claude-sonnet-4-5', tokens: 8200, elapsedMs: 30_000 },
    { state: 'running', phase: 2, label: 'conferente', model: 'claude-haiku-4-5[1m]', tokens: 1200, idleMs: 40_000 },
    { state: 'queued', phase: 2, label: 'resumo' },
  ],
};

/**
 * Holds four running tasks, two of them shell commands with different fields, and two ended ones,
 * a failure and a success. `outputs` is keyed by task id, so its only entry belongs to task `c`;
 * the others have no output to show. That text repeats a coloured line twenty times, which makes
 * it long as well as full of escapes.
 */
export const BACKGROUND: ChatStatus = {
  busy: true,
  activity: { kind: 'read', subject: 'pedidos.ts' },
  background: [
    {
      id: 'c',
      kind: 'local_bash',
      description: 'Servidor de testes',
      command: 'npm run dev',
      elapsedMs: 200_000,
      heardAt: now,
    },
    { id: 'm', kind: 'local_bash', tool: 'Monitor', command: 'tail -f log', lastEvent: 'GET /orders 200', events: 7 },
    {
      id: 'a',
      kind: 'local_agent',
      agentType: 'revisor',
      description: 'Revisar a rota',
      activity: { kind: 'read', subject: 'a.ts' },
      tokens: 12_400,
    },
    WORKFLOW,
  ],
  finished: [
    { id: 'f1', kind: 'local_bash', command: 'npm test', ending: 'failed', durationMs: 8000 },
    {
      id: 'f2',
      kind: 'local_agent',
      description: 'Ler as regras',
      ending: 'completed',
      durationMs: 61_000,
      summary: 'Em centavos.',
    },
  ],
  outputs: { c: { state: 'read', text: '\u001b[32mready\u001b[0m on http://localhost:3000\n'.repeat(20) } },
};

/**
 * One entry for each of three states. Only the one in progress has an `activeForm`, so the other
 * two have just their `content`.
 */
export const TODOS: ChatItem = {
  id: 'todos',
  kind: 'tool',
  tool: {
    name: 'TodoWrite',
    input: {
      todos: [
        { content: 'Ler a rota dos pedidos', status: 'completed' },
        { content: 'Corrigir o total', activeForm: 'Corrigindo o total', status: 'in_progress' },
        { content: 'Rodar os testes', status: 'pending' },
      ],
    },
  },
};

/**
 * The two suggestions differ: the first denies with an empty rule list and no destination, the
 * second allows one rule for the session.
 */
export const PERMISSION: ChatRequest = {
  id: 'p',
  kind: 'permission',
  toolName: 'Bash',
  input: { command: 'git push origin pedidos --force-with-lease' },
  reason: 'O ramo mudou no servidor.',
  suggestions: [
    { type: 'addRules', behavior: 'deny', rules: [] },
    {
      type: 'addRules',
      behavior: 'allow',
      destination: 'session',
      rules: [{ toolName: 'Bash', ruleContent: 'git push:*' }],
    },
  ],
};

/**
 * Three questions in one request, each with another shape: a single choice where just one option
 * has a preview, a multiple choice, and a plain choice whose options have labels without
 * descriptions.
 */
export const QUESTION: ChatRequest = {
  id: 'q',
  kind: 'question',
  toolName: 'AskUserQuestion',
  input: {
    questions: [
      {
        question: 'Como o total deve arredondar?',
        header: 'Total',
        options: [
          { label: 'Por linha', description: 'Cada linha em centavos, depois a soma' },
          { label: 'No fim', description: 'Soma tudo e arredonda uma vez', preview: 'round(sum(lines))' },
        ],
      },
      {
        question: 'Quais relatórios refazer?',
        header: 'Relatórios',
        multiSelect: true,
        options: [{ label: 'Março' }, { label: 'Abril' }, { label: 'Maio' }],
      },
      { question: 'Aviso a Rita?', header: 'Aviso', options: [{ label: 'Sim' }, { label: 'Não' }] },
    ],
  },
};
