/*
 * Runs a real ChatFiles against a fake Uploads, a fake native bridge and a fake chat, and checks
 * what reaches the chat and in which order. All fakes write into the one list `said`, which starts
 * empty for each test. Two cards share the chat: `here` is local, so its files are named by their
 * own path, while `there` is a host, whose files are sent unless `copies` is set. A test fills
 * `clipboard` or `picked` before it calls paste or pick, because the bridge reads them at the time
 * of the call.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ClipboardPayload } from '../../shared/bridge.ts';
import type { TerminalCard } from '../terminals/card.ts';
import { ChatFiles } from './chat-files.ts';

// What reaches the chat page of files that are dropped, pasted or chosen.

const PICTURE = { mediaType: 'image/png', data: 'YWJj' };

let said: unknown[];
let clipboard: ClipboardPayload;
let picked: object;
/** What an engine does that copies files between machines. */
let copies: boolean;
const toast = vi.fn();
const uploads: ConstructorParameters<typeof ChatFiles>[0] = {
  mustSend: ({ target }) => target.kind === 'host' && !copies,
  // A host's paths get `/copied` in front, and folders a slash at the end, so that an expected
  // text tells a copied path from one that `send` stored under `/there/`.
  pathsThere: async ({ target }, known) =>
    known.map(({ isFolder, path }) => (target.kind === 'host' ? `/copied${path}${isFolder ? '/' : ''}` : path)),
  quoteStyle: () => 'posix',
  refuseTotal: (bytes: number) => (said.push(`too big: ${bytes}`), null),
  focus: () => void said.push('focus'),
  send: async (_, files) => files.map(({ name }) => `/there/${name}`),
};
const files = new ChatFiles(uploads, toast);

const chat = {
  call: (fn: string, arg: unknown) => void said.push([fn, arg]),
  focus: () => void said.push('focus'),
  attachPictures: async (pictures: Promise<unknown[]>) => {
    // Nothing is logged before the pictures are ready, and an empty list is not logged at all. So
    // 'focus' stands before 'attach' in the lists below, though add() calls this method first.
    const images = await pictures;
    if (images.length > 0) said.push(['attach', images]);
  },
};
const here = { target: { kind: 'local' }, chat } as unknown as TerminalCard;
const there = { target: { kind: 'host', alias: 'areia' }, chat } as unknown as TerminalCard;

beforeEach(() => {
  said = [];
  copies = false;
  const kestNative = {
    // An empty path stands for a file that lies nowhere on this computer: solto.txt has to be read
    // and sent even for a local card.
    pathForFile: async ({ name }: File) => (name === 'solto.txt' ? '' : `/minha pasta/${name}`),
    // Null for other data makes fitPicture go on with the picture as it came.
    fitChatImage: async ({ data }: { data: string }) => (data === 'YWJj' ? PICTURE : null),
    clipboardPayload: async () => clipboard,
    pickFiles: async () => picked,
  };
  Object.assign(window, { kestNative });
});

const file = (name: string, content = 'abc') => new File([content], name);

test('dropped pictures are attached, other files are named where the agent finds them', async () => {
  const dropped = [file('a.png'), file('b.txt'), file('solto.txt')];
  await files.drop(here, dropped);
  // For the host a path of this computer is of no use, so b.txt is sent too and comes back as
  // /there/b.txt.
  await files.drop(there, dropped);
  expect(said).toEqual([
    'focus', // whoever has gone on elsewhere when the files are there keeps the keyboard
    ['attach', [PICTURE]],
    ['insert', '"/minha pasta/b.txt" /there/solto.txt '],
    'focus',
    ['attach', [PICTURE]],
    ['insert', '/there/b.txt /there/solto.txt '],
  ]);
});

