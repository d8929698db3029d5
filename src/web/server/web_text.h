// Texts on their way to browsers and back.
//
// The program works in a set of characters of its own, browsers in the one of the settings. A page
// is converted once, when it is sent; until then everything in it is in the program's set.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "lang/values/value_ops.h"

namespace zv {

enum class WebEscaping : uint8_t {
  kNone,  // only converts
  kHtml,  // for texts and attributes of pages
  kUrl,   // for parts of addresses
};

// In the set of the settings.
std::string WebConvertBuffer(std::string_view text, WebEscaping escaping, bool escapesColon = true);
// For texts of pages: characters that mean something in HTML, or in the syntax of our own tags, are
// written as references. The rest is converted with the page.
std::string WebEscapeHtml(std::string_view text);
std::string WebConvertFromWeb(std::string_view text);

// What a visitor has entered. Characters that the program's set lacks become letters that look
// alike, or "?".
struct EnteredText {
  std::string text;
  bool isWhole = true;  // false: it lacked some. Known of UTF-8 only.
};
enum class EnteredIn : uint8_t { kPageSet, kUtf8 };
EnteredText TakeEnteredText(std::string_view text, EnteredIn set);

std::string URLDecodeAndConvert(std::string_view text);
// The same of a path, which browsers write in UTF-8 whatever the page's set is.
std::string URLDecodePath(std::string_view path);

// Of what was entered in a browser, which ends lines in its own way.
std::string WithOwnLineEnds(std::string text);

// What a browser sent can't be the beginning of a fragment of a page, see AppendPageText.
constexpr char kPageFragmentMark = 1;
std::string_view WithoutFragmentMark(std::string_view text);

std::string IPAddressToText(uint32_t address);

// As a value of the type that another one has, for whose place it is meant; anything that isn't
// read from a text becomes a text itself.
OwnedValue WebTextToValue(std::string_view text, const TypedValue& like);

// Names as browsers and "Content-Type" know them; empty for the user's own set.
std::string WebCharacterSetName();

}  // namespace zv
