/*
 * Runs the single Explorer window: a list of pages, the objects of a page or the results of a
 * search, and the preview, title and comment of what is selected. User events arrive in HandleHit
 * and HandleDialogEvent, and Follow, called at idle time, takes in changes of the structure. Both
 * lead to ShowSelection when the selection may be another one. Names are typed in the rows
 * themselves, so steps that would leave such a row call FinishName first. The commands registered
 * at the end reach the window through gExplorer, which is null while none is open.
 */
#include "design/explorer/explorer_window.h"

#include <string>
#include <vector>

#include "data/assets/picture_library.h"
#include "data/lists/choice_lists.h"
#include "data/structure/tables.h"
#include "design/common/code_owners.h"
#include "design/common/design_change.h"
#include "design/common/design_commands.h"
#include "design/common/design_document.h"
#include "design/common/design_drag.h"
#include "design/common/design_lists.h"
#include "design/common/design_process.h"
#include "design/common/object_uses.h"
#include "design/common/search_history.h"
#include "design/common/stored_forms.h"
#include "design/common/stored_methods.h"
#include "design/explorer/comment_area.h"
#include "design/explorer/explorer_search.h"
#include "design/explorer/object_preview.h"
#include "design/methodeditor/method_preview.h"
#include "design/methodeditor/method_properties.h"
#include "design/toolkit/toolkit_window.h"
#include "design/wizard/dialogs/new_form.h"
#include "forms/model/layout/form_preview.h"
#include "forms/model/runtime/form_events.h"
#include "forms/model/runtime/form_object.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/link/unsaved_work.h"
#include "net/protocol/resource_types.h"
#include "platform/base/clock.h"
#include "platform/base/text_memory.h"
#include "platform/ui/ui_windows.h"
#include "resources/design/texts.h"
#include "shell/ask_for_all.h"
#include "shell/design_host.h"
#include "shell/design_windows.h"
#include "shell/dialog_class.h"
#include "shell/tip_window.h"
#include "shell/windows_menu.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr OSType kExplorerKind = "EXPL"_4;
constexpr char kFindField[] = "explo_find", kPageList[] = "explo_pages",
               kObjectList[] = "explo_lh_list", kTitle[] = "explo_title",
               kPreview[] = "explo_preview", kPicture[] = "explo_picture",
               kComment[] = "explo_comment", kMethod[] = "explo_me_editor";

struct ExplorerPage {
  int32_t command;
  TextId name;
  DesignListKind list;
  DesignKind objects;  // that its rows stand for
};
// The order is that of the rows in the page list and of fLists, so one page number fits all three.
// It counts from 1, hence the many subtractions of 1.
constexpr ExplorerPage kPages[] = {
    {kTablesPageCommand, kTablesPageText, DesignListKind::kTables, DesignKind::kTable},
    {kFormsPageCommand, kFormsPageText, DesignListKind::kForms, DesignKind::kForm},
    {kMethodsPageCommand, kMethodsPageText, DesignListKind::kAllMethods, DesignKind::kMethod},
    {kChoiceListsPageCommand, kChoiceListsPageText, DesignListKind::kChoiceLists,
     DesignKind::kChoiceList},
    {kMenuBarsPageCommand, kMenuBarsPageText, DesignListKind::kMenuBars, DesignKind::kMenuBar},
    {kPicturesPageCommand, kPicturesPageText, DesignListKind::kPictures, DesignKind::kPicture},
    {kCommandsPageCommand, kCommandsPageText, DesignListKind::kCommandThemes, DesignKind::kCommand},
    {kConstantsPageCommand, kConstantsPageText, DesignListKind::kConstants, DesignKind::kConstant},
    {kPlugInsPageCommand, kPlugInsPageText, DesignListKind::kPluginCommands,
     DesignKind::kPluginCommand}};

// The methods are the third entry, at index 2, so their page is 3. A list that isn't in the table
// would give one more than the number of pages.
constexpr int32_t PageOf(DesignListKind list) {  // from 1
  const auto* const page = std::ranges::find(kPages, list, &ExplorerPage::list);
  return static_cast<int32_t>(page - std::begin(kPages)) + 1;
}
constexpr int32_t kMethodsPage = PageOf(DesignListKind::kAllMethods);

// A hit on one of these finishes the name that is being typed before it acts. A button that is
// missing here would act while the name is still open.
constexpr const char* kButtons[] = {"explo_new", "explo_open", "explo_rename", "explo_delete",
                                    "explo_properties"};

// What can be renamed and deleted in the Explorer.
bool IsNamedHere(const DesignItem& item) {
  return item.kind == DesignKind::kMethod || item.kind == DesignKind::kForm;
}

// 0: none shows it.
int16_t ToolKitPageOf(DesignKind kind) {
  switch (kind) {
    case DesignKind::kChoiceList: return kListsPage;
    case DesignKind::kMenuBar: return kMenusPage;
    case DesignKind::kPicture: return kPicturesPage;
    default: return 0;
  }
}

