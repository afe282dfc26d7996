/*
 * Plays through the sheet's model without a page, a clock or an engine. Each case in the table
 * starts from a freshly opened sheet and passes its steps one by one through `next`; timers that
 * run out and answers that arrive are plain events among them, so nothing has to be awaited.
 * `look` then joins the final state with what is derived from it and with what `submit` would
 * give, and the case names the fields it cares about. Two tests after the table check whole
 * requests: the plain shell's, and that for an engine with few features.
 */
import { expect, test } from 'vitest';
import type { AgentAccount } from '../../shared/agent-accounts.ts';
import type { SavedConversation } from '../../shared/conversations.ts';
import { LOCAL, type Target } from '../../shared/target.ts';
import { next, open, type SheetEvent } from './model.ts';
import { createLabel, namingBlocked, type Offer, rows, type SheetState } from './state.ts';
import { shellRequest, submit } from './submission.ts';

/**
 * Everything is on offer here. A test for an engine that knows less overrides single fields
 * through `opened`.
 */
const offer: Offer = {
  choices: ['claude', 'codex', 'cursor', 'antigravity', 'shell'],
  options: true,
  locate: true,
  accounts: true,
  chat: true,
  naming: true,
  maestro: true,
};
/**
 * A second machine, for the cases in which a move drops the account, the folder or a saved
 * conversation.
 */
const server: Target = { kind: 'host', alias: 'api' };
/**
 * The default account of Codex on this computer: choosing Codex gives `work`, while Claude Code
 * stays on `principal`. After a move to `server` it no longer fits, and the account is `principal`
 * again. The cast allows fields to be left out that these cases do not need.
 */
const account = { agent: 'codex', target: LOCAL, isDefault: true, id: 'work' } as AgentAccount;
/**
 * The card in which a conversation is open already. Enter then gives `goTo` with this same object
 * instead of a request to create.
 */
const owner = { title: 'Login', workspace: 'w', node: 'n' };
/**
 * 44 characters, more than a card's name takes from a conversation: the expected title is the
 * first 39 and an ellipsis, 40 in all.
 */
const long = 'Consertar o teste de login que falha à noite';
/**
 * The order counts: `aaa` comes first and is what "the last one" means for a chat. `bbb` has no
 * title and belongs to a card, so choosing it leads there.
 */
const saved: SavedConversation[] = [
  { id: 'aaa', title: long, updated: '' },
  { id: 'bbb', title: '', updated: '', owner },
];

/**
 * A function is for an event that depends on the state just before it, such as an answer that must
 * carry the number of the request it belongs to.
 */
type Step = SheetEvent | ((state: SheetState) => SheetEvent);

/**
 * Only the text changes with this step. What it means is read when the matching `wait` follows, or
 * by `submit` if Enter comes first; the cases try both ways.
 */
const type = (kind: 'title' | 'command' | 'directory' | 'session', text: string): Step => ({ kind, text });
/**
 * Says that a timer has run out. Which timers are pending is in `state.due`, and a case checks
 * that through `waits`.
 */
const wait = (timer: 'command' | 'session' | 'list'): Step => ({ kind: 'elapsed', timer });
const pick = (agent: Offer['choices'][number]): Step => ({ kind: 'agent', agent });
/**
 * An id clicks a row of the list; null goes back to a new conversation, as the form's clear button
 * does.
 */
const row = (id: string | null): Step => ({ kind: 'conversation', id });
/**
 * Answers the latest request for the list, since it takes the number from the state at that
 * moment. An answer that comes too late is written out by hand: after `wait('list')` and a reload,
 * number 1 is out of date and its rows do not count.
 */
const listed =
  (found = saved): Step =>
  ({ savedRequest }) => ({ kind: 'listed', request: savedRequest, rows: found });
/**
 * The arguments make three answers from a machine that was reached. With `inFolder` true the id is
 * here; with a folder alone it is elsewhere; with neither it is found nowhere. The request number
 * comes from the current state, as in `listed`.
 */
const found =
  (id: string, folder?: string, inFolder = false): Step =>
  ({ locateRequest }) => ({
    kind: 'located',
    request: locateRequest,
    id,
    location: { reached: true, inFolder, ...(folder && { folder }) },
  });
/**
 * An answer from a machine that was not reached. It has no request number yet: the case that uses
 * it gives it the one before the current, so that it arrives as the answer to a dropped search.
 */
const missing = { kind: 'located', id: 'ccc', location: { reached: false, inFolder: false } } as const;
/**
 * The list's timer runs out and both saved conversations arrive. Cases that choose a row or need a
 * newest conversation begin with it.
 */
