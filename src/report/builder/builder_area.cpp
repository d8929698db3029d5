/*
 * Hosts the report designer in a form and ties the report, its grid, the bars and the Undo history
 * together. A command enters through HandleCommand, which gathers its value, and goes on to Run,
 * where a disabled command stops and a project method may take over before the report itself is
 * changed. A change comes back through Changed, which records it in the history and calls Show to
 * rebuild the grid and refresh the commands. Undo and Redo read a stored report back and end in
 * Show as well. The selection, shared with QRArea, has to fit the report after each of these
 * steps.
 */
#include "report/builder/builder_area.h"

#include <algorithm>
#include <utility>

#include "forms/runtime/entry/entry_events.h"
#include "lang/values/value_ops.h"
#include "net/link/language_host.h"
#include "platform/files/script_manager.h"
#include "plugins/plugin_area.h"
#include "report/builder/builder_commands.h"
#include "report/builder/format_menu.h"
#include "report/builder/report_files.h"
#include "report/model/report_stream.h"
#include "toolbox/system/host/fonts.h"

namespace zv {
namespace {

enum AreaCommand : int32_t {
  kFirstOwnCommand = 8,  // below: those of the Edit menu
  kMenusCommand = 2099,  // of the buttons that only open menus
};

OwnedValue LongintOf(int32_t number) {
  OwnedValue value;
  value.type = kZvLongint;
  value.longint = number;
  return value;
}

// A font without a name is the program's own.
VStr<63> NameOfOwnFont() {
  VStr<63> name;
  VSystem::GetFontName(kApplicationFont, name);
  return name;
}

// Bars show it.
bool HasText(int32_t command) {
  // UpdateCommands gives these commands a text as their value, the others a number.
  return command == kQRFontCommand || command == kQRSizeCommand || command == kQREditFormula ||
         command == kQRFormatCommand;
}

void AppendName(VString& text, std::string_view name) {
  // The space separates the name from the word before it. A step without a name leaves the text as
  // it is.
  if (!name.empty()) text.AppendString(VText(PView(" " + std::string(name))));
}

}  // namespace

// The history stores reports as bytes, through the same two functions that serve the document. If
// reading fails, nothing is shown anew and the failure is passed on. The commands are created
// before the first Show, because UpdateCommands skips a command it does not find, and the scroller
// must exist by then too.
CQR_BuilderPlugin::CQR_BuilderPlugin(const AreaPlace& place, MessageTarget* dialog, int16_t table)
    : VPlugIn(place, dialog),
      QRArea(table),
      fHistory({.write = [this] { return WriteReport(report); },
                .read =
                    [this](std::string_view bytes) {
                      const bool isRead = ReadReport(bytes, QROrigin::kHere, report);
                      if (isRead) Show();
                      return isRead;
                    }}) {
  LoadCommands(kReportBars);
  for (const int32_t command : ReportCommands())
    CreateCommand(command, VStr<63>(PView(ReportCommandName(command))));
  CreateCommand(kMenusCommand, VStr<1>());
  // The number of a size command contains the size: 12 points is kQRFirstSize + 12.
  for (const int16_t size : kQRFontSizes)
    CreateCommand(kQRFirstSize + size, VStr<63>(PView(std::to_string(size))));
  auto* const dock = new VBarDock(this);
  SetContentView(dock);
  fScroller = new QRGridScroller(dock, *this);
  dock->SetContentView(fScroller);
  fBars = std::make_unique<ReportBars>(*dock);
  SetActive(true);
  // The bytes of the report as it is at the start, before the user has changed it.
  documentBytes = WriteReport(report);
  FocusCells();
  Show();
}

// The new report is in place before the history restarts, so its steps begin with that report. The
// selection is emptied first, or Show would try to carry the old one over into a different report.
void CQR_BuilderPlugin::Begin(CQR_Document begun) {
  report = std::move(begun);
  selection = {};
  fHistory.Restart();
  Show();
}

// --- What shows ---

// What was selected stays so where it is still there, also after Undo.
void CQR_BuilderPlugin::Show() {
  // The selection is empty while the grid is rebuilt, so that the rebuild does not meet a column
  // or row that has gone.
  const QRSelection before = std::exchange(selection, {});
  fScroller->Grid().Rebuild();
  // Columns count from 1, so the last may equal their number; rows have to stay below theirs. If
  // column 5 was selected and four are left, the whole selection is dropped, not shortened.
  const bool stillIs =
      before.lastColumn <= report.CountColumns() && before.lastRow < QRCountGridRows(report);
  if (stillIs) selection = before;
  UpdateCommands();
  // The listener comes last and finds the grid, the selection and the commands up to date.
  if (fListener) fListener();
}

// The history comes before Show, so that the listener called there already finds the new step.
void CQR_BuilderPlugin::Changed(std::string_view name) {
  fHistory.Changed(name);
  Show();
}

void CQR_BuilderPlugin::EndEditing() { fScroller->Grid().StoreEditedCell(); }

void CQR_BuilderPlugin::FocusCells() { fScroller->Grid().RequestFocus(); }

// The report is the same, so the grid is told of the selection but not rebuilt.
void CQR_BuilderPlugin::SelectionChanged() {
  fHistory.EndSeries();
  fScroller->Grid().SelectionChanged();
  UpdateCommands();
}

// Copies the state of the report into the commands, from which the bars take what they show.
void CQR_BuilderPlugin::UpdateCommands() {
  const auto update = [this](int32_t number) {
    VCommand* command = GetCommand(number);
    if (!command) return;
    const QRCommandState state = GetReportCommand(*this, number);
    command->SetEnabled(state.isEnabled, Redraw::kLater);
    // Mixed counts only within this range of commands. Elsewhere the plain value is set, even when
    // the state says mixed.
    const bool isMixed = state.isMixed && number >= kQRFontCommand && number <= kQRSecondGround;
    // The order of the cases matters. A mixed font must show as blank, so this test comes before
    // the one that puts the program's own font in place of an empty name.
    if (isMixed && HasText(number))
      command->SetValue(VStr<1>(), Redraw::kLater);
    else if (isMixed)
      command->SetNull(nullptr, Redraw::kLater);
    else if (number == kQRFontCommand && state.text.empty())
      command->SetValue(NameOfOwnFont(), Redraw::kLater);
    else if (HasText(number))
      command->SetValue(VStr<63>(PView(state.text)), Redraw::kLater);
    else
      command->SetLong(nullptr, state.value, Redraw::kLater);
  };
  std::ranges::for_each(ReportCommands(), update);
  // The sizes are not among ReportCommands and need their own pass.
  for (const int16_t size : kQRFontSizes) update(kQRFirstSize + size);
}

// The bars from kQRMenuBar up to but not including kQRBars belong to this area; other numbers go
// to the base class. ShowBar draws the same line.
int32_t CQR_BuilderPlugin::IsBarVisible(int32_t bar) const {
  return bar >= kQRMenuBar && bar < kQRBars ? int32_t{fBars->IsBarVisible(bar)}
                                            : QRArea::IsBarVisible(bar);
}

void CQR_BuilderPlugin::ShowBar(int32_t bar, bool shows) {
  if (bar < kQRMenuBar || bar >= kQRBars) return QRArea::ShowBar(bar, shows);
  fBars->ShowBar(bar, shows);
}

// --- Commands ---

int32_t CQR_BuilderPlugin::GetEditState() {
  // Only Undo and Redo are reported from here.
  return (fHistory.CanUndo() ? EditBit(kEditUndo) : 0) |
         (fHistory.CanRedo() ? EditBit(kEditRedo) : 0);
}

// "Undo Delete Column"
void CQR_BuilderPlugin::GetUndoText(VString& text) const {
  // The base class supplies the text to which the name of the step is added.
  VPlugIn::GetUndoText(text);
  AppendName(text, fHistory.GetUndoName());
}

void CQR_BuilderPlugin::GetRedoText(VString& text) const {
  VPlugIn::GetRedoText(text);
  AppendName(text, fHistory.GetRedoName());
}

// The method may close the form. True: it has done the command.
bool CQR_BuilderPlugin::CallCommandMethod(int32_t command) {
  constexpr int32_t kMenuEvent = 18;
  // The area's own method goes before the default one. With neither, the result is false and the
  // report does the command itself.
  const PStr<63> name = commandMethod.IsEmpty() ? DefaultReportCommandMethod() : commandMethod;
  if (name.IsEmpty()) return false;
  // For this name no method runs. The command is left as a pending event and counts as done, so
  // the report is not changed here.
  if (name == "_") {
    PendingAreaEvent() = {.event = kMenuEvent, .menuChoice = command};
    return true;
  }
  const int16_t method = gLanguageHost.FindProjectMethod(name);
  // A method that is not found, or that may not run, does not block the command: false lets the
  // built-in one go on.
  if (method == 0 || !gLanguageHost.MayRunMethod(method)) return false;
  MethodParameters parameters;
  // The method gets the area's reference first and the command number second.
  parameters.slots.push_back(LongintOf(Reference()));
  parameters.slots.push_back(LongintOf(command));
  RunProjectMethodIn(GetWindowRef(), method, parameters);
  return true;
}

bool CQR_BuilderPlugin::Run(int32_t command, const QRCommandValue& value) {
  // The bound is tested before the array is read, since commands from kQRCommands up have no entry
  // in it.
  const bool isOff = command < kQRCommands && disabledCommands[static_cast<size_t>(command)];
  // True means handled, which includes a disabled command that does nothing. No member is touched
  // after a method has done the command, since the area may be gone.
  if (isOff || CallCommandMethod(command)) return true;
  // The command may delete this area, so the reference is tested before members are used again.
  const FrameRef self(this);
  DoReportCommand(*this, command, value);
  if (self) UpdateCommands();  // a control shows what the user has chosen, also when it is refused
  return true;
}

intptr_t CQR_BuilderPlugin::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  // Text still being typed is stored first, so that a choice from the menu works on the finished
  // cell.
  if (message == kBarMenuOpens) EndEditing();
  return VPlugIn::HandleMessage(sender, message, parameter);
}

