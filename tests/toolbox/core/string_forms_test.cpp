// Strings as they are copied out, stored and read back.
#include <gtest/gtest.h>

#include "toolbox/core/stream.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

// Copies all bytes of the handle, so zeros inside the stored form are compared too.
std::string BytesOf(Handle handle) { return {*handle, static_cast<size_t>(GetHandleSize(handle))}; }

// Brings strings of different character sets to one form that can be compared; the buffer suits
// the short texts used here.
std::string Utf8Of(const VString& text) {
  char bytes[1000];
  return {bytes, static_cast<size_t>(text.ToBlock(bytes, kUtf8CharSet))};
}

TEST(StringFormsTest, AreStoredWithTheirCharacterSet) {
  // Stored are the value kind, the string kind, the length, the character set and the characters
  // with a closing zero. The numbers take four bytes; the set is 0 for Mac, 1 for ANSI and 2 for
  // wide characters, which take two bytes like their zero. An empty string ends after its length,
  // 12 bytes in all.
  const struct {
    std::unique_ptr<VString> text;
    std::string stored;
  } cases[] = {
      {std::make_unique<VMacStr<31>>("ab"), std::string("\0\0\0\x8\0\0\0\3\0\0\0\2\0\0\0\0"
                                                        "ab\0",
                                                        19)},
      {std::make_unique<VAnsiText>("a"), std::string("\0\0\0\x8\0\0\0\6\0\0\0\1\0\0\0\1"
                                                     "a\0",
                                                     18)},
      {std::make_unique<VText>(u"\u00e9"),
       std::string("\0\0\0\x8\0\0\0\2\0\0\0\1\0\0\0\2\0\xE9\0\0", 20)},
      {std::make_unique<VStr<8>>(), std::string("\0\0\0\x8\0\0\0\1\0\0\0\0", 12)},
  };
  for (const auto& [text, stored] : cases) {
    OwnedHandle handle;
    ASSERT_EQ(text->SaveToHandle(handle, kWithValueKind), 0);
    EXPECT_EQ(BytesOf(handle.get()), stored);

    // Any kind of string reads what any other has written.
    for (int32_t kind = 1; kind <= 6; ++kind) {
      VPtrStream stream(stored.data(), static_cast<int64_t>(stored.size()));
      stream.DoOpenReading();
      // Skips the value kind and the string kind, as ReadFromStream begins at the length. That is
      // why the reader's own kind doesn't matter.
      stream.SetPos(8);
      const std::unique_ptr<VString> read = VString::NewStringOfKind(kind);
      // Null beforehand, so that the check below shows that reading ends it, even for an empty
      // string, which is reported by a code of its own.
      read->SetNull(true);
      EXPECT_EQ(read->ReadFromStream(stream), text->IsEmpty() ? int32_t{kStoredStringEmpty} : 0);
      EXPECT_EQ(Utf8Of(*read), Utf8Of(*text));
      EXPECT_FALSE(read->IsNull());
      // Nothing may be left over, or the next value in a stream would be read from the wrong
      // place.
      EXPECT_EQ(stream.GetPos(), stream.GetSize());
    }
  }
  EXPECT_FALSE(VString::NewStringOfKind(7));
}

TEST(StringFormsTest, WhatCannotBeReadLeavesAnEmptyString) {
  const std::u16string longText(300, u'x');
  VHandleStream stream;
  stream.DoOpenWriting();
  // 300 characters don't fit the room of 255. The string is refused as a whole, not cut, but its
  // characters are still skipped, so the 7 behind it can be read.
  VText(longText).WriteToStream(stream);
  stream.PutLong(7);
  stream.DoCloseWriting(true);

  stream.DoOpenReading();
  VStr<255> text("old");
  EXPECT_EQ(text.ReadFromStream(stream), kStoredStringTooLong);
  EXPECT_TRUE(text.IsEmpty());
  EXPECT_EQ(stream.GetLong(), 7);  // what follows is read rightly

  const std::string hostile[] = {
      std::string("\x7F\xFF\xFF\xFF\0\0\0\2"
                  "abc",
                  11),  // claims two billion characters
      std::string("\0\0\0\2\0\0\0\0"
                  "ab",
                  10),  // the zero is missing
      std::string("\0\0\0\2\0\0\0\x9"
                  "ab\0",
                  11),  // in an unknown set
      std::string("\0\0", 2),
  };
  for (const std::string& bytes : hostile) {
    // Starts as old, so being empty proves that the failed load cleared it.
    VText read("old");
    EXPECT_NE(read.LoadFromPtr(bytes.data(), static_cast<int32_t>(bytes.size())), 0);
    EXPECT_TRUE(read.IsEmpty());
  }
}

