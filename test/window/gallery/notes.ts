/*
 * Pictures the notes of the 'Desk' workspace, plain, selected, being written in and searched. A
 * note is found by its text inside the window and brought near, and the screens then act on its
 * card. Those that return no part are pictured as the whole window.
 */
import type { Locator } from 'playwright';
import type { Screens, Stage } from './stage.ts';

/** The first note with such a text, at its own size. */
async function note(stage: Stage, text: RegExp): Promise<Locator> {
  await stage.show('Desk');
  // The pattern is pasted in as a literal, as in `/^# Launch/.test(…)`. A card without a note
  // gives undefined, which is tested as the word 'undefined' and so does not even match `/^$/`. If
  // no note matches, reading `id` throws.
  const id = await stage.app.run<string>(`__kest.cards().find(({ id }) => ${text}.test(__kest.note(id)?.text)).id`);
  return stage.near(id);
}

export const notes: Screens = {
  desk: (stage) => stage.show('Desk'),
  'note-empty': (stage) => note(stage, /^$/),
  'note-long': (stage) => note(stage, /^# Launch/),
  'note-selected': async (stage) => {
    const card = await note(stage, /^# Launch/);
    await stage.app.run(`__kest.select(['${await card.getAttribute('data-id')}'])`);
    await stage.still();
  },
  'note-writing': async (stage) => {
    const card = await note(stage, /^# Launch/);
    // Counted from zero, so this is the third line; the click puts the cursor into the text.
    await card.locator('.cm-line').nth(2).click();
    await stage.still();
    return card;
  },
  'note-find': async (stage) => {
    const card = await note(stage, /^# Launch/);
    await card.locator('.cm-line').nth(2).click();
    await stage.do('find');
    await stage.page.keyboard.type('the');
    await stage.still();
    return card;
  },
  'note-colors': async (stage) => {
    // Leaves the note selected, which the bar with the colors depends on.
    await notes['note-selected']!(stage);
    await stage.page.locator('#notebar [name=color]').click();
    return stage.page.locator('.kest-menu').last();
  },
};