// "PhoneOf (Anna is changing it)", when somebody else does.
PStr<255> WithEditor(const PStr<255>& name, const FoundObject& object) {
  // A found line has a code id even if its item is a form or a table. Then the editor of that code
  // is looked for, not the one of the form.
  const bool isCode = object.code != 0 || object.item.kind == DesignKind::kMethod;
  if (!isCode && object.item.kind != DesignKind::kForm) return name;
  const PStr<31> editor = GetNameOfEditor(isCode ? kCodeType : kFormType,
                                          object.code != 0 ? object.code : object.item.id);
  if (editor.IsEmpty()) return name;
  return FormatIndexedString(kChangedByText, {PView(name), PView(editor)});
}

// Null: it is described in words.
OwnedHandle PictureOf(const FoundObject& object) {
  const DesignItem& item = object.item;
  if (object.code != 0) return nullptr;
  if (item.kind == DesignKind::kForm)
    return DrawSmallForm(item.table, FindFormPosition(item.table, item.id));
  const Handle picture = item.kind == DesignKind::kPicture ? GetLibraryPicture(item.id) : nullptr;
  // A copy, because ShowSelection hands the handle over to the dialog, while the library goes on
  // using its own.
  return picture ? OwnedHandle(NewHandleOf(*picture, size_t(GetHandleSize(picture)))) : nullptr;
}

// Menu items and users that start with the method weigh most: one of them is enough for the long
// question, even with no calls. With 3 calls only, the text for used objects is taken, and with
// nothing at all the plain one.
PStr<255> AskToDeleteMethod(const DesignItem& method) {
  const PView name = method.name;
  const int32_t lines = CountUsesOfMethod(name), items = CountMenuItemsOf(name),
                users = CountUsersStartingWith(name);
  if (items + users > 0)
    return FormatIndexedString(kAskDeleteUsedMethodText, {name, lines, items, users});
  return FormatIndexedString(lines == 0 ? kAskDeleteObjectText : kAskDeleteUsedObjectText,
                             {name, lines});
}

// As with methods, but forms that contain this form take the place of menu items and users, and
// their number comes before that of the lines.
PStr<255> AskToDeleteForm(const DesignItem& form) {
  const PView name = form.name;
  const int32_t lines = CountUsesOfForm(form.table, name),
                forms = CountFormsWithForm(form.table, name);
  if (forms > 0) return FormatIndexedString(kAskDeleteUsedFormText, {name, forms, lines});
  return FormatIndexedString(lines == 0 ? kAskDeleteObjectText : kAskDeleteUsedObjectText,
                             {name, lines});
}

class Explorer final : public ADialZv {
 public:
  Explorer() : ADialZv("Explorer") { SetWindowType(kZoomableDocument); }
  // The window can go in several ways. Clearing the pointer here keeps commands, the idle call and
  // the end of the process from reaching a deleted object.
  ~Explorer() override { gExplorer = nullptr; }

  static inline Explorer* gExplorer = nullptr;

  WindowRef Window() { return Context().form->GetWindow(); }
  void ShowPage(int32_t page);
  void GoToPage(int32_t page);
  void New();
  [[nodiscard]] bool FinishName();  // that is being typed. False: it can't be taken, and stays open
  // A name that can't be taken is given up. One that the server has refused is open again, once.
  [[nodiscard]] bool MayLeave();
  bool MayMake() const;
  void NewForm();
  void NewMethod();
  void SearchFor(PView text);  // empty: the user types it
  std::unique_ptr<DataDrag> MakeDrag(int32_t row);
  void Follow();  // what has changed in the structure
  CommentArea* Comment() { return static_cast<CommentArea*>(GetArea(kComment)); }

 protected:
  void InitObjects() override;
  int32_t HandleHit(DialogHit& hit) override;
  void HandleDialogEvent(PView object, int32_t event) override;
  // Any area but the comment becomes a method preview. The casts in Comment and ShowMethod rely on
  // that, so a third kind of area needs its own branch here.
  VPlugIn* NewAreaObject(const VString& area, const AreaPlace& place) override {
    PStr<63> name;
    area.ToPString(name);
    if (!DialogNameEquals(PView(name), kComment)) return new MethodPreview(place);
    return new CommentArea(place);
  }

 private:
  static constexpr int16_t kZoomableDocument = 8;

  bool ShowMethod(const CodeOwner* owner);
  bool IsSearching() const { return !fSearched.IsEmpty(); }
  void Search(PView text);
  void ShowList(HList& list, HListItem* selected = nullptr);
  void ShowSelection();
  void ShowTitle();
  void Open();
  FoundObject SelectedObject();
  std::vector<DesignItem> SelectedItems();

  void EditName(const DesignItem& item);
  void TakeName();  // that the user has typed
  void ForgetName();
  void DropBegunMethod();
  void Delete();
  void UpdateButtons();
  void PressKey(const EventRecord& event);
  bool GoToFound(const EventRecord& event);
  void SelectAgain(HListItem* row);

