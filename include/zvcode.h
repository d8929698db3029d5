/* Compiled databases: methods as machine code, for those who write a compiler, or a method in C.
 *
 * Code is made for 32-bit PowerPC processors, big-endian, whatever machine the program runs on. It
 * has a processor and up to 256 MB of memory of its own. Vectors, instructions that note overflows
 * and those of a system are missing. Code can't be written to, so a method has no variables but
 * those on its stack and the database's.
 *
 * Arguments come in r3 to r10 and f1 upward, results in r3 or f1. r1 is the stack pointer; whoever
 * calls leaves 56 bytes above it. tests/lang/compiled/make_code makes all this of methods in C.
 *
 * These registers keep their values for all methods: */
#ifndef ZVCODE_H
#define ZVCODE_H

#include <stdint.h>

#include "zvvalue.h"

typedef uint32_t ZvAddress; /* in that memory */

#ifdef __powerpc__
register int16_t* zvCounters __asm__("r13");   /* a word for each entry of the next table */
register ZvAddress* zvRoutines __asm__("r14"); /* below; the methods follow */
register char* zvShared __asm__("r15");        /* the variables of all processes, by offset */
register char* zvProcess __asm__("r16");       /* those of this one, and a ZvCodeProcess */

/* ZV_ROUTINE(kZvMultiply, int32_t, int32_t, int32_t)(6, 7) */
#define ZV_ROUTINE(number, result, ...) ((result(*)(__VA_ARGS__))zvRoutines[number])
#endif

/* A method. `values` has the address of its result, which is undefined or of the type that the
 * method declares, and those of `count` parameters, which are the caller's.
 * Method n stands at kZvRoutineCount + n - 1 in the table, and gets n as `index`. */
typedef void ZvCodeMethod(int32_t index, ZvAddress* values, int32_t count);

/* Values are those of zvvalue.h, but packed, and all addresses have 32 bits. What owns memory has a
 * handle: the address of a word with the address of the bytes. Handles come from the routines
 * alone; elements of arrays and the bytes of BLOBs may be changed in place. */
#pragma pack(push, 2)

typedef struct ZvCodeValue {
  uint8_t type;  /* ZvType */
  uint8_t flags; /* of a variable: see ZvCodeVariable */
  union {
    double real;
    int16_t integer;
    int32_t longint, time;
    int64_t integer64;
    uint8_t boolean;
    ZvDate date;
    struct {
      int16_t length;
      ZvAddress characters;
    } text;
    struct {
      int32_t size;
      ZvAddress data;
    } bytes; /* picture, BLOB */
    struct {
      int32_t count; /* element 0 exists, too */
      ZvAddress elements;
      int16_t current;
    } array;
    ZvAddress pointer; /* of a ZvCodePointer */
    struct {
      uint8_t array, kept; /* type undefined: an array that has not been made yet */
      int16_t slotSize;
    } declared;
    struct {
      int16_t field, table, depth; /* and as many steps of a path */
    } field;
  } as;
} ZvCodeValue;

/* A string variable has its capacity and its text, so a struct like this one for 20 characters. */
#define ZV_STRING(room)       \
  struct {                    \
    uint8_t type, flags;      \
    int16_t capacity;         \
    uint8_t text[(room) + 1]; \
  }

/* A variable, from the compiled code's side: a length of 5, a tag, and an offset or an address. */
typedef struct ZvCodeReference {
  uint8_t length, tag;
  ZvAddress place;
} ZvCodeReference;
enum ZvCodeTag { kZvSharedOffset = 1, kZvVariableAddress = 3, kZvProcessOffset = 7 };

typedef struct ZvCodePointer {
  uint8_t isVariable, scope; /* 0: a field or table, whose numbers stand in place of what follows */
  union {
    ZvCodeReference variable;
    uint8_t name[32];
  } to;
  int32_t element, secondElement; /* -1: none */
} ZvCodePointer;

/* What a command is to work on itself, in place of the address of a value. A field or a table is a
 * value of type kZvField with flags 1. */
