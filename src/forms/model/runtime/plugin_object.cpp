/*
 * Turns what happens to a plug-in's area in a form into events, and acts on the plug-in's answers.
 * InitArea opens the area and sets fIsReady, DeinitArea ends it, and outside that span Send passes
 * nothing on. Send also refreshes the window and rectangles in the shared PluginArea before an
 * event goes out. A plug-in may end the form while it handles an event, so code that still needs
 * the object afterwards holds an ObjectGuard and tests it first. fSeenRecord and fShowsOldRecord
 * track how far the plug-in has followed the form's current record. The free functions at the end
 * reach areas through plain object pointers or across a whole form.
 */
#include "forms/model/runtime/plugin_object.h"

#include <functional>
#include <tuple>
#include <utility>

#include "forms/look/look_manager.h"
#include "forms/model/records/area_settings.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "lang/tokens/token_text.h"
#include "platform/ui/ui_menu_keys.h"
#include "platform/ui/ui_windows.h"
#include "plugins/built_in_plugins.h"
#include "plugins/plugin_table.h"
#include "shell/dialogs.h"
#include "shell/menu_commands.h"
#include "shell/menus/database_menus.h"
#include "toolbox/core/keys.h"
#include "toolbox/views/areas/area_view.h"
#include "zvdesign.h"
#include "zvprint.h"