  // fShown has no rows of its own: ShowList links it to those of a page or of the search. That is
  // why names are changed through the list of the page.
  HList fPages, fShown;
  std::vector<Counted<DesignList>> fLists;  // by page
  ExplorerSearch fSearch;
  int32_t fPage = 1;
  // This is also the mode: while it isn't empty, the rows are results and must be looked up in
  // fSearch, and fPage is the page to return to.
  PStr<255> fSearched;
  // After a change of the structure this tells which row to select again, as the rows themselves
  // may have been rebuilt.
  FoundObject fDescribed;  // in the preview
  PStr<255> fName;         // of that
  DesignItem fRefused;     // whose row still has a name that it can't get
  bool fHasDeleted = false;
  bool fHasBegun = false;  // to name a new method
  // A valid name that didn't get stored, kept for MayLeave, as the row shows the old name again by
  // then.
  PStr<255> fUnstoredName;
  uint32_t fTitleShown = 0;
  // The count of changes that the rows already show. Only whether it differs matters, not by how
  // much.
  uint32_t fSeenChanges = gResourceChanges;
};

void Explorer::InitObjects() {
  for (const ExplorerPage& page : kPages) {
    const PStr<255> name = GetIndexedString(page.name);
    HListAppendNewItem(fPages, {.text = name.View()})->icon = IconOfKind(page.objects);
    fLists.push_back(GetDesignList(page.list));
  }
  // The variable holds the address of the list, which therefore has to stay where it is as long as
  // the dialog does.
  SetDialogNumVariable(Context(), kPageList, AddrToRef(&fPages));
  constexpr char kInProportion[] = "\x16";
  SetDialogObjectFormat(Context(), kPicture, kInProportion);
  fShown.options.isEditable = fShown.options.allowsSeveral = true;
  ShowPage(fPage);
}

// The page has to be one of kPages, counted from 1, as it is turned into an index here. Showing a
// page also ends a search, so its text and its field are emptied.
void Explorer::ShowPage(int32_t page) {
  fPage = page;
  fSearched = {};
  SetDialogTextVariable(Context(), kFindField, {});
  HListRebuildRows(fPages);
  if (HListItem* row = HListGetRowItem(&fPages, page)) HListSelectItem(fPages, *row);
  SetDialogNumVariable(Context(), kPageList, AddrToRef(&fPages));
  fShown.view.top = 0;
  ShowList(fLists[size_t(page - 1)]->items);
}

// The old selection goes before other rows are linked, and the new one is set once they are
// rebuilt. Without a selected row the preview still has to change, so ShowSelection is called
// either way.
void Explorer::ShowList(HList& list, HListItem* selected) {
  HListSelectNothing(fShown);
  HListLinkDisplay(list, fShown);
  HListRebuildRows(fShown);
  if (selected) HListSelectItem(fShown, *selected);
  SetDialogNumVariable(Context(), kObjectList, AddrToRef(&fShown));
  ShowSelection();
}

// The next keys choose among its objects.
void Explorer::GoToPage(int32_t page) {
  if (!FinishName()) return;
  ShowPage(page);
  GotoDialogObject(Context(), kObjectList);
}

void Explorer::SearchFor(PView text) {
  if (!FinishName()) return;
  GotoDialogObject(Context(), kFindField);  // first, since it looks for what stands there then
  if (text.empty()) return;
  SetDialogTextVariable(Context(), kFindField, text);
  Search(text);
}

void Explorer::Search(PView text) {
  // Each event of the search field leads here, also those that leave its text as it was. They must
  // not rebuild the rows and lose the selection.
  if (PView(fSearched) == text) return;
  if (text.empty()) return ShowPage(fPage);
  fSearched = text;
  fSearch.Find(text, fLists);
  fShown.view.top = 0;
  HListSelectNothing(fPages);
  SetDialogNumVariable(Context(), kPageList, AddrToRef(&fPages));
  ShowList(fSearch.Rows());
}

// With no selection, or with a heading, the result is an empty object rather than null, so callers
// can look at its item and code at once.
FoundObject Explorer::SelectedObject() {
  const HListItem* row = HListGetSelectedItem(fShown);
  if (!row) return {};
  if (IsSearching()) {
    const FoundObject* found = fSearch.ObjectOf(*row);
    return found ? *found : FoundObject();
  }
  const DesignItem* item = fLists[size_t(fPage - 1)]->ItemOf(*row);
  return item ? WholeObject(*item) : FoundObject();
}

// Into forms and methods. Null: the row is a heading.
std::unique_ptr<DataDrag> Explorer::MakeDrag(int32_t row) {
  const HListItem* shown = HListGetRowItem(&fShown, row);
  if (!shown) return nullptr;
  if (IsSearching()) {
    const FoundObject* found = fSearch.ObjectOf(*shown);
    return found && found->item ? MakeDesignDrag(found->item) : nullptr;
  }
  const DesignItem* item = fLists[size_t(fPage - 1)]->ItemOf(*shown);
  return item ? MakeDesignDrag(*item) : nullptr;
}

