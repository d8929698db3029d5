/*
 * Puts the input form of a table into the process's window as an empty sheet and turns what the
 * user fills in into query lines. RunQueryByForm detaches the entry shown there, opens a second
 * one for searching and hands it to RunForm, which feeds it events until it is done.
 * BuildQueryLinesFromForm then reads the typed criteria. A text that can't be searched for sends
 * the user back to its field, and the loop runs again. Small guard objects change the window
 * title, the buttons and the choices for that time and put them back when they are destroyed, so
 * the order of their declarations matters.
 */
#include "forms/runtime/userenv/query_by_form.h"

#include <algorithm>
#include <map>
#include <memory>
#include <set>
#include <string_view>

#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "forms/model/runtime/element_text.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_loop.h"
#include "forms/runtime/entry/open_entries.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/userenv/field_masks.h"
#include "forms/runtime/userenv/searched_value.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/waiting_method.h"
#include "lang/interp/scheduler/process_events.h"
#include "net/link/keep_alive.h"
#include "platform/draw/shown_pen.h"
#include "platform/ui/ui_windows.h"
#include "resources/forms/user/user_environment.h"
#include "shell/app_window.h"
#include "shell/dialogs.h"
#include "shell/session.h"
#include "shell/waiting_menus.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// The first sign that fits wins, so a longer sign has to stand before the one it begins with. With
// "<" first, "<=5" would be read as "<" and the value "=5".
constexpr struct {
  std::string_view sign;
  QueryComparison comparison;
} kSigns[] = {{"#", kIsNotEqual},        {"<=", kIsLessOrEqual}, {"<", kIsLess},
              {">=", kIsGreaterOrEqual}, {">", kIsGreater},      {"=", kIsEqual}};

// Only what ends the form or turns its pages does something there. The variables of the others are
// disabled meanwhile, which the forms that show them later must not find.
class DisabledButtons {
 public:
  // Objects that are disabled already are not noted, so the destructor doesn't enable what
  // somebody else has disabled.
  explicit DisabledButtons(saisierec& form) : fForm(form) {
    form.ForEachObject([this](VFormObject& object) {
      constexpr StandardAction kUseful[] = {kAcceptAction, kCancelAction, kTabPageAction};
      const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
      if (active && !std::ranges::count(kUseful, active->standardAction) && !object.IsDisabled()) {
        object.SetDisabled(true);
        fDisabled.insert(&object);
      }
      return false;
    });
  }
  ~DisabledButtons() {
    // The noted pointers are compared with the objects the form has now and are never followed, so
    // an object that went away while the form ran does no harm here.
    fForm.ForEachObject([this](VFormObject& object) {
      if (fDisabled.contains(&object)) object.SetDisabled(false);
      return false;
    });
  }
  DisabledButtons(const DisabledButtons&) = delete;
  DisabledButtons& operator=(const DisabledButtons&) = delete;

 private:
  saisierec& fForm;
  std::set<const VFormObject*> fDisabled;
};

// What the text of a field asks for. Nothing: it can't be searched for, and the user knows why.
std::optional<QueryCriterion> CriterionOfText(TableDefinition table, int16_t field,
                                              std::string_view text) {
  // Equality holds unless a sign says otherwise. ">=100" gives kIsGreaterOrEqual and leaves "100"
  // to be read as a value of the field's type, while plain "100" is compared with kIsEqual.
  QueryCriterion criterion = CriterionOfField(MakeFieldReference(table, field), table->number);
  criterion.line.comparison = kIsEqual;
  for (const auto& known : kSigns) {
    if (!text.starts_with(known.sign)) continue;
    criterion.line.comparison = known.comparison;
    text.remove_prefix(known.sign.size());
    break;
  }
  if (!ReadSearchedValue(text, table.Field(field).type, EntryMessages::kShown, criterion))
    return {};
  return criterion;
}

// All lines after the first are joined by "and", so a record must meet everything that was filled
// in.
void AddLine(std::vector<QueryCriterion>& lines, QueryCriterion criterion) {
  criterion.line.conjunction = lines.empty() ? kFirstLine : kAndLine;
  lines.push_back(criterion);
}

