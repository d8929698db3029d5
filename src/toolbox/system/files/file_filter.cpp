/*
 * Decides whether a file belongs to a kind of document. AcceptsItem asks the platform for an
 * item's type and extension and leaves the decision to AcceptsFile, which tries the filter's
 * extensions before its types.
 */
#include "toolbox/system/files/file_filter.h"

#include <algorithm>

#include "platform/files/catalog.h"
#include "toolbox/system/files/dialog_filter.h"
#include "toolbox/system/files/file_types.h"

namespace zv {

namespace {

bool HasExtension(const VString& name, const std::vector<VText>& extensions) {
  const UniView text(name);
  // Only what follows the last point counts: "a.tar.gz" has the extension "gz".
  const size_t point = std::u16string_view(text).rfind(u'.');
  if (point == std::u16string_view::npos) return false;
  const VText extension(std::u16string_view(text).substr(point + 1));
  return std::ranges::any_of(extensions, [&](const VText& wanted) {
    // Equal length together with a common beginning means that the whole extension matches.
    return wanted.GetLength() == extension.GetLength() && extension.BeginsWith(wanted);
  });
}

}  // namespace

VFileFilter::VFileFilter(const VString& description, OSType type, OSType creator)
    : fDescription(description) {
  if (type) AddType(type, creator);
}

void VFileFilter::AddType(OSType type, OSType creator) {
  if (gFileTypes.IsRegistered(type)) fTypes.push_back({type, creator});
  if (fDefaultType == 0) fDefaultType = type;
}

bool VFileFilter::AcceptsFile(const VString& name, OSType platformType,
                              const VFileDialogFilter* dialog) const {
  constexpr OSType kText = "TEXT"_4;
  if (fTypes.empty() && fExtensions.empty()) return true;
  if (HasExtension(name, fExtensions)) return true;
  const OSType extension = GetExtensionCodeOfName(name);
  for (const auto& [type, creator] : fTypes) {
    if (type == kAnyFileType) return true;
    const OSType expected = gFileTypes.PlatformTypeOf(type);
    const bool isExpected = platformType == expected;
    // A file with a platform type is judged by that alone unless the dialog lets extensions count
    // for this type. A mismatch rules out only this type, so the loop goes on.
    if (platformType != 0 && !(dialog && dialog->MatchesTypeByExtension(type))) {
      if (isExpected) return true;
      continue;
    }
    // Text files of all kinds share a platform type.
    if (isExpected && (expected != kText || type == kText)) return true;
    if (extension == gFileTypes.ExtensionOf(type)) return true;
  }
  return false;
}

bool VFileFilter::AcceptsItem(const FSRef& item, const VFileDialogFilter* dialog) const {
  LSItemInfo info;
  // An item the platform can't describe is accepted rather than hidden.
  if ((fTypes.empty() && fExtensions.empty()) || LSCopyItemInfoForRef(item, &info) != 0)
    return true;
  // The point is put back because AcceptsFile expects a name: "txt" becomes ".txt".
  return AcceptsFile(VText(u'.' + info.extension), info.type, dialog);
}

}  // namespace zv