void Explorer::ShowSelection() {
  // First, since the preview, the title and the picture below are all made from fDescribed.
  fDescribed = SelectedObject();
  UpdateButtons();
  const CodeOwner* owner = fDescribed.code != 0 ? FindCodeOwner(fDescribed.code) : nullptr;
  const bool isMethod = ShowMethod(owner);
  const std::string text = isMethod          ? std::string()
                           : fDescribed.item ? DescribeItem(fDescribed.item)
                                             : TextOf(kNothingSelectedText);
  const PStr<255> name(owner ? std::string(NameOfCode(*owner).View())
                             : NameWithTable(fDescribed.item));
  fName = name;
  ShowTitle();
  SetDialogTextHandle(Context(), kPreview,
                      text.empty() ? nullptr : OwnedHandle(NewHandleOf(text.data(), text.size())));
  OwnedHandle picture = PictureOf(fDescribed);
  // One of the three is visible at a time. PictureOf gives null for methods and for found lines,
  // and the text shows when there is neither a picture nor a readable method.
  ShowObject(kPicture, ObjectsBy::kVariable, picture != nullptr);
  ShowObject(kPreview, ObjectsBy::kVariable, picture == nullptr && !isMethod);
  ShowObject(kMethod, ObjectsBy::kVariable, isMethod);
  SetDialogPictureVariable(Context(), kPicture, std::move(picture));
  // This stores the comment of the object before, and then loads the one of the new object.
  if (CommentArea* comment = Comment()) comment->Show(fDescribed, fName);
}

// Others open and close it without changing anything.
void Explorer::ShowTitle() {
  // The time is noted even if the title stays the same, as it limits how often Follow asks who is
  // editing.
  fTitleShown = TickCount();
  const PStr<255> title = WithEditor(fName, fDescribed);
  if (!(title == GetDialogTextVariable(Context(), kTitle)))
    SetDialogTextVariable(Context(), kTitle, title);
}

// As its editor shows it. False: the selected object is no method, or can't be read.
bool Explorer::ShowMethod(const CodeOwner* owner) {
  auto* preview = static_cast<MethodPreview*>(GetArea(kMethod));
  const bool isMethod = owner || fDescribed.item.kind == DesignKind::kMethod;
  if (!preview || !isMethod) return false;
  // The owner is known only for objects with a code id, and gives the table that the code belongs
  // to. A method from a page has none, so an empty table is passed. The line is 0 unless a found
  // line is selected.
  return preview->ShowMethod(owner ? owner->code : fDescribed.item.id,
                             MakeFieldReference(owner ? owner->item.table : TableDefinition(), 0),
                             fDescribed.line);
}

void Explorer::Open() {
  const FoundObject object = SelectedObject();
  if (object.code != 0) {
    const CodeOwner* owner = FindCodeOwner(object.code);
    if (owner)
      OpenDocument(kCodeType, object.code, owner->AsDesignOwner(),
                   {.line = object.line, .text = object.line != 0 ? fSearched : PStr<255>()});
  } else if (object.item.kind == DesignKind::kMethod) {
    OpenDocument(kCodeType, object.item.id);
  } else if (object.item.kind == DesignKind::kForm) {
    OpenDocument(kFormType, object.item.id, {.table = object.item.table, .form = object.item.id});
  } else if (object.item.kind == DesignKind::kChoiceList) {
    OpenChoiceListEditor(FindChoiceListByName(object.item.name));
  } else if (const int16_t page = ToolKitPageOf(object.item.kind)) {
    OpenToolKitPage(page, object.item.id);
  }
}

int32_t Explorer::HandleHit(DialogHit& hit) {
  const bool isKey = Context().event && Context().event->what == kKeyDown;
  if (hit.ended && isKey) {
    // A key that would close the window only ends a search, if there is one. What still counts as
    // ended below came from something else than a key.
    hit.ended = false;  // the next keys would go to the user's records
    if (IsSearching()) ShowPage(fPage);
  }
  // A name that is being typed counts with whatever the user does next.
  const bool goesOn =
      hit.ended || std::ranges::any_of(kButtons, [this](PView name) { return IsHitObject(name); });
  // The name stays open with its tip, so the window must not close, and the button that was hit
  // does nothing.
  if (goesOn && !FinishName()) return hit.ended = false, 0;
  if (IsHitObject("explo_new")) New();
  if (IsHitObject("explo_open")) Open();
  if (IsHitObject("explo_rename")) EditName(SelectedObject().item);
  if (IsHitObject("explo_delete")) Delete();
  if (IsHitObject("explo_properties")) std::ignore = OpenMethodProperties(SelectedObject().item.id);
  return 0;
}

// --- Names ---

