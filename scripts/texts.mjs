// Joins the translations of all areas (`gen/texts/AREA.json`, each `{ "texto": ["English", "español"] }`) into the one
// table that every process carries, `gen/strings.json` with the members `en` and `es`.
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';

export function joinTexts(root) {
  const folder = join(root, 'gen/texts');
  const table = { en: {}, es: {} };
  const from = {};
  const problems = [];
  for (const name of readdirSync(folder)
    .filter((file) => file.endsWith('.json'))
    .sort()) {
    const texts = JSON.parse(readFileSync(join(folder, name), 'utf8'));
    for (const [source, [en, es]] of Object.entries(texts)) {
      if (from[source] && (table.en[source] !== en || table.es[source] !== es)) {
        problems.push(`${name} and ${from[source]} translate "${source}" differently`);
      }
      from[source] ??= name;
      table.en[source] = en;
      table.es[source] = es;
    }
  }
  return { table, problems };
}

export function writeStrings(root) {
  const { table } = joinTexts(root);
  const file = join(root, 'gen/strings.json');
  const text = JSON.stringify(table, null, 1) + '\n';
  mkdirSync(join(root, 'gen'), { recursive: true });
  if (!existsSync(file) || readFileSync(file, 'utf8') !== text) writeFileSync(file, text);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) writeStrings(resolve(import.meta.dirname, '..'));