const claudeList = [wait('list'), listed()];

/** What the person sees, and what Enter would give. */
function look(state: SheetState) {
  // `submit` hands back a state of its own beside the submission. The fields shown come from the
  // state before Enter and only `enterFinds` from the one after it, so a case can tell a search
  // that was running already from one that Enter started.
  const after = submit(state);
  return {
    ...state,
    rows: rows(state).map(({ id }) => id),
    button: createLabel(state),
    waits: Object.keys(state.due),
    namingOff: namingBlocked(state),
    enter: after.submission,
    enterFinds: after.state.located.kind,
  };
}

/**
 * Compares the named fields and lets others be. Cases that must prove that a field is absent, such
 * as `chat` for an agent without one, write out the whole request instead.
 */
const creates = (request: object) => ({ kind: 'create', request: expect.objectContaining(request) as unknown });
/**
 * `enter` is what pressing Enter would give; the other fields are compared with the result of
 * `look`. A case lists what it is about and leaves the rest unchecked.
 */
const cases: [what: string, steps: Step[], expected: { enter?: object; [field: string]: unknown }][] = [
  // opened, and Enter at once
  [
    'opened: Claude Code in the remembered folder',
    [],
    {
      title: 'Claude Code',
      command: 'claude',
      waits: ['list'],
      button: 'Criar terminal',
      enter: {
        kind: 'create',
        request: {
          target: LOCAL,
          agent: 'claude',
          title: 'Claude Code',
          directory: '~/loja',
          account: 'principal',
          count: 1,
          autoName: true,
          chat: true,
        },
      },
    },
  ],
  [
    'an agent without a chat opens as a terminal',
    [pick('antigravity')],
    {
      enter: {
        kind: 'create',
        request: { target: LOCAL, agent: 'antigravity', title: 'Antigravity', directory: '~/loja', count: 1 },
      },
    },
  ],
  [
    'an emptied command is a plain shell',
    [type('command', ' ')],
    { enter: creates({ agent: null, title: 'Claude Code' }) },
  ],
  [
    'a command of its own runs as it is and takes up nothing',
    [...claudeList, row('aaa'), type('command', 'claude --model opus')],
    {
      button: 'Criar terminal',
      enter: {
        kind: 'create',
        request: {
          target: LOCAL,
          agent: null,
          title: `${long.slice(0, 39)}…`,
          directory: '~/loja',
          count: 1,
          command: 'claude --model opus',
        },
      },
    },
  ],

  // names
  ['another agent renames a title that nobody typed', [pick('codex')], { title: 'Codex', command: 'codex' }],
  [
    'a typed title stays, and is not improved on',
    [type('title', 'Loja'), pick('codex')],
    { title: 'Loja', autoName: false },
  ],
  [
    'a conversation names its card, and leaving it takes the name back',
    [...claudeList, row('aaa'), row(null)],
    { title: 'Claude Code', session: '' },
  ],
  ['a conversation leaves a typed title alone', [...claudeList, type('title', 'Loja'), row('aaa')], { title: 'Loja' }],
  [
    'naming is off while a conversation goes on, and on again afterwards',
    [...claudeList, row('aaa')],
    { namingOff: true, autoName: true },
  ],

  // what resets what
  [
    'another agent leaves the conversation',
    [...claudeList, row('aaa'), pick('codex')],
    { conversation: { kind: 'new' }, session: '', title: 'Codex' },
  ],
  [
    'another machine leaves a saved conversation and takes its own folder',
    [...claudeList, row('aaa'), { kind: 'machine', target: server, remembered: null }],
    { conversation: { kind: 'new' }, directory: '~', waits: ['list'] },
  ],
  [
    'another machine keeps “the last one”',
    [type('command', 'claude -c'), wait('command'), { kind: 'machine', target: server, remembered: '/srv' }],
    { conversation: { kind: 'last' }, directory: '/srv' },
  ],
  [
    'another account leaves a saved conversation',
    [pick('codex'), ...claudeList, row('aaa'), { kind: 'account', account: 'principal' }],
    { conversation: { kind: 'new' }, account: 'principal' },
  ],
  [
    'another folder leaves a saved conversation',
    [...claudeList, row('aaa'), type('directory', '~/api')],
    { conversation: { kind: 'new' }, rows: [] },
  ],
  ['another agent starts on its own default account', [pick('codex')], { account: 'work' }],
  [
    'right after the start the accounts come when the agent is chosen already',
    [{ kind: 'accounts', accounts: [] }, pick('codex'), { kind: 'accounts', accounts: [account] }],
    { account: 'work' },
  ],
  [
    'another machine has other accounts',
    [pick('codex'), { kind: 'machine', target: server, remembered: null }],
    { account: 'principal' },
  ],
  [
    'the account chosen is gone',
    [pick('codex'), { kind: 'accounts', accounts: [] }],
    { account: 'principal', waits: ['list'] },
  ],
  [
    'a conversation goes on in one card',
    [...claudeList, { kind: 'count', count: 3 }, row('aaa')],
    { count: 1, button: 'Retomar sessão' },
  ],
  ['several terminals', [{ kind: 'count', count: 3 }], { button: 'Criar 3 terminais', enter: creates({ count: 3 }) }],

  // a pasted command line
  [
    'a line that resumes is understood when its time is over',
    [pick('codex'), type('command', 'claude --resume 0199aa'), wait('command')],
    {
      agent: 'claude',
      command: 'claude',
      session: '0199aa',
      located: { kind: 'none' },
      button: 'Retomar sessão',
      waits: ['list'],
    },
  ],
  [
    'a line for an agent that is not offered stays a command',
    [type('command', 'gemini --resume x'), wait('command')],
    { agent: 'claude', command: 'gemini --resume x' },
  ],
  [
    'Enter does not wait for the line to be read',
    [...claudeList, type('command', 'codex resume 0199aa')],
    { enter: creates({ agent: 'codex', conversation: '0199aa', title: 'Codex' }) },
  ],
  [
    '“the last one” never takes the newest of another agent’s list',
    [...claudeList, type('command', 'codex resume --last')],
    { enter: creates({ agent: 'codex', continueLast: true, chat: true }) },
  ],
  [
    '“the last one” leads to the card in which it is open',
    [wait('list'), listed([{ id: 'bbb', title: '', updated: '', owner }]), type('command', 'claude -c')],
    { enter: { kind: 'goTo', owner } },
  ],
  [
    '“the last one” in a chat is the newest of its own list',
    [...claudeList, type('command', 'claude --continue')],
    { enter: creates({ agent: 'claude', conversation: 'aaa' }) },
  ],
  [
    '“the last one” in a terminal is for the agent to find',
    [...claudeList, type('command', 'claude --continue'), { kind: 'chat', on: false }],
    { enter: creates({ continueLast: true }) },
  ],

  // a typed id
  [
    'an id of the list needs no search',
    [...claudeList, type('session', "'aaa'"), wait('session')],
    { session: 'aaa', located: { kind: 'none' }, conversation: { kind: 'saved', id: 'aaa' } },
  ],
  [
    'an unknown id is looked for, and holds Enter back',
    [type('session', 'codex resume ccc'), wait('session')],
    { session: 'ccc', located: { kind: 'searching' }, enter: { kind: 'blocked' } },
  ],
  [
    'Enter right after a paste starts the search instead of a new conversation',
    [...claudeList, row('aaa'), type('session', 'ccc')],
    { enter: { kind: 'blocked' }, enterFinds: 'searching' },
  ],
  [
    'an id found here',
    [type('session', 'ccc'), wait('session'), found('ccc', '/loja', true)],
    { enter: creates({ conversation: 'ccc' }) },
  ],
  [
    'an id found nowhere',
    [type('session', 'ccc'), wait('session'), found('ccc')],
    { located: { kind: 'missing' }, enter: { kind: 'blocked' } },
  ],
  [
    '… is free again when a reloaded list holds it',
    [type('session', 'aaa'), wait('session'), found('aaa'), { kind: 'reload' }, listed()],
    { located: { kind: 'none' } },
  ],
  [
    '… and so it is when the list came before the answer',
    [type('session', 'aaa'), wait('session'), wait('list'), listed(), found('aaa')],
    { located: { kind: 'none' } },
  ],
  [
    'an id found nowhere is in nobody’s way once the command is another',
    [type('session', 'ccc'), wait('session'), found('ccc'), type('command', 'htop')],
    { enter: creates({ agent: null, command: 'htop' }) },
  ],
  [
    'an id found in another folder',
    [type('session', 'ccc'), wait('session'), found('ccc', '/api')],
    { located: { kind: 'elsewhere', folder: '/api' }, enter: creates({ conversation: 'ccc', directory: '~/loja' }) },
  ],
  [
    '… whose folder is taken',
    [type('session', 'ccc'), wait('session'), found('ccc', '/api'), { kind: 'useFolder' }],
    {
      directory: '/api',
      conversation: { kind: 'saved', id: 'ccc' },
      loading: expect.stringContaining('/api') as unknown,
    },
  ],
  [
    'a search is dropped when a row is clicked meanwhile',
    [
      ...claudeList,
      type('session', 'ccc'),
      wait('session'),
      row('aaa'),
      ({ locateRequest }) => ({ ...missing, request: locateRequest - 1 }),
    ],
    { located: { kind: 'none' }, session: 'aaa' },
  ],
  [
    'a search is dropped when its text has changed',
    [type('session', 'ccc'), wait('session'), type('session', 'cccd'), found('ccc')],
    { located: { kind: 'searching' } },
  ],
  ['a text that is no id', [type('session', 'uma frase')], { enter: { kind: 'blocked' }, enterFinds: 'invalid' }],
  [
    'an emptied field is a new conversation',
    [...claudeList, row('aaa'), type('session', '')],
    { enter: creates({ title: 'Claude Code' }) },
  ],

  // the list
  [
    'a list counts as empty as soon as the folder is another',
    [...claudeList, type('directory', '~/api')],
    { rows: [] },
  ],
  [
    '… and counts again when the folder is back',
    [...claudeList, type('directory', '~/api'), type('directory', '~/loja ')],
    { rows: ['aaa', 'bbb'] },
  ],
  [
    'a list that comes late belongs to the place it was asked for',
    [wait('list'), type('directory', '~/api'), listed()],
    { rows: [] },
  ],
  [
    'only the last list asked for counts',
    [wait('list'), { kind: 'reload' }, { kind: 'listed', request: 1, rows: saved }],
    { rows: [] },
  ],
  [
    'a shell has no conversations to ask for',
    [pick('shell')],
    { waits: [], command: '', enter: creates({ agent: null, title: 'Shell' }) },
  ],
  [
    'a conversation that is open in a card leads there',
    [...claudeList, row('bbb')],
    { button: 'Ir para o cartão', enter: { kind: 'goTo', owner } },
  ],
];