// "Method 1", or the next one that is free.
PStr<31> FreeMethodName() {
  for (int number = 1;; ++number) {
    const PStr<31> name(TextOf(kNewMethodNameText) + ' ' + std::to_string(number));
    // This is the check that TakeName makes, too, so the proposed name can be kept as it stands.
    if (FaultOfMethodName(name).IsEmpty()) return name;
  }
}

bool Explorer::MayMake() const {
  const DesignKind kind = kPages[fPage - 1].objects;
  return IsSearching() || kind == DesignKind::kForm || kind == DesignKind::kMethod ||
         ToolKitPageOf(kind) != 0;
}

// Of what the page shows.
void Explorer::New() {
  const DesignKind kind = kPages[fPage - 1].objects;
  if (!MayMake()) return;
  // The search is asked about first because fPage still names the page before it: a search begun
  // among the forms makes a method, not a form.
  if (IsSearching() || kind == DesignKind::kMethod) return NewMethod();
  kind == DesignKind::kForm ? NewForm() : MakeOnToolKitPage(ToolKitPageOf(kind));
}

// Of the table that is selected, or has what is selected.
void Explorer::NewForm() {
  if (FinishName()) RunNewFormDialog(SelectedObject().item.table);
}

void Explorer::NewMethod() {
  int16_t code;
  if (!FinishName()) return;  // of the one before, which a key or the tool bar doesn't leave
  if (!CreateMethodFromText(FreeMethodName(), {}, code)) return;
  // EditName finds its row only in the list of the page, and does nothing while a search is shown.
  if (fPage != kMethodsPage || IsSearching()) ShowPage(kMethodsPage);
  DeliverResourceMessages();  // the list shows it now, not with the next event
  UpdateDesignLists();
  Follow();
  EditName({DesignKind::kMethod, {}, 0, code, {}});
  // Set last: the call of Follow above runs DropBegunMethod, which would take the new method back,
  // as its name isn't being edited yet.
  fHasBegun = HListIsEditing(fShown);
}

// Escape gives up a new method with its name.
void Explorer::DropBegunMethod() {
  if (!fHasBegun || HListIsEditing(fShown)) return;
  fHasBegun = false;
  // Only while making the method is still the latest step. Otherwise Undo would take back
  // something that was done after it.
  if (gDesignHistory.GetUndoName() == GetIndexedString(kNewMethodStepText).View())
    gDesignHistory.Undo();
}

void Explorer::EditName(const DesignItem& item) {
  if (IsSearching() || !IsNamedHere(item)) return;
  HListItem* row = fLists[size_t(fPage - 1)]->RowOf(item);
  if (!row) return;
  // Several rows may be selected, but TakeName later works on the selected one, so the named row
  // has to be the only one.
  HListSelectNothing(fShown);
  HListSelectItem(fShown, *row, true);
  ShowSelection();
  GotoDialogObject(Context(), kObjectList);
  EditDialogListItem(Context(), kObjectList);
}

bool Explorer::FinishName() {
  if (IsSearching()) return true;  // the rows are lines of methods, too
  // Ending the edit moves the typed text into the row. From then on a row whose text differs from
  // the name of its item has a name that is yet to be taken.
  if (HListIsEditing(fShown)) EndDialogListEditing(Context(), fShown);
  const HListItem* row = HListGetSelectedItem(fShown);
  const DesignItem item = SelectedObject().item;
  if (!row || !IsNamedHere(item) || row->text == item.name.View()) return true;
  TakeName();
  // Being edited again means that the name has a fault. If it was valid but couldn't be stored,
  // TakeName has put the old one back, and the caller may go on.
  if (HListIsEditing(fShown)) return false;
  DeliverResourceMessages();  // the next steps are about its new name
  UpdateDesignLists();
  Follow();
  return true;
}

void Explorer::TakeName() {
  if (IsSearching()) return;
  const DesignItem item = SelectedObject().item;
  const bool hasBegun = std::exchange(fHasBegun, false);
  HListItem* row = HListGetSelectedItem(fShown);
  if (!row || !IsNamedHere(item) || row->text == item.name.View()) return;
  const PStr<255> name(row->text);
  const PStr<255> fault = item.kind == DesignKind::kMethod
                              ? FaultOfMethodName(name, item.id)
                              : FaultOfFormName(item.table, name, item.id);
  fRefused = fault.IsEmpty() ? DesignItem() : item;
  if (fRefused) {  // it stays open, with the reason beside it
    // The naming goes on, so giving it up must still drop the new method. The flag was cleared
    // above for the ways in which naming ends.
    fHasBegun = hasBegun;
    EditDialogListItem(Context(), kObjectList);
    return ShowTipBeside(fault, HListGetRowRect(fShown, HListGetSelectedRow(fShown)),
                         TipOf::kCaret);
  }
  // False has several reasons: somebody else is editing the object, the user says no, or the
  // change itself fails. In each case the row gets its old name back below, and the typed one is
  // kept in fUnstoredName.
  const auto rename = [&] {
    const ResType type = item.kind == DesignKind::kMethod ? kCodeType : kFormType;
    if (!GetNameOfEditor(type, item.id).IsEmpty()) {
      ShowAlreadyEditedAlert(type, item.id);  // before anybody is asked about its calls
      return false;
    }
    if (item.kind == DesignKind::kMethod)
      return RenameMethod(item.id, name, AskForCalls(item.name));
    const int32_t lines = CountUsesOfForm(item.table, item.name);
    // A form that no line uses is renamed without a question.
    return (lines == 0 || AlertFormat(Window(), kAskRenameUsedFormText, {lines})) &&
           RenameForm(item.table, item.id, name);
  };
  const bool isRenamed = rename();
  fUnstoredName = isRenamed ? PStr<255>() : name;
  if (isRenamed) return;
  HListSetItemText(fLists[size_t(fPage - 1)]->items, *row, item.name.View());
}

