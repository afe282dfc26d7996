// Every text that a person can read must stand in the translation table, with the same placeholders; a translation may put them
// in another order (`%2$@`). Texts are found where they are written: in calls of `t` and of the functions with which engine and
// main process tell something, in the `data-t` attributes of pages, and in tables. Whatever else looks like a text and stands
// in no table was forgotten, unless it goes to a log, or to a machine.
import { readdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { joinTexts } from './texts.mjs';

const PLACEHOLDER = /%%|%(?:(\d+)\$)?(@|lld|ld|lu|llu|d|i|u|(?:\.\d+)?f)/g;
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
      yield { text: text.replace(/^[`}]|`$|\$\{$/g, ''), at, piece: true };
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
  const all = [...tokens(source)].filter(({ piece }) => !piece);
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

/** In the order of the values. */
export function placeholders(text) {
  let next = 0;
  const found = [...text.matchAll(PLACEHOLDER)].map(([written, at, kind]) =>
    kind ? `${at ?? ++next} ${kind}` : written,
  );
  return found.toSorted().join();
}

/** What stands in their brackets goes to a log, or tells a programmer what is wrong. */
const FOR_LOGS = /^(?:log|report|warn|error|refusal|super|ProtocolError|Refusal)$/;
/** The window words these failures by their code. */
const BY_CODE = /^(?:lost|timeout|unsupported|bad_request|incompatible|untrusted|no_token|no_engine|busy)$/;
/** Other errors are English: agents, programs and logs read them, and some of them reach a window as they are. */
const THROWN = /^(?!EngineError$)\w*Error$/;
/** What stands in their brackets comes in the person's language. */
const WORDED = /^(?:t|translate|say|told)$/;
/** With these functions engine and main process tell something. */
const SAYS = /^(?:say|told|refused?)$/;
/** They hold what agents and models are told, what a log is told of a refused update, and names that the system gives. */
const NOT_FOR_PEOPLE = new Set([
  'src/engine/agents/tasks.ts',
  'src/engine/agents/briefing.ts',
  'src/engine/team/kest-team.ts',
  'src/engine/team/news-of-roles.ts',
  'src/engine/cloud/account-choice.ts',
  'src/main/voice/polish-prompt.ts',
  'src/shared/refusals.ts',
  'src/main/updates/signature.ts',
  'src/shell/windows/system-clipboard.ts',
]);
/** The same in every language: names, and words by which git and agents are understood. */
const AS_IT_IS =
  /^"?(?:Acme Corp|AWS CLI|Ctrl C|Quick Look|Zero KB|Merge da branch |Already up to date\.?|No local changes|No response requested\.|Free space|not supported)$|^"?(?:Kestrun|Claude|Codex|Cursor|Antigravity|Google|Gemini|Vertex|Microsoft|Geist|Georgia|Português|Español|Pro Lite|System prompt|System tools|Custom agents|Memory files|Autocompact buffer)\b/;

/** Words that neither English nor the commands of programs have. */
const PORTUGUESE = / (?:d[ae]s?|dos|que|foi|para|com|sem|uma|por|ao|pel[ao]|est[ae]|mais) /;

const looksPortuguese = (text) => PORTUGUESE.test(text) || /^(?=.*[À-ü])(?=\p{Lu}|.* ).*\p{L}{2}/su.test(text);

const looksWritten = (text) =>
  !AS_IT_IS.test(text) && (looksPortuguese(text) || /^[“"¿(]?\p{Lu}\p{Ll}+,? \p{L}/u.test(text));

/** Texts that stand in no table, or that the window shows without translating them. */
export function forgotten(source, table, isWindow) {
  const found = [];
  const open = []; // the calls around
  const isTranslated = /\bt\(\s*(?!['"`\s])[^'"`?]*(?:\?\?|[,)])/.test(source); // from a table, say
  let before = '';
  for (const { text, at, literal, piece } of tokens(source)) {
    const call = open.at(-1);
    if (literal || piece) {
      if (call && call.code === undefined) call.code = text;
      const isForLogs = open.some(({ name, code }) =>
        name === 'EngineError' ? BY_CODE.test(code) : FOR_LOGS.test(name),
      );
      const isSaid = !isWindow && SAYS.test(call?.name) && text.includes(' ') && !AS_IT_IS.test(text);
      const isKnown =
        Object.hasOwn(table, text) && (!isWindow || isTranslated || open.some(({ name }) => WORDED.test(name)));
      const looks = open.some(({ name }) => THROWN.test(name)) ? looksPortuguese : looksWritten;
      if (!isKnown && !isForLogs && (isSaid || looks(text))) found.push({ text, line: lineOf(source, at) });
    } else if (/^[([{]$/.test(text)) open.push({ name: text === '(' ? before : '' });
    else if (/^[)\]}]$/.test(text)) open.pop();
    before = literal || piece ? '' : text;
  }
  return found;
}

const filesIn = (root, folders) =>
  folders
    .flatMap((folder) => readdirSync(join(root, folder), { recursive: true }).map((name) => join(folder, name)))
    .filter((file) => /\.(?:ts|html)$/.test(file) && !file.endsWith('.test.ts'))
    .toSorted();

/** Framed pages have tables of their own, which their tests compare with what they use. */
function forgottenInPages(root) {
  const read = (file) => JSON.parse(readFileSync(join(root, file), 'utf8'));
  const chat = readdirSync(join(root, 'chat/texts')).map((name) => read(join('chat/texts', name)));
  const tables = { chat: Object.assign({}, ...chat), viewer: read('viewer/texts.json'), draw: {} };
  return Object.entries(tables).flatMap(([page, table]) =>
    filesIn(root, [page]).flatMap((file) =>
      file.endsWith('.ts')
        ? forgotten(readFileSync(join(root, file), 'utf8'), table, true).map((one) => ({ file, ...one }))
        : [],
    ),
  );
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
  for (const file of filesIn(root, ['src'])) {
    const source = readFileSync(join(root, file), 'utf8');
    const texts = file.endsWith('.html') ? textsOfPage(source) : textsOf(source);
    count += texts.length;
    const untranslated = texts.filter(({ text }) => !Object.hasOwn(table.en, text));
    const isForPeople = file.endsWith('.ts') && !NOT_FOR_PEOPLE.has(file);
    const missing = new Map();
    for (const { text, line } of [
      ...untranslated,
      ...(isForPeople ? forgotten(source, table.en, file.startsWith('src/renderer')) : []),
    ]) {
      if (!missing.has(text)) missing.set(text, line);
    }
    for (const [text, line] of missing) problems.push(`${file}:${line} ${JSON.stringify(text)}`);
  }
  for (const { file, line, text } of forgottenInPages(root)) problems.push(`${file}:${line} ${JSON.stringify(text)}`);
  return { problems, count, translated: Object.keys(table.en).length };
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const { problems, count, translated } = checkTexts(resolve(import.meta.dirname, '..'));
  for (const problem of problems) console.error(problem);
  console.log(`${count} texts in use, ${translated} translated, ${problems.length} faults`);
  if (count === 0 || problems.length > 0) process.exitCode = 1;
}
