// Makes `gen/file-icons.json`, the table from file names to glyphs and colours, and copies the glyphs' font. Run by hand
// when a newer theme is wanted, with a folder in which the theme's package (its name holds "theme-seti") and the packages
// with the editor's language definitions are installed:
//
//   node scripts/file-icons.mjs FOLDER
import { copyFileSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';

const root = resolve(import.meta.dirname, '..');
const resources = readdirSync(process.argv[2], { recursive: true })
  .filter((file) => /[\\/]resources[\\/]package\.json$/.test(file))
  .map((file) => join(process.argv[2], file, '..'))
  .sort();
const readJson = (...path) => JSON.parse(readFileSync(join(...path), 'utf8'));

const themeFolder = resources.find((folder) => folder.includes('theme-seti'));
const theme = readJson(themeFolder, 'vs-seti-icon-theme.json');
const lower = (map) => Object.fromEntries(Object.entries(map).map(([key, value]) => [key.toLowerCase(), value]));

const icons = {};
for (const [id, { fontCharacter, fontColor }] of Object.entries(theme.iconDefinitions)) {
  if (id.endsWith('_light')) continue;
  const light = theme.iconDefinitions[`${id}_light`]?.fontColor ?? fontColor;
  icons[id] = [parseInt(fontCharacter.slice(1), 16), fontColor, light];
}

const languageNames = {};
const languageSuffixes = {};
const languagePatterns = [];
for (const folder of resources) {
  for (const { id, extensions, filenames, filenamePatterns } of readJson(folder, 'package.json').contributes
    ?.languages ?? []) {
    for (const name of filenames ?? []) languageNames[name.toLowerCase()] ??= id;
    for (const suffix of extensions ?? []) languageSuffixes[suffix.toLowerCase().replace(/^\./, '')] ??= id;
    for (const pattern of filenamePatterns ?? []) {
      if (!pattern.includes('/')) languagePatterns.push([pattern.toLowerCase(), id]);
    }
  }
}

const table = {
  source: `Seti UI ${theme.version.split('/').at(-1)}`,
  default: theme.file,
  icons,
  names: lower(theme.fileNames),
  suffixes: lower(theme.fileExtensions),
  languageNames,
  languagePatterns,
  languageSuffixes,
  languages: theme.languageIds,
};
writeFileSync(join(root, 'gen/file-icons.json'), `${JSON.stringify(table)}\n`);
copyFileSync(join(themeFolder, 'seti.woff'), join(root, 'src/renderer/styles/fonts/seti.woff'));
for (const [name, part] of Object.entries(table))
  console.log(name, typeof part === 'string' ? part : Object.keys(part).length);