namespace zv {
namespace {

constexpr uint16_t kYes = 1;  // an answer in the modifiers

// Vertical comes first: a click at h 10, v 20 becomes {20, 10}.
ZvPoint AsZvPoint(Point point) { return {point.v, point.h}; }

void ForEachArea(VFormContext& form, const std::function<void(VFormObject_Plugin&)>& visit) {
  form.ForEachObject([&](VFormObject& object) {
    if (auto* area = dynamic_cast<VFormObject_Plugin*>(&object)) visit(*area);
    return false;
  });
}

}  // namespace

VFormObject_Plugin::VFormObject_Plugin(VFormContext& context, ControlRecord& record, int32_t part)
    : VFormObject_Control(context, record, part) {
  const ActiveObjectRecord& active = *Active();
  // Plain areas share one command, the others take theirs from the record's format. InitArea
  // treats a command of 0 as none.
  fArea->command = active.displayType == kPluginAreaDisplay
                       ? GetPlainAreaCommand()
                       : FindStoredPluginCommand(record.format);
  fArea->name = active.variable;
  fArea->scope = active.isInterprocess ? kInterprocessScope : kProcessScope;
}

// An aborted process closes its forms without an event.
VFormObject_Plugin::~VFormObject_Plugin() { DeinitArea(); }

// --- Beginning and end ---

void VFormObject_Plugin::InitArea() {
  // The flag is set before the first event, because Send drops events while it is false. Later
  // calls, such as PrepareForRecord for the next record, end here.
  if (std::exchange(fIsReady, true)) return;
  DialogContext* dialog = FindDialogOfWindow(FindFormWindowRef(GetContext()));
  // Without a command, the area is served by whatever the dialog has registered under the name of
  // its variable.
  if (dialog && fArea->command == 0) fArea->server = FindDialogAreaServer(*dialog, fArea->name);
  wantsIdle = true;
  // No focus until the answer to kZvAreaOpened grants it below.
  Settings().takesFocus = fShowsOldRecord = false;
  const ObjectGuard guard(this);
  const bool isInitialised = SendDescription();
  if (!guard) return;
  const bool isPlain = Active()->displayType == kPluginAreaDisplay;
  // kZvAreaInitialise is for plug-ins that take no description, or didn't answer it with
  // kZvIsInitialised. kZvAreaOpened follows in both cases.
  if (!isInitialised)
    Send({.what = kZvAreaInitialise,
          .message = isPlain ? kPlainArea : 0,
          .when = static_cast<uint32_t>(GetContext().GetTableNumber()),
          .where = {static_cast<int16_t>(fArea->scope == kInterprocessScope),
                    static_cast<int16_t>(GetPart())},
          .modifiers = IsInRowBand(false) ? kAreaInRows : uint16_t{0}});
  if (!guard) return;
  const ZvEvent answer = Send(kZvAreaOpened);
  if (!guard) return;
  // Only the low byte is compared, so what the plug-in leaves in the higher ones has no effect.
  Settings().takesFocus = (answer.message & 0xFF) == kZvTakesFocus;
  // The record that is current after the opening counts as known, so TellOfRecord stays quiet
  // until the serial changes.
  fSeenRecord = RecordSerial();
}

// True: that was enough for the plug-in.
bool VFormObject_Plugin::SendDescription() {
  // False here makes InitArea fall back to kZvAreaInitialise.
  const PlugInRecord* plugin = PluginOfCommand(fArea->command);
  if (!plugin || !plugin->TakesAreaDescriptions()) return false;
  const ControlRecord& settings = Settings();
  // A string of its own, because the description points into it during both events.
  const std::string own = GetAreaSettings(*Active());  // the plug-in may end the form
  const WindowRef window = FindFormWindowRef(GetContext());
  ZvDesignedArea description{.look = {.version = kZvWithSettings,
                                      .font = settings.text.font,
                                      .alignment = settings.text.justification,
                                      .size = static_cast<uint8_t>(settings.text.size),
                                      .face = settings.text.face,
                                      .foreColour = settings.text.foreColour,
                                      .backColour = settings.text.backColour,
                                      .page = static_cast<int16_t>(GetPart()),
                                      .table = GetContext().GetTableNumber(),
                                      .isDraggable = settings.drag.draggable,
                                      .isDroppable = settings.drag.droppable,
                                      .look = GetObjectLook(settings.look),
                                      .window = window,
                                      .port = window ? GetWindowPort(window) : nullptr},
                             .settings = own.empty() ? nullptr : own.data(),
                             .settingsSize = static_cast<int32_t>(own.size())};
  const auto message = reinterpret_cast<intptr_t>(&description);
  const ObjectGuard guard(this);
  ZvEvent answer = Send(kZvAreaDescription, message);
  // The plug-in can ask for one repeat, and then the second answer decides. There is no loop, so
  // asking again after that has no effect.
  if (guard && answer.modifiers == kZvDescribeAgain)
    answer = Send(kZvAreaDescriptionAgain, message);
  return answer.modifiers == kZvIsInitialised;
}

// May be called repeatedly: after EndPluginAreas the destructor comes here again, and finds
// fIsReady false.
void VFormObject_Plugin::DeinitArea() {
  wantsIdle = false;
  if (!std::exchange(fIsReady, false)) return;
  // This reference keeps the area alive if the object goes away during the event, and no member is
  // used after it. The event can't go through Send, which would drop it now that fIsReady is
  // false.
  const Counted<PluginArea> area = fArea;
  SendPluginAreaObjectEvent(area, {.what = kZvAreaEnd, .message = kZvClosedByProgram});
  area->watched = {};
}

void VFormObject_Plugin::PrepareForRecord(bool) { InitArea(); }

// --- Events ---

void VFormObject_Plugin::PlaceArea() {
  // Taken afresh on each call, which also undoes the shortened frame that Print leaves in the
  // area.
  fArea->window = FindFormWindowRef(GetContext());
  fArea->rect = GetWindowRect();
  fArea->visible = GetClipRect();
}

ZvEvent VFormObject_Plugin::Send(const ZvEvent& event) {
  // The event comes back as its own answer. HeightToPrint, for one, then reads the message 0 and
  // gets no height.
  if (!fIsReady) return event;
  PlaceArea();
  // Read before the event, so a change that the plug-in makes to paintsAll during it shows here
  // only at the next one.
  coversRect = fArea->paintsAll;
  return SendPluginAreaObjectEvent(fArea, event);
}

void VFormObject_Plugin::RunMethodIfAsked(const ZvEvent& answer) {
  // Taken out even if no method is asked for, so that an old request can't be run by a later
  // answer.
  const AreaEvent asked = std::exchange(PendingAreaEvent(), {});
  if (answer.message != kZvRunMethod) return;
  const StMenuChoice choice(asked.menuChoice);
  CallObjectMethod(asked.event);
}

// Clicks and keys. A record that the plug-in puts there meanwhile, it has shown itself.
ZvEvent VFormObject_Plugin::SendInput(const ZvEvent& event) {
  const ObjectGuard guard(this);
  const uint32_t before = RecordSerial();
  // UpdateOnScreen looks at this to ask for a full update while input is handled. It is a count
  // because input events can nest.
  ++fInputDepth;
  const ZvEvent answer = Send(event);
  if (!guard) return answer;
  --fInputDepth;
  // With serial 7 before and 8 after, fSeenRecord becomes 8 and TellOfRecord has nothing to send.
  // If the serial stayed the same, fSeenRecord is left alone, so that a change still to be told
  // isn't lost.
  if (const uint32_t now = RecordSerial(); now != before) fSeenRecord = now;
  return answer;
}

void VFormObject_Plugin::Click(VClic& click) {
  EventRecord event{.what = kMouseDown};
  click.GetEventRecord(event);
  const ObjectGuard guard(this);
  const ZvEvent answer = SendInput(
      {event.what, event.message, event.when, AsZvPoint(PointOf(click)), event.modifiers});
  if (!guard) return;
  // An area that takes the focus decides by its answer whether the method runs. Any other runs it
  // after each click, like a button.
  if (Settings().takesFocus)
    RunMethodIfAsked(answer);
  else
    CallObjectMethod(kEventClick);
}

void VFormObject_Plugin::MouseWheel(const EventRecord& event) {
  Point place = event.where;
  // GlobalToLocal converts for the current port, so the port has to be set up before it.
  const ObjectClip port(*this);
  GlobalToLocal(&place);
  Send({event.what, event.message, event.when, AsZvPoint(place), event.modifiers});
}

void VFormObject_Plugin::MouseMove(Point point) {
  const ObjectGuard guard(this);
  const ZvEvent answer = Send({.what = kZvAreaMouseMoved, .where = AsZvPoint(point)});
  if (guard) RunMethodIfAsked(answer);
  if (guard) VFormObject::MouseMove(point);
}

bool VFormObject_Plugin::TakeKey(const EventRecord& event) {
  const ObjectGuard guard(this);
  const ZvEvent answer = SendInput(KeyForArea(event));
  // The object is gone, and the key counts as used, so that nothing else acts on it.
  if (!guard) return true;
  if (answer.message == kZvNotDone) return false;
  EntryHost* host = GetEntryHost();
  // Without a host such an answer goes to RunMethodIfAsked, which runs nothing for it but still
  // clears the pending event.
  if (host && (answer.message == kZvKeyToNext || answer.message == kZvKeyToPrevious))
    host->MoveFocus(answer.message == kZvKeyToPrevious);
  else
    RunMethodIfAsked(answer);
  return true;
}

void VFormObject_Plugin::Idle() {
  const ObjectGuard guard(this);
  const ZvEvent answer = Send(kZvAreaIdle);
  if (guard) RunMethodIfAsked(answer);
}

void VFormObject_Plugin::SendEntryEvent70(bool isCancelled) {
  // Skipped while the plug-in is behind the current record, since the event would be about a
  // record it hasn't taken over. `when` is 1 for a cancelled entry and 0 otherwise.
  if (!fShowsOldRecord && RecordSerial() == fSeenRecord)
    Send({.what = kZvAreaRecordIsLeft, .when = isCancelled});
}

void VFormObject_Plugin::SendMenuCommand(int32_t command) { Send(kZvAreaMenuCommand, command); }

// --- Focus ---

// Also where nothing may be changed, which the plug-in knows: he looks around there, and copies.
bool VFormObject_Plugin::AcceptsFocus(FocusReason reason) {
  EntryHost* host = GetEntryHost();
  return fIsReady && host && !host->IsQueryByForm() && TakesFocusFor(reason) && !IsDisabled();
}

void VFormObject_Plugin::Activate(bool active, bool takeFocus) {
  if (IsFocused())
    Send({.what = uint16_t{active ? kZvAreaSelect : kZvAreaDeselect}, .when = takeFocus});
}

// The base class comes first, then select before activate. LoseFocus sends the opposites, deselect
// before deactivate.
void VFormObject_Plugin::GainFocus(FocusReason reason) {
  const ObjectGuard guard(this);
  VFormObject_Control::GainFocus(reason);
  if (guard) Send(kZvAreaSelect);
  if (guard) Send(kZvAreaActivate);
}

// False: the plug-in doesn't let the user go.
bool VFormObject_Plugin::Validate(bool leaves) {
  constexpr intptr_t kStays = 1;
  // An area that isn't selected has nothing to hold back, so the user may go.
  if (!fArea->isSelected) return true;
  const ObjectGuard guard(this);
  const ZvEvent answer = Send(kZvAreaDeselect, leaves ? 0 : kStays);
  if (!guard) return true;
  if (answer.message == kZvKeepsFocus) {
    // The deselect event has gone out, yet the area stays selected. With the flag off, the next
    // Validate would let the user go without asking.
    fArea->isSelected = true;
    return false;
  }
  // Where the focus stays, the deselection only gave the plug-in the chance to store its text, and
  // it is selected again at once.
  if (leaves)
    Send(kZvAreaDeactivate);
  else
    Send(kZvAreaSelect, kStays);
  return true;
}

// Also without having been asked.
bool VFormObject_Plugin::LoseFocus(bool validated) {
  const ObjectGuard guard(this);
  Send(kZvAreaDeselect);
  if (guard) Send(kZvAreaDeactivate);
  if (!guard) return true;
  const bool leaves = VFormObject::LoseFocus(validated);
  if (guard) InvalidateVisible(false);
  return leaves;
}

// --- Pages and places ---

void VFormObject_Plugin::AttachToWindow(int32_t pageBefore) {
  // `when` is the new page and the second part of `where` the old one. On a turn from page 1 to 3,
  // DetachFromWindow sends 3 and 1, and the same pair goes out here once the form's current page
  // is 3.
  if (pageBefore > 0 && !IsInRowBand(false))
    Send({.what = kZvAreaPageChanged,
          .when = static_cast<uint32_t>(GetContext().GetCurrentPage()),
          .where = {0, static_cast<int16_t>(pageBefore)}});
}

void VFormObject_Plugin::DetachFromWindow(int32_t nextPage) {
  if (nextPage > 0 && !IsInRowBand(false))
    Send({.what = kZvAreaPageChanged,
          .when = static_cast<uint32_t>(nextPage),
          .where = {0, static_cast<int16_t>(GetContext().GetCurrentPage())}});
}

void VFormObject_Plugin::OnMoved(const Rect&, const Rect&) {
  // Both rectangles can be ignored, because Send measures the place itself. An area on another
  // page gets its new frame with its next event.
  if (IsOnCurrentPage()) Send(kZvAreaWillResize);
}

// --- Records ---

uint32_t VFormObject_Plugin::RecordSerial() const {
  VDBTableContext* records = GetContext().GetTableContext();
  // Without a table the serial is 0, which is also where fSeenRecord starts, so there is no record
  // to tell of.
  return records ? GetContextRecordSerial(*records) : 0;
}

void VFormObject_Plugin::TellOfRecord() {
  if (RecordSerial() == fSeenRecord) return;
  const ObjectGuard guard(this);
  const ZvEvent answer = Send({.what = kZvAreaRecordChanged,
                               .message = GetContext().GetCurrentPage(),
                               .when = static_cast<uint32_t>(GetPart())});
  // Without a yes, fSeenRecord keeps the old serial, and RefreshValue finds the difference and has
  // the area redrawn.
  if (!guard || answer.modifiers != kYes) return;
  // Read again, since the plug-in may have changed the record while it answered.
  fSeenRecord = RecordSerial();
  fShowsOldRecord = false;
}

bool VFormObject_Plugin::RefreshValue(bool force) {
  if (!fIsReady) return false;
  const ObjectGuard guard(this);
  bool hasChanged = HasValueChanged(true);
  TellOfRecord();
  if (!guard) return true;
  // The plug-in hasn't taken the new record over. From serial 5 to 6, fSeenRecord becomes 6 and
  // fShowsOldRecord true, and the next update outside of input is sent as a record-only one.
  if (const uint32_t now = RecordSerial(); now != fSeenRecord) {
    fSeenRecord = now;
    hasChanged = fShowsOldRecord = true;
  }
  // The right side of |= is evaluated in any case, so the plug-in is asked even if a change is
  // already certain.
  hasChanged |= Send(kZvAreaMustRedraw).modifiers == kYes;
  if (guard && hasChanged) InvalidateVisible(force);
  return hasChanged;
}

void VFormObject_Plugin::RefreshOffPage() {
  const ObjectGuard guard(this);
  // A record that the plug-in doesn't confirm here stays unseen, so RefreshValue can raise it
  // later.
  if (fIsReady) TellOfRecord();
  if (guard) Send(kZvAreaMustRedraw);
}

// --- Drawing ---

void VFormObject_Plugin::DrawValue(VPainter*, bool withValue) {
  if (!fIsReady || !withValue) return;
  IsDrawingOnPaper() ? Print() : UpdateOnScreen();
}

void VFormObject_Plugin::UpdateOnScreen() {
  constexpr uint32_t kRecordOnly = 2;
  // While input is handled the exchange isn't reached, and fShowsOldRecord waits for the next
  // update.
  const bool isPartial = fInputDepth == 0 && std::exchange(fShowsOldRecord, false);
  CGrafPtr port;
  GetPort(&port);
  ZvEvent update{.what = kZvAreaUpdate,
                 .message = reinterpret_cast<intptr_t>(port),
                 .when = isPartial ? kRecordOnly : 0};
  const ObjectGuard guard(this);
  // A plug-in that can't draw just the record answers kZvNotDone, and gets a full update with
  // `when` 0.
  if (Send(update).message != kZvNotDone || !isPartial || !guard) return;
  update.when = 0;
  Send(update);
}

void VFormObject_Plugin::BeginPrinting() {
  const ObjectGuard guard(this);
  const intptr_t answer = Send(kZvAreaPrintBegin).message;
  if (guard) fGrowsOnPaper = answer == kZvGrowsOnPaper;
}

int32_t VFormObject_Plugin::HeightToPrint() {
  // The answer can be any number. Negative ones become 0, and the upper limit leaves room for
  // Print to add the frame's top without overflow.
  return static_cast<int32_t>(
      std::clamp<intptr_t>(Send(kZvAreaPrintHeight).message, 0, INT32_MAX / 2));
}

// The area may need less room than it has.
void VFormObject_Plugin::Print() {
  const ObjectGuard guard(this);
  // A growing area had this event from BeginPrinting. Any other gets it before each printing.
  if (!fGrowsOnPaper) Send(kZvAreaPrintBegin);
  if (!guard) return;
  const int32_t height = HeightToPrint();
  if (!guard) return;
  PlaceArea();
  const Rect whole = fArea->rect;
  // With top 100 and bottom 200, a height of 60 gives bottom 160, and a height of 300 leaves it at
  // 200. The event then bypasses Send, which would put the whole frame back.
  fArea->rect.bottom = static_cast<int16_t>(std::min<int32_t>(whole.top + height, whole.bottom));
  SendPluginAreaObjectEvent(fArea, {.what = kZvAreaPrint});
}

// --- Editing ---

EditStatus VFormObject_Plugin::GetEditStatus() {
  // PrepareEditMenu runs before the event, as its argument. The plug-in can then switch the
  // commands, and their state is read back from the menu.
  Send(kZvAreaEditMenu, PrepareEditMenu());
  const auto isOn = [](CommandSlot slot) { return IsCommandEnabled(GetCommandOfSlot(slot)); };
  return {.undo = isOn(kUndoSlot),
          .redo = isOn(kRedoSlot),
          .cut = isOn(kCutSlot),
          .copy = isOn(kCopySlot),
          .paste = isOn(kPasteSlot),
          .clear = isOn(kClearSlot),
          .selectAll = isOn(kSelectAllSlot)};
}

// For scripts: a control of the program's own areas.
bool VFormObject_Plugin::FindRow(PView row, Rect& bounds) {
  VStr<31> name;
  name.FromPString(fArea->name);
  VPlugIn* view = VPlugIn::Find(FindFormWindowRef(GetContext()), name);
  return view && view->FindPart(row, {}, bounds);
}

// Keys of menus are theirs.
bool OfferKeyToPluginArea(VFormObject* focus, const EventRecord& event) {
  auto* area = dynamic_cast<VFormObject_Plugin*>(focus);
  // Both conditions are needed: a key with Command that no menu uses still goes to the area.
  const bool isForMenu = event.modifiers & kCommandModifier && IsMenuKey(event);
  return area && !isForMenu && area->TakeKey(event);
}

void TellPluginAreasOfRow(VFormContext& list) {
  for (FormObjectRecord& record : list.CurrentChain()) {
    if (!IsPluginAreaObject(record)) continue;
    auto* area = dynamic_cast<VFormObject_Plugin*>(ObjectOf(&record));
    if (area && area->IsInRowBand(false)) area->TellOfRecord();
  }
}

bool SendMenuToPluginArea(VFormObject* focus, int32_t command) {
  auto* area = dynamic_cast<VFormObject_Plugin*>(focus);
  // Also false for a command whose menu no plug-in has made, even with the focus in an area.
  if (!area || !IsMenuOfPlugin(MenuOfCommand(command))) return false;
  area->SendMenuCommand(command);
  return true;
}

bool OfferDragToPluginArea(VFormObject* target, uint16_t what, ZvDragged dragged, Point mouse) {
  auto* area = dynamic_cast<VFormObject_Plugin*>(target);
  // Anything that isn't an area refuses nothing here. The plug-in gets the address of a parameter,
  // valid only during the event.
  return !area || area->TakesDrag({.what = what,
                                   .message = reinterpret_cast<intptr_t>(&dragged),
                                   .where = AsZvPoint(mouse)});
}

// Plug-ins may keep what was typed until the area is left.
void LetPluginAreaStore(VFormObject* focus) {
  // The focus stays where it is whatever the plug-in answers, so the result is dropped.
  if (auto* area = dynamic_cast<VFormObject_Plugin*>(focus)) std::ignore = area->Validate(false);
}

void TellPluginAreasOfEnd(VFormContext& form, bool isCancelled) {
  // The end of an entry concerns only forms that show a single record of a table.
  if (form.IsListForm() || !form.GetTableContext()) return;
  ForEachArea(form, [=](VFormObject_Plugin& area) { area.SendEntryEvent70(isCancelled); });
}

void BeginPluginAreas(VFormContext& form) {
  ForEachArea(form, [](VFormObject_Plugin& area) { area.InitArea(); });
}

void EndPluginAreas(VFormContext& form) {
  ForEachArea(form, [](VFormObject_Plugin& area) { area.DeinitArea(); });
}

}  // namespace zv
