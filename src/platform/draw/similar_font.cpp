/*
 * Finds the family for a font name: the installed one if there is one, otherwise the one that
 * fontconfig matches to it. The match counts only if FontFamilies lists it under that host name;
 * in all other cases, also when the name can't be converted, the answer is kSystemFont.
 */
#include "platform/draw/similar_font.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <string>

#include "platform/base/text_encodings.h"
#include "platform/draw/font_families.h"

namespace zv {
namespace {

const FontFamily* FindByHostName(std::string_view name) {
  const auto found = std::ranges::find(FontFamilies(), name, &FontFamily::hostName);
  return found == FontFamilies().end() ? nullptr : &*found;
}

}  // namespace

FMFontFamily FindSimilarFont(ConstStr255Param name) {
  const FMFontFamily installed = FMGetFontFamilyFromName(name);
  if (installed != kInvalidFontFamily) return installed;
  std::u16string unicode;
  std::string hostName;
  if (!TextToUnicode(std::string_view(reinterpret_cast<const char*>(name + 1), name[0]),
                     CFStringGetSystemEncoding(), unicode) ||
      !TextFromUnicode(unicode, kTextEncodingUTF8, hostName))
    return kSystemFont;
  FcPattern* wanted = FcPatternCreate();
  FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>(hostName.c_str()));
  // FcFontMatch expects both substitutions to have been made on the pattern.
  FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
  FcDefaultSubstitute(wanted);
  FcResult result;
  FcPattern* match = FcFontMatch(nullptr, wanted, &result);
  FcChar8* family = nullptr;
  const FontFamily* similar = nullptr;
  // The string belongs to `match`, so it has to be looked up before the pattern is destroyed.
  if (match && FcPatternGetString(match, FC_FAMILY, 0, &family) == FcResultMatch)
    similar = FindByHostName(reinterpret_cast<const char*>(family));
  const FMFontFamily number = similar ? similar->number : kSystemFont;
  if (match) FcPatternDestroy(match);
  FcPatternDestroy(wanted);
  return number;
}

}  // namespace zv
