// The toolkit: one window with a page for each kind of thing that all forms of a database share.
// Only one page is open at a time in the program. In the design environment it stands beside the
// other windows; methods show the pages of users and groups as a dialog.
//
// A page is a form of its own. It stores what the user does at once, and has neither Save nor OK.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "shell/dialog_class.h"
#include "toolbox/controls/menus/command_menu.h"

namespace zv {

enum ToolKitPage : int16_t {
  kNoPage = -1,
  kLastPage = 0,  // that was shown last
  kUsersPage = 1,
  kGroupsPage = 2,
  kMenusPage = 3,
  kPicturesPage = 4,
  kTipsPage = 5,
  kListsPage = 6,
  kStylesPage = 7,
  kFormatsPage = 8,
  kListEditor = 20,  // no page: a window of its own
};

class ToolKitWindow : public ADialZv {
 public:
  ~ToolKitWindow() override;

  const int16_t page;
  WindowRef GetWindow() { return Context().form ? Context().form->GetWindow() : nullptr; }

  // What is being typed or drawn is stored. False: it can't be, and the user sees why.
  [[nodiscard]] virtual bool FinishTyping() { return true; }
  // False: nothing was being typed.
  virtual bool GiveUpTyping() { return false; }
  // What was typed and isn't stored yet.
  virtual std::string GetUnsavedText() { return {}; }
  // When the page has to go before it can store what was done: shows that again on such a page.
  using ShowAgain = std::function<void(ToolKitWindow&)>;
  virtual ShowAgain TakeUnsaved() { return {}; }  // null: there is nothing
  // What the page has of the Edit menu, such as a drawing's own steps.
  virtual std::optional<CommandState> GetCommandState(int32_t /*command*/) { return {}; }
  virtual bool DoPageCommand(int32_t /*command*/) { return false; }
  virtual void SelectObject(int32_t /*id*/) {}
  virtual void MakeNew() {}  // as its button does
  // The structure or the users may have changed.
  virtual void Follow() {}

  // In the design environment, beside the other windows. False: the caller deletes it.
  [[nodiscard]] bool OpenAsDocument();

 protected:
  ToolKitWindow(int16_t itsPage, const char* form);

  // Subclasses call these, too.
  void InitObjects() override;
  int32_t HandleHit(DialogHit& hit) override;
  void HandleDialogEvent(PView object, int32_t event) override;
  void DoCommand(int16_t menu, int16_t item, uint16_t modifiers) override;
  Rect GetDefaultRect() override { return fPlace; }

 private:
  friend int16_t OpenToolKitPage(int16_t page, int16_t selected);
  friend void OpenToolKitDialog(int16_t page);
  class Document;

  std::unique_ptr<Document> fDocument;  // in the design environment
  Rect fPlace{};                        // that the page before it had
  int16_t fNextPage = kNoPage;          // that a dialog is left for
};

// In the design process. `selected`: the object that is shown, by its number; 0: none in
// particular. Answers the page, or kNoPage when it could not open, which the user knows.
int16_t OpenToolKitPage(int16_t page, int16_t selected = 0);
void MakeOnToolKitPage(int16_t page);  // a new object, whose name the user then types
// For methods and other dialogs: until the user closes the page, and those that he went to from it.
void OpenToolKitDialog(int16_t page);
// Choice lists in a window of their own, beside any page. 0: none in particular.
void OpenChoiceListEditor(int16_t list);

ToolKitWindow* FindToolKitWindow(int16_t page);  // null: it isn't open

// What opens in its place while the option and command keys are held.
struct ToolKitHost {
  void (*OpenCodePages)() = [] {};
};
inline constinit ToolKitHost gToolKitHost;

void InstallToolKit();

}  // namespace zv