// The field whose text can't be searched for; 0: all can.
int16_t BuildQueryLinesFromForm(saisierec& form, std::vector<QueryCriterion>& lines) {
  // A Boolean field has three states: 0 is not chosen and adds no line, 1 searches for true, and
  // any other number searches for false.
  constexpr int16_t kTrueChosen = 1;
  lines.clear();
  const TableDefinition definition = form.GetTable();
  // Goes by field number, not by the place in the form. So the field reported as refused is the
  // one with the lowest number, and the lines found before it are already in `lines`. The next
  // call clears them.
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    const auto found = form.fieldHandles.find(field);
    if (found == form.fieldHandles.end()) continue;
    const EntryHost::Criterion& typed = found->second;
    if (definition.Field(field).type == kBooleanField) {
      if (typed.choice == 0) continue;
      QueryCriterion criterion =
          CriterionOfField(MakeFieldReference(definition, field), form.tableNumber);
      OwnedValue value;
      value.type = kZvBoolean;
      value.boolean = typed.choice == kTrueChosen;
      criterion.line.comparison = kIsEqual;
      criterion.SetValue(value);
      // A field that was never typed in may have no text handle. That counts as length 0, and like
      // an emptied field it adds no line.
      AddLine(lines, criterion);
    } else if (const Size length = typed.text ? GetHandleSize(typed.text.get()) : 0; length > 0) {
      const auto criterion =
          CriterionOfText(definition, field, {*typed.text, static_cast<size_t>(length)});
      if (!criterion) return field;
      AddLine(lines, *criterion);
    }
  }
  AddTextsWithoutSigns(lines, definition);
  return 0;
}

bool IsOfField(saisierec& form, VFormObject& object, int16_t field) {
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  return info.definition == form.GetTable() && info.field == field;
}

// The user would search for what he doesn't see.
void ForgetHiddenCriteria(saisierec& form) {
  // A criterion stays if at least one object on the current page shows its field. One whose field
  // shows on another page alone is dropped.
  std::erase_if(form.fieldHandles, [&form](const auto& criterion) {
    return !form.ForEachObject([&](VFormObject& object) {
      return object.IsOnCurrentPage() && IsOfField(form, object, criterion.first);
    });
  });
}

// The page is turned before the object is activated, so that the field is in view when it gets the
// focus. If no object shows the field, nothing happens.
void GoToField(saisierec& form, int16_t field) {
  ObjectGuard found;
  form.ForEachObject([&](VFormObject& object) {
    const bool isIt = IsOfField(form, object, field);
    if (isIt) found = ObjectGuard(&object);
    return isIt;
  });
  if (found && !found->IsOnCurrentPage()) form.pages.TurnToPage(found->GetPart());
  if (found) form.focus.ActivateObject(found.get(), FocusReason::kProgram);
}

// Pop-ups and pictures to choose from show the record that was opened last, which has them again
// afterwards.
class NothingChosen {
 public:
  explicit NothingChosen(saisierec& form) : fForm(form) {
    form.ForEachObject([this](VFormObject& object) {
      constexpr DisplayType kChoices[] = {kPopupDisplay5, kPictureMenuDisplay, kPopupListDisplay,
                                          kComboBoxDisplay, kDropDownListDisplay};
      const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
      if (!active || active->standardAction != kNoAction ||
          !std::ranges::count(kChoices, active->displayType))
        return false;
      // The number is read and noted before it is set to 0. For two objects with one variable that
      // holds 3, the first notes 3, and the second already finds 0 and is passed over. Noting 0
      // for it would wipe out the 3 when the choices are put back.
      const int32_t chosen = ChosenIn(object);
      if (chosen == 0) return false;  // also when another one has the same variable
      fChosen.emplace(&object, chosen);
      Choose(object, 0);
      return false;
    });
  }
  // Runs while the form is still open, because RunQueryByForm ends the scope of this guard before
  // it sends kFormClosed.
  ~NothingChosen() {
    fForm.ForEachObject([this](VFormObject& object) {
      if (const auto found = fChosen.find(&object); found != fChosen.end())
        Choose(object, found->second);
      return false;
    });
  }
  NothingChosen(const NothingChosen&) = delete;
  NothingChosen& operator=(const NothingChosen&) = delete;

 private:
  // An array keeps its choice as the current element, other variables as their number. Choose
  // makes the same distinction when it writes.
  static int32_t ChosenIn(VFormObject& object) {
    TypedValue value;
    object.GetValue(value);
    return IsArrayType(value.type) ? value.array.current : object.GetLongValue();
  }
  static void Choose(VFormObject& object, int32_t number) {
    if (IsArrayType(object.GetValueType()))
      ChooseElement(object, number);
    else
      object.SetLongValue(number);
  }

  saisierec& fForm;
  std::map<const VFormObject*, int32_t> fChosen;
};

