/**
 * How long a test waits for what will come, in milliseconds. On a busy machine that may take many times as long as at rest;
 * where all is well, patience costs nothing.
 */
export const PATIENCE = 30_000;
