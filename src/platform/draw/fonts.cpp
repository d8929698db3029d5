/*
 * Keeps one table of font families, made from a fixed list of built-in ones and from the families
 * that fontconfig reports, and answers questions by number or by name from it. Table() makes it on
 * first use and again after FMActivateFonts has marked it out of date. It is sorted by lower-cased
 * name, because FindByName searches it by halves and the iterator walks it by index. Pointers and
 * references to families point into the table, so they hold only until it is made again.
 */
#include "platform/draw/fonts.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <cctype>
#include <map>
#include <set>

#include "platform/base/text_encodings.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/font_families.h"
#include "platform/files/catalog.h"

namespace zv {
namespace {

constexpr FMFontFamily kGeneva = 3;
constexpr FMFontFamily kLucidaGrande = 1024;

struct BuiltInFamily {
  FMFontFamily number;
  const char* name;
  // Drawn with this when no installed family has the built-in name.
  const char* substitute;
  double ascent, descent;
};

// Their metrics are those of the original fonts, whatever draws them: forms store heights.
constexpr BuiltInFamily kBuiltInFamilies[] = {
    {2, "New York", "Liberation Serif", 0, 0},
    {kGeneva, "Geneva", "DejaVu Sans", 1.0, 0.25},
    {4, "Monaco", "DejaVu Sans Mono", 1.0, 0.25},
    {20, "Times", "Liberation Serif", 0, 0},
    {21, "Helvetica", "Liberation Sans", 0, 0},
    {22, "Courier", "Liberation Mono", 0, 0},
    {kSymbolFont, "Symbol", "DejaVu Sans", 0, 0},
    {kLucidaGrande, "Lucida Grande", "DejaVu Sans", 0.967, 0.211},
    {kMenuSymbolFont, "%Menu", "DejaVu Sans", 0.967, 0.211},
};

// Families without Latin letters, or made for one country's characters, count as fonts of a script.
struct ScriptOfFamily {
  const char* nameEnd;  // of families that cover several scripts
  const char* language;
  int16_t script;
};
// The order decides: a family without English that covers both Arabic and Russian gets 4, because
// "ar" stands first.
constexpr ScriptOfFamily kScriptsOfFamilies[] = {
    {" JP", "ja", 1},    {" TC", "zh-tw", 2},  {" HK", "zh-hk", 2}, {" KR", "ko", 3},
    {nullptr, "ar", 4},  {nullptr, "he", 5},   {nullptr, "el", 6},  {nullptr, "ru", 7},
    {nullptr, "th", 21}, {" SC", "zh-cn", 25},
};

// Other families get 2000 to 16382, so they can't meet a built-in number: those lie below 2000, or
// at 16383. Script 1 has 16384 to 16895, script 2 the next 512, and script 25 ends at 29183.
constexpr FMFontFamily kFirstHashedNumber = 2000;
constexpr FMFontFamily kFirstScriptNumber = 16384;
constexpr int kNumbersOfScript = 512;

// Folds byte by byte. Both sides of every comparison must go through this, or sorted order and
// search would disagree. The inner cast keeps bytes above 127 from reaching tolower as negative
// numbers.
std::string LowerCased(std::string_view name) {
  std::string lower(name);
  for (char& c : lower) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
  return lower;
}

// The first byte is the length. The view borrows the text, so the text must outlive it.
std::string_view ViewOf(ConstStr255Param text) {
  return {reinterpret_cast<const char*>(text + 1), text[0]};
}

// `out` needs room for 256 bytes: the length and up to 255 characters. Longer names are cut, and
// no zero is put at the end.
void CopyName(std::string_view name, StringPtr out) {
  out[0] = static_cast<unsigned char>(name.copy(reinterpret_cast<char*>(out + 1), 255));
}

// The end of the name is tried first, since a family such as "Noto Sans CJK JP" may cover English
// too and would otherwise count as script 0. After that, covering English means 0, and only
// families without it are sorted by language. Without a language set the answer is 0.
int16_t ScriptOf(const std::string& name, const FcLangSet* languages) {
  auto covers = [&](const char* language) {
    return languages && FcLangSetHasLang(languages, reinterpret_cast<const FcChar8*>(language)) !=
                            FcLangDifferentLang;
  };
  for (const ScriptOfFamily& entry : kScriptsOfFamilies)
    if (entry.nameEnd && name.ends_with(entry.nameEnd) && covers(entry.language))
      return entry.script;
  if (!languages || covers("en")) return 0;
  for (const ScriptOfFamily& entry : kScriptsOfFamilies)
    if (covers(entry.language)) return entry.script;
  return 0;
}

struct InstalledFamily {
  std::string hostName;
  int16_t script;
};

// Keyed by lower-cased host name. fontconfig can list a family several times with different
// languages; try_emplace keeps the first.
std::map<std::string, InstalledFamily> InstalledFamilies() {
  std::map<std::string, InstalledFamily> families;
  FcPattern* all = FcPatternCreate();
  FcObjectSet* wanted = FcObjectSetBuild(FC_FAMILY, FC_LANG, nullptr);
  // The null configuration is the current one, to which FMActivateFonts adds its fonts.
  FcFontSet* fonts = FcFontList(nullptr, all, wanted);
  for (int i = 0; fonts && i < fonts->nfont; ++i) {
    FcChar8* family = nullptr;
    if (FcPatternGetString(fonts->fonts[i], FC_FAMILY, 0, &family) != FcResultMatch) continue;
    FcLangSet* languages = nullptr;
    FcPatternGetLangSet(fonts->fonts[i], FC_LANG, 0, &languages);
    // The string belongs to the font set, which is destroyed below, so it is copied.
    std::string hostName(reinterpret_cast<const char*>(family));
    families.try_emplace(LowerCased(hostName),
                         InstalledFamily{hostName, ScriptOf(hostName, languages)});
  }
  if (fonts) FcFontSetDestroy(fonts);
  FcObjectSetDestroy(wanted);
  FcPatternDestroy(all);
  return families;
}

// FNV-1a in 32 bits; the multiplication is meant to wrap. Documents store numbers derived from
// this, so another hash would give their fonts other numbers.
uint32_t HashOf(std::string_view name) {
  uint32_t hash = 2166136261u;
  for (unsigned char c : name) hash = (hash ^ c) * 16777619u;
  return hash;
}

// The number depends on the name alone unless another family already has it.
FMFontFamily NumberFor(const std::string& lowerName, int16_t script,
                       std::set<FMFontFamily>& taken) {
  const int first =
      script == 0 ? kFirstHashedNumber : kFirstScriptNumber + kNumbersOfScript * (script - 1);
  const int count = script == 0 ? kMenuSymbolFont - kFirstHashedNumber : kNumbersOfScript;
  int place = static_cast<int>(HashOf(lowerName) % static_cast<uint32_t>(count));
  // Goes on to the next free number and wraps within the range. After `count` tries the whole
  // range is taken, and MakeFamilies leaves the family out.
  for (int tries = 0; tries < count; ++tries, place = (place + 1) % count) {
    const auto number = static_cast<FMFontFamily>(first + place);
    if (taken.insert(number).second) return number;
  }
  return kInvalidFontFamily;
}

std::vector<FontFamily> MakeFamilies() {
  std::map<std::string, InstalledFamily> installed = InstalledFamilies();
  std::vector<FontFamily> families;
  for (const BuiltInFamily& builtIn : kBuiltInFamilies) {
    FontFamily family{builtIn.number, builtIn.name, builtIn.substitute, builtIn.ascent,
                      builtIn.descent};
    // An installed family of a built-in name draws itself but keeps the built-in number and
    // metrics. Erasing it stops the loop below from listing it again under a hashed number.
    auto found = installed.find(LowerCased(builtIn.name));
    if (found != installed.end()) {
      family.hostName = found->second.hostName;
      installed.erase(found);
    }
    families.push_back(std::move(family));
  }
  std::set<FMFontFamily> taken;
  // The map goes by name, so the same set of installed families settles collisions the same way in
  // each run.
  for (const auto& [lowerName, host] : installed) {
    std::u16string unicode;
    FontFamily family;
    family.hostName = host.hostName;
    if (!TextToUnicode(host.hostName, kTextEncodingUTF8, unicode) ||
        !TextFromUnicode(unicode, CFStringGetSystemEncoding(), family.name))
      continue;  // nobody could ask for it by name
    family.number = NumberFor(lowerName, host.script, taken);
    if (family.number != kInvalidFontFamily) families.push_back(std::move(family));
  }
  // Sorted again because these names are in the system encoding, whose bytes can order differently
  // from the UTF-8 keys of the map.
  std::sort(families.begin(), families.end(), [](const FontFamily& a, const FontFamily& b) {
    return LowerCased(a.name) < LowerCased(b.name);
  });
  return families;
}

struct FamilyTable {
  std::vector<FontFamily> families;
  uint32_t generation = 0;
  bool current = false;
};

FamilyTable& Table() {
  static FamilyTable table;
  if (!table.current) {
    table.families = MakeFamilies();
    table.current = true;
  }
  return table;
}

const FontFamily* FindByName(std::string_view name) {
  const std::string lower = LowerCased(name);
  const auto& families = FontFamilies();
  auto found = std::lower_bound(families.begin(), families.end(), lower,
                                [](const FontFamily& family, const std::string& wanted) {
                                  return LowerCased(family.name) < wanted;
                                });
  // lower_bound stops at the next greater name when the wanted one is missing, hence the
  // comparison.
  return found != families.end() && LowerCased(found->name) == lower ? &*found : nullptr;
}

struct ThemeFont {
  uint16_t id;
  int16_t size;
};
constexpr ThemeFont kThemeFonts[] = {
    {kThemeSystemFont, 13},       {kThemeSmallSystemFont, 11},    {kThemeApplicationFont, 13},
    {kThemeLabelFont, 10},        {kThemeMenuTitleFont, 14},      {kThemeMenuItemFont, 14},
    {kThemeMenuItemMarkFont, 14}, {kThemeMenuItemCmdKeyFont, 14}, {kThemePushButtonFont, 13},
};

}  // namespace

const std::vector<FontFamily>& FontFamilies() { return Table().families; }
// Going through Table() brings a stale table up to date first, so the number answered belongs to
// the families now in use.
uint32_t FontFamiliesGeneration() { return Table().generation; }

// A linear search, since the table is ordered by name and not by number. The system and
// application fonts are always found: both are built in.
const FontFamily* FindFontFamily(FMFontFamily number) {
  if (number == kSystemFont) number = GetSysFont();
  if (number == kApplicationFont) number = GetAppFont();
  for (const FontFamily& family : FontFamilies())
    if (family.number == number) return &family;
  return nullptr;
}

const FontFamily& FontFamilyToDraw(FMFontFamily number) {
  const FontFamily* family = FindFontFamily(number);
  // The second lookup can't be null, because Geneva is in the built-in list whether installed or
  // not.
  return family ? *family : *FindFontFamily(kApplicationFont);
}

// An unknown name answers the same number as the system font; FMGetFontFamilyFromName tells the
// two apart.
void GetFNum(ConstStr255Param name, FMFontFamily* family) {
  const FontFamily* found = FindByName(ViewOf(name));
  *family = found ? found->number : kSystemFont;
}

FMFontFamily FMGetFontFamilyFromName(ConstStr255Param name) {
  const FontFamily* found = FindByName(ViewOf(name));
  return found ? found->number : kInvalidFontFamily;
}

void GetFontName(FMFontFamily number, StringPtr name) {
  const FontFamily* family = FindFontFamily(number);
  // An unknown number gives length 0, which FMGetFontFamilyName takes as its sign of failure.
  CopyName(family ? std::string_view(family->name) : std::string_view(), name);
}

// Any positive size will do. A built-in family counts even when a substitute draws it.
bool RealFont(FMFontFamily family, int16_t size) { return size > 0 && FindFontFamily(family); }

FMFontFamily GetSysFont() { return kLucidaGrande; }
FMFontFamily GetAppFont() { return kGeneva; }

OSStatus FMCreateFontFamilyIterator(FMFontFamilyIterator* iterator) {
  iterator->next = 0;
  return 0;
}

// The position is an index into the sorted table. Activating fonts can shift it, so a walk should
// be started afresh afterwards.
OSStatus FMGetNextFontFamily(FMFontFamilyIterator* iterator, FMFontFamily* family) {
  const auto& families = FontFamilies();
  if (iterator->next >= families.size()) return kFontIterationCompletedErr;
  *family = families[iterator->next++].number;
  return 0;
}

OSStatus FMDisposeFontFamilyIterator(FMFontFamilyIterator* iterator) {
  // Beyond any table, so a further step answers the end.
  iterator->next = UINT32_MAX;
  return 0;
}

OSStatus FMGetFontFamilyName(FMFontFamily family, StringPtr name) {
  GetFontName(family, name);
  return name[0] ? 0 : kInvalidFontFamilyErr;
}

int32_t ATSFontFamilyGetName(FMFontFamily number, UniChar* name, int32_t capacity) {
  const FontFamily* family = FindFontFamily(number);
  std::u16string unicode;
  if (!family || !TextToUnicode(family->name, CFStringGetSystemEncoding(), unicode)) return 0;
  // Counts UTF-16 units and writes no terminator; a negative capacity counts as 0.
  const auto count = static_cast<int32_t>(std::min<size_t>(unicode.size(), std::max(capacity, 0)));
  std::copy_n(unicode.begin(), count, name);
  return count;
}

OSStatus FMActivateFonts(const FSSpec& fileOrFolder, uint32_t options) {
  FSRef item;
  const OSErr error = FSpMakeFSRef(fileOrFolder, &item);
  return error ? error : FMActivateFonts(item, options);
}

OSStatus FMActivateFonts(const FSRef& fileOrFolder, uint32_t) {
  std::string path;
  const OSErr error = FSRefMakePath(fileOrFolder, &path);
  return error ? error : FMActivateFonts(path.c_str());
}

OSStatus FMActivateFonts(const char* path) {
  static std::set<std::string> activated;
  // A path given before returns here and leaves the generation alone, so nothing made from
  // families goes stale needlessly. Paths are compared as text.
  if (!activated.insert(path).second) return 0;
  const auto* name = reinterpret_cast<const FcChar8*>(path);
  // A folder without fonts, or a file that is none, adds nothing and is no error.
  if (!FcConfigAppFontAddDir(nullptr, name)) FcConfigAppFontAddFile(nullptr, name);
  FamilyTable& table = Table();
  // The next call of Table() makes the families anew; the raised generation tells holders of older
  // results to drop them.
  table.current = false;
  ++table.generation;
  return 0;
}

// Apart from the current port's font, ids differ only in size. An unknown id keeps the size of the
// first table entry, 13, so the system font must stay first there.
OSStatus GetThemeFont(uint16_t id, int16_t /*script*/, StringPtr name, int16_t* size,
                      uint8_t* face) {
  FMFontFamily family = kSystemFont;
  int16_t fontSize = kThemeFonts[0].size;
  uint8_t fontFace = kFacePlain;
  if (id == kThemeCurrentPortFont) {
    CGrafPtr port;
    GetPort(&port);
    // Without a port the answer remains the system font, 13, plain.
    if (port) {
      family = GetPortTextFont(port);
      fontSize = GetPortTextSize(port);
      fontFace = static_cast<uint8_t>(GetPortTextFace(port));
    }
  } else {
    for (const ThemeFont& font : kThemeFonts)
      if (font.id == id) fontSize = font.size;
  }
  if (name) CopyName(FontFamilyToDraw(family).name, name);
  if (size) *size = fontSize;
  if (face) *face = fontFace;
  return 0;
}

}  // namespace zv
