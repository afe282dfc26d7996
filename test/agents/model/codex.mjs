// Codex's side: the Responses API as far as it is used, and the tools.
import { randomUUID } from 'node:crypto';
import { pieces } from './pieces.mjs';

const WINDOW = 258_000;

/** A subagent's task comes as if it were secret. */
const isTask = ({ type, content }) => type === 'agent_message' && /NEW_TASK/.test(content[0]?.text);

/** What Codex itself tells the model, between the person's words. */
const NOTE = /^\s*(<\w|# AGENTS)/;

function wordsOf(item) {
  if (isTask(item)) return item.content.flatMap(({ encrypted_content: task }) => task ?? []);
  return item.role === 'user' ? item.content.flatMap(({ text }) => (text && !NOTE.test(text) ? text : [])) : [];
}

/** What the person said last, and how many steps of the answer the conversation holds already. */
function heard({ input, tools = [], text }) {
  const at = input.findLastIndex((item) => wordsOf(item).length > 0);
  const since = input.slice(at + 1);
  const isOutput = (item) => Boolean(item?.type?.endsWith('_output'));
  const added = input.flatMap((item) => (item.type === 'additional_tools' ? item.tools : []));
  return {
    said: at < 0 ? '' : wordsOf(input[at]).join('\n'),
    images: at < 0 ? 0 : input[at].content.filter(({ type }) => type === 'input_image').length,
    // the outputs of one step stand together
    done: since.filter((item, index) => isOutput(item) && !isOutput(since[index + 1])).length,
    schema: text?.format?.schema,
    tools: [...tools, ...added].flatMap((tool) => tool.tools ?? tool).map(({ name, type }) => name ?? type),
    everything: JSON.stringify(input),
  };
}

const patch = (...lines) => ['apply_patch', ['*** Begin Patch', ...lines, '*** End Patch', ''].join('\n')];
const marked = (sign, text) =>
  text
    .replace(/\n$/, '')
    .split('\n')
    .map((line) => sign + line);

/** The call for what is wanted: a name, its input, and the group that the tool is in. */
const TOOLS = {
  run: ({ command }) => {
    const asks = { sandbox_permissions: 'require_escalated', justification: `May I run ${command}?` };
    return ['exec_command', { cmd: command, ...asks }];
  },
  background: ({ command }) => ['exec_command', { cmd: command, yield_time_ms: 1000 }],
  read: ({ path }) => ['exec_command', { cmd: `cat ${path}` }],
  write: ({ path, text }) => patch(`*** Add File: ${path}`, ...marked('+', text)),
  edit: ({ path, from, to }) => patch(`*** Update File: ${path}`, '@@', ...marked('-', from), ...marked('+', to)),
  agent: ({ title, prompt }) => {
    const task_name = title.toLowerCase().replaceAll(' ', '_');
    return ['spawn_agent', { task_name, message: prompt, fork_turns: 'none' }, 'collaboration'];
  },
  ask: ({ questions }) => {
    const short = questions.map(({ question, options }) => ({
      title: question,
      options: options.map(({ label }) => label),
    }));
    return ['request_user_input_async', { questions: short }, 'functions'];
  },
};

/** The newest models call these from a program of their own. */
const IN_PROGRAMS = ['exec_command', 'apply_patch'];

function callItems(parts, { tools }) {
  const wanted = parts.flatMap(({ what, given }) => (TOOLS[what] ? [TOOLS[what](given)] : []));
  const inside = tools.includes('exec') ? wanted.filter(([name]) => IN_PROGRAMS.includes(name)) : [];
  const lines = inside.map(([name, input]) => `  tools.${name}(${JSON.stringify(input)}),\n`);
  const program = `text(await Promise.all([\n${lines.join('')}]));`;
  const outside = wanted.filter((call) => !inside.includes(call) && tools.includes(call[0]));
  return [
    ...(inside.length > 0 ? [{ type: 'custom_tool_call', name: 'exec', namespace: 'functions', input: program }] : []),
    ...outside.map(([name, input, namespace]) =>
      typeof input === 'string'
        ? { type: 'custom_tool_call', name, namespace, input }
        : { type: 'function_call', name, namespace, arguments: JSON.stringify(input) },
    ),
  ].map((call) => ({ ...call, call_id: `call_${randomUUID().slice(0, 8)}` }));
}

const message = (text) => ({
  type: 'message',
  role: 'assistant',
  content: [{ type: 'output_text', text, annotations: [] }],
});
const reasoning = (text) => ({
  type: 'reasoning',
  summary: [{ type: 'summary_text', text }],
  encrypted_content: 'stand-in',
});

/** The answer's items, each with its text and the time that it takes. */
function itemsFor(step, known) {
  const spoken = step.flatMap(({ kind, text, ms }) => {
    const made = { text: message, thinking: reasoning }[kind]?.(text);
    return made ? [{ item: made, text, ms }] : [];
  });
  const calls = callItems(
    step.filter(({ kind }) => kind === 'tool'),
    known,
  ).map((item) => ({ item }));
  const items = [...spoken, ...calls];
  return items.length > 0
    ? items
    : [{ item: message('I have no tool for this.'), text: 'I have no tool for this.', ms: 0 }];
}

function* events({ model }, known, step) {
  const response = { id: `resp_${randomUUID()}`, object: 'response', model, status: 'in_progress', output: [] };
  yield [{ type: 'response.created', response }];
  for (const [output_index, { item: made, text, ms }] of itemsFor(step, known).entries()) {
    const item = { id: randomUUID(), status: 'completed', ...made };
    const at = { item_id: item.id, output_index };
    const empty = { message: { content: [] }, reasoning: { summary: [] } }[item.type];
    yield [{ type: 'response.output_item.added', output_index, item: { ...item, ...empty } }];
    if (item.type === 'reasoning') yield [{ type: 'response.reasoning_summary_part.added', ...at, summary_index: 0 }];
    const type = item.type === 'message' ? 'response.output_text.delta' : 'response.reasoning_summary_text.delta';
    const place = item.type === 'message' ? { content_index: 0 } : { summary_index: 0 };
    for (const [delta, wait] of text ? pieces(text, ms) : []) yield [{ type, ...at, ...place, delta }, wait];
    yield [{ type: 'response.output_item.done', output_index, item }];
  }
  const share = step.find(({ kind }) => kind === 'filled')?.share;
  const input_tokens = share ? Math.round(WINDOW * share) : Math.round(known.everything.length / 4);
  const usage = { input_tokens, output_tokens: 20, total_tokens: input_tokens + 20 };
  yield [{ type: 'response.completed', response: { ...response, status: 'completed', usage } }];
}

export const codex = { heard, events };
