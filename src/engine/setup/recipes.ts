// How each tool is installed and signed in to: fixed commands, the makers' own or the system's package manager's. Each one
// stands in the terminal before it runs, where the person sees it, answers it and can stop it.
import { TRAITS, type CodingAgent } from '../../shared/coding-agents.ts';
import type { SetupToolName } from '../../shared/setup.ts';

const SHOW = `show() { printf '\\033[2m$ %s\\033[0m\\n\\n' "$*"; "$@"; }`;

/**
 * The makers' scripts come over an encrypted connection, and run only when they have come whole: a broken download would
 * run half of one, and an error page is no script.
 */
const FROM_MAKER = `
if command -v curl >/dev/null; then set -- curl -fsSL --proto =https "$1"; else set -- wget -qO- --https-only "$1"; fi
printf '\\033[2m$ %s | bash\\033[0m\\n\\n' "$*"
script=$("$@") || exit
case $script in
  '#!'*) exec bash -c "$script" ;;
  *) echo 'kestrun: this is not an installer.' >&2; exit 1 ;;
esac
`;

/** A folder of npm's that only the administrator may change would need a password. */
const FROM_NPM = `
${SHOW}
if ! command -v npm >/dev/null; then
  echo 'kestrun: npm is missing here. It comes with Node.js: install that first, for example with "sudo apt install npm".' >&2
  exit 1
fi
if test -w "$(npm root -g)"; then show npm install -g "$1"; else show npm install -g --prefix "$HOME/.local" "$1"; fi
`;

/** This is how apt ends when it does not know a package: it may never have read its lists. Before it may stand `sudo`. */
const FROM_APT = `
${SHOW}
show "$@" apt-get install -y tmux && exit
code=$?
test "$code" -eq 100 || exit "$code"
show "$@" apt-get update && show "$@" apt-get install -y tmux
`;

const PLAIN = `
${SHOW}
show "$@"
`;

const MAKERS: Readonly<Record<Exclude<CodingAgent, 'codex'>, string>> = {
  claude: 'https://claude.ai/install.sh',
  cursor: 'https://cursor.com/install',
  antigravity: 'https://antigravity.google/cli/install.sh',
};

export const SIGN_IN: Readonly<Record<CodingAgent, readonly string[]>> = {
  claude: ['auth', 'login'],
  codex: ['login'],
  cursor: ['login'],
  antigravity: [], // it asks when it is opened
};

/** How they install. */
const PACKAGE_MANAGERS: Readonly<Record<string, readonly string[]>> = {
  'apt-get': [],
  dnf: ['install', '-y'],
  pacman: ['-S', '--noconfirm'],
  zypper: ['--non-interactive', 'install'],
  apk: ['add'],
};

const script = (text: string, ...args: readonly string[]): string[] => ['sh', '-c', text, 'sh', ...args];

/** Programs whose presence decides what can be installed. */
export const HELPERS = ['curl', 'wget', 'npm', 'sudo', ...Object.keys(PACKAGE_MANAGERS)];

export function packageManager(has: (program: string) => boolean): string | null {
  return Object.keys(PACKAGE_MANAGERS).find(has) ?? null;
}

export const agentInstaller = (agent: CodingAgent): string[] =>
  agent === 'codex' ? script(FROM_NPM, '@openai/codex') : script(FROM_MAKER, MAKERS[agent]);

/** null: it cannot be installed here. */
export function installer(tool: SetupToolName, has: (program: string) => boolean, isRoot: boolean): string[] | null {
  if (tool === 'codex') return has('npm') ? agentInstaller(tool) : null;
  if (tool !== 'tmux') return has('curl') || has('wget') ? agentInstaller(tool) : null;
  const manager = packageManager(has);
  if (!manager || (!isRoot && !has('sudo'))) return null;
  const asRoot = isRoot ? [] : ['sudo'];
  return manager === 'apt-get'
    ? script(FROM_APT, ...asRoot)
    : script(PLAIN, ...asRoot, manager, ...PACKAGE_MANAGERS[manager]!, 'tmux');
}

export const signIn = (agent: CodingAgent): string[] => script(PLAIN, TRAITS[agent].program, ...SIGN_IN[agent]);
