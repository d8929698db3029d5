// What a plug-in keeps with its area. Areas have no array to begin with, so it lies in the place of
// those texts, in pieces.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "forms/model/records/form_record.h"

namespace zv {

inline std::string GetAreaSettings(const ActiveObjectBody& area) {
  std::string settings;
  if (area.displayType != kAreaDisplay || !area.choices) return settings;
  for (const PStr<255>& piece : *area.choices) settings += piece.View();
  return settings;
}

inline void SetAreaSettings(ActiveObjectBody& area, std::string_view settings) {
  constexpr size_t kPiece = 255;
  area.choices.reset();
  if (settings.empty()) return;
  area.choices.emplace();
  for (; !settings.empty(); settings.remove_prefix(std::min(kPiece, settings.size())))
    area.choices->emplace_back(settings.substr(0, kPiece));
}

}  // namespace zv
