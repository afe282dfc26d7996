// A conversation with every kind of entry, as the engine sends it: for tests of the chat page, and to look at it.
import type { ChatGroup, ChatSteps, ChatInfo, ChatItem, ChatPayload, ChatTool } from '../../src/shared/chat.ts';

/**
 * The first character of each line tells its side: a space for both, a minus for the old text, a
 * plus for the new. Both sides start at 41, so the old one covers 41 to 44 and the new one 41 to
 * 45.
 */
const hunk = {
  oldStart: 41,
  newStart: 41,
  lines: [
    ' export async function load(id: string): Promise<Order> {',
    '-  const row = await db.get(id);',
    '-  return row;',
    '+  const row = await db.get(id);',
    '+  if (!row) throw new NotFound(`pedido ${id}`);',
    '+  return parseOrder(row);',
    ' }',
  ],
};

/**
 * Makes a finished call unless `more` says otherwise: it is spread last, so its `status` wins, as
 * in `b1` (error), `b2` (denied) and `g1` (running).
 */
const tool = (id: string, name: string, input: ChatTool['input'], more: Partial<ChatTool> = {}): ChatItem => ({
  id,
  kind: 'tool',
  tool: { name, input, status: 'done', ...more },
});

/**
 * Returns a copy with the group's id. That id has to match an entry of `GROUPS`, whose `members`
 * must list the item in turn.
 */
const inGroup = (group: string, item: ChatItem): ChatItem => ({ ...item, group });

/**
 * `source` and `text` are made from the id and not from the HTML, so a test that looks for either
 * finds the id and not the words on the screen.
 */
const answer = (id: string, html: string, streaming = false): ChatItem => ({
  id,
  kind: 'text',
  html,
  source: `fonte de ${id}`,
  text: id,
  streaming,
});

/**
 * Raw terminal output with its colour escapes, as the failed command `b1` prints it. Its one
 * failing test goes with the exit code 1 there.
 */
const TESTS = [
  '\x1b[1m RUN \x1b[22m v3.2.7 /home/ana/loja',
  '\x1b[32m ✓\x1b[39m src/orders/load.test.ts \x1b[2m(12 tests)\x1b[22m \x1b[33m312 ms\x1b[39m',
  '\x1b[31m ✗\x1b[39m src/orders/total.test.ts \x1b[2m(4 tests | \x1b[22m\x1b[31m1 failed\x1b[39m\x1b[2m)\x1b[22m',
  '   \x1b[31m→ expected 1990 to be 1999\x1b[39m',
].join('\n');

/**
 * Markup for many kinds of block in one answer: paragraphs, a list, code with a language, a
 * heading, a table, a quote and a link. The arrow in the code is written as an entity because the
 * string is HTML already.
 */
const ANSWER = `
<p>O erro vinha de <code>load</code>: um pedido que não existe voltava como <code>undefined</code>, e o total saía <strong>zero</strong> em vez de falhar. Mudei três coisas:</p>
<ol><li>um pedido que falta agora é um erro com nome, que a rota transforma em 404;</li><li>a linha do banco passa pelo validador antes de sair;</li><li>o total soma em centavos, como o resto da loja.</li></ol>
<pre data-lang="ts"><code>const total = order.lines.reduce((sum, line) =&gt; sum + line.cents * line.count, 0);
return { ...order, total }; // em centavos, sempre
</code></pre>
<h3>O que conferir</h3>
<table><thead><tr><th>Rota</th><th>Antes</th><th>Agora</th></tr></thead><tbody><tr><td><code>GET /orders/9</code></td><td>200, total 0</td><td>404</td></tr><tr><td><code>GET /orders/7</code></td><td>200, 19,90</td><td>200, 19,99</td></tr></tbody></table>
<blockquote><p>O relatório de março foi feito com a conta antiga; vale gerar de novo.</p></blockquote>
<p>Os detalhes da regra estão na <a href="https://example.com/regras">página de arredondamento</a>.</p>`;

