// Windows' own functions, as far as the desktop needs them. Handles and addresses are numbers, structures are bytes.
import { load, proto, register } from 'koffi';

/**
 * Loaded as soon as the module is imported, so importing it on a system without these libraries
 * throws.
 */
const user = load('user32.dll');
const shell = load('shell32.dll');
const kernel = load('kernel32.dll');
const sessions = load('wtsapi32.dll');
const objects = load('ole32.dll');
const drawings = load('gdi32.dll');
const rights = load('advapi32.dll');
const versions = load('version.dll');

export const createWindow = user.func(
  'int64 CreateWindowExW(uint32 look, str16 kind, str16 title, uint32 style, int x, int y, int width, int height, int64 parent, int64 menu, int64 program, int64 data)',
);
/**
 * Gives the value that stood there before, so 0 can mean a failure or an earlier 0. The 64-bit
 * user32 alone exports this name.
 */
export const setWindowValue = user.func('int64 SetWindowLongPtrW(int64 window, int which, int64 value)');
export const usualAnswer = user.func('int64 DefWindowProcW(int64 window, uint32 message, int64 word, int64 long)');
/**
 * Does not wait: 0 says that no message is there.
 */
export const peekMessage = user.func(
  'int PeekMessageW(_Out_ uint8_t *message, int64 window, uint32 first, uint32 last, uint32 remove)',
);
export const dispatchMessage = user.func('int64 DispatchMessageW(uint8_t *message)');
export const postMessage = user.func('int PostMessageW(int64 window, uint32 message, int64 word, int64 long)');
export const messageNamed = user.func('uint32 RegisterWindowMessageW(str16 name)');
/**
 * Walks through windows: `after` is the one found last, 0 to begin, and an answer of 0 ends the
 * walk. Null for the kind or title matches any.
 */
export const nextWindow = user.func('int64 FindWindowExW(int64 parent, int64 after, str16 kind, str16 title)');
export const isVisible = user.func('int IsWindowVisible(int64 window)');
/**
 * The answer is the window's thread; the process goes into the 4 bytes of the buffer, which
 * `processOf` reads.
 */
export const processOfWindow = user.func('uint32 GetWindowThreadProcessId(int64 window, _Out_ uint8_t *process)');
export const showWindow = user.func('int ShowWindow(int64 window, int how)');
export const toFront = user.func('int SetForegroundWindow(int64 window)');
export const frontWindow = user.func('int64 GetForegroundWindow()');
/**
 * The structure must hold its own length in its first 4 bytes before the call, hence `_Inout_`.
 * Thread 0 means the one in front.
 */
export const keyboardFocus = user.func('int GetGUIThreadInfo(uint32 thread, _Inout_ uint8_t *info)');
/**
 * Size and answer count characters, not bytes: a buffer of 512 bytes is passed as 256, and an
 * answer of 4 covers 8 bytes.
 */
export const kindOf = user.func('int GetClassNameW(int64 window, _Out_ uint8_t *name, int size)');
export const styleOf = user.func('int32 GetWindowLongW(int64 window, int which)');
/**
 * 0 means that the window failed to answer in time, in milliseconds. What it did answer goes into
 * `answer`, so the two must be looked at separately.
 */
export const askWindow = user.func(
  'int64 SendMessageTimeoutW(int64 window, uint32 message, int64 word, _Out_ uint8_t *text, uint32 how, uint32 time, _Out_ uint8_t *answer)',
);
export const beep = user.func('int MessageBeep(uint32 kind)');

/**
 * Waits until a message comes. It gives 0 for the message to quit but -1 for an error, so a loop
 * that tests for non-zero would run on after errors.
 */
export const nextMessage = user.func(
  'int GetMessageW(_Out_ uint8_t *message, int64 window, uint32 first, uint32 last)',
);
export const wakeEvery = user.func('int64 SetTimer(int64 window, int64 name, uint32 time, int64 unused)');
export const hearOfInput = user.func('int RegisterRawInputDevices(uint8_t *devices, uint32 count, uint32 size)');
/**
 * With null for `to` it just writes the size needed. A failure is -1, which as a uint32 reads
 * 4294967295.
 */
