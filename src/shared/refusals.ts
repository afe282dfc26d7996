/** What an agent is told when the person refuses in no words of their own: always in Portuguese, so that it is known again in its records. */
export const REFUSALS = {
  permission: 'A pessoa não permitiu.',
  plan: 'A pessoa quer continuar planejando.',
  question: 'A pessoa preferiu não responder.',
} as const;

const KNOWN: ReadonlySet<unknown> = new Set(Object.values(REFUSALS));

export const isKnownRefusal = (words: unknown): boolean => KNOWN.has(words);
