/*
 * Gives each method being edited a window that follows changes made elsewhere. OpenMethodEditor
 * makes, loads and opens an editor, which from then on owns itself. LookAround then runs whenever
 * design mode is idle and has each open editor compare what it last saw (change counters, size,
 * name) with what holds now, so that only real differences cost work. Break points are kept by the
 * line numbers of the stored method, not of the edited text. The window's place is read when it
 * opens and written back by the destructor.
 */
#include "design/methodeditor/editor_window.h"

#include <algorithm>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/method_list.h"
#include "data/structure/tables.h"
#include "design/common/code_owners.h"
#include "design/common/design_change.h"
#include "design/common/design_commands.h"
#include "design/common/design_process.h"
#include "design/common/stored_methods.h"
#include "design/debugger/breaks/break_dialog.h"
#include "design/debugger/breaks/break_manager.h"
#include "design/methodeditor/edit_commands.h"
#include "design/methodeditor/macro_list.h"
#include "design/methodeditor/method_editor.h"
#include "design/methodeditor/preferences.h"
#include "design/methodeditor/unsaved_methods.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/tokens/method_styles.h"
#include "net/link/request_link.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "platform/draw/draw_geometry.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_windows.h"
#include "resources/design/texts.h"
#include "shell/design_windows.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/window_help.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// Each user has windows at places of his own.
ResType PlaceTypeOfUser() {
  // User 0 counts as user 1. The letter fills the top byte and the id the lower three, so user 1
  // gets type 0x6C000001; the mask keeps the sign bits of a negative id out of the letter.
  const int16_t user = GetCurrentUserId() == 0 ? int16_t{1} : GetCurrentUserId();
  return uint32_t{'l'} << 24 | (static_cast<uint32_t>(int32_t{user}) & 0xFFFFFF);
}

struct StoredPlace {
  be16 top, left, bottom, right;
  be16 unused[3];
};
static_assert(sizeof(StoredPlace) == 14);

}  // namespace

// The current style counter is taken here, so the first Idle does not mistake old style changes
// for new ones.
MethodEditor::MethodEditor(int16_t code, const DesignOwner& owner)
    : ADialZv("method_editor"),
      DesignDocument(kCodeType, code),
      fTitle(owner.title),
      fMethod(MakeFieldReference(owner.table, 0)),
      fLists(Context(), owner.table),
      fStyles(gMethodStyleChanges) {
  SetWindowType(kZoomableDocument);
  fMethod.AddView(*this);
}

// The place is read from the window, so this comes before the areas are ended. An editor that
// failed to load or open has no place worth keeping.
MethodEditor::~MethodEditor() {
  if (fIsOpen) KeepPlace();
  EndDialogAreas(Context());
}

// Looked up anew at each call, so Idle notices a new name. Code without a record in the list of
// methods gives an empty name, and ShowTitle then turns to its owner.
PStr<31> MethodEditor::Name() const {
  const std::optional<MethodRecord> method = FindMethodRecord(id);
  return method ? PStr<31>(method->name) : PStr<31>();
}

// --- Break points ---

namespace {

// Answers null for code without an owner. Kinds not tested by name end in the last two branches:
// with no object the code belongs to the layout itself, otherwise to that object. Not each
// constructor takes the code, so the id is set for all of them at the end.
std::unique_ptr<ACodeDesc> DescribeCode(int16_t code) {
  const CodeOwner* owner = FindCodeOwner(code);
  if (!owner) return nullptr;
  const DesignItem& item = owner->item;
  const TableReference table = ReferenceToTable(item.table ? item.table->number : int16_t{0});
  std::unique_ptr<ACodeDesc> described;
  if (item.kind == DesignKind::kMethod) {
    described = std::make_unique<AProcDesc>(code);
  } else if (item.kind == DesignKind::kDatabaseMethod) {
    described = std::make_unique<ADBProcDesc>(item.field);
  } else if (item.kind == DesignKind::kTable) {
    described = std::make_unique<ATriggerDesc>(table);
  } else if (owner->object.IsEmpty()) {
    described = std::make_unique<ALayoutDesc>(table, item.id);
  } else {
    described = std::make_unique<AScriptDynaDesc>(table, item.id, code, owner->object);
  }
  described->SetId(code);
  return described;
}

}  // namespace

