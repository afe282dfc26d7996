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

export const isFromAgent = (text: string): boolean => text.startsWith(LEAD);
