/*
 * Shows watches as rows of a tree, where a row's item holds its watch as data and its texts are
 * worked out from that watch. Look-ups run inside fHost.inProcess, whose result tells whether the
 * process could be entered; callers have to manage when it could not. A refresh builds all rows
 * anew from the top ones and carries over which branches were open. Typed, pasted, dropped and
 * restored watches end up as top rows, mostly through AddWatch, and changes to the user's list are
 * reported with fHost.changed.
 */
#include "design/debugger/watches/watch_view.h"

#include "design/debugger/aview/property_menu.h"
#include "design/debugger/watches/fact_watches.h"
#include "forms/runtime/userenv/formula_editor.h"
#include "lang/compiled/install_compiled.h"
#include "lang/tokens/token_text.h"
#include "platform/ui/escape_key.h"
#include "platform/ui/ui_caret.h"
#include "resources/design/debugger/debugger.h"
#include "resources/design/debugger/menus.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

// CopyRow writes a watch list under this type and Paste asks for it first, so both have to use the
// same one.
constexpr OSType kListFlavor = "Zvwt"_4;

}  // namespace

// Carries a row as text for whatever takes text, and as the watch itself for another watch view.
// Sharing ownership keeps the watch alive even if the list it came from is rebuilt meanwhile.
class AWatchView::Drag final : public DataDrag {
 public:
  Drag(const AWatchView& from, const std::string& text, std::shared_ptr<AWatch> watch)
      : DataDrag(VText(PView(text))), source(&from), watch(std::move(watch)) {}
  // Only compared with a view's address in GetDropTarget, never followed.
  const AWatchView* const source;
  const std::shared_ptr<AWatch> watch;
};

// Notes what was dropped and leaves the adding to Idle, so no value is looked up while the drag is
// still being handled. A row of another watch view leaves its watch, anything else its text.
class AWatchView::Drops final : public DropTarget {
 public:
  explicit Drops(AWatchView& view) : fView(view) {}
  void DragOver(DataDrag&, Point) override { fView.ShowAsTarget(true); }
  void DragLeft() override { fView.ShowAsTarget(false); }
  void Drop(DataDrag& drag, Point) override {
    if (const auto* row = dynamic_cast<const Drag*>(&drag))
      fView.fDropped = row->watch;
    else
      fView.fDroppedText = std::string(std::string_view(ByteView(drag.GetText())));
  }

 private:
  AWatchView& fView;
};

AWatchView::AWatchView(VView* parent, Kind kind, std::string title, Host host)
    : ATreeListView(parent, std::move(title), TextOf(kValueColumnText)),
      fKind(kind),
      fHost(std::move(host)) {}

// Null for a row outside the list, and for the row that EditNew inserts, which has no watch yet.
// The cast relies on item data being nothing but watches. The pointer is borrowed from the item,
// so it must not be kept across changes to the rows.
AWatch* AWatchView::WatchAt(int32_t row) {
  return Items().Has(row) ? static_cast<AWatch*>(Items().At(row).data.get()) : nullptr;
}

// Works out all that depends on the watch; the depth and whether the row is open are left to the
// caller. Needs to run inside the process, as the value and the elements are looked up here.
TreeItem AWatchView::ItemOf(const std::shared_ptr<AWatch>& watch, const WatchPlace& place) {
  const WatchValue value = watch->GetValueText(place);
  TreeItem item{.name = watch->GetName(place), .value = value.text};
  item.icon = place.Has(kShowIcons) ? watch->GetIconId() : int16_t{0};
  item.isTitle = watch->IsCategory();
  item.isDimmed = value.isDimmed;
  item.canOpen = watch->HasElements(place);
  item.data = watch;
  return item;
}

// With all that was open in it, as it is now. `before`: its row so far; -1: it is new.
void AWatchView::AddBranch(std::vector<TreeItem>& rows, const std::shared_ptr<AWatch>& watch,
                           int32_t depth, int32_t before, const WatchPlace& place) {
  TreeItem item = ItemOf(watch, place);
  item.depth = depth;
  // A row stays open only if it still has elements and was open before. With -1 it is closed,
  // which also ends the recursion there.
  item.isOpen = item.canOpen && before >= 0 && Items().At(before).isOpen;
  // Kept apart because the item is moved away on the next line.
  const bool isOpen = item.isOpen;
  rows.push_back(std::move(item));
  if (!isOpen) return;
  // The old rows of this branch lie between `before` and `end`. If it was at row 4 and GetEnd
  // gives 9, rows 5 to 8 are searched for an open direct child that is the same as the element.
  // Found at 6, that row is handed on as its `before`; if none is found, `old` reaches 9 and -1 is
  // handed on.
  const int32_t end = Items().GetEnd(before);
  for (const std::shared_ptr<AWatch>& element : watch->GetElements(place)) {
    int32_t old = before + 1;
    while (old < end && !(Items().At(old).depth == depth + 1 && Items().At(old).isOpen &&
                          WatchAt(old)->IsSame(*element)))
      ++old;
    AddBranch(rows, element, depth + 1, old < end ? old : -1, place);
  }
}

