// What the model answers. The word that the last line of the person's message begins with chooses:
//
//   run COMMAND          runs it; what changes something needs permission
//   later COMMAND        the same after 4 s of thinking
//   background SECONDS   a command that counts in the background
//   read FILE            reads it
//   edit                 writes greeting.txt, then changes a line
//   several              four tools at once
//   agents               three subagents: one asks for permission at once, one when the main turn has ended
//   workflow             a script that has three subagents work in two phases (Claude Code)
//   ask                  two questions, the second with several answers
//   plan                 plan mode, a plan to approve, then the work (Claude Code)
//   todo                 a list of three tasks, 2 s each (Claude Code)
//   think, markdown      thoughts of 3 s; headings, table, lists and code
//   long, slow           400 lines; 60 lines within 30 s
//   full                 fills the context: the next message has it summarized
//   overloaded, down     error 529 twice and then an answer; error 529 for ever
//   limit, refused       429; 401
//
// Any other message is repeated. An answer is a list of steps: the first comes at once, each later one when the tools of the
// step before have answered.

/** `ms`: how long it takes to write it. */
const say = (text, ms = 300) => ({ kind: 'text', text, ms });
const think = (text, ms = 300) => ({ kind: 'thinking', text, ms });
/** `what`: as `claude.mjs` and `codex.mjs` name what tools are wanted for. */
const use = (what, given = {}) => ({ kind: 'tool', what, given });
/** The service fails so many times before it answers. */
const fail = (status, times = Infinity) => ({ kind: 'failure', status, times });
/** The conversation is said to fill so much of what the model can hold. */
const fill = (share) => ({ kind: 'filled', share });

const LINES = Array.from(
  { length: 400 },
  (_, at) => `${at + 1}. A line of a long answer, with \`code\` and **weight**.`,
);

const MARKDOWN = `## A heading

A paragraph with **weight**, *slant*, \`code\`, a [link](https://example.com) and <b>markup that is only text</b>.

| Name | Count |
|---|---:|
| apples | 12 |
| pears | 7 |

- [x] done
- [ ] open
  1. first
  2. second

\`\`\`ts
export const answer = (question: string): number => question.length;
\`\`\`

> A quotation.`;

const PLAN = `# Plan: a greeting

1. Write \`greeting.txt\`.
2. Read it again.

| File | Change |
|---|---|
| \`greeting.txt\` | new |`;

const WORKFLOW = `export const meta = {
  name: 'count-things',
  description: 'Counts things in two phases',
  phases: [{ title: 'Look' }, { title: 'Tell' }],
};
phase('Look');
await parallel([
  () => agent('think one', { label: 'look-one' }),
  () => agent('think two', { label: 'look-two' }),
]);
phase('Tell');
return await agent('think three', { label: 'tell' });
`;

const QUESTIONS = [
  {
    question: 'Which colour shall it have?',
    header: 'Colour',
    options: [
      { label: 'Blue', description: 'Like the sky' },
      { label: 'Green', description: 'Like a field' },
    ],
  },
  {
    question: 'Which parts do you want?',
    header: 'Parts',
    multiSelect: true,
    options: [
      { label: 'Door', description: 'To come in' },
      { label: 'Window', description: 'To look out' },
      { label: 'Roof', description: 'To stay dry' },
    ],
  },
];

const TASKS = ['Look at the folder', 'Write the file', 'Tell about it'];

/** The list with so many of its tasks done. */
const tasks = (done) => ({
  items: TASKS.map((text, at) => ({ text, status: at < done ? 'completed' : at === done ? 'in_progress' : 'pending' })),
});

