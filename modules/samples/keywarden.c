/* A password module of version 3 that says "A", "B" and "C" and then gives up. */
#include "zvpassword.h"

static const char kMessages[] = "ABC";
static int gNext;

/* For tests: messages that the program has not released yet. */
ZV_EXPORT int32_t SampleOpenMessages;
int32_t SampleOpenMessages;

static void GiveMessage(KeywardenBlock* block) {
  if (!kMessages[gNext]) return;
  block->outData = &kMessages[gNext++];
  block->outLength = 1;
  ++SampleOpenMessages;
}

ZV_EXPORT int32_t ZvFragmentMain(KeywardenBlock* block);
int32_t ZvFragmentMain(KeywardenBlock* block) {
  switch (block->selector) {
    case kKeywardenOpen:
      SampleOpenMessages = 0;
      block->version = 3;
      break;
    case kKeywardenFirstMessage:
      gNext = 0;
      GiveMessage(block);
      break;
    case kKeywardenReleaseMessage: --SampleOpenMessages; break;
    case kKeywardenNextMessage: GiveMessage(block); break;
  }
  return 0;
}
