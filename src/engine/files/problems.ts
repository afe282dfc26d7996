// Why a file operation did not work, in the person's words. The system of this computer tells it by a code, the programs of
// servers by what they print.
import type { Said } from '../../shared/said.ts';
import { EngineError, told } from '../method.ts';

export const TAKEN = 'Já existe um item com esse nome.';
export const FOLDER_GONE = 'A pasta %@ não existe mais.';
export const INSIDE_ITSELF = 'Uma pasta não pode ir para dentro dela mesma.';

export const taken = (): EngineError => told('failed', TAKEN);
export const refused = (text: string, ...values: Said['values']): EngineError => told('refused', text, ...values);

const KINDS: readonly [codes: readonly string[], printed: RegExp, text: string][] = [
  [['EEXIST', 'ENOTEMPTY'], /File exists|Directory not empty/, TAKEN],
  [['ENOENT'], /No such file or directory|nonexistent/, '%@ não existe mais.'],
  [['EACCES', 'EPERM'], /Permission denied|Operation not permitted/, 'Sem permissão para mexer em %@.'],
  [['ENOSPC', 'EDQUOT'], /No space left|quota exceeded/i, 'O disco está cheio.'],
  [['EROFS'], /Read-only file system/, 'O disco de %@ só pode ser lido.'],
  [['ENOTDIR'], /Not a directory/, '%@ não é uma pasta.'],
  [['EISDIR'], /Is a directory/, '%@ é uma pasta.'],
  [['EBUSY', 'ETXTBSY'], /resource busy|Text file busy/, '%@ está em uso.'],
  [['ENAMETOOLONG'], /File name too long/, 'O nome é longo demais (até 255 caracteres).'],
];

export const codeOf = (error: unknown): string => String((error as NodeJS.ErrnoException | null)?.code ?? '');

export const isMissing = (error: unknown): boolean => ['ENOENT', 'ENOTDIR'].includes(codeOf(error));

/** An error of this computer's file system; any other passes as it is. */
export function localProblem(error: unknown, path: string): Error {
  if (error instanceof EngineError || !(error as NodeJS.ErrnoException | null)?.syscall) return error as Error;
  const code = codeOf(error);
  const known = KINDS.find(([codes]) => codes.includes(code));
  return known ? told('failed', known[2], path) : told('failed', 'Não consegui mexer em %@ (%@).', path, code);
}

/** The system's code for what a program has printed; empty when it is none that we know. */
export const printedCode = (printed: string): string =>
  KINDS.find(([, pattern]) => pattern.test(printed))?.[0][0] ?? '';

export function hostProblem(printed: string, path: string): EngineError {
  const known = KINDS.find(([, pattern]) => pattern.test(printed));
  if (known) return told('failed', known[2], path);
  const last = printed.trim().split('\n').at(-1);
  return last ? told('failed', 'O servidor recusou: %@', last) : told('failed', 'O servidor recusou.');
}

/** Runs an operation on one item of this computer. */
export async function about<T>(path: string, run: () => Promise<T>): Promise<T> {
  try {
    return await run();
  } catch (error) {
    throw localProblem(error, path);
  }
}

/** One item that fails does not hold up the others. */
export async function aboutEach(paths: readonly string[], run: (path: string) => Promise<void>): Promise<void> {
  const failures: unknown[] = [];
  for (const path of paths) await about(path, () => run(path)).catch((error: unknown) => failures.push(error));
  if (failures.length > 0) throw failures[0];
}

/** Why a folder could not be made in another: the folder browser knows these sentences. */
export function folderProblem(code: string, folder: string, errno = 0): EngineError {
  const known: Readonly<Record<string, string>> = {
    EEXIST: TAKEN,
    ENOENT: FOLDER_GONE,
    EACCES: 'Sem permissão para criar pastas em %@.',
    EPERM: 'Sem permissão para criar pastas em %@.',
  };
  if (known[code]) return told('failed', known[code], folder);
  return told('failed', 'Não consegui criar a pasta (erro %@).', String(Math.abs(errno)));
}