/** By their words. One that is a function takes what follows the word. */
const ANSWERS = {
  run: (command) => [
    [say('I run it.'), use('run', { command: command || 'date > now.txt && cat now.txt' })],
    [say('It has run.')],
  ],
  later: (command) => [
    [think('I take my time.', 4000), use('run', { command: command || 'date > now.txt' })],
    [say('It has run, later.')],
  ],
  background: (seconds) => [
    [use('background', { command: `for i in $(seq ${parseInt(seconds) || 20}); do echo tick $i; sleep 1; done` })],
    [say('It goes on in the background.')],
  ],
  read: (path) => [[use('read', { path: path || 'notes.txt' })], [say('I have read it.')]],
  edit: [
    [think('A small file will do.'), use('write', { path: 'greeting.txt', text: 'Hello\nold world\nBye\n' })],
    [use('edit', { path: 'greeting.txt', from: 'old world', to: 'new world\nand more' })],
    [say('`greeting.txt` says hello to a new world.')],
  ],
  several: [
    [
      say('I look at several things at once.'),
      use('run', { command: 'ls -a' }),
      use('run', { command: 'pwd' }),
      use('read', { path: 'notes.txt' }),
      use('run', { command: 'touch several.txt' }),
    ],
    [say('All four have answered.')],
  ],
  todo: [
    [use('list', tasks(0))],
    ...[1, 2, 3].map((done) => [say(`Task ${done} is done.`, 2000), use('tick', tasks(done))]),
    [say('The list is done.')],
  ],
  agents: [
    [
      use('agent', { title: 'List the files', prompt: 'run ls -a' }),
      use('agent', { title: 'Write a file', prompt: 'run touch from-agent.txt' }),
      use('agent', { title: 'Write another file', prompt: 'later touch from-agent-2.txt' }),
    ],
    [say('They work.')],
  ],
  workflow: [[use('workflow', { script: WORKFLOW })], [say('The workflow runs.')]],
  ask: [[use('ask', { questions: QUESTIONS })], [say('Thank you: I know what you want.')]],
  plan: [
    [think('This wants a plan.'), use('plan')],
    [use('planText', { text: PLAN })],
    [use('planned')],
    [use('write', { path: 'greeting.txt', text: 'Hello from a plan\n' })],
    [say('The plan is done.')],
  ],
  think: [[think('I weigh one side. Then the other.', 3000), say('I have thought about it.')]],
  markdown: [[say(MARKDOWN)]],
  long: [[say(LINES.join('\n'), 4000)]],
  slow: [[say(LINES.slice(0, 60).join('\n'), 30_000)]],
  full: [[fill(0.99), say('Now I can hold nothing more.')]],
  overloaded: [[fail(529, 2), say('Here I am again.')]],
  down: [[fail(529)]],
  limit: [[fail(429)]],
  refused: [[fail(401)]],
};

const TITLE = 'Talk with a stand-in';

/** Short texts that programs ask for between a person's messages. */
const ASIDES = [
  [/summary of (the|our|this) conversation|CONTEXT CHECKPOINT/i, '<summary>They talked with a stand-in.</summary>'],
  [/<resposta>/, '<resposta>Write a greeting</resposta>'], // a commit message
  [/<mensagens>/, TITLE], // and a card's name
];

/**
 * The step that follows `done` others. `images`: how many pictures came with the message. `schema`: of the JSON that a program
 * wants in place of words.
 */
export function stepFor({ said, done, images, schema }) {
  if (schema)
    return [say(JSON.stringify(Object.fromEntries(Object.keys(schema.properties).map((name) => [name, TITLE]))))];
  const [, aside] = ASIDES.find(([wanted]) => wanted.test(said)) ?? [];
  if (aside) return [say(aside)];
  const line = said
    .replace(/\n\n\(What you say last .*\)\s*$/, '') // behind the task of a recruit
    .trim()
    .split('\n')
    .at(-1)
    .trim();
  const [, word = '', rest] = /^(\w+)[: ]*(.*)$/.exec(line) ?? [];
  const answer = Object.hasOwn(ANSWERS, word.toLowerCase()) && ANSWERS[word.toLowerCase()];
  if (answer) return (typeof answer === 'function' ? answer(rest) : answer)[done] ?? [say('That is all.')];
  if (images > 0) return [say(images === 1 ? 'I see a picture.' : `I see ${images} pictures.`)];
  return [say(`You said: ${line}`)];
}
