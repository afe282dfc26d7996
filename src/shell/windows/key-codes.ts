/** As Windows knows them, wherever a layout puts them. */
export const KEYS = { Shift: 0x10, Control: 0x11, Insert: 0x2d, Return: 0x0d, Escape: 0x1b, C: 0x43, V: 0x56 } as const;
export type KeyName = keyof typeof KEYS;
