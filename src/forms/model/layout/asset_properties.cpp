#include "forms/model/layout/asset_properties.h"

#include <algorithm>

#include "data/assets/help_tips.h"
#include "data/assets/style_sheets.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

struct Asset {
  std::string name;
  int16_t id;
};

std::vector<Asset> Styles() {
  std::vector<Asset> assets;
  for (const StyleSheetName& style : ListStyleSheets())
    assets.push_back({std::string(style.name.View()), style.id});
  return assets;
}

std::vector<Asset> Tips() {
  std::vector<Asset> assets;
  for (const HelpTip& tip : ListHelpTips())
    assets.push_back({std::string(tip.name.View()), tip.id});
  return assets;
}

using ListAssets = std::vector<Asset> (*)();

std::optional<PropertyValue> NameOf(ListAssets list, int16_t id, int16_t none) {
  if (id == none) return std::string();
  const std::vector<Asset> assets = list();
  const auto found = std::ranges::find(assets, id, &Asset::id);
  return found == assets.end() ? "#" + std::to_string(id) : found->name;
}

PropertyFault Find(ListAssets list, const PropertyValue& value, int16_t none, int16_t& id) {
  const std::string* name = std::get_if<std::string>(&value);
  if (!name) return PropertyFault::kNoSuchName;
  const std::vector<Asset> assets = list();
  const auto found = std::ranges::find_if(
      assets, [&](const Asset& asset) { return AreTextsEqual(asset.name, *name); });
  if (!name->empty() && found == assets.end()) return PropertyFault::kNoSuchName;
  id = name->empty() ? none : found->id;
  return PropertyFault::kNone;
}

const int16_t* StyleOf(const LayoutObject& object) {
  if (const auto* text = dynamic_cast<const StaticTextObject*>(&object)) return &text->styleSheet;
  const auto* control = dynamic_cast<const EditableObject*>(&object);
  return control ? &control->styleSheet : nullptr;
}

constexpr ObjectProperty kStyle = {
    kStyleSheetProperty, PropertyForm::kText,
    [](const LayoutObject& object, TableDefinition) {
      const int16_t* style = StyleOf(object);
      return style ? NameOf(Styles, *style, kNoStyleSheet) : std::nullopt;
    },
    [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
      return Find(Styles, value, kNoStyleSheet, const_cast<int16_t&>(*StyleOf(object)));
    }};

// A tip can stand for a text in a list.
constexpr ObjectProperty kTip = {
    kHelpTipProperty, PropertyForm::kText,
    [](const LayoutObject& object, TableDefinition) {
      const auto* control = dynamic_cast<const EditableObject*>(&object);
      return control ? NameOf(Tips, control->helpTip.tip, 0) : std::nullopt;
    },
    [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
      HelpTipRef& tip = dynamic_cast<EditableObject&>(object).helpTip;
      const PropertyFault fault = Find(Tips, value, 0, tip.tip);
      if (fault != PropertyFault::kNone) return fault;
      const TextId text = GetHelpTipStringRef(tip.tip);
      tip.stringList = text.list;
      tip.stringItem = text.item;
      return fault;
    }};

constexpr ObjectProperty kAll[] = {
    kStyle,
    kTip,
};

}  // namespace

std::span<const ObjectProperty> AssetProperties() { return kAll; }

std::vector<std::string> ListAssetNames(int16_t property) {
  std::vector<std::string> names;
  const auto add = [&](ListAssets list) {
    for (Asset& asset : list()) names.push_back(std::move(asset.name));
  };
  switch (property) {
    case kStyleSheetProperty: add(Styles); break;
    case kHelpTipProperty: add(Tips); break;
  }
  return names;
}

}  // namespace zv
