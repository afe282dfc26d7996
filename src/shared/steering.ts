// Signs that nobody sees, and that steer what stands around them: they move the cursor of a terminal, or turn the direction of
// writing, so that a text reads in another order than it has.

export const STEERING = /(?![\t\n])[\p{Cc}\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/gu;

const codeOf = (sign: string): string => sign.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0');

/** What the person is asked to allow, as it will run: with its steering signs to be seen. */
export const inPlainSight = (text: string): string => text.replace(STEERING, (sign) => `⟨U+${codeOf(sign)}⟩`);
