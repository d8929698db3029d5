#pragma once

// The bars around a tool, in one text:
//
//   dock 14900 {
//     menus 14901 "Report" top { menu 2003 title "Report" opens 14906 }
//     bar 14904 "Text" top grip {
//       list 1000 "Font" width 112 fonts
//       gap
//       button 500 "Bold" icon 14939 toggles key cmd+B
//       group 520 { button 503 "Left" icon 14942  button 504 "Centre" icon 14943 }
//     }
//     status 14907 { text 1200 width 200  right  light "Caps Lock" }
//   }
//
// A name behind the number of a command is the command's, which all its controls and menus show.
// The words of each control stand in bars.cpp.

#include <set>

#include "tools/rescomp/collection.h"

namespace zv {

// Behind the word `dock`.
void CompileDock(Source& source, Collection& collection);

// The docks of a file as such texts. Adds the resources that they are made of to `told`.
std::string DumpDocks(const ResFile& file, std::set<const Resource*>& told);

}  // namespace zv
