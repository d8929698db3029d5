// What most pages of the toolkit are: names at the left, details of the selected one at the right.
// A page says what there is, and adds its details:
//
//   class TipsPage final : public NamedObjectsPage {
//     std::vector<PageObject> ListObjects() override { … }
//     …
//   };
//
// Names are typed in a field above the details. One that can't be taken stays open, with the reason
// below it, until the user has mended it or given up with Escape.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "design/common/design_drag.h"
#include "design/toolkit/toolkit_window.h"
#include "toolbox/core/text_id.h"
#include "toolbox/views/lists/list_model.h"

namespace zv {

struct PageObject {
  int32_t id = 0;
  PStr<80> name;
  bool isFixed = false;    // can't be changed
  bool isLasting = false;  // can't be deleted

  bool operator==(const PageObject& other) const {
    return id == other.id && name.View() == other.name.View() && isFixed == other.isFixed &&
           isLasting == other.isLasting;
  }
};

class NamedObjectsPage : public ToolKitWindow, private DesignRows {
 public:
  bool FinishTyping() override;
  bool GiveUpTyping() override;
  std::string GetUnsavedText() override;
  ShowAgain TakeUnsaved() override;
  // Undo, while an entry is open in which nothing was typed: a new object goes again.
  std::optional<CommandState> GetCommandState(int32_t command) override;
  bool DoPageCommand(int32_t command) override;
  void SelectObject(int32_t id) override;
  void MakeNew() override { Make(nullptr); }
  void Follow() override;

 protected:
  struct Parts {
    int16_t page;
    const char *form, *list, *name;  // its objects
    size_t longestName;
    TextId nameOfNew;                     // a number follows
    bool opensName = true;                // of a new one, to be typed over
    DesignKind kind = DesignKind::kNone;  // as which they are dragged into forms and methods
  };
  explicit NamedObjectsPage(const Parts& parts);

  // --- What a page answers. Whatever fails has told the user why. ---

  virtual std::vector<PageObject> ListObjects() = 0;
  // `like`: the new one begins as its copy; null: as usual.
  virtual bool MakeObject(PView name, const PageObject* like, int32_t& id) = 0;
  virtual bool RenameObject(const PageObject& object, PView name, int32_t& id) = 0;
  virtual bool DeleteObject(const PageObject& object) = 0;
  virtual void ShowDetails(const PageObject* object) = 0;  // null: none is selected
  // The user has left an entry, or used a button or menu. False: the text can't be taken.
  virtual bool TakeDetail(const PageObject& /*object*/, PView /*variable*/) { return true; }
  // Whether something else than the structure has changed.
  virtual bool HasNews() { return false; }

  // How the list looks, and each of its rows.
  virtual void PrepareList(HList&) {}
  virtual void PrepareRow(HListItem&) {}

  // --- For them ---

  const PageObject* GetSelected() const;  // null: none
  // But for what the user is typing at the moment.
  void ShowText(PView variable, PView text);
  // The same of an entry that offers choices.
  void ShowChoice(PView variable, PView text, const std::vector<std::string>& choices);
  bool IsTyped(PView variable);       // the user has made something else of what was shown
  void ShowReason(PView reason);      // below the name
  void DropTypingFor(PView deleted);  // which the user is told, if there was any
  // Before a typed text is stored. False: somebody else has stored another one since it was opened,
  // and the user leaves that, which the entry shows then; or has deleted the object, as is told.
  bool MayReplace(PView variable, const std::function<std::string()>& readStored);
  // What was typed there can't be taken. It stays open, and its object selected, until the user has
  // mended it or given up. Answers false.
  bool Refuse(PView variable, PView reason);
  void Refill();              // after a change; the selection stays
  void ShowListAnew();        // when it looks different now
  void ReturnTo(int32_t id);  // whose changes can't be left
  // As if the user did it. False: it can't be taken, and stands there with the reason.
  [[nodiscard]] bool TypeName(PView name);
  // Asks before something goes that is used; its number or name then means nothing there.
  bool MayDelete(const PageObject& object, int32_t forms, int32_t fields = 0);
  // The right to design may be taken away while the page is open, which the user is told.
  bool HasRight();

  void InitObjects() override;
  // What the buttons do. `like`: see MakeObject.
  void Make(const PageObject* like);
  void Delete();

  int32_t HandleHit(DialogHit& hit) override;
  void HandleDialogEvent(PView object, int32_t event) override;
  bool TakeItem(const HList& /*list*/, HListItem& /*row*/, const DesignItem& /*item*/,
                bool /*isDropped*/) override {
    return false;
  }

 private:
  DesignItem ItemOfRow(const HList& list, const HListItem& row) override;
  std::string FaultOfName(PView name, int32_t id) const;  // empty: it can be taken
  PStr<80> FreeName(std::string_view beginning, bool isNumbered) const;
  bool Take(PView variable);
  bool TakeTyped(PView variable);
  struct TypedText {
    std::string variable, text, before;
  };
  std::vector<TypedText> UnsavedTexts();
  void TypeAgain(int32_t id, const std::vector<TypedText>& texts);
  bool TakeName();
  bool IsUntouchedTextOpen();
  bool MayShow(PView variable, PView text);
  bool DropTyping();  // false: there was none
  void NoteTaken(PView variable);
  void ShowSelection();
  void SelectRow(int32_t id);
  void PressKey(PView object, const EventRecord& event);

  const Parts fParts;
  HList fList;
  std::vector<PageObject> fObjects;
  int32_t fSelected = 0;                           // 0: none
  bool fGivesUp = false;                           // what is being typed
  std::string fRefused;                            // the entry whose text can't be taken
  std::optional<bool> fIsTaken;                    // the last entry, since FinishTyping began
  std::map<std::string, std::string> fShownTexts;  // by variables
  uint32_t fSeenChanges = 0;
};

}  // namespace zv
