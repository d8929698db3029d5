/*
 * Holds the description of one object and hands it, with each request to draw, track or measure,
 * to the painter that PainterOr picks. The description comes from a LookSource, or from a caller
 * that fills the fields itself. For the painters, Prepare begins the drawing in a port,
 * CaptureBackground keeps a picture of what lies behind the object, and the label and grid methods
 * read the title.
 */
#include "forms/look/look_context.h"

#include <algorithm>
#include <utility>

#include "forms/look/indicator.h"
#include "forms/look/look_manager.h"
#include "forms/look/look_painter.h"
#include "forms/look/tab_info.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "resources/forms/look.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/string.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/port_help.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {

LookStyle StyleOfKind(LookKind kind) {
  switch (kind) {
    case kKindPushButton:
    case kKindDefaultButton: return kStylePushButton;
    case kKindRadioButton: return kStyleRadioButton;
    case kKindCheckBox: return kStyleCheckBox;
    case kKindThermometer: return kStyleThermometer;
    case kKindRuler: return kStyleRuler;
    case kKindDial: return kStyleDial;
    case kKindTabControl: return kStyleTabControl;
    case kKindBevelButton:
    case kKindBevelCheckBox:
    case kKindBevelRadioButton: return kStyleBevelButton;
    case kKindButtonGrid: return kStyleButtonGrid;
    case kKindPopupMenu:
    case kKindDropDownList: return kStylePopup;
    case kKindComboBox: return kStyleComboBox;
    case kKindSplitter: return kStyleSplitter;
    default: return kStyleBorder;
  }
}

VIObj::VIObj() : fIntlMgr(GetIntlMgr()) {}

VIObj::VIObj(LookSource& object) { SetFromFormObject(object); }

// Defined here, where VI_TabInfoBlock is complete; std::unique_ptr needs that to delete it.
VIObj::~VIObj() = default;

void VIObj::Clear() {
  // Resets the fields of VIStruct alone, by assigning to the base; the port state and a captured
  // background stay.
  static_cast<VIStruct&>(*this) = {};
  fTabs.reset();
  fIntlMgr = GetIntlMgr();
}

void VIObj::SetFromFormObject(LookSource& object) {
  Clear();
  object.DescribeLook(*this);
  source = &object;
}

void VIObj::SetKind(LookKind newKind) {
  kind = newKind;
  style = StyleOfKind(newKind);
}

void VIObj::SetTitle(PView newTitle) {
  title = newTitle;
  // Even an empty title counts as one, which keeps GetBooleanLabels from falling back to the texts
  // for yes and no.
  hasTitle = true;
}

void VIObj::SetTabs(std::unique_ptr<VI_TabInfoBlock> tabs) { fTabs = std::move(tabs); }

// On paper only looks that are chosen for an object itself count.
VI_Handler& VIObj::PainterOr(VI_Handler* otherwise) const {
  const VI_Manager& looks = LookManager();
  VI_Handler* chosen = painter ? painter : otherwise;
  // Looks are compared by address, so a painter that is the same object as the automatic look's
  // counts as not chosen and gives way to the printer's.
  if (IsDrawingOnPaper() && (!chosen || chosen == &looks.GetHandler(VI_Manager::kAutomaticLook)))
    return looks.GetHandler(kPrinterLook);
  return chosen ? *chosen : looks.GetCurrentHandler();
}

void VIObj::Draw(LookActivity activity, VI_Handler* otherwise) {
  PainterOr(otherwise).DrawObject(*this, activity);
}

bool VIObj::Track(Point press, VI_Handler* otherwise) {
  return PainterOr(otherwise).TrackObject(*this, press);
}

void VIObj::DrawBackground(LookActivity activity, VI_Handler* otherwise) {
  PainterOr(otherwise).DrawBackground(*this, activity);
}

void VIObj::GetColours(RGBColor& fore, RGBColor& back, VI_Handler* otherwise) {
  PainterOr(otherwise).GetObjectColours(*this, fore, back);
}

