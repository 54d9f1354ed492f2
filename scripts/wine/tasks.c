/*
 * Stands in for two programs of Windows that Wine leaves unfinished; which one, its own name says.
 *   tasklist.exe /FI "PID eq N"       lists one process, or all
 *   taskkill.exe [/T] /F /PID N       ends a process, or its tree
 */
#include <windows.h> /* before the others, which build on it */

#include <stdio.h>
#include <tlhelp32.h>

static PROCESSENTRY32W process[4096];
static int count;

static int end(DWORD id) {
  HANDLE handle = OpenProcess(PROCESS_TERMINATE, 0, id);
  return handle && TerminateProcess(handle, 1);
}

static int end_tree(DWORD id) {
  for (int i = 0; i < count; i++)
    if (process[i].th32ParentProcessID == id) end_tree(process[i].th32ProcessID);
  return end(id);
}

int wmain(int argc, wchar_t **argv) {
  wchar_t self[MAX_PATH];
  GetModuleFileNameW(0, self, MAX_PATH);
  int lists = wcsstr(self, L"tasklist") != 0, tree = 0, found = 0;
  DWORD id = 0;
  for (int i = 1; i < argc; i++) {
    if (!_wcsicmp(argv[i], L"/T")) tree = 1;
    if (!_wcsicmp(argv[i], L"/PID") && i + 1 < argc) id = _wtoi(argv[i + 1]);
    if (!wcsncmp(argv[i], L"PID eq ", 7)) id = _wtoi(argv[i] + 7);
  }

  HANDLE snapshot = CreateToolhelp32Snapshot(TH32CS_SNAPPROCESS, 0);
  process[0].dwSize = sizeof *process;
  for (int more = Process32FirstW(snapshot, process); more && count < 4095;) {
    process[++count].dwSize = sizeof *process;
    more = Process32NextW(snapshot, process + count);
  }

  for (int i = 0; i < count; i++) {
    if (id && process[i].th32ProcessID != id) continue;
    found = 1;
    if (lists)
      printf("\"%ls\",\"%lu\",\"Console\",\"1\",\"9,999 K\"\r\n", process[i].szExeFile,
             process[i].th32ProcessID);
  }
  if (lists) {
    if (!found) puts("INFO: No tasks are running which match the specified criteria.");
    return 0;
  }
  if (!id || !found) return 128;
  return !(tree ? end_tree(id) : end(id));
}
