// Where names in typed code are looked up. Tools that compile code without an open database put
// functions of their own in place.
#pragma once

#include <cstdint>

#include "lang/tokens/token_stream.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/typed_value.h"

namespace zv {

struct NamedField {
  int16_t field = 0;  // 0: there is none
  bool isSubtable = false;
};

// Default: the open database and its plug-ins.
struct NameSource {
  static int16_t FindTableOfStructure(PView name);
  static NamedField FindFieldOfStructure(const ZvFieldReference& place, PView name);
  static bool FindMethodOfDatabase(PView name, PStr<31>& spelling);
  static bool FindConstantOfPlugin(PView name, PStr<31>& stored);
  static bool ReadConstantOfPlugin(PView stored, TypedValue& value);

  int16_t (*FindTable)(PView name) = FindTableOfStructure;  // 0: none
  // In a table, which is a reference without a field, or in the subtable that a reference leads to.
  NamedField (*FindField)(const ZvFieldReference& place, PView name) = FindFieldOfStructure;
  // False: there is none that the running process may see.
  bool (*FindMethod)(PView name, PStr<31>& spelling) = FindMethodOfDatabase;
  // Whether the running process serves the web, and may call only what is meant for that.
  bool (*IsRestrictedToWebMethods)() = [] { return false; };

  // Constants. `stored` is what a token holds: the name, or the numbers that stand for it. Reading
  // one puts a copy into a value that is undefined.
  bool (*FindConstant)(PView name, PStr<31>& stored) = FindConstantOfPlugin;
  bool (*ReadConstant)(PView stored, TypedValue& value) = ReadConstantOfPlugin;
};
inline constinit NameSource gNameSource;

}  // namespace zv
