// What the XML commands share about parsers: where documents lie, how problems are told, and which
// encodings there are.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "shell/base/dom_parser.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Where a document lies that a method names by an address, a path of the program ("Disk:Folder:x",
// or from the database's folder on) or one that begins with "/". Nothing is cut.
struct XmlLocation {
  std::string address;  // of http or https
  std::string path;     // of the host, in UTF-8; empty: there is no such place
  bool exists = false;  // the file
  bool IsThere() const { return exists || !address.empty(); }  // as far as one can tell
};
XmlLocation ConvertPathForParser(std::string_view location);

// The bytes of a document, and where its parts may come from.
struct XmlBytes {
  std::string bytes;
  std::string path, folder;  // empty: it came from no file
  VText problem;             // why there are none
};
XmlBytes ReadXmlLocation(const XmlLocation& location);

// "message : line 3, column 7."
PStr<255> FormatParserErrorText(const XmlProblem& problem);

bool IsSupportedEncoding(const VString& name);

}  // namespace zv
