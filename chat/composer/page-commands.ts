// Commands of the page itself, offered beside the agent's.
import { post } from '../link.ts';
import { closeMenu } from '../menus/menu.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { boxChanged, emptyBox, input, typeOver } from './box.ts';
import { awaitConversations } from './conversations.ts';

export interface LocalCommand {
  readonly name: string;
  readonly hint?: string;
  readonly detail: string;
  run(): void;
}

const RESUME: LocalCommand = {
  name: 'resume',
  detail: t('Retomar outra conversa salva desta pasta'),
  run() {
    emptyBox();
    // The answer is shown only if this has marked the list as awaited, so it comes before the
    // request.
    awaitConversations();
    post({ type: 'conversations' });
  },
};

const BTW: LocalCommand = {
  name: 'btw',
  hint: t('[pergunta]'),
  detail: t('Pergunta rápida, sem interromper a conversa'),
  run() {
    closeMenu();
    // The blank ends the command word, so the box no longer counts as choosing a command, and the
    // question can follow at the caret.
    typeOver(0, input.value.length, '/btw ');
    boxChanged();
    input.focus();
  },
};

/**
 * An agent not yet named counts as the one that takes side questions.
 */
export const offersSideQuestion = (): boolean => (state.info.agent ?? 'claude') === 'claude';

export const localCommands = (): readonly LocalCommand[] => (offersSideQuestion() ? [RESUME, BTW] : [RESUME]);

/**
 * A null name, from text that is no command, finds nothing.
 */
export const localCommand = (name: string | null): LocalCommand | undefined =>
  localCommands().find((command) => command.name === name);