bool CQR_BuilderPlugin::HandleCommand(VObject*, int32_t command, intptr_t parameter) {
  if (command == kEditUndo || command == kEditRedo) {
    const bool isUndo = command == kEditUndo;
    // A copy is taken, as the names change once the step is undone or redone.
    const std::string step(isUndo ? fHistory.GetUndoName() : fHistory.GetRedoName());
    const bool isOther = step == ReportCommandName(kQROpen) || step == ReportCommandName(kQRNew);
    if (isOther) documentPath = {};  // saving would replace the wrong document
    isUndo ? fHistory.Undo() : fHistory.Redo();
    return true;
  }
  // False leaves numbers below 8 and commands without a name to others.
  if (command < kFirstOwnCommand || ReportCommandName(command).empty()) return false;
  const bool isForOther = command == kQRNew || command == kQROpen;
  // If the user decides to stay with the report, the command still counts as handled.
  if (isForOther && !MayLeaveReport(*this, GetWindowRef())) return true;
  QRCommandValue value;
  if (command == kQRFontCommand || command == kQRSizeCommand) {
    VText text;
    GetCommandText(text, command);
    value.text = std::string_view(ByteView(text));
  } else if (command == kQRFormatCommand) {
    // The parameter is the position in the format menu, counted from 1: 3 takes choices[2]. A
    // position outside the list ends the command without a change.
    const auto choices = FormatsOfSelection(*this);
    if (parameter < 1 || parameter > std::ssize(choices)) return true;
    value.text = choices[static_cast<size_t>(parameter) - 1].format;
  } else if (const VCommand* found = GetCommand(command); found && !found->IsNull()) {
    value.number = found->GetLong();
  }
  return Run(command, value);
}

// Called while an object is dragged over the area as well as when it is dropped. The result tells
// whether the object is welcome; the report changes only on a drop.
bool CQR_BuilderPlugin::TakeObject(const ZvDragged& object, const VPoint& place, bool isDropped) {
  VPoint inGrid(place);
  ConvertPoint(*this, &fScroller->Grid(), inGrid);
  const int32_t column = fScroller->Grid().ShowDropPlace(inGrid);
  if (isDropped) {
    fScroller->Grid().HideDropPlace();
    // The target is read before editing ends and before the taker runs. It is kept until
    // TakeDropTarget fetches it and sets it back to 0.
    fDropTarget = fScroller->Grid().DropTargetAt(inGrid);
    EndEditing();  // what is typed belongs to the column that is there now
  }
  if (column < 0) return false;
  // A taker that was set decides alone. Without one, only objects with a field number are
  // accepted, and a drop inserts a column only in a list.
  if (fTakesObject) return fTakesObject(object, column, isDropped);
  if (object.field == 0) return false;
  if (isDropped && report.kind == CQR_Document::kList)
    QRAreaInsertField(*this, column - 1, object.table, object.field);
  return true;
}

}  // namespace zv
