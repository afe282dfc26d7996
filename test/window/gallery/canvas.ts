/*
 * Brings the canvas into its various states: empty, lost, selected, near, docked and with messages
 * over it. Each screen first shows the workspace it needs and then drives the window by its test
 * hooks or by keys. Those that change cards or leave a sheet open put the way back into
 * stage.after, so that the next screen does not inherit the change.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { Screens } from './stage.ts';

export const canvas: Screens = {
  'canvas-empty': (stage) => stage.show('Website'),
  'canvas-lost': async (stage) => {
    await stage.show('Shop');
    // Far from all cards, so that the view holds none of them.
    await stage.app.run('__kest.centerOn(-9000, -9000, 1)');
    await stage.still();
  },
  canvas: (stage) => stage.show('Shop'),
  'canvas-selected': async (stage) => {
    await stage.show('Shop');
    await stage.select('Menu');
  },
  'canvas-several': async (stage) => {
    await stage.show('Shop');
    await stage.select('Menu', 'Tests', 'Database');
  },
  'canvas-group': async (stage) => {
    await stage.show('Shop');
    await stage.page.locator('.group-badge').first().click();
    await stage.still();
  },
  'canvas-near': async (stage) => {
    await stage.show('Shop');
    const { x, y, w, h } = (await stage.app.card('Tests')).frame;
    // Centers on the middle of the card: with x 100 and w 200 that is 200.
    await stage.app.run(`__kest.centerOn(${x + w / 2}, ${y + h / 2}, 1)`);
    await stage.still();
  },
  'canvas-find': async (stage) => {
    // Builds on the near view, then focuses the card before asking for the search, so that the
    // search belongs to this card.
    await canvas['canvas-near']!(stage);
    await stage.app.run(`__kest.focusCard('${(await stage.app.card('Tests')).id}')`);
    await stage.do('find');
    await stage.page.keyboard.type('cart');
    await pause(200);
  },
  focus: async (stage) => {
    await stage.show('Shop');
    await stage.app.run(`__kest.lift('${(await stage.app.card('Tests')).id}')`);
    await stage.still();
  },
  docked: async (stage) => {
    await stage.show('Shop');
    const workspace = await stage.app.run<string>('__kest.current().id');
    const cards = [await stage.app.card('Tests'), await stage.app.card('Menu')];
    // Sides go to the cards by position: left and right dock Tests left and Menu right, 400 wide
    // each, and null undocks.
    const dock = (sides: readonly ('left' | 'right' | null)[]) =>
      stage.app.send(
        workspace,
        cards.map(({ id }, n) => ({
          kind: 'setDock',
          node: id,
          dock: sides[n] ? { side: sides[n], width: 400 } : null,
        })),
      );
    await dock(['left', 'right']);
    // Docking is stored with the cards, so it is sent back as null for both.
    stage.after = async () => void (await dock([null, null]));
    await stage.still();
  },
  standard: async (stage) => {
    await stage.show('Shop');
    await stage.select('Tests', 'Database', 'Cart');
    await stage.do('standardMode');
    // The change is taken back with the undo key, and the canvas must have the focus for the key
    // to reach it.
    stage.after = async () => {
      await stage.page.locator('#viewport').focus();
      await stage.page.keyboard.press('Control+KeyZ');
    };
    await stage.still();
  },
  leader: async (stage) => {
    await stage.show('Shop');
    await stage.page.keyboard.press('Control+Shift+Space');
    return stage.page.locator('#leader-hint');
  },
  toast: async (stage) => {
    await stage.show('Website');
    await stage.app.run(`__kest.showToast('Menu · claude --resume 1f0c9f6e-2c1c-4b7f')`);
  },
  'toast-error': async (stage) => {
    await stage.show('Website');
    await pause(1300); // while somebody types it is a notice
    await stage.app.run(`__kest.showToast('ssh: connect to host areia port 22: Connection refused', 'error')`);
    // The error stays as a sheet until its button is pressed, and would cover the next screen.
    stage.after = () => stage.sheet('error').locator('.primary').click();
    return stage.sheet('error');
  },
};