// Suppose "Total" is valid but can't be stored. The first call finds no name from before, opens
// the row with "Total" again and answers false. If the second try fails with "Total" again, both
// names are equal and the user may leave. A name with a fault never reaches fUnstoredName, so it
// doesn't hold anybody up.
bool Explorer::MayLeave() {
  const PStr<255> before = std::exchange(fUnstoredName, {});
  std::ignore = FinishName();
  HListItem* row = HListGetSelectedItem(fShown);
  if (fUnstoredName.IsEmpty() || fUnstoredName.View() == before.View() || !row) return true;
  HListSetItemText(fLists[size_t(fPage - 1)]->items, *row, fUnstoredName.View());
  // If the user now gives up the name, ForgetName needs this to put the old one back into the row.
  fRefused = SelectedObject().item;
  GotoDialogObject(Context(), kObjectList);
  EditDialogListItem(Context(), kObjectList);
  return false;
}

// --- Deleting ---

// The user has given up a name that was refused.
void Explorer::ForgetName() {
  if (!fRefused || HListIsEditing(fShown)) return;
  const DesignItem refused = std::exchange(fRefused, {});
  // All lists are searched, as another page may be showing by now.
  for (const Counted<DesignList>& list : fLists)
    if (HListItem* row = list->RowOf(refused))
      HListSetItemText(list->items, *row, refused.name.View());
  SetDialogNumVariable(Context(), kObjectList, AddrToRef(&fShown));
}

std::vector<DesignItem> Explorer::SelectedItems() {
  std::vector<DesignItem> items;
  for (int32_t row = 1; row <= HListGetRowCount(fShown); ++row) {
    const HListItem* shown = HListGetRowItem(&fShown, row);
    if (!shown || !HListIsItemSelected(*shown, fShown)) continue;
    const DesignItem* item = fLists[size_t(fPage - 1)]->ItemOf(*shown);
    // Results of a search are left out, so Delete does nothing while they are shown. Headings have
    // no item and are skipped as well.
    if (item && !IsSearching() && IsNamedHere(*item)) items.push_back(*item);
  }
  return items;
}

void Explorer::Delete() {
  AskingForAll asking;
  HListCancelEditing(fShown);  // which a second click on the row may be about to begin
  // Copied before the first deletion, since the rows may change with it.
  const std::vector<DesignItem> items = SelectedItems();
  if (CommentArea* comment = Comment()) comment->Store();  // so that Undo brings it back
  for (const DesignItem& item : items) {
    const bool isForm = item.kind == DesignKind::kForm;
    // Leaving the loop here, as at each refusal or failure before the deletion, spares the rest of
    // the items, too. Those already deleted stay deleted.
    if (isForm && !MayDeleteForm(item.table, item.id)) break;
    const PStr<255> text = isForm ? AskToDeleteForm(item) : AskToDeleteMethod(item);
    if (!(items.size() > 1 ? asking.MayDo(text) : AlertDelete(nullptr, text))) break;
    // So that Undo brings back what is being written in its window, too.
    DesignDocument* open = FindDocument(isForm ? kFormType : kCodeType, item.id);
    if (open && open->IsChanged() && !open->Save()) break;
    // It stays true if a later deletion fails: SelectAgain has to know that the user deleted
    // something.
    fHasDeleted |= isForm ? DeleteForm(item.table, item.id) : DeleteMethod(item.id);
  }
}

void Explorer::UpdateButtons() {
  const FoundObject object = SelectedObject();
  // Results can be opened but not renamed or deleted, in line with EditName and SelectedItems,
  // which refuse them.
  const bool isNamed = !IsSearching() && IsNamedHere(object.item);
  const bool isCode = object.code != 0 || object.item.kind == DesignKind::kMethod;
  const bool isForm = object.item.kind == DesignKind::kForm;
  const bool opens = isCode   ? HasEditor(kCodeType)
                     : isForm ? HasEditor(kFormType)
                              : ToolKitPageOf(object.item.kind) != 0;
  EnableVariable("explo_new", MayMake());
  EnableVariable("explo_open", opens);
  EnableVariable("explo_rename", isNamed);
  EnableVariable("explo_delete", isNamed);
  EnableVariable("explo_properties", object.item.kind == DesignKind::kMethod);
}

