// 12 any ()
#include "calls.h"

// Runs the other methods in turn and notes their numbers as records such as "Average: 4.5". Fill
// must come before AverageOfList, which sets the total that Double then turns from 22.5 into 45.
// Both helpers release the text they are given, so each call makes a new one.
static void NoteNumber(Value* text, double number) {
  Value described = {kZvText};
  METHOD(kDescribe, &described, text, REAL(number));
  METHOD(kNote, 0, &described);
  RELEASE(&described);
  RELEASE(text);
}

static void Start(Value* name, double number) {
  Value* const method = TEXT("Worker");
  COMMAND(kNewProcess, 0, method, REAL(0), name, REAL(number));
  RELEASE(method);
  RELEASE(name);
}

void Startup(int32_t index, ZvAddress* values, int32_t count) {
  Value average = {kZvReal}, process = {kZvReal}, *const trouble = TEXT("Trouble");
  COMMAND(kSetErrorMethod, 0, trouble);
  METHOD(kFill, 0, REAL(5));
  METHOD(kAverageOfList, &average);
  NoteNumber(TEXT("Average"), average.as.real);
  Value pointer = {kZvPointer};
  ZV_ROUTINE(kZvMakePointer, void, Value*, Value*, int32_t)(&pointer, &vTotal, 256 + 1);
  METHOD(kDouble, 0, &pointer);
  NoteNumber(TEXT("Total"), vTotal.as.real);
  Start(TEXT("One"), 1);
  Start(TEXT("Two"), 2);
  // One worker runs here beside the two new processes. The sum is read only when vDone has reached
  // 3.
  METHOD(kWorker, 0, REAL(3));
  COMMAND(kCurrentProcess, &process);
  while (vDone.as.longint < 3) COMMAND(kDelayProcess, 0, &process, REAL(1));
  NoteNumber(TEXT("Sum"), vSum.as.real);
  METHOD(kCountOnes, &average);
  NoteNumber(TEXT("Found"), average.as.real);
  METHOD(kFail, 0);
  NoteNumber(TEXT("Error"), vError.as.real);
  RELEASE(&pointer);
  RELEASE(trouble);
}