void AWatchView::RefreshValues(bool runsAll) {
  // All rows are about to be replaced, which would pull the edited one from under its editor. This
  // also keeps out the row of EditNew, which has no watch to ask.
  if (IsEditing()) return;
  const bool isRead = fHost.inProcess([&] {
    WatchPlace place = fHost.place();
    // The host knows the frame, but how rows show is this view's own setting.
    place.options = fOptions;
    place.runsAnything = runsAll;
    // What the user has asked for runs until it is done, or he has had enough.
    if (runsAll) place.limit = {.ticks = kNoLimit, .isGivenUp = TakeEscapeKey};
    std::vector<TreeItem> rows;
    // GetEnd leads past a whole branch, so only top rows are visited: if row 0 has three rows
    // below it, the next is 4. Everything deeper comes from AddBranch.
    for (int32_t row = 0; row < Items().GetCount(); row = Items().GetEnd(row))
      AddBranch(rows, std::static_pointer_cast<AWatch>(Items().At(row).data), 0, row, place);
    // Only now may the old rows go, since AddBranch reads from them what was open.
    SetItems(std::move(rows));
  });
  if (isRead) return;
  // The process couldn't be entered, so the last known values stay, dimmed to show that they may
  // be out of date.
  for (int32_t row = 0; row < Items().GetCount(); ++row) Items().At(row).isDimmed = true;
  ItemsChanged();
}

// May be called again on a filled list: AddWatch finds the categories that are there and adds just
// the missing ones.
void AWatchView::BuildCategories(std::initializer_list<int32_t> first) {
  for (const int32_t category : first) AddWatch(NewCategory(category));
  if (!HasCompiledCode()) AddWatch(NewCategory(kVariables));
  for (const int32_t category : {kConstants, kFields, kSemaphores, kSets, kProcesses,
                                 kNamedSelections, kInformation, kWebFacts})
    AddWatch(NewCategory(category));
  if (StatisticsAreOn())
    for (const int32_t category : {kSchedulerTimes, kNetworkTimes, kRequestCounts, kTraffic})
      AddWatch(NewCategory(category));
  // AddWatch selects each row it adds or finds, and none of them was the user's choice.
  SelectRow(-1);
}

// Finds the category by comparing with a new one of the same number. The result tells whether
// there are rows below it after opening, so it is false for an empty category as well as for a
// missing one.
bool AWatchView::OpenCategory(int32_t category) {
  const std::shared_ptr<AWatch> wanted = NewCategory(category);
  for (int32_t row = 0; row < Items().GetCount(); ++row)
    if (WatchAt(row) && WatchAt(row)->IsSame(*wanted)) {
      SetOpen(row, true);
      return Items().GetEnd(row) > row + 1;
    }
  return false;
}

void AWatchView::SetOptions(uint32_t options) {
  fOptions = options;
  // During an edit this does nothing, but the options are kept and the next refresh uses them.
  RefreshValues();
}

// --- The user's own list ---

int32_t AWatchView::AddWatch(const std::shared_ptr<AWatch>& watch) {
  // MakeWatchFromText gives null for a text that holds nothing, and its result is passed on here
  // unchecked.
  if (!watch) return -1;
  // Only top rows count as duplicates; the same watch inside an opened branch doesn't prevent a
  // row of its own. One that is found is merely selected.
  int32_t row = 0;
  while (row < Items().GetCount() && !(IsTopRow(row) && WatchAt(row)->IsSame(*watch))) ++row;
  if (row == Items().GetCount()) {
    // This place has no frame, so the row made from it has a name but no value, and only a
    // category can be opened. If the process can be entered, ItemOf replaces it whole.
    WatchPlace place{.options = fOptions};
    // Its process may be waiting for the server, or nothing stands still yet.
    TreeItem item{.name = watch->GetName(place),
                  .icon = place.Has(kShowIcons) ? watch->GetIconId() : int16_t{0},
                  .isTitle = watch->IsCategory(),
                  .canOpen = watch->IsCategory(),
                  .data = watch};
    fHost.inProcess([&] {
      place = fHost.place();
      place.options = fOptions;
      item = ItemOf(watch, place);
    });
    row = Items().InsertItem(-1, std::move(item));
    ItemsChanged();
  }
  SelectRow(row);
  return row;
}

