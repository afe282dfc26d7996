// What a tree writes to agents on the person's behalf: in the window's language, since the person reads it there as their own
// words, and is answered in it.

import type { ViewerMessage } from '../../../shared/viewer.ts';
import { t } from '../../base/i18n.ts';
import { pasteSafe } from '../../terminals/clipboard.ts';
import { controlCharsWarning, hasControlChars } from '../../uploads/typed-paths.ts';
import type { FileTreeCard } from '../card.ts';
import { wholePaths } from '../refs.ts';
import type { ConflictMark } from './conflicts.ts';

/**
 * The page's message with a question about lines; its fields are checked again at run time by
 * mended.
 */
export type Question = Extract<ViewerMessage, { type: 'ask' }>;

const FENCE = '```';

/** A page may send anything. */
function mended(question: Readonly<Record<string, unknown>>) {
  const text = (value: unknown) => (typeof value === 'string' ? value : '');
  const from = Number(question.from) || 1;
  // Anything but a list counts as no agents, and entries that are not strings are left out.
  const agents = Array.isArray(question.agents) ? question.agents.filter((id) => typeof id === 'string') : [];
  return {
    from,
    to: Number(question.to) || from,
    excerpt: text(question.excerpt),
    comment: text(question.comment).trim(),
    language: text(question.language),
    agents,
  };
}

export function questionText(path: string, question: Omit<Question, 'type' | 'agents'>): string {
  const { comment, excerpt, from, language, to } = question;
  // Backticks inside the excerpt would close a backtick fence early, so such an excerpt gets
  // tildes.
  const fence = excerpt.includes(FENCE) ? '~~~~' : FENCE;
  const lines = from === to ? from : `${from}-${to}`;
  const opening = t('[Kestrun] Sobre %@: %@', `${path}:${lines}`, comment);
  return `${opening}\n\n${fence}${language}\n${excerpt}\n${fence}`;
}

export function resolveText(path: string, merging: string | null, conflicts: readonly ConflictMark[]): string {
  const places = conflicts.map(({ start, end }) => t('linhas %@', `${start}-${end}`)).join(', ');
  const count = conflicts.length;
  // The values fill the placeholders in order, so this list and the sentence must change together.
  return t(
    '[Kestrun] O merge de %@ deixou %lld %@ em %@ (%@). Resolva: fique com o que faz sentido dos dois lados, tire os marcadores <<<<<<< ======= >>>>>>> e salve. Não faça o commit; eu concluo o merge.',
    ...[merging ?? t('outra branch'), count, count === 1 ? t('conflito') : t('conflitos'), path, places],
  );
}

/** Asks about lines of a file. Answers who got the question, and why nobody could. */
export async function askAgents(
  card: FileTreeCard,
  path: string,
  message: Question,
): Promise<{ reached: readonly string[]; message?: string }> {
  const question = mended({ ...message });
  const whole = await wholePath(card, path);
  // The path goes into the message, so one with control characters stops the question before any
  // agent gets it. The page receives the reason here, while askToResolve shows it as a notice.
  if (hasControlChars(whole)) return { reached: [], message: controlCharsWarning([whole]) };
  const reached = await deliver(card, questionText(whole, question), question.agents);
  return { reached: reached.map((id) => titleOf(card, id)) };
}

/**
 * Asks one agent to resolve the conflicts of a file. Without a known merge, resolveText speaks of
 * another branch in general.
 */
export async function askToResolve(
  card: FileTreeCard,
  path: string,
  conflicts: readonly ConflictMark[],
  agent: string,
): Promise<void> {
  const whole = await wholePath(card, path);
  if (hasControlChars(whole)) card.host.toast(controlCharsWarning([whole]));
  else await deliver(card, resolveText(whole, card.model.git?.merging ?? null, conflicts), [agent]);
}

/**
 * Falls back to the path as given when no whole one comes back.
 */
const wholePath = async ({ host, spec }: FileTreeCard, path: string): Promise<string> =>
  (await wholePaths(host, spec.target, [path]))[0] ?? path;

/**
 * An agent without a title goes by its kind, and one that is no longer offered by its id.
 */
function titleOf({ host, id }: FileTreeCard, agent: string): string {
  const found = host.askable(id).find((one) => one.id === agent);
  return found ? found.title || found.kind : agent;
}

/** Control characters would act as keys in the agent's terminal. */
async function deliver(card: FileTreeCard, text: string, agents: readonly string[]): Promise<string[]> {
  const { host, workspaceId } = card;
  const reached: string[] = [];
  // One after the other; a refusal gets its own notice and the rest still get the text. The ids
  // returned are those that took it.
  for (const node of agents) {
    const reply = await host.request('terminal.send', { workspace: workspaceId, node, text: pasteSafe(text) });
    if ('err' in reply) host.toast(t('Não consegui mandar para %@: %@', titleOf(card, node), reply.err.msg), 'error');
    else reached.push(node);
  }
  // One notice for all who were reached, such as 'A e B'; with nobody reached, the failures speak
  // for themselves.
  if (reached.length > 0) {
    host.toast(t('Enviado para %@.', reached.map((node) => titleOf(card, node)).join(t(' e '))));
  }
  return reached;
}
