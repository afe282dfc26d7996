/** Hidden, and of no use to anybody but the copy that made it. */
export const STAGE = '.kestrun-copia-';