void AWatchView::AddExpressionText(const std::string& text, bool isOwn) {
  AddWatch(MakeWatchFromText(text, isOwn));
  fHost.changed();
}

void AWatchView::EditNew(const std::string& begun) {
  // Comes before the insertion, because ending an edit may delete a row without a watch and so
  // shift the row numbers.
  EndEdit(true);
  // The row has no watch until TakeEdit gives it one, and that is how EditEnded recognises it.
  const int32_t row =
      Items().InsertItem(-1, {.name = begun.empty() ? TextOf(kNewExpressionText) : begun});
  ItemsChanged();
  SelectRow(row);
  EditCell(row, kNameColumn, begun);
}

void AWatchView::WriteFormula() {
  const OwnedHandle tokens = NewTokenStream();
  // The view may be gone by the time the formula editor returns, so `self` is tested last, after
  // the editor has run, and before any member is used.
  const FrameRef self(this);
  if (!tokens || !OpenFormulaEditor({}, tokens.get(), FormulaUse::kValue) || !self) return;
  AddExpressionText(TokensToText({}, tokens.get()).text, true);
}

std::vector<ListedWatch> AWatchView::GetWatches() {
  // Top rows are enough, as elements are found again through their watches. What was open further
  // down isn't recorded.
  std::vector<ListedWatch> list;
  for (int32_t row = 0; row < Items().GetCount(); ++row)
    if (IsTopRow(row) && WatchAt(row))
      list.push_back(
          {std::static_pointer_cast<AWatch>(Items().At(row).data), Items().At(row).isOpen});
  return list;
}

void AWatchView::SetWatches(const std::vector<ListedWatch>& watches) {
  Items().Clear();
  for (const ListedWatch& listed : watches) AddListed(listed);
  ItemsChanged();
}

void AWatchView::AddListed(const ListedWatch& listed) {
  const int32_t row = AddWatch(listed.watch);
  if (!listed.isOpen || !Items().Has(row)) return;
  // Does no work; it only asks whether the process can be entered now, which SetOpen needs to get
  // the elements.
  const bool hasElements = fHost.inProcess([] {});
  if (hasElements) return SetOpen(row, true);
  // With the row marked open but nothing below it, AddBranch fills in the elements at the next
  // refresh that gets into the process.
  Items().At(row).canOpen = Items().At(row).isOpen = true;  // they come with the values
}

// --- What the user does ---

std::vector<TreeItem> AWatchView::GetChildren(int32_t row) {
  std::vector<TreeItem> rows;
  // If the process can't be entered, the row opens into nothing.
  fHost.inProcess([&] {
    WatchPlace place = fHost.place();
    place.options = fOptions;
    for (const std::shared_ptr<AWatch>& element : WatchAt(row)->GetElements(place))
      rows.push_back(ItemOf(element, place));
  });
  return rows;
}

bool AWatchView::MayEdit(int32_t row, Column column) {
  AWatch* watch = WatchAt(row);
  if (column == kNameColumn)
    return fKind == Kind::kExpressions && IsTopRow(row) && !(watch && watch->IsCategory());
  bool may = false;
  if (watch) fHost.inProcess([&] { may = watch->CanEditValue(fHost.place()); });
  return may;
}

std::string AWatchView::GetEditedText(int32_t row, Column column) {
  AWatch* watch = WatchAt(row);
  // The name is edited as code, not as shown, because TakeEdit makes a watch from the text again.
  if (column == kNameColumn || !watch) return watch ? watch->GetCode() : std::string();
  std::string text;
  fHost.inProcess([&] { text = watch->GetEditedText(fHost.place()); });
  return text;
}

