/** Texts carry the chat's shortcut as the translation tables write it; it is shown in this system's form. */
export const chatKeys = (text: string): string => text.replace('⌘J', 'Ctrl⇧J');
