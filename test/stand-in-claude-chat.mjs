// Stands in for Claude Code when another program speaks with it: JSON lines both ways. What it is told decides what it does:
//
//   rode COMANDO     asks for leave to run a command, and "runs" it
//   leia A B …       reads files, one call each
//   trabalhe MS      works for so long, or until there is a file of that name
//   lixo             prints what no program should
//   caia             ends without a word
//
// It keeps its conversation in a file in the form of the real one.
import { randomUUID } from 'node:crypto';
import { appendFileSync, existsSync, mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as pause } from 'node:timers/promises';

const args = process.argv.slice(2);
const { env } = process;
const cwd = process.cwd();
/**
 * Call this for a flag known to be there: a missing one has index -1, and the first argument of
 * all would come back.
 */
const after = (name) => args[args.indexOf(name) + 1];
/**
 * Reads the form with an equals sign. For "model" it finds "--model=opus" and cuts off 5 + 3
 * characters, the name with its two dashes and the sign, which leaves "opus".
 */
const option = (name) => args.find((arg) => arg.startsWith(`--${name}=`))?.slice(name.length + 3);
const print = (record) => process.stdout.write(`${JSON.stringify(record)}\n`);

const root = env.CLAUDE_CONFIG_DIR ?? join(env.HOME ?? env.USERPROFILE, '.claude');
const resumed = args.includes('--resume') ? after('--resume') : null;
const session = resumed ?? randomUUID();
const projects = join(root, 'projects');
/**
 * Whatever is not a letter or digit turns into a dash, so /home/ana/my.app is kept under
 * -home-ana-my-app.
 */
const folder = join(projects, cwd.replace(/[^a-zA-Z0-9]/g, '-'));
// The conversation may lie under any project, not just the one of this directory; what follows is
// still written to the folder of this directory.
if (resumed && !readdirSync(projects).some((name) => existsSync(join(projects, name, `${resumed}.jsonl`)))) {
  process.stderr.write(`No conversation found with session ID: ${resumed}\n`);
  process.exit(1);
}

/**
 * The record is spread last, so its own fields win over the defaults. The folder comes into being
 * with the first record, so a session in which nothing was said leaves no file.
 */
const keep = (record) => {
  mkdirSync(folder, { recursive: true });
  const line = { isSidechain: false, cwd, sessionId: session, timestamp: new Date().toISOString(), ...record };
  appendFileSync(join(folder, `${session}.jsonl`), `${JSON.stringify(line)}\n`);
};

/**
 * Requests for leave that wait for an answer: the request id leads to the function that lets the
 * waiting order go on.
 */
const asked = new Map();
/**
 * An order that can be cut short puts its own function here. The flag beside it tells the turn
 * afterwards that it was cut short.
 */
let interrupt = () => {};
let interrupted = false;
let model = option('model') ?? 'default';
let mode = option('permission-mode') ?? 'default';

/**
 * A function and not a constant, because each record needs a uuid of its own.
 */
const common = () => ({ session_id: session, uuid: randomUUID(), parent_tool_use_id: null });

/** One answer of several blocks, each printed and kept by itself. */
async function say(blocks) {
  // All records of one answer share this id, which is how a reader can tell that the blocks belong
  // together.
  const id = `msg_${randomUUID()}`;
  const event = (given) => print({ type: 'stream_event', event: given, ...common() });
  event({ type: 'message_start', message: { id } });
  for (const [index, block] of blocks.entries()) {
    event({ type: 'content_block_start', index, content_block: { ...block, text: '', input: {} } });
    // Text goes out in pieces of at most seven characters: "Ouvi: **oi**" becomes "Ouvi: *" and
    // "*oi**". The s flag lets a piece hold line breaks. A block without text, such as a tool
    // call, gets no pieces.
    for (const text of block.text?.match(/.{1,7}/gs) ?? []) {
      event({ type: 'content_block_delta', index, delta: { type: 'text_delta', text } });
    }
    const message = { id, role: 'assistant', content: [block], usage: { input_tokens: 1000, output_tokens: 20 } };
    const record = { type: 'assistant', message, ...common() };
    // Kept before it is printed, so whoever reads the printed record finds it in the file already.
    keep(record);
    print(record);
    event({ type: 'content_block_stop', index });
  }
  event({ type: 'message_stop' });
}

/**
 * The same result goes out in two spellings: toolUseResult in the kept file, tool_use_result in
 * the printed stream.
 */
function answered(tool_use_id, content, more = {}, is_error = false) {
  const message = { role: 'user', content: [{ type: 'tool_result', tool_use_id, content, is_error }] };
  keep({ type: 'user', uuid: randomUUID(), message, toolUseResult: more });
  print({ type: 'user', message, tool_use_result: more, ...common() });
}

/**
 * Prints the request and returns a promise that the line handler fulfils when a control_response
 * with this id comes in. There is no time limit: the turn stands still until then.
 */
function ask(tool_name, input, tool_use_id) {
  const request_id = randomUUID();
  const rule = { toolName: tool_name, ruleContent: input.command };
  const permission_suggestions = [{ type: 'addRules', rules: [rule], behavior: 'allow', destination: 'session' }];
  const request = { subtype: 'can_use_tool', tool_name, input, tool_use_id, permission_suggestions };
  print({ type: 'control_request', request_id, request });
  return new Promise((resolve) => asked.set(request_id, resolve));
}