int32_t MethodEditor::BreakPointAt(int32_t line) {
  const int32_t stored = fMethod.StoredLine(line);
  const bool hasOne = stored > 0 && stored <= std::ssize(fBreakPoints);
  return hasOne ? fBreakPoints[static_cast<size_t>(stored - 1)] : 0;
}

// Methods stop in what is stored, so a new line is stored first.
void MethodEditor::ClickBreakPoint(int32_t line, const VClic& click) {
  const std::unique_ptr<ACodeDesc> described = DescribeCode(id);
  if (!described || fStored.isFlowchart) return SysBeep(1);
  ClickBreakMark(click, BreakPointAt(line), true, [&] {
    // Saving gives a new line its number, so StoredLine is asked again afterwards. If saving
    // fails, the 0 says that no break point was made.
    if (fMethod.StoredLine(line) == 0 && !Save()) return 0;
    return BreakManager().AddBreakPoint(*described, static_cast<int16_t>(fMethod.StoredLine(line)));
  });
  // Shows the new mark at once instead of at the next idle time.
  FollowBreakPoints();
}

void MethodEditor::FollowBreakPoints() {
  const uint32_t changes = BreakManager().Changes();
  // The exchange remembers the new count even when it returns, so one change of the break points
  // leads to one reading of the marks and one redraw.
  if (std::exchange(fSeenBreakPoints, changes) == changes) return;
  fBreakPoints = BreakManager().GetMethodBreakMarks(id);
  if (Area()) Area()->GetPanes().Refresh(Redraw::kLater);
}

// --- Its window ---

namespace {

// Not exactly over the last one that was opened.
Rect PlaceBesideOthers() {
  constexpr int16_t kStep = 24;
  Rect place{};
  // Answering false goes on to the next document, so the last method window met decides: one at
  // left 100, top 60 puts the new one at 124, 84. Without any, the rectangle stays empty.
  ForEachDocument([&](DesignDocument& document) {
    if (document.type == kCodeType && document.GetWindow()) {
      place = GetWindowGlobalBounds(document.GetWindow());
      OffsetRect(&place, kStep, kStep);
    }
    return false;
  });
  return place;
}

}  // namespace

Rect MethodEditor::GetDefaultRect() {
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle stored = GetPseudoResource(PlaceTypeOfUser(), id);
  // A missing or too short record is not read. fPlace is set only from a stored record, and
  // KeepPlace later compares against it.
  if (!stored || BytesOfHandle(stored).size() < sizeof(StoredPlace)) return PlaceBesideOthers();
  const auto& place = *reinterpret_cast<const StoredPlace*>(*stored);
  fPlace = {place.top, place.left, place.bottom, place.right};
  return fPlace;
}

// All clients are told of it, so it is stored only when it is another one.
void MethodEditor::KeepPlace() {
  const Rect place = GetWindow() ? GetWindowGlobalBounds(GetWindow()) : Rect{};
  // Without a window the rectangle is empty and nothing is written. A method that cannot be edited
  // leaves the stored place alone too.
  if (EmptyRect(&place) || place == fPlace || !fMethod.isEditable) return;
  StoredPlace stored{};
  stored.top = place.top;
  stored.left = place.left;
  stored.bottom = place.bottom;
  stored.right = place.right;
  const StPseudoResFile structure(StructurePseudoResFile());
  // The result is ignored on purpose: a failure loses only the place of a window.
  std::ignore = PutPseudoResource(BytesOf(stored), PlaceTypeOfUser(), id);
}

