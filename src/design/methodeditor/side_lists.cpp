/*
 * Manages the band of lists below the method editor. Each pane has a kind, a parameter and a share
 * of the width in percent, and its index also picks its display list, its source and its form
 * objects. Open takes the stored layout or the usual one, ShowPanes fills the lists, and Layout
 * places them. HandleEvent changes kinds, shares and the height of the band, and KeepLayout stores
 * the result. Adding or removing a pane keeps the sum of the shares, and has to end in ShowPanes
 * because places may have changed.
 */
#include "design/methodeditor/side_lists.h"

#include <algorithm>
#include <numeric>

#include "data/structure/tables.h"
#include "design/methodeditor/band_places.h"
#include "forms/model/runtime/form_events.h"
#include "forms/runtime/entry/entry_window.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/commands/object_args.h"
#include "platform/base/bytes.h"
#include "platform/ui/ui_windows.h"
#include "resources/design/method_editor.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/stream.h"
#include "toolbox/core/string.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

constexpr char kEditor[] = "editor", kBandSplitter[] = "me_Split_liste", kMessage[] = "vError";

// Items of the menu, kMethodListTexts, which are stored.
enum PaneKind : uint8_t {
  // Numbers that are left out become separators in the menu of ChoosePane. Those in use can't be
  // moved, because stored layouts hold them.
  kTablesPane = 1,
  kFieldsPane = 2,      // of a table that was chosen
  kHomeFieldsPane = 3,  // of the table that the method belongs to
  kFormsPane = 4,
  kMethodsPane = 5,
  kMacrosPane = 9,
  kCommandsPane = 10,
  kThemesPane = 11,
  kMenuBarsPane = 13,
  kConstantsPane = 14,
  kChoiceListsPane = 15,
  kPicturesPane = 16,
  kPluginsPane = 18,
  kPluginPane = 19,  // the commands of one
  kAddPane = 21,
  kRemovePane = 22,
};

// Ties kinds to lists that need no parameter. Fields and the commands of one plug-in do need one,
// and ListOf handles them.
struct PaneList {
  PaneKind pane;
  DesignListKind list;
};
constexpr PaneList kLists[] = {
    {kTablesPane, DesignListKind::kTables},           {kFormsPane, DesignListKind::kForms},
    {kMethodsPane, DesignListKind::kMethods},         {kMacrosPane, DesignListKind::kMacros},
    {kCommandsPane, DesignListKind::kCommands},       {kThemesPane, DesignListKind::kCommandThemes},
    {kMenuBarsPane, DesignListKind::kMenuBars},       {kConstantsPane, DesignListKind::kConstants},
    {kChoiceListsPane, DesignListKind::kChoiceLists}, {kPicturesPane, DesignListKind::kPictures},
    {kPluginsPane, DesignListKind::kPluginCommands}};

// False for separators, for adding and for removing. ReadLayout also uses it to test stored bytes
// before they become panes.
bool HasList(uint8_t kind) {
  return kind == kFieldsPane || kind == kHomeFieldsPane || kind == kPluginPane ||
         std::ranges::find(kLists, kind, &PaneList::pane) != std::end(kLists);
}

// "me_titre3" of the third one, which has number 2.
PStr<31> NameOf(const char* prefix, size_t pane) {
  return PStr<31>(prefix + std::to_string(pane + 1));
}
constexpr char kTitles[] = "me_titre", kListNames[] = "me_lh_liste", kSplitters[] = "me_split";

// The answer may be a place that has no pane at present, so callers test it before they use it as
// an index.
std::optional<size_t> PaneOf(PView object, const char* prefix) {
  for (size_t pane = 0; pane < SideLists::kMost; ++pane)
    if (DialogNameEquals(object, NameOf(prefix, pane))) return pane;
  return std::nullopt;
}

}  // namespace

// The form may still show them.
SideLists::~SideLists() {
  for (const auto& shown : fShown)
    if (shown) HListUnlinkDisplay(*shown);
}

// --- What is stored ---

