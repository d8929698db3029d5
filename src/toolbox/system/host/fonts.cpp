#include "toolbox/system/host/fonts.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "platform/base/core_foundation.h"
#include "platform/draw/fonts.h"
#include "platform/files/file_types.h"

namespace zv::VSystem {
namespace {

struct Family {
  VStr<255> name, displayName;
  int16_t number;
};

// Linked by place: a row is a family.
struct FontTable {
  VArrayString names, displayNames;
  VArrayWord numbers;

  void Fill(std::vector<std::unique_ptr<Family>> families);
};

FontTable& VisibleFonts() {
  static auto* table = new FontTable;  // shared by the menus of fonts until the end
  return *table;
}
FontTable& HiddenFonts() {
  static auto* table = new FontTable;
  return *table;
}

void FontTable::Fill(std::vector<std::unique_ptr<Family>> families) {
  std::ranges::stable_sort(families, [](const auto& a, const auto& b) {
    return a->name.CompareNoWildcard(b->name) < 0;
  });
  for (VArrayValue* array :
       {static_cast<VArrayValue*>(&names), static_cast<VArrayValue*>(&displayNames),
        static_cast<VArrayValue*>(&numbers)})
    array->SetCount(0);
  for (const auto& family : families) {
    const VString* last = names.GetAt(names.GetCount());
    if (last && last->CompareNoWildcard(family->name) == 0) continue;
    names.AppendString(family->name);
    displayNames.AppendString(family->displayName);
    numbers.AppendWord(family->number);
  }
}

void ActivateOwnFonts() {
  const CFBundle* program = CFBundleGetMainBundle();
  if (!program) return;
  const CFOwned<CFURL> resources = CFBundleCopyResourcesDirectoryURL(program);
  FSRef folder;
  if (resources && CFURLGetFSRef(resources.get(), &folder)) FMActivateFonts(folder, 0);
}

std::unique_ptr<Family> DescribeFamily(FMFontFamily number) {
  auto family = std::make_unique<Family>();
  family->number = number;
  Str255 name;
  FMGetFontFamilyName(number, name);
  family->name.FromPString(name);
  UniChar displayName[255];
  const int32_t length = ATSFontFamilyGetName(number, displayName, std::size(displayName));
  family->displayName.SetUniChars({displayName, static_cast<size_t>(length)});
  return family;
}

bool IsHidden(const Family& family) {
  const UniChar first = family.name.GetCharAt(1);
  return first == u'%' || first == u'.';
}

}  // namespace

void LoadFonts() {
  ActivateOwnFonts();
  std::vector<std::unique_ptr<Family>> visible, hidden;
  FMFontFamilyIterator families;
  FMCreateFontFamilyIterator(&families);
  FMFontFamily number;
  while (FMGetNextFontFamily(&families, &number) == 0) {
    std::unique_ptr<Family> family = DescribeFamily(number);
    (IsHidden(*family) ? hidden : visible).push_back(std::move(family));
  }
  FMDisposeFontFamilyIterator(&families);
  VisibleFonts().Fill(std::move(visible));
  HiddenFonts().Fill(std::move(hidden));
}

VArrayString& GetFontNames() { return VisibleFonts().names; }
VArrayString& GetFontDisplayNames() { return VisibleFonts().displayNames; }

int16_t GetFontNumber(const VString& name) {
  for (const FontTable* table : {&VisibleFonts(), &HiddenFonts()}) {
    if (const int32_t place = table->names.Find(name); place != kNotFound)
      return table->numbers.GetWord(place);
  }
  PStr<255> text;
  name.ToPString(text);
  FMFontFamily number;
  GetFNum(text, &number);
  return number;
}

void GetFontName(int16_t number, VString& name) {
  if (number == kSystemFont) number = GetSysFont();
  if (number == kApplicationFont) number = GetAppFont();
  for (const FontTable* table : {&VisibleFonts(), &HiddenFonts()}) {
    const int32_t place = table->numbers.Find(number);
    if (place == kNotFound) continue;
    name.FromString(*table->names.GetAt(place));
    return;
  }
  Str255 text;
  zv::GetFontName(number, text);
  name.FromPString(text);
}

}  // namespace zv::VSystem
