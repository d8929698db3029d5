/*
 * Loads a form for paper, finds the bands it is divided into and draws the objects that fall into
 * a given part of the page. LoadForm comes first: it fills the markers and notes in `fPlaces`
 * where the objects stand. Methods and shifts may then move or hide objects, and ResetObjects
 * compares with `fPlaces` to bring the form back. StRecordLooks carries looks over to the next
 * record, and StPrintedTable marks a table for as long as it lives.
 */
#include "forms/print/printing_context.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "data/pseudores/pseudo_res_error.h"
#include "data/records/current_record.h"
#include "data/records/record_host.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/plugin_object.h"
#include "lang/interp/process/error_dialogs.h"
#include "resources/lang/errors.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {

// Both counts are clamped because they lead to indexes into `at`. Place 0 holds the number of
// level heads, 1 the end of the foot, 2 of the head, 3 of the detail; break areas end at 4 and on,
// level heads at 14 and on.
PrintMarkers::PrintMarkers(const FormRecord& entry) {
  const auto levels = [](int16_t count) {
    return std::clamp(count, int16_t{0}, int16_t{kMostLevels});
  };
  breakAreas = levels(entry.breakCount);
  const be16 stored[] = {entry.headerLevels, entry.footerEnd, entry.headerEnd, entry.detailEnd,
                         entry.breakEnd};
  std::copy(std::begin(stored), std::end(stored), at.begin());
  const auto* further = reinterpret_cast<const be16*>(entry.breakLevels);
  std::copy_n(further, at.size() - std::size(stored), at.begin() + std::size(stored));
  at[0] = levels(at[0]);
}

PrintBand PrintMarkers::LevelHeader(int level) const {
  if (level < 1 || level > at[0]) return {};
  // Each head begins where the one above it ends. With two levels they are at[2] to at[14] and
  // at[14] to at[15], and Detail begins at at[15].
  return {level == 1 ? at[2] : at[12 + level], at[13 + level]};
}

PrintBand PrintMarkers::Detail() const { return {at[0] > 0 ? at[13 + at[0]] : at[2], at[3]}; }

PrintBand PrintMarkers::BreakArea(int number) const {
  if (number < 1 || number > breakAreas) return {};
  return {at[2 + number], at[3 + number]};
}

PrintBand PrintMarkers::BreakOfLevel(int level) const {
  // Level 0 has the lowest area: of three, levels 0, 1 and 2 have areas 3, 2 and 1, and higher
  // levels share area 1. Without break areas the band is empty.
  return BreakArea(std::max(breakAreas - level, 1));
}

bool PrintMarkers::AreAllAtTheTop() const {
  return std::ranges::all_of(InOrder(), [this](int place) { return at[place] <= 0; });
}

// For a form without markers: all of it down to `bottom` becomes detail, and the break areas and
// the foot are left empty below.
void PrintMarkers::PutBelow(int16_t bottom) {
  for (const int place : {3, 1}) at[place] = bottom;
  std::fill_n(at.begin() + 4, breakAreas, bottom);
}

std::vector<int> PrintMarkers::InOrder() const {
  std::vector<int> places{2};
  for (int level = 1; level <= at[0]; ++level) places.push_back(13 + level);
  places.push_back(3);
  for (int area = 1; area <= breakAreas; ++area) places.push_back(3 + area);
  places.push_back(1);
  return places;
}

// Gives an index into InOrder, or -1. With one level head and two break areas that order is 2, 14,
// 3, 4, 5, 1. So 300 gives 1 + 1 + 2 - 0 = 4, the area ending at at[5], and 301 the one above it.
int PrintMarkers::Find(int32_t number) const {
  constexpr int kHead = 200, kFoot = 100, kBreaks = 300;
  const int levels = at[0];
  if (number >= kHead && number <= kHead + levels) return number - kHead;
  if (number == 0) return levels + 1;
  if (number >= kBreaks && number < kBreaks + breakAreas)
    return levels + 1 + breakAreas - (number - kBreaks);
  return number == kFoot ? levels + breakAreas + 2 : -1;
}