namespace {

constexpr ResType kLayout = "LPME"_4, kNames = "MEPL"_4;
enum : int16_t {
  kVersionId = 2,
  kHeightId = 3,
  kKindsId = 4,
  kParametersId = 5,
  kSharesId = 6,
  kAreShownId = 7
};
// ReadLayout refuses other versions, so this has to change whenever the stored form or the meaning
// of a kind does.
constexpr uint8_t kVersion = 5;

// Fixed arrays with big-endian numbers, so the bytes are the same whatever the byte order of the
// machine.
struct StoredPanes {
  uint8_t kinds[SideLists::kMost];
  be32 parameters[SideLists::kMost];
  be32 shares[SideLists::kMost];  // the bits of a 32-bit real
};

// Copies raw bytes, so Value has to be a plain type of fixed size and order.
template <class Value>
bool Read(int16_t id, Value& value) {
  return ReadPrefResource(kLayout, id, &value, sizeof value, kPreferencesFile) == 0;
}
template <class Value>
void Write(int16_t id, const Value& value) {
  WritePrefResource(kLayout, id, &value, sizeof value, kPreferencesFile);
}

// Their length, and then themselves.
std::vector<PStr<255>> ReadNames() {
  // Stays empty if nothing was stored. Otherwise it gets kMost names, also for places without a
  // pane, as KeepLayout writes them.
  std::vector<PStr<255>> names;
  const OwnedHandle bytes = ReadPrefResourceHandle(kNames, 2, kPreferencesFile);
  if (!bytes) return names;
  VHandleStream stream(bytes.get());
  stream.DoOpenReading();
  for (size_t i = 0; i < SideLists::kMost; ++i) {
    VStr<255> name;
    name.ReadFromStream(stream);
    names.emplace_back();
    name.ToPString(names.back());
  }
  stream.DoCloseReading();
  return names;
}

}  // namespace

bool SideLists::ReadLayout() {
  uint8_t version = 0, areShown = 1;
  StoredPanes stored;
  be32 height;
  // Read before the version is tested, so that hidden lists stay hidden even if the rest of the
  // layout is refused.
  if (Read(kAreShownId, areShown)) fAreShown = areShown != 0;
  // Nothing of the layout is taken over unless all of its parts can be read.
  if (!Read(kVersionId, version) || version != kVersion || !Read(kHeightId, height) ||
      !Read(kKindsId, stored.kinds) || !Read(kParametersId, stored.parameters) ||
      !Read(kSharesId, stored.shares))
    return false;
  fHeight = height;
  const std::vector<PStr<255>> names = ReadNames();
  const Counted<DesignList> plugins = GetDesignList(DesignListKind::kPluginCommands);
  // The first kind without a list ends the layout, so fewer panes than kMost can be stored.
  for (size_t i = 0; i < kMost && HasList(stored.kinds[i]); ++i) {
    Pane pane{stored.kinds[i], stored.parameters[i], i < names.size() ? names[i] : PStr<255>(),
              std::bit_cast<float>(int32_t{stored.shares[i]})};
    // Tables and plug-ins may have other numbers by now.
    if (pane.kind == kFieldsPane || (pane.kind == kHomeFieldsPane && !fHome))
      pane.kind = kTablesPane;
    // A plug-in is looked up again by its name, and its place among the rows, from 1, is the
    // parameter. If it is gone, the pane shows the list of all plug-ins.
    if (pane.kind == kPluginPane) {
      pane.parameter = 0;
      int32_t number = 0;
      for (const HListItem* row = plugins->items.items.first; row; row = row->next)
        if (++number; row->text == pane.name.View()) pane.parameter = number;
      if (pane.parameter == 0) pane.kind = kPluginsPane;
    }
    fPanes.push_back(pane);
  }
  // One share out of range makes all of them equal: three panes get 33.3 each. A share that is no
  // number fails the comparison too, and without panes nothing is divided.
  const bool isSound = std::ranges::all_of(
      fPanes, [](const Pane& pane) { return pane.share > 1 && pane.share <= 100; });
  if (!isSound)
    for (Pane& pane : fPanes) pane.share = 100.0f / static_cast<float>(fPanes.size());
  return !fPanes.empty();
}

