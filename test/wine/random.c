/* Stands in for bcryptprimitives.dll, which Wine 8 lacks and libraries need for their random numbers. */
#include <windows.h>
#include <ntsecapi.h>

__declspec(dllexport) BOOL ProcessPrng(BYTE *bytes, SIZE_T size) { return RtlGenRandom(bytes, size); }
