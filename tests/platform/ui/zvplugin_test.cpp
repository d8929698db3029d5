/*
 * Holds the plug-in interface to the program's own data layout and checks two services plug-ins
 * rely on. The static assertions compare offsets, types and sizes, so a record changed on one side
 * alone stops the build. The tests then follow a reference number from its making to its freeing,
 * and look up exported functions by name.
 */
#include "zvplugin.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include "platform/base/types.h"
#include "platform/ui/ui_types.h"
#include "zvnet.h"
#include "zvpassword.h"

namespace zv {
namespace {

// Plug-ins get the program's own records.
#define SAME_PLACE(a, b, field)                             \
  static_assert(offsetof(a, field) == offsetof(b, field) && \
                std::is_same_v<decltype(a::field), decltype(b::field)>)
SAME_PLACE(ZvEvent, EventRecord, what);
SAME_PLACE(ZvEvent, EventRecord, message);
SAME_PLACE(ZvEvent, EventRecord, when);
SAME_PLACE(ZvEvent, EventRecord, modifiers);
SAME_PLACE(ZvRect, Rect, top);
SAME_PLACE(ZvRect, Rect, left);
SAME_PLACE(ZvRect, Rect, bottom);
SAME_PLACE(ZvRect, Rect, right);
SAME_PLACE(ZvPoint, Point, v);
SAME_PLACE(ZvPoint, Point, h);
// Compared by offset alone, because SAME_PLACE would also demand the very same type.
static_assert(offsetof(ZvEvent, where) == offsetof(EventRecord, where));
static_assert(sizeof(ZvEvent) == sizeof(EventRecord) && sizeof(ZvRect) == sizeof(Rect));

// A row is read as a value; every payload but the strings must fit into it.
static_assert(offsetof(ZvValue, array) == offsetof(ZvRow, payload));
static_assert(sizeof(ZvArray) <= sizeof(ZvRow::payload) &&
              sizeof(ZvText) <= sizeof(ZvRow::payload) &&
              sizeof(ZvBytes) <= sizeof(ZvRow::payload) &&
              sizeof(ZvFieldReference) <= sizeof(ZvRow::payload));

TEST(PlugInReferences, NumberLivesUntilFreedAndIsNeverReused) {
  int object = 0, other = 0;
  const int32_t number = ZvRefMake(&object);
  // An object that already has a number gets that number again.
  EXPECT_EQ(ZvRefMake(&object), number);
  EXPECT_NE(ZvRefMake(&other), number);
  EXPECT_EQ(ZvRefGet(number), &object);

  ZvRefFree(number);
  EXPECT_EQ(ZvRefGet(number), nullptr);
  EXPECT_NE(ZvRefMake(&object), number);
  // Each number is freed before it is looked up, so zero, negative, unknown and already freed ones
  // must all be harmless and give null.
  for (int32_t foreign : {0, -1, -2, 1, number + 1, INT32_MIN, INT32_MAX}) {
    ZvRefFree(foreign);
    EXPECT_EQ(ZvRefGet(foreign), nullptr) << foreign;
  }
  EXPECT_EQ(ZvRefMake(nullptr), 0);
}

TEST(PlugInCalls, ProgramExportsThem) {
  // Looks the names up at run time as a loaded plug-in would, which works only if the program
  // exports them under unmangled names.
  for (const char* name : {"NewHandle", "FSRefMakePath", "ZvRefMake", "FrameRect", "DrawString"})
    EXPECT_NE(dlsym(RTLD_DEFAULT, name), nullptr) << name;
}

}  // namespace
}  // namespace zv
