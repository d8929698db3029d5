/*
 * Lets the user set the space at a group's line. One number holds the whole choice: two special
 * values for nothing and a page break, else points if positive and a percentage if negative.
 * EditGroupSpacing passes it in, Loaded spreads it over the controls, ObjectHit keeps these in
 * agreement, and Accepted folds them into one number again.
 */
#include "report/builder/builder_commands.h"
#include "report/builder/report_dialogs.h"
#include "toolbox/controls/dialogs/dialog.h"

namespace zv {
namespace {

class CQRBreakSpacingDialog final : public VDialZv {
 public:
  explicit CQRBreakSpacingDialog(int16_t spacing)
      : VDialZv(nullptr, "NQR Break Properties"), fSpacing(spacing) {}

  int32_t GetSpacing() const { return fSpacing; }

 private:
  bool Loaded() override {
    const bool isSpace = fSpacing != kQRNoSpace && !IsPageBreak(static_cast<int16_t>(fSpacing));
    SetLongByName("rDoNothing", fSpacing == kQRNoSpace);
    SetLongByName("rAddSpace", isSpace);
    SetLongByName("rPageBreak", !isSpace && fSpacing != kQRNoSpace);
    // Without space so far, points are chosen beforehand, so that a kind is set if the user then
    // asks for space.
    SetLongByName("qExtraPoints", !isSpace || fSpacing > 0);
    SetLongByName("qPercent", isSpace && fSpacing < 0);
    SetLongByName("vExtraPoints", isSpace && fSpacing > 0 ? fSpacing : 0);
    // Percentages are shown without their sign, and Accepted puts it back: 25 in the field is kept
    // as -25.
    SetLongByName("vPercent", isSpace && fSpacing < 0 ? -fSpacing : 0);
    return true;
  }

  // Whoever types a number, or chooses its kind, wants space.
  void ObjectHit(const VString& object, int16_t) override {
    const bool isPoints = object.EqualsCString("vExtraPoints"),
               isPercent = object.EqualsCString("vPercent");
    if (isPoints || isPercent) {
      SetLongByName("qExtraPoints", isPoints);
      SetLongByName("qPercent", isPercent);
    }
    if (!isPoints && !isPercent && !object.EqualsCString("qExtraPoints") &&
        !object.EqualsCString("qPercent"))
      return;
    // Accepted asks rDoNothing and rPageBreak first; if one stayed on, the number typed would be
    // ignored.
    SetLongByName("rAddSpace", 1);
    SetLongByName("rDoNothing", 0);
    SetLongByName("rPageBreak", 0);
  }

  void Accepted() override {
    if (GetLongByName("rDoNothing"))
      fSpacing = kQRNoSpace;
    else if (GetLongByName("rPageBreak"))
      fSpacing = kQRPageBreak;
    else
      fSpacing = GetLongByName("qExtraPoints") ? GetLongByName("vExtraPoints")
                                               : -GetLongByName("vPercent");
  }

  int32_t fSpacing;
};

}  // namespace

bool EditGroupSpacing(QRArea& area) {
  // The first selected row decides which line is meant.
  const int group = QRLineOfRow(area.report, area.selection.firstRow);
  CQRBreakSpacingDialog dialog(QRAreaGetBreakSpacing(area, group));
  if (!dialog.Open()) return false;
  QRAreaSetBreakSpacing(area, group, dialog.GetSpacing());
  return true;
}

}  // namespace zv
