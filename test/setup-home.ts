// The home of a person whose computer is being set up. Small programs stand in for the installers, the package manager and the
// agents: nothing is fetched and nothing outside of the home changes.
import { existsSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { removeFolder } from './remove-folder.ts';

const tokenOf = (email: string): string => {
  const claims = { email, 'https://api.openai.com/auth': { chatgpt_plan_type: 'plus' } };
  return `a.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.c`;
};

/** Signs in when the person has done so in the browser: a file tells. */
const CLAUDE = `#!/bin/sh
case "$*" in
  --version) echo '2.1.7 (Claude Code)' ;;
  'auth login')
    echo 'Opening the browser…'
    until test -f "$HOME/browser"; do sleep 0.1; done
    mkdir -p "$HOME/.claude"
    echo '{"claudeAiOauth":{"accessToken":"t","subscriptionType":"max"}}' >"$HOME/.claude/.credentials.json"
    echo '{"oauthAccount":{"emailAddress":"ana@acme.com"}}' >"$HOME/.claude.json" ;;
  *) echo '[claude is open]'; exec cat ;;
esac
`;

/** It waits for a key after the login. */
const CODEX = `#!/bin/sh
case "$*" in
  --version) echo 'codex-cli 0.90.1' ;;
  login)
    token=${tokenOf('ana@acme.com')}
    if test -f "$HOME/.codex/auth.json"; then token=${tokenOf('ana@casa.com')}; fi
    mkdir -p "$HOME/.codex"
    echo "{\\"tokens\\":{\\"id_token\\":\\"$token\\"}}" >"$HOME/.codex/auth.json"
    echo 'Signed in. Press a key.'; exec sleep 60 ;;
  *) echo '[codex is open]'; exec cat ;;
esac
`;

/** Answers the installer of Claude Code, which asks something first; any other address is an error page. */
const CURL = `#!/bin/sh
case "$*" in
  *https://claude.ai/install.sh*)
    cat <<'SCRIPT'
#!/bin/bash
read -p 'Continue? ' answer
test "$answer" = yes || exit 3
cp "$HOME/.stock/claude" "$HOME/bin/claude"
echo 'Installed.'
SCRIPT
  ;;
  *) echo '<html>' ;;
esac
`;

const NPM = `#!/bin/sh
case "$*" in
  'root -g') echo /nowhere ;;
  *) echo "[npm $*]"; cp "$HOME/.stock/codex" "$HOME/bin/codex" ;;
esac
`;

const REFUSES = `#!/bin/sh
echo "[$(basename "$0") $*]"
exit 1
`;

export class SetupHome {
  readonly path = mkdtempSync('/tmp/ks-');
  readonly env = { HOME: this.path, SHELL: '/bin/bash' };

  constructor() {
    for (const folder of ['bin', '.stock']) mkdirSync(join(this.path, folder));
    const stand = (name: string, text: string) => writeFileSync(join(this.path, name), text, { mode: 0o755 });
    stand('.stock/claude', CLAUDE);
    stand('.stock/codex', CODEX);
    stand('bin/curl', CURL);
    stand('bin/npm', NPM);
    for (const name of ['wget', 'sudo', 'apt-get', 'dnf', 'pacman', 'zypper', 'apk']) stand(`bin/${name}`, REFUSES);
    const keys =
      'unset ANTHROPIC_API_KEY ANTHROPIC_AUTH_TOKEN OPENAI_API_KEY CURSOR_API_KEY CLAUDE_CONFIG_DIR CODEX_HOME';
    writeFileSync(
      join(this.path, '.bash_profile'),
      `PATH=${this.path}/bin:/usr/bin:/bin\n${keys}\necho 'Bem-vindo!'\n`,
    );
  }

  has(program: string): boolean {
    return existsSync(join(this.path, 'bin', program));
  }

  /** The person has signed in there. */
  browser(): void {
    writeFileSync(join(this.path, 'browser'), '');
  }

  dispose(): Promise<void> {
    return removeFolder(this.path);
  }
}
