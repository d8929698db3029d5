// How the window of a method reads and stores it, beside other clients that do the same.
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/design_change.h"
#include "design/common/stored_methods.h"
#include "design/debugger/breaks/break_manager.h"
#include "design/debugger/breaks/followed_lines.h"
#include "design/methodeditor/edit_commands.h"
#include "design/methodeditor/method_editor.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/tokens/home_fields.h"
#include "lang/tokens/method_line.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "resources/design/method_editor.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

std::string StoredBytes(int16_t code) {
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle stored = GetPseudoResource(kCodeType, code);
  return stored ? std::string(BytesOfHandle(stored)) : std::string();
}

}  // namespace

// Anew also before it is stored: who was disconnected meanwhile has lost his right. False: somebody
// else edits it, or it is gone.
bool MethodEditor::TakeLock() {
  const StPseudoResFile structure(StructurePseudoResFile());
  fLock = std::make_unique<EditLock>(kCodeType, id);
  return fLock->IsHeld();
}

bool MethodEditor::Load() {
  const bool isLocked = TakeLock();
  const LoadedMethod loaded = LoadMethodCode(id);
  if (!loaded.code) {
    constexpr int16_t kCantBeRead = 15;
    ShowErrorText(kCantBeRead, loaded.error);
    return false;
  }
  fStoredBytes = isLocked ? std::string(BytesOfHandle(fLock->Resource())) : std::string();
  fStored.editorWindow = loaded.code->editorWindow;
  fStored.isFlowchart = loaded.code->isFlowchart;
  fMethod.isEditable = isLocked && !fStored.isFlowchart;
  fMethod.SetCode(*loaded.code);
  if (const std::optional<MethodRecord> method = FindMethodRecord(id)) fOwner = method->owner;
  return true;
}

// What others have stored while the connection was away stays, unless the user decides against it.
// Then, and when the method is gone or others edit it, his text can become a new one: answers how
// he is asked. Nothing: it may be written.
std::optional<TextId> MethodEditor::FindConflict(const std::string& bytes) {
  if (fLock->IsHeldByOther()) {
    ShowAlreadyEditedAlert(kCodeType, id);
    return kAskStoreAsNewMethodText;
  }
  if (!fLock->IsHeld()) return kAskStoreDeletedMethodText;
  const std::string_view stored = BytesOfHandle(fLock->Resource());
  if (stored == fStoredBytes || stored == bytes || stored == ForProject(fStoredBytes)) return {};
  if (AlertDanger(GetWindow(), kAskWriteOverMethodText)) return {};
  return kAskStoreAsNewMethodText;
}

// Under the next name that is free. The window then shows that method.
bool MethodEditor::StoreAsNewMethod(TextId question, std::string_view text) {
  int16_t code = 0;
  if (!AlertFormat(GetWindow(), question) ||
      !CreateMethodFromText(FindNameForLost(fShownName), WithoutHome(text, fMethod.Home()), code))
    return false;
  fUnsaved.reset();
  id = code;
  fTitle = {};
  fMethod.SetHome({});
  const ME_Selection selection = fMethod.GetWholeSelection();
  if (!Load()) return false;
  fMethod.Select(selection);
  ShowTitle();
  ShowMessage({});
  ShowState();
  return true;
}

// The project keeps methods whose object is deleted while their window is open.
std::string MethodEditor::ForProject(const std::string& bytes) const {
  if (!FindMethodRecord(id)) return bytes;
  return WithHomeTable(DefinitionOfHome(fMethod.Home()), bytes);
}

// Empty: it is too long.
std::string MethodEditor::Pack(std::vector<OwnedHandle>& code) {
  std::optional<std::vector<OwnedHandle>> lines = fMethod.GetCode();
  if (!lines) return {};
  std::string bytes;
  fStored.lines = std::move(*lines);
  const bool isPacked = PackMethodCode(fStored, bytes);
  code = std::exchange(fStored.lines, {});
  return isPacked ? ForProject(bytes) : std::string();
}

std::string MethodEditor::GetBytes() {
  std::vector<OwnedHandle> code;
  return fUnsaved ? std::string() : Pack(code);
}

bool MethodEditor::Save() {
  if (fUnsaved && !BringBackUnsaved()) return false;
  if (!IsChanged()) return true;
  fIsSaving = true;
  std::ignore = TakeLock();  // the news of a deleted object comes with it
  std::vector<OwnedHandle> stored;
  std::string bytes = Pack(stored);
  const OSErr refusal = fLock->Refusal(0);
  if (bytes.empty() || refusal) {
    fIsSaving = false;
    if (refusal) return DesignChange("", nullptr).Finish(refusal);  // which tells the user
    Alert(TextOf(kMethodTooLongText));
    return false;
  }
  const std::optional<TextId> conflict = FindConflict(bytes);
  const bool isStored =
      conflict ? StoreAsNewMethod(*conflict, fMethod.GetText(fMethod.All())) : Store(bytes, stored);
  fIsSaving = false;
  if (!isStored || conflict) return isStored;
  fStoredBytes = std::move(bytes);
  BreakManager().MoveBreakPoints(id, fMethod.MovedLines());
  NoteFollowedMethod(id);
  fMethod.MarkSaved();
  FollowBreakPoints();
  return true;
}

