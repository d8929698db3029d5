// The editor in which users change their copies of forms. The command that opens it waits for them.
#pragma once

#include <memory>
#include <optional>

#include "design/common/object_parcel.h"
#include "platform/files/file_types.h"

namespace zv {

// Objects that the method offers them.
class UserLibrary {
 public:
  virtual ~UserLibrary() = default;
  virtual std::optional<ObjectParcel> Choose() = 0;  // nothing: the user has cancelled
};
// Filled by the object libraries. Null: the document is none.
struct UserFormHost {
  std::unique_ptr<UserLibrary> (*OpenLibrary)(const FSSpec& document) =
      [](const FSSpec&) -> std::unique_ptr<UserLibrary> { return nullptr; };
};
inline constinit UserFormHost gUserFormHost;

void InstallUserFormEditor();

}  // namespace zv