export const readInput = user.func(
  'uint32 GetRawInputData(int64 input, uint32 what, _Out_ uint8_t *to, _Inout_ uint8_t *size, uint32 head)',
);
/**
 * The highest bit tells that the key is down, so as an int16 the value is then negative.
 */
export const keyState = user.func('int16 GetAsyncKeyState(int key)');
export const keyPlace = user.func('uint32 MapVirtualKeyW(uint32 key, uint32 how)');
/**
 * `size` is that of one event, not of them all. The answer is how many were put in, which may be
 * fewer than `count`.
 */
export const sendInput = user.func('uint32 SendInput(uint32 count, uint8_t *events, int size)');
/**
 * Belongs to the thread that calls it, which must also be the one to let the key go. 0 comes back
 * if the combination is already taken.
 */
export const holdKey = user.func('int RegisterHotKey(int64 window, int name, uint32 with, uint32 key)');
export const letKeyGo = user.func('int UnregisterHotKey(int64 window, int name)');

export const pointerPlace = user.func('int GetCursorPos(_Out_ uint8_t *point)');
export const createMenu = user.func('int64 CreatePopupMenu()');
export const addToMenu = user.func('int AppendMenuW(int64 menu, uint32 look, int64 entry, str16 label)');
/**
 * When told to return the choice, it gives the entry's number, or 0 if nothing was chosen; entries
 * therefore need numbers from 1.
 */
export const askMenu = user.func(
  'int TrackPopupMenu(int64 menu, uint32 how, int x, int y, int unused, int64 window, int64 area)',
);
export const destroyMenu = user.func('int DestroyMenu(int64 menu)');
export const createIcon = user.func(
  'int64 CreateIconFromResourceEx(uint8_t *bytes, uint32 size, int isIcon, uint32 version, int width, int height, uint32 how)',
);
export const destroyIcon = user.func('int DestroyIcon(int64 icon)');

export const screenOf = user.func('int64 MonitorFromWindow(int64 window, uint32 otherwise)');
export const readScreen = user.func('int GetMonitorInfoW(int64 screen, _Inout_ uint8_t *info)');
/**
 * Holds for the calling thread alone and gives the earlier setting, with which it can be put back.
 */
export const sizesOfThread = user.func('int64 SetThreadDpiAwarenessContext(int64 sizes)');
export const draw = user.func(
  'int UpdateLayeredWindow(int64 window, int64 screen, uint8_t *place, uint8_t *size, int64 drawing, uint8_t *from, uint32 key, uint8_t *blend, uint32 how)',
);
export const createDrawing = drawings.func('int64 CreateCompatibleDC(int64 like)');
/**
 * Writes the address of the pixels' memory into `place`. That address is good until `deletePixels`
 * frees the bitmap.
 */
export const createPixels = drawings.func(
  'int64 CreateDIBSection(int64 drawing, uint8_t *head, uint32 colours, _Out_ uint8_t *place, int64 file, uint32 from)',
);
/**
 * Gives what was selected before. That has to be selected again before the pixels are deleted, as
 * a bitmap still in use by a drawing cannot be.
 */
export const drawInto = drawings.func('int64 SelectObject(int64 drawing, int64 pixels)');
export const deletePixels = drawings.func('int DeleteObject(int64 pixels)');
export const deleteDrawing = drawings.func('int DeleteDC(int64 drawing)');

/**
 * Fails with 0 while another window has the clipboard open. Each success needs a `closeClipboard`,
 * or other programs stay locked out.
 */
export const openClipboard = user.func('int OpenClipboard(int64 window)');
export const closeClipboard = user.func('int CloseClipboard()');
export const emptyClipboard = user.func('int EmptyClipboard()');
/**
 * The memory still belongs to the clipboard: copy from it before closing, and do not free it.
 */
export const clipboardData = user.func('int64 GetClipboardData(uint32 format)');
/**
 * After a success the memory belongs to the system and must not be freed or written to; after a
 * failure it is still the caller's.
 */
export const setClipboardData = user.func('int64 SetClipboardData(uint32 format, int64 memory)');
/**
 * 0 asks for the first format, and 0 comes back after the last. The clipboard must be open.
 */
export const nextFormat = user.func('uint32 EnumClipboardFormats(uint32 after)');
export const clipboardUser = user.func('int64 GetOpenClipboardWindow()');
export const formatNamed = user.func('uint32 RegisterClipboardFormatW(str16 name)');

