/*
 * Runs the bridge between the toolbox's values and the application's engine against a made-up
 * host. Calls of VEngine arrive at the callback given to ToolboxInit, which looks up an answer in
 * gServices, and each test fills in just the answers it needs and then checks what was asked or
 * returned. The later tests need no host: they turn values into TypedValue records and back, with
 * handles whose contents may be shorter than the record says.
 */
#include "toolbox/controls/bridge/engine.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <string>

#include "platform/draw/draw_screen.h"
#include "toolbox/controls/bridge/cursor.h"
#include "toolbox/controls/bridge/engine_values.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/core/blob_pointer.h"
#include "toolbox/graphics/pictures/image_data.h"

namespace zv {
namespace {

// Plays the application: answers the selectors that a test fills in, and counts all calls.
std::map<int16_t, std::function<void(HostCallBlock&)>> gServices;
// Counted under the selector as it arrives, which is negative, while gServices has the positive
// number: the call -122 is answered by gServices[122].
std::map<int16_t, int> gCalls;

class EngineTest : public testing::Test {
 protected:
  void SetUp() override {
    // Answers left by an earlier test may hold references to its local variables, so they have to
    // go before anything is called.
    gServices.clear();
    gCalls.clear();
    InstallBridge();
    ToolboxInit([](int16_t selector, HostCallBlock* block) {
      ++gCalls[selector];
      const auto service = gServices.find(static_cast<int16_t>(-selector));
      // A selector without an answer fails with -1. The 0 is set before the service runs, so a
      // service can still put in an error of its own.
      block->error = service == gServices.end() ? -1 : 0;
      if (service != gServices.end()) service->second(*block);
    });
  }
  void TearDown() override { ToolboxShutdown(); }
};

std::string TextOf(const VValue& value) {
  VStr<255> text;
  value.GetString(text);
  return std::string(ByteView(text).operator std::string_view());
}

VStr<255> Text(const char* characters) {
  VStr<255> text;
  text.FromCString(characters);
  return text;
}

TEST_F(EngineTest, ReadsVariablesByTheScopeOfTheirName) {
  std::string asked;
  // Makes a service that notes which call was used and which name it got, and then answers with
  // 42. Selector 19 stands for the variables of a process and 125 for those of all.
  const auto answer = [&](const char* scope) {
    return [&asked, scope](HostCallBlock& call) {
      asked = scope + std::string(PView(call.text));
      auto& record = *reinterpret_cast<TypedValue*>(call.handle);
      record.type = kZvLongint;
      record.longint = 42;
    };
  };
  gServices[19] = answer("process ");
  gServices[125] = answer("all ");
  // With kByPrefix the prefix decides the scope and is cut off, and a name with $ isn't asked of
  // the host at all. With a scope given, the name goes out as it is, $ included.
  const struct {
    const char* name;
    VEngine::NameScope scope;
    const char* asked;
  } names[] = {{"vTotal", VEngine::NameScope::kByPrefix, "process vTotal"},
               {"<>vTotal", VEngine::NameScope::kByPrefix, "all vTotal"},
               {"\xD7vTotal", VEngine::NameScope::kByPrefix, "all vTotal"},
               {"$vTotal", VEngine::NameScope::kByPrefix, ""},
               {"$vTotal", VEngine::NameScope::kProcess, "process $vTotal"},
               {"vTotal", VEngine::NameScope::kInterprocess, "all vTotal"}};
  for (const auto& [name, scope, expected] : names) {
    asked.clear();
    const auto value = VEngine::GetVariableByName(Text(name), scope);
    EXPECT_EQ(asked, expected) << name;
    EXPECT_EQ(value ? value->GetLong() : 0, asked.empty() ? 0 : 42) << name;
  }
}

TEST_F(EngineTest, SetsFieldsByTheirType) {
  // The service below reads this by reference, so each call of set decides which type the field
  // seems to have.
  int16_t type = 0;
  HostCallBlock written{};
  gServices[12] = [&](HostCallBlock& call) { call.long1 = type; };
  gServices[18] = [&](HostCallBlock& call) { written = call; };
  // SetFieldValue first asks selector 12 for the type of the field, then converts the value and
  // writes it with 18. What can't be converted, such as a number for a blob or an array for a
  // number, yields false.
  const auto set = [&](int16_t fieldType, const VValue& value) {
    type = fieldType;
    return VEngine::SetFieldValue(value, 1, 2, VEngine::kShownStructure);
  };
  EXPECT_TRUE(set(kZvLongint, Text("17")));
  EXPECT_EQ(written.long5, 17);
  EXPECT_EQ(written.long4, 911);
  EXPECT_TRUE(set(kZvAlpha, VLong(5)));
  EXPECT_EQ(PView(written.name), "5");
  EXPECT_TRUE(set(kZvText, Text("long text")));
  // The handle outlives the call and belongs to whoever received it, here the test, so it is
  // released at the end.
  const OwnedHandle text(reinterpret_cast<Handle>(written.valueHandle));
  EXPECT_EQ(std::string_view(*text, written.valueLength), "long text");
  EXPECT_FALSE(set(kZvBlob, VLong(5)));
  EXPECT_FALSE(set(kZvLongint, VArrayLong(2)));
  EXPECT_FALSE(VEngine::SetFieldValue(VLong(5), 0, 2, VEngine::kRealStructure));
}

TEST_F(EngineTest, NamesFieldsWhole) {
  gServices[11] = [](HostCallBlock& call) { PBuffer(call.text).Assign("People"); };
  VStr<80> label;
  VEngine::GetFieldLabel(label, 1, 9, VEngine::kRealStructure);
  // The table has a name but the field doesn't, and the label stays empty rather than half done as
  // "[People]".
  EXPECT_TRUE(label.IsEmpty());
  gServices[12] = [](HostCallBlock& call) { PBuffer(call.text).Assign("Name"); };
  VEngine::GetFieldLabel(label, 1, 1, VEngine::kRealStructure);
  EXPECT_TRUE(label.EqualsCString("[People]Name"));
  EXPECT_EQ(VEngine::GetFieldInfo(0, 1, VEngine::kRealStructure), VEngine::kNoField);
}

TEST_F(EngineTest, AsksTheUser) {
  gServices[407] = [](HostCallBlock& call) {
    EXPECT_EQ(PView(reinterpret_cast<unsigned char*>(call.long1)), "Name?");
    EXPECT_EQ(PView(reinterpret_cast<unsigned char*>(call.long2)), "old");
    // The buffer at long2 serves both ways: it brings the old text and takes the new one. The flag
    // set behind it makes RequestText return true.
    PBuffer(reinterpret_cast<unsigned char*>(call.long2), 256).Assign("new");
    call.flag1 = 1;
  };
  VStr<80> value;
  value.FromCString("old");
  EXPECT_TRUE(VEngine::RequestText({Text("Name?")}, value));
  EXPECT_TRUE(value.EqualsCString("new"));
}

TEST_F(EngineTest, FindsFolders) {
  gServices[411] = [](HostCallBlock& call) { PBuffer(call.text).Assign("Disk:Data:Sample"); };
  VStr<255> path;
  VEngine::GetHostFolderPath(path);
  // The folder is everything up to the last colon, which is kept. A path without a colon has no
  // folder, so the result is empty.
  EXPECT_TRUE(path.EqualsCString("Disk:Data:"));
  gServices[411] = [](HostCallBlock& call) { PBuffer(call.text).Assign("Sample"); };
  VEngine::GetHostFolderPath(path);
  EXPECT_TRUE(path.IsEmpty());
}

TEST_F(EngineTest, YieldsOnceOrByTimeSlices) {
  VEngine::Yield();
  // Without a number there is one call of selector 122; with 3 there are three of 93. No service
  // is filled in, so the calls fail, and they are counted all the same.
  EXPECT_EQ(gCalls[-122], 1);
  VEngine::Yield(3);
  EXPECT_EQ(gCalls[-93], 3);
}

TEST(EngineValuesTest, BringsValuesThereAndBack) {
  VArrayString texts(2);
  texts.FromString(Text("one"), 1);
  texts.FromString(Text("two"), 2);
  texts.SetCurrent(2);
  VArrayBoolean booleans(9);
  // Nine elements need more than one byte of bits.
  booleans.FromBoolean(true, 8);
  VArrayReal reals(1);
  reals.FromReal(2.5, 1);
  VArrayDate dates(1);
  dates.FromDate({24, 12, 2004}, 1);
  const VBoolean boolean(true);
  const VReal real(-0.5);
  const VHour time(3600);
  const VDate date({1, 2, 2003});
  const VStr<255> text = Text("text");
  for (const VValue* value : std::initializer_list<const VValue*>{
           &texts, &booleans, &reals, &dates, &boolean, &real, &time, &date, &text}) {
    TypedValue record{};
    // An undefined record has no type to convert to, so ValueToEngine picks the one that fits the
    // value. This is why the kind must be the same after the way back.
    record.type = kZvUndefined;
    ASSERT_EQ(VEngine::ValueToEngine(*value, record), 0) << value->GetKind();
    // With true the value takes the handles out of the record, so the test has nothing to dispose
    // of.
    const auto back = VEngine::ValueFromEngine(record, true);
    ASSERT_TRUE(back);
    EXPECT_EQ(back->GetKind(), value->GetKind());
    if (value->IsArray()) {
      const auto& array = static_cast<const VArrayValue&>(*value);
      const auto& copy = static_cast<const VArrayValue&>(*back);
      ASSERT_EQ(copy.GetCount(), array.GetCount());
      EXPECT_EQ(copy.GetCurrent(), array.GetCurrent());
    }
    EXPECT_EQ(TextOf(*back), TextOf(*value));
  }
}

TEST(EngineValuesTest, ConvertsToTheTypeThatARecordHas) {
  TypedValue record{};
  record.type = kZvStringArray;
  // The handle of a string array begins with the size of a slot, and the slots follow, starting
  // with element 0. For one element that makes 2 + 2 * 5 = 12 bytes.
  const int16_t slotSize = 5;
  record.array.elements = NewHandleOf(&slotSize, sizeof slotSize);
  VArrayLong numbers(1);
  numbers.FromLong(1234567, 1);
  ASSERT_EQ(VEngine::ValueToEngine(numbers, record), 0);
  EXPECT_EQ(GetHandleSize(record.array.elements), 2 + 2 * slotSize);
  const auto back = VEngine::ValueFromEngine(record, true);
  VStr<15> text;
  back->GetString(text, nullptr, 1);
  // A slot of 5 holds the length byte and four characters, so 1234567 is cut to "1234" and the
  // conversion still reports success.
  EXPECT_TRUE(text.EqualsCString("1234"));
  EXPECT_EQ(record.array.elements, nullptr);
}

TEST(EngineValuesTest, ReadsNoMoreThanThereIs) {
  TypedValue record{};
  record.type = kZvLongintArray;
  const int32_t elements[] = {0, 7};
  // The record claims 1000 elements, but the handle has only 0 and 1. Element 2 must read as 0 and
  // not as whatever lies behind the handle.
  record.array = {1000, 0, NewHandleOf(elements, sizeof elements)};
  const auto array = VEngine::ValueFromEngine(record, true);
  EXPECT_EQ(array->GetLong(1), 7);
  EXPECT_EQ(array->GetLong(2), 0);

  record.type = kZvTextArray;
  record.array = {3, 0, NewHandle(0)};
  EXPECT_TRUE(VEngine::ValueFromEngine(record, true));

  record = {};
  record.type = kZvText;
  // Here too the handle limits the length: 500 are claimed, 3 are there.
  record.text = {500, NewHandleOf("abc", 3)};
  EXPECT_EQ(TextOf(*VEngine::ValueFromEngine(record, true)), "abc");
  record.type = kZvBlob;
  record.bytes = {0, nullptr};
  EXPECT_FALSE(VEngine::ValueFromEngine(record));
}

TEST(EngineValuesTest, PicturesKeepTheirBytes) {
  VPictData picture;
  picture.SetFromBuffer("a picture", 9);
  TypedValue record;
  ASSERT_TRUE(VEngine::ValueToVariable(picture, record));
  // 9 bytes of picture and 6 behind them; the way back has to cut those off again.
  EXPECT_EQ(record.bytes.size, 15) << "with the place of a dragged one";
  const auto back = VEngine::ValueFromEngine(record, true);
  ASSERT_EQ(back->GetKind(), kPictureValue);
  const Handle bytes = static_cast<VPictData&>(*back).GetHandle();
  EXPECT_EQ(std::string(*bytes, GetHandleSize(bytes)), "a picture");
}

TEST(CursorTest, ShowsWhatTheNumberStandsFor) {
  // The cases build on each other, as kKeepCursor shows whatever was there before. The watch
  // stands between the unknown number and the arrow, so that the last 0 is a real change.
  VCursor cursor;
  EXPECT_EQ(cursor.GetCursorID(), kCursorWatch);
  const struct {
    int32_t id;
    int shown;
  } cursors[] = {{kCursorIBeam, kCursorIBeam},
                 {kKeepCursor, kCursorIBeam},
                 {12345, 0},
                 {kWatchCursor, kCursorWatch},
                 {kArrowCursor, 0}};
  for (const auto& [id, shown] : cursors) {
    cursor.SetCursorID(id);
    EXPECT_EQ(DrawTestCursor(), shown) << id;
  }
}

}  // namespace
}  // namespace zv
