/*
 * Replaces a database's table of text styles by the one in a document in the application's folder,
 * where an empty text from ReadKit means that the stored table stays as it is.
 */
#include "design/toolkit/style_kit.h"

#include <string>
#include <tuple>

#include "data/assets/style_sheets.h"
#include "data/pseudores/stored_table.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "platform/files/resources.h"
#include "shell/base/locations.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/spec_files.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr int16_t kTableId = 128;

// Empty: there is no such document, or no sound style in it.
std::string ReadKit() {
  FSSpec document;
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kApplicationFolder, false);
  if (!folder || VFile(*folder, VText("Zv Marketry.Zxr")).GetFSSpec(document) != 0) return {};
  // Opening and using a resource file changes the current one, so it is noted first and set back
  // at the end.
  const int16_t before = CurResFile(), file = OpenResourceForkOfFile(document, kPermRead);
  if (file == -1) return {};
  UseResFile(file);
  const Handle styles = Get1Resource(kStylesType, kTableId);
  // The bytes are copied before the file closes, because closing it frees the handles of its
  // resources.
  const std::string kit(ReadStyleSheets(styles).empty() ? std::string_view()
                                                        : BytesOfHandle(styles));
  CloseResFile(file);
  UseResFile(before);
  return kit;
}

}  // namespace

void TakeStyleKit() {
  if (!HasDesignAccess()) return;
  const std::string kit = ReadKit();
  if (kit.empty()) return;
  const auto take = [&](std::string& styles) {
    styles = kit;
    return OSErr{0};
  };
  std::ignore = ChangeStoredTable(kStylesType, kTableId, take, IfHeld::kGiveUp);
}

}  // namespace zv
