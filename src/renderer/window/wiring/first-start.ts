import { has } from '../../base/features.ts';
import type { Parts } from '../parts.ts';
import { newWorkspace } from './workspaces.ts';

/** The page's address says whether the setup may show by itself. */
export const showsSetup = (): boolean => new URLSearchParams(location.search).get('setup') === '1';

/** Nothing can be done without a workspace. On a new computer the setup comes before it. */
export async function firstStart(app: Parts<'extras' | 'switching' | 'workspaces'>): Promise<void> {
  if (has('setup') && showsSetup()) {
    const { setup } = await app.extras.load();
    setup.setEnabled(true);
    await setup.connected();
    if (setup.shown) return;
  }
  newWorkspace(app);
}