void SideLists::SetUsualLayout() {
  fPanes.clear();
  for (const PaneKind kind : {kTablesPane, kFormsPane, kMethodsPane, kThemesPane})
    fPanes.push_back({.kind = kind, .share = 25});
}

void SideLists::KeepLayout() {
  StoredPanes stored{};
  VHandleStream names;
  names.DoOpenWriting();
  // Writes all places, the unused ones as empty panes, so that nothing of a longer layout is left
  // behind.
  for (size_t i = 0; i < kMost; ++i) {
    const Pane pane = i < fPanes.size() ? fPanes[i] : Pane();
    stored.kinds[i] = pane.kind;
    stored.parameters[i] = pane.parameter;
    stored.shares[i] = std::bit_cast<int32_t>(pane.share);
    VStr<255>(PView(pane.name)).WriteToStream(names);
  }
  names.DoCloseWriting(true);
  const OwnedHandle bytes = names.TakeHandle();
  TakePreferenceFailure();
  if (bytes) {
    be32 size;
    size = static_cast<int32_t>(GetHandleSize(bytes.get()));
    WritePrefResource(kNames, 1, &size, sizeof size, kPreferencesFile);
    WritePrefResourceHandle(kNames, 2, bytes.get(), kPreferencesFile);
  }
  Write(kVersionId, kVersion);
  be32 height;
  height = fHeight;
  Write(kHeightId, height);
  Write(kKindsId, stored.kinds);
  Write(kParametersId, stored.parameters);
  Write(kSharesId, stored.shares);
  Write(kAreShownId, static_cast<uint8_t>(fAreShown));
}

// --- What they show ---

Counted<DesignList> SideLists::ListOf(const Pane& pane) const {
  const auto parameter = static_cast<int16_t>(pane.parameter);
  switch (pane.kind) {
    case kFieldsPane: return GetDesignList(DesignListKind::kFields, parameter);
    // Relies on fHome being set. ReadLayout, AddPane and the menu of ChoosePane let this kind in
    // under that condition.
    case kHomeFieldsPane: return GetDesignList(DesignListKind::kFields, fHome->number);
    case kPluginPane: return GetDesignList(DesignListKind::kPluginCommands, parameter);
    default: break;
  }
  const auto* known = std::ranges::find(kLists, pane.kind, &PaneList::pane);
  return known == std::end(kLists) ? Counted<DesignList>() : GetDesignList(known->list);
}

PStr<255> SideLists::TitleOf(const Pane& pane) const {
  if (pane.kind == kFieldsPane) return GetTableName(static_cast<int16_t>(pane.parameter));
  if (pane.kind == kHomeFieldsPane) return GetTableName(fHome->number);
  if (pane.kind == kPluginPane) return pane.name;
  // The menu takes its items from the same texts, so a title reads like the item that was chosen.
  return GetIndexedString(kMethodListTexts[pane.kind]);
}

void SideLists::ShowPane(size_t pane) {
  SetDialogObjectLook(fDialog, NameOf(kTitles, pane), ObjectsBy::kName, TitleOf(fPanes[pane]));
  // Made when a place is first used and kept for later panes there.
  if (!fShown[pane]) fShown[pane] = std::make_unique<HList>();
  HList& shown = *fShown[pane];
  const Counted<DesignList> source = ListOf(fPanes[pane]);
  HListSelectNothing(shown);
  if (source) HListLinkDisplay(source->items, shown);
  HListRebuildRows(shown);
  // Replaced after the new link, so that the old source lives while its rows may still be on
  // display.
  fSources[pane] = source;
  SetDialogNumVariable(fDialog, NameOf(kListNames, pane), AddrToRef(&shown));
}

void SideLists::ShowPanes() {
  BeginDialogUpdate(fDialog);
  for (size_t pane = 0; pane < fPanes.size(); ++pane) ShowPane(pane);
  Layout();
  EndDialogUpdate(fDialog);
}

void SideLists::Open() {
  saisierec* entry = EntryOfWindow(fDialog.form->GetWindow());
  if (entry) entry->window.LetObjectsGiveWay();
  // Null if the window has no entry form; Layout then leaves everything where it is.
  fForm = entry;
  if (!ReadLayout()) SetUsualLayout();
  ShowPanes();
}

