// Bundles a TypeScript program of this repository that drives or measures the built app, and runs it.
import { build } from 'esbuild';
import { readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { root } from './setup.mjs';

/** Each source keeps the folder that it stands in. */
const folders = {
  name: 'folders',
  setup({ onLoad }) {
    onLoad({ filter: /\.ts$/ }, ({ path }) => ({
      contents: readFileSync(path, 'utf8').replaceAll('import.meta.dirname', JSON.stringify(dirname(path))),
      loader: 'ts',
    }));
  },
};

/** `entry` is relative to the repository. Ends the process with the program's own exit code. */
export async function run(entry) {
  const out = join(root, 'dist/run', basename(entry, '.ts') + '.mjs'); // as deep as its sources, so `../..` is the root
  await build({
    entryPoints: [join(root, entry)],
    outfile: out,
    bundle: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    packages: 'external',
    logLevel: 'warning',
    plugins: [folders],
  });
  await import(pathToFileURL(out).href);
  process.exit(process.exitCode ?? 0);
}