bool AWatchView::TakeEdit(int32_t row, Column column, const std::string& text) {
  bool isTaken = false;
  if (column == kValueColumn) {
    // Asked in the same visit as the failed change, so that the remark gives the reason that held
    // at that moment.
    bool isHeld = false;
    fHost.inProcess([&] {
      isTaken = WatchAt(row)->SetValueFromText(text, fHost.place());
      isHeld = WatchAt(row)->IsHeldByOther();
    });
    if (!isTaken)
      UiShowRemark(
          VText(PView(TextOf(isHeld ? kWatchedRecordIsHeldText : kNotItsValueText))).GetView());
  } else if (const std::shared_ptr<AWatch> watch = MakeWatchFromText(text, true)) {
    fHost.inProcess([&] {
      WatchPlace place = fHost.place();
      place.options = fOptions;
      // The rows below are elements of the old watch, so they go before the row gets its new one.
      Items().DeleteChildren(row);
      Items().At(row) = ItemOf(watch, place);
    });
    ItemsChanged();
    isTaken = true;
  }
  if (isTaken) fHost.changed();
  return isTaken;
}

// A new one that got no text goes.
void AWatchView::EditEnded(int32_t row) {
  // TakeEdit has put a watch into any row whose text it accepted, so rows that were edited before
  // and left unchanged stay.
  if (!Items().Has(row) || WatchAt(row)) return;
  Items().DeleteItem(row);
  ItemsChanged();
}

// In the user's own list a negative row, which is none, begins a new expression, and existing rows
// do nothing here. Elsewhere the row's watch is handed to the host, if it has given a function for
// that.
void AWatchView::OpenRow(int32_t row) {
  if (fKind == Kind::kExpressions) {
    if (row < 0) EditNew();
    return;
  }
  if (WatchAt(row) && fHost.watch)
    fHost.watch(std::static_pointer_cast<AWatch>(Items().At(row).data));
}

// An element can't be deleted alone: the watch above it would bring it back at the next refresh.
bool AWatchView::MayDelete(int32_t row) { return fKind == Kind::kExpressions && IsTopRow(row); }

void AWatchView::DeleteRow(int32_t row) {
  EndEdit(false);
  Items().DeleteItem(row);
  ItemsChanged();
  fHost.changed();
}

// --- Carried elsewhere ---

// As methods write it, whatever else the name shows.
std::string AWatchView::GetRowText(int32_t row) {
  AWatch* watch = WatchAt(row);
  const std::string code = watch ? watch->GetCode() : std::string();
  return code.empty() ? Items().At(row).name : code;
}

void AWatchView::CopyRow(int32_t row) {
  if (!WatchAt(row)) return;
  // Two forms go to the clipboard: the list keeps the kind of watch and whether it is open, the
  // text serves everything else. The clipboard is cleared once, before both, so that they stand
  // side by side.
  const OwnedHandle list = WriteWatchList(
      {{std::static_pointer_cast<AWatch>(Items().At(row).data), Items().At(row).isOpen}});
  ClearClipboard();
  PutClipboardText(VText(PView(GetRowText(row))));
  if (list) PutClipboardData(static_cast<int32_t>(GetHandleSize(list.get())), kListFlavor, *list);
}

void AWatchView::Paste() {
  const OwnedHandle list(NewHandle(0));
  // The list goes first, since text would lose the kind and the open mark. The return below keeps
  // the text form of the same row from being added too.
  if (list && GetClipboardData(list.get(), kListFlavor) >= 0) {
    for (const ListedWatch& listed : ReadWatchList(list.get())) AddListed(listed);
    return fHost.changed();
  }
  VText text;
  if (GetClipboardText(text))
    AddExpressionText(std::string(std::string_view(ByteView(text))), false);
}

std::unique_ptr<DataDrag> AWatchView::MakeDrag(int32_t row) {
  return std::make_unique<Drag>(*this, GetRowText(row),
                                std::static_pointer_cast<AWatch>(Items().At(row).data));
}

DropTarget* AWatchView::GetDropTarget(const DataDrag& drag) {
  const auto* row = dynamic_cast<const Drag*>(&drag);
  // Only the user's own list takes drops, and not of its own rows, which it has already.
  if (fKind != Kind::kExpressions || !drag.HasText() || (row && row->source == this))
    return nullptr;
  // The caller gets a bare pointer, so the target is made once and then kept by the view.
  if (!fDrops) fDrops = std::make_unique<Drops>(*this);
  return fDrops.get();
}

void AWatchView::Idle(bool busy) {
  ATreeListView::Idle(busy);
  if (busy) return;
  // The field is emptied before the adding starts, so a drop can't be added a second time if Idle
  // is entered again meanwhile.
  if (!fDroppedText.empty()) AddExpressionText(std::exchange(fDroppedText, {}), false);
  if (!fDropped) return;
  AddWatch(std::exchange(fDropped, nullptr));
  fHost.changed();
}

