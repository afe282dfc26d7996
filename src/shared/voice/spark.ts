/** Two four-pointed stars on a grid of 16: what polishing a text looks like, in the window and in the chat. */
export const SPARK =
  '<path fill="currentColor" stroke="none" d="M6.2 2.2c.5 3.3 1.7 4.5 5 5-3.3.5-4.5 1.7-5 5-.5-3.3-1.7-4.5-5-5 3.3-.5 4.5-1.7 5-5Z' +
  'M12.2 9.6c.25 1.75.85 2.35 2.6 2.6-1.75.25-2.35.85-2.6 2.6-.25-1.75-.85-2.35-2.6-2.6 1.75-.25 2.35-.85 2.6-2.6Z"/>';
