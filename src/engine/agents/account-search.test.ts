/*
 * Gives inDefinitions the text that a shell would print, without running one, and compares the
 * accounts found with the expected ones, order included. With /home/eu as the home folder, ~ and
 * $HOME must come out as paths below it.
 */
import { expect, test } from 'vitest';
import { inDefinitions } from './account-search.ts';

/**
 * Two bash definitions must yield nothing: ls sets no folder, and the folder of other comes from a
 * command, which the text alone cannot answer.
 */
const shells: [shell: string, text: string, found: unknown[]][] = [
  [
    'bash',
    `alias cw='CLAUDE_CONFIG_DIR=~/.claude-work claude'
alias ls='ls --color=auto'
cx () 
{ 
    CODEX_HOME="$HOME/.codex two" command codex "$@"
}
other () 
{ 
    CODEX_HOME="$(pwd)" codex
}`,
    [
      { agent: 'claude', name: 'cw', folder: '/home/eu/.claude-work' },
      { agent: 'codex', name: 'cx', folder: '/home/eu/.codex two' },
    ],
  ],
  [
    'zsh',
    `cw='CLAUDE_CONFIG_DIR="$HOME/w" claude'
gcp () {
	CLAUDE_CODE_USE_VERTEX=1 ANTHROPIC_VERTEX_PROJECT_ID=loja CLOUD_ML_REGION=us-east5 GOOGLE_APPLICATION_CREDENTIALS=~/loja.json CLAUDE_CONFIG_DIR=/srv/gcp claude "$@"
}`,
    [
      { agent: 'claude', name: 'cw', folder: '/home/eu/w' },
      {
        agent: 'claude',
        name: 'gcp',
        folder: '/srv/gcp',
        vertex: { project: 'loja', region: 'us-east5', credentialPath: '/home/eu/loja.json' },
      },
    ],
  ],
  [
    'fish',
    `function cw --wraps=claude
    set -x CLAUDE_CONFIG_DIR ~/.claude-work
    claude $argv
end`,
    [{ agent: 'claude', name: 'cw', folder: '/home/eu/.claude-work' }],
  ],
];

test.each(shells)('accounts are found in the definitions of %s', (_, text, found) => {
  expect(inDefinitions(text, '/home/eu')).toEqual(found);
});
