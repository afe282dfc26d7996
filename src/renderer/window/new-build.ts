// The question whether another build of the program, which has just been started, takes this one's place.
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { ARM_MS, typingNow } from '../base/typing-watch.ts';
import { ICONS } from '../ui/icons/form-icons.ts';
import { ask, currentSheet } from '../ui/sheet.ts';
import { whoGoesOn } from './restart.ts';

const NAME = 'new-build';
const CHECK_MS = 150;

/**
 * Shared by all calls, so a later call can withdraw a question that is still waiting or shown.
 */
let wanted = false;

/** `waits`: it still waits for an answer. */
export async function offerNewBuild(waits: boolean, product: string, chatsAtWork: () => number): Promise<void> {
  const before = wanted;
  wanted = waits;
  const shown = currentSheet();
  if (!waits && shown?.name === NAME) shown.close();
  // When a question is already under way, a second call ends here, so no second sheet is asked
  // for.
  if (!waits || before) return;
  // Waits for a moment without a sheet or typing, looking again every 150 ms.
  while (wanted && (currentSheet() || typingNow())) await new Promise((done) => setTimeout(done, CHECK_MS));
  if (!wanted) return;
  const choice = await ask({
    icon: ICONS.computer,
    title: t('Outra versão do %@ foi aberta', product),
    message: `${t('O %@ fecha e abre de novo nela.', product)} ${whoGoesOn(chatsAtWork())}`,
    name: NAME,
    armMs: ARM_MS,
    buttons: [
      { label: t('Trocar de versão'), kind: 'primary', name: 'confirm' },
      { label: t('Agora não'), kind: 'secondary', name: 'later' },
    ],
  });
  // If the wish was withdrawn meanwhile, no answer is sent. Only the first button, index 0, means
  // yes.
  if (wanted) native().newBuildAnswer(choice === 0);
  wanted = false;
}
