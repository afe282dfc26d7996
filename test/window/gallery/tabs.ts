/*
 * Shows the Panes workspace as tabs instead of a canvas. Two helpers build on each other: one
 * switches to the tabs view with API selected, the other goes on from there to two panes side by
 * side. Most screens start from one of them and add a step.
 */
import type { Screens, Stage } from './stage.ts';

async function panes(stage: Stage): Promise<void> {
  await stage.show('Panes');
  await stage.select('API');
  await stage.app.run(`__kest.setView('tabs')`);
  await stage.app.until('__kest.tabs().active');
  await stage.still();
}

async function split(stage: Stage): Promise<void> {
  await panes(stage);
  // Looks a card up by title in the open workspace, so Panes has to be showing already; an unknown
  // title throws.
  const id = (title: string) =>
    stage.app.run<string>(`__kest.view().nodes.find((node) => node.title === '${title}').id`);
  const [api, queue] = [await id('API'), await id('Queue')];
  // Splits only when Queue has no pane yet, as the split may still be there from an earlier
  // picture.
  if (!(await stage.app.run(`'${queue}' in __kest.tabs().panes`))) {
    await stage.app.run(`__kest.tabsSplit('${queue}', '${api}')`);
  }
  await stage.app.until(`Object.keys(__kest.tabs().panes).length === 2`);
  await stage.still();
}

export const tabs: Screens = {
  tabs: panes,
  'tabs-split': split,
  'tabs-drop': async (stage) => {
    await split(stage);
    const { width, height } = stage.page.viewportSize()!;
    const card = await stage.app.run<string>(`__kest.view().nodes.find((node) => node.title === 'Tests').id`);
    // Holds a card 80 pixels from the right edge at half height: in a window of 1280 by 800 that
    // is 1200, 400. The stage's rest lets go of it.
    await stage.app.run(`__kest.tabsDrop({ card: '${card}', x: ${width - 80}, y: ${height / 2} })`);
  },
  'tabs-add': async (stage) => {
    await panes(stage);
    await stage.page.locator('.tabs-round').click();
    await stage.page.waitForTimeout(200);
  },
  'tabs-menu': async (stage) => {
    await panes(stage);
    return stage.menuOf(stage.page.locator('[data-test^="tab:"]').first());
  },
  'tabs-new-group': async (stage) => {
    await panes(stage);
    // With void the call does not wait for the group to be made; the sheet is awaited instead.
    await stage.app.run('void __kest.newTabsGroup()');
    await stage.sheet().waitFor();
    return stage.sheet();
  },
  'tabs-sidebar-hidden': async (stage) => {
    await split(stage);
    await stage.do('toggleSidebar');
    await stage.still();
  },
  'tabs-empty': async (stage) => {
    await stage.show('A workspace with a rather long name');
    await stage.app.run(`__kest.setView('tabs')`);
    await stage.app.until('__kest.tabs().active');
  },
};
