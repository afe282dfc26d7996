/*
 * Runs CodeEditors against a fake engine and a fake native bridge, then compares the places handed
 * to the editor and the texts told to the person. editorsFor builds both fakes from a Course, and
 * they write what happens into three shared lists, which are emptied before each test. The table
 * covers runs that need no answer from the person. The later tests deal with the question about
 * the SSH settings, answered, refused or arriving late, and with the order of the menu.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { CodeEditor } from '../../shared/bridge.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import { setFeatures } from '../base/features.ts';
import type { TerminalCard } from '../terminals/card.ts';
import { currentSheet, Sheet } from '../ui/sheet.ts';
import { CodeEditors } from './code-editors.ts';

// Opening a terminal's folder in an editor: what the engine is asked, where the editor opens, and what the person reads.

const CURSOR: CodeEditor = { id: 'cursor', name: 'Cursor' };
const VSCODE: CodeEditor = { id: 'vscode', name: 'VS Code' };
/**
 * With `included` true the host is used without a question; the tests of the question override it
 * with false.
 */
const SSH = { included: true, includeLine: 'Include "/x"', host: 'kestrun-api' };
/**
 * Where the folder cannot be resolved this message is told bare, while a failed SSH preparation
 * puts it behind a sentence of its own.
 */
const refused = { err: { code: 'failed', msg: 'não deu' } };

/**
 * What one run varies. Without an alias the target is local, and editor.ssh is not asked at all.
 */
interface Course {
  directory?: string;
  alias?: string;
  answers?: Record<string, EngineReply>;
  opened?: { ok: boolean; error?: string };
}

const told: string[] = [];
const asked: string[] = [];
const places: unknown[] = [];

function editorsFor({ directory, alias, answers = {}, opened = { ok: true } }: Course) {
  // Replies by engine method; the spread stands last so that a test's own answer replaces the
  // default.
  const known: Record<string, EngineReply> = {
    'files.resolve': { ok: { paths: ['/home/ana/api'] } },
    'editor.ssh': { ok: SSH },
    'editor.include': { ok: null },
    ...answers,
  };
  // The comma expression records the place before the result is given, so a place is listed even
  // when the opening fails.
  const openInEditor = async (_id: string, place: unknown) => (places.push(place), opened);
  // Cursor stands second here, so the test of the order passes only if its use moved it to the
  // front.
  Object.assign(window, { kestNative: { openInEditor, editors: async () => [VSCODE, CURSOR] } });
  // A reply may also be a promise: the async function waits for it, which is how the late answer
  // gets in.
  const request = async (method: string) => (asked.push(method), known[method]!);
  const target = alias ? { kind: 'host', alias } : { kind: 'local' };
  // Without node.fileTree the card counts as a terminal card, so its target is read from the card
  // itself.
  const card = { target, node: { terminal: { directory } } } as unknown as TerminalCard;
  return { card, editors: new CodeEditors({ request }, (text) => told.push(text)) };
}

beforeEach(() => {
  setFeatures(['editors']);
  localStorage.clear();
  // Emptied in place, because the fakes and the expectations hold these same arrays.
  for (const list of [told, asked, places]) list.length = 0;
});

/**
 * The second and third rows both have files.resolve refused: "/srv" still reaches the editor
 * because it does not start with "~", while the card without a directory ends with the refusal
 * told and no place.
 */
const courses: [what: string, course: Course, places: object[], told: string[]][] = [
  ['a folder of this computer', { directory: '~/api' }, [{ folder: '/home/ana/api' }], []],
  ['no folder that only a shell understands', { answers: { 'files.resolve': refused } }, [], ['não deu']],
  ['a full path as it is', { directory: '/srv', answers: { 'files.resolve': refused } }, [{ folder: '/srv' }], []],
  [
    "a server's folder",
    { alias: 'api' },
    [{ host: 'kestrun-api', path: '/home/ana/api' }],
    ['Abrindo api no Cursor. Se ele perguntar, o sistema do servidor é Linux.'],
  ],
  [
    'nothing on a server that cannot be reached',
    { alias: 'api', answers: { 'editor.ssh': refused } },
    [],
    ['Não consegui preparar o acesso do editor aos servidores: não deu'],
  ],
  [
    'nothing without the program',
    { opened: { ok: false, error: 'missing' } },
    [{ folder: '/home/ana/api' }],
    ['O Cursor não está instalado neste computador.'],
  ],
];

for (const [what, course, opened, texts] of courses) {
  test(`an editor opens ${what}`, async () => {
    const { card, editors } = editorsFor(course);
    await editors.open(CURSOR, card);
    expect([places, told]).toEqual([opened, texts]);
  });
}

for (const agrees of [true, false]) {
  test(`the person is asked before their ssh settings change (${agrees ? 'agrees' : 'refuses'})`, async () => {
    const { card, editors } = editorsFor({
      alias: 'api',
      answers: { 'editor.ssh': { ok: { ...SSH, included: false } } },
    });
    // Not awaited here, since it cannot finish before a button in the sheet is clicked.
    const opening = editors.open(CURSOR, card);
    // The query gives null until the sheet exists, and the rejection makes waitFor try again.
    const sheet = await vi.waitFor(() => document.querySelector('[data-sheet=editor-include]') ?? Promise.reject());
    expect(sheet.textContent).toContain('Include "/x"');
    sheet.querySelector<HTMLElement>(agrees ? '[name=confirm]' : '[name=cancel]')!.click();
    await opening;
    // A refusal must leave no trace: neither the include request nor an opened place.
    expect([asked.includes('editor.include'), places.length]).toEqual([agrees, agrees ? 1 : 0]);
  });
}

test('a question that comes late leaves the sheet alone in which the person writes by now', async () => {
  const late = new Promise((answer) => setTimeout(answer, 1100, { ok: { ...SSH, included: false } }));
  const { card, editors } = editorsFor({ alias: 'api', answers: { 'editor.ssh': late as unknown as EngineReply } });
  const opening = editors.open(CURSOR, card);
  const written = new Sheet({ icon: '', title: 'Servidor' }).open();
  await late;
  // Leaves time for a question that ignores the open sheet to show itself and fail the next line.
  await new Promise((done) => setTimeout(done, 300));
  expect(written.isOpen).toBe(true);
  written.close();
  await vi.waitFor(() => expect(currentSheet()?.name).toBe('editor-include'));
  // Closing the question without a choice also settles it, so the opening can end.
  currentSheet()!.close();
  await opening;
});

test('the editor used last comes first', async () => {
  const { card, editors } = editorsFor({ alias: 'api' });
  await editors.open(CURSOR, card);
  const labels = (await editors.menuEntries(card)).map((entry) => (entry as { label: string }).label);
  expect(labels).toEqual(['Abrir no Cursor (via SSH)', 'Abrir no VS Code (via SSH)']);
});
