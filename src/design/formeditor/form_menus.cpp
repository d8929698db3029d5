/*
 * A menu is loaded for the form or for its selected objects, and in the second case gets a submenu
 * for each property whose values can be chosen from a list. PropertyMenus stands between that menu
 * and the editor's own target: it answers commands from its submenus itself and passes the others
 * on. Both directions rely on the same numbering, in which the position of a row in fRows gives
 * the menu its id.
 */
#include "design/formeditor/form_menus.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "design/common/design_commands.h"
#include "design/formeditor/properties/property_rows.h"
#include "design/formeditor/properties/property_texts.h"
#include "resources/formeditor/menus.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// For a few kinds of objects; the others have shorter menus.
constexpr int32_t kRareItems[] = {kOpenSubformCommand, kDefaultValuesCommand, kAddColumnCommand};

// --- Values of properties ---

// By the names of their rows, in the order of the menu.
constexpr int16_t kShownRows[] = {40, 5, 96, 6, 94, 95, 28, 29, 24};

// Has an item for each value; everything else is the editor's.
class PropertyMenus final : public CommandTarget {
 public:
  PropertyMenus(CommandTarget& others, LayoutEditor& editor) : fOthers(others) {
    for (PropertyRow& row : ListProperties(editor)) {
      const auto isRow = [&](int16_t name) { return row.name == NameOfProperty(name); };
      const auto found = std::ranges::find_if(kShownRows, isRow);
      // Rows that can't be set, or that offer fewer than two values, get no submenu. The position
      // in kShownRows is kept with the row for the sort below.
      if (found != std::end(kShownRows) && row.set && row.choices.size() > 1)
        fRows.emplace_back(found - std::begin(kShownRows), std::move(row));
    }
    // Rows arrive in the order of ListProperties and are put in that of kShownRows. It has to
    // happen here, before AddTo makes ids from their positions.
    std::ranges::stable_sort(fRows, {}, &std::pair<ptrdiff_t, PropertyRow>::first);
  }

  void AddTo(MenuRef menu) {
    if (!fRows.empty()) AppendMenu(menu, PStr<255>("(-"));
    for (size_t n = 0; n < fRows.size(); ++n) {
      const PropertyRow& row = fRows[n].second;
      const auto id = static_cast<int16_t>(kFirstMenu + n);
      const OwnedMenu values(NewMenu(id, PStr<255>(row.name)));
      // An empty value still gets an item, shown as a space. Leaving it out would shift the later
      // items against row.choices, which Find indexes by item number.
      for (const std::string& value : row.choices)
        AppendMenuItemText(values.get(), PStr<255>(value.empty() ? " " : value));
      AppendMenuItemText(menu, PStr<255>(row.name));
      SetMenuItemHierarchicalMenu(menu, static_cast<int16_t>(CountMenuItems(menu)), values.get());
    }
  }

  std::optional<CommandState> GetCommandState(int32_t command) override {
    const auto [row, value] = Find(command);
    if (!row) {
      // A rare command that isn't possible now is reported as nullopt rather than as disabled;
      // other commands keep the state that the editor gives them.
      const std::optional<CommandState> state = fOthers.GetCommandState(command);
      const bool isRare = std::ranges::find(kRareItems, command) != std::end(kRareItems);
      return isRare && state && !state->isPossible ? std::nullopt : state;
    }
    return CommandState{.mark =
                            row->text == *value ? CommandState::kMarked : CommandState::kUnmarked};
  }
  bool DoCommand(int32_t command) override {
    const auto [row, value] = Find(command);
    if (!row) return fOthers.DoCommand(command);
    // An empty string means that the value was set; anything else is the message to show. The
    // command counts as done either way, so it isn't offered to the editor as well.
    const std::string fault = row->set(*value);
    if (!fault.empty()) Alert(PStr<255>(fault));
    return true;
  }

 private:
  static constexpr int16_t kFirstMenu = 30100;

  std::pair<const PropertyRow*, const std::string*> Find(int32_t command) const {
    // The reverse of AddTo: item 3 of menu 30102 is row 2, value 2. Commands of other menus fall
    // outside the range and give two nulls; otherwise both pointers are set, so callers test only
    // the row.
    const int row = MenuOfCommand(command) - kFirstMenu, value = ItemOfCommand(command) - 1;
    if (row < 0 || row >= std::ssize(fRows)) return {};
    const PropertyRow& found = fRows[static_cast<size_t>(row)].second;
    if (value < 0 || value >= std::ssize(found.choices)) return {};
    return {&found, &found.choices[static_cast<size_t>(value)]};
  }

  CommandTarget& fOthers;
  std::vector<std::pair<ptrdiff_t, PropertyRow>> fRows;
};

}  // namespace

void PopUpFormMenu(CommandTarget& target, LayoutEditor& editor, Point place) {
  constexpr int16_t kFormMenu = 554, kObjectMenu = 555;
  const bool hasObjects = !editor.GetSelection().empty();
  const OwnedMenu menu = LoadCommandMenu(hasObjects ? kObjectMenu : kFormMenu);
  if (!menu) return;
  if (!hasObjects) {
    PopUpCommandMenu(menu.get(), place, target);
    return;
  }
  PropertyMenus values(target, editor);
  // Without editing there are no submenus, but the menu still goes through PropertyMenus, which
  // holds back the rare items.
  if (editor.IsEditable()) values.AddTo(menu.get());
  PopUpCommandMenu(menu.get(), place, values);
}

}  // namespace zv
