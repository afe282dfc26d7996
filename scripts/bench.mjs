// `npm run bench [NAME]`: runs the measurements against a fresh build.
import { prepare } from './setup.mjs';

prepare('tests');
const [{ build }, { run }] = await Promise.all([import('./build.mjs'), import('./run.mjs')]);
await build();
await run('bench/main.ts');
