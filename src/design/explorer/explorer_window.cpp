#include "design/explorer/explorer_window.h"

#include <string>
#include <vector>

#include "design/common/code_owners.h"
#include "design/common/design_commands.h"
#include "design/common/design_document.h"
#include "design/common/design_lists.h"
#include "design/common/design_process.h"
#include "design/explorer/explorer_search.h"
#include "design/explorer/object_preview.h"
#include "forms/model/runtime/form_events.h"
#include "lang/interp/scheduler/window_table.h"
#include "shell/design_windows.h"
#include "shell/dialog_class.h"
#include "shell/windows_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

constexpr OSType kExplorerKind = "EXPL"_4;
constexpr char kFindField[] = "explo_find", kPageList[] = "explo_pages",
               kObjectList[] = "explo_lh_list", kTitle[] = "explo_title",
               kPreview[] = "explo_preview";

// In the order of the menu, whose items name them.
constexpr DesignListKind kPages[] = {
    DesignListKind::kTables,        DesignListKind::kForms,     DesignListKind::kMethods,
    DesignListKind::kChoiceLists,   DesignListKind::kMenuBars,  DesignListKind::kPictures,
    DesignListKind::kCommandThemes, DesignListKind::kConstants, DesignListKind::kPluginCommands};

class Explorer final : public ADialZv {
 public:
  Explorer() : ADialZv("Explorer") { SetWindowType(kZoomableDocument); }
  ~Explorer() override { gExplorer = nullptr; }

  static inline Explorer* gExplorer = nullptr;

  WindowRef Window() { return Context().form->GetWindow(); }
  void ShowPage(int32_t page);
  void Follow();  // what has changed in the structure

 protected:
  void InitObjects() override;
  int32_t HandleHit(DialogHit& hit) override;
  void HandleDialogEvent(PView object, int32_t event) override;

 private:
  static constexpr int16_t kZoomableDocument = 8;

  bool IsSearching() const { return !fSearched.IsEmpty(); }
  void Search(PView text);
  void ShowList(HList& list);
  void ShowSelection();
  void Open();
  FoundObject SelectedObject();

  HList fPages, fShown;
  std::vector<Counted<DesignList>> fLists;  // by page
  ExplorerSearch fSearch;
  int32_t fPage = 1;
  PStr<255> fSearched;
  FoundObject fDescribed;  // in the preview
  uint32_t fSeenChanges = gResourceChanges;
};

void Explorer::InitObjects() {
  constexpr int16_t kPageNames = 309;
  for (size_t page = 0; page < std::size(kPages); ++page) {
    HListAppendNewItem(
        fPages, {.text = GetIndexedString(kPageNames, static_cast<int16_t>(page + 1)).View()});
    fLists.push_back(GetDesignList(kPages[page]));
  }
  SetDialogNumVariable(Context(), kPageList, AddrToRef(&fPages));
  ShowPage(fPage);
}

void Explorer::ShowPage(int32_t page) {
  fPage = page;
  fSearched = {};
  SetDialogTextVariable(Context(), kFindField, {});
  HListRebuildRows(fPages);
  if (HListItem* row = HListGetRowItem(&fPages, page)) HListSelectItem(fPages, *row);
  ShowList(fLists[size_t(page - 1)]->items);
}

void Explorer::ShowList(HList& list) {
  HListLinkDisplay(list, fShown);
  HListRebuildRows(fShown);
  SetDialogNumVariable(Context(), kObjectList, AddrToRef(&fShown));
  ShowSelection();
}

void Explorer::Search(PView text) {
  if (PView(fSearched) == text) return;
  if (text.empty()) return ShowPage(fPage);
  fSearched = text;
  fSearch.Find(text, fLists);
  HListSelectNothing(fPages);
  ShowList(fSearch.Rows());
}

FoundObject Explorer::SelectedObject() {
  const HListItem* row = HListGetSelectedItem(fShown);
  if (!row) return {};
  if (IsSearching()) {
    const FoundObject* found = fSearch.ObjectOf(*row);
    return found ? *found : FoundObject();
  }
  const DesignItem* item = fLists[size_t(fPage - 1)]->ItemOf(*row);
  return item ? FoundObject{*item} : FoundObject();
}

