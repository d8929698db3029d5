// A kind of documents, as the format menu of a file dialog offers it.
#pragma once

#include <string_view>
#include <vector>

#include "platform/files/file_types.h"
#include "toolbox/core/string.h"

namespace zv {

class VFileDialogFilter;

class VFileFilter : public VObject {
 public:
  struct Type {
    OSType type;  // of our own, see file_types.h
    OSType creator;
  };

  VFileFilter() = default;
  // Type 0: none.
  explicit VFileFilter(const VString& description, OSType type = 0, OSType creator = 0);

  // The first type given becomes the default one, even if it isn't registered. Only registered
  // types count when files are matched.
  void AddType(OSType type, OSType creator = 0);
  // Of any length, without the "."; for names only.
  void AddExtension(const VString& extension) { fExtensions.emplace_back(extension); }
  void SetDefaultType(OSType type) { fDefaultType = type; }

  const VString& GetDescription() const { return fDescription; }
  OSType GetDefaultType() const { return fDefaultType; }
  const std::vector<Type>& GetTypes() const { return fTypes; }

  // A filter without types and extensions takes every file. The dialog may let extensions count
  // beside the platform's types; files without such a type always go by their extension.
  bool AcceptsFile(const VString& name, OSType platformType,
                   const VFileDialogFilter* dialog = nullptr) const;
  bool AcceptsItem(const FSRef& item, const VFileDialogFilter* dialog = nullptr) const;

 private:
  VStr<63> fDescription;
  OSType fDefaultType = 0;
  std::vector<Type> fTypes;
  std::vector<VText> fExtensions;
};

}  // namespace zv
