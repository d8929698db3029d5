// Pages on their way from the web folder, or from a method, to the visitor.
#pragma once

#include <string>
#include <string_view>

#include "platform/files/file_types.h"

namespace zv {

// With its tags expanded. 0, kErrNotFound, or kPageCutOff when it didn't come to its end.
constexpr OSErr kPageCutOff = -10;
OSErr ReadPage(std::string_view url, std::string& page);
OSErr ExpandPage(std::string& text);  // of a method, in the program's set

// What stands between the body's tags of another page, for the one at `includer` on disk. False:
// there is none, or it is the same.
bool IncludePage(std::string_view url, std::string_view includer, std::string& page);

// Links to methods and to pages with tags lead on within the running process's session, if it has
// one. What lies beside the page is found there, whatever address has led to it. `url`: its place
// in the web folder; empty for the text of a method, which counts as lying at its root.
std::string KeepLinksInSession(std::string page, std::string_view url);
// Forms that a method of the visitor has opened in other windows, at the top of its page.
std::string OfferOpenedForms(std::string page);

}  // namespace zv
