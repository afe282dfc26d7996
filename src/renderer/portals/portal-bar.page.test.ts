/*
 * Checks that a press begun on the stop button still stops when the loading ends before the button
 * is released.
 */
import { expect, test } from 'vitest';
import type { PortalPage } from '../../shared/portal-bridge.ts';
import { savedDevice } from '../../shared/portal-device.ts';
import { PortalBar } from './portal-bar.ts';

test('whoever stops a page that has just loaded does not load it anew', async () => {
  const asked: unknown[] = [];
  const nothing = () => {};
  const bar = new PortalBar({ go: (to) => asked.push(to), device: nothing, tab: nothing, leave: nothing });
  document.body.append(bar.el);
  const show = (loading: boolean) => {
    const page: PortalPage = {
      tab: 1,
      url: 'http://a/',
      title: '',
      back: false,
      forward: false,
      loading,
      failure: null,
    };
    bar.show(page, page.url, [], savedDevice(null));
  };
  const press = (type: string) =>
    bar.reload.firstElementChild!.dispatchEvent(new PointerEvent(type, { bubbles: true }));
  show(true);
  // The loading ends between the two pointer events, so the click must keep the meaning the button
  // had when pressed.
  press('pointerdown');
  show(false);
  press('pointerup');
  bar.reload.click();
  expect(asked).toEqual(['stop']);
  // The new label is waited for, as it need not be there right after the click.
  await expect.poll(() => bar.reload.ariaLabel).toBe('Recarregar');
});
