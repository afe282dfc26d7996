// The menus that follow what the person types: "/" at the start of the box lists commands, "@" before a word lists files.
import type { ChatCommand } from '../../src/shared/chat.ts';
import { byId } from '../element.ts';
import { post } from '../link.ts';
import { closeMenu, openedMenu, openMenu, type ChatMenuEntry } from '../menus/menu.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { boxChanged, input, typeOver } from './box.ts';
import { rankCommands, tokenIn, type Token } from './caret-word.ts';
import { localCommands, type LocalCommand } from './page-commands.ts';
import { runAction } from './send.ts';

const SEARCH_DELAY_MS = 120;

const field = byId('field');

let search: ReturnType<typeof setTimeout> | undefined;
/** What the open menu lists: it stays until the answer to a newer query is there. */
let shownFiles: readonly string[] = [];

const tokenAtCaret = (): Token | null => tokenIn(input.value.slice(0, input.selectionStart));

/** Opens, changes or closes the menu for the word at the caret. */
export function updateMenuFromInput(): void {
  const token = tokenAtCaret();
  clearTimeout(search);
  if (token?.kind === '/') showCommands(token);
  else if (token) {
    search = setTimeout(() => post({ type: 'files', query: token.query }), SEARCH_DELAY_MS);
    showFileMenu(token);
  } else if (openedMenu()?.list) closeMenu();
}

/** The answer to a search for files may have come. A list that stays the same keeps what is lit in it. */
export function filesCame(): void {
  const token = tokenAtCaret();
  const { fileQuery, files = [] } = state.info;
  const isNew = fileQuery === token?.query && files.join('\n') !== shownFiles.join('\n');
  if (token?.kind === '@' && isNew && openedMenu()?.list) showFileMenu(token);
}

type Command = LocalCommand | ChatCommand;

function offered(): Command[] {
  const own = localCommands();
  const { commands = [], terminalCommands = [] } = state.info;
  const hidden = new Set([...terminalCommands, ...own.map(({ name }) => name)]);
  return [...own, ...commands.filter(({ name }) => !hidden.has(name))];
}

function showCommands(token: Token): void {
  const entries = rankCommands(offered(), token.query).map(({ command, alias }): ChatMenuEntry<Command> => {
    const { name, hint } = command;
    const detail = command.detail ?? (name === 'compact' ? t('Resume a conversa, para liberar espaço') : undefined);
    return { name: `/${name}${hint ? ` ${hint}` : ''}`, alias, detail, mono: true, value: command };
  });
  const choose = (command: Command): void => {
    if ('run' in command) command.run();
    else if (command.action) runAction(command.action);
    else replaceToken(token, `/${command.name} `);
  };
  openMenu(field, entries, choose, { list: true, empty: t('Nenhum comando') });
}

function showFileMenu(token: Token): void {
  const { fileQuery, files = [] } = state.info;
  if (fileQuery === token.query) shownFiles = files;
  else if (!openedMenu()?.list) shownFiles = [];
  const entries = shownFiles.map((path) => ({ name: path, mono: true, path: true, value: path }));
  const choose = (path: string): void => replaceToken(token, `@${path}${path.endsWith('/') ? '' : ' '}`);
  openMenu(field, entries, choose, { list: true, empty: t('Procurando arquivos…') });
}

function replaceToken({ start }: Token, text: string): void {
  typeOver(start, input.selectionStart, text);
  input.focus();
  boxChanged();
  updateMenuFromInput();
}
