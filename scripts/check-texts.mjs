// Every text that the windows and the main process show must stand in the translation table, with the same placeholders
// in the same order. Texts are found where they are written: as the first argument of `t`, in the `data-t` attributes of
// pages, and in tables of files that give `t` something else than a literal.
import { readdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { joinTexts } from './texts.mjs';

const PLACEHOLDER = /%%|%(?:\d+\$)?(?:@|lld|ld|lu|llu|d|i|u|(?:\.\d+)?f)/g;
const LITERAL = /^'(?:[^'\\\n]|\\.)*'|^"(?:[^"\\\n]|\\.)*"|^`(?:[^`\\$]|\\.)*`/;
const BEFORE_REGEXP = /(?:^|[=(,:;!&|?{}[\n]|=>|return)\s*$/;

/** The program as tokens that matter here: string literals with their value, and words and single characters. */
function* tokens(source) {
  const templates = []; // for each template that stands open: how many braces its expression has open
  for (let at = 0; at < source.length;) {
    const rest = source.slice(at, at + 4000);
    const literal = LITERAL.exec(rest);
    const blank = /^(?:\s+|\/\/[^\n]*|\/\*[^]*?\*\/)/.exec(rest);
    let text = literal?.[0] ?? blank?.[0] ?? /^(?:[\w$]+|[=!]==)/.exec(rest)?.[0] ?? rest[0];
    if (text === '/' && BEFORE_REGEXP.test(source.slice(Math.max(0, at - 40), at))) {
      text = /^\/(?:[^/\\[\n]|\\.|\[(?:[^\]\\\n]|\\.)*\])+\/\w*/.exec(rest)?.[0] ?? text;
    }
    const resumes = text === '}' && templates.at(-1) === 0;
    if (text === '{' && templates.length > 0) templates[templates.length - 1]++;
    if (text === '}' && templates.length > 0 && !resumes) templates[templates.length - 1]--;
    if (text === '`' || resumes) {
      if (resumes) templates.pop();
      text = /^[`}](?:[^`\\$]|\\.|\$(?!\{))*(?:`|\$\{)/s.exec(rest)?.[0] ?? text;
      if (text.endsWith('${')) templates.push(0);
    } else if (!blank) {
      yield { text: literal ? unquote(text) : text, at, literal: Boolean(literal) };
    }
    at += text.length;
  }
}

function unquote(literal) {
  const body = literal.slice(1, -1);
  return body.replace(/\\(?:u\{([\da-f]+)\}|u([\da-f]{4})|x([\da-f]{2})|\n|(.))/gi, (_, a, b, c, d) => {
    const code = a ?? b ?? c;
    if (code) return String.fromCodePoint(parseInt(code, 16));
    return d === undefined ? '' : ({ n: '\n', t: '\t', r: '\r' }[d] ?? d);
  });
}

const lineOf = (source, at) => source.slice(0, at).split('\n').length;

/** A text for people, among the names and codes that also stand in tables. */
const looksShown = (text) => /^[“"¿(]?\p{Lu}[\p{L}\d]*[ ,.…:?!]|^\p{Lu}\p{Ll}+$|\p{L} \p{L}.*[à-ü]/u.test(text);

export function textsOf(source) {
  const found = [];
  const all = [...tokens(source)];
  let fromTables = false;
  for (let i = 1; i < all.length - 1; i++) {
    const called = /^(?:t|translate)$/.test(all[i].text) && !all[i].literal && all[i + 1].text === '(';
    if (!called || all[i - 1].text === 'function') continue;
    let depth = 0;
    const own = [];
    for (let j = i + 2; j < all.length; j++) {
      const { text, literal } = all[j];
      if (!literal && depth === 0 && /^[,)]$/.test(text)) break;
      if (!literal && /^[([{]$/.test(text)) depth++;
      if (!literal && /^[)\]}]$/.test(text)) depth--;
      const compared = /^[=!]==$/.test(all[j - 1].text) || /^[=!]==$/.test(all[j + 1]?.text);
      if (literal && depth === 0 && !compared) own.push(all[j]);
    }
    found.push(...own);
    if (own.length === 0) fromTables = true;
  }
  if (fromTables) found.push(...all.filter((token) => token.literal && looksShown(token.text)));
  return found.map(({ text, at }) => ({ text, line: lineOf(source, at) }));
}

function textsOfPage(source) {
  const attribute = /\sdata-t(?:-title)?="([^"]*)"/g;
  return [...source.matchAll(attribute)].map(({ 1: text, index }) => ({
    text: text.replaceAll('&quot;', '"').replaceAll('&amp;', '&'),
    line: lineOf(source, index),
  }));
}

const placeholders = (text) => (text.match(PLACEHOLDER) ?? []).join(' ');

function sources(root) {
  return ['src/renderer', 'src/main']
    .flatMap((folder) => readdirSync(join(root, folder), { recursive: true }).map((name) => join(folder, name)))
    .filter((file) => /\.(?:ts|html)$/.test(file) && !file.endsWith('.test.ts'))
    .sort();
}

export function checkTexts(root) {
  const { table, problems } = joinTexts(root);
  for (const language of ['en', 'es']) {
    for (const [source, translation] of Object.entries(table[language])) {
      if (!translation) problems.push(`${language}: "${source}" has no translation`);
      else if (placeholders(source) !== placeholders(translation)) {
        problems.push(`${language}: other placeholders in "${source}" than in "${translation}"`);
      }
    }
  }
  let count = 0;
  for (const file of sources(root)) {
    const source = readFileSync(join(root, file), 'utf8');
    const texts = file.endsWith('.html') ? textsOfPage(source) : textsOf(source);
    const missing = new Map();
    for (const { text, line } of texts) {
      count++;
      if (!Object.hasOwn(table.en, text) && !missing.has(text)) missing.set(text, line);
    }
    for (const [text, line] of missing) problems.push(`${file}:${line} ${JSON.stringify(text)}`);
  }
  return { problems, count, translated: Object.keys(table.en).length };
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const { problems, count, translated } = checkTexts(resolve(import.meta.dirname, '..'));
  for (const problem of problems) console.error(problem);
  console.log(`${count} texts in use, ${translated} translated, ${problems.length} faults`);
  if (count === 0 || problems.length > 0) process.exitCode = 1;
}
