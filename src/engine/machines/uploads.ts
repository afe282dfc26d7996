// Files that are pasted into a terminal or dropped on it. Each gets a folder of its own on the terminal's machine, so that
// it keeps its name and overwrites nothing.
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { arr, obj, ProtocolError, str } from '../../shared/validate.ts';
import { told } from '../method.ts';
import type { RemoteMachine } from './host.ts';

export interface UploadFile {
  readonly name: string;
  readonly bytes: Buffer;
}

export interface Upload {
  readonly workspace: string;
  readonly node: string;
  readonly files: readonly UploadFile[];
}

/** File systems take 255 bytes. */
const LONGEST_NAME = 200;

export function parseUpload(value: unknown): Upload {
  const { workspace, node, files } = obj(value, 'params');
  return {
    workspace: str(workspace, 'params.workspace'),
    node: str(node, 'params.node'),
    files: arr(files, 'params.files').map((file, index) => {
      const path = `params.files[${index}]`;
      const { name, data } = obj(file, path);
      const text = str(data, `${path}.data`);
      if (!/^[A-Za-z0-9+/]*={0,2}$/.test(text)) throw new ProtocolError(`${path}.data: esperava base64`);
      return { name: safeName(str(name, `${path}.name`)), bytes: Buffer.from(text, 'base64') };
    }),
  };
}

/** The last part of a name that comes from outside, without what could lead elsewhere. */
function safeName(name: string): string {
  const last = name
    .split(/[/\\]/)
    .at(-1)!
    .replace(/\p{Cc}/gu, '')
    .trim();
  let short = last;
  while (Buffer.byteLength(short) > LONGEST_NAME) short = [...short].slice(1).join(''); // the ending tells the kind
  return /^\.{0,2}$/.test(short) ? 'arquivo' : short;
}

export function storeHere(folder: string, { name, bytes }: UploadFile): string {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const path = join(mkdtempSync(join(folder, 'f-')), name);
  writeFileSync(path, bytes, { mode: 0o600, flag: 'wx' });
  return path;
}

const STORE = [
  'umask 077',
  'd=$HOME/.cache/kestrun/files',
  'mkdir -p "$d" && d=$(mktemp -d "$d/f-XXXXXX") && cat >"$d/$1" && test "$(wc -c <"$d/$1")" -eq "$2" && printf %s "$d"',
].join('; ');

export async function storeThere(host: RemoteMachine, { name, bytes }: UploadFile): Promise<string> {
  const { code, stdout, stderr } = await host.run(['sh', '-c', STORE, 'sh', name, String(bytes.length)], bytes);
  const folder = stdout.split('\n').at(-1); // start-up files of the shell there may have printed before it
  if (code === 0 && folder?.startsWith('/')) return `${folder}/${name}`;
  const printed = stderr.trim();
  throw printed
    ? told('failed', 'o servidor não guardou %@: %@', name, printed)
    : told('failed', 'o servidor não guardou %@', name);
}
