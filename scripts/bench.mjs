// `npm run bench [NAME]`: bundles the measurements and runs them against a fresh build.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { prepare, root } from './setup.mjs';

prepare();
const [{ build }, { build: bundle }] = await Promise.all([import('./build.mjs'), import('esbuild')]);
await build();
const out = join(root, 'dist/bench/main.mjs');
await bundle({
  entryPoints: [join(root, 'bench/main.ts')],
  outfile: out,
  bundle: true,
  platform: 'node',
  target: 'node20',
  format: 'esm',
  packages: 'external',
  logLevel: 'warning',
  define: { 'import.meta.dirname': JSON.stringify(join(root, 'bench')) },
});
await import(pathToFileURL(out).href);
process.exit(process.exitCode ?? 0);
