// Texts on their way to browsers and back.
//
// The program works in a set of characters of its own, browsers in the one of the settings. A page
// is converted once, when it is sent; until then everything in it is in the program's set.
#pragma once

#include <cstdint>
#include <optional>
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
std::string WebConvertFromWeb(std::string_view text);  // from the set of the settings
// A whole page. What the set of the settings lacks is written as references.
std::string WebConvertPage(std::string_view page);
bool IsUtf8Text(std::string_view bytes);  // and can't be in another set
// What others have written, as addresses, fields of requests and pages on disk, is in UTF-8
// wherever it can be read so; else in the set of the settings. In a page, characters that the
// program's set lacks are written as references.
std::string ReadForeignText(std::string_view text);
std::string ReadForeignPage(std::string_view page);

// What a visitor has entered: in UTF-8, or in the set of the page, which forms of other pages may
// use. Characters that the program's set lacks become letters that look alike, or "?".
struct EnteredText {
  std::string text;
  bool isWhole = true;  // false: it lacked some
};
enum class EnteredIn : uint8_t { kPageSet, kUtf8 };
EnteredText TakeEnteredText(std::string_view text, EnteredIn set);

std::string URLDecodeAndConvert(std::string_view text);
// Parts of an address as everybody reads them: in UTF-8. In a query "=" and "&" divide what is
// sent. Of one that is coded already, only blanks and foreign letters are left to be coded.
std::string EncodeUrlPath(std::string_view path);
std::string EncodeUrlQuery(std::string_view query);
std::string EncodeUrlRest(std::string_view address);

std::string IPAddressToText(uint32_t address);

// As a value of the type that another one has, for whose place it is meant; anything that isn't
// read from a text becomes a text itself. None: it doesn't fit, as "2.5" no whole number.
std::optional<OwnedValue> WebTextToValue(std::string_view text, const TypedValue& like);

// Names as browsers and "Content-Type" know them; empty for the user's own set.
std::string WebCharacterSetName();

}  // namespace zv