typedef struct ZvCodePlace {
  uint8_t zero, one;
  uint8_t kind; /* below */
  uint8_t mark; /* the operator that stands alone, as a star: see kZvCombine */
  ZvAddress variable;
  int32_t element, secondElement; /* -1: none */
} ZvCodePlace;
enum ZvCodePlaceKind {
  kZvPlaceOfVariable = 1,
  kZvMarkAlone = 3,
  kZvMethodAsFormula = 4 /* `variable`: a text with its name. As all methods it loads the records
                            itself that relations lead to; formulas in a line have them */
};

/* At zvProcess. */
typedef struct ZvCodeProcess {
  ZvAddress handle;
  ZvAddress method; /* the name of the running method, for messages; length first */
  int32_t line;
  int32_t stackReserve;
  int32_t kept;
  uint8_t abort;
} ZvCodeProcess;

/* The resources of the database: 'MPPC' 0 is this header, 'MPPC' n the code of the method whose
 * tokens are 'CCZv' n: those of forms come first, then the others, as the text of the database has
 * them. 'CRCM' 0 lists these n in the order of the table, as 16-bit numbers; without it, method n
 * is number n. All methods of the database have code, or none of it is used.
 * 'MPPC' -3, which may be missing, has the first bytes of the variables that all processes share.
 */
typedef struct ZvCodeHeader {
  int32_t routines, methods, lasting; /* kZvRoutineCount; `lasting` ones always stay in memory */
  int32_t processVariables, processSize, processBase;
  ZvAddress processTable;
  int32_t sharedVariables, sharedSize, sharedBase;
  ZvAddress sharedTable, table, counters, program;
  uint32_t flags; /* bit 31: indexes, divisors and lengths of strings are checked */
  uint32_t mark;  /* kZvCodeMark: made by the rules of this file */
} ZvCodeHeader;
#define kZvCodeMark 0x5A764331u

/* 'VART' 0 and 1: the variables of all processes and those of each, sorted by their names in
 * capitals without accents. `offset` leads from the base to the value. With `isCounted`, its number
 * of changes stands in the 4 bytes before it, and a mark of its owner in the top bit of the byte 6
 * before it. None lies on the ZvCodeProcess. */
typedef struct ZvCodeVariable {
  uint8_t name[32];
  int32_t offset;
  uint8_t type, isCounted;
  int16_t size; /* of a string its capacity; of an array of strings its slots */
} ZvCodeVariable;

/* Behind the code of a method, at the end of its resource: */
typedef struct ZvCodeParameters {
  int16_t count;
  int16_t result;  /* each: the type in the high byte, the capacity of a string in the low one;
                      0: any type */
  int16_t further; /* of parameters behind the last one here */
  int16_t parameters[1];
} ZvCodeParameters;
/* then the distance back to that from this word, 16 bits; then the offsets of the pairs of
 * instructions, 32 bits each, whose two halves make an address relative to the pair less 4; then
 * 0xFDFE and their number, 16 bits each. Without pairs the last three words are missing. */

#pragma pack(pop)

/* Routines. "value" is the address of one; the target comes first, then the sources from left to
 * right. Those that only store give 0, or an error of the memory: then the target is as it was. */
