// Which names a new file or folder may have on its machine.
import { say, type Said } from './said.ts';

const DEVICE = /^(CON|PRN|AUX|NUL|(COM|LPT)[0-9¹²³])$/;
const LONGEST = 255;

/** Names that Windows gives to devices, whatever follows their first dot. */
export const isReservedName = (name: string): boolean => DEVICE.test(name.split('.', 1)[0]!.trim().toUpperCase());

/** UTF-8 takes up to three bytes for one unit, and four for a pair. */
function byteLength(text: string): number {
  let bytes = 0;
  for (const character of text) {
    const code = character.codePointAt(0)!;
    bytes += code < 0x80 ? 1 : code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
  }
  return bytes;
}

/** The first thing that is wrong with the name, for the person; null when it is fine. */
export function nameProblem(name: string, isWindows: boolean): Said | null {
  if (name.trim() === '') return say('Digite um nome.');
  if (name === '.' || name === '..') return say('Esse nome não pode ser usado.');
  if (isWindows && /[\\/:*?"<>|]/.test(name)) {
    return say('O nome não pode ter nenhum destes caracteres: \\ / : * ? " < > |');
  }
  if (name.includes('/')) return say('O nome não pode ter “/”.');
  if ((isWindows ? /[\x00-\x1f]/ : /[\0\n\r]/).test(name)) return say('O nome não pode ter caracteres de controle.');
  if (isWindows && /[. ]$/.test(name)) return say('No Windows, o nome não pode terminar com ponto ou espaço.');
  if (isWindows && isReservedName(name)) return say('“%@” é um nome reservado do Windows.', name);
  if ((isWindows ? name.length : byteLength(name)) > LONGEST) return say('O nome é longo demais (até 255 caracteres).');
  return null;
}
