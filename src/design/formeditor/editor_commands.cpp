/*
 * Decides which commands a form editor area offers and carries them out. The table kCommands ties
 * a command number to the function that runs it, the test whether it is possible and, for some,
 * the test for its mark. GetFormCommandState answers from that table, and DoFormCommand asks it
 * before running anything, so the functions that run may rely on their test. Undo, redo and the
 * Edit commands of a text being typed are dealt with ahead of the table. Small templates fit
 * functions that take just the editor, or a fixed choice, to the signature the table needs.
 */
#include "design/formeditor/editor_commands.h"

#include <algorithm>

#include "design/common/design_commands.h"
#include "design/common/object_references.h"
#include "design/formeditor/align_dialog.h"
#include "design/formeditor/edit/arrange.h"
#include "design/formeditor/edit/copies.h"
#include "design/formeditor/edit/natural_size.h"
#include "design/formeditor/edit/object_copier.h"
#include "design/formeditor/edit/object_methods.h"
#include "design/formeditor/edit/pages.h"
#include "design/formeditor/edit/paste.h"
#include "design/formeditor/edit/similar.h"
#include "design/formeditor/form_dialogs.h"
#include "design/formeditor/form_paper.h"
#include "design/formeditor/layer_palette.h"
#include "design/formeditor/listbox/columns.h"
#include "design/formeditor/shortcut_dialog.h"
#include "net/protocol/resource_types.h"
#include "platform/ui/ui_events.h"
#include "resources/formeditor/menus.h"
#include "shell/design_host.h"

