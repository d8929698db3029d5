/* Values of the language as the interpreter holds them and plug-ins get them. */
#ifndef ZVVALUE_H
#define ZVVALUE_H

#include <string.h>

#include "zvmodule.h"

enum ZvType {
  kZvAlpha = 0,
  kZvReal = 1,
  kZvText = 2,
  kZvField = 3,
  kZvDate = 4,
  kZvUndefined = 5,
  kZvBoolean = 6,
  kZvSubtable = 7,
  kZvInteger = 8,
  kZvLongint = 9,
  kZvPicture = 10,
  kZvTime = 11,
  kZvArray2D = 13, /* its elements are ZvRow */
  kZvRealArray = 14,
  kZvIntegerArray = 15,
  kZvLongintArray = 16,
  kZvDateArray = 17,
  kZvTextArray = 18,    /* ZvText */
  kZvPictureArray = 19, /* ZvHandle, null allowed */
  kZvPointerArray = 20, /* ZvPointer */
  kZvStringArray = 21,  /* a 16-bit slot size, then slots with length-prefixed strings */
  kZvBooleanArray = 22, /* a bit each, lowest first */
  kZvPointer = 23,
  kZvString = 24,
  kZvInteger64 = 25,
  kZvInteger64Array = 26,
  kZvBlob = 30,
  kZvBlobArray = 31, /* ZvHandle, null allowed */
  kZvTimeArray = 32
};

typedef struct ZvDate {
  int16_t day, month, year;
} ZvDate;

/* Characters without length byte or end mark; the handle may be null when the length is 0. */
typedef struct ZvText {
  int16_t length;
  ZvHandle characters;
} ZvText;

typedef struct ZvBytes {
  int32_t size;
  ZvHandle data;
} ZvBytes;

/* Elements 1 to count, and element 0, which always exists. */
typedef struct ZvArray {
  int32_t count;
  int32_t current; /* the selected element, 0 for none */
  ZvHandle elements;
} ZvArray;

/* A field, or a table when the field is 0; the path leads to a field of a subtable. */
typedef struct ZvFieldReference {
  int16_t field, table, depth;
  int16_t path[5];
} ZvFieldReference;

/* What a pointer points at. All zero: nothing. */
typedef struct ZvPointer {
  uint8_t isVariable;
  uint8_t scope;    /* 0 local, 1 process, 2 interprocess */
  uint8_t name[32]; /* length-prefixed */
  int32_t element;  /* -1: the variable itself */
  int32_t call;     /* the method call that a local variable belongs to, 0: the running one */
  ZvFieldReference field;
} ZvPointer;

typedef struct ZvValue {
  uint8_t type; /* ZvType */
  uint8_t flags;
  union {
    double real;
    ZvText text;
    ZvFieldReference field;
    ZvDate date;
    uint8_t boolean;
    void* subtable;
    int16_t integer;
    int32_t longint;
    int32_t time; /* seconds */
    int64_t integer64;
    ZvBytes bytes; /* picture, BLOB */
    ZvArray array;
    ZvHandle pointer; /* of a ZvPointer; null points at nothing */
    struct {
      uint8_t array; /* ZvType of an array that compiled code has declared, not yet made */
      uint8_t kept;
      int16_t slotSize;
    } declared; /* type undefined */
    uint8_t alpha[256];
    struct {
      int16_t capacity;
      uint8_t text[256];
    } string;
  };
} ZvValue;

/* A row of a two-dimensional array: a ZvValue cut off where only strings are longer. */
typedef struct ZvRow {
  uint8_t type, flags;
  int64_t payload[2];
} ZvRow;

/* Extended reals: sign and exponent first, then the mantissa with its leading bit. This machine's
 * long double is the same number with its 10 bytes in the other order. */
static inline void ZvExtendedFromReal(uint8_t extended[10], double real) {
  const long double wide = real;
  uint8_t bytes[sizeof wide];
  memcpy(bytes, &wide, sizeof wide);
  for (int i = 0; i < 10; ++i) extended[i] = bytes[9 - i];
}

static inline double ZvRealFromExtended(const uint8_t extended[10]) {
  long double wide = 0;
  uint8_t bytes[sizeof wide] = {0};
  for (int i = 0; i < 10; ++i) bytes[i] = extended[9 - i];
  memcpy(&wide, bytes, sizeof wide);
  return (double)wide;
}

#endif
