// What texts of visitors, other programs and documents may hold before they become values.
#pragma once

#include <string>

namespace zv {

// A value that begins with it is a piece of a page, with tags and all; others show as text. Only
// methods of the database make such pieces. Methods also take texts apart, so a text from outside
// holds the mark nowhere.
constexpr char kPageFragmentMark = 1;
std::string WithoutFragmentMarks(std::string text);

// As methods get what others have sent: without the mark, and with no beginning of a page's tag,
// since tags run in all that a method sends. Their "<" or "!" becomes a character that looks alike.
std::string TextFromOutside(std::string text);
// The same for files, which methods may send as pages: each of their tags becomes a plain comment
// of the same length. All else stays as it is.
std::string BytesFromOutside(std::string bytes);

// Lines end with a return, as the program's own do.
std::string WithOwnLineEnds(std::string text);

}  // namespace zv
