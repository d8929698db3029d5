// Looks of objects: read and set by one table, for menus, dialogs and methods.
//
//   const CommonLook width = GetCommonLook(document.GetSelected(), Look::kLineWidth);
//   if (width.state == CommonLook::kOne) ... width.value.number
//   SetLook(document, Look::kLineColour, {.number = 0x0000FF});
#pragma once

#include <cstdint>
#include <optional>

#include "chart/document/chart_document.h"

namespace zv {

enum class Look : uint8_t {
  kLineStyle,  // none, plain or a pattern, without its colour
  kLineColour,
  kLineWidth,
  kFillStyle,
  kFillColour,
  kCornerRadius,
  kLineEnds,
  kFont,
  kFontSize,
  kFontFace,
  kTextColour,
  kJustification,
};

// Beside the faces of a Look::kFontFace: each text gets or loses these, and keeps its others.
constexpr int64_t kAddsFaces = 0x100, kTakesFaces = 0x200;

struct LookValue {
  int64_t number = 0;  // of styles their StyleKind
  Pattern pattern{};   // of styles
  bool operator==(const LookValue&) const = default;

  static LookValue OfStyle(const FillRecord& fill);
};

struct CommonLook {
  enum State : uint8_t { kNone, kOne, kMixed } state = kNone;
  LookValue value;
};
// Groups count with what is in them.
CommonLook GetCommonLook(const ChartObjectList& objects, Look look);
std::optional<LookValue> GetLook(const ChartObject& object, Look look);  // nothing: it has none

// Of everything in the object that has it. False: nothing has. Of charts the selected part changes.
bool SetLookOf(ChartObject& object, Look look, const LookValue& value);

// Of the selection, as one step; without a selection, of what is drawn next.
bool SetLook(ChartDocument& document, Look look, const LookValue& value);
LookValue GetDefaultLook(const PageSettings& settings, Look look);
void SetDefaultLook(PageSettings& settings, Look look, const LookValue& value);

// A new object gets them all.
void UseSettings(ChartObject& object, const PageSettings& settings);

}  // namespace zv
