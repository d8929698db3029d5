// The page "Buttons": the available ones, those of the form, and where they stand.
#include <algorithm>
#include <string>

#include "design/wizard/button_family.h"
#include "design/wizard/dialogs/wizard_page.h"
#include "forms/model/runtime/form_events.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr char kFamilies[] = "tButFamilies", kAvailable[] = "tButtons", kChosen[] = "tSelButtons";
// As many characters as the PStr<63> of a label holds.
constexpr int16_t kLongestLabel = 63;
// The places are numbered from 1 to 12 in threes, so a remainder of 2 marks the middle of each
// three.
constexpr int16_t kWebStyle = 2, kPositions = 12;

// Each place has its own switch variable, such as "mPos9" for place 9.
PStr<31> SpotName(int16_t position) { return "mPos" + std::to_string(position); }

// The recipe's button bar is the one source of truth here. Methods change it first and then
// rebuild the list of chosen buttons from it, so row n always stands for the button at index n -
// 1.
class ButtonsPage final : public WizardPage {
 public:
  explicit ButtonsPage(ADialFormWizard& wizard) : WizardPage(wizard, kButtonsPage) {}

  void Fill() override {
    NameChoice families;
    for (const ButtonFamilyName& family : ListButtonFamilies())
      families.Add(family.name, family.number);
    families.SelectNumber(Bar().family);
    // Copied before the choice is moved away in the next line. ChosenNumber needs the numbers
    // later to turn a selected element back into a family.
    fFamilies = families.numbers;
    ShowChoice(fWizard.Dialog(), kFamilies, std::move(families));
    ShowAvailable();
    fChosen->options.isEditable = true;
    fChosen->options.maximumTextLength = kLongestLabel;
    ShowChosen(0);
    ShowPosition();
  }

  // Buttons of lists stand in a row, as do those of pages of the web. With free space among them
  // they fill their side, so that one place there is as good as the others.
  void Update() override {
    const bool isRow = Recipe().IsList() || Recipe().decorator == kWebStyle;
    const bool fillsSide = std::ranges::count(Bar().buttons, kButtonGap, &Button::action) > 0;
    for (int16_t position = 1; position <= kPositions; ++position) {
      const BarSide side = SideOfBar(position);
      const bool isAtSide = side == BarSide::kLeft || side == BarSide::kRight;
      const bool isMiddle = position % 3 == 2, isChosen = position == Bar().position;
      // Matters only when the buttons fill their side. On the side in use just the current place
      // stays enabled, so its switch does not jump; on another side just the middle one does, for
      // instance 2 or 5 of the places 1 to 6.
      const bool differs = side == SideOfBar(Bar().position) ? isChosen : isMiddle;
      fWizard.Enable(SpotName(position), (!isRow || !isAtSide) && (!fillsSide || differs));
    }
    constexpr int16_t kBelowLeft = 9;
    // A change of the recipe can turn a standing bar into a row, and its old place at the left or
    // right is then no longer allowed. A bar without buttons keeps its place.
    if (isRow && !Bar().buttons.empty() && !Bar().IsHorizontal()) {
      Bar().position = kBelowLeft;
      ShowPosition();
    }
    const int32_t selected = HListGetSelectedRow(*fChosen);
    fWizard.Enable("bAddBut", HListGetSelectedRow(*fAvailable) > 0);
    fWizard.Enable("bDelOneBut", selected > 0);
    fWizard.Enable("bDelBut", !Bar().buttons.empty());
  }

  void TakeHit() override {
    if (fWizard.IsHit("bAddBut")) {
      AddSelected(0);
      // The selection moves on, so that repeated clicks add one action after the other. At the
      // last row there is no next one and the selection stays.
      const int32_t next = HListGetSelectedRow(*fAvailable) + 1;
      if (HListItem* row = HListGetRowItem(fAvailable.get(), next))
        HListSelectItem(*fAvailable, *row);
      SetDialogNumVariable(fWizard.Dialog(), kAvailable, AddrToRef(fAvailable.get()));
    } else if (fWizard.IsHit("bAddAll")) {
      for (int32_t row = 1; row <= HListGetRowCount(*fAvailable); ++row) {
        const auto action = static_cast<int16_t>(HListGetRowItem(fAvailable.get(), row)->id);
        // Gaps are added one by one only. Actions the form already has are not doubled, since Add
        // just selects them.
        if (action != kButtonGap) Add(action, 0);
      }
    } else if (fWizard.IsHit("bDelOneBut")) {
      Remove(HListGetSelectedRow(*fChosen));
    } else if (fWizard.IsHit("bDelBut")) {
      Bar().buttons.clear();
      ShowChosen(0);
    } else if (fWizard.IsHit(kFamilies)) {
      Bar().family = ChosenNumber(fWizard.Dialog(), kFamilies, fFamilies);
      ShowChosen(HListGetSelectedRow(*fChosen));
    }
    // Read after every hit, since a click on a place has no branch of its own above. This must
    // come before Update, which enables the places according to the position and may correct it.
    for (int16_t position = 1; position <= kPositions; ++position)
      if (fWizard.IsOn(SpotName(position))) Bar().position = position;
    Update();
  }

