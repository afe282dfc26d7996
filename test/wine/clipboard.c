/* Another program's end of the clipboard: `clipboard put FILE` copies a file as the Explorer does, `clipboard get NOTE` writes
   the names of the copied files into a note. */
#include <stdio.h>
#include <wchar.h>
#include <windows.h>
#include <shellapi.h>
#include <shlobj.h>

int wmain(int count, wchar_t **words) {
  if (count < 3 || !OpenClipboard(CreateWindowExW(0, L"STATIC", L"", 0, 0, 0, 0, 0, 0, 0, 0, 0))) return 1;
  if (words[1][0] == L'p') {
    size_t size = (wcslen(words[2]) + 2) * sizeof(wchar_t);
    HGLOBAL memory = GlobalAlloc(GHND, sizeof(DROPFILES) + size);
    DROPFILES *files = GlobalLock(memory);
    files->pFiles = sizeof(DROPFILES);
    files->fWide = TRUE;
    wcscpy((wchar_t *)(files + 1), words[2]);
    GlobalUnlock(memory);
    EmptyClipboard();
    SetClipboardData(CF_HDROP, memory);
  } else {
    HDROP files = GetClipboardData(CF_HDROP);
    FILE *note = _wfopen(words[2], L"w");
    char name[MAX_PATH];
    for (UINT at = 0; files && DragQueryFileA(files, at, name, sizeof name); at++) fprintf(note, "%s\n", name);
    fclose(note);
  }
  CloseClipboard();
  return 0;
}
