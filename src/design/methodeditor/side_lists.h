// The lists below the text of a method: what the database is made of, and the macros. The user
// chooses what each shows, from the menu of its title.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "design/common/design_lists.h"
#include "shell/dialogs.h"

namespace zv {

class VFormContext;

class SideLists {
 public:
  static constexpr size_t kMost = 8;

  // `home`: the table whose method is written; none: it is the project's.
  SideLists(DialogContext& dialog, TableDefinition home) : fDialog(dialog), fHome(home) {}
  ~SideLists();
  SideLists(const SideLists&) = delete;
  SideLists& operator=(const SideLists&) = delete;

  void Open();    // as the user has kept them, when the dialog has its window
  void Layout();  // after that has another size
  bool AreShown() const { return fAreShown; }
  void Show(bool shows);
  void KeepLayout();  // for all windows that open from now on
  void Refresh();     // the structure or the macros have changed

  // Titles and lines between lists. False: the event is about something else.
  bool HandleEvent(PView object, int32_t event);
  // That is selected in one of the lists; null: nothing, or the object is none of them.
  const DesignItem* SelectedIn(PView object) const;
  static constexpr char kFirstList[] = "me_lh_liste1";

  VFormContext* Form() const { return fForm; }  // of the window

 private:
  // As they are stored.
  struct Pane {
    uint8_t kind = 0;       // the item of the menu that stands for it
    int32_t parameter = 0;  // a table, or a plug-in
    PStr<255> name;         // of the plug-in
    float share = 0;        // of the width, in percent
  };

  bool ReadLayout();
  void SetUsualLayout();
  void ShowPane(size_t pane);
  void ShowPanes();
  void AddPane();
  void RemovePane(size_t pane);
  void ChoosePane(size_t pane);
  PStr<255> TitleOf(const Pane& pane) const;
  Counted<DesignList> ListOf(const Pane& pane) const;
  void TakeShares();

  void Move(PView object, const Rect& place) const;

  DialogContext& fDialog;
  VFormContext* fForm = nullptr;  // its entry, which can't be asked for while it handles an event
  const TableDefinition fHome;
  bool fAreShown = true;
  int32_t fHeight = 0;  // of all of them; 0: a third of the window
  std::vector<Pane> fPanes;
  std::array<Counted<DesignList>, kMost> fSources;
  std::array<std::unique_ptr<HList>, kMost> fShown;
};

}  // namespace zv
