#include "objs/base/tuvo_log.h"
#include "objs/base/tuvo_utils.h"

// The file lies in the program as it stands, with a zero behind it.
asm(R"(
    .section .rodata
legal_notice:
    .incbin "LEGAL.txt"
    .byte 0
    .previous
)");
extern "C" const char legal_notice[];

void UtilsPrintLegal() { LogPrint("%s", legal_notice); }
