/** Latin letters and punctuation, each a grapheme of its own: most texts need no segmenter. */
const SINGLE = /^[ -~\u00A0-\u02FF\u2010-\u2027\u2030-\u205E]*$/;

let segmenter: Intl.Segmenter | undefined;

/** What a person takes for one letter each, whatever it is made of. */
export function graphemes(text: string): string[] {
  if (SINGLE.test(text)) return [...text];
  segmenter ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' }); // too slow to be made before it is needed
  return Array.from(segmenter.segment(text), ({ segment }) => segment);
}
