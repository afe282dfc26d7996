/*
 * Builds the card on which the person allows or refuses one action of the agent. The request
 * becomes a list of choices, each holding the message that it sends, and both the buttons and the
 * number keys draw on that one list. So a button's number and its key can't drift apart, as long
 * as the order stays: allow first, then the suggestions, then the refusal.
 */
import type { ChatRequest, ChatPageMessage } from '../../src/shared/chat.ts';
import { REFUSALS } from '../../src/shared/refusals.ts';
import { inPlainSight } from '../../src/shared/steering.ts';
import { button, el, wrap } from '../element.ts';
import { post } from '../link.ts';
import { agentName } from '../names.ts';
import { t } from '../texts.ts';
import { pre } from '../tools/panels.ts';
import { describeRequest } from './describe-request.ts';
import type { RequestCard } from './request-card.ts';
import { suggestionLabel } from './suggestions.ts';

interface PermissionChoice {
  readonly label: string;
  readonly look: 'primary allow' | 'suggestion' | 'deny';
  readonly message: ChatPageMessage;
}

function choicesOf({ id, toolName, suggestions = [] }: ChatRequest): PermissionChoice[] {
  const plan = toolName === 'ExitPlanMode';
  // Suggestions without a label are dropped, but `index` still counts them, because the message
  // names the place in the request's own list. If the first of two has no label, the second gets
  // button number 2 and sends `suggestion: 1`.
  const standing = suggestions.flatMap((suggestion, index): PermissionChoice[] => {
    const label = suggestionLabel(suggestion);
    return label ? [{ label, look: 'suggestion', message: { type: 'allow', id, suggestion: index } }] : [];
  });
  // Only the refusal of a plan carries a message; other refusals go out without the field.
  const reason = plan ? { message: REFUSALS.plan } : {};
  return [
    { label: plan ? t('Aprovar') : t('Permitir'), look: 'primary allow', message: { type: 'allow', id } },
    ...standing,
    {
      label: plan ? t('Continuar planejando') : t('Negar'),
      look: 'deny',
      message: { type: 'deny', id, ...reason },
    },
  ];
}

export function permissionCard(request: ChatRequest): RequestCard {
  const { what, detail } = describeRequest(request);
  const choices = choicesOf(request);
  // The refusal is last in `choicesOf`, and Escape relies on that.
  const last = choices.length - 1;
  const wording = detail ? pre(inPlainSight(detail)) : null;
  if (wording) wording.dataset.more = t('Continua abaixo');
  const buttons = choices.map(({ label, look, message }, index) => {
    // The button is made without text, since its number and label are appended as elements of
    // their own.
    const made = button('', `button ${look}`, () => post(message));
    made.append(el('span', 'number', String(index + 1)), el('span', 'choice-label', inPlainSight(label)));
    if (index === last) made.append(el('span', 'number', 'esc'));
    return made;
  });
  const card = wrap(
    'section',
    'request',
    el('small', '', t('O {0} pede permissão', agentName())),
    el('strong', '', inPlainSight(what)),
    wording,
    request.reason && el('p', 'reason', request.reason),
    wrap('div', 'choices', ...buttons),
  );
  return {
    el: card,
    key(key) {
      // '1' gives index 0. '0' gives -1 and a letter gives NaN, which find no choice, so nothing
      // is posted and the answer is false.
      const chosen = choices[key === 'Escape' ? last : Number(key) - 1];
      if (chosen) post(chosen.message);
      return chosen !== undefined;
    },
  };
}
