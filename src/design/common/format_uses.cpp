/*
 * Reads and writes the pattern within the bytes of a format's entry, and finds or renames the
 * format where forms use it. RenameFormatInPages does the work on one set of pages; counting and
 * renaming across the stored forms both rest on it.
 */
#include "design/common/format_uses.h"

#include <optional>

#include "design/common/design_document.h"
#include "design/common/object_references.h"
#include "design/common/stored_layouts.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// The pattern takes bytes 32 to 113 of an entry, length byte included. An entry must have at least
// 32 bytes, or substr and replace throw.
constexpr size_t kPatternPlace = 32, kPatternRoom = 82;

bool Names(const ObjectReference& reference, PView format) {
  return reference.type == kFormatsType && AreTextsEqual(reference.name, format);
}

}  // namespace

std::string PatternOfFormat(const NamedEntry& entry) {
  return std::string(
      ByteReader(std::string_view(entry.bytes).substr(kPatternPlace)).PStringSlot(kPatternRoom));
}

void SetPatternOfFormat(std::string& entry, std::string_view pattern) {
  ByteWriter slot;
  slot.PStringSlot(pattern, kPatternRoom);
  entry.replace(kPatternPlace, kPatternRoom, slot.View());
}

int32_t CountFormsWithFormat(PView format) {
  int32_t count = 0;
  // Renaming a format to its own name tells whether it is used. The bool adds 1 for each form, so
  // three uses in one form count once.
  ForEachStoredForm(
      [&](int16_t, FormLayout& form) { count += RenameFormatInPages(form.pages, format, format); });
  return count;
}

bool RenameFormatInPages(PageTable& pages, PView format, PView name) {
  return ChangeObjects(pages, [&](LayoutObject& object) {
    bool isFound = false;
    ForEachReference(object, [&](ObjectReference& reference) {
      if (Names(reference, format)) {
        reference.name = name;
        isFound = true;
      }
      return std::nullopt;
    });
    return isFound;
  });
}

OSErr RenameFormatInForms(DesignChange& change, PView format, PView name) {
  OSErr error = 0;
  const auto rename = [&](FormLayout& form) {
    return RenameFormatInPages(form.pages, format, name);
  };
  ForEachStoredForm([&](int16_t id, FormLayout& form) {
    // `rename` runs first on the visited form, to see whether it is concerned, and is then handed
    // to ChangeLayout for the change itself. After an error the remaining forms are left alone.
    if (error == 0 && rename(form)) error = ChangeLayout(change, id, rename);
  });
  // The function gets both names as arguments and captures nothing, so it doesn't depend on this
  // call's variables.
  change.TakeAlong(format, name, [](PView before, PView now) {
    ForEachDocument([&](DesignDocument& document) {
      if (document.type == kFormType && document.IsChanged()) document.RenameFormat(before, now);
      return false;
    });
  });
  return error;
}

}  // namespace zv