void SideLists::Refresh() {
  // Works on the lists that ShowPane has made, and does nothing while the band is hidden.
  for (size_t pane = 0; pane < fPanes.size() && fAreShown; ++pane) {
    SetDialogObjectLook(fDialog, NameOf(kTitles, pane), ObjectsBy::kName, TitleOf(fPanes[pane]));
    HListRebuildRows(*fShown[pane]);
    SetDialogNumVariable(fDialog, NameOf(kListNames, pane), AddrToRef(fShown[pane].get()));
  }
}

void SideLists::Show(bool shows) {
  fAreShown = shows;
  // This switch is stored at once; kinds, shares and height wait for KeepLayout.
  Write(kAreShownId, static_cast<uint8_t>(shows));
  Layout();
}

const DesignItem* SideLists::SelectedIn(PView object) const {
  const std::optional<size_t> pane = PaneOf(object, kListNames);
  const HListItem* row = pane && fShown[*pane] ? HListGetSelectedItem(*fShown[*pane]) : nullptr;
  // The display row is turned into its item by the source it came from, so both have to belong to
  // the same place.
  return row && fSources[*pane] ? fSources[*pane]->ItemOf(*row) : nullptr;
}

// --- Where they stand ---

void SideLists::Move(PView object, const Rect& place) const {
  MoveMatchingFormObjects(fForm, *VFormObjectRef::OfName(object),
                          {place.left, place.top, place.right, place.bottom, true});
}

void SideLists::Layout() {
  Rect editor, message;
  if (!fForm || !FindDialogObjectByName(fDialog, kEditor, editor) ||
      !FindDialogObjectByName(fDialog, kMessage, message))
    return;
  const WindowRef window = fDialog.form->GetWindow();
  const Rect content = GetWindowGlobalBounds(window);
  const int32_t width = content.right - content.left, height = content.bottom - content.top;
  // A height of 0 asks for the usual one, a third of the window: 600 gives 198.
  if (fHeight == 0 && fAreShown) fHeight = height * 33 / 100;
  std::vector<float> shares;
  for (const Pane& pane : fPanes) shares.push_back(pane.share);
  const BandPlaces places = PlaceBand(width, height, editor.top, fHeight, shares);

  BeginDialogUpdate(fDialog);
  const auto show = [this](PView name, bool shows) { ShowDialogNamedObject(fDialog, name, shows); };
  // Without the band the editor gets everything from its top down to the message line.
  const Rect whole{editor.top, 0, static_cast<int16_t>(height - kMessageHeight),
                   static_cast<int16_t>(width)};
  Move(kEditor, fAreShown ? places.editor : whole);
  show(kBandSplitter, fAreShown);
  if (fAreShown) Move(kBandSplitter, places.splitter);
  // Runs over all places and not just the panes, so that objects left from a removed pane are
  // hidden.
  for (size_t pane = 0; pane < kMost; ++pane) {
    const bool isShown = fAreShown && pane < fPanes.size(), isLast = pane + 1 >= fPanes.size();
    show(NameOf(kTitles, pane), isShown);
    show(NameOf(kListNames, pane), isShown);
    if (pane + 1 < kMost) show(NameOf(kSplitters, pane), isShown && !isLast);
    if (!isShown) {
      // Hidden objects shrink to one pixel above the message line, so that none keeps its old
      // place among those that show.
      const Rect aside{static_cast<int16_t>(height - kMessageHeight - 1), 0,
                       static_cast<int16_t>(height - kMessageHeight), 1};
      for (const char* prefix : {kTitles, kListNames}) Move(NameOf(prefix, pane), aside);
      if (pane + 1 < kMost) Move(NameOf(kSplitters, pane), aside);
      continue;
    }
    Move(NameOf(kTitles, pane), places.lists[pane].title);
    Move(NameOf(kListNames, pane), places.lists[pane].list);
    if (!isLast) Move(NameOf(kSplitters, pane), places.lists[pane].splitter);
  }
  EndDialogUpdate(fDialog);
  // If the band needs more height than there is, the window grows instead of the lists being cut
  // off.
  if (fAreShown && places.height > height)
    SizeWindow(window, static_cast<int16_t>(width), static_cast<int16_t>(places.height), true);
}

