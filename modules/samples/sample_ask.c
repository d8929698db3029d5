/*
 * Turns a line of name=value pairs into a HostCallBlock, calls one service of the host with it and
 * writes as text which fields the call has changed. One table of names, kinds and offsets drives
 * both directions, so a field in the answer has the name and form it has in a request. The filled
 * block is kept as it was and the host gets a copy, because comparing the two afterwards is how
 * changes are found. Describing forms leaves that path: its answer is a chain of handles, which
 * TakeForms reads and releases.
 */
#include "sample_ask.h"

#include <stddef.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "zvcalls.h"
#include "zvservices.h"

enum Kind { kByte, kShort, kNumber, kReal, kText, kHandle };

typedef struct Field {
  const char* name;
  enum Kind kind;
  size_t place, room; /* room: of a text, with its length byte */
} Field;

/* The member's own name becomes the text that requests use, so the two can't drift apart. */
#define FIELD(name, kind) \
  { #name, kind, offsetof(HostCallBlock, name), 0 }
/* The order here is the order of the fields in an answer. The rooms are the length byte plus 255
   characters for "text" and plus 80 for "name". */
static const Field kFields[] = {
    FIELD(shortArg1, kShort),
    FIELD(shortArg2, kShort),
    FIELD(longArg0, kNumber),
    FIELD(flag1, kByte),
    FIELD(flag2, kByte),
    {"text", kText, offsetof(HostCallBlock, text), 256},
    FIELD(handle, kHandle),
    FIELD(error, kShort),
    FIELD(long1, kNumber),
    FIELD(long2, kNumber),
    FIELD(long3, kNumber),
    FIELD(long4, kNumber),
    FIELD(real, kReal),
    FIELD(dateDay, kShort),
    FIELD(dateMonth, kShort),
    FIELD(dateYear, kShort),
    FIELD(long5, kNumber),
    FIELD(shortArg3, kShort),
    {"name", kText, offsetof(HostCallBlock, name), 81},
    FIELD(valueHandle, kHandle),
};
enum { kFieldCount = sizeof kFields / sizeof *kFields };

/* Services of reports know them by numbers, and 522 answers its text in long1. */
static enum Kind KindOf(const Field* field, int32_t selector) {
  if (selector == kZvRunReport && field->place == offsetof(HostCallBlock, long1)) return kHandle;
  const int isOfReport = selector == kZvMakeReport || selector == kZvOpenReport ||
                         selector == kZvDisposeOfReport || selector == kZvAddReportColumn ||
                         selector == kZvSetReportProperty || selector == kZvRunReport;
  return isOfReport && field->place == offsetof(HostCallBlock, handle) ? kNumber : field->kind;
}

static void* At(HostCallBlock* block, const Field* field) { return (char*)block + field->place; }

/* The handle gets no zero byte at its end, so readers must go by its size. Answers 0 if there is
   no memory. */
static intptr_t HandleWith(const char* text, size_t length) {
  ZvHandle handle = NewHandle((int32_t)length);
  if (handle) memcpy(*handle, text, length);
  return (intptr_t)handle;
}

static void Fill(HostCallBlock* block, const Field* field, enum Kind kind, const char* value,
                 size_t length) {
  void* place = At(block, field);
  /* strtoll stops at the blank or apostrophe behind the digits, so the value needs no end of its
     own. Text that is no number gives 0. */
  const long long number = strtoll(value, NULL, 10);
  switch (kind) {
    case kByte: *(uint8_t*)place = (uint8_t)number; break;
    case kShort: *(int16_t*)place = (int16_t)number; break;
    case kNumber: *(intptr_t*)place = (intptr_t)number; break;
    case kReal: *(double*)place = strtod(value, NULL); break;
    case kHandle:
      *(intptr_t*)place = HandleWith(value, length);
      /* The table has no entry for valueLength; it can only come from here, together with its
         handle. */
      if (field->place == offsetof(HostCallBlock, valueHandle))
        block->valueLength = (int16_t)length;
      break;
    case kText:
      /* The length byte has to count what is really copied: 100 characters for "name" become 80. */
      if (length >= field->room) length = field->room - 1;
      *(uint8_t*)place = (uint8_t)length;
      memcpy((char*)place + 1, value, length);
      break;
  }
}

/* Values end at a blank, or where the apostrophe comes again that they begin with. */
static void FillAll(HostCallBlock* block, int32_t selector, const char* request) {
  while (*request) {
    request += strspn(request, " ");
    const size_t name = strcspn(request, "=");
    /* Without a further "=" there is no pair left, which also ends the loop after trailing blanks. */
    if (!request[name]) return;
    const char* value = request + name + 1;
    const int isQuoted = *value == '\'';
    value += isQuoted;
    const size_t length = strcspn(value, isQuoted ? "'" : " ");
    /* A name that is not in the table is passed over without a word, and its value with it. */
    for (int i = 0; i < kFieldCount; ++i)
      if (strlen(kFields[i].name) == name && memcmp(kFields[i].name, request, name) == 0)
        Fill(block, &kFields[i], KindOf(&kFields[i], selector), value, length);
    /* Steps over the closing apostrophe only if there is one; otherwise the value has reached the
       zero byte, and the loop must not go past it. */
    request = value + length + (isQuoted && value[length]);
  }
}

/* Answers what snprintf does, the length the text would need, even if it was cut to the room.
   ShowChanges relies on this to notice that the room is used up. */
static int Show(HostCallBlock* block, const Field* field, enum Kind kind, char* text, size_t room) {
  const void* place = At(block, field);
  const char* name = field->name;
  switch (kind) {
    case kByte: return snprintf(text, room, "%s=%d ", name, *(const uint8_t*)place);
    case kShort: return snprintf(text, room, "%s=%d ", name, *(const int16_t*)place);
    case kNumber: return snprintf(text, room, "%s=%lld ", name, (long long)*(const intptr_t*)place);
    case kReal: return snprintf(text, room, "%s=%g ", name, *(const double*)place);
    case kText:
      return snprintf(text, room, "%s='%.*s' ", name, *(const uint8_t*)place,
                      (const char*)place + 1);
    case kHandle: {
      ZvHandle handle = (ZvHandle) * (const intptr_t*)place;
      return snprintf(text, room, "%s='%.*s' ", name, handle ? GetHandleSize(handle) : 0,
                      handle ? *handle : "");
    }
  }
  return 0;
}

static int HasChanged(const HostCallBlock* before, const HostCallBlock* after, const Field* field) {
  /* Indexed by enum Kind, so both must keep the same order. The 0 stands where kText is, whose
     size is worked out below. */
  static const size_t kSizes[] = {1, 2, sizeof(intptr_t), sizeof(double), 0, sizeof(intptr_t)};
  const char *first = (const char*)before + field->place,
             *second = (const char*)after + field->place;
  /* Characters behind the length of the new text don't count. If the lengths differ, the first
     byte already does. Handles are compared as values, so one whose contents changed in place is
     not reported. */
  const size_t size = field->kind == kText ? (size_t)(uint8_t)*second + 1 : kSizes[field->kind];
  return memcmp(first, second, size) != 0;
}

/* Answers the length of the text. */
static size_t ShowChanges(const HostCallBlock* before, HostCallBlock* after, int32_t selector,
                          char* text, size_t room) {
  size_t used = 0;
  for (int i = 0; i < kFieldCount && used < room; ++i)
    if (HasChanged(before, after, &kFields[i]))
      used +=
          (size_t)Show(after, &kFields[i], KindOf(&kFields[i], selector), text + used, room - used);
  if (used >= room) used = room - 1;
  return used > 0 ? used - 1 : 0; /* the last blank */
}

static size_t ShowForms(const HostCallBlock* block, char* text, size_t room) {
  char wanted[81] = {0};
  /* The zeros of the array end the name, which needs it to have at most 80 characters. */
  memcpy(wanted, &block->name[1], block->name[0]);
  return TakeForms(block->handle, wanted, text, room);
}

void AskProgram(ZvHostCall host, int32_t selector, const ZvText* request, ZvText* answer) {
  char text[1024] = {0}, changes[2048];
  /* A longer request is cut to 1023 characters, so that the last zero of the array stays behind
     it. */
  const size_t length =
      request->length < (int)sizeof text ? (size_t)request->length : sizeof text - 1;
  if (request->characters) memcpy(text, *request->characters, length);
  HostCallBlock before = {0};
  FillAll(&before, selector, text);
  /* This must come before the copy, or the handle would show up as a change. It points to the
     length byte of the text in the first block, also from the copy. */
  if (selector == kZvCreateStructureFile) before.handle = (intptr_t)before.text; /* its path */
  HostCallBlock block = before;
  host((int16_t)-selector, &block);

  const size_t used = selector == kZvDescribeForms
                          ? ShowForms(&block, changes, sizeof changes)
                          : ShowChanges(&before, &block, selector, changes, sizeof changes);
  answer->characters = (ZvHandle)HandleWith(changes, used);
  answer->length = answer->characters ? (int16_t)used : 0;
}
