// The product's mark. Its colours are its own and follow no theme.

const BODY =
  '<path fill="#f0644b" d="M16 82V54a34 34 0 0 1 68 0v28q-8.5-10-17 0t-17 0-17 0-17 0Z"/>' +
  '<path d="m38 46 9 9-9 9M52 64h12" fill="none" stroke="#161827" stroke-width="6" stroke-linecap="round" stroke-linejoin="round"/>';

const mark = (viewBox: string, size: number) =>
  `<svg viewBox="${viewBox}" width="${size}" height="${size}" aria-hidden="true">${BODY}</svg>`;

export const kestrunMark = (size: number) => mark('0 0 100 100', size);

/** Cropped, so that the mark fills the square. */
export const kestMark = (size: number) => mark('15 19 70 74', size);