void Explorer::ShowSelection() {
  fDescribed = SelectedObject();
  const CodeOwner* owner = fDescribed.code != 0 ? FindCodeOwner(fDescribed.code) : nullptr;
  const std::string text =
      owner ? TextOfMethod(owner->code, owner->item.table) : DescribeItem(fDescribed.item);
  SetDialogTextVariable(Context(), kTitle,
                        owner ? PStr<255>(NameOfCode(*owner)) : NameWithTable(fDescribed.item));
  SetDialogTextHandle(Context(), kPreview,
                      text.empty() ? nullptr : OwnedHandle(NewHandleOf(text.data(), text.size())));
}

void Explorer::Open() {
  const FoundObject object = SelectedObject();
  if (object.code != 0) {
    const CodeOwner* owner = FindCodeOwner(object.code);
    if (owner)
      OpenDocument("CCZv"_4, object.code, owner->AsDesignOwner(),
                   {.line = object.line, .text = object.line != 0 ? fSearched : PStr<255>()});
  } else if (object.item.kind == DesignKind::kMethod) {
    OpenDocument("CCZv"_4, object.item.id);
  } else if (object.item.kind == DesignKind::kForm) {
    OpenDocument("FOZv"_4, object.item.id, {.table = object.item.table, .form = object.item.id});
  }
}

int32_t Explorer::HandleHit(DialogHit&) { return 0; }

void Explorer::HandleDialogEvent(PView object, int32_t event) {
  if (DialogNameEquals(object, kFindField)) {
    PStr<255> text;
    GetEditedText(kFindField, text);
    return Search(PView(text));
  }
  if (DialogNameEquals(object, kPageList) && event == kEventSelectionChange) {
    const int32_t page = HListGetSelectedRow(fPages);
    if (page > 0 && (page != fPage || IsSearching())) ShowPage(page);
  }
  if (!DialogNameEquals(object, kObjectList)) return;
  if (event == kEventSelectionChange) ShowSelection();
  if (event == kEventDoubleClick) Open();
  const EventRecord* key = event == kEventBeforeKey ? Context().event : nullptr;
  if (key && static_cast<uint8_t>(key->message) == kReturnCharacter) Open();
}

void Explorer::Follow() {
  if (fSeenChanges == gResourceChanges) return;
  fSeenChanges = gResourceChanges;
  BeginDialogUpdate(Context());
  if (IsSearching()) {
    fSearch.Find(fSearched.View(), fLists);
    ShowList(fSearch.Rows());
  } else {
    HListRebuildIfNeeded(fShown);
    ShowSelection();
  }
  EndDialogUpdate(Context());
}

void OpenPage(int32_t page) {
  OpenExplorer();
  if (Explorer::gExplorer) Explorer::gExplorer->ShowPage(page);
}

template <int32_t... page>
void RegisterPages(std::integer_sequence<int32_t, page...>) {
  (RegisterDesignCommand(
       {.command = kFirstExplorerPageCommand + page, .run = [] { OpenPage(page + 1); }}),
   ...);
}

}  // namespace

void OpenExplorer() {
  if (!Explorer::gExplorer) {
    auto explorer = std::make_unique<Explorer>();
    if (!explorer->OpenModeless()) return;
    Explorer::gExplorer = explorer.release();  // deletes itself
    SetWindowDesignKind(Explorer::gExplorer->Window(), kExplorerKind);
    RebuildWindowsMenu();
  }
  SelectWindowEntry(Explorer::gExplorer->Window());
}

void InstallExplorer() {
  RegisterDesignCommand({.command = kExplorerCommand, .run = OpenExplorer, .message = "EXPL"_4});
  RegisterPages(std::make_integer_sequence<int32_t, std::size(kPages)>());
  AtDesignIdle([] {
    if (Explorer::gExplorer) Explorer::gExplorer->Follow();
  });
}

}  // namespace zv