/** A receipt with a wrong total. */
const PICTURE =
  '<svg xmlns="http://www.w3.org/2000/svg" width="240" height="130"><rect width="240" height="130" fill="#fff"/>' +
  '<g font-family="monospace" font-size="13" fill="#333"><text x="16" y="32">2 x cabo   9,99</text>' +
  '<text x="16" y="54">frete      0,00</text><text x="16" y="94" fill="#c22b54">total     19,90</text></g></svg>';

/**
 * The order is the order of the conversation, and `EVERYTHING` derives positions from it, so an
 * entry put in the middle moves all later ones. Some entries depend on others: `a2` names `a1` as
 * its parent, and the grouped ones need their `GROUPS` entry. The second picture of `u1` has a
 * type but no data. The user messages at the end go through the states of sending: queued, failed,
 * dropped and still streaming.
 */
const ITEMS: readonly ChatItem[] = [
  { id: 'd1', kind: 'divider' },
  {
    id: 'u1',
    kind: 'user',
    text: 'O total do pedido 7 sai errado, e o 9 nem existe mas responde 200.\nPode ver o que houve?',
    images: [{ type: 'image/svg+xml', data: btoa(PICTURE) }, { type: 'image/png' }],
    received: true,
  },
  { id: 'k1', kind: 'thinking', html: '<p>O total vem de <code>load</code>; começo por lá.</p>', tokens: 420 },
  inGroup('s1', tool('s1', 'Read', { file_path: '/home/ana/loja/src/orders/load.ts' }, { output: '1  import db' })),
  inGroup('s1', tool('s2', 'Grep', { pattern: 'total\\(', path: '/home/ana/loja/src' }, { output: 'load.ts:44' })),
  inGroup('s1', tool('s3', 'Bash', { command: 'git log --oneline -3' }, { result: { stdout: 'a1b2c3 total\n' } })),
  answer('t1', '<p>Achei: o pedido que falta passa direto. Vou corrigir e rodar os testes.</p>'),
  tool('e1', 'Edit', { file_path: '/home/ana/loja/src/orders/load.ts' }, { result: { structuredPatch: [hunk] } }),
  tool(
    'b1',
    'Bash',
    { command: 'npm test -- src/orders', description: 'Testes dos pedidos' },
    { status: 'error', result: { stdout: TESTS, exitCode: 1 } },
  ),
  tool(
    'a1',
    'Task',
    { description: 'Conferir a regra de arredondamento', subagent_type: 'revisor' },
    { outputHTML: '<p>A regra pede <strong>centavos</strong> em todas as somas.</p>' },
  ),
  { ...tool('a2', 'WebFetch', { url: 'https://example.com/regras', prompt: 'Qual é a regra?' }), parent: 'a1' },
  tool('m1', 'mcp__banco__run_query', { sql: 'select * from orders where id = 7' }, { output: '1 linha' }),
  answer('t2', ANSWER),
  { id: 'r1', kind: 'result', stats: { isError: false, subtype: 'success', durationMs: 65_000, costUSD: 0.214 } },
  { id: 'n1', kind: 'notice', level: 'info', text: 'O modelo agora é o Sonnet.' },
  { id: 'n2', kind: 'notice', level: 'warning', text: 'O contexto está quase cheio: a conversa vai ser resumida.' },
  { id: 'n3', kind: 'notice', level: 'error', text: 'O agente não respondeu: limite de uso até as 15:00.' },
  { id: 'n4', kind: 'notice', level: 'info', text: 'Resumo da conversa', detailHTML: '<p>Pedidos: total e 404.</p>' },
  { id: 'u2', kind: 'user', text: 'O servidor de testes caiu; o log diz que falta memória.', origin: 'kestrun' },
  tool('c1', 'UserShell', { command: 'free -h' }, { result: { stdout: 'Mem: 15Gi 14Gi 210Mi', exitCode: 0 } }),
  { id: 'u3', kind: 'user', text: 'Gera o relatório de março de novo, por favor.', received: true },
  tool('b2', 'Bash', { command: 'rm -r reports' }, { status: 'denied' }),
  inGroup('g1', tool('g1', 'Bash', { command: 'node report.mjs --month 3' }, { status: 'running' })),
  answer('t3', '<p>Estou gerando o relatório com a conta nova. Já li os pedidos de <em>março</em></p>', true),
  { id: 'u4', kind: 'user', text: 'E manda para a Rita.', queued: true, streaming: true },
  { id: 'u5', kind: 'user', text: 'Deixa, eu mando.', failed: true },
  { id: 'u6', kind: 'user', text: 'Espera.', dropped: true },
  { id: 'u7', kind: 'user', text: 'Obrigada!', streaming: true },
];