bool MethodEditor::Store(const std::string& bytes, std::span<const OwnedHandle> lines) {
  DesignChange change("", nullptr);
  OSErr error = change.Write(kCodeType, id, bytes);
  const std::optional<MethodRecord> method = FindMethodRecord(id);
  if (error == 0 && method && method->IsService()) error = PublishArguments(change, id, lines);
  return change.Finish(error);
}

// What can't be saved doesn't keep the window open, if the user says so.
bool MethodEditor::Close(bool saves) {
  if (saves && !Save() && !AlertDanger(GetWindow(), kAskCloseUnsavedMethodText)) return false;
  fUnsaved.reset();
  fMethod.MarkSaved();
  CloseAlone();
  return true;
}

// The news of its own changes comes late, too.
void MethodEditor::StoredObjectChanged(ResourceChange) {
  if (fIsSaving || (fMethod.isEditable && fMethod.IsChanged())) return;
  std::string bytes = StoredBytes(id);
  if (bytes == fStoredBytes) return;
  const LoadedMethod loaded = LoadMethodCode(id);
  if (!loaded.code && loaded.error != kPseudoResNotFound) return;  // it stays as it was read
  if (!loaded.code) return ShowMessage(TextOf(kMethodIsDeletedText));
  fStoredBytes = std::move(bytes);
  const ME_Selection selection = fMethod.GetWholeSelection();
  fMethod.SetCode(*loaded.code);
  fMethod.Select(selection);
  ShowMessage({});
  ShowState();
}

void MethodEditor::Revert() {
  if (ConfirmDialog(GetWindow())) {
    fUnsaved.reset();
    std::ignore = Load();
  }
  ShowState();
}

// --- What a lost server didn't take ---

// Saving it asks first when somebody else has changed the method since.
void MethodEditor::ShowUnsaved(UnsavedMethod unsaved) {
  if (!fMethod.isEditable) {
    fUnsaved = std::move(unsaved);
    return ShowState();
  }
  fStoredBytes = std::move(unsaved.stored);
  InsertText(fMethod, fMethod.All(), unsaved.text, "Typing");
  fMethod.LeaveLine();
  ShowMessage(TextOf(kMethodTextKeptText));
}

// While somebody else edits the method, the text can only become a new one.
bool MethodEditor::BringBackUnsaved() {
  RetryLock();
  return !fUnsaved || StoreAsNewMethod(kAskStoreAsNewMethodText, std::string(fUnsaved->text));
}

// Somebody else may be done with it.
void MethodEditor::RetryLock() {
  const ME_Selection selection = fMethod.GetWholeSelection();
  if (!Load()) return;
  fMethod.Select(selection);
  if (fLock->IsHeldByOther()) ShowAlreadyEditedAlert(kCodeType, id);
  ShowMessage({});
  ShowState();
  if (fUnsaved && fMethod.isEditable) ShowUnsaved(*std::exchange(fUnsaved, {}));
}

// Who isn't in the group that it was given to can only read it. Text that isn't stored yet stays
// his, also when he takes it back for a moment: saving offers to make a new method of it.
void MethodEditor::FollowOwner() {
  const std::optional<MethodRecord> method = FindMethodRecord(id);
  if (!method || std::exchange(fOwner, method->owner) == method->owner) return;
  if (fMethod.isEditable) {
    ShowMessage(TakeLock() ? std::string() : WhyReadOnly());
    fMethod.isEditable = fMethod.IsChanged() || !fLock->IsHeldByOther();
  }
  ShowState();
}

std::optional<UnsavedMethod> MethodEditor::GetUnsaved() {
  if (fUnsaved || !IsChanged()) return fUnsaved;
  return UnsavedMethod{id, fShownName, fStoredBytes, fMethod.GetText(fMethod.All()),
                       fMethod.Home()};
}

std::string MethodEditor::GetUnsavedText() {
  const std::optional<UnsavedMethod> unsaved = GetUnsaved();
  return unsaved ? unsaved->text + '\r' : std::string();
}

void MethodEditor::KeepUnsaved() {
  if (auto unsaved = GetUnsaved()) KeepUnsavedMethod(std::move(*unsaved));
}

void MethodEditor::RenameCalls(PView before, PView now) {
  fMethod.LeaveLine();
  zv::RenameCalls(fMethod, before, now);
  StoredCode stored;
  if (UnpackMethodCode(fStoredBytes, stored) != 0) return;
  for (const OwnedHandle& line : stored.lines) RenameCallsInLine(line.get(), before, now);
  std::string bytes;
  if (PackMethodCode(stored, bytes)) fStoredBytes = std::move(bytes);
}

}  // namespace zv
