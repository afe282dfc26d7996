// The programs in the terminals of a computer that runs Windows, as `ps` tells of them elsewhere.
import { load } from 'koffi';
import { isPrompting, plainLine, type Process } from '../sessions/agent-process.ts';

const kernel = load('kernel32.dll');
const system = load('ntdll.dll');
const snapshot = kernel.func('int64 CreateToolhelp32Snapshot(uint32 what, uint32 process)');
const first = kernel.func('int Process32FirstW(int64 snapshot, _Inout_ uint8_t *entry)');
const next = kernel.func('int Process32NextW(int64 snapshot, _Inout_ uint8_t *entry)');
const open = kernel.func('int64 OpenProcess(uint32 access, int inherited, uint32 process)');
const close = kernel.func('int CloseHandle(int64 handle)');
const times = kernel.func(
  'int GetProcessTimes(int64 process, _Out_ uint8_t *began, _Out_ uint8_t *ended, _Out_ uint8_t *inside, _Out_ uint8_t *own)',
);
const read = kernel.func(
  'int ReadProcessMemory(int64 process, int64 from, _Out_ uint8_t *to, int64 size, int64 unused)',
);
const query = system.func(
  'int32 NtQueryInformationProcess(int64 process, int what, _Out_ uint8_t *answer, uint32 size, _Out_ uint8_t *used)',
);

const PROCESSES = 2;
const ENTRY_SIZE = 568;
const READABLE = 0x410;
/** Each process knows where it keeps what it was started with, and there stands its command line. */
const [OWN_PLACE, STARTED_WITH, COMMAND_LINE] = [8, 0x20, 0x70] as const;
/** From 1601, by which Windows counts, to 1970. */
const EPOCH = 11_644_473_600;

function* all(): Generator<{ pid: number; parent: number }> {
  const list = snapshot(PROCESSES, 0);
  const entry = Buffer.alloc(ENTRY_SIZE);
  entry.writeUInt32LE(ENTRY_SIZE);
  for (let isThere = first(list, entry); isThere; isThere = next(list, entry)) {
    yield { pid: entry.readUInt32LE(8), parent: entry.readUInt32LE(32) };
  }
  close(list);
}

function commandLine(process: number): string | null {
  const at = (place: number, size: number): Buffer => {
    const bytes = Buffer.alloc(size);
    return read(process, place, bytes, size, 0) ? bytes : Buffer.alloc(size);
  };
  const facts = Buffer.alloc(48);
  if (query(process, 0, facts, facts.length, Buffer.alloc(4)) < 0) return null;
  const own = Number(facts.readBigUInt64LE(OWN_PLACE));
  const start = Number(at(own + STARTED_WITH, 8).readBigUInt64LE());
  const line = at(start + COMMAND_LINE, 16);
  return at(Number(line.readBigUInt64LE(8)), line.readUInt16LE()).toString('utf16le');
}

function about(pid: number): { args: string; age: number } | null {
  const process = open(READABLE, 0, pid);
  if (!process) return null;
  try {
    const line = commandLine(process);
    if (!line) return null;
    const [began, unused] = [Buffer.alloc(8), Buffer.alloc(8)];
    times(process, began, unused, unused, unused);
    return { args: plainLine(line), age: Date.now() / 1000 - (Number(began.readBigUInt64LE()) / 1e7 - EPOCH) };
  } finally {
    close(process);
  }
}

/** Those of each terminal, by the process that began in it. */
export function terminalProcesses(roots: readonly number[]): Process[] {
  const children = new Map<number, number[]>();
  for (const { pid, parent } of all()) if (pid !== parent) children.set(parent, [...(children.get(parent) ?? []), pid]);
  const found: Process[] = [];
  const add = (pid: number, parent: number, tty: string): void => {
    const known = about(pid);
    const own = children.get(pid) ?? [];
    // a shell gives the keyboard to what it has started
    const foreground = known !== null && !(own.length > 0 && isPrompting({ args: known.args }));
    if (known) found.push({ pid, parent, tty, foreground, ...known });
    for (const child of own) add(child, pid, tty);
  };
  for (const root of roots) add(root, 0, String(root));
  return found;
}
