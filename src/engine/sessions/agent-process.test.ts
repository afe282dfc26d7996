import { expect, test } from 'vitest';
import { agentIn } from './agent-process.ts';

const lines: [args: string, agent: string | null][] = [
  ['claude', 'claude'],
  ['/home/eu/.local/bin/claude --resume 0199aa', 'claude'],
  ['node /usr/lib/node_modules/.bin/codex resume --last', 'codex'],
  ['node --no-warnings /opt/bin/codex.js', 'codex'],
  [
    '/home/eu/.local/share/cursor-agent/versions/1/node /home/eu/.local/share/cursor-agent/versions/1/index.js',
    'cursor',
  ],
  ['agy --continue', 'antigravity'],
  ['claude -p resuma isto', null],
  ['codex exec arrume', null],
  ['vim claude', null],
  ['bash -lic claude --model opus', null],
  ['-bash', null],
];

test.each(lines)('%s runs the agent %s', (args, agent) => {
  expect(agentIn(args)).toBe(agent);
});
