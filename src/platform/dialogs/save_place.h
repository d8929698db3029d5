// Asks where to save a file that a dialog of the platform makes.
#pragma once

#include <optional>
#include <string>

#include "platform/files/file_types.h"

namespace zv {

struct SavePlace {
  FSRef folder;
  std::u16string name;

  std::string Path() const;  // empty: nothing can have this name
};

// Nothing when the user cancels. An existing file of that name is to be replaced.
std::optional<SavePlace> AskForSavePlace(const std::u16string& proposedName);

}  // namespace zv
