// Reads XML property lists: a small part of XML, and nothing that could grow beyond its source.

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string_view>
#include <utility>

#include "platform/base/core_foundation.h"

namespace zv {
namespace {

// Nested dictionaries and arrays recurse, so this limits the stack that a source can use. The
// outermost value has depth 0.
constexpr int kDeepest = 64;

// A recursive descent over the text. ReadTag takes one tag and leaves its name and form in fTag,
// fClosed and fEmpty; the Read methods act on these and consume the closing tag of their own
// element. A null result anywhere is passed up, so a damaged list gives nothing rather than a
// part.
class PropertyListReader {
 public:
  explicit PropertyListReader(std::string_view text) : fRest(text) {}

  CFOwned<CFObject> ReadDocument() {
    if (fRest.starts_with("\xEF\xBB\xBF")) fRest.remove_prefix(3);
    SkipToElement();
    if (!ReadTag() || fTag != "plist" || fClosed || fEmpty) return nullptr;
    CFOwned<CFObject> value = ReadTag() ? ReadValue(0) : nullptr;
    // Exactly one value may stand in the plist element; a second one would show up here as an
    // opening tag.
    if (!value || !ReadTag() || fTag != "plist" || !fClosed) return nullptr;
    SkipToElement();
    return fRest.empty() ? std::move(value) : nullptr;
  }

 private:
  // Blanks, comments, processing instructions and the document type, with or without declarations.
  void SkipToElement() {
    for (;;) {
      const size_t text = fRest.find_first_not_of(" \t\r\n");
      fRest.remove_prefix(text == fRest.npos ? fRest.size() : text);
      if (fRest.starts_with("<!--")) {
        SkipPast("-->");
      } else if (fRest.starts_with("<?")) {
        SkipPast("?>");
      } else if (fRest.starts_with("<!DOCTYPE")) {
        // Declarations in brackets contain ">" themselves, so with a "[" first the end is "]>".
        const size_t end = fRest.find_first_of("[>");
        SkipPast(end != fRest.npos && fRest[end] == '[' ? "]>" : ">");
      } else {
        return;
      }
    }
  }

  void SkipPast(std::string_view end) {
    const size_t found = fRest.find(end);
    // An end that is missing uses up the rest, which makes the next ReadTag fail.
    fRest.remove_prefix(found == fRest.npos ? fRest.size() : found + end.size());
  }

  // Sets fTag, and whether it closes an element or is one without content.
  bool ReadTag() {
    SkipToElement();
    const size_t end = fRest.find('>');
    if (!fRest.starts_with('<') || end == fRest.npos) return false;
    std::string_view tag = fRest.substr(1, end - 1);
    fRest.remove_prefix(end + 1);
    fClosed = tag.starts_with('/');
    if (fClosed) tag.remove_prefix(1);
    fEmpty = tag.ends_with('/');
    if (fEmpty) tag.remove_suffix(1);
    // Attributes are dropped: of `plist version="1.0"` only "plist" remains.
    fTag = tag.substr(0, tag.find_first_of(" \t\r\n"));
    return true;
  }

  // Up to the closing tag of the element that was opened last.
  bool ReadText(std::string& text) {
    static constexpr struct {
      std::string_view name;
      char character;
    } kEntities[] = {
        {"&lt;", '<'}, {"&gt;", '>'}, {"&amp;", '&'}, {"&quot;", '"'}, {"&apos;", '\''}};

    text.clear();
    // An element such as <string/> has no closing tag to wait for; its text is empty.
    if (fEmpty) return true;
    // Kept because ReadTag below overwrites fTag.
    const std::string_view element = fTag;
    while (!fRest.empty() && fRest[0] != '<') {
      const size_t plain = std::min(fRest.find_first_of("&<"), fRest.size());
      text += fRest.substr(0, plain);
      fRest.remove_prefix(plain);
      if (!fRest.starts_with('&')) continue;
      const auto* entity = std::ranges::find_if(
          kEntities, [this](const auto& known) { return fRest.starts_with(known.name); });
      // Only the five names above are known; numeric references fail too.
      if (entity == std::end(kEntities)) return false;
      // What was replaced isn't looked at again: "&amp;lt;" gives "&lt;", not "<".
      text += entity->character;
      fRest.remove_prefix(entity->name.size());
    }
    return ReadTag() && fClosed && fTag == element;
  }

