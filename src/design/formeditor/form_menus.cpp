#include "design/formeditor/form_menus.h"

#include <span>

#include "design/common/design_commands.h"
#include "resources/formeditor/menus.h"

namespace zv {
namespace {

// In the order of the menus; 0 stands for a line, or for what leads to another menu.
constexpr int32_t kFormItems[] = {kShowPropertiesCommand, kFormMethodCommand,
                                  kShowLayersCommand,     0,
                                  kCutDesignCommand,      kCopyDesignCommand,
                                  kPasteDesignCommand,    kUndoDesignCommand,
                                  kRedoDesignCommand,     0,
                                  kSnapToObjectsCommand};
constexpr int32_t kObjectItems[] = {kShowPropertiesCommand,
                                    kObjectMethodCommand,
                                    kShowLayersCommand,
                                    0,
                                    kCutDesignCommand,
                                    kCopyDesignCommand,
                                    kPasteDesignCommand,
                                    kUndoDesignCommand,
                                    kRedoDesignCommand,
                                    0,
                                    0,
                                    kBringToFrontCommand,
                                    kSendToBackCommand,
                                    kNaturalSizeCommand,
                                    0,
                                    0,
                                    0,
                                    kSelectSimilarCommand,
                                    kUseAsTemplateCommand,
                                    kOpenSubformCommand,
                                    0,
                                    kDefaultValuesCommand,
                                    kAddColumnCommand};

}  // namespace

void PopUpFormMenu(CommandTarget& target, bool hasObjects, Point place) {
  constexpr int16_t kFormMenu = 554, kObjectMenu = 555;
  const std::span<const int32_t> items =
      hasObjects ? std::span<const int32_t>(kObjectItems) : std::span<const int32_t>(kFormItems);
  const OwnedMenu menu = LoadCommandMenu(hasObjects ? kObjectMenu : kFormMenu);
  if (!menu) return;
  for (size_t item = 0; item < items.size(); ++item)
    if (items[item] != 0) SetCommandOfItem(menu.get(), static_cast<int16_t>(item + 1), items[item]);
  PopUpCommandMenu(menu.get(), place, target);
}

}  // namespace zv
