/*
 * A growing byte buffer is checked, and with it the stored form of typed values and variable
 * references. A buffer is filled from its start, appended to a caller's handle, or read from one,
 * and the flag given at its start decides whether numbers lie with their highest or lowest byte
 * first. Put writes a value and returns its bytes; Reading opens bytes for HBufGetValue, and
 * Release frees what such a value owns. StoredValues pairs values with their expected bytes for
 * both the round trip and the damage test.
 */
#include "toolbox/core/handle_buffer.h"

#include <gtest/gtest.h>

#include <random>

#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/string.h"
#include "toolbox/core/swap_templates.h"

namespace zv {
namespace {

std::string BytesOf(const HBuf& buffer) {
  return {HBufLockedData(buffer), static_cast<size_t>(HBufLength(buffer))};
}

std::string Bytes(std::string_view literal) { return std::string(literal); }

// The caller's bytes stay the owner, so they have to outlive the buffer.
HBuf Reading(const OwnedHandle& bytes, bool swaps = false) {
  HBuf buffer;
  HBufInitFromHandle(buffer, swaps, bytes.get());
  return buffer;
}

OwnedHandle HandleOf(std::string_view bytes) {
  return OwnedHandle(NewHandleOf(bytes.data(), bytes.size()));
}

std::string Put(const TypedValue& value, bool swaps = false) {
  HBuf buffer;
  HBufInit(buffer, swaps);
  EXPECT_EQ(HBufPutValue(buffer, value), 0);
  return BytesOf(buffer);
}

// What a value from a buffer owns.
void Release(TypedValue& value) {
  const auto release = [](ZvHandle handle) { OwnedHandle(handle).reset(); };
  if (value.type == kZvText) release(value.text.characters);
  if (value.type == kZvPicture || value.type == kZvBlob) release(value.bytes.data);
  // The array types do not lie in one range: 64-bit integers lie apart, and so do the types from
  // kZvBlobArray on.
  const bool isArray = (value.type >= kZvArray2D && value.type <= kZvBooleanArray) ||
                       value.type == kZvInteger64Array || value.type >= kZvBlobArray;
  if (!isArray) return;
  // An array has count + 1 elements, since element 0 is stored too. Their handles go before the
  // one that lists them.
  for (int32_t i = 0; i <= value.array.count; ++i) {
    if (value.type == kZvTextArray) release(HPtr<ZvText>(value.array.elements)[i].characters);
    if (value.type == kZvPictureArray) release(HPtr<ZvHandle>(value.array.elements)[i]);
  }
  release(value.array.elements);
}

TEST(HandleBufferTest, GrowsAndHandsOutWhatWasAppended) {
  HBuf buffer;
  ASSERT_EQ(HBufInit(buffer, false), 0);
  const std::string bytes(4097, 'x');
  EXPECT_EQ(HBufAppendText(buffer, bytes), 0);
  EXPECT_EQ(BytesOf(buffer), bytes);

  // Detaching cuts the handle to the 4097 bytes in use and empties the buffer, so disposing of the
  // buffer afterwards must leave the handle alone.
  const OwnedHandle handle = HBufDetachHandle(buffer);
  EXPECT_EQ(GetHandleSize(handle.get()), 4097);
  EXPECT_EQ(HBufLength(buffer), 0);
  HBufDispose(buffer);
  EXPECT_EQ(**handle, 'x');
}

TEST(HandleBufferTest, StopsAtTheFirstError) {
  HBuf buffer;
  HBufInit(buffer, false);
  HBufAppendText(buffer, "abc");
  TestMemoryLimit(0);
  EXPECT_EQ(HBufAppendText(buffer, std::string(1000000, 'x')), kMemoryFull);
  TestMemoryLimit(-1);
  // The error stays in the buffer: with the limit back at -1 even a single byte is refused, and
  // the earlier abc remains.
  EXPECT_EQ(HBufAppendByte(buffer, 'd'), kMemoryFull);
  EXPECT_EQ(BytesOf(buffer), "abc");

  TestFailAlloc(1);
  HBuf none;
  // The result is a bare -1 here; the reason is in the buffer's error.
  EXPECT_EQ(HBufInit(none, false), -1);
  EXPECT_EQ(none.error, kMemoryFull);
  EXPECT_EQ(HBufAppendByte(none, 'd'), kMemoryFull);
}

TEST(HandleBufferTest, NumbersLieInTheOrderOfTheBuffer) {
  for (const bool swaps : {false, true}) {
    HBuf buffer;
    HBufInit(buffer, swaps);
    HBufAppendWord(buffer, 0x1234);
    HBufAppendLong(buffer, 0x12345678);
    // The numbers are turned one by one: 34 12, then 78 56 34 12. No byte is zero, so plain
    // literals can be compared.
    EXPECT_EQ(BytesOf(buffer), swaps ? "\x34\x12\x78\x56\x34\x12" : "\x12\x34\x12\x34\x56\x78");
    OSErr error;
    EXPECT_EQ(HBufGetWord(buffer, error), 0x1234);
    EXPECT_EQ(HBufGetLong(buffer, error), 0x12345678);
    EXPECT_EQ(error, 0);
    // All six bytes are used up. A failed reading gives 0 and sets the error in both places.
    EXPECT_EQ(HBufGetLong(buffer, error), 0);
    EXPECT_EQ(error, kHBufEnd);
    EXPECT_EQ(buffer.error, kHBufEnd);
  }
}

TEST(HandleBufferTest, RecordsAreSwappedByTheirTemplate) {
  // Template 1 is a short and a byte, three bytes in all, so abc turns into bac. The dash in front
  // puts the record at an odd offset.
  ParseByteSwapTemplates("Pair 1\n short\n byte\nend\n",
                         {"", "byte", "short", "long", "", "", "", "", "end"});
  const std::string ours = "abc";
  HBuf buffer;
  HBufInit(buffer, true);
  HBufAppendText(buffer, "-");
  EXPECT_EQ(HBufAppendSwapped(buffer, ours.data(), 3, 1), 0);
  EXPECT_EQ(BytesOf(buffer), "-bac");
  char read[3];
  HBufGetBytes(buffer, read, 1);
  EXPECT_EQ(HBufGetSwapped(buffer, read, 3, 1), 0);
  EXPECT_EQ(std::string_view(read, 3), ours);
  EXPECT_EQ(HBufGetSwapped(buffer, read, 3, 1), kHBufEnd);
}

TEST(HandleBufferTest, FieldReferencesAreEightNumbers) {
  HBuf buffer;
  HBufInit(buffer, true);
  HBufAppendBlock88(buffer, {1, 2, 3, {4, 5, 6, 7, 8}});
  EXPECT_EQ(BytesOf(buffer), Bytes({"\1\0\2\0\3\0\4\0\5\0\6\0\7\0\x8\0", 16}));
}

TEST(HandleBufferTest, ReadsNoFurtherThanItsEnd) {
  // The second text claims five characters but has two. Its reading fails and empties the text, so
  // that abc does not stay behind.
  const OwnedHandle bytes = HandleOf("\3abc\5de");
  HBuf buffer = Reading(bytes);
  PStr<31> text;
  EXPECT_EQ(HBufGetPString(buffer, text), 0);
  EXPECT_EQ(text, "abc");
  EXPECT_EQ(HBufGetPString(buffer, text), kHBufEnd);
  EXPECT_TRUE(text.IsEmpty());

  HBufInitReader(buffer, false, bytes.get(), 5);
  char rest[2];
  EXPECT_EQ(HBufGetBytes(buffer, rest, 2), 0);
  EXPECT_EQ(std::string_view(rest, 2), "de");
  // Offset 8 lies behind the seven bytes; the first reading reports that.
  HBufInitReader(buffer, false, bytes.get(), 8);
  EXPECT_EQ(HBufGetBytes(buffer, rest, 1), kHBufEnd);
}

TEST(HandleBufferTest, AppendsToTheHandleOfItsCaller) {
  const OwnedHandle bytes = HandleOf("abcdef");
  HBuf buffer;
  // Writing begins at offset 2 and drops cdef. Detaching gives no handle, since the caller owns
  // it, but cuts it to the four bytes abxy.
  HBufInitAppendAt(buffer, false, bytes.get(), 2);
  HBufAppendText(buffer, "xy");
  EXPECT_FALSE(HBufDetachHandle(buffer));
  EXPECT_EQ(std::string(*bytes, GetHandleSize(bytes.get())), "abxy");
}

TEST(HandleBufferTest, EscapesTexts) {
  HBuf buffer;
  HBufInit(buffer, false);
  // The tab becomes a numbered entity, line ends and FF pass, and the control character 1B is
  // dropped.
  HBufAppendEscaped(buffer, "a<&\"'>\t\r\n\x1B\xFF");
  EXPECT_EQ(BytesOf(buffer), "a&lt;&amp;&quot;&apos;&gt;&#009;\r\n\xFF");
  HBufDispose(buffer);

  HBufInit(buffer, false);
  const VText text(std::u16string(300, u'\u00e9') + u"<");
  // With false as last argument markup is escaped, with true it passes. An é becomes the single
  // Mac Roman byte 8E.
  HBufAppendString(buffer, text, false);
  EXPECT_EQ(BytesOf(buffer), std::string(300, '\x8E') + "&lt;");
  HBufDispose(buffer);

  HBufInit(buffer, false);
  HBufAppendString(buffer, VText("<b>"), true);
  EXPECT_EQ(BytesOf(buffer), "<b>");
  EXPECT_EQ(ByteToHex(0xAF), "AF");
  EXPECT_EQ(HexPairToByte("aF"), 0xAF);
}

// Each in its two orders, with what it owns in `handles`.
struct StoredValues {
  // The big form is what a buffer without swapping holds, the little form what a swapping one
  // holds.
  struct Case {
    TypedValue value;
    std::string big, little;
  };
  std::vector<Case> cases;
  std::vector<OwnedHandle> handles;

