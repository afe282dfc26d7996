// `node scripts/gallery.mjs [NAME …]`: pictures of every screen, or of those whose name begins so, in all languages, themes
// and sizes, and what a machine finds wrong with them. `--en`, `--dark`, `--small` and the like take only some looks.
import { prepare } from './setup.mjs';

prepare();
const { run } = await import('./run.mjs');
await run('test/window/gallery.ts');