// --- The menu under the mouse ---

void AWatchView::PopUpMenu(Point global) {
  // Hands the menu's questions and commands on to StateOf and Do. It lives on the stack, just as
  // long as this call.
  struct Target final : CommandTarget {
    explicit Target(AWatchView& list) : view(list) {}
    std::optional<CommandState> GetCommandState(int32_t command) override {
      return view.StateOf(command);
    }
    bool DoCommand(int32_t command) override { return view.Do(command); }
    AWatchView& view;
  };
  constexpr int16_t kMenu = 854;
  const OwnedMenu menu =
      LoadPropertyMenu(kMenu, {{kNewExpressionWithCommandCommand, PropertyKind::kLanguageCommand},
                               {kNewExpressionWithFieldCommand, PropertyKind::kField},
                               {kNewExpressionWithMethodCommand, PropertyKind::kMethod}});
  Target target(*this);
  if (menu) PopUpCommandMenu(menu.get(), global, target);
}

// 0 means that the command is no option; StateOf and Do both rely on this to tell options from the
// rest.
uint32_t AWatchView::OptionOf(int32_t command) {
  switch (command) {
    case kShowWatchTypesCommand: return kShowTypes;
    case kShowWatchNumbersCommand: return kShowNumbers;
    case kShowWatchIconsCommand: return kShowIcons;
    case kSortWatchesByNameCommand: return kSortByName;
    case kHexadecimalWatchesCommand: return kShowHexadecimal;
    default: return 0;
  }
}

std::optional<CommandState> AWatchView::StateOf(int32_t command) {
  // Options and properties are settled before the switch. From here on, an empty optional and a
  // CommandState{} are different answers, though `return {}` looks much like the latter.
  if (const uint32_t option = OptionOf(command))
    return CommandState{.mark =
                            fOptions & option ? CommandState::kMarked : CommandState::kUnmarked};
  const bool isOwn = fKind == Kind::kExpressions;
  if (KindOfProperty(command) != PropertyKind::kNone)
    return isOwn ? std::optional(CommandState{}) : std::nullopt;
  switch (command) {
    case kNewExpressionCommand:
    case kNewFormulaCommand: return isOwn ? std::optional(CommandState{}) : std::nullopt;
    // There is nothing that it could offer.
    case kNewExpressionWithCommandCommand:
    case kNewExpressionWithFieldCommand:
    case kNewExpressionWithMethodCommand: return {};
    case kDeleteAllExpressionsCommand:
      return isOwn ? std::optional(CommandState{Items().GetCount() > 0}) : std::nullopt;
    case kWatchThisCommand: {
      // Matches OpenRow, which would do nothing useful in these cases.
      if (isOwn || !fHost.watch) return {};
      return CommandState{WatchAt(GetSelectedRow()) != nullptr};
    }
    case kWatchStatisticsCommand:
      return CommandState{.mark =
                              StatisticsAreOn() ? CommandState::kMarked : CommandState::kUnmarked};
    default: return CommandState{};
  }
}

bool AWatchView::Do(int32_t command) {
  if (const uint32_t option = OptionOf(command)) {
    // Flips the one bit: with icons and numbers on, 3, the command for types (4) gives 7, and once
    // more gives 3 again.
    SetOptions(fOptions ^ option);
    return true;
  }
  switch (KindOfProperty(command)) {
    case PropertyKind::kNone: break;
    // It has a value as it is.
    case PropertyKind::kField: AddExpressionText(TextOfProperty(command), true); return true;
    // Other properties are only the beginning of an expression, so the text goes into a new row
    // for the user to complete.
    default: EditNew(TextOfProperty(command)); return true;
  }
  switch (command) {
    case kNewExpressionCommand: EditNew(); return true;
    case kNewFormulaCommand: WriteFormula(); return true;
    case kDeleteAllExpressionsCommand:
      Items().Clear();
      ItemsChanged();
      fHost.changed();
      return true;
    case kWatchThisCommand: OpenRow(GetSelectedRow()); return true;
    case kWatchStatisticsCommand:
      SwitchStatistics(!StatisticsAreOn());
      // No first categories are needed, as those the view was built with are still in the list.
      BuildCategories({});
      RefreshValues();
      return true;
    case kOpenAllWatchesCommand: SetAllOpen(true); return true;
    case kCloseAllWatchesCommand: SetAllOpen(false); return true;
    default: return false;
  }
}

}  // namespace zv