/**
 * The remembered folder becomes the sheet's directory, hence the `~/loja` in so many expected
 * requests. `chat: true` is the wish for a chat; it reaches the request where the agent and the
 * offer allow it.
 */
const opened = (more: Partial<Offer> = {}) =>
  open({ offer: { ...offer, ...more }, accounts: [account], target: LOCAL, remembered: '~/loja', chat: true });

for (const [what, steps, expected] of cases) {
  test(what, () => {
    // A function step is called with the state that the steps before it have left. In `[…, { kind:
    // 'reload' }, listed()]` the list therefore carries the number of the reload and not that of
    // the first request.
    const state = steps.reduce<SheetState>(
      (before, step) => next(before, typeof step === 'function' ? step(before) : step),
      opened(),
    );
    // Split off because the two parts are compared differently: the shown fields in part, the
    // submission as a whole.
    const { enter, ...shown } = expected;
    // Objects may hold more than is expected, arrays may not: `waits: ['list']` also says that no
    // other timer is pending, and `rows: []` that the list counts as empty.
    expect(look(state)).toMatchObject(shown);
    // A case without `enter` says nothing about the submission. `toEqual` refuses extra fields in
    // a request, though not those whose value is undefined.
    if (enter) expect(look(state).enter).toEqual(enter);
  });
}

test('a plain shell is there at once, with everything that was typed', () => {
  const typed = next(next(opened(), { kind: 'directory', text: '/srv' }), { kind: 'title', text: 'Logs' });
  // The sheet still stands on Claude Code, with its command, an account and a chat. None of that
  // is in the shell's request, which keeps the typed name and folder.
  expect(shellRequest(typed)).toEqual({ target: LOCAL, agent: null, title: 'Logs', directory: '/srv', count: 1 });
});

test('an engine without options gets only what it knows', () => {
  const state = opened({ options: false, accounts: false, chat: false, naming: false, maestro: false });
  // Compared as a whole: no `count`, `account`, `autoName` or `chat`, all of which the same sheet
  // sends when everything is on offer.
  expect(submit(state).submission).toEqual({
    kind: 'create',
    request: { target: LOCAL, agent: 'claude', title: 'Claude Code', directory: '~/loja' },
  });
  // Without options a shell's card is called "Terminal"; with them the name is "Shell", as a case
  // in the table expects.
  expect(submit(next(state, { kind: 'agent', agent: 'shell' })).submission).toMatchObject({
    request: { title: 'Terminal' },
  });
});