/**
 * For a step that happened once and so can name its subject; the steps without one are written out
 * in `GROUPS`.
 */
const step = (kind: ChatSteps['kind'], subject: string): ChatSteps => ({ kind, count: 1, subject });

/**
 * Each group has the id of its first member. `s1` is over, and its three steps match its three
 * calls: a read, a search and a run. `g1` is still going, so it has a `live` step beside what it
 * did.
 */
const GROUPS: readonly ChatGroup[] = [
  {
    id: 's1',
    members: ['s1', 's2', 's3'],
    did: [step('read', 'load.ts'), { kind: 'search', count: 1 }, { kind: 'run', count: 1 }],
  },
  {
    id: 'g1',
    members: ['g1'],
    live: { kind: 'run', subject: 'node report.mjs' },
    added: 12,
    removed: 3,
    failed: 1,
    denied: 1,
    did: [step('edit', 'report.mjs')],
  },
];

/**
 * The context is 84,000 of 200,000, or 42 percent full. `FULL_INFO` in the samples around the chat
 * spreads this object and adds parts that sum to the same 84,000.
 */
export const INFO: ChatInfo = {
  agent: 'claude',
  cwd: '/home/ana/loja',
  apiKeySource: 'user',
  model: 'Sonnet 4.5',
  permissionMode: 'acceptEdits',
  effort: 'high',
  contextUsed: 84_000,
  contextWindow: 200_000,
};

/**
 * Positions are given here, by index: `d1` gets 0 and `u1` gets 1. They start at 0 because
 * `earlier` says that nothing comes before. Each item is copied, so `ITEMS` itself stays without
 * positions.
 */
export const EVERYTHING: ChatPayload = {
  earlier: 0,
  info: INFO,
  status: { busy: true, activity: { kind: 'run', subject: 'make relatório' } },
  requests: [],
  aside: null,
  items: ITEMS.map((item, pos) => ({ ...item, pos })),
  groups: GROUPS,
};

/** A long conversation: questions, steps and answers in turn. */
export function longConversation(count: number, from = 0): ChatItem[] {
  // Ids and kinds follow from the position and not from the index, so two stretches fit together:
  // `longConversation(50)` ends with i49 and `longConversation(50, 50)` goes on with i50, without
  // a repeated id.
  return Array.from({ length: count }, (_, index): ChatItem => {
    const pos = from + index;
    const id = `i${pos}`;
    // Turns are five entries long: position 10 is a question, 11 to 13 are commands and 14 is the
    // answer.
    if (pos % 5 === 0) return { id, pos, kind: 'user', text: `Pergunta ${pos}`, received: true };
    if (pos % 5 === 4)
      return { ...answer(id, `<p>Resposta ${pos}, com algumas palavras.</p><ul><li>um</li></ul>`), pos };
    // Thirty lines of output make each command tall once it is opened. `pos` is added after the
    // spread because `tool` does not set one.
    return { ...tool(id, 'Bash', { command: `echo ${pos}` }, { result: { stdout: `${pos}\n`.repeat(30) } }), pos };
  });
}