class TitleOfQuery {
 public:
  // The old title is read before the new one is set, since the destructor has nothing else to
  // restore it from.
  TitleOfQuery(WindowRef window, int16_t table) : fWindow(window) {
    GetWTitle(fWindow, fBefore.bytes);
    PStr<255> title;
    AppendPascalString(title, GetIndexedString(kSearchByExampleText), GetTableDisplayName(table));
    SetWindowTitleText(fWindow, title);
  }
  ~TitleOfQuery() { SetWindowTitleText(fWindow, fBefore); }
  TitleOfQuery(const TitleOfQuery&) = delete;
  TitleOfQuery& operator=(const TitleOfQuery&) = delete;

 private:
  const WindowRef fWindow;
  PStr<255> fBefore;
};

// A request to quit ends the form and is for whoever opened it.
void RunForm(saisierec& form) {
  const ShownPen pen(GetWindowPort(form.GetEntryWindow()));
  while (!form.entryDone) {
    EventRecord event;
    // When no event comes within the sleep time, an idle event takes its place, so the form still
    // gets a turn.
    if (!ProcGetNextEvent(kEveryEvent, event, form.idle.SleepTicks())) event = {.what = kFormIdle};
    const bool isQuit = IsProcessMessage(event, kQuitMessage);
    // The request has been taken out of the queue by now, so it is posted again for the current
    // process before this form is left.
    if (isQuit) PostProcessEvent(event, gProcesses.Current());
    if (isQuit || MustDialogsEnd()) {
      // Dialogs get an event first; the form handles what they don't take.
      form.LeaveEntry();
    } else if (!DispatchEventToDialogs(event)) {
      RecordEntryHandleEvent(form, event);
    }
  }
}

}  // namespace

// `lines` counts only if the answer is true. After a refused text and a cancel it can hold a part
// of the criteria.
bool RunQueryByForm(int16_t table, std::vector<QueryCriterion>& lines,
                    std::optional<bool> scrollBars, TypedCriteria* givenUp) {
  const WindowRef window = GetProcessFormWindow();
  if (!window) return false;
  PollServerNow();  // others may have changed the form
  saisierec* shown = EntryOfWindow(window);
  if (shown) shown->window.Detach();

  bool isAccepted = false;
  {
    const WaitingMenus menus;  // the user has only this form meanwhile
    const TitleOfQuery title(window, table);
    // Being declared after the menus and the title, the form is destroyed before them. The old
    // title and menus come back when it is gone.
    saisierec form(GetTable(table));
    form.recordNumber = kNewRecord;
    form.purpose = EntryPurpose::kSearch;
    // The criteria are moved out and the caller's map is left empty. It is filled again further
    // down if the user cancels, so an accepted search leaves nothing to begin with next time.
    if (givenUp) form.fieldHandles = std::exchange(*givenUp, {});
    form.showScrollBars = scrollBars.value_or(shown && shown->showScrollBars);
    form.SetWindow(std::make_unique<VFormWindow>(window));
    RecordEntrySendMessage(form, kFormOpened);
    if (form.formLoaded) {
      // Needs the objects of the form, so it has to come after kFormOpened has loaded them.
      ForgetHiddenCriteria(form);
      if (window != gMainWindow) form.window.GrowToFitForm();
      const DisabledButtons buttons(form);
      const NothingChosen choices(form);
      RunForm(form);
      // RunForm returns at once while entryDone is set, so the entry is resumed before the form
      // runs again. The loop ends when all texts can be searched for or the user cancels.
      while (!form.entryCancelled) {
        const int16_t refused = BuildQueryLinesFromForm(form, lines);
        if (refused == 0) break;
        form.GoOnWithEntry();
        GoToField(form, refused);
        RunForm(form);
      }
      isAccepted = !form.entryCancelled;
      // The field in focus is validated first, and the criteria are kept if it passes. They can be
      // moved out because the form is about to be closed.
      if (givenUp && !isAccepted && form.focus.ValidateFocus(true))
        *givenUp = std::move(form.fieldHandles);
    }
    RecordEntrySendMessage(form, kFormClosed);
    if (form.hasUserLeft) EndRunningMethod();
  }
  // The pointer was taken before the form ran, and events were handled since. It is followed only
  // if that entry is still open.
  if (IsOpenEntry(shown)) {
    shown->window.Attach();
    shown->window.Invalidate();
  }
  return isAccepted;
}

}  // namespace zv