PrintBand PrintMarkers::AreaOf(int32_t number) const {
  const int found = Find(number);
  if (found < 0) return {};
  const std::vector<int> places = InOrder();
  const auto end = places.begin() + found;
  return {found > 0 ? at[static_cast<size_t>(end[-1])] : int16_t{0}, at[static_cast<size_t>(*end)]};
}

bool VPrintingFormContext::LoadForm(const FormReference& form) {
  const bool isShown = VFormContext::LoadForm(form, true);
  if (!IsFormLoaded() && FormReferenceIndex(form) != 0) {
    const int16_t error = PseudoResError();
    ReportError(kFormNotLoadedText.item, error != 0 ? error : int16_t{kPseudoResNotFound});
  }
  if (!isShown) return false;
  PrepareObjects();
  markers = PrintMarkers(Entry());
  if (markers.AreAllAtTheTop()) markers.PutBelow(LowestObject());
  fPlaces = PlacesOfObjects();
  return true;
}

void VPrintingFormContext::PrepareObjects() {
  BeginPluginAreas(*this);
  ForEachObject([](VFormObject& object) {
    if (auto* control = dynamic_cast<VFormObject_Control*>(&object)) control->PrepareForPaper();
    return false;
  });
}

int16_t VPrintingFormContext::LowestObject() {
  int16_t lowest = 0;
  for (const FormObjectRecord& record : CurrentChain())
    lowest = std::max(lowest, record.bounds.bottom);
  return lowest;
}

std::vector<VPrintingFormContext::Place> VPrintingFormContext::PlacesOfObjects() {
  std::vector<Place> places;
  for (const FormObjectRecord& record : CurrentChain())
    places.push_back({record.bounds, record.isHidden});
  return places;
}

void VPrintingFormContext::ResetObjects() {
  if (PlacesOfObjects() == fPlaces) return;
  // Reloading loses looks and shifts, so the looks are saved before it, and the recorded shifts
  // are applied again in their order. Unrecorded ones are dropped.
  const std::vector<ObjectLook> looks = LooksOfObjects();  // a head may have given them to all
  ReloadForm();
  PrepareObjects();
  SetLooks(looks, {INT16_MIN, INT16_MAX});
  for (const Shift& shift : fShifts) ApplyShift(shift);
  fPlaces = PlacesOfObjects();
}

void VPrintingFormContext::SetPrintOffset(int32_t horizontal, int32_t vertical) {
  fOffsetH = horizontal;
  fOffsetV = vertical;
}

Rect VPrintingFormContext::FormToWindowRect(const Rect& inForm, int32_t) const {
  return {ClampToWord(inForm.top + fOffsetV), ClampToWord(inForm.left + fOffsetH),
          ClampToWord(inForm.bottom + fOffsetV), ClampToWord(inForm.right + fOffsetH)};
}

void VPrintingFormContext::DrawObjects(const Rect& onPage,
                                       const std::function<bool(VFormObject&)>& takes) {
  if (EmptyRect(&onPage)) return;
  ClipSaver clip;
  const FontSaver font;
  clip.ClipTo(onPage);
  PenNormal();
  for (FormObjectRecord& record : CurrentChain()) {
    VFormObject* object = ObjectOf(&record);
    if (!object || record.isHidden) continue;
    const Rect place = object->GetDrawRect();
    Rect common;
    // SectRect finds nothing in common with a rectangle that has no width or height, so lines
    // would be lost. They go to `takes` wherever they stand, and the clip cuts off what is
    // outside.
    const bool isThin = place.left == place.right || place.top == place.bottom;  // lines
    if ((isThin || SectRect(&place, &onPage, &common)) && takes(*object))
      object->Draw(nullptr, true);
  }
}

void VPrintingFormContext::ShiftPrintedObjects(int16_t position, int16_t amount, bool record) {
  ApplyShift({position, amount});
  // An unrecorded shift lasts until ResetObjects finds the places changed. A recorded one goes
  // into `fPlaces`, so that it doesn't count as a change itself.
  if (!record) return;
  fShifts.push_back({position, amount});
  fPlaces = PlacesOfObjects();
}