// The user has moved a line between them.
void SideLists::TakeShares() {
  float sum = 0;
  for (size_t i = 0; i < fPanes.size(); ++i) {
    Rect title;
    if (!FindDialogObjectByName(fDialog, NameOf(kTitles, i), title)) return;
    // Titles of 94, 194 and 94 count as 100, 200 and 100, and the scaling below turns them into
    // 25, 50 and 25.
    fPanes[i].share = static_cast<float>(title.right - title.left + 6);
    sum += fPanes[i].share;
  }
  for (Pane& pane : fPanes) pane.share *= 100 / sum;
}

// --- Events ---

bool SideLists::HandleEvent(PView object, int32_t event) {
  const bool isClick = event == kEventClick, isDoubleClick = event == kEventDoubleClick;
  if (!isClick && !isDoubleClick) return false;
  if (const std::optional<size_t> pane = PaneOf(object, kTitles)) {
    if (isClick && *pane < fPanes.size()) ChoosePane(*pane);
    return true;
  }
  if (PaneOf(object, kSplitters)) {
    if (isClick) {
      // The objects already stand where the user has dragged them, so their widths are read and
      // nothing is placed anew.
      TakeShares();
    } else {
      for (Pane& pane : fPanes) pane.share = 100.0f / static_cast<float>(fPanes.size());
      Layout();
    }
    return true;
  }
  if (!DialogNameEquals(object, kBandSplitter)) return false;
  constexpr int32_t kLeast = 65, kBelowEditor = 41;
  Rect splitter;
  const Rect content = GetWindowGlobalBounds(fDialog.form->GetWindow());
  // A double click goes back to the usual height, which Layout works out from 0. Otherwise the
  // splitter decides: 600 high with its bottom at 400 gives 600 - 400 - 41 = 159, and never less
  // than 65.
  if (isDoubleClick)
    fHeight = 0;
  else if (FindDialogObjectByName(fDialog, kBandSplitter, splitter))
    fHeight = std::max(content.bottom - content.top - splitter.bottom - kBelowEditor, kLeast);
  Layout();
  return true;
}

// The first kind that no other one shows.
void SideLists::AddPane() {
  const auto count = static_cast<float>(fPanes.size());
  // Everyone gives up the same fraction, so the sum stays 100: four panes of 25 go down to 20, and
  // the new one gets 20.
  for (Pane& pane : fPanes) pane.share -= pane.share / (count + 1);
  const auto isUsed = [this](uint8_t kind) {
    return std::ranges::find(fPanes, kind, &Pane::kind) != fPanes.end();
  };
  uint8_t kind = kTablesPane;
  // Kinds that need a table or plug-in are passed over, because nobody has chosen one yet. The
  // search ends at a free kind, so kMost may not grow beyond the kinds in kLists.
  while (isUsed(kind) || !HasList(kind) || kind == kFieldsPane || kind == kPluginPane ||
         (kind == kHomeFieldsPane && !fHome))
    ++kind;
  fPanes.push_back({.kind = kind, .share = 100 / (count + 1)});
  ShowPanes();
}

void SideLists::RemovePane(size_t pane) {
  // The others share it equally: 20 freed among four adds 5 to each. At least one has to remain,
  // which the menu sees to.
  const float freed = fPanes[pane].share;
  fPanes.erase(fPanes.begin() + static_cast<ptrdiff_t>(pane));
  for (Pane& left : fPanes) left.share += freed / static_cast<float>(fPanes.size());
  ShowPanes();
}

