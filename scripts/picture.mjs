// `node scripts/picture.mjs`: takes the README's picture of the running window anew.
import { prepare } from './setup.mjs';

prepare();
const { run } = await import('./run.mjs');
await run('test/window/picture.ts');