void VPrintingFormContext::ApplyShift(const Shift& shift) {
  ForEachObject([&shift](VFormObject& object) {
    Rect place = object.GetStoredRect();
    const uint8_t flags = object.GetRecord().resizeFlags;
    // With position 100 and amount 20, an object from 120 to 140 moves to 140 to 160. One from 80
    // to 110 lies across the position and stays, unless its flags let it move, or grow to end at
    // 130.
    if (place.top >= shift.position) {
      OffsetRect(&place, 0, shift.amount);
    } else if (place.bottom >= shift.position) {
      if (flags & kMovesVertically) OffsetRect(&place, 0, shift.amount);
      if (flags & kGrowsVertically) place.bottom = ClampToWord(place.bottom + shift.amount);
    }
    object.SetRect(place, false);
    return false;
  });
}

bool ObjectLook::operator==(const ObjectLook& other) const {
  const auto all = [](const TextLook& one) {
    return std::tie(one.font, one.size, one.face, one.justification, one.foreColour,
                    one.backColour);
  };
  return format == other.format && all(text) == all(other.text);
}

std::vector<ObjectLook> VPrintingFormContext::LooksOfObjects() {
  std::vector<ObjectLook> looks;
  for (FormObjectRecord& record : CurrentChain()) {
    // Each record gets an entry, even one of a kind without looks, because SetLooks matches
    // entries and objects by their order alone.
    ObjectLook& look = looks.emplace_back();
    if (const auto* control = dynamic_cast<ControlRecord*>(&record)) {
      look = {control->format, control->text};
    } else if (const TextRecord* text = AsTextRecord(&record)) {
      look.text = text->text;
    } else if (const ShapeRecord* shape = AsShapeRecord(&record)) {
      look.text.foreColour = shape->foreColour;
      look.text.backColour = shape->backColour;
    }
  }
  return looks;
}

void VPrintingFormContext::SetLooks(const std::vector<ObjectLook>& looks, PrintBand band) {
  size_t next = 0;
  for (FormObjectRecord& record : CurrentChain()) {
    if (next == looks.size()) break;
    const ObjectLook& look = looks[next++];
    if (record.bounds.top < band.top || record.bounds.top >= band.bottom) continue;
    if (auto* control = dynamic_cast<ControlRecord*>(&record)) {
      control->format = look.format;
      control->text = look.text;
    } else if (TextRecord* text = AsTextRecord(&record)) {
      text->text = look.text;
    } else if (ShapeRecord* shape = AsShapeRecord(&record)) {
      shape->foreColour = look.text.foreColour;
      shape->backColour = look.text.backColour;
    }
  }
}

void VPrintingFormContext::GiveLooksToAll(const std::function<void()>& methods) {
  const std::vector<ObjectLook> before = LooksOfObjects();
  methods();
  if (!fNextLooks) return;
  const std::vector<ObjectLook> now = LooksOfObjects();
  // Passes on only what these methods have changed. Copying all looks would also carry over what
  // was set earlier for this record alone.
  for (size_t i = 0; i < std::min({before.size(), now.size(), fNextLooks->size()}); ++i)
    if (now[i] != before[i]) (*fNextLooks)[i] = now[i];
}

StRecordLooks::StRecordLooks(VPrintingFormContext& form)
    : fForm(form), fLooks(form.LooksOfObjects()) {
  // A form can have only one of these at a time: a second would take over the pointer, and its end
  // would leave null for the first.
  form.fNextLooks = &fLooks;
}

StRecordLooks::~StRecordLooks() {
  fForm.fNextLooks = nullptr;
  fForm.SetLooks(fLooks, fForm.markers.Detail());
}

StPrintedTable::StPrintedTable(int16_t table)
    : fTable(table), fRecords(table), fWasMarked(gRecordHost.Current().tablesLeftAlone.Has(table)) {
  gRecordHost.Current().tablesLeftAlone.Add(table);
  SendPeutLoadRec();
}

StPrintedTable::~StPrintedTable() {
  // The mark was there before, so it stays for whoever set it. Of nested objects for one table,
  // only the outermost removes it.
  if (fWasMarked) return;
  gRecordHost.Current().tablesLeftAlone.Remove(fTable);
  SendPeutLoadRec();
}

}  // namespace zv
