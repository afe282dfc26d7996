// Chooses between the two looks. The window keeps the choice with the card, and tells the page of it.
import { createElement, type JSX } from 'react';
import type { DrawLook } from '../src/shared/drawings.ts';
import { post } from './link.ts';
import { text } from './parameters.ts';

const LOOKS = ['sketch', 'clean'] as const satisfies DrawLook[];

export function lookSwitch(now: DrawLook): JSX.Element {
  const choices = LOOKS.map((look) =>
    createElement(
      'button',
      {
        key: look,
        type: 'button',
        'aria-pressed': look === now,
        onClick: () => look !== now && post({ type: 'look', look }),
      },
      text(look),
    ),
  );
  return createElement('div', { className: 'look-switch', role: 'group', 'aria-label': text('lookLabel') }, choices);
}