  ZvHandle Keep(const void* bytes, size_t size) {
    // The raw handle stays valid when the vector grows, because growing moves the owners and not
    // the handles.
    handles.emplace_back(NewHandleOf(bytes, size));
    return handles.back().get();
  }
  template <class T, size_t N>
  ZvHandle Keep(const T (&elements)[N]) {
    return Keep(elements, sizeof elements);
  }
  // The reference points into cases, so it has to be filled before the next Add, which may move
  // them.
  TypedValue& Add(uint8_t type, std::string_view big, std::string_view little) {
    cases.push_back({TypedValue(), Bytes(big), Bytes(little)});
    cases.back().value.type = type;
    return cases.back().value;
  }
  void AddArray(uint8_t type, ZvHandle elements, std::string_view big, std::string_view little) {
    // Count 1 stands for two elements, 0 and 1, as in the lists below.
    Add(type, big, little).array = {1, 1, elements};
  }

  StoredValues() {
    // Reals are stored as 80-bit extended numbers, for 1 as 3F FF 80 and zeros, with the same
    // bytes in both orders.
    Add(kZvReal, {"\1\x3F\xFF\x80\0\0\0\0\0\0\0", 11}, {"\1\x3F\xFF\x80\0\0\0\0\0\0\0", 11}).real =
        1;
    Add(kZvText, {"\2\0\2ab", 5}, {"\2\2\0ab", 5}).text = {2, Keep("ab", 2)};
    Add(kZvDate, {"\4\0\5\0\7\7\xD4", 7}, {"\4\5\0\7\0\xD4\7", 7}).date = {5, 7, 2004};
    Add(kZvBoolean, {"\6\1", 2}, {"\6\1", 2}).boolean = 1;
    Add(kZvLongint, {"\x9\0\0\0\5", 5}, {"\x9\5\0\0\0", 5}).longint = 5;
    Add(kZvTime, {"\xB\0\0\0\5", 5}, {"\xB\5\0\0\0", 5}).time = 5;
    // After the length 11, the first ten bytes are turned as five 16-bit numbers, and the x stays.
    Add(kZvPicture, {"\xA\0\0\0\xB\0\1\0\2\0\3\0\4\0\5x", 16},
        {"\xA\xB\0\0\0\1\0\2\0\3\0\4\0\5\0x", 16})
        .bytes = {11, Keep("\0\1\0\2\0\3\0\4\0\5x", 11)};
    Add(kZvBlob, {"\x1E\0\0\0\3abc", 8}, {"\x1E\3\0\0\0abc", 8}).bytes = {3, Keep("abc", 3)};
    // Capacity 20 is 14 in hex; of the characters, the two in use are stored.
    TypedValue& string = Add(kZvString, {"\x18\0\x14\2ab", 6}, {"\x18\x14\0\2ab", 6});
    string.string.capacity = 20;
    PBuffer(string.string.text).Assign("ab");
    Add(kZvField, "\3", "\3");

    AddArray(kZvIntegerArray, Keep<int16_t>({7, -2}), {"\xF\0\0\0\1\0\0\0\1\0\7\xFF\xFE", 13},
             {"\xF\1\0\0\0\1\0\0\0\7\0\xFE\xFF", 13});
    AddArray(kZvLongintArray, Keep<int32_t>({7, 8}), {"\x10\0\0\0\1\0\0\0\1\0\0\0\7\0\0\0\x8", 17},
             {"\x10\1\0\0\0\1\0\0\0\7\0\0\0\x8\0\0\0", 17});
    AddArray(kZvRealArray, Keep<double>({0, 1}),
             {"\xE\0\0\0\1\0\0\0\1\0\0\0\0\0\0\0\0\0\0\x3F\xFF\x80\0\0\0\0\0\0\0", 29},
             {"\xE\1\0\0\0\1\0\0\0\0\0\0\0\0\0\0\0\0\0\x3F\xFF\x80\0\0\0\0\0\0\0", 29});
    AddArray(kZvDateArray, Keep<ZvDate>({{0, 0, 0}, {5, 7, 2004}}),
             {"\x11\0\0\0\1\0\0\0\1\0\0\0\0\0\0\0\5\0\7\7\xD4", 21},
             {"\x11\1\0\0\0\1\0\0\0\0\0\0\0\0\0\5\0\7\0\xD4\7", 21});
    AddArray(kZvTextArray, Keep<ZvText>({{0, nullptr}, {2, Keep("ab", 2)}}),
             {"\x12\0\0\0\1\0\0\0\1\0\0\0\2ab", 15}, {"\x12\1\0\0\0\1\0\0\0\0\0\2\0ab", 15});
    // A single byte is too short for the five numbers, so p is stored as it is. A null picture has
    // length 0.
    AddArray(kZvPictureArray, Keep<ZvHandle>({Keep("p", 1), nullptr}),
             {"\x13\0\0\0\1\0\0\0\1\0\0\0\1p\0\0\0\0", 18},
             {"\x13\1\0\0\0\1\0\0\0\1\0\0\0p\0\0\0\0", 18});
    // In memory the element size 3 comes first as a 16-bit number, then three bytes for an empty
    // text and three for ab with its length.
    AddArray(kZvStringArray, Keep("\3\0\0\0\0\2ab", 8), {"\x15\0\0\0\1\0\0\0\1\0\3\0\0\0\2ab", 17},
             {"\x15\1\0\0\0\1\0\0\0\3\0\0\0\0\2ab", 17});
    AddArray(kZvBooleanArray, Keep("\2", 1), {"\x16\0\0\0\1\0\0\0\1\2", 10},
             {"\x16\1\0\0\0\1\0\0\0\2", 10});
  }
};

TEST(ValueWireTest, ValuesComeBackInEitherOrder) {
  const StoredValues values;
  for (const auto& [value, big, little] : values.cases) {
    for (const bool swaps : {false, true}) {
      SCOPED_TRACE(testing::Message() << "type " << int{value.type} << (swaps ? ", swapped" : ""));
      const std::string& stored = swaps ? little : big;
      EXPECT_EQ(Put(value, swaps), stored);

      const OwnedHandle bytes = HandleOf(stored);
      HBuf buffer = Reading(bytes, swaps);
      TypedValue read = TypedValue();
      read.flags = 3;
      ASSERT_EQ(HBufGetValue(buffer, read), 0);
      EXPECT_EQ(HBufReadPos(buffer), HBufLength(buffer));
      EXPECT_EQ(read.flags, 3);
      // The handles differ from those of the original, so what was read is compared by writing it
      // again.
      EXPECT_EQ(Put(read, swaps), stored);
      Release(read);
    }
  }
}

TEST(ValueWireTest, TypesWithoutStoredFormAreEmpty) {
  HBuf buffer;
  HBufInit(buffer, false);
  TypedValue value = TypedValue();
  value.type = kZvArray2D;
  // The type byte is written all the same, and the error does not stay in the buffer: the append
  // and the readings below still work.
  EXPECT_EQ(HBufPutValue(buffer, value), kMemoryFull);
  HBufAppendText(buffer, "\x14\xF0");
  EXPECT_EQ(HBufGetValue(buffer, value), 0);
  EXPECT_EQ(value.type, kZvArray2D);
  // Reading the bare type gives an array whose element 0 exists and is undefined.
  EXPECT_EQ(HPtr<ZvRow>(value.array.elements)->type, kZvUndefined);
  Release(value);
  EXPECT_EQ(HBufGetValue(buffer, value), 0);
  EXPECT_EQ(value.type, kZvPointerArray);
  Release(value);
  EXPECT_EQ(HBufGetValue(buffer, value), 0);
  EXPECT_EQ(value.type, kZvUndefined);  // no type of ours
}

// Cut short or changed anywhere, the bytes give an error or a sound value, and nothing leaks.
TEST(ValueWireTest, DamagedValuesDoNoHarm) {
  const StoredValues values;
  // Counted after the stored values were made, so their handles appear on both sides of the final
  // comparison.
  const int32_t handlesBefore = TestLiveHandles();
  std::mt19937 random(5);
  const auto read = [](const std::string& stored, bool swaps) {
    const OwnedHandle bytes = HandleOf(stored);
    HBuf buffer = Reading(bytes, swaps);
    TypedValue value = TypedValue();
    const OSErr error = HBufGetValue(buffer, value);
    if (error) {
      EXPECT_EQ(value.type, kZvUndefined);
    } else {
      HBuf copy;  // reads everything in it
      HBufInit(copy, swaps);
      HBufPutValue(copy, value);
      Release(value);
    }
    return error;
  };
  for (const auto& [value, big, little] : values.cases) {
    // Each shorter piece is tried, the empty one included, and must be found too short.
    for (size_t size = 0; size < big.size(); ++size) {
      EXPECT_EQ(read(big.substr(0, size), false), kHBufEnd) << int{value.type} << " of " << size;
    }
    for (int i = 0; i < 2000; ++i) {
      std::string damaged = i & 1 ? little : big;
      // One to three places are hit, about half of them with FF, which can make lengths and counts
      // huge or negative.
      for (int n = 0; n < 1 + i % 3; ++n)
        damaged[random() % damaged.size()] = static_cast<char>(random() & 1 ? random() : 0xFF);
      read(damaged, i & 1);
    }
  }
  EXPECT_EQ(TestLiveHandles(), handlesBefore);
}

TEST(ValueWireTest, VariablesTravelWithTheirValue) {
  VariableRef variable;
  variable.name = "total";
  variable.element = 3;
  variable.scope = kProcessScope;
  variable.call = 7;
  TypedValue value = TypedValue();
  value.type = kZvLongint;
  value.longint = 5;

  HBuf buffer;
  HBufInit(buffer, true);
  ASSERT_EQ(HBufPutRecordHeader(buffer, variable, &value), 0);
  // The name with its length takes 32 bytes and the header 46, and the value follows. The call, 7,
  // is not among them, so it comes back as 0.
  EXPECT_EQ(BytesOf(buffer), Bytes("\5total") + std::string(26, '\0') +
                                 Bytes({"\3\0\0\0\xFF\xFF\xFF\xFF\1\0\0\0\0\0\x9\5\0\0\0", 19}));
  VariableRef read;
  TypedValue readValue = TypedValue();
  ASSERT_EQ(HBufGetRecordHeader(buffer, read, &readValue), 0);
  EXPECT_EQ(read.name, "total");
  EXPECT_EQ(read.element, 3);
  EXPECT_EQ(read.secondElement, kNoElement);
  EXPECT_EQ(read.scope, kProcessScope);
  EXPECT_EQ(read.call, 0);
  EXPECT_EQ(readValue.longint, 5);
}

// From outside, a reference may lead only into the compiled variables themselves.
TEST(ValueWireTest, CompiledVariablesTravelAsOffsets) {
  gCompiledVariables.AreUsed = [] { return true; };
  // A compiled variable's name is a tag and a 32-bit number. Here the address under tag 3 is
  // exchanged for offset 16 under tag 7 on its way into the buffer.
  gCompiledVariables.MakeRelative = [](VariableRef& variable) {
    variable.name = std::string_view("\7\0\0\0\x10", 5);
  };
  gCompiledVariables.HaveOffset = [](uint8_t tag, int32_t offset) {
    return tag == kProcessOffset && offset >= 0 && offset < 100;
  };
  VariableRef variable;
  variable.name = std::string_view("\3\x12\x34\x56\x78", 5);
  HBuf buffer;
  HBufInit(buffer, true);
  HBufPutRecordHeader(buffer, variable);
  // The buffer swaps, so the offset lies with its lowest byte first; reading turns it back.
  EXPECT_EQ(BytesOf(buffer).substr(0, 6), Bytes({"\5\7\x10\0\0\0", 6}));
  ASSERT_EQ(HBufGetRecordHeader(buffer, variable), 0);
  EXPECT_EQ(variable.name, std::string_view("\7\0\0\0\x10", 5));

  // Hex 64 is 100, the first offset that HaveOffset turns down. Four bytes are too few for tag and
  // offset, and 32 characters do not fit in a name of 32 bytes that also holds the length.
  const std::string_view refused[] = {{"\5\3\0\0\0\x10", 6},  // an address
                                      {"\5\7\0\0\0\x64", 6},  // behind the variables
                                      {"\5\1\0\0\0\x10", 6},
                                      {"\4\7\0\0\0", 5},
                                      {"\x20total", 6}};
  for (const std::string_view name : refused) {
    // 46 bytes are a whole header, so the refusal is not for lack of bytes.
    std::string stored(46, '\0');
    stored.replace(0, name.size(), name);
    const OwnedHandle bytes = HandleOf(stored);
    buffer = Reading(bytes);
    EXPECT_EQ(HBufGetRecordHeader(buffer, variable), kHBufEnd);
  }
}

}  // namespace
}  // namespace zv
