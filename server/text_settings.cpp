/*
 * Puts a waiting wildcard setting into force and loads the settings of the database into gSettings
 * and the text language. TakeNewTextSettings has to run before ReadTextSettings for a waiting
 * setting to count, and the language must be read before the first TextKey, whose ranks are kept
 * from then on.
 */
#include "server/text_settings.h"

#include "platform/base/bytes.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

constexpr ResType kSortModeType = "DICS"_4, kWildcardType = "cmps"_4, kLanguageType = "TRI2"_4;
constexpr int16_t kOfDatabase = -1, kOfNextOpening = -2, kLanguageOfDatabase = -3;

}  // namespace

void TakeNewTextSettings(DatabaseResources& resources) {
  const auto chosen = resources.Get(kStructureFile, kWildcardType, kOfNextOpening);
  if (!chosen) return;
  resources.Put(kStructureFile, kWildcardType, kOfDatabase, chosen->data, chosen->date);
  // Removed so that a later opening doesn't put it over a setting made since.
  resources.Remove(kStructureFile, kWildcardType, kOfNextOpening);
}

void ReadTextSettings(DatabaseResources& resources) {
  const auto bytes = [&](ResType type, int16_t id = kOfDatabase) {
    const auto setting = resources.Get(kStructureFile, type, id);
    return setting ? setting->data : std::string();
  };
  const std::string sortMode = bytes(kSortModeType), wildcard = bytes(kWildcardType),
                    language = bytes(kLanguageType, kLanguageOfDatabase);
  UseTextLanguage(ByteReader(language).S16());
  gSettings.sortMode = SortMode(ByteReader(sortMode).S16());
  gSettings.wildcardOnlyAtEnds = ByteReader(wildcard).S32() != 0;
}

// A wildcard setting that still waits under kOfNextOpening isn't counted.
bool IsTextSetting(ResType type, int16_t id) {
  return (id == kOfDatabase && (type == kSortModeType || type == kWildcardType)) ||
         (id == kLanguageOfDatabase && type == kLanguageType);
}

}  // namespace zv::server