bool VIObj::QueryBestRect(VI_Handler* otherwise) { return PainterOr(otherwise).HasBestRect(*this); }

void VIObj::GetBestRect(VI_Handler* otherwise) { PainterOr(otherwise).GetBestRect(*this); }

Rect VIObj::GetPopupTextRect(VI_Handler* otherwise) {
  return PainterOr(otherwise).GetPopupTextRect(*this);
}

void VIObj::AdoptBounds(VI_Handler* otherwise) { bounds = PainterOr(otherwise).GetBounds(*this); }

CFOwned<CFString> VIObj::CopyTitleCFString() const { return CopyCFString(title.View()); }

CFOwned<CFString> VIObj::CopyCFString(std::string_view characters) const {
  const StringConverter& converter = fIntlMgr ? *fIntlMgr : DefaultConverter();
  const UniView unicode(characters, kMacCharSet, kUniCharSet, converter);
  return VText(std::u16string_view(unicode)).CreateMutableCFString();
}

int16_t VIObj::GetScript() const { return fIntlMgr ? fIntlMgr->GetScript() : 0; }

bool VIObj::GetBooleanLabels(PStr<63>& first, PStr<63>& second) const {
  if (!hasTitle) {
    first = GetIndexedString(kYesText);
    second = GetIndexedString(kNoText);
    return true;
  }
  const PStr<63> labels = title;
  // The position counts from 1, and 0 means no separator: in "Male;Female" it is 5, so the first
  // label has 4 characters and the second starts behind the separator.
  const int32_t separator = FindCharInPString(';', labels);
  if (separator == 0) return false;
  first = labels.View().substr(0, separator - 1);
  second = labels.View().substr(separator);
  return true;
}

void VIObj::GetGridSize(int32_t& columns, int32_t& rows) const {
  constexpr double kMost = 1000;
  const IndicatorScale numbers = ParseNumberList(title);
  const auto count = [=](double number) {
    // The limit comes before the cast, as a double beyond int32_t can't be converted; negative
    // numbers and NaN give 0. With ";" as the list separator, "4;5000" gives 4 columns and 1000
    // rows.
    return number >= 0 ? static_cast<int32_t>(std::min(number, kMost)) : 0;
  };
  columns = count(numbers.minimum);
  rows = count(numbers.maximum);
}

void VIObj::Prepare(CGrafPtr port, LookActivity activity) {
  // `forceActive` wins over what the caller asks for. Without a source, kActivityOfWindow goes on
  // to the port state as it is.
  if (forceActive) {
    activity = kDrawActive;
  } else if (activity == kActivityOfWindow && source) {
    activity = source->IsLookWindowActive() ? kDrawActive : kDrawInactive;
  }
  fPort.Begin(port, activity, source ? source->GetLookWindow() : nullptr);
}

bool VIObj::UseOffscreenPort() {
  // The port isn't set back here; that is left to the caller.
  if (fBackground) SetGWorld(fBackground.get(), nullptr);
  return fBackground != nullptr;
}

// Without a form object under it lies the window's own background.
void VIObj::CaptureBackground(const Rect& area) {
  CGrafPtr port;
  GetPort(&port);
  fBackground = MakeWorld(area, GetPixDepth(GetPortPixMap(port)));
  fBackgroundRect = area;
  if (!fBackground) return;
  const StPort inWorld(fBackground.get());
  // The new world has a port of its own, so the text settings of the old one are copied for what
  // is drawn behind the object.
  SetTextFont(GetPortTextFont(port));
  TextSize(GetPortTextSize(port));
  TextFace(GetPortTextFace(port));
  const FontSaver font;
  if (source) {
    source->DrawUnderObject(area);
  } else {
    VIObj behind;
    behind.style = kStyleHighlight;
    behind.bounds = area;
    behind.Draw(kDrawActive, &PainterOr(nullptr));
  }
}

}  // namespace zv
