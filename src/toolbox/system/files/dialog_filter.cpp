/*
 * Fills a file dialog's list of filters and its options, either from arrays of types and
 * descriptions or from a dialog resource, and answers questions about them. Both ways end in
 * AddFilter, and filter positions count from 1. Types that the registry lacks are registered on
 * the way and noted in fMadeTypes, which the destructor uses to take them out again. A type made
 * here is therefore good for no longer than the dialog filter that made it.
 */
#include "toolbox/system/files/dialog_filter.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "toolbox/system/files/file_types.h"
#include "toolbox/system/files/picture_services.h"
#include "toolbox/system/files/resource_file.h"

namespace zv {
namespace {

// As the main type of an 'FGET' filter this code brings in the types that gPictureServices lists,
// and the types that follow it in the resource are passed over.
constexpr OSType kPictureTypes = "grip"_4;

// Switches of both dialog resources, then those of each.
enum DialogSwitch : uint8_t {
  kTranslation = 0x80,
  kMatchAllByExtension = 0x40,

  kAllowPreviews = 0x20,
  kDontResolveAliases = 0x08,
  kAllowOpenPackages = 0x04,
  kSelectAllReadable = 0x02,
  kAllowMultipleFiles = 0x01,

  // The same bit as kAllowPreviews. They do not clash, because each constructor tests the switches
  // of its own resource: 0xA0 means translation with previews in 'FGET', but translation with no
  // menu for one filter in 'FPUT'.
  kNoMenuForOneFilter = 0x20,
};

constexpr size_t kReferenceSlot = 32;

}  // namespace

VFileDialogFilter::~VFileDialogFilter() {
  // Each registration made here has its own entry, even when a type was asked for twice, so
  // registering and unregistering stay in balance.
  for (const OSType type : fMadeTypes) gFileTypes.Unregister(type);
}

// The reference stays good when more filters are added, since the vector moves the pointers and
// not the filters.
VFileFilter& VFileDialogFilter::AddFilter(std::unique_ptr<VFileFilter> filter) {
  fFilters.push_back(std::move(filter));
  return *fFilters.back();
}

const VFileFilter* VFileDialogFilter::GetFilter(int32_t position) const {
  // With three filters, 1 to 3 give a filter, while 0 and 4 give null.
  return position >= 1 && position <= std::ssize(fFilters) ? fFilters[position - 1].get() : nullptr;
}

void VFileDialogFilter::GetPosition(int16_t* horizontal, int16_t* vertical) const {
  *horizontal = fHorizontal;
  *vertical = fVertical;
}

void VFileDialogFilter::SetButtonTexts(const VString& first, const VString& second) {
  fButtons[0] = first;
  fButtons[1] = second;
}

bool VFileDialogFilter::GetButtonText(int32_t which, VString& text) const {
  // `text` is left as it was when the answer is false.
  if (which < 1 || which > 2 || fButtons[which - 1].IsEmpty()) return false;
  text = fButtons[which - 1];
  return true;
}

OSType VFileDialogFilter::GetChosenDefaultType() const {
  // A pick of 0 means that the user chose none, so the filter shown first counts: picked 0 and
  // current 2 give the default type of filter 2.
  const VFileFilter* filter = GetFilter(fPickedFilter ? fPickedFilter : fCurrentFilter);
  return filter ? filter->GetDefaultType() : 0;
}

bool VFileDialogFilter::MatchesTypeByExtension(OSType type) const {
  return options.matchAllByExtension ||
         std::ranges::find(fExtensionMatched, type) != fExtensionMatched.end();
}

OSType VFileDialogFilter::TypeOfPlatformType(OSType platformType) {
  const OSType known = gFileTypes.TypeOfPlatformType(platformType);
  // A type made for a dialog is not reused, because it vanishes with the dialog filter that made
  // it. Another registration is made instead, which this object owns.
  if (known && !gFileTypes.IsMadeForDialogs(known)) return known;
  return fMadeTypes.emplace_back(gFileTypes.RegisterPlatformType(platformType));
}

OSType VFileDialogFilter::TypeOfExtension(OSType extension) {
  // The lookup needs the normalized code, while RegisterExtension below gets the extension as it
  // was given.
  const OSType known = gFileTypes.TypeOfExtension(NormalizeExtensionCode(extension));
  if (known && !gFileTypes.IsMadeForDialogs(known)) return known;
  return fMadeTypes.emplace_back(gFileTypes.RegisterExtension(extension));
}

void VFileDialogFilter::AddPictureFileTypes(VFileFilter& filter) {
  for (const auto& [platformType, extension] : gPictureServices.FileTypes()) {
    const OSType known = gFileTypes.TypeOfPlatformType(platformType);
    // The platform type is tried first; the extension decides when no type is known for it.
    const OSType type = known ? known : TypeOfExtension(extension);
    filter.AddType(type);
    // This makes MatchesTypeByExtension true for pictures even when matchAllByExtension is off.
    AddExtensionMatchedType(type);
  }
}

void VFileDialogFilter::AddFilters(const VArrayLong& types, const VArrayString& descriptions,
                                   int32_t typeKind, OSType creator) {
  // The descriptions set the count, so `types` must have an entry at each of their positions.
  // Types beyond the last description are ignored.
  for (int32_t i = 1; i <= descriptions.GetCount(); ++i) {
    OSType type = static_cast<OSType>(types.GetLong(i));
    // The type for any file and 0 stand for no particular type, so they go to the filter
    // unconverted, as do types of kind kFileTypes.
    if (type != kAnyFileType && type != 0) {
      if (typeKind == kPlatformTypes) type = TypeOfPlatformType(type);
      if (typeKind == kExtensions) type = TypeOfExtension(type);
    }
    VStr<63> description;
    descriptions.GetString(description, nullptr, i);
    AddFilter(std::make_unique<VFileFilter>(description, type, creator));
  }
}

std::optional<uint8_t> VFileDialogFilter::ReadResource(VResourceFile& file, ResType type,
                                                       int16_t id, const ReadTypes& readTypes) {
  const Handle resource = file.GetResource(type, id);
  if (!resource) return {};
  const std::string bytes(*resource, file.GetSize(resource));  // texts are read meanwhile
  file.ReleaseResource(resource);

  ByteReader reader(bytes);
  const uint8_t switches = reader.U8();
  options.translation = switches & kTranslation;
  options.matchAllByExtension = switches & kMatchAllByExtension;
  // The byte after the switches is unused here but must be passed, as the position begins at
  // offset 2.
  reader.Skip(1);
  fHorizontal = reader.S16();
  fVertical = reader.S16();
  file.GetStringByRef(fMessage, reader.PStringSlot(kReferenceSlot));
  fCurrentFilter = reader.S16();
  for (int32_t count = reader.S16(); count > 0; --count) {
    VStr<63> description;
    file.GetStringByRef(description, reader.PStringSlot(kReferenceSlot));
    auto filter = std::make_unique<VFileFilter>(description);
    readTypes(reader, *filter);
    // When the data ends early, the filter just begun is dropped and those before it stay. This
    // also keeps a count that is too high from running on.
    if (!reader.Ok()) break;
    AddFilter(std::move(filter));
  }
  // Checked after the loop, against the filters that were really read: a stored 5 with three
  // filters becomes 1. A 0 is left as it is.
  if (fCurrentFilter < 0 || fCurrentFilter > std::ssize(fFilters)) fCurrentFilter = 1;
  return switches;
}

VGetFileDialogFilter::VGetFileDialogFilter(const VArrayLong& types,
                                           const VArrayString& descriptions, int32_t typeKind) {
  AddFilters(types, descriptions, typeKind, 0);
}

VPutFileDialogFilter::VPutFileDialogFilter(const VArrayLong& types,
                                           const VArrayString& descriptions, int32_t typeKind,
                                           OSType creator) {
  AddFilters(types, descriptions, typeKind, creator);
}

VGetFileDialogFilter::VGetFileDialogFilter(VResourceFile& file, int16_t id) {
  const auto switches =
      ReadResource(file, "FGET"_4, id, [this](ByteReader& reader, VFileFilter& filter) {
        const OSType mainType = reader.U32();
        filter.AddType(mainType);
        if (mainType == kPictureTypes) AddPictureFileTypes(filter);
        const int32_t count = reader.S16();
        for (int32_t i = 0; i < count && reader.Expect(1, sizeof(OSType)); ++i) {
          const OSType type = reader.U32();
          // The type has to be read before it is skipped, or the reader would stand in the wrong
          // place for the next filter.
          if (mainType == kPictureTypes) continue;
          // A registered code is taken as one of our types; any other is taken as the platform's
          // and converted.
          filter.AddType(gFileTypes.IsRegistered(type) ? type : TypeOfPlatformType(type));
        }
      });
  // Without the resource the options keep their defaults and there are no filters.
  if (!switches) return;
  options.allowPreviews = *switches & kAllowPreviews;
  options.dontResolveAliases = *switches & kDontResolveAliases;
  options.allowOpenPackages = *switches & kAllowOpenPackages;
  options.selectAllReadable = *switches & kSelectAllReadable;
  options.allowMultipleFiles = *switches & kAllowMultipleFiles;
}

VPutFileDialogFilter::VPutFileDialogFilter(VResourceFile& file, int16_t id) {
  const auto switches =
      ReadResource(file, "FPUT"_4, id, [](ByteReader& reader, VFileFilter& filter) {
        const OSType defaultType = reader.U32();
        const OSType type = reader.U32();
        const OSType creator = reader.U32();
        // All three codes are read before any is tested, so a 0 does not shift what follows.
        if (type) filter.AddType(type, creator);
        if (defaultType) filter.SetDefaultType(defaultType);
      });
  // The default is true, so a resource without this bit turns the option off, while a missing
  // resource leaves it on.
  if (switches) options.noMenuForOneFilter = *switches & kNoMenuForOneFilter;
}

}  // namespace zv