  // True means that the event was used up here. A change of selection refreshes the buttons but
  // still returns false.
  bool TakeEvent(PView object, int32_t event) override {
    // Both rows are read before any case changes the lists, since rebuilding them moves the
    // selection.
    const int32_t selected = HListGetSelectedRow(*fChosen), drop = fWizard.GetDropRow();
    switch (fWizard.ClassifyHit(object, event, kAvailable, kChosen)) {
      case ADialFormWizard::ListHit::kAppend: AddSelected(0); break;
      case ADialFormWizard::ListHit::kInsert: AddSelected(drop); break;
      case ADialFormWizard::ListHit::kMove: Move(selected, drop); break;
      case ADialFormWizard::ListHit::kRemove:
        // A row whose label is being edited must not vanish.
        if (HListIsEditing(*fChosen)) return false;
        Remove(selected);
        break;
      case ADialFormWizard::ListHit::kNone: {
        const bool isChosen = DialogNameEquals(object, kChosen);
        if (event == kEventSelectionChange && (isChosen || DialogNameEquals(object, kAvailable)))
          Update();
        if (event != kEventDataChange || !isChosen) return false;
        Rename(selected);
      }
    }
    Update();
    return true;
  }

 private:
  using Button = ButtonBar::Button;

  ButtonBar& Bar() { return Recipe().buttons; }

  // Each row carries its action number as id. Adding goes by that id and not by the row, so the
  // list can be sorted freely.
  void ShowAvailable() {
    const auto kind = static_cast<int16_t>(Recipe().kind);
    for (const AButtonAction& action : ListButtonActions())
      if (action.IsFor(kind))
        HListAppendNewItem(*fAvailable, {.text = action.name.View()})->id = action.number;
    HListSort(*fAvailable);
    HListRebuildRows(*fAvailable);
    SetDialogNumVariable(fWizard.Dialog(), kAvailable, AddrToRef(fAvailable.get()));
  }

  // A label typed by the user wins over the name of the action. An action that is not known gives
  // an empty text.
  PStr<63> NameOf(const Button& button) {
    if (button.label) return *button.label;
    const AButtonAction* action = FindButtonAction(button.action);
    return action ? action->name : PStr<63>();
  }

  // Rebuilds all rows from the recipe and selects the given one; 0 selects none. Gaps cannot be
  // edited, as they have no label.
  void ShowChosen(int32_t selected) {
    HListClear(*fChosen);
    for (const Button& button : Bar().buttons)
      HListAppendNewItem(*fChosen, {.text = NameOf(button).View()})->isEditable =
          button.action != kButtonGap;
    HListRebuildRows(*fChosen);
    if (HListItem* row = HListGetRowItem(fChosen.get(), selected)) HListSelectItem(*fChosen, *row);
    SetDialogNumVariable(fWizard.Dialog(), kChosen, AddrToRef(fChosen.get()));
  }

  void ShowPosition() {
    for (int16_t position = 1; position <= kPositions; ++position)
      fWizard.Set(SpotName(position), position == Bar().position);
  }

  void AddSelected(int32_t row) {
    if (const HListItem* item = HListGetSelectedItem(*fAvailable))
      Add(static_cast<int16_t>(item->id), row);
  }
  // Each action has one button at most; gaps may be many. Row 0: at the end.
  void Add(int16_t action, int32_t row) {
    std::vector<Button>& buttons = Bar().buttons;
    const auto known = std::ranges::find(buttons, action, &Button::action);
    if (known != buttons.end() && action != kButtonGap)
      return ShowChosen(static_cast<int32_t>(known - buttons.begin()) + 1);
    // A row inside the list is the one the new button takes. With 4 buttons, row 2 inserts at
    // index 1 and moves the rest down, while row 0 or 9 puts it at the end as row 5.
    const bool isInside = row > 0 && row <= std::ssize(buttons);
    const auto place = isInside ? buttons.begin() + row - 1 : buttons.end();
    const auto added = buttons.insert(place, Button{.action = action});
    ShowChosen(static_cast<int32_t>(added - buttons.begin()) + 1);
  }
  void Remove(int32_t row) {
    if (row < 1 || row > std::ssize(Bar().buttons)) return;
    Bar().buttons.erase(Bar().buttons.begin() + row - 1);
    // The button that moved up gets selected, or the new last one: removing row 3 of 3 selects row
    // 2. When none are left this is 0, which selects nothing.
    ShowChosen(std::min<int32_t>(row, static_cast<int32_t>(Bar().buttons.size())));
  }
  // `target` is the row before which the button goes, counted before the move; one outside the
  // list means behind the last. In A B C D, row 1 to target 3 gives B A C D, and the button ends
  // in row 2, one less than the target, because its old place closed. Row 4 to target 2 gives A D
  // B C, and it stands in row 2 itself.
  void Move(int32_t row, int32_t target) {
    std::vector<Button>& buttons = Bar().buttons;
    if (row < 1 || row > std::ssize(buttons)) return;
    if (target < 1 || target > std::ssize(buttons))
      target = static_cast<int32_t>(buttons.size()) + 1;
    const auto from = buttons.begin() + row - 1, to = buttons.begin() + target - 1;
    if (from < to)
      std::rotate(from, from + 1, to);
    else
      std::rotate(to, from, from + 1);
    ShowChosen(row < target ? target - 1 : target);
  }

  // As it was typed in its row; an empty one is named as the family does.
  void Rename(int32_t row) {
    const HListItem* item = HListGetRowItem(fChosen.get(), row);
    if (!item || row > std::ssize(Bar().buttons)) return;
    Button& button = Bar().buttons[static_cast<size_t>(row - 1)];
    // Ending the edit without a change must not turn the action's own name into a label.
    if (NameOf(button).View() == item->text) return;
    button.label.reset();
    if (!item->text.empty()) button.label = PStr<63>(item->text);
    ShowChosen(row);
  }

  std::vector<int16_t> fFamilies;
  // The dialog gets only references to these lists, so the page has to keep them alive while they
  // show.
  const std::unique_ptr<HList> fAvailable = std::make_unique<HList>(),
                               fChosen = std::make_unique<HList>();
};

}  // namespace

std::unique_ptr<WizardPage> NewButtonsPage(ADialFormWizard& wizard) {
  return std::make_unique<ButtonsPage>(wizard);
}

}  // namespace zv