void Explorer::HandleDialogEvent(PView object, int32_t event) {
  if (DialogNameEquals(object, kFindField)) {
    // Down is used up here if it leads into the results. Any other event of the field goes on to
    // Search, which compares the text.
    if (event == kEventBeforeKey && Context().event && GoToFound(*Context().event)) return;
    PStr<255> text;
    GetEditedText(kFindField, text);
    return Search(PView(text));
  }
  if (DialogNameEquals(object, kPageList) && event == kEventSelectionChange) {
    const int32_t page = HListGetSelectedRow(fPages);
    // No row is selected while results are shown, which gives 0 and is ignored. Choosing the page
    // from before the search counts, as it ends the search.
    if (page > 0 && (page != fPage || IsSearching())) ShowPage(page);
  }
  if (!DialogNameEquals(object, kObjectList)) return;
  if (event == kEventSelectionChange) ShowSelection();
  if (event == kEventDoubleClick) Open();
  if (event == kEventDataChange) TakeName();
  if (event == kEventBeforeKey && Context().event) PressKey(*Context().event);
}

// Down leads from what is typed to what was found.
bool Explorer::GoToFound(const EventRecord& event) {
  const bool leads = static_cast<uint8_t>(event.message) == kDownArrowCharacter;
  // Without results there is no first row, and the key is left to the field.
  HListItem* first = leads && IsSearching() ? HListGetRowItem(&fShown, 1) : nullptr;
  if (!first) return false;
  HListSelectNothing(fShown);
  HListSelectItem(fShown, *first);
  SetDialogNumVariable(Context(), kObjectList, AddrToRef(&fShown));
  ShowSelection();
  GotoDialogObject(Context(), kObjectList);
  return true;
}

void Explorer::PressKey(const EventRecord& event) {
  constexpr uint8_t kF2 = 0x78;
  const auto key = static_cast<uint8_t>(event.message);
  if (key == kReturnCharacter || key == kEnterCharacter) Open();
  if (key == kBackspaceCharacter || key == kForwardDeleteCharacter) Delete();
  // Function keys share one character code in the low byte, so the key code in the next byte has
  // to tell which one it was: F2 has 0x78 there.
  if (key == kFunctionKeyCharacter && static_cast<uint8_t>(event.message >> 8) == kF2)
    EditName(SelectedObject().item);
}

// What was selected before the list changed; null: it is gone. Whoever deleted it goes on with the
// next one, but when somebody else did, the next key must not be for that.
void Explorer::SelectAgain(HListItem* row) {
  const bool goesOn = std::exchange(fHasDeleted, false);
  if (row && SelectedItems().size() > 1) {
    // The other selected rows are to stay selected, so only the number of the current row is
    // renewed, which the rebuilding may have moved.
    fShown.selectedRow = HListGetItemRow(row, &fShown);
  } else if (row) {
    HListSelectItem(fShown, *row);
  } else if (fDescribed.item && !goesOn) {
    HListDeselectOthers(fShown, false);
    HListSelectNothing(fShown);
  }
}

// Called at idle time, and directly by steps that need the rows to be up to date at once. Names
// that were given up are dealt with first, since the end of an edit is no change of the structure
// and would be missed by the test below.
void Explorer::Follow() {
  constexpr uint32_t kTitleHolds = 2 * kTicksPerSecond;
  ForgetName();
  DropBegunMethod();
  // Who is editing an object is no change that is counted, so it is asked again every two seconds,
  // and only for the active window.
  if (TickCount() - fTitleShown >= kTitleHolds && IsWindowActive(Window())) ShowTitle();
  // The list itself may follow a little later.
  const bool hasNews = fSeenChanges != gResourceChanges || fShown.isDirty;
  // Rebuilding would disturb the name that is being typed. The count isn't taken over yet, so the
  // news is still there once the edit has ended.
  if (!hasNews || HListIsEditing(fShown)) return;
  fSeenChanges = gResourceChanges;
  BeginDialogUpdate(Context());
  if (IsSearching()) {
    fSearch.Find(fSearched.View(), fLists);
    // The rows are new after the search, so the described object is looked up by its code and
    // line. If it is gone, or its line has moved, nothing is selected.
    ShowList(fSearch.Rows(), fSearch.RowOf(fDescribed));
  } else {
    HListRebuildRows(fShown);
    SelectAgain(fLists[size_t(fPage - 1)]->RowOf(fDescribed.item));
    SetDialogNumVariable(Context(), kObjectList, AddrToRef(&fShown));
    ShowSelection();
  }
  EndDialogUpdate(Context());
}

void OpenPage(int32_t page) {
  OpenExplorer();
  if (Explorer::gExplorer) Explorer::gExplorer->GoToPage(page);
}