TEST(StringFormsTest, CopiesAreCutToTheirRoom) {
  // The same five letters in three sets: é is 0x8E in Mac and 0xE9 in ANSI bytes, and the copies
  // must agree whichever string they come from.
  const VStr<31> wide(u"h\u00e9llo");
  const VMacStr<31> mac("h\x8Ello");
  const VAnsiStr<31> ansi("h\xE9llo", kAnsiCharSet);
  for (const VString* text : std::initializer_list<const VString*>{&wide, &mac, &ansi}) {
    PStr<3> name;
    text->ToPString(name);
    EXPECT_EQ(name, "h\x8El");
    // Room for five bytes means four characters and the zero.
    char bytes[5] = "....";
    text->ToCString(bytes, kAnsiCharSet);
    EXPECT_STREQ(bytes, "h\xE9ll");
    // Room for one byte holds just the zero, and with no room at all nothing is written.
    text->ToCString(std::span(bytes, 1), kMacCharSet);
    EXPECT_STREQ(bytes, "");
    text->ToCString({}, kMacCharSet);

    char block[3] = {'.', '.', '.'};
    // In UTF-8 é takes two bytes and only one is left after h, so copying stops at 1 and the rest
    // of the block keeps its dots.
    EXPECT_EQ(text->ToBlock(std::span(block, 2), kUtf8CharSet), 1);  // no half characters
    EXPECT_EQ(std::string_view(block, 3), "h..");
    UniChar characters[4] = {};
    // A block has no terminator and takes four characters; the C string gives one place to its
    // zero, and the Pascal form one to the length in front.
    EXPECT_EQ(text->ToUniBlock(characters), 4);
    text->ToUniCString(characters);
    EXPECT_EQ(std::u16string_view(characters), u"h\u00e9l");
    text->ToUniPString(characters);
    EXPECT_EQ(std::u16string_view(characters, 4), std::u16string_view(u"\x3h\u00e9l", 4));
  }
}

TEST(StringFormsTest, RawFormTakesOnlyWhatItCounts) {
  VText source(std::u16string(300, u'a'));
  std::string bytes(source.GetDataSize(), '?');
  EXPECT_EQ(source.WriteToPtr(bytes.data()), bytes.data() + bytes.size());
  // The raw form stops at 255 of the 300 characters: a count, 255 characters and a zero of two
  // bytes each are 2 + 510 + 2 = 514.
  EXPECT_EQ(bytes.size(), 514u);
  VStr<8> wide;
  // Only 8 characters are kept, but the returned address is behind all 514 bytes, so the caller
  // can go on with what follows.
  EXPECT_EQ(wide.ReadFromPtr(bytes.data()), bytes.data() + bytes.size());
  EXPECT_EQ(wide.GetLength(), 8);

  VAnsiStr<31> ansi("\xE9", kAnsiCharSet);
  char raw[3];
  EXPECT_EQ(ansi.WriteToPtr(raw), raw + 3);
  // The raw form of a narrow string is in Mac bytes: the ANSI 0xE9 is written as 0x8E, which lets
  // the Mac string read it back as equal.
  EXPECT_EQ(std::string_view(raw, 3), std::string_view("\1\x8E\0", 3));
  VMacStr<31> mac;
  EXPECT_EQ(mac.ReadFromPtr(raw), raw + 3);
  EXPECT_TRUE(mac.Equals(ansi));
}

TEST(StringFormsTest, NullStringsAreEmpty) {
  VText text("abc");
  text.SetNull(true);
  // The abc set before no longer counts once the string is null.
  EXPECT_TRUE(text.IsEmpty());
  VStr<31> other("xyz");
  // Null is passed on by copying; setting characters, as below, ends it, and copying a string that
  // isn't null ends it in the target too.
  other.FromString(text);
  EXPECT_TRUE(other.IsNull());
  other.FromMacCString("abc");
  EXPECT_FALSE(other.IsNull());
  text.FromValue(other);
  EXPECT_TRUE(text.EqualsCString("abc"));
  EXPECT_FALSE(text.IsNull());
}

TEST(StringFormsTest, ImpossibleUtf8ChangesNothing) {
  VText text("old");
  // The four bytes would be U+110000, one above the last code point. The whole text is refused,
  // with the a in front of it.
  text.SetChars("a\xF4\x90\x80\x80", kUtf8CharSet);
  EXPECT_TRUE(text.EqualsCString("old"));
  VMacText mac("old");
  mac.SetChars("\xC3\xA9", kUtf8CharSet);
  EXPECT_EQ(mac.GetView(), "\x8E");
}

}  // namespace
}  // namespace zv