namespace zv {
namespace {

// How many objects have to be selected, in a form that may be changed.
template <size_t least>
bool HasSelected(EditorArea& area) {
  // The smallest number is a template argument, so that each number gives a plain function for the
  // table: 1 for ordering, 2 for aligning, 3 for distributing, which needs an object between two
  // others.
  return area.GetEditor().IsEditable() && area.GetEditor().GetSelection().size() >= least;
}
bool IsEditable(EditorArea& area) { return area.GetEditor().IsEditable(); }

template <CanvasLine line>
void Align(EditorArea& area) {
  area.Align(line);
}
template <OrderChange change>
void Order(EditorArea& area) {
  ChangeOrder(area.GetEditor(), change);
}
// Of functions that need nothing but the form.
template <auto run>
void Run(EditorArea& area) {
  run(area.GetEditor());
}
template <auto test>
bool Can(EditorArea& area) {
  // The test isn't even called in a form that can't be changed. Rows that should work there too,
  // such as the one for object methods, use a test of their own instead.
  return area.GetEditor().IsEditable() && test(area.GetEditor());
}

void Delete(EditorArea& area) {
  LayoutEditor& editor = area.GetEditor();
  const std::vector<int32_t> columns = SelectedColumns(editor);
  // Selected columns go before the object selection: Delete then takes the columns out and leaves
  // their list box in the form.
  if (!columns.empty()) return RemoveColumns(editor, columns);
  DeleteSelection(editor);
}
void Paste(EditorArea& area) {
  const VCanvas& canvas = area.GetCanvas();
  // The middle of what the canvas shows, turned into a page position: a canvas of 600 by 400 gives
  // the view point (300, 200). Point has its vertical part first, hence Y before X below.
  const VPoint middle = canvas.ToPage({canvas.GetWidth() / 2, canvas.GetHeight() / 2});
  PasteObjects(area.GetEditor(), {ClampToPort(middle.GetY()), ClampToPort(middle.GetX())});
}
// A column goes by Delete and Duplicate, but has no place outside its list box.
bool CanCopy(EditorArea& area) {
  const LayoutEditor& editor = area.GetEditor();
  return !editor.GetSelection().empty() && SelectedColumns(editor).empty();
}
bool CanCut(EditorArea& area) { return IsEditable(area) && CanCopy(area); }
void Cut(EditorArea& area) {
  // The order matters: both the saving of open methods and the copy work on the selection, which
  // DeleteSelection then removes. UndoKind::kCut tells this step from a plain deletion.
  SaveOpenMethods(area.GetEditor().GetSelectedObjects());
  CopySelection(area.GetEditor());
  DeleteSelection(area.GetEditor(), UndoKind::kCut);
}
void AddColumn(EditorArea& area) {
  const auto box = SelectedListBox(area.GetEditor());
  const int32_t selected = SelectedColumn(area.GetEditor());
  // Columns count from 1. With column 2 selected the new one becomes 3; with none selected in a
  // box of 5 it becomes 6, at the end. `box` is used without a test, because HasListBox has
  // already made sure of it.
  InsertColumn(area.GetEditor(),
               selected ? selected + 1 : static_cast<int32_t>(box->settings.columns.size()) + 1);
}
bool HasListBox(EditorArea& area) {
  return IsEditable(area) && SelectedListBox(area.GetEditor()) != nullptr;
}
void FillSelectedMatrix(EditorArea& area) {
  // Shift is read when the command runs, and turns filling by rows into filling by columns.
  const bool isShifted = GetCurrentKeyModifiers() & kShiftModifier;
  FillMatrix(area.GetEditor(), isShifted ? CopyGrid::kByColumns : CopyGrid::kByRows);
}
// Doesn't ask whether the form may be changed, so selecting also works in one that may not.
bool HasObjects(EditorArea& area) { return !area.GetEditor().GetPageObjects().empty(); }

template <bool EditorDisplay::*shown>
void Toggle(EditorArea& area) {
  // Works on a copy, since GetDisplay is const and SetDisplay is what brings the change to the
  // canvas. The member to flip is a template argument, so one function serves the switches of the
  // display.
  EditorDisplay display = area.GetDisplay();
  display.*shown = !(display.*shown);
  area.SetDisplay(display);
}
template <bool EditorDisplay::*shown>
bool IsShown(EditorArea& area) {
  return area.GetDisplay().*shown;
}
// Changes the shared options and not this area. The mark of the command is read from the canvas
// settings, which EditorArea::UseOptions fills from these options.
void ToggleSnap(EditorArea&) {
  FormEditorOptions options = GetFormEditorOptions();
  options.snaps = !options.snaps;
  SetFormEditorOptions(options);
}
// What can be dragged by labels has to be seen.
void ToggleBandLabels(EditorArea& area) {
  EditorDisplay display = area.GetDisplay();
  display.bandLabels = !display.bandLabels;
  // Switching the labels on switches the bands on too; switching them off leaves the bands as they
  // are.
  display.bands |= display.bandLabels;
  area.SetDisplay(display);
}
template <FormEditorViewMode texts>
void ShowTexts(EditorArea& area) {
  EditorDisplay display = area.GetDisplay();
  // The three commands for texts set this one field, so choosing one takes the mark from the
  // others.
  display.texts = texts;
  area.SetDisplay(display);
}
template <FormEditorViewMode texts>
bool ShowsTexts(EditorArea& area) {
  return area.GetDisplay().texts == texts;
}
void ChooseUnit(EditorArea& area) {
  EditorDisplay display = area.GetDisplay();
  // Without an answer nothing changes. With one, the rulers are switched on, since they are what
  // shows the unit.
  if (!AskUnit(display.unit)) return;
  display.rulers = true;
  area.SetDisplay(display);
}
bool Always(EditorArea&) { return true; }

// What all forms share and the selected object names. 0: it names none.
template <ResType type>
int16_t NamedBySelected(EditorArea& area) {
  const std::vector<ObjectRef> selected = area.GetEditor().GetSelectedObjects();
  // Several objects could name different things, so just a single one counts. If it names more
  // than one of this type, the first in the list is taken.
  if (selected.size() != 1) return 0;
  const std::vector<ObjectReference> named = ListReferences(selected);
  const auto found = std::ranges::find(named, type, &ObjectReference::type);
  return found == named.end() ? int16_t{0} : found->id;
}
template <ResType type>
bool NamesOne(EditorArea& area) {
  return NamedBySelected<type>(area) != 0;
}
template <ResType type, int16_t page>
void EditNamed(EditorArea& area) {
  // Runs after NamesOne has found an id that isn't 0, as DoFormCommand tests the state first.
  gDesignHost.OpenToolKitPage(page, NamedBySelected<type>(area));
}
enum SharedPage : int16_t { kTipsPageNumber = 5, kListsPageNumber = 6, kStylesPageNumber = 7 };

// `isMarked` may be null, for commands that have no mark; `run` and `isPossible` are called
// without a test and must be set. They are plain function pointers, so a lambda used here can't
// capture anything.
struct FormCommand {
  int32_t command;
  void (*run)(EditorArea& area);
  bool (*isPossible)(EditorArea& area);
  bool (*isMarked)(EditorArea& area) = nullptr;
};

// FindCommand takes the first row with a number, so a second row for the same command would have
// no effect. Undo and redo have no row, because their state comes from the editor's steps.
constexpr FormCommand kCommands[] = {
    {kCutDesignCommand, Cut, CanCut},
    {kCopyDesignCommand, Run<CopySelection>, CanCopy},
    {kPasteDesignCommand, Paste, [](EditorArea& area) { return IsEditable(area) && CanPaste(); }},
    {kClearDesignCommand, Delete, HasSelected<1>},
    {kSelectAllDesignCommand, Run<SelectAll>, HasObjects},

    {kAlignLeftCommand, Align<CanvasLine::kLeft>, HasSelected<2>},
    {kAlignRightCommand, Align<CanvasLine::kRight>, HasSelected<2>},
    {kAlignTopCommand, Align<CanvasLine::kTop>, HasSelected<2>},
    {kAlignBottomCommand, Align<CanvasLine::kBottom>, HasSelected<2>},
    {kAlignCentresCommand, Align<CanvasLine::kCentre>, HasSelected<2>},
    {kAlignMiddlesCommand, Align<CanvasLine::kMiddle>, HasSelected<2>},
    {kDistributeDownwardsCommand, [](EditorArea& area) { area.Distribute(false); }, HasSelected<3>},
    {kDistributeSidewaysCommand, [](EditorArea& area) { area.Distribute(true); }, HasSelected<3>},

    {kAlignCommand, AskAndAlign, HasSelected<2>},

    {kBringToFrontCommand, Order<OrderChange::kToFront>, HasSelected<1>},
    {kSendToBackCommand, Order<OrderChange::kToBack>, HasSelected<1>},
    {kBringForwardCommand, Order<OrderChange::kForward>, HasSelected<1>},
    {kSendBackwardCommand, Order<OrderChange::kBackward>, HasSelected<1>},
    {kGroupObjectsCommand, Run<GroupSelection>, Can<CanGroup>},
    {kUngroupObjectsCommand, Run<UngroupSelection>, Can<CanUngroup>},
    {kNaturalSizeCommand, Run<UseNaturalSize>, Can<HasNaturalSize>},
    {kDuplicateObjectsCommand, Run<DuplicateSelection>, HasSelected<1>},
    {kFillMatrixCommand, FillSelectedMatrix, Can<CanFillMatrix>},
    {kDuplicateManyCommand, Run<AskAndDuplicateMany>, HasSelected<1>},
    {kNumberVariablesCommand, Run<AskAndNumberVariables>,
     [](EditorArea& area) { return HasSelected<2>(area) && HasVariables(area.GetEditor()); }},
    {kDefaultValuesCommand, Run<AskDefaultValues>, Can<HasDefaultValues>},
    {kAddColumnCommand, AddColumn, HasListBox},
    {kShortcutCommand, Run<AskShortcut>, Can<HasShortcut>},
    {kStoredTextsCommand, ShowTexts<FormEditorViewMode::kAsStored>, Always,
     ShowsTexts<FormEditorViewMode::kAsStored>},
    {kResolvedTextsCommand, ShowTexts<FormEditorViewMode::kResolved>, Always,
     ShowsTexts<FormEditorViewMode::kResolved>},
    {kVariableNamesCommand, ShowTexts<FormEditorViewMode::kNames>, Always,
     ShowsTexts<FormEditorViewMode::kNames>},
    {kObjectMethodCommand, Run<OpenSelectedMethods>,
     [](EditorArea& area) { return CanOpenMethods(area.GetEditor()); }},
    {kRemoveObjectMethodCommand, Run<RemoveSelectedMethods>, Can<HasMethods>},
    {kSelectSimilarCommand, Run<SelectSimilar>,
     [](EditorArea& area) { return !area.GetEditor().GetSelection().empty(); }},
    {kUseAsTemplateCommand, Run<UseSelectedAsTemplate>, Can<HasPossibleTemplate>},
    {kEditStyleCommand, EditNamed<kStylesType, kStylesPageNumber>, NamesOne<kStylesType>},
    {kEditHelpTipCommand, EditNamed<kTipType, kTipsPageNumber>, NamesOne<kTipType>},
    {kEditChoiceListCommand, EditNamed<kChoiceListType, kListsPageNumber>,
     NamesOne<kChoiceListType>},
    {kOpenSubformCommand, Run<OpenSelectedSubform>,
     [](EditorArea& area) { return FormOfSelected(area.GetEditor()) != 0; }},

    {kFormMethodCommand, Run<OpenFormMethod>,
     [](EditorArea& area) { return CanOpenFormMethod(area.GetEditor()); }},
    {kShowLayersCommand, Run<ToggleLayerPalette>, Always,
     [](EditorArea&) { return IsLayerPaletteOpen(); }},
    {kPageSetupDesignCommand, Run<AskPageSetup>, IsEditable},
    {kScaleFormCommand, Run<AskAndScaleForm>, IsEditable},
    {kRulerUnitsCommand, ChooseUnit, Always},
    {kSnapToObjectsCommand, ToggleSnap, Always,
     [](EditorArea& area) { return area.GetCanvas().GetSettings().snaps; }},
    {kNewPageCommand, Run<InsertPage>, IsEditable},
    {kDeletePageCommand, Run<DeletePage>, Can<CanDeletePage>},

    {kShowInheritedFormCommand, Toggle<&EditorDisplay::inheritedForm>, Always,
     IsShown<&EditorDisplay::inheritedForm>},
    {kShowBackgroundPageCommand, Toggle<&EditorDisplay::backgroundPage>, Always,
     IsShown<&EditorDisplay::backgroundPage>},
    {kShowPageBreaksCommand, Toggle<&EditorDisplay::pageBreaks>, Always,
     IsShown<&EditorDisplay::pageBreaks>},
    {kShowRulersCommand, Toggle<&EditorDisplay::rulers>, Always, IsShown<&EditorDisplay::rulers>},
    {kShowBandsCommand, Toggle<&EditorDisplay::bands>, Always, IsShown<&EditorDisplay::bands>},
    {kShowBandLabelsCommand, ToggleBandLabels, Always, IsShown<&EditorDisplay::bandLabels>},
    {kShowMarginCommand, Toggle<&EditorDisplay::margin>, Always, IsShown<&EditorDisplay::margin>},
    {kShowHiddenColumnsCommand, Toggle<&EditorDisplay::hiddenColumns>, Always,
     IsShown<&EditorDisplay::hiddenColumns>},
};

// Null means that the table doesn't know the command.
const FormCommand* FindCommand(int32_t command) {
  const auto found = std::ranges::find(kCommands, command, &FormCommand::command);
  return found == std::end(kCommands) ? nullptr : &*found;
}

}  // namespace

// kEditUndo gives entry 0, and the others follow in the order of EditCommand. The index isn't
// checked, so the command has to be one of the Edit commands in the table.
int32_t CommandOfEdit(EditCommand command) { return kEditDesignCommands[command - kEditUndo]; }

// No value means that the command isn't one of a form; a state that isn't possible means that it
// is known but can't be used now. The cases go from the special to the general, so Undo concerns
// the text while one is typed, and the form otherwise.
std::optional<CommandState> GetFormCommandState(EditorArea& area, int32_t command) {
  // What is being typed has the Edit menu for itself.
  if (const EditCommand edit = EditCommandOf(command); edit && area.GetTypedText())
    return CommandState{(area.GetTypedText()->GetEditState() & EditBit(edit)) != 0};
  if (command == kUndoDesignCommand) return GetUndoState(area.GetEditor().GetSteps());
  if (command == kRedoDesignCommand) return GetRedoState(area.GetEditor().GetSteps());
  const FormCommand* known = FindCommand(command);
  if (!known) return {};
  CommandState state{known->isPossible(area)};
  if (known->isMarked && known->isMarked(area)) state.mark = CommandState::kMarked;
  return state;
}

// True means that the command belongs here, even if it wasn't possible and nothing was done; false
// means that it is unknown.
bool DoFormCommand(EditorArea& area, int32_t command) {
  const auto state = GetFormCommandState(area, command);
  if (!state) return false;
  if (!state->isPossible) return true;
  // The same test as in GetFormCommandState, so the state just checked was that of the text.
  // Typing goes on afterwards, as this returns before EndTyping.
  if (const EditCommand edit = EditCommandOf(command); edit && area.GetTypedText()) {
    area.GetTypedText()->HandleMessage(area.GetTypedText(), edit, 0);
    return true;
  }
  // Typing ends before the form is changed, so that undo, deletion or another command doesn't work
  // on an object whose text is still open.
  area.EndTyping();
  if (command == kUndoDesignCommand) {
    area.GetEditor().Undo();
  } else if (command == kRedoDesignCommand) {
    area.GetEditor().Redo();
  } else {
    // The row exists: undo, redo and Edit commands for a text are dealt with above, and for the
    // rest a state comes from a row of the table.
    FindCommand(command)->run(area);
  }
  area.GetCanvas().ShowSelection();
  return true;
}

}  // namespace zv