template <int32_t... page>
void RegisterPages(std::integer_sequence<int32_t, page...>) {
  (RegisterDesignCommand({.command = kPages[page].command, .run = [] { OpenPage(page + 1); }}),
   ...);
}

// What another process wants to be found.
PStr<255> gWantedText;

void SearchEverywhere() {
  // Emptied as it is taken: the menu command, which runs this too, then only opens the field
  // instead of repeating an old search.
  const PStr<255> text = std::exchange(gWantedText, {});
  AddToFindHistory(text);
  OpenExplorer();
  if (Explorer::gExplorer) Explorer::gExplorer->SearchFor(text);
}

// The button of the tool bar: a form over forms, else a method.
constexpr int32_t kNewObjectCommand = MenuCommand(1400, 1);  // of the item that has a submenu

void NewObject() {
  const DesignDocument* document = FrontDocument();
  Explorer* explorer = Explorer::gExplorer;
  // A document in front decides before the Explorer does. With neither, the command for a new
  // method is run.
  const bool isInExplorer = !document && explorer && IsWindowActive(explorer->Window());
  if (isInExplorer) return explorer->New();
  DesignMenuCommand(document && document->type == kFormType ? kNewFormCommand : kNewMethodCommand);
}

CommentArea* OpenComment() {
  return Explorer::gExplorer ? Explorer::gExplorer->Comment() : nullptr;
}

}  // namespace

void OpenExplorer() {
  if (!Explorer::gExplorer) {
    auto explorer = std::make_unique<Explorer>();
    // If opening fails, the pointer that still owns the object deletes it, and gExplorer stays
    // null. Callers therefore check it after this.
    if (!explorer->OpenModeless()) return;
    Explorer::gExplorer = explorer.release();  // deletes itself
    SetWindowDesignKind(Explorer::gExplorer->Window(), kExplorerKind);
    RebuildWindowsMenu();
  }
  SelectWindowEntry(Explorer::gExplorer->Window());
}

void InstallExplorer() {
  // Also when that ends without having been asked, as with a lost server.
  AtProcessEnd(kCloseDocumentsStep, [](ProcessNumber process) {
    // Other processes end without touching the window. If none is open, deleting null does
    // nothing.
    if (GetProcessKind(process) == kDesignProcess) delete Explorer::gExplorer;
  });
  RegisterDesignCommand(
      {.command = kSearchEverywhereCommand, .run = SearchEverywhere, .message = "SRCH"_4});
  gDesignHost.GetSearches = FindHistory;
  gDesignHost.SearchEverywhere = [](PView text) {
    // The text is put down before the message is posted, since the command that answers the
    // message reads it from there.
    gWantedText = text;
    PostDesignMessage("SRCH"_4);
  };
  RegisterDesignCommand({.command = kFindCommand, .run = SearchEverywhere});
  RegisterDesignCommand({.command = kExplorerCommand, .run = OpenExplorer, .message = "EXPL"_4});
  RegisterDesignCommand({.command = kNewMethodCommand,
                         .run =
                             [] {
                               OpenExplorer();
                               if (Explorer::gExplorer) Explorer::gExplorer->NewMethod();
                             },
                         .message = "NWMT"_4});
  RegisterDesignCommand({.command = kNewFormCommand, .run = [] {
                           // An open Explorer proposes the table of what is selected. Without one
                           // the dialog starts with no table, and the Explorer isn't opened for
                           // it.
                           Explorer::gExplorer ? Explorer::gExplorer->NewForm()
                                               : RunNewFormDialog({});
                         }});
  RegisterDesignCommand({.command = kNewObjectCommand, .run = NewObject, .message = "NWOB"_4});
  RegisterPages(std::make_integer_sequence<int32_t, std::size(kPages)>());
  AtDesignIdle([] {
    if (Explorer::gExplorer) Explorer::gExplorer->Follow();
  });
  RegisterUnsavedWork({.whose = WorkOf::kDesigner,
                       .text =
                           [] {
                             CommentArea* comment = OpenComment();
                             return comment ? comment->Unsaved() : std::string();
                           },
                       .mayLeave =
                           [] {
                             // The name comes first, as the user may have to stay for it. The
                             // comment is stored before the question about refused ones, because
                             // storing may add one to them.
                             if (Explorer::gExplorer && !Explorer::gExplorer->MayLeave())
                               return false;
                             if (CommentArea* comment = OpenComment()) comment->Store();
                             return CommentArea::MayLoseRefused();
                           },
                       .keep =
                           [](ProcessNumber) {
                             if (CommentArea* comment = OpenComment()) comment->Keep();
                           }});
  RegisterDesignDrags([](VFormObject& object, int32_t row) {
    const bool isIts = Explorer::gExplorer && object.GetRecord().name == kObjectList;
    // Drags from other lists get null here, told apart by the name of the list object.
    return isIts ? Explorer::gExplorer->MakeDrag(row) : nullptr;
  });
}

}  // namespace zv
