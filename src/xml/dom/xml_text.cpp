/*
 * Converts between the program's character set, 16-bit text and UTF-8, with VText in the middle
 * each time. Results are strings of their own, so they outlast the temporary texts they are made
 * from.
 */
#include "xml/dom/xml_text.h"

#include "toolbox/core/outside_text.h"
#include "toolbox/core/string.h"

namespace zv {

std::u16string XmlText(std::string_view text) {
  return std::u16string(VText(PView(text)).GetView());
}

std::string ProgramText(std::u16string_view text) {
  return std::string(std::string_view(ByteView(VText(text), kMacCharSet)));
}

std::string ProgramText(const char16_t* text) {
  // Tested because a view can't be made from null, which the library uses for a name or value that
  // isn't there.
  return text ? ProgramText(std::u16string_view(text)) : std::string();
}

std::string ContentText(std::u16string_view text) {
  return WithOwnLineEnds(WithoutFragmentMarks(ProgramText(text)));
}

std::string Utf8OfProgramText(std::string_view text) {
  return std::string(std::string_view(ByteView(VText(PView(text)), kUtf8CharSet)));
}

}  // namespace zv
