/*
 * Drags values between form objects and takes picture files dropped on them, in two stages.
 * DragFormObject waits until the mouse has moved, packs source and value into a drag and runs it.
 * The window below answers through its ObjectDropTarget: Takes says whether a place comes into
 * question, DragOver follows and marks it, and Drop merely stores the result. TakeDrop, called
 * later, enters the value or picture and runs the drop event. While an event runs, the drop it
 * concerns can be read through CurrentObjectDrop. Events and plug-ins may remove objects, so
 * guards are tested again after them.
 */
#include "forms/runtime/entry/object_drag.h"

#include <cstdlib>
#include <utility>

#include "forms/look/edges.h"
#include "forms/look/look_manager.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/entry_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/picture_value.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/model/runtime/value_text.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/scheduler/window_table.h"
#include "platform/draw/cg_image.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_windows.h"
#include "resources/toolbox/system.h"
#include "shell/dialogs.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/controls/text/frame_text_edit.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/pictures/image_transfer.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/views/drag/file_drag.h"

namespace zv {
namespace {

// Points to a drop that its caller owns, so it is set only for the length of an event and then put
// back.
PerProcess<const ObjectDrop*> gCurrentDrop;

class ObjectDrag final : public DataDrag {
 public:
  explicit ObjectDrag(ObjectDrop from) : place(std::move(from)), number(++gLast) {}

  const ObjectDrop place;
  // DragOver tells drags apart by it; an address wouldn't do, since a later drag may get the same
  // one.
  const uint32_t number;  // no other drag has had it

