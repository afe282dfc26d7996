import { t } from '../base/i18n.ts';

export interface NoteColor {
  name: string;
  fill: string;
  /** The colour of the tab and of the border. */
  header: string;
  title: string;
}

/** In the order in which menus list them. A note without a colour, or with an unknown one, is yellow. */
export const NOTE_COLORS: readonly NoteColor[] = [
  { name: 'gray', fill: '#E7E8F0', header: '#D6D8E3', title: 'Cinza' },
  { name: 'yellow', fill: '#FCF7BB', header: '#EFE7AE', title: 'Amarelo' },
  { name: 'orange', fill: '#FDE4C8', header: '#F2D2AE', title: 'Laranja' },
  { name: 'pink', fill: '#FADDE8', header: '#EFC8D7', title: 'Rosa' },
  { name: 'purple', fill: '#E9DFF9', header: '#D7C9F0', title: 'Roxo' },
  { name: 'blue', fill: '#DAEAFB', header: '#C5DAF2', title: 'Azul' },
  { name: 'green', fill: '#DCF2D6', header: '#C6E4BE', title: 'Verde' },
];

export function noteColor(name: string | null | undefined): NoteColor {
  const named = (wanted: string | null | undefined) => NOTE_COLORS.find((color) => color.name === wanted);
  return named(name) ?? named('yellow')!;
}

export function noteColorTitle(name: string): string {
  const color = NOTE_COLORS.find((one) => one.name === name);
  return color ? t(color.title) : name;
}