// Needs an open window. The name shown is remembered even when the owner's own title takes its
// place in the window, because Idle compares against it and would otherwise set the title again
// each time.
void MethodEditor::ShowTitle() {
  // A new one is in the list of methods before anybody hears of it.
  if (const PStr<31> name = Name(); !name.IsEmpty())
    fShownName = PView(name);
  else if (const CodeOwner* known = FindCodeOwner(id))
    fShownName = NameOfCode(*known);
  const std::string title = TextOf(kMethodTitleText) + std::string(fShownName.View());
  SetWTitle(GetWindow(), fTitle.IsEmpty() ? PStr<255>(title) : fTitle);
}

void MethodEditor::SettingsChanged() {
  fStyles = gMethodStyleChanges;
  // Once folding is switched off, blocks folded earlier are opened, so no lines stay hidden.
  if (!GetMethodEditorSettings().foldsBlocks) fMethod.FoldAll(false);
  if (Area()) Area()->GetPanes().SettingsChanged();
}

// Lists keep their shares of the width; tools without room give way.
void MethodEditor::FollowSize() {
  const Rect bounds = GetWindowGlobalBounds(GetWindow());
  // Only width and height count, so moving the window does not lay anything out again.
  const std::pair size(bounds.right - bounds.left, bounds.bottom - bounds.top);
  if (std::exchange(fSize, size) == size) return;
  fLists.Layout();
  ShowTools();
}

void MethodEditor::Idle() {
  FollowSize();
  FollowBreakPoints();
  if (fStyles != gMethodStyleChanges) SettingsChanged();
  // An empty name is passed over: code that is not in the list of methods keeps the title it has.
  if (const PStr<31> name = Name(); !name.IsEmpty() && PView(name) != fShownName) ShowTitle();
  FollowOwner();
}

namespace {

DesignDocument* OpenMethodEditor(int16_t code, const DesignOwner& owner) {
  auto window = std::make_unique<MethodEditor>(code, owner);
  // Until both steps succeed the pointer owns the window, so a failure destroys it here. The title
  // follows because it needs the opened window.
  if (!window->Load() || !window->OpenModeless()) return nullptr;
  window->ShowTitle();
  SetWindowDesignKind(window->GetWindow(), "PROC"_4);
  SelectWindowEntry(window->GetWindow());
  return window.release();  // deletes itself
}

void ForEachMethodEditor(void (MethodEditor::*work)()) {
  ForEachDocument([work](DesignDocument& document) {
    if (auto* editor = dynamic_cast<MethodEditor*>(&document)) (editor->*work)();
    return false;
  });
}

std::vector<std::string> NamesOfMacros() {
  std::vector<std::string> names;
  // A macro kept out of the menus leaves an empty name, so positions in this list still match
  // those in Macros().
  for (const ME_Macro& macro : Macros()) names.push_back(macro.isInMenus ? macro.name : "");
  return names;
}

void LookAround() {
  static uint32_t seen = 0;
  // One counter serves all editors; the lists are told once per change, before the editors do
  // their own idle work.
  if (std::exchange(seen, gResourceChanges) != gResourceChanges)
    ForEachMethodEditor(&MethodEditor::ListsChanged);
  ForEachMethodEditor(&MethodEditor::Idle);
}

}  // namespace

void InstallMethodEditor() {
  gMacroNames = NamesOfMacros;
  // OpenMethodEditor is private to this file, so this registration is how other code gets to open
  // a method.
  RegisterEditor(kCodeType, OpenMethodEditor);
  AtDesignIdle(LookAround);
  InstallUnsavedMethods();
  InstallMethodPreferences();
  // The document in front does these. The menu of methods shows only with one of them.
  for (const int32_t command :
       {kFindCommand, kFindNextCommand, kFindPreviousCommand, kFindSelectionCommand,
        kReplaceCommand, kReplaceNextCommand, kReplacePreviousCommand, kPageSetupDesignCommand})
    RegisterDesignCommand({command});
}

}  // namespace zv