test('an engine that copies between machines gets files by their path, and folders too', async () => {
  copies = true;
  await files.drop(there, [file('b.txt'), file('solto.txt')]);
  clipboard = { kind: 'files', paths: ['/p/pasta'], dirs: ['/p/pasta'] };
  await files.paste(there);
  expect(said).toEqual([
    'focus',
    ['insert', '"/copied/minha pasta/b.txt" /there/solto.txt '],
    'focus',
    ['insert', '/copied/p/pasta/ '],
  ]);
});

test('the limit counts only what is read as a plain file', async () => {
  // Only the size is faked; the content stays three characters long, so no test reads 30 MiB.
  const large = (name: string) => Object.defineProperty(file(name), 'size', { value: 30 * 1024 * 1024 });
  await files.drop(here, [large('a.png'), large('b.txt')]);
  expect(said).toEqual(['focus', ['attach', [PICTURE]], ['insert', '"/minha pasta/b.txt" ']]);
  // On the local card neither file counted: the picture has its own limit, and b.txt has a path
  // and is not read. For the host b.txt must be read, and 30 * 1024 * 1024 = 31457280 bytes are
  // refused.
  await files.drop(there, [large('b.txt')]);
  expect(said.at(-1)).toBe('too big: 31457280');
});

test('a picture that stays too large goes as a file', async () => {
  await files.drop(there, [file('a.png', 'x'.repeat(5_000_001))]);
  expect(said).toEqual(['focus', ['insert', '/there/a.png ']]);
});

/**
 * Text is inserted before the focus and files after it, as text does not go through add(). In the
 * row with a folder, a.PNG comes with data and becomes a picture, while the folder has none and is
 * named by its path.
 */
const PASTES: [what: string, found: ClipboardPayload, reaches: unknown[]][] = [
  ['a text', { kind: 'text', text: 'olá' }, [['insert', 'olá'], 'focus']],
  ['nothing', { kind: 'text', text: '' }, []],
  ['a picture', { kind: 'image', file: { name: 'x', data: 'YWJj' } }, ['focus', ['attach', [PICTURE]]]],
  [
    'files and a folder',
    {
      kind: 'files',
      paths: ['/p/a.PNG', '/p/pasta'],
      dirs: ['/p/pasta'],
      files: [{ name: 'a.PNG', path: '/p/a.PNG', data: 'YWJj' }],
    },
    ['focus', ['attach', [PICTURE]], ['insert', '/p/pasta ']],
  ],
  ['too much', { kind: 'tooBig', bytes: 7 }, ['too big: 7']],
];
test.each(PASTES)('pasting %s', async (_, found, reaches) => {
  clipboard = found;
  await files.paste(here);
  expect(said).toEqual(reaches);
});

test('chosen files go the same way; none chosen changes nothing', async () => {
  picked = { files: [{ kind: 'file', path: '/a', name: 'a', size: 1 }] };
  await files.pick(here);
  picked = { files: [] };
  await files.pick(here);
  expect(said).toEqual(['focus', ['insert', '/a ']]);
});

test('the name of a file is nothing else in a command', async () => {
  // The first two names hold signs that chatPaths does not let through bare, so they are put in
  // single quotes. No quotes help against the line break in the third: it is refused, and the
  // notice shows U+FFFD in its place.
  clipboard = { kind: 'files', paths: ['/p/notes;id>x.txt', '/p/$(id) a', '/p/a\nid'], dirs: [] };
  await files.paste(here);
  expect(said).toEqual(['focus', ['insert', "'/p/notes;id>x.txt' '/p/$(id) a' "]]);
  expect(toast).toHaveBeenCalledWith(expect.stringContaining('a\ufffdid'), 'error');
});

test('a file that cannot be read is told', async () => {
  const gone = file('solto.txt');
  // Fails the next read only. The drop has to read solto.txt, since it has no path.
  vi.spyOn(FileReader.prototype, 'readAsDataURL').mockImplementationOnce(function (this: FileReader) {
    this.dispatchEvent(new Event('error'));
  });
  await files.drop(here, [gone]);
  expect(toast).toHaveBeenCalledWith('Não deu para ler o arquivo: solto.txt', 'error');
  expect(said).toEqual([]);
});
