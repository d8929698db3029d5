/*
 * Shows ready-made looks on the report itself while the user chooses among them. The dialog copies
 * the report when it is built, and a preview begins from that copy, so one look leaves no traces
 * in the next. Closing puts the copy back unless Accepted ran before it.
 */
#include <string>
#include <utility>

#include "platform/draw/fonts.h"
#include "report/builder/builder_commands.h"
#include "report/builder/report_dialogs.h"
#include "toolbox/controls/dialogs/dialog.h"

namespace zv {
namespace {

// The numbers are part of the names of the buttons, "rLook1" to "rLook4". ObjectHit counts through
// them, so they must have no gaps.
enum ReportLook : int {
  kPlainLook = 1,
  kRuledLook,
  kStripedLook,
  kGridLook,
  kLastLook = kGridLook
};

constexpr int32_t kLightGrey = 0xF0F0F0, kStripe = 0xFBF3EA, kHeadGround = 0xEED9C4;

// Each line is replaced as a whole, so its other settings go back to their defaults. For top and
// bottom, kQRNoLine means that they stay like the others.
void SetLines(QRLook& look, uint8_t all, uint8_t top = kQRNoLine, uint8_t bottom = kQRNoLine) {
  for (QRBorderLine& line : look.borders.lines) line = {.kind = all};
  if (top != kQRNoLine) look.borders[kQRTop].kind = top;
  if (bottom != kQRNoLine) look.borders[kQRBottom].kind = bottom;
}

void SetGround(QRLook& look, int32_t ground, int32_t second = kQRNoColor) {
  look.font.background = ground;
  look.font.secondBackground = second;
}

// Fonts, sizes and alignments stay.
void ApplyLook(CQR_Document& report, ReportLook look) {
  constexpr int32_t kWhite = 0xFFFFFF;
  // The ruled look, for one, has a thin line below titles and above totals, and a hairline below
  // records.
  const uint8_t all = look == kGridLook ? kQRHairline : kQRNoLine,
                edge = look == kPlainLook || look == kGridLook ? kQRNoLine : kQRThinLine;
  for (QRColumn& column : report.columns) {
    SetLines(column.titleLook, all, kQRNoLine, edge);
    SetLines(column.recordLook, all, kQRNoLine, look == kRuledLook ? kQRHairline : kQRNoLine);
    SetGround(column.titleLook, look == kStripedLook ? kHeadGround
                                : look == kGridLook  ? kLightGrey
                                                     : kWhite);
    SetGround(column.recordLook, kWhite, look == kStripedLook ? kStripe : kQRNoColor);
    // Bold is added to the style; an italic title stays italic.
    column.titleLook.font.style |= kFaceBold;
    for (QRCell& cell : column.cells) {
      SetLines(cell.look, all, edge);
      SetGround(cell.look, look == kGridLook ? kLightGrey : kWhite);
      cell.look.font.style |= kFaceBold;
    }
  }
}

class CQR_AutoFormatDialog final : public VDialZv {
 public:
  explicit CQR_AutoFormatDialog(QRArea& area)
      : VDialZv(nullptr, "NQR_Formatting"), fArea(area), fBefore(area.report) {}

 private:
  bool Loaded() override {
    // The button that is on at first must be that of the look shown on the next line.
    SetLongByName("rLook2", 1);
    Preview(kRuledLook);
    return true;
  }
  void ObjectHit(const VString& object, int16_t) override {
    for (int look = kPlainLook; look <= kLastLook; ++look)
      if (object.EqualsCString(("rLook" + std::to_string(look)).c_str()))
        Preview(static_cast<ReportLook>(look));
  }
  void Closing() override {
    if (!fIsAccepted) fArea.report = std::move(fBefore);
    fArea.Changed(ReportCommandName(kQRLooks));
  }
  void Accepted() override { fIsAccepted = true; }

  void Preview(ReportLook look) {
    fArea.report = fBefore;
    ApplyLook(fArea.report, look);
    // The area's Changed waits for Closing, so trying several looks makes one change.
    fArea.SelectionChanged();
  }

  QRArea& fArea;
  CQR_Document fBefore;
  bool fIsAccepted = false;
};

}  // namespace

bool ChooseReportLook(QRArea& area) { return CQR_AutoFormatDialog(area).Open(); }

}  // namespace zv
