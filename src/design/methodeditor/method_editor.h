// The window in which one method is written: its tool bar, its text, and the lists below that.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "data/pseudores/edit_lock.h"
#include "design/common/design_document.h"
#include "design/methodeditor/caret_moves.h"
#include "design/methodeditor/editor_area.h"
#include "design/methodeditor/side_lists.h"
#include "design/methodeditor/unsaved_methods.h"
#include "lang/tokens/code_bytes.h"
#include "shell/dialog_class.h"
#include "shell/printing/document_print_session.h"
#include "toolbox/core/text_id.h"

namespace zv {

int16_t FindMethodCalled(PView name);  // of the project, by its code; 0: there is none

class MethodEditor final : public ADialZv,
                           public DesignDocument,
                           private EditorHost,
                           private MethodView {
 public:
  MethodEditor(int16_t code, const DesignOwner& owner);
  ~MethodEditor() override;

  // False: there is nothing that could be shown, which the user knows.
  bool Load();
  void ShowTitle();
  void ShowUnsaved(UnsavedMethod unsaved);  // as a step
  std::optional<UnsavedMethod> GetUnsaved();
  void SettingsChanged();  // how methods look, what the editor does
  void ListsChanged();     // the structure, or the macros
  void Idle();

  // --- The document ---

  WindowRef GetWindow() override { return Context().form ? Context().form->GetWindow() : nullptr; }
  bool IsChanged() override { return fUnsaved || (fMethod.isEditable && fMethod.IsChanged()); }
  bool Save() override;
  bool Close(bool saves) override;
  bool DoCommand(int32_t command) override;
  std::optional<CommandState> GetCommandState(int32_t command) override;
  bool TakeShortcut(const EventRecord& key) override;
  PStr<255> GetSelectedText() override { return PStr<255>(fMethod.GetSelectedText()); }
  void RenameCalls(PView before, PView now) override;
  void Reveal(const ObjectPlace& place) override;
  std::string GetBytes() override;
  std::string GetUnsavedText() override;
  void KeepUnsaved() override;
  void StoredObjectChanged(ResourceChange change) override;

  // --- The dialog ---

  VPlugIn* NewAreaObject(const VString&, const AreaPlace& place) override {
    return new ME_PlugIn(place, fMethod, this, this);
  }

 private:
  struct Command;
  static const Command kCommands[];
  static constexpr int16_t kZoomableDocument = 8;

  Rect GetDefaultRect() override;
  void BeforeOpen() override;
  void InitObjects() override;
  int32_t HandleHit(DialogHit& hit) override;
  void HandleDialogEvent(PView object, int32_t event) override;
  void DoCommand(int16_t menu, int16_t item, uint16_t) override;

  // What the text asks for.
  CommandTarget* Commands() override { return this; }
  void CheckMethod() override;
  void OpenCalled() override;
  void ShowHelpOn(int16_t command) override;
  void LeaveText() override;
  void InsertMacro(const TextRange& range, int32_t macro) override;
  void InsertItem(TextPlace place, const DesignItem& item, bool plainly) override;

  void TextChanged(int32_t, int32_t, bool) override {}
  void SelectionChanged() override;

  ME_PlugIn* Area() { return static_cast<ME_PlugIn*>(GetArea("editor")); }
  PStr<31> Name() const;          // of a method of the project; else empty
  PStr<255> NameOnPaper() const;  // "[Invoices]Statement.vTotal"

  // --- What is stored ---
  bool TakeLock();
  std::optional<TextId> FindConflict(const std::string& bytes);
  bool StoreAsNewMethod(TextId question, std::string_view text);
  std::string ForProject(const std::string& bytes) const;
  std::string Pack(std::vector<OwnedHandle>& code);
  bool Store(const std::string& bytes, std::span<const OwnedHandle> lines);
  bool BringBackUnsaved();
  void Revert();
  void RetryLock();
  void FollowOwner();
  void KeepPlace();

  // --- Break points ---
  int32_t BreakPointAt(int32_t line) override;
  void ClickBreakPoint(int32_t line, const VClic& click) override;
  void FollowBreakPoints();
  void FollowSize();

  // --- What the user sees ---
  void ShowState();
  void ShowTools();
  void ShowClipboards();
  void ShowMessage(const std::string& text);
  std::string FaultOf(int32_t line) const;
  std::string WhyReadOnly() const;

  // --- What he does ---
  void GoToText();
  void PressTool(PView object);
  void DescribeTool(PView object);
  void PressClipboard(int32_t number, bool stores);
  void PopUpMacros();
  void PopUpCopiedTexts();
  void InsertCopiedText(int16_t item);
  void SearchForField();
  void ShowSearches();
  void Find();
  void Replace();
  void FindAgain(CaretWay way);
  void GoToLine();
  void SelectEnclosing();
  void SwitchLineNumbers();
  void Print();
  void PageSetup();
  void Run();
  bool IsForSearchField(int32_t command);
  std::string Proposal() const;
  std::string CalledName() const;

  PStr<255> fTitle;  // empty: it follows the name
  std::unique_ptr<EditLock> fLock;
  int16_t fOwner = 0;        // as it was last seen
  std::string fStoredBytes;  // as this window knows them
  PStr<255> fShownName;
  std::optional<UnsavedMethod> fUnsaved;  // while somebody else edits the method
  StoredCode fStored;                     // all but the lines
  ME_Document fMethod;
  std::vector<int32_t> fBreakPoints;  // ids or 0, by the lines as they are stored
  uint32_t fSeenBreakPoints = UINT32_MAX;
  std::pair<int, int> fSize;                // of the window, as its objects are laid out
  std::map<std::string, Rect> fToolPlaces;  // where they were designed, by their names
  Rect fPlace{};                            // of the window, as it is stored for this user
  SideLists fLists;
  std::unique_ptr<VPrintSession> fPrinting;
  std::string fShownMessage;
  std::optional<std::string> fMessageBefore;  // while a tool under the mouse is described
  std::optional<int32_t> fTypedLine;          // that the user is in
  TextRange fSeenSelection;
  bool fIsSaving = false, fIsOpen = false;
  uint32_t fStyles = 0;                 // gMethodStyleChanges when it was drawn
  std::vector<ME_Selection> fEnclosed;  // by the selection, one by the other
  ME_Selection fEnclosing;              // the last of them
};

}  // namespace zv
