// What can be done with the elements of a label. All of it works on those that are selected, and
// answers whether anything has changed.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "labels/label.h"

namespace zv {

using LabelElements = std::vector<LabelElement>;

// --- Selecting ---

size_t CountSelectedElements(const Label& label);
void SelectAllLabelElements(Label& label, bool isSelected = true);
inline void DeselectAllLabelElements(Label& label) { SelectAllLabelElements(label, false); }
// Null unless it is the only one.
const LabelElement* GetSelectedElement(const Label& label);

// --- New ones. They get the look, and are the only ones selected. False: the label is full. ---

// Without a place, below what stands there already.
using LabelPoint = std::optional<Point>;

bool AddTextElement(Label& label, const LabelLook& look, std::string_view text,
                    LabelPoint place = {});
bool AddPictureElement(Label& label, const LabelLook& look, LabelPicture picture);
bool AddShapeElement(Label& label, const LabelLook& look, LabelKind kind, const Rect& bounds,
                     int16_t direction = 0);
bool AddFieldElement(Label& label, const LabelLook& look, const LabelFieldRef& field, int16_t type,
                     LabelPoint place = {});

// Behind the fields that the element has already; see LabelFieldRef for how lines begin. It becomes
// wider for the new one, as far as `right`.
bool CanAddFieldToElement(const LabelElement& element);
void AddFieldToElement(LabelElement& element, const LabelFieldRef& field, int16_t type,
                       int16_t right = INT16_MAX);
// Pictures and subtables stand alone, and BLOBs aren't printed.
bool CanPrintField(int16_t type);

// --- Changing ---

enum class LabelEdge : uint8_t { kRight, kLeft, kBottom, kTop };
bool AlignLabelElements(Label& label, LabelEdge edge);
// All get the middle of the one that lies farthest down, or to the right.
bool CenterLabelElements(Label& label, bool horizontally);

// What is spaced evenly, between the first one and the last.
enum class LabelSpacing : uint8_t { kGaps, kNearEdges, kFarEdges, kCentres };
bool DistributeLabelElements(Label& label, bool horizontally, LabelSpacing spacing);

enum class LabelOrder : uint8_t { kToFront, kToBack, kForward, kBackward };
bool OrderLabelElements(Label& label, LabelOrder order);

bool DuplicateLabelElements(Label& label);
bool RemoveLabelElements(Label& label);
// Elements with several fields only lose their last one. The look of an element that goes is that
// of the next new one.
bool RemoveLastLabelFields(Label& label);
// A rectangle around them, so many points away, and behind them.
bool FrameLabelElements(Label& label, const LabelLook& look, int16_t distance);

enum class LabelProperty : uint8_t {
  kForeColour,
  kBackColour,
  kThickness,
  kFramePattern,
  kFillPattern,
  kFontSize,
  kFontName,
  kJustification,
  kStyle,
};
// From the look to the elements. `onlyFrame`: colours of the ground and of texts stay.
bool ApplyLabelLook(Label& label, const LabelLook& look, LabelProperty property,
                    bool onlyFrame = false);
bool ApplyLabelFormat(Label& label, PView format);

// As high as its lines, or as large as its picture.
void FitLabelElement(LabelElement& element);

}  // namespace zv
