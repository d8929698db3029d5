/*
 * Lists the paper sizes found in a printer's description text. ReadPageSizes makes the record's
 * printer current in a print session, finds its description file and passes the text to
 * ParsePageSizes. That first looks for the encoding the text declares, then collects each size
 * line that has a bracketed pair of numbers, converting the names to MacRoman.
 */
#include "lang/commands/page_sizes.h"

#include <cstdlib>

#include "platform/base/core_foundation.h"
#include "platform/base/text_encodings.h"
#include "platform/files/whole_file.h"
#include "toolbox/graphics/printing/print_record.h"
#include "toolbox/graphics/printing/print_session.h"

namespace zv {
namespace {

constexpr struct {
  std::string_view name;
  TextEncoding encoding;
} kEncodings[] = {
    {"UTF-8", 0x08000100}, {"UTF-16", 0x100},     {"ISOLatin1", 0x201}, {"ISOLatin2", 0x202},
    {"ISOLatin5", 0x209},  {"JIS83-RKSJ", 0xA01}, {"MacStandard", 0},   {"WindowsANSI", 0x500},
};

// Behind a tab, up to the end of the line.
std::optional<TextEncoding> EncodingOf(std::string_view text) {
  constexpr std::string_view kKey = "*LanguageEncoding:";
  for (size_t at = text.find(kKey); at != text.npos; at = text.find(kKey, at)) {
    const size_t tab = text.find('\t', at);
    const size_t end = tab == text.npos ? tab : text.find_first_of("\r\n", tab);
    // A declaration without a tab or a line end behind it ends the search; one with an unknown
    // name does not, and the search goes on after its line.
    if (end == text.npos) return std::nullopt;
    for (const auto& known : kEncodings)
      if (text.substr(tab + 1, end - tab - 1) == known.name) return known.encoding;
    at = end;
  }
  return std::nullopt;
}

// Without a known encoding, or when a conversion fails, the name keeps its bytes.
std::string InProgramSet(std::string_view name, std::optional<TextEncoding> encoding) {
  std::u16string characters;
  std::string converted;
  const bool isKnown = encoding && TextToUnicode(name, *encoding, characters) &&
                       TextFromUnicode(characters, kTextEncodingMacRoman, converted);
  return isKnown ? converted : std::string(name);
}

}  // namespace

std::vector<PageSize> ParsePageSizes(std::string_view text) {
  constexpr std::string_view kKey = "*PageSize";
  const std::optional<TextEncoding> encoding = EncodingOf(text);
  std::vector<PageSize> sizes;
  for (size_t at = text.find(kKey); at != text.npos; at = text.find(kKey, at + 1)) {
    // Only a keyword right behind a line end counts, which drops lines such as "*OpenUI *PageSize:
    // PickOne".
    if (at == 0 || (text[at - 1] != '\r' && text[at - 1] != '\n')) continue;
    size_t start = std::min(at + kKey.size() + 1, text.size());
    const size_t end = std::min(text.find_first_of("\r\n:", start), text.size());
    // The readable name behind the slash is preferred. "*PageSize A4/A4 Paper: "<</PageSize[595
    // 842]>>"" gives "A4 Paper", 595 and 842.
    if (const size_t slash = text.find('/', start); slash < end) start = slash + 1;
    const size_t lineEnd = std::min(text.find_first_of("\r\n", end), text.size());
    const size_t open = text.find('[', start);
    // A missing bracket gives npos, the greatest value, so this one test also covers a bracket on
    // a later line.
    if (open >= lineEnd) continue;
    const std::string numbers(text.substr(open + 1, lineEnd - open - 1));
    const size_t blank = numbers.find(' ');
    // atoi stops at the closing bracket; with no blank between the numbers the height is 0.
    const char* const second = blank == numbers.npos ? "" : numbers.c_str() + blank + 1;
    sizes.push_back({InProgramSet(text.substr(start, end - start), encoding),
                     static_cast<int16_t>(std::atoi(numbers.c_str())),
                     static_cast<int16_t>(std::atoi(second))});
  }
  return sizes;
}

std::optional<std::vector<PageSize>> ReadPageSizes(const PrintRecord& record) {
  // Must outlive the use of the printer, which is borrowed from the session and not released here.
  const StPrintSession session;
  ApplyPrintRecordPrinter(record);
  PMPrinter printer = nullptr;
  PMSessionGetCurrentPrinter(session, &printer);
  CFOwned<CFURL> file;
  if (PMPrinterGetDescriptionURL(printer, CFSTR("PMPPDDescriptionType"), &file) != kPMNoError)
    return std::nullopt;
  std::string text;
  // A file that cannot be read gives an empty list, unlike a printer without a description.
  return ReadWholeFile(file->path, &text) == 0 ? ParsePageSizes(text) : std::vector<PageSize>();
}

}  // namespace zv
