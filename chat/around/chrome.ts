// What follows every update: the empty page, the message box's words, the chips, the status line, the send button and the
// banner.
import { renderSend } from '../composer/send-button.ts';
import { byId, setWords } from '../element.ts';
import { renderContext } from '../menus/context-ring.ts';
import { currentEffort, currentModel, effortLevels } from '../menus/levels.ts';
import { agentLabel, agentName, effortName, modeName, ULTRA } from '../names.ts';
import { pendingPermission } from '../requests/dock.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { renderBanner } from './banner.ts';
import { renderStatus } from './status.ts';

const empty = byId('empty');
const emptyTitle = byId('empty-title');
const input = byId<HTMLTextAreaElement>('input');
const modeChip = byId('mode-chip');
const modelChip = byId('model-chip');
const effortChip = byId('effort-chip');

/**
 * A chip without words is hidden, so callers pass an empty string for what is unknown or does not
 * apply.
 */
function write(chip: HTMLElement, words: string): void {
  setWords(chip, words);
  chip.hidden = words === '';
}

/**
 * Reads the whole state anew each time and may be called after any update, however small. The
 * conversation's items matter here just by their number: the first one hides the empty page.
 */
export function renderChrome(): void {
  const { info, items } = state;
  empty.hidden = items.size > 0;
  setWords(emptyTitle, agentLabel());

  const effort = currentEffort();
  // The name from the list of models comes first, then the bare model that the agent reported;
  // with neither the chip goes away.
  write(modelChip, currentModel()?.name ?? info.model ?? '');
  // Three cases: a model without levels has no chip, a chosen effort shows its name, and otherwise
  // the chip says that the default applies.
  write(effortChip, effortLevels().length === 0 ? '' : effort ? effortName(effort) : t('Effort padrão'));
  effortChip.classList.toggle('ultra', ULTRA.has(effort ?? ''));
  write(modeChip, info.permissionMode ? modeName(info.permissionMode) : '');

  const agent = agentName();
  // While a permission is pending, the box invites the person to say what to do instead; the same
  // words serve as its label for screen readers.
  const wish = pendingPermission()
    ? t('Ou diga ao {0} o que fazer em vez disso…', agent)
    : t('Responder ao {0}…', agent);
  if (input.placeholder !== wish) input.placeholder = input.ariaLabel = wish; // see `setWords`
  renderContext();
  renderStatus();
  renderSend();
  renderBanner();
}
