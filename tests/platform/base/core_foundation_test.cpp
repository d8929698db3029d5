/*
 * Tests the program's own Core Foundation calls: strings and their conversion, shared ownership,
 * property lists and preferences. Objects are held in CFOwned, which gives up its share when it
 * goes out of scope, so the tests release nothing by hand. Faulty input is expected to give a null
 * or false result, never a partial one.
 */
#include "platform/base/core_foundation.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace zv {
namespace {

CFOwned<CFString> MakeString(std::u16string_view text) {
  return CFStringCreateWithCharacters(text.data(), static_cast<int32_t>(text.size()));
}

// Null when the text is refused, which is what the malformed cases below rely on.
CFOwned<CFObject> Parsed(const std::string& text) {
  CFOwned<CFData> data(new CFData);
  data->bytes = text;
  return CFPropertyListCreateFromXMLData(data.get());
}

TEST(CoreFoundation, StringsComposeAndGiveTheirCharacters) {
  // An e, a combining accent and 600 x make 602 units. Composing joins the first two, so the copy
  // has 601, while the original must stay as it was.
  const CFOwned<CFString> original = MakeString(u"e\u0301" + std::u16string(600, u'x'));
  const CFOwned<CFString> copy = CFStringCreateMutableCopy(original.get());
  CFStringNormalize(copy.get(), kCFStringNormalizationFormC);
  EXPECT_EQ(CFStringGetLength(copy.get()), 601);
  EXPECT_EQ(CFStringGetLength(original.get()), 602);
  EXPECT_EQ(CFStringGetCharactersPtr(copy.get())[0], u'é');

  // Now the direct pointer is refused, as callers must be prepared for, and the characters have to
  // be copied out instead.
  TestHideCharacters(true);
  EXPECT_EQ(CFStringGetCharactersPtr(copy.get()), nullptr);
  UniChar part[3] = {};
  // Units 599 and 600 are the last two. The third place lies past the end and stays 0.
  CFStringGetCharacters(copy.get(), {599, 3}, part);  // reaches past the end
  EXPECT_EQ(std::u16string(part, 3), std::u16string(u"xx\0", 3));
  // The switch is global, so it is turned back for the tests that follow.
  TestHideCharacters(false);
}

TEST(CoreFoundation, StringsConvertStrictly) {
  // 0x8E is é in Mac Roman.
  EXPECT_EQ(CFStringCreateWithPascalString("\x8Et\x8E"_p, kTextEncodingMacRoman)->text, u"été");
  EXPECT_EQ(CFStringCreateWithCString("\xFF", kTextEncodingUTF8), nullptr);

  // The 255 bytes of room include the length byte, so 254 characters are the most that fit. A
  // longer text is not cut: the call fails and leaves an empty string.
  const CFOwned<CFString> long254 = MakeString(std::u16string(254, u'x'));
  const CFOwned<CFString> long255 = MakeString(std::u16string(255, u'x'));
  Str255 text;
  EXPECT_TRUE(CFStringGetPascalString(long254.get(), text, 255, kTextEncodingMacRoman));
  EXPECT_EQ(text[0], 254);
  EXPECT_FALSE(CFStringGetPascalString(long255.get(), text, 255, kTextEncodingMacRoman));
  EXPECT_EQ(text[0], 0);
  // Mac Roman has no such character, and the a before it is not delivered either.
  EXPECT_FALSE(CFStringGetPascalString(MakeString(u"a日").get(), text, 255, kTextEncodingMacRoman));
  EXPECT_EQ(text[0], 0);
}

TEST(CoreFoundation, ObjectsLiveUntilTheLastOwnerLetsGo) {
  // Reports its own destruction, so the test can see at which release it happens.
  struct Watched : CFObject {
    bool* gone;
    ~Watched() override { *gone = true; }
  };
  bool gone = false;
  CFOwned<Watched> first(new Watched);
  first->gone = &gone;
  // Adds a second owner to the same object, so resetting the first must not destroy it.
  CFOwned<Watched> second = CFRetain(first.get());
  first.reset();
  EXPECT_FALSE(gone);
  second.reset();
  EXPECT_TRUE(gone);
  CFRelease(nullptr);
}

TEST(CoreFoundation, ReadsPropertyLists) {
  // Holds what a parser may stumble over: a DOCTYPE with declarations inside, a comment that
  // contains a tag, entities, blanks that belong to the text, base64 broken across lines, and
  // empty elements in both spellings.
  const CFOwned<CFObject> list = Parsed(R"(<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//X//DTD PLIST 1.0//EN" "http://example.com/a.dtd" [ <!ENTITY a "b"> ]>
<!-- <plist> -->
<plist version="1.0"><dict>
  <key>name</key> <string> A &amp; "é" &lt;</string>
  <key>count</key> <integer>-12</integer> <key>ratio</key> <real>1.5e3</real>
  <key>on</key> <true/> <key>off</key> <false></false>
  <key>bytes</key> <data> QUJD
    RA== </data>
  <key>day</key> <date>2005-03-07T00:00:00Z</date>
  <key>list</key> <array> <string/> <dict/> <array></array> </array>
</dict></plist>
)");
  const auto* dictionary = dynamic_cast<const CFDictionary*>(list.get());
  ASSERT_NE(dictionary, nullptr);
  EXPECT_EQ(CFDictionaryGetValue<CFString>(dictionary, u"name")->text, u" A & \"é\" <");
  EXPECT_EQ(CFDictionaryGetValue<CFNumber>(dictionary, u"count")->integer, -12);
  EXPECT_EQ(CFDictionaryGetValue<CFNumber>(dictionary, u"ratio")->real, 1500);
  EXPECT_TRUE(CFDictionaryGetValue<CFBoolean>(dictionary, u"on")->value);
  EXPECT_FALSE(CFDictionaryGetValue<CFBoolean>(dictionary, u"off")->value);
  EXPECT_EQ(CFDictionaryGetValue<CFData>(dictionary, u"bytes")->bytes, "ABCD");
  // A date is handed over as the text it was written in.
  EXPECT_EQ(CFDictionaryGetValue<CFString>(dictionary, u"day")->text, u"2005-03-07T00:00:00Z");
  EXPECT_EQ(CFDictionaryGetValue<CFArray>(dictionary, u"list")->values.size(), 3u);
  // The key exists but holds a number, so asking for a string gives null, just as a missing key
  // does.
  EXPECT_EQ(CFDictionaryGetValue<CFString>(dictionary, u"count"), nullptr);  // of another kind
  EXPECT_EQ(CFDictionaryGetValue<CFString>(dictionary, u"none"), nullptr);
}

TEST(CoreFoundation, RefusesMalformedPropertyLists) {
  std::string deep;
  // Nesting this deep can exhaust the stack of a parser that calls itself for each level without a
  // limit.
  for (int i = 0; i < 100000; ++i) deep += "<array>";
  const std::string bodies[] = {
      "",
      "<dict>",
      "<dict><key>a</key></dict>",
      "<dict><string>a</string></dict>",
      "<dict></array>",
      "<string>a</key>",
      "<string>a",
      "<string>&a;</string>",
      "<string>\xFF</string>",
      "<integer>x</integer>",
      "<integer></integer>",
      "<real>nan</real>",
      "<data>***</data>",
      "<unknown/>",
      "<string>a</string><string>b</string>",
      deep,
  };
  for (const std::string& body : bodies) {
    // Shows only the first 80 characters, since the deep case is 700000 long.
    EXPECT_EQ(Parsed("<plist>" + body + "</plist>"), nullptr) << body.substr(0, 80);
  }
  // These stand without the surrounding element: input that breaks off early, a plist with no
  // value in it, and a value with no plist around it.
  for (const char* text : {"", "<", "<!--", "<!DOCTYPE", "<plist>", "<plist/>", "<dict/>"}) {
    EXPECT_EQ(Parsed(text), nullptr) << text;
  }
}

TEST(CoreFoundation, PreferencesLastAsLongAsTheProgram) {
  const CFString* program = CFSTR("app");
  // The preferred language comes from the environment, without the encoding after the dot.
  setenv("LANG", "fr_CA.UTF-8", 1);
  const auto languages = CFPreferencesCopyAppValue(CFSTR("AppleLanguages"), program);
  const auto& first = dynamic_cast<const CFArray&>(*languages).values.at(0);
  EXPECT_EQ(dynamic_cast<const CFString&>(*first).text, u"fr_CA");

  EXPECT_EQ(CFPreferencesCopyAppValue(CFSTR("key"), program), nullptr);
  // The new string's only owner here ends with this statement, so the value read back below shows
  // that the preferences keep it alive or keep a copy.
  CFPreferencesSetAppValue(CFSTR("key"), MakeString(u"value").get(), program);
  const auto value = CFPreferencesCopyAppValue(CFSTR("key"), program);
  EXPECT_EQ(dynamic_cast<const CFString&>(*value).text, u"value");
  // Values belong to one application; another one does not see them.
  EXPECT_EQ(CFPreferencesCopyAppValue(CFSTR("key"), CFSTR("other")), nullptr);
  // Compares pointers: the same literal has to give the same object each time.
  EXPECT_EQ(CFSTR("key"), CFSTR("key"));
}

}  // namespace
}  // namespace zv
