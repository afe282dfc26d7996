// How Claude Code is started for a chat.
import type { Choices } from '../driver.ts';

const LEVEL = /^[a-z]{1,20}$/;
const MODE = /^[A-Za-z]{1,40}$/;

/** Each value is one argument with its option, so that none can pass for another option. */
export function claudeArguments({ model, effort, mode }: Choices): string[] {
  return [
    ...['--print', '--verbose', '--input-format=stream-json', '--output-format=stream-json'],
    ...['--include-partial-messages', '--permission-prompt-tool=stdio'],
    ...(model ? [`--model=${model}`] : []),
    ...(effort && LEVEL.test(effort) ? [`--effort=${effort}`] : []),
    ...(mode && MODE.test(mode) ? [`--permission-mode=${mode}`] : []),
  ];
}