enum ZvCodeRoutine {
  kZvCallCommand = 0,     /* (command, count, addresses of the result and the arguments). Their
                             numbers stand in resources/lang. A result of undefined type takes that
                             of the answer, in place of a string a text */
  kZvCompareReals = 1,    /* int (double a, double b): 0 nearly equal, 1 a < b, -1 */
  kZvComparePointers = 2, /* int (value, value): 0 equal, 1 */
  kZvStringToText = 3,    /* (value, value) */
  kZvTextToText = 4,
  kZvStringToString = 5,
  kZvTextToString = 6,
  kZvJoinTextText = 7, /* (value, value, value): at most 32767 characters */
  kZvJoinStringText = 8,
  kZvJoinTextString = 9,
  kZvJoinStringString = 10,
  kZvJoinTextTextAsString = 11,
  kZvJoinStringTextAsString = 12,
  kZvJoinTextStringAsString = 13,
  kZvJoinStringStringAsString = 14,
  kZvCharacterOfString = 15, /* (value, value, int position); 0: the length */
  kZvCharacterOfText = 16,
  kZvMultiply = 17, /* int (int, int) */
  kZvDivide = 18,
  kZvModulo = 19,
  kZvCharactersToString = 20, /* (value, characters with their length) */
  kZvStringToCharacters = 21, /* (characters, value) */
  kZvChangeReal = 22,         /* (int 0 + 2 - 4 * 6 / 22 whole part of /, double, double*) */
  kZvReleaseLocals = 23,      /* (list, frame): 16-bit count and 32-bit offsets of handles, then the
                                 same of arrays */
  kZvMakePointer = 24,        /* (value, a variable or a field, int 256 + scope) */
  kZvFollowPointer = 25,      /* (addresses: value, pointer, index, second index or 0; int write) */
  kZvAssignPointer = 26,      /* (value, value) */
  kZvCompareDates = 27,       /* int (int16_t* or 0, value, value): -1 earlier, 0, 1 */
  kZvMakeElementPointer = 28, /* (value, ZvCodeReference*, index, second index or 0) */
  kZvAssignBytes = 29,        /* (value, value): pictures and BLOBs */
  kZvClearValue = 30,         /* (value) */
  kZvAbort = 31,              /* () */
  kZvSetCharacter = 32,       /* (value, value, int position) */
  kZvCallPlugin = 33,         /* (ZvCodePluginCall*, count) */
  kZvCopyBytes = 34,          /* (value, value) */
  kZvTakeBytes = 35,          /* (value, value), which is empty then */
  kZvClearVariable = 36,      /* (ZvCodeReference*) */
  kZvCheckIndex = 37,         /* int index (int type, int limit, int index) */
  kZvCheckLowerBound = 38,    /* int a (int a, int b) */
  kZvEnterMethod = 39,        /* int (name, int bytes of stack); not 0: return at once */
  kZvNothing = 40,            /* its first argument */
  kZvCompareRealsTwice = 41,  /* int (double a, double b): 0 nearly equal, 1 a > b, -1 */
  kZvDebugBreak = 42,         /* (characters with their length, or 0): into the debug log */
  kZvDisposeHandle = 43,      /* (handle or 0) */
  kZvPower = 44,              /* double (double exponent, double base, double* or 0) */
  kZvConvertNumber = 45,      /* (int mode, from, to): 1 longint to double, 2 back, 3 16 bits to
                                 double, 4 back, 5 the negative double */
  kZvCallCommandAgain = 46,   /* as the first one */
  kZvRoutineCount = 47
};

/* In place of a command: operations on values. Those that compare store 16 bits at the result: 1
 * the first is greater, 0, -1. */
enum ZvCodeOperator {
  kZvReadField = 2049,    /* field, value that receives it */
  kZvWriteField = 2050,   /* field, value */
  kZvCompareTexts = 2051, /* texts and strings; 2053 to 2055 do the same. 0 also where "=" takes an
                             "@" for any text, which "<" and ">" of the language don't */
  kZvOrderOfDates = 2052,
  kZvRepeatText = 2056,  /* text and count, in any order */
  kZvDaysBetween = 2057, /* date, date */
  kZvDateLess = 2058,    /* date, days */
  kZvDatePlus = 2059,
  kZvCombine = 2060,        /* value, value, and the operator itself in place of an address: from 0
                               + - / * < > = # & | ^ <= >=, 16 \ % ^|, 20 >> << ?+ ?- ?? */
  kZvRaiseError = 2061,     /* the code itself */
  kZvBelongsToGroup = 2062, /* the number of the group itself */
  kZvReadByte = 2064,       /* BLOB field, value that receives it, position from 0 */
  kZvWriteByte = 2065       /* BLOB field, value, position */
};

/* A command of a plug-in by its name, and the values that it gets. */
typedef struct ZvCodePluginCall {
  ZvAddress name;      /* length first */
  ZvAddress values[1]; /* of the result or 0, then of the arguments */
} ZvCodePluginCall;

#endif
