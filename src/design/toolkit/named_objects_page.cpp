/*
 * Runs a page that shows named objects in a list beside the details of the selected one, and
 * stores what is typed there. Derived pages supply the objects and the storing; Refill compares
 * their list with fObjects and rebuilds the rows, keeping fSelected by id. Typed text goes through
 * Take, either from a dialog event or from FinishTyping, and ends in TakeName or TakeDetail.
 * fShownTexts remembers what each entry was last given, which is how typing is told from display.
 * A refused entry is remembered in fRefused and holds the selection until it is taken or given up.
 */
#include "design/toolkit/named_objects_page.h"

#include <algorithm>
#include <unordered_set>

#include "design/common/design_change.h"
#include "design/common/design_commands.h"
#include "design/common/font_names.h"
#include "forms/model/runtime/form_events.h"
#include "net/link/keep_alive.h"
#include "net/link/process_status.h"
#include "resources/design/toolkit.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"
#include "users/access/access_tests.h"
#include "users/access/user_tables.h"

namespace zv {
namespace {

constexpr char kNew[] = "bat_bNew", kDuplicate[] = "bat_bDuplicate", kDelete[] = "bat_bDel",
               kReason[] = "bat_reason";

}  // namespace

// The parts are copied, but the strings they point to are not, so those must live as long as the
// page.
NamedObjectsPage::NamedObjectsPage(const Parts& parts)
    : ToolKitWindow(parts.page, parts.form), fParts(parts) {}

// --- The list ---

void NamedObjectsPage::InitObjects() {
  ToolKitWindow::InitObjects();
  SetDialogTextVariable(Context(), kReason, {});
  // Noted before the list is read, so that a change arriving during Refill still counts as news
  // for the next Follow.
  fSeenChanges = gResourceChanges;
  PrepareList(fList);
  Refill();
  if (fSelected == 0 && !fObjects.empty()) SelectObject(fObjects.front().id);
  GotoDialogObject(Context(), fParts.list);
}

const PageObject* NamedObjectsPage::GetSelected() const {
  const auto found = std::ranges::find(fObjects, fSelected, &PageObject::id);
  return found == fObjects.end() ? nullptr : &*found;
}

// A row of another list, or one whose id is no longer in fObjects, gives an empty item.
DesignItem NamedObjectsPage::ItemOfRow(const HList& list, const HListItem& row) {
  const auto found = std::ranges::find(fObjects, row.id, &PageObject::id);
  if (&list != &fList || found == fObjects.end()) return {};
  DesignItem item{.kind = fParts.kind};
  item.id = static_cast<int16_t>(found->id);
  item.name = found->name.View();
  return item;
}

void NamedObjectsPage::Refill() {
  std::vector<PageObject> objects = ListObjects();
  // An empty list is filled even if the objects are the same, which ShowListAnew relies on after
  // clearing it.
  if (objects != fObjects || fList.items.first == nullptr) {
    // The neighbour of one that is gone.
    const auto before = std::ranges::find(fObjects, fSelected, &PageObject::id);
    // With five objects and the third one gone, place is min(2, 3) = 2, the one that followed it.
    // If the fifth is gone, it is min(4, 3) = 3, the new last one. With nothing left it is -1, and
    // fSelected becomes 0.
    const auto place = std::min<ptrdiff_t>(before - fObjects.begin(), std::ssize(objects) - 1);
    // Copied before fObjects is replaced, because the name is needed to tell the user what has
    // gone.
    const PStr<80> name = GetSelected() ? GetSelected()->name : PStr<80>();
    fObjects = std::move(objects);
    if (!name.IsEmpty() && !GetSelected()) DropTypingFor(name);
    if (!GetSelected()) fSelected = place < 0 ? 0 : fObjects[size_t(place)].id;
    // HListClear and the rebuilding would lose the scroll position, so it is kept here and limited
    // below to the last row of a list that may have become shorter.
    const int32_t top = fList.view.top;
    HListClear(fList);
    for (const PageObject& object : fObjects)
      if (HListItem* row = HListAppendNewItem(fList, {.text = object.name.View()})) {
        row->id = object.id;
        PrepareRow(*row);
      }
    HListRebuildRows(fList);
    fList.view.top = std::min(top, std::max(HListGetRowCount(fList) - 1, 0));
    SelectRow(fSelected);
  }
  ShowSelection();
}

void NamedObjectsPage::ShowListAnew() {
  HListClear(fList);
  PrepareList(fList);
  Refill();
}

// Only marks the row: fSelected and the details are left to the caller. Id 0 or an unknown id
// leaves no row selected.
void NamedObjectsPage::SelectRow(int32_t id) {
  static const char kStay = 0;  // the list stays scrolled
  HListItem* row = id == 0 ? nullptr : HListFindItemByID(fList, id);
  if (row)
    HListSelectItem(fList, *row, false, &kStay);
  else
    HListSelectNothing(fList);
  SetDialogNumVariable(Context(), fParts.list, AddrToRef(&fList));
}

// An unknown id, or typing that can't be taken, leaves fSelected as it was. TypeAgain compares it
// afterwards to learn whether the object was reached.
void NamedObjectsPage::SelectObject(int32_t id) {
  HListItem* row = HListFindItemByID(fList, id);
  if (!row || !FinishTyping()) return;
  fSelected = id;
  HListSelectItem(fList, *row);
  SetDialogNumVariable(Context(), fParts.list, AddrToRef(&fList));
  ShowSelection();
}

// Unlike SelectObject, this doesn't finish the typing first, so it also works while an entry is
// refused.
void NamedObjectsPage::ReturnTo(int32_t id) {
  if (!HListFindItemByID(fList, id)) return;
  fSelected = id;
  SelectRow(id);
  ShowSelection();
}

// A fixed object can be neither renamed nor deleted, a lasting one only not deleted; both can be
// duplicated. ShowDetails comes last and is also called with null, so that a page can empty its
// details.
void NamedObjectsPage::ShowSelection() {
  const PageObject* object = GetSelected();
  ShowText(fParts.name, object ? object->name.View() : std::string_view());
  EnableObject(fParts.name, object && !object->isFixed);
  EnableObject(kDuplicate, object != nullptr);
  EnableObject(kDelete, object && !object->isFixed && !object->isLasting);
  ShowDetails(object);
}

void NamedObjectsPage::Follow() {
  // Asked before the test, so that HasNews is called each time, even if the structure has changed
  // as well.
  const bool hasNews = HasNews();
  if (fSeenChanges == gResourceChanges && !hasNews) return;
  fSeenChanges = gResourceChanges;
  BeginDialogUpdate(Context());
  Refill();
  EndDialogUpdate(Context());
}

void NamedObjectsPage::ShowText(PView variable, PView text) {
  if (MayShow(variable, text)) SetDialogTextVariable(Context(), variable, text);
}

void NamedObjectsPage::ShowChoice(PView variable, PView text,
                                  const std::vector<std::string>& choices) {
  if (MayShow(variable, text)) ShowCombo(Context(), variable, text, choices);
}

// Decides whether an entry may be overwritten, and records the new text if so. If "Tip" was shown
// and the open entry now holds "Tips", the answer is false and "Tip" stays recorded, so the typing
// still counts as unsaved.
bool NamedObjectsPage::MayShow(PView variable, PView text) {
  std::string& shown = fShownTexts[std::string(variable)];
  const bool isEdited = DialogNameEquals(Context().form->GetEditedVariable(), variable);
  if (isEdited && Context().form->GetEditedText() != shown) return false;
  shown = text;
  return true;
}

bool NamedObjectsPage::IsTyped(PView variable) {
  return GetDialogTextVariable(Context(), variable).View() != fShownTexts[std::string(variable)];
}

bool NamedObjectsPage::HasRight() {
  // This depends on the order of the page numbers: those up to kGroupsPage don't need design
  // access.
  const bool hasRight = page <= kGroupsPage || HasDesignAccess();
  if (!hasRight) ShowReason(TextOf(kMayNotDesignText));
  return hasRight;
}

// Use in fields is asked about first, with both counts in the question. An object used nowhere
// goes without a question.
bool NamedObjectsPage::MayDelete(const PageObject& object, int32_t forms, int32_t fields) {
  const PView name = object.name;
  if (fields > 0)
    return AlertDelete(GetWindow(), kAskDeleteUsedInFieldsText, {name, forms, fields});
  return forms == 0 || AlertDelete(GetWindow(), kAskDeleteUsedInFormsText, {name, forms});
}

void NamedObjectsPage::ShowReason(PView reason) {
  SetDialogTextVariable(Context(), kReason, reason);
}

bool NamedObjectsPage::MayReplace(PView variable, const std::function<std::string()>& readStored) {
  PollServerNow();  // it may have happened a moment ago
  const std::vector<PageObject> objects = ListObjects();
  // Must directly follow ListObjects, whose request it judges. After an error, an object missing
  // from the list is no proof that it was deleted.
  const bool isKnown = GetLastRequestError() == 0;
  if (isKnown && std::ranges::find(objects, fSelected, &PageObject::id) == objects.end()) {
    ShowReason(FormatIndexedString(kSomebodyDeletedText, {PView(GetSelected()->name)}));
    return false;
  }
  // If "A" was shown, the user typed "C" and "B" is stored by now, he is asked about "B". If he
  // agrees, the caller may store "C"; otherwise "B" is put into the entry.
  const std::string stored = readStored();
  if (stored == fShownTexts[std::string(variable)]) return true;
  if (AlertDanger(GetWindow(), kAskReplaceTextText, {PView(stored)})) return true;
  SetDialogTextVariable(Context(), variable, stored);
  return false;
}

// The focus goes back to the entry, and fRefused makes HandleDialogEvent undo a change of the
// selected row until the entry is taken or given up.
bool NamedObjectsPage::Refuse(PView variable, PView reason) {
  ShowReason(reason);
  fRefused = variable;
  GotoDialogObject(Context(), variable);
  return false;
}

// --- What the user types ---

bool NamedObjectsPage::FinishTyping() {
  if (!Context().form) return true;
  const PStr<31> edited = Context().form->GetEditedVariable();
  if (edited.IsEmpty()) return fRefused.empty() || Take(fRefused);  // it may be possible now
  // CommitDialogEntry can raise a data change, for which HandleDialogEvent calls Take, and that
  // leaves its answer in fIsTaken. Without the reset, an answer from an earlier entry would be
  // used here.
  fIsTaken.reset();
  if (!CommitDialogEntry(Context())) return false;
  // Who has just refused a question, or been told of an error, doesn't get it again.
  const bool isTaken = fIsTaken ? *fIsTaken : Take(edited);
  // He went on from a refused name without changing it: it may be possible now, or he hears why
  // he can't leave.
  const bool isNameLeft = fRefused == fParts.name && !DialogNameEquals(edited, fParts.name);
  return isNameLeft ? TakeName() : isTaken;
}

// False means that there was nothing to give up. Otherwise ShowSelection puts the stored texts
// back.
bool NamedObjectsPage::GiveUpTyping() {
  if (!Context().form || !GetSelected()) return false;
  if (!DropTyping()) return false;
  ShowReason({});
  ShowSelection();
  return true;
}

// The entry is left when the current event is over, and may show something else until then.
bool NamedObjectsPage::DropTyping() {
  const PStr<31> edited = Context().form->GetEditedVariable();
  if (edited.IsEmpty() && fRefused.empty()) return false;
  fRefused.clear();
  // While this is set, Take answers true without storing, so the events raised by committing and
  // by moving to the list do no harm to the stored text.
  fGivesUp = true;
  if (!edited.IsEmpty()) CommitDialogEntry(Context());
  // The typed text is recorded as if it had been shown. Otherwise MayShow would take it for typing
  // in progress and keep the stored text from replacing it.
  for (auto& [variable, shown] : fShownTexts)
    if (DialogNameEquals(edited, variable)) shown = Context().form->GetEditedText();
  GotoDialogObject(Context(), fParts.list);
  fGivesUp = false;
  return true;
}

void NamedObjectsPage::DropTypingFor(PView deleted) {
  if (DropTyping()) ShowReason(FormatIndexedString(kSomebodyDeletedText, {deleted}));
}

// Only entries that were filled through ShowText or ShowChoice are in fShownTexts, so in others
// Undo isn't claimed by the page.
bool NamedObjectsPage::IsUntouchedTextOpen() {
  const PStr<31> edited = Context().form ? Context().form->GetEditedVariable() : PStr<31>();
  return !edited.IsEmpty() && fRefused.empty() &&
         std::ranges::any_of(fShownTexts, [&](const auto& shown) {
           return DialogNameEquals(edited, shown.first) &&
                  Context().form->GetEditedText() == shown.second;
         });
}

std::optional<CommandState> NamedObjectsPage::GetCommandState(int32_t command) {
  if (command != kUndoDesignCommand || !IsUntouchedTextOpen()) return {};
  return GetUndoState(gDesignHistory);
}

bool NamedObjectsPage::DoPageCommand(int32_t command) {
  // The qualified call asks this class alone, so an override in a derived page doesn't decide
  // here. The entry is dropped before Undo, so that its text isn't stored after the object has
  // changed or gone.
  if (!NamedObjectsPage::GetCommandState(command)) return false;
  DropTyping();
  gDesignHistory.Undo();
  return true;
}

// The open entry is read from the form, because its variable need not have the typed text yet; the
// others are read from their variables.
std::vector<NamedObjectsPage::TypedText> NamedObjectsPage::UnsavedTexts() {
  std::vector<TypedText> texts;
  if (!Context().form) return texts;
  const PStr<31> edited = Context().form->GetEditedVariable();
  for (const auto& [variable, shown] : fShownTexts) {
    const std::string now = DialogNameEquals(edited, variable)
                                ? std::string(Context().form->GetEditedText())
                                : std::string(GetDialogTextVariable(Context(), variable).View());
    if (now != shown) texts.push_back({variable, now, shown});
  }
  return texts;
}

std::string NamedObjectsPage::GetUnsavedText() {
  std::string texts;
  for (const TypedText& typed : UnsavedTexts()) texts += typed.text + "\r";
  return texts;
}

ToolKitWindow::ShowAgain NamedObjectsPage::TakeUnsaved() {
  std::vector<TypedText> texts = UnsavedTexts();
  if (texts.empty()) return {};
  // The id and texts are copied into the function, which therefore doesn't need this page any
  // more. The cast is unchecked: it has to be called with a page derived from NamedObjectsPage.
  return [id = fSelected, texts = std::move(texts)](ToolKitWindow& page) {
    static_cast<NamedObjectsPage&>(page).TypeAgain(id, texts);
  };
}

// As if the user did it. What he leaves is stored, and Escape gives up the last one.
void NamedObjectsPage::TypeAgain(int32_t id, const std::vector<TypedText>& texts) {
  SelectObject(id);
  if (fSelected != id) return;  // it is gone
  for (const TypedText& typed : texts) {
    GotoDialogObject(Context(), typed.variable);
    // Everything is selected, so that the typed text replaces the stored one instead of being
    // added to it.
    SetDialogTextSelection(Context(), 0, INT16_MAX);
    Context().form->InsertText(typed.text);
    // This restores what the user had seen when he typed. MayReplace then finds a difference if
    // somebody has stored another text meanwhile, and asks.
    fShownTexts[typed.variable] = typed.before;  // others may have stored another one since
  }
  ShowSelection();
  ShowReason(TextOf(kNotStoredWhenLostText));
}

// It stands in its field first, which is what is kept when the server is lost.
bool NamedObjectsPage::TypeName(PView name) {
  SetDialogTextVariable(Context(), fParts.name, name);
  return TakeName();
}

bool NamedObjectsPage::Take(PView variable) {
  if (fGivesUp) return true;
  fIsTaken = DialogNameEquals(variable, fParts.name) ? TakeName() : TakeTyped(variable);
  return *fIsTaken;
}

bool NamedObjectsPage::TakeTyped(PView variable) {
  const PageObject* selected = GetSelected();
  // The list itself has no text to take, but a refused entry still keeps FinishTyping from
  // succeeding.
  if (!selected || DialogNameEquals(variable, fParts.list)) return fRefused.empty();
  if (!HasRight()) return ShowDetails(selected), false;
  // A copy, because a Refill during TakeDetail replaces fObjects and would leave the pointer
  // dangling.
  const PageObject object = *selected;  // the list follows the change
  // An earlier refusal of a detail is lifted before the new attempt. A refused name stays: the
  // detail is still offered to TakeDetail, but the answer is false until the name is mended.
  if (fRefused != fParts.name) fRefused.clear();
  if (!TakeDetail(object, variable) || !fRefused.empty()) return false;
  // Only this notice is cleared. Other reasons stay, since TakeDetail may just have shown one.
  if (GetDialogTextVariable(Context(), kReason).View() == TextOf(kNotStoredWhenLostText))
    ShowReason({});
  NoteTaken(variable);
  return true;
}

// The entry may stay open, and shows the next object's text then.
void NamedObjectsPage::NoteTaken(PView variable) {
  // Only a known variable is updated; adding others would make UnsavedTexts watch entries that the
  // page never filled.
  const auto shown = fShownTexts.find(std::string(variable));
  if (shown != fShownTexts.end()) shown->second = GetDialogTextVariable(Context(), variable).View();
}

std::string NamedObjectsPage::FaultOfName(PView name, int32_t id) const {
  if (name.empty()) return TextOf(kEnterNameText);
  if (name.size() > fParts.longestName)
    return std::string(
        FormatIndexedString(kToolkitNameTooLongText, {static_cast<int32_t>(fParts.longestName)})
            .View());
  // The object's own id is left out, so that a new spelling that counts as equal to its old name
  // isn't a duplicate of itself.
  const bool isTaken = std::ranges::any_of(fObjects, [&](const PageObject& other) {
    return other.id != id && AreTextsEqual(other.name.View(), name);
  });
  return isTaken ? TextOf(kToolkitNameTakenText) : std::string();
}

bool NamedObjectsPage::TakeName() {
  const PageObject* selected = GetSelected();
  if (!selected) return true;
  const PStr<255> name = GetDialogTextVariable(Context(), fParts.name);
  const PageObject object = *selected;
  // An unchanged name passes without a check of rights or a request, which also lifts an earlier
  // refusal when the user types the old name again.
  const bool isSame = name.View() == object.name.View();
  std::string fault = isSame ? std::string() : FaultOfName(name, object.id);
  if (!isSame && !HasRight()) fault = TextOf(kMayNotDesignText);
  if (!fault.empty()) return Refuse(fParts.name, fault);
  if (fRefused == fParts.name) fRefused.clear();
  ShowReason({});
  // RenameObject may give the object another id. fSelected takes it before Refill, which would
  // otherwise believe the object gone and select a neighbour.
  int32_t id = object.id;
  if (!isSame && !RenameObject(object, name, id)) return Refuse(fParts.name, {});
  fSelected = id;
  if (!isSame) Refill();
  NoteTaken(fParts.name);
  return true;
}

// --- What he does ---

PStr<80> NamedObjectsPage::FreeName(std::string_view beginning, bool isNumbered) const {
  std::unordered_set<std::string> taken;
  for (const PageObject& object : fObjects) taken.insert(TextKey(object.name.View()));
  // Numbered names begin with "Tip 1"; the others try the bare "Tip copy" first and go on with
  // "Tip copy 2".
  for (int number = 1;; ++number) {
    const bool endsWithNumber = isNumbered || number > 1;
    const std::string end = endsWithNumber ? ' ' + std::to_string(number) : std::string();
    // The beginning is shortened, never the number: with a limit of 15, " 12" leaves 12 bytes for
    // it. The limit must not be smaller than the ending, as the subtraction is unsigned.
    const std::string name =
        std::string(beginning.substr(0, fParts.longestName - end.size())) + end;
    if (!taken.contains(TextKey(name))) return name;
  }
}

// `like` must not point into fObjects, which is replaced by Refill before the name is read;
// HandleHit passes a copy.
void NamedObjectsPage::Make(const PageObject* like) {
  if (!FinishTyping() || !HasRight()) return;
  // Somebody may have taken the next name just now. The reply tells of the structure, too.
  RefreshPasswordTableIfStale(true);
  Refill();
  PStr<80> name;
  if (like) {
    const std::string copy = ' ' + TextOf(kBehindCopyText);
    std::string_view source = like->name.View();
    // The copy of a copy begins again with the first name: if the word is "copy", "Tip copy 2"
    // gives "Tip", not "Tip copy 2 copy". Without a match, find gives npos and the whole name
    // stays.
    source = source.substr(0, source.find(copy));
    constexpr size_t kRoomForNumber = 4;
    // Four bytes hold a space and three digits. With a limit of 31 and " copy", 22 bytes of the
    // source remain, so FreeName can add up to " 999" without cutting the word.
    const size_t room = fParts.longestName - copy.size() - kRoomForNumber;
    name = FreeName(std::string(source.substr(0, room)) + copy, false);
  } else {
    name = FreeName(TextOf(fParts.nameOfNew), true);
  }
  int32_t id = 0;
  if (!MakeObject(name, like, id)) return;
  // Set before Refill, so that the new object is kept as the selection and its details are shown.
  fSelected = id;
  Refill();
  // Selected once more without kStay, because SelectRow in Refill leaves the list scrolled where
  // it was.
  if (HListItem* row = HListFindItemByID(fList, id)) HListSelectItem(fList, *row);
  SetDialogNumVariable(Context(), fParts.list, AddrToRef(&fList));
  if (!fParts.opensName) return;
  GotoDialogObject(Context(), fParts.name);
  SetDialogTextSelection(Context(), 0, INT16_MAX);  // also when it was open already
}

void NamedObjectsPage::Delete() {
  const PageObject* selected = GetSelected();
  if (!selected || selected->isFixed || selected->isLasting || !HasRight()) return;
  // A copy, as fObjects may be replaced before DeleteObject has finished with it.
  const PageObject object = *selected;
  // What is open in the details belongs to it, and Undo shall mean the page.
  if (!DropTyping()) GotoDialogObject(Context(), fParts.list);
  if (DeleteObject(object)) Refill();
}

int32_t NamedObjectsPage::HandleHit(DialogHit& hit) {
  if (!hit.ended) {
    if (IsHitObject(kNew)) Make(nullptr);
    // The typing is finished before the object is read, so the copy gets its name from what was
    // just typed.
    if (IsHitObject(kDuplicate) && FinishTyping() && GetSelected()) {  // under its new name
      const PageObject like = *GetSelected();
      Make(&like);
    }
    if (IsHitObject(kDelete)) Delete();
  }
  return ToolKitWindow::HandleHit(hit);
}

void NamedObjectsPage::HandleDialogEvent(PView object, int32_t event) {
  ToolKitWindow::HandleDialogEvent(object, event);
  if (event == kEventBeforeKey && Context().event) return PressKey(object, *Context().event);
  if (DialogNameEquals(object, fParts.list)) {
    const HListItem* row = HListGetSelectedItem(fList);
    if (event == kEventDoubleClick) GotoDialogObject(Context(), fParts.name);
    // A selection that the page has set itself has the same id as fSelected and needs no work.
    if (event != kEventSelectionChange || !row || row->id == fSelected) return;
    if (!fRefused.empty()) {  // it is still to be mended
      SelectRow(fSelected);
      return GotoDialogObject(Context(), fRefused);
    }
    fSelected = row->id;
    ShowReason({});
    ShowSelection();
  } else if (!object.empty() && (event == kEventDataChange || event == kEventClick)) {
    Take(object);
  }
}

void NamedObjectsPage::PressKey(PView object, const EventRecord& event) {
  constexpr uint8_t kF2 = 0x78;
  const auto key = static_cast<uint8_t>(event.message);
  // The function keys share one character, so the key code in the second byte of the message tells
  // them apart: 0x78 there is F2.
  const bool isF2 = key == kFunctionKeyCharacter && static_cast<uint8_t>(event.message >> 8) == kF2;
  if (DialogNameEquals(object, fParts.list)) {
    if (key == kReturnCharacter || key == kEnterCharacter || isF2)
      GotoDialogObject(Context(), fParts.name);
    if (key == kBackspaceCharacter || key == kForwardDeleteCharacter) Delete();
  }
}

}  // namespace zv