export const allocate = kernel.func('int64 GlobalAlloc(uint32 how, int64 size)');
/**
 * May be more than was asked for, so text can have leftover bytes after its closing zero.
 */
export const sizeOf = kernel.func('int64 GlobalSize(int64 memory)');
export const lock = kernel.func('int64 GlobalLock(int64 memory)');
export const unlock = kernel.func('int GlobalUnlock(int64 memory)');
/**
 * A constant that stands for the calling process, so one call is enough and it needs no closing.
 */
const self = kernel.func('int64 GetCurrentProcess()')();
const readMemory = kernel.func(
  'int ReadProcessMemory(int64 process, int64 from, _Out_ uint8_t *to, int64 size, int64 unused)',
);
const writeMemory = kernel.func(
  'int WriteProcessMemory(int64 process, int64 to, uint8_t *from, int64 size, int64 unused)',
);
/**
 * Copies as many bytes as `to` is long, so the caller sizes the buffer first. Going through the
 * system makes a bad address an answer of 0 instead of a crash.
 */
export const read = (from: number, to: Uint8Array): number => readMemory(self, from, to, to.length, 0);
export const write = (to: number, from: Uint8Array): number => writeMemory(self, to, from, from.length, 0);
export const thisProcess = kernel.func('uint32 GetCurrentProcessId()');
/**
 * 0 if the process is gone or refuses this access. Any other handle must go to `closeHandle`, as
 * `withProcess` sees to.
 */
export const openProcess = kernel.func('int64 OpenProcess(uint32 access, int inherits, uint32 process)');
export const fileOf = kernel.func(
  'int QueryFullProcessImageNameW(int64 process, uint32 how, _Out_ uint8_t *name, _Inout_ uint8_t *size)',
);
export const closeHandle = kernel.func('int CloseHandle(int64 handle)');
export const keepAwake = kernel.func('uint32 SetThreadExecutionState(uint32 state)');

export const openToken = rights.func('int OpenProcessToken(int64 process, uint32 access, _Out_ uint8_t *token)');
export const readToken = rights.func(
  'int GetTokenInformation(int64 token, int what, _Out_ uint8_t *info, uint32 size, _Out_ uint8_t *length)',
);
/**
 * 0 for a file without a description; `nameOf` then falls back on the file's name.
 */
export const sizeOfDescription = versions.func('uint32 GetFileVersionInfoSizeW(str16 file, int64 unused)');
export const readDescription = versions.func(
  'int GetFileVersionInfoW(str16 file, uint32 unused, uint32 size, _Out_ uint8_t *info)',
);

export const trayIcon = shell.func('int Shell_NotifyIconW(uint32 what, uint8_t *icon)');
/**
 * Not a real handle: values above 32 mean success, the others are errors.
 */
export const openWith = shell.func(
  'int64 ShellExecuteW(int64 window, str16 verb, str16 target, str16 words, str16 folder, int how)',
);
export const hearOfSession = sessions.func('int WTSRegisterSessionNotification(int64 window, uint32 which)');

/**
 * Needed on each thread before it calls `createObject`. Negative answers are failures; 1 says that
 * the thread was already prepared.
 */
export const prepareObjects = objects.func('int32 CoInitializeEx(int64 unused, uint32 how)');
export const createObject = objects.func(
  'int32 CoCreateInstance(uint8_t *name, int64 outer, uint32 where, uint8_t *table, _Out_ uint8_t *object)',
);
/**
 * Methods of an object, which no library exports by name: they are called at addresses from the
 * object's own table, with the object as first argument. `begin` has to come before `setOverlay`.
 */
export const taskbarFunctions = {
  begin: proto('int32 HrInit(int64 taskbar)'),
  setOverlay: proto('int32 SetOverlayIcon(int64 taskbar, int64 window, int64 icon, str16 label)'),
};

// Gives the signature the name by which `register` finds it below.
proto('int64 Answer(int64 window, uint32 message, int64 word, int64 long)');
/**
 * The address that Windows calls for a window's messages. It stays valid until it is unregistered
 * with koffi.
 */
export const answering = (answer: (...values: number[]) => number): bigint => register(answer, 'Answer *');
