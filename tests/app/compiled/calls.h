/* What the methods of this folder have in common. */
#pragma once

/* Lets the methods of this folder call commands and each other: values are built in place, their
   addresses gathered in an array with the result first, and a routine called with the count of
   arguments, which leaves out the result. */
typedef ZvCodeValue Value;

enum {
  kNumberToText = 10,
  kLength = 16,
  kAlert = 41,
  kSelectAllRecords = 47,
  kQueryByFormula = 48,
  kOrderBy = 49,
  kSaveRecord = 53,
  kCreateRecord = 68,
  kRecordsInSelection = 76,
  kRecordsInTable = 83,
  kUseSet = 118,
  kSetErrorMethod = 155,
  kDeclareRealArray = 219,
  kQuery = 277,
  kNewProcess = 317,
  kCurrentProcess = 322,
  kDelayProcess = 323,
  kSetQueryDestination = 396,
  kIsCompiled = 492,
  kAppendToArray = 911
};

#define REAL(number) (&(Value){kZvReal, 0, {.real = (number)}})
/* The empty literal in front admits nothing but a literal, and the 1 taken off is its closing
   zero: TEXT("none") passes 4. */
#define TEXT(characters) TextOf(&(Value){kZvText}, "" characters, sizeof(characters) - 1)

/* Texts come out of strings, whose characters stand in the code. */
static inline Value* TextOf(Value* text, const char* characters, int length) {
  /* Element 0 holds the length, so characters start at 1. The loop checks no limit: length must
     stay within 80. */
  ZV_STRING(80) string = {kZvString, 0, 80, {length}};
  for (int i = 0; i < length; ++i) string.text[i + 1] = characters[i];
  ZV_ROUTINE(kZvStringToText, int32_t, Value*, void*)(text, &string);
  return text;
}

/* result := command(arguments); 0: nobody wants the result */
#define COMMAND(command, result, ...)                          \
  do {                                                         \
    void* given[] = {(result), ##__VA_ARGS__};                 \
    ZV_ROUTINE(kZvCallCommand, void, int32_t, int32_t, void**) \
    (command, sizeof given / sizeof *given - 1, given);        \
  } while (0)
/* Methods stand behind the routines in one table and count from 1: method 14 is at kZvRoutineCount
   + 13. */
#define METHOD(method, result, ...)                                                 \
  do {                                                                              \
    void* given[] = {(result), ##__VA_ARGS__};                                      \
    ((void (*)(int32_t, void**, int32_t))zvRoutines[kZvRoutineCount + (method)-1])( \
        method, given, sizeof given / sizeof *given - 1);                           \
  } while (0)
#define VARIABLE(variable) \
  (&(ZvCodePlace){0, 1, kZvPlaceOfVariable, 0, (ZvAddress)(variable), -1, -1})
#define RELEASE(value) ZV_ROUTINE(kZvClearValue, void, Value*)(value)

#define PARAMETER(n) ((Value*)values[n])
