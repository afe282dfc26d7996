// Who is signed in to each coding agent on this computer, as far as the agent tells or keeps it where it can be read. Of keys
// and tokens only their being there counts.
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { CodingAgent } from '../../shared/coding-agents.ts';
import { fieldsOf, type Fields } from '../../shared/validate.ts';
import type { Computer, Found } from './computer.ts';

export interface Login {
  readonly email: string | null;
  readonly plan: string | null;
}

type Look = (computer: Computer, found: Found) => Promise<Login | null>;

const NAMELESS: Login = { email: null, plan: null };

/** Agents write these files at any time. Half of one would read as another account. */
async function json(...path: string[]): Promise<Fields> {
  for (let turn = 0; turn < 3; turn++) {
    try {
      return fieldsOf(JSON.parse(await readFile(join(...path), 'utf8')));
    } catch (error) {
      if (!(error instanceof SyntaxError)) break;
      await pause(100);
    }
  }
  return {};
}

const textOf = (value: unknown): string | null => (typeof value === 'string' && value !== '' ? value : null);

const claude: Look = async (_, found) => {
  const own = found.get('CLAUDE_CONFIG_DIR');
  const [settings, credentials] = await Promise.all([
    json(own ?? homedir(), '.claude.json'),
    json(own ?? join(homedir(), '.claude'), '.credentials.json'),
  ]);
  const { accessToken, subscriptionType } = fieldsOf(credentials.claudeAiOauth);
  if (textOf(accessToken) === null) return found.has('claude key') || textOf(settings.primaryApiKey) ? NAMELESS : null;
  const email = textOf(fieldsOf(settings.oauthAccount).emailAddress);
  return { email, plan: textOf(subscriptionType) };
};

/** The middle part of a token tells whose it is. */
function claims(token: string | null): Fields {
  try {
    return fieldsOf(JSON.parse(Buffer.from(token?.split('.')[1] ?? '', 'base64url').toString('utf8')));
  } catch {
    return {};
  }
}

const codex: Look = async (_, found) => {
  const login = await json(found.get('CODEX_HOME') ?? join(homedir(), '.codex'), 'auth.json');
  const token = textOf(fieldsOf(login.tokens).id_token);
  if (token === null) return found.has('codex key') || textOf(login.OPENAI_API_KEY) ? NAMELESS : null;
  const told = claims(token);
  const plan = textOf(fieldsOf(told['https://api.openai.com/auth']).chatgpt_plan_type);
  const named = plan && `ChatGPT ${plan[0]!.toUpperCase()}${plan.slice(1)}`;
  return { email: textOf(told.email), plan: named };
};

const cursor: Look = async (computer, found) => {
  const text = await computer.ask(found, 'cursor', ['status']);
  const email = /logged in as\W+(?:\[\d+m)?([^\s@]+@[^\s@\u001b]+)/i.exec(text)?.[1] ?? null;
  return email || found.has('cursor key') ? { email, plan: null } : null;
};

/** Antigravity keeps its login to itself. */
const LOOKS: Readonly<Partial<Record<CodingAgent, Look>>> = { claude, codex, cursor };

export const canSeeLogin = (agent: CodingAgent): boolean => agent in LOOKS;

export const loginOf = (agent: CodingAgent, computer: Computer, found: Found): Promise<Login | null> =>
  LOOKS[agent]?.(computer, found) ?? Promise.resolve(null);