 private:
  static inline uint32_t gLast = 0;
};

DragOptions OptionsOf(VFormObject& object) {
  FormObjectRecord* const record = &object.GetRecord();
  if (const ControlRecord* control = AsControlRecord(record)) return control->drag;
  const ListBoxRecord* box = AsListBoxRecord(record);
  return box ? box->drag : DragOptions();
}

// Until the release, or until the mouse has moved.
bool MovesWhileDown(WindowRef window, const VClic& click) {
  // Either direction is enough: from a press at (100, 50), a move to (102, 52) is still a click,
  // one to (103, 50) starts a drag.
  constexpr int kDistance = 3;
  for (Point now; !gProcesses.MustStop() && TrackMouseInWindow(window, now);) {
    if (std::abs(now.h - click.GetX()) >= kDistance || std::abs(now.v - click.GetY()) >= kDistance)
      return true;
    // Lets other processes run while the button is down, which is why the caller tests its guard
    // after this.
    gProcesses.YieldIfSliceElapsed();
  }
  return false;
}

// Copies the value, so that the drag doesn't depend on the source afterwards. Without an element
// the whole value is taken. Element 0, or an element of something that is no array, gives null,
// and then there is nothing to drop automatically.
std::shared_ptr<const OwnedValue> ValueOf(VFormObject& object, int32_t element) {
  TypedValue value;
  object.GetValue(value);
  if (element == kNoElement) return std::make_shared<OwnedValue>(OwnedValue::CopyOf(value));
  if (element == 0 || !IsArrayType(value.type)) return nullptr;
  TypedValue chosen;
  GetArrayElementValue(value, element, kNoElement, chosen);
  auto copy = std::make_shared<OwnedValue>(OwnedValue::CopyOf(chosen));
  // The element's value was fetched only for the copy and is given back here.
  ReleaseElementValue(chosen);
  return copy;
}

// As plug-ins are told of it.
ZvDragged DraggedObject(const ObjectDrop& drop) {
  ZvDragged dragged{.element = drop.sourceElement, .process = drop.sourceProcess};
  // If the source has gone, only the element and the process are passed on.
  VFormObject* const source = drop.source.get();
  const DataDesignation shown = source ? source->GetDesignation() : DataDesignation();
  if (shown.kind == DataDesignation::kField) {
    const int16_t table = shown.field.table;
    // Table 0 in a designation is replaced by the form's own table.
    dragged.table = table != 0 ? table : source->GetContext().GetTableNumber();
    dragged.field = shown.field.field;
  } else if (shown.kind == DataDesignation::kVariable) {
    PBuffer(dragged.name).Assign(PView(shown.variable.name));
    dragged.scope = shown.variable.scope;
  }
  return dragged;
}

bool OfferToPlugin(const ObjectDrop& drop, uint16_t what) {
  return OfferDragToPluginArea(drop.target.get(), what, DraggedObject(drop), drop.mouse);
}

// By the user, whether it takes the focus or not. Variables may be there for nothing but drops.
bool MayBeChanged(VFormObject& object) {
  EntryHost* host = object.GetEntryHost();
  if (!host || !host->MayModify() || !object.IsShownForEntry()) return false;
  const bool isField = AsFieldRecord(&object.GetRecord()) != nullptr;
  // Stays null for variables and for fields that aren't text entries; those need only be not
  // disabled.
  auto* entry = isField ? dynamic_cast<VFormObject_TextEntry*>(&object) : nullptr;
  return entry ? entry->MayChangeValue() : !object.IsDisabled();
}

// As if the user had typed it.
void EnterValue(saisierec& entry, VFormObject& target, const TypedValue& value) {
  const ObjectGuard guard(&target);
  // The order matters: activating may cost the target its life, so the guard is tested before the
  // target is asked again whether it may be changed.
  if (!entry.ActivateObject(&target, FocusReason::kClick) || !guard || !MayBeChanged(target))
    return;
  // A target with an edit frame gets the value as text and stays in entry, marked as modified. One
  // without gets the value itself, committed at once, and only if the types agree; otherwise
  // nothing happens.
  if (VFrameTextEdit* frame = target.GetEditFrame()) {
    VText text;
    const DisplayAttributes* limits = target.GetOrCreateEditHandle(false);
    if (!WriteValueAsEntryText(value, limits ? PView(limits->filter) : PView(), {},
                               *target.RetainTextConverter(), text))
      return;
    if (value.type == kZvDate) KeepCentury(target, value.date);
    target.SetEditText(text);
    frame->SetModified(true);
    target.InvalidateVisible(true);
  } else if (target.GetValueType() == value.type) {
    TypedValue found;
    // Copied before SetValue replaces it, so that undo can bring it back.
    OwnedValue before = target.GetValue(found) ? OwnedValue::CopyOf(found) : OwnedValue();
    target.SetValue(value, false);
    if (auto* object = dynamic_cast<VFormObject_TextEntry*>(&target))
      entry.undo.Note(*object, {.text = {}, .whole = std::move(before)});
    entry.CommitObject(target, kEventDataChange);
  }
}

}  // namespace

const ObjectDrop* CurrentObjectDrop() { return *gCurrentDrop; }

bool DragFormObject(VFormObject& object, const VClic& click) {
  const DragOptions options = OptionsOf(object);
  const WindowRef window = FindFormWindowRef(object.GetContext());
  if (!(options.draggable || options.autoDrag) || !window) return false;
  const ObjectGuard guard(&object);
  // The object may have gone while others ran during the wait.
  if (!MovesWhileDown(window, click) || !guard) return false;

  const Point press{static_cast<int16_t>(click.GetY()), static_cast<int16_t>(click.GetX())};
  // Looked up at the press, not where the mouse is by now, so the element dragged is the one the
  // user took hold of.
  const int32_t element = object.GetElementAt(press);
  const bool isOfDialog = object.GetContext().GetDialogContext() != nullptr;
  // An object in a dialog may get a drag of the dialog's own making; if there is none, the general
  // one below is used.
  std::unique_ptr<DataDrag> drag = isOfDialog ? gDialogDrags.Make(object, element) : nullptr;
  if (!drag)
    drag = std::make_unique<ObjectDrag>(
        ObjectDrop{.source = guard,
                   .sourceElement = element,
                   .sourceProcess = gProcesses.Current(),
                   .value = options.autoDrag ? ValueOf(object, element) : nullptr});
  Rect outline = object.GetElementRect(element);
  Point imageCorner{};
  const CGImageRef image = object.MakeDragImage(element, imageCorner);
  {
    const StPort port(GetWindowPort(window));
    // The local origin turned global gives the offset for the outline: if it lies at (300, 200),
    // an outline that starts at (20, 10) moves to (320, 210).
    Point corner{};
    LocalToGlobal(&corner);
    LocalToGlobal(&imageCorner);
    OffsetRect(&outline, corner.h, corner.v);
  }
  {
    const StProcessVariables variables;  // no other window knows those of a dialog
    drag->Run(click, image, imageCorner, outline);
  }
  CGImageRelease(image);
  return true;
}

// Files come when no process has its turn, so that no record is there to ask. Whether the picture
// may be changed is seen when the form takes them.
VFormObject* ObjectDropTarget::FindPictureAt(Point local) const {
  if (fEntry.window.IsDetached()) return nullptr;
  auto* object = dynamic_cast<VFormObject_Control*>(fEntry.FindObjectAt(local, false));
  if (!object || !object->IsShownForEntry()) return nullptr;
  // For an object that shows a field, the field's type decides. Only without a field is the type
  // of the current value asked.
  const uint8_t field = object->FieldTypeOf();
  const bool isPicture =
      field == kZvUndefined ? object->GetValueType() == kZvPicture : field == kPictureField;
  return isPicture ? object : nullptr;
}

bool ObjectDropTarget::Takes(const DataDrag& drag, Point local) const {
  if (dynamic_cast<const FileDrag*>(&drag)) return FindPictureAt(local) != nullptr;
  const auto* dragged = dynamic_cast<const ObjectDrag*>(&drag);
  VFormObject* object =
      dragged && !fEntry.window.IsDetached() ? fEntry.FindObjectAt(local, false) : nullptr;
  // A list's row may be dropped on a row of the same list, but an object without elements can't be
  // dropped on itself.
  if (!object || object == dragged->place.source.get()) {
    // Within an object only elements change places.
    if (!object || object->GetElementAt(local) == kNoElement) return false;
  }
  const DragOptions options = OptionsOf(*object);
  // A droppable object decides by its event or plug-in later. An automatic drop needs a value that
  // was copied at the start and a target that may be changed now.
  return options.droppable || (options.autoDrop && dragged->place.value && MayBeChanged(*object));
}

bool ObjectDropTarget::Ask(const ObjectDrop& drop) {
  // An object that only takes automatic drops has no say, so it accepts without an event.
  if (!OptionsOf(*drop.target.get()).droppable) return true;
  if (!OfferToPlugin(drop, kZvAreaDragOver) || !drop.target) return false;
  // The former drop is kept and put back, so that an event within an event doesn't lose the outer
  // one.
  const ObjectDrop* const before = std::exchange(*gCurrentDrop, &drop);
  const int32_t answer =
      RecordEntryExecuteEvent(fEntry, kEventDragOver, {.object = drop.target.get()});
  *gCurrentDrop = before;
  // The event accepts with 0. An object that didn't survive the event can't accept.
  return answer == 0 && drop.target;
}

void ObjectDropTarget::ShowTarget(bool isTarget) {
  VFormObject* target = fPlace.target.get();
  // Nothing is drawn unless the state changes, so repeated moves over the same place don't draw
  // the frame again.
  if (std::exchange(fIsShown, isTarget) == isTarget || !target) return;
  if (!isTarget) {
    // The frame was drawn straight over the object, so redrawing the object removes it.
    target->InvalidateVisible(true);
    if (fWasAsked) DrawFormFrameNow(fEntry);  // the process that follows the mouse gets no updates
    return;
  }
  const ObjectClip clip(*target);
  const StPen pen;
  SetForeColorFromLook(kPushedFaceRole, nullptr);
  PenSize(2, 2);
  const Rect frame = target->GetElementRect(fPlace.targetElement);
  FrameRect(&frame);
}

void ObjectDropTarget::DragOver(DataDrag& drag, Point mouse) {
  const auto& dragged = static_cast<ObjectDrag&>(drag);
  const WindowRef window = fEntry.GetEntryWindow();
  const StPort port(GetWindowPort(window));
  GlobalToLocal(&mouse);
  VFormObject* object = fEntry.FindObjectAt(mouse, false);
  // Scrolling comes before the element is looked up, since it can bring another element under the
  // mouse.
  if (object) object->ScrollForDrag(mouse);
  const int32_t element = object ? object->GetElementAt(mouse) : kNoElement;
  // The question is put again only for another drag, object or element, so moving within one row
  // doesn't run the event over and over.
  if (dragged.number != fDrag || object != fPlace.target.get() || element != fPlace.targetElement) {
    // Must come before the place is replaced: the old frame is removed by means of the old target.
    DragLeft();
    fDrag = dragged.number;
    fPlace = dragged.place;
    fPlace.target = ObjectGuard(object);
    fPlace.targetElement = element;
    fPlace.mouse = mouse;
    const WindowEntry* entry = FindWindowEntry(window);
    // The event is run now only if the window belongs to the process that started the drag. For
    // another process's window the place passes for accepted, and TakeDrop asks later.
    fWasAsked = !entry || entry->owner == fPlace.sourceProcess;
    fIsAccepted = object && (!fWasAsked || Ask(fPlace));
  }
  // Column and mouse are kept up to date on each move, even when nobody is asked.
  fPlace.targetColumn = object ? object->GetColumnAt(mouse) : kNoElement;
  fPlace.mouse = mouse;
  ShowTarget(fIsAccepted);
}

void ObjectDropTarget::DragLeft() { ShowTarget(false); }

void ObjectDropTarget::Drop(DataDrag& drag, Point mouse) {
  if (const auto* dropped = dynamic_cast<const FileDrag*>(&drag)) {
    const StPort port(GetWindowPort(fEntry.GetEntryWindow()));
    GlobalToLocal(&mouse);
    fDroppedFile = ImageFile{ObjectGuard(FindPictureAt(mouse)), dropped->file};
    return;
  }
  // Brings the place up to the point of release, which may differ from the last one followed.
  DragOver(drag, mouse);
  DragLeft();
  if (fIsAccepted) fDropped = fPlace;
}

void ObjectDropTarget::TakeFile(const ImageFile& image) {
  // The target may have gone, or may no longer take the focus, since the file was dropped.
  if (!image.target || !image.target->CanTakeFocus(FocusReason::kClick)) return;
  const OwnedValue picture = PictureValueOf(ImportPictureFromFile(image.file));
  // Without bytes the file held no usable picture, and the user is told so with the file's name.
  if (picture.bytes.data) return EnterValue(fEntry, *image.target.get(), picture);
  VText message(GetIndexedString(kNoPictureThereText).View());
  message.SubstituteArgs({PView(image.file.name)});
  PStr<255> text;
  message.ToPString(text);
  const EntryNesting dialogIsUp(fEntry);
  Alert(text);
}

void ObjectDropTarget::TakeDrop() {
  // Emptied before the work starts, so that a call made meanwhile doesn't take the same file
  // twice.
  if (fDroppedFile) return TakeFile(*std::exchange(fDroppedFile, std::nullopt));
  if (!fDropped) return;
  const ObjectDrop drop = *std::exchange(fDropped, std::nullopt);
  // Catches up on the question that DragOver left open for a window of another process.
  if (!drop.target || (!fWasAsked && !Ask(drop))) return;
  const DragOptions options = OptionsOf(*drop.target.get());
  // The value goes in before the drop event, so the event finds it already entered. Entering may
  // also remove the target, hence the next test.
  if (options.autoDrop && drop.value) EnterValue(fEntry, *drop.target.get(), *drop.value);
  if (!options.droppable || !drop.target) return;
  OfferToPlugin(drop, kZvAreaDrop);
  if (!drop.target) return;
  const ObjectDrop* const before = std::exchange(*gCurrentDrop, &drop);
  RecordEntryExecuteEvent(fEntry, kEventDrop, {.object = drop.target.get()});
  *gCurrentDrop = before;
}

}  // namespace zv
