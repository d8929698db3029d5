/*
 * Lets the user tick which tool bars show, in a dialog with a list of check boxes.
 * InstallToolBarsDialog hooks Choose into gBarChoice. Choose copies the bars into two parallel
 * arrays, which the dialog and its list area share by reference, and copies the ticks back if the
 * dialog was accepted.
 */
#include "toolbox/controls/dialogs/tool_bars_dialog.h"

#include "toolbox/controls/bars/bar_choice.h"
#include "toolbox/controls/dialogs/dialog.h"
#include "toolbox/views/areas/area_view.h"
#include "toolbox/views/cells/array_view.h"

namespace zv {
namespace {

class CheckListArea final : public VPlugIn {
 public:
  CheckListArea(const AreaPlace& place, MessageTarget* dialog, VArrayBoolean& checks,
                VArrayString& texts)
      : VPlugIn(place, dialog), fScroller(new VCheckListScroller(this, 0, 0)) {
    SetContentView(fScroller);
    fScroller->GetList().SetArrays(checks, texts);
    fScroller->GetList().SelectRow(1);
    SetActive(true);
  }

  // A bar by its name; its box is in front of it.
  bool FindPart(PView name, PView, Rect& inWindow) override {
    VCheckList& list = fScroller->GetList();
    for (int32_t row = 1; row <= list.GetRowCount(); ++row) {
      VText text;
      list.GetColumns().back().values->CopyTo(text, row);
      if (std::string_view(ByteView(text)) != name) continue;
      VRect place = list.GetRowRect(row);
      int32_t h, v;
      list.GetOrigin(h, v);
      // The square at the row's left end, with the row's height for both sides: a row 16 high
      // gives a box of 16 by 16.
      VRect(h + place.GetX(), v + place.GetY(), place.GetHeight(), place.GetHeight())
          .ToQDRect(inWindow);
      return true;
    }
    return false;
  }

 private:
  VCheckListScroller* const fScroller;
};

class VToolbarsUserDialog final : public VDialZv {
 public:
  VToolbarsUserDialog(VArrayBoolean& checks, VArrayString& texts)
      : VDialZv(nullptr, "ToolbarsUser"), fChecks(checks), fTexts(texts) {}

  VPlugIn* NewAreaObject(const VString&, const AreaPlace& place) override {
    return new CheckListArea(place, this, fChecks, fTexts);
  }

 private:
  // Both arrays belong to Choose and must outlive the dialog, which edits them in place.
  VArrayBoolean& fChecks;
  VArrayString& fTexts;
};

bool Choose(std::vector<BarChoice>& bars) {
  VArrayBoolean checks;
  VArrayString names;
  for (const BarChoice& bar : bars) {
    checks.AppendBoolean(bar.isShown);
    names.AppendString(VStr<63>(PView(bar.name)));
  }
  // On false the bars keep their old state, as the ticks changed just the copies.
  if (!VToolbarsUserDialog(checks, names).Open()) return false;
  // Bars count from 0 and array elements from 1, so bar 0 reads element 1.
  for (size_t i = 0; i < bars.size(); ++i)
    bars[i].isShown = checks.GetBoolean(static_cast<int32_t>(i) + 1);
  return true;
}

}  // namespace

void InstallToolBarsDialog() { gBarChoice.Run = Choose; }

}  // namespace zv
