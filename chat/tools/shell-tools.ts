/*
 * Builds the views for shell commands, both the agent's and the person's, and for reading,
 * stopping or watching them. Command output goes through terminal(), which keeps colours and
 * cursor moves; Monitor uses a plain block instead. A running command of the person also gets a
 * button that posts its id back to stop it.
 */
import type { ToolItem } from '../../src/shared/chat.ts';
import { button, wrap } from '../element.ts';
import { post } from '../link.ts';
import { pieces, t } from '../texts.ts';
import { outputPanel } from './panels.ts';
import { bold, boldName, code, folderOf, inputOf, isRunning, text, textIfAny } from './parts.ts';
import type { ToolView, ToolViews } from './tool-view.ts';

const terminal = ({ tool }: ToolItem) => outputPanel(tool, t('Saída'), true);

function bash(item: ToolItem): ToolView {
  const { command, description, actions } = inputOf(item);
  const body = [text(String(description || t('Comando')), command), terminal(item)];
  // Only a command with exactly one action, of type 'read', is shown as a file being read. A
  // second action of any kind leaves it a terminal row. The command and its output stay in the
  // body either way.
  const [only, more] = Array.isArray(actions) ? actions : [];
  if (only?.type === 'read' && !more) {
    const path = only.path || only.name;
    const label = pieces(t(isRunning(item) ? 'Lendo {0}' : 'Leu {0}'), boldName(path));
    return { icon: 'file', label, meta: folderOf(path), body };
  }
  return { icon: 'terminal', label: pieces(whatBecameOf(item), code(command)), body };
}

/**
 * Returns a translated text that still holds {0}, which pieces() fills with the command. The order
 * matters: running and denied are settled before an error is looked at.
 */
function whatBecameOf({ tool: { output, result, status } }: ToolItem): string {
  if (status === 'running') return t('Rodando {0}');
  if (status === 'denied') return t('Não rodou {0}');
  // Both must be undefined: a failed command with an empty string as output still counts as run.
  const isCutOff = status === 'error' && output === undefined && result === undefined; // its agent ended, perhaps before it began
  return isCutOff ? t('Não terminou {0}') : t('Rodou {0}');
}

/** A command that the person ran. */
function userShell(item: ToolItem): ToolView {
  const { command } = inputOf(item);
  // Zero and a missing code are both falsy, so only a failing code is shown, such as "código 2".
  const exitCode = item.tool.result?.exitCode;
  const stop = () =>
    wrap(
      'div',
      'row-buttons',
      button(t('Parar'), 'button', () => post({ type: 'shellStop', id: item.id })),
    );
  return {
    icon: 'terminal',
    label: pieces(t(isRunning(item) ? 'Rodando {0}' : 'Você rodou {0}'), code(command)),
    meta: exitCode ? [t('código {0}', exitCode)] : [],
    body: [text(t('Comando'), command), terminal(item), isRunning(item) ? stop : null],
    open: true,
  };
}

/**
 * The label is a function so that t() runs when a view is made, not when this module loads.
 */
const aboutCommand =
  (label: () => string) =>
  (item: ToolItem): ToolView => ({
    icon: 'terminal',
    label: [label()],
    body: [terminal(item)],
  });

const stopped = aboutCommand(() => t('Parou um comando'));

export const SHELL_TOOLS: ToolViews = {
  Bash: bash,
  UserShell: userShell,
  BashOutput: aboutCommand(() => t('Leu a saída de um comando')),
  KillShell: stopped,
  KillBash: stopped,
  Monitor: (item) => {
    const { description, command, ws } = inputOf(item);
    // Read with ?. because a call may watch a command and have no ws; textIfAny then leaves the
    // connection panel out.
    const address = (ws as { url?: unknown } | undefined)?.url;
    return {
      icon: 'terminal',
      label: pieces(t('Acompanhando {0}'), bold(description)),
      body: [textIfAny(t('Comando'), command), textIfAny(t('Conexão'), address), outputPanel(item.tool)],
    };
  },
};
