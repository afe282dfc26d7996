/*
 * Plays drags and pastes into one whole window and checks what reaches a terminal's prompt, the
 * canvas, the toasts and the engine's call log. The window is opened once and shared by the tests
 * below, and each card's paste is replaced so that its text lands in one array. That array and the
 * log are emptied before each test, while the upload answer and the path lookup are put back.
 * Other replacements last into later tests.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { terminal, workspaceOf } from '../../../test/cards.ts';
import { openWindow, PageEngine } from '../../../test/pages/window-stage.ts';
import type { App } from '../app.ts';
import { toWorld } from '../geometry/camera.ts';
import type { TerminalCard } from '../terminals/card.ts';

// Files that are dropped on terminals and on the canvas, or pasted into them.

const engine = new PageEngine();
const remote = terminal('longe', { at: [700, 0] });
const target = { kind: 'host', alias: 'areia' } as const;
engine.set(
  workspaceOf([terminal('perto'), { ...remote, terminal: { ...remote.terminal!, target } }], { id: 'a', name: 'Casa' }),
);
let app: App;
const typed: string[] = [];

beforeAll(async () => {
  app = await openWindow(engine);
  // 'files' is left out on purpose: without it mustSend is true for the card with a host target,
  // so its files go by content through files.upload.
  engine.ready(['files.upload']);
  // Both cards must be there before their paste is replaced, or a later one would keep its own.
  await vi.waitFor(() => expect(app.canvas.current?.terminals).toHaveLength(2));
  for (const card of app.canvas.current!.terminals) card.input.paste = (text) => void typed.push(`${card.id}: ${text}`);
});

beforeEach(() => {
  // Emptied in place, because the replaced paste functions hold this very array.
  typed.length = engine.asked.length = 0;
  engine.answers['files.upload'] = ({ files }) => ({
    ok: { paths: (files as { name: string }[]).map(({ name }) => `/there/${name}`) },
  });
  // A plain string will do where a later test returns a promise: drop passes either through
  // Promise.all.
  engine.native.pathForFile = (file: File) => `/here/${file.name}`;
});

const card = (id: string) => app.canvas.current!.cards.get(id) as TerminalCard;

function drag(type: string, on: Element, files = [new File(['olá'], "d'água.txt")]): DragEvent {
  const dataTransfer = new DataTransfer();
  for (const file of files) dataTransfer.items.add(file);
  // It must bubble to reach listeners further up, and be cancelable for defaultPrevented to tell
  // anything. Dispatch is synchronous, so the returned event already shows what the listeners did.
  const event = new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer });
  on.dispatchEvent(event);
  return event;
}

test('a drop types the path here, and sends the file to a server first', async () => {
  drag('dragover', card('longe').content);
  expect(card('longe').body.dataset.drop).toBe('Soltar para enviar ao servidor');
  drag('dragover', card('perto').content);
  expect(document.querySelectorAll('.drop-target')).toHaveLength(1);

  drag('drop', card('perto').content);
  // In posix style an apostrophe closes the quotes, follows as \' and opens them again, so d'água
  // becomes 'd'\''água'. The space at the end parts the path from what is typed next.
  await vi.waitFor(() => expect(typed).toEqual([`perto: '/here/d'\\''água.txt' `]));
  expect(document.querySelector('.drop-target')).toBeNull();
  expect(engine.of('files.upload')).toEqual([]);

  const { 'files.upload': there } = engine.answers;
  engine.answers['files.upload'] = (params) => {
    // upload gives the card the keyboard before it sends. Moving the focus here, in the middle of
    // the request, shows below that the end of the upload does not take it back.
    expect(card('longe').hasFocus).toBe(true);
    app.canvas.focusCard(card('perto')); // the person goes on there while the file is on its way
    return there!(params);
  };
  drag('drop', card('longe').content);
  await vi.waitFor(() => expect(typed[1]).toBe(`longe: '/there/d'\\''água.txt' `));
  // 'olá' is four bytes in UTF-8, since á takes two, hence the padding of two in the base64.
  const files = [{ name: "d'água.txt", data: 'b2zDoQ==' }];
  expect(engine.of('files.upload')).toEqual([{ workspace: 'a', node: 'longe', files }]);
  expect(card('perto').hasFocus).toBe(true);
});

test('a drop beside the canvas neither opens the file nor types anything', () => {
  for (const place of [document.getElementById('sidebar') ?? document.body, app.canvas.viewport]) {
    // Unprevented, the browser would handle the dropped file itself and could leave the page.
    expect(drag('drop', place).defaultPrevented).toBe(true);
  }
  expect(typed).toEqual([]);
});

const added = () => engine.intents.flatMap((intent) => (intent.kind === 'addFiles' ? [intent] : []));

test('without copied cards, a paste on the canvas takes the files of the clipboard', async () => {
  engine.ready(['files.upload', 'attachments', 'copyNodes']);
  // Null stands for no copied cards, which lets the paste go on to the files.
  engine.native.readNodesClipboard = async () => null;
  engine.native.canvasClipboard = async () => ({ paths: ['/casa/foto.png'] });
  app.canvas.viewport.focus();
  await app.clipboard.paste();
  expect(added().map(({ paths }) => paths)).toEqual([['/casa/foto.png']]);
});

test('files dropped on the canvas become cards there; one without a path is kept first', async () => {
  engine.native.pathForFile = async (file: File) => (file.name === 'a.txt' ? '/casa/a.txt' : '');
  const keep = vi.fn(async () => '/guardado/b.txt');
  engine.native.savePasted = keep;
  drag(
    'drop',
    app.canvas.viewport,
    ['a.txt', 'b.txt'].map((name) => new File(['oi'], name)),
  );
  await vi.waitFor(() => expect(added()).toHaveLength(1));
  // The drag event is made without coordinates, so it lies at 0, 0 of the window; the cards are
  // expected at that point in world units, rounded.
  const { x, y } = toWorld(app.canvas.view.cam, 0, 0);
  const at = { x: Math.round(x), y: Math.round(y) };
  expect(added()[0]).toMatchObject({ paths: ['/casa/a.txt', '/guardado/b.txt'], at });
  expect(keep).toHaveBeenCalledExactlyOnceWith('b.txt', btoa('oi'));
});

test('nothing is typed when a part of the files did not arrive', async () => {
  // Two files of 6 MiB stay under the total, but the first leaves only 5 of the 11 MiB of a call,
  // so the second needs a call of its own.
  const data = btoa('x'.repeat(6 * 1024 * 1024));
  engine.native.clipboardPayload = () => ({
    kind: 'files',
    paths: [],
    dirs: [],
    files: ['a', 'b'].map((name) => ({ name, data })),
  });
  const { 'files.upload': good } = engine.answers;
  // The log already holds the current request when the answer is made: length 1 means the first
  // batch, and the second one fails.
  engine.answers['files.upload'] = (params) =>
    engine.of('files.upload').length === 1 ? good!(params) : { err: { code: 'failed', msg: 'sem espaço' } };
  await app.uploads.paste(card('longe'));
  expect(engine.of('files.upload')).toHaveLength(2);
  expect(typed).toEqual([]);
  expect(app.toasts.texts.at(-1)).toBe('O motor não recebeu o arquivo: sem espaço');
});

/**
 * Sizes are in MiB. 10 and 11 each fit in a call but make 21 in all; 12 is within the total and
 * over the limit of one call.
 */
const refused: [what: string, sizes: number[], notice: string][] = [
  ['too much in all', [10, 11], 'Grande demais para colar: 21,0 MB (até 20,0 MB).'],
  ['one large file', [12], 'Um arquivo passa do tamanho que o motor recebe de uma vez (11,0 MB).'],
];

for (const [what, sizes, notice] of refused) {
  test(`${what} is refused before anything is sent`, async () => {
    // Four characters carry three bytes. repeat drops the fraction, so 11 comes out just under its
    // limit.
    const files = sizes.map((size) => ({ name: 'a', data: 'A'.repeat((size * 1024 * 1024 * 4) / 3) }));
    await app.uploads.upload(card('longe'), files);
    expect(app.toasts.texts.at(-1)).toBe(notice);
    expect(engine.of('files.upload')).toEqual([]);
  });
}
