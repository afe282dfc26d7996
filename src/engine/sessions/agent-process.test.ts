import { expect, test } from 'vitest';
import { agentIn, isPrompting, plainLine } from './agent-process.ts';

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

const windowsLines: [line: string, agent: string | null, isPrompting: boolean][] = [
  [String.raw`"C:\Users\Ana Maria\.local\bin\claude.exe" --resume 0199aa`, 'claude', false],
  [
    String.raw`"C:\Program Files\nodejs\node.exe" "C:\Users\Ana Maria\npm\node_modules\claude-code\cli.js"`,
    'claude',
    false,
  ],
  [String.raw`C:\Windows\System32\WindowsPowerShell\v1.0\powershell.exe -NoLogo`, null, true],
  [String.raw`C:\Windows\system32\cmd.exe /d /s /c "claude.cmd"`, null, false],
];

test.each(windowsLines)('%s runs the agent %s', (line, agent, prompting) => {
  const args = plainLine(line);
  expect(agentIn(args)).toBe(agent);
  expect(isPrompting({ args })).toBe(prompting);
});