  // Expects that ReadTag has just read the opening tag.
  CFOwned<CFObject> ReadValue(int depth) {
    if (fClosed || depth > kDeepest) return nullptr;
    if (fTag == "dict") return ReadDictionary(depth);
    if (fTag == "array") return ReadArray(depth);

    const std::string_view kind = fTag;
    std::string text;
    if (!ReadText(text)) return nullptr;
    if (kind == "string" || kind == "date") return MakeText(text);
    if (kind == "integer" || kind == "real") return MakeNumber(text);
    if (kind == "data") return MakeData(text);
    if (kind != "true" && kind != "false") return nullptr;
    CFOwned<CFBoolean> value(new CFBoolean);
    value->value = kind == "true";
    return value;
  }

  CFOwned<CFObject> ReadDictionary(int depth) {
    CFOwned<CFDictionary> dictionary(new CFDictionary);
    if (fEmpty) return dictionary;
    while (ReadTag()) {
      // The closing tag must fit the element; any other one makes the whole list invalid.
      if (fClosed) return fTag == "dict" ? std::move(dictionary) : nullptr;
      std::string key;
      std::u16string name;
      if (fTag != "key" || !ReadText(key) || !TextToUnicode(key, kTextEncodingUTF8, name)) break;
      CFOwned<CFObject> value = ReadTag() ? ReadValue(depth + 1) : nullptr;
      if (!value) break;
      // When a key comes twice, the later value wins.
      dictionary->values.insert_or_assign(std::move(name), std::move(value));
    }
    return nullptr;
  }

  CFOwned<CFObject> ReadArray(int depth) {
    CFOwned<CFArray> array(new CFArray);
    if (fEmpty) return array;
    while (ReadTag()) {
      if (fClosed) return fTag == "array" ? std::move(array) : nullptr;
      CFOwned<CFObject> value = ReadValue(depth + 1);
      if (!value) break;
      array->values.push_back(std::move(value));
    }
    return nullptr;
  }

  static CFOwned<CFObject> MakeText(const std::string& text) {
    CFOwned<CFString> string(new CFString);
    return TextToUnicode(text, kTextEncodingUTF8, string->text) ? std::move(string) : nullptr;
  }

  // First tried as an integer, then as a real: "2.5" stops at the point in the first attempt, so
  // it is read again and stored as 2.5 and 2.
  static CFOwned<CFObject> MakeNumber(const std::string& text) {
    CFOwned<CFNumber> number(new CFNumber);
    const char* end = text.data() + text.size();
    // For an empty text from_chars also stops at the end, hence the second condition.
    if (std::from_chars(text.data(), end, number->integer).ptr == end && !text.empty()) {
      number->real = static_cast<double>(number->integer);
      return number;
    }
    const auto [last, error] = std::from_chars(text.data(), end, number->real);
    // from_chars accepts "inf" and "nan" as well, which are refused here.
    if (last != end || error != std::errc() || !std::isfinite(number->real)) return nullptr;
    constexpr double kLimit = 9223372036854774784.0;  // the largest below 2^63
    // Casting a double outside of int64_t is undefined. INT64_MAX itself would round up to 2^63 as
    // a double, so it can't be the limit.
    number->integer = static_cast<int64_t>(std::clamp(number->real, -kLimit, kLimit));
    return number;
  }

  // Decodes Base64 by collecting 6 bits per digit and giving off a byte once there are 8. "TWE=":
  // T and W are 19 and 22, 12 bits worth 1238; shifted by 4 that is 77, "M". E adds 4, and the low
  // byte of 79236 >> 2 is 97, "a". The 2 bits left over are dropped.
  static CFOwned<CFObject> MakeData(const std::string& text) {
    static constexpr std::string_view kDigits =
        "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    CFOwned<CFData> data(new CFData);
    uint32_t bits = 0;
    int count = 0;
    for (const char c : text) {
      const size_t digit = kDigits.find(c);
      if (digit == kDigits.npos) {
        if (std::string_view(" \t\r\n=").find(c) == std::string_view::npos) return nullptr;
        continue;
      }
      // Bits already given off may run out at the top; the cast to char below takes only the
      // lowest 8.
      bits = bits << 6 | static_cast<uint32_t>(digit);
      count += 6;
      if (count < 8) continue;
      count -= 8;
      data->bytes += static_cast<char>(bits >> count);
    }
    return data;
  }

  // Views into the caller's text, which has to outlive the reader.
  std::string_view fRest, fTag;
  bool fClosed = false, fEmpty = false;
};

}  // namespace

// `data` must not be null. The values hold copies of their text, so the result doesn't depend on
// it afterwards.
CFOwned<CFObject> CFPropertyListCreateFromXMLData(const CFData* data) {
  return PropertyListReader(data->bytes).ReadDocument();
}

}  // namespace zv
