// Messages that an agent sends to another one through the app. They are known by their first line, also when the
// conversation is read again from the agent's own file.

/** What the app itself tells an agent while it runs. */
export const fromApp = (text: string): string => `[Kestrun] ${text}`;

/** What it only has to know. */
export const newsFromApp = (text: string): string => fromApp(`${text} This needs no answer.`);

const LEAD = '[Kestrun: a message from the agent in the card "';

export const fromAgent = (sender: string, text: string): string =>
  `${LEAD}${sender.replace(/[\s"]+/g, ' ').trim()}"]\n\n${text}`;

/** Not written by the person. */
export const isFromOthers = (text: string): boolean => /^\[Kestrun[\]:]/.test(text);

/** What a conversation is about: rather not what the app has told its agent. */
export function firstAsked(prompts: readonly (string | null)[]): string {
  const all = prompts.filter((text) => text !== null);
  return all.find((text) => !text.startsWith(fromApp(''))) ?? all[0] ?? '';
}

export const withoutLead = (text: string): string => text.replace(/^\[Kestrun(: .*?")?\]\s*/, '');

/** "kestrun" for another agent's, "app" for the app's own; none for the person's. */
export function originOf(text: string): string | undefined {
  if (text.startsWith(LEAD)) return 'kestrun';
  return isFromOthers(text) ? 'app' : undefined;
}