async function use(name, input) {
  const id = `toolu_${randomUUID()}`;
  await say([{ type: 'tool_use', id, name, input }]);
  return id;
}

const orders = {
  async rode(command) {
    const id = await use('Bash', { command, description: 'um comando' });
    // The command reported as run is the one in the answer's updatedInput, so a command changed by
    // the one who gave leave shows in the result. Permissions sent along add "sempre".
    const answer = await ask('Bash', { command }, id);
    if (answer.behavior === 'deny') return answered(id, answer.message, {}, true);
    const always = answer.updatedPermissions ? ' sempre' : '';
    answered(id, `rodou${always}`, { stdout: `rodou${always}: ${answer.updatedInput.command}`, stderr: '' });
  },
  async leia(names) {
    for (const name of names.split(' '))
      answered(await use('Read', { file_path: join(cwd, name) }), `dentro de ${name}`);
  },
  // Digits alone are milliseconds, anything else is a file awaited in the working directory:
  // "trabalhe 300" rests 300 ms, "trabalhe pronto" until the file pronto is there. An interrupt
  // wins the race against both.
  async trabalhe(end) {
    const done = async () => {
      while (!existsSync(join(cwd, end))) await pause(50);
    };
    const stopped = new Promise((resolve) => (interrupt = resolve));
    await Promise.race([/^\d+$/.test(end) ? pause(Number(end)) : done(), stopped]);
  },
  caia: () => process.exit(1),
  // Lines that are not JSON, JSON cut off in the middle, and sound JSON of unexpected shapes. The
  // turn then goes on to its usual answer, so a reader that copes still gets a result.
  async lixo() {
    process.stdout.write('isto não é JSON\n{"type":"assistant","message":{"content":\n\x00\xff{}[]\n');
    for (const record of [
      {},
      { type: 'novidade', x: 1 },
      { type: 'assistant' },
      { type: 'user', message: 3 },
      { type: 'result2' },
    ])
      print(record);
    print({ type: 'assistant', message: { id: 7, content: [null, { type: 'tool_use' }, { type: 'futuro' }, 'x'] } });
    print({ type: 'control_request', request_id: 'u', request: { subtype: 'novidade' } });
    print({ type: 'control_response', response: null });
    // 8 characters 500,000 times: one line of 4 million, ended only by the next write.
    process.stdout.write('sem fim '.repeat(500_000));
    process.stdout.write('\n');
  },
};

async function turn({ message, uuid }) {
  await pause(10); // an interrupt that comes now passes it by, as with the real one
  const { content } = message;
  // With a list of blocks, the last one that does not begin with "<bash-" counts as what was said.
  const said = typeof content === 'string' ? content : content.findLast(({ text }) => !text?.startsWith('<bash-')).text;
  print({ type: 'system', subtype: 'init', cwd, model, permissionMode: mode, apiKeySource: 'none', ...common() });
  keep({ type: 'user', message, uuid });
  const [order, ...rest] = said.split(' ');
  interrupted = false;
  if (said === '/compact') {
    print({ type: 'system', subtype: 'status', status: 'compacting', ...common() });
    print({ type: 'system', subtype: 'compact_boundary', compact_metadata: { trigger: 'manual' }, ...common() });
  } else {
    // The first word picks the order and the rest is its argument. With any other first word
    // nothing is done, and the text is just answered.
    await orders[order]?.(rest.join(' '));
    if (!interrupted) await say([{ type: 'text', text: `Ouvi: **${said}**` }]);
  }
  const subtype = interrupted ? 'error_during_execution' : 'success';
  print({ type: 'result', subtype, is_error: interrupted, duration_ms: 1200, ...common() });
}

const controls = {
  initialize: () => ({
    commands: [{ name: 'compact', description: 'Summarize' }],
    models: [
      { value: 'default', displayName: 'Padrão' },
      { value: 'opus', displayName: 'Opus', supportedEffortLevels: ['low', 'high'] },
    ],
    account: { subscriptionType: 'Claude Max' },
  }),
  // void makes the result undefined, which JSON leaves out, so the reply is a bare success. The
  // new value shows in the init record of the next turn.
  set_model: (request) => void (model = request.model),
  set_permission_mode: (request) => void (mode = request.mode),
  get_settings: () => ({ effective: { permissions: { defaultMode: 'plan' } } }),
  get_context_usage: () => ({
    ...{ totalTokens: 5000, maxTokens: 200_000 },
    categories: [{ name: 'Messages', tokens: 4000 }],
  }),
  interrupt() {
    interrupted = true;
    interrupt();
  },
};

/**
 * Messages form a chain, so a second one waits until the first turn has ended. Control records are
 * handled at once, outside the chain: a turn that waits for leave could otherwise never get its
 * answer.
 */
let turns = Promise.resolve();
const lines = createInterface({ input: process.stdin });
lines.on('line', (line) => {
  const record = JSON.parse(line);
  if (record.type === 'user') turns = turns.then(() => turn(record));
  if (record.type === 'control_response') asked.get(record.response.request_id)?.(record.response.response);
  if (record.type !== 'control_request') return;
  const { request_id, request } = record;
  const run = controls[request.subtype];
  const response = run
    ? { subtype: 'success', request_id, response: run(request) }
    : { subtype: 'error', request_id, error: `Unsupported: ${request.subtype}` };
  print({ type: 'control_response', response });
});
// When the input ends, the turns already in the chain are finished before the program goes.
lines.on('close', () => void turns.then(() => process.exit(0)));