namespace {

// Different numbers tell ChoosePane from which of the menus the choice came.
constexpr int16_t kKindMenu = 230, kTableMenu = 235, kPluginMenu = 236;

OwnedMenu MenuOfRows(int16_t id, const DesignList& list) {
  // Items stand in the order of the rows, which lets RowAt find a row by its item.
  OwnedMenu menu(NewMenu(id, PStr<31>()));
  for (const HListItem* row = list.items.items.first; row; row = row->next)
    AppendMenuItemText(menu.get(), PStr<255>(row->text));
  return menu;
}

// One that the menu was made of.
const HListItem* RowAt(const DesignList& list, int16_t item) {
  // Counts from 1 and doesn't look for the end, so the item has to come from a menu made of this
  // same list.
  const HListItem* row = list.items.items.first;
  while (--item > 0) row = row->next;
  return row;
}

void Enable(MenuRef menu, int16_t item, bool isPossible) {
  (isPossible ? EnableMenuItem : DisableMenuItem)(menu, item);
}

}  // namespace

void SideLists::ChoosePane(size_t pane) {
  // Held until the choice is handled, because items are turned back into rows of these lists.
  const Counted<DesignList> tables = GetDesignList(DesignListKind::kTables),
                            plugins = GetDesignList(DesignListKind::kPluginCommands);
  const OwnedMenu menu(NewMenu(kKindMenu, PStr<31>())),
      tableMenu = MenuOfRows(kTableMenu, *tables), pluginMenu = MenuOfRows(kPluginMenu, *plugins);
  // Every number gets an item, so that an item's number is its PaneKind. AppendMenu reads "(-" as
  // a disabled line, while AppendMenuItemText takes names literally, whatever signs they contain.
  for (int16_t item = 1; item <= kRemovePane; ++item) {
    if (HasList(static_cast<uint8_t>(item)) || item >= kAddPane)
      AppendMenuItemText(menu.get(), PStr<255>(GetIndexedString(kMethodListTexts[item])));
    else
      AppendMenu(menu.get(), PStr<31>("(-"));
  }
  SetMenuItemHierarchicalMenu(menu.get(), kFieldsPane, tableMenu.get());
  SetMenuItemHierarchicalMenu(menu.get(), kPluginPane, pluginMenu.get());
  Enable(menu.get(), kHomeFieldsPane, static_cast<bool>(fHome));
  Enable(menu.get(), kPluginPane, CountMenuItems(pluginMenu.get()) > 0);
  Enable(menu.get(), kAddPane, fPanes.size() < kMost);
  Enable(menu.get(), kRemovePane, fPanes.size() > 1);
  // Those two have submenus instead of being chosen themselves, so they get no check mark.
  if (fPanes[pane].kind != kFieldsPane && fPanes[pane].kind != kPluginPane)
    SetItemMark(menu.get(), fPanes[pane].kind, kCheckMark);
  TidyMenuLines(menu.get());

  Rect title;
  if (!FindDialogObjectByName(fDialog, NameOf(kTitles, pane), title)) return;
  const Rect content = GetWindowGlobalBounds(fDialog.form->GetWindow());
  const int32_t choice =
      PopUpMenuSelect(menu.get(), static_cast<int16_t>(content.top + title.bottom),
                      static_cast<int16_t>(content.left + title.left), 0);
  const int16_t item = ItemOfCommand(choice), from = MenuOfCommand(choice);
  // Tested again after the menu, since the form or the pane may be gone by then.
  if (choice == 0 || !fDialog.form || pane >= fPanes.size()) return;
  if (from == kKindMenu && item == kAddPane) return AddPane();
  if (from == kKindMenu && item == kRemovePane) return RemovePane(pane);
  Pane& chosen = fPanes[pane];
  // Clears the old parameter and name but keeps the width. For a choice from a submenu the kind
  // set here is replaced below.
  chosen = {.kind = static_cast<uint8_t>(item), .share = chosen.share};
  if (from == kTableMenu) {
    chosen.kind = kFieldsPane;
    // Keeps the table's own number, which needn't be its place in the menu.
    chosen.parameter = tables->ItemOf(*RowAt(*tables, item))->table->number;
  } else if (from == kPluginMenu) {
    chosen.kind = kPluginPane;
    chosen.parameter = item;
    // Stored along with the place, so that ReadLayout can find the plug-in again when places have
    // changed.
    chosen.name = RowAt(*plugins, item)->text;
  }
  // The shares are as before, so filling this one list is enough and nothing has to be moved.
  ShowPane(pane);
}

}  // namespace zv
