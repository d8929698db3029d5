/*
 * Shows the objects of a library as a grid of pictures with names, and carries them in and out by
 * dragging. The chooser draws the cells, caches their previews by object id and starts drags; the
 * plug-in around it accepts drops and keys and passes them on to its Host. Both refer to the
 * owner's library pointer rather than owning the library, so the owner must outlive them and call
 * ShowObjects after a change.
 */
#include "design/toolkit/objectlib/library_chooser.h"

#include <algorithm>
#include <string>
#include <utility>

#include "lang/interp/scheduler/window_table.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/value_text.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/frame_places.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int32_t kCell = 120, kPicture = 94, kNameHeight = 22;
constexpr int32_t kMethodsColour = 0xC00000;  // blue

VText NameOf(PView name) {
  VText text;
  text.FromPString(name);
  return text;
}

}  // namespace

// --- The grid ---

CObjectLibChooser::CObjectLibChooser(VView* parent, std::unique_ptr<CObjectLibDoc>& library,
                                     std::function<void()> showMenu)
    : VChooser(parent, kCell, kCell, kLibrarySelectMessage, kLibraryOpenMessage),
      fLibrary(library),
      fShowMenu(std::move(showMenu)) {
  ShowObjects(0);
}

void CObjectLibChooser::ShowObjects(int32_t selected) {
  // Previews are cached by id, so an object that has changed would otherwise keep its old picture.
  fPreviews.clear();
  SetItemCount(static_cast<int32_t>(fLibrary->GetObjects().size()));
  SelectItem(selected, true);
}

// Items count from 1, and 0 means none. An index beyond the objects also gives null.
const LibraryObject* CObjectLibChooser::GetSelected() const {
  const auto item = static_cast<size_t>(GetSelectedIndex());
  return item == 0 || item > fLibrary->GetObjects().size() ? nullptr
                                                           : &fLibrary->GetObjects()[item - 1];
}

const VPicture& CObjectLibChooser::PreviewOf(const LibraryObject& object) {
  const auto known = fPreviews.find(object.id);
  if (known != fPreviews.end()) return known->second;
  return fPreviews
      .try_emplace(object.id, std::make_unique<VPictData>(fLibrary->DrawPreview(object)))
      .first->second;
}

// Small ones keep their size.
void CObjectLibChooser::DrawCell(VPainter& painter, int32_t item, bool isSelected) {
  constexpr int32_t kMargin = 3;
  const LibraryObject& object = fLibrary->GetObjects()[static_cast<size_t>(item) - 1];
  if (isSelected) painter.HiliteRect(kMargin, kMargin, kCell - 2 * kMargin, kCell - 2 * kMargin);
  VPicture& picture = const_cast<VPicture&>(PreviewOf(object));
  const int32_t width = picture.GetData()->GetWidth(), height = picture.GetData()->GetHeight();
  // kPicture is among the values, so small pictures aren't enlarged and the divisor is never 0. A
  // picture of 200 by 100 is shown as 94 by 47, one of 40 by 20 stays as it is.
  const int32_t largest = std::max({width, height, kPicture});
  const int32_t shownWidth = width * kPicture / largest, shownHeight = height * kPicture / largest;
  picture.format = kPictureStretched;
  picture.isTransparent = true;
  // The picture is centred in the part of the cell above the name: 94 by 47 goes to 13 across and
  // (120 - 22 - 47) / 2 + 1 = 26 down.
  picture.SetPosition((kCell - shownWidth) / 2, (kCell - kNameHeight - shownHeight) / 2 + 1);
  picture.SetSize(shownWidth, shownHeight);
  painter.DrawPicture(picture);
  painter.SetFontByIndex(kLookBlackRole);
  painter.SetTextSize(11);
  painter.SetTextColorRGB(object.hasMethods ? kMethodsColour : 0);
  painter.DrawTextBox(NameOf(object.name), kAlignCenter, kAlignCenter, 2 * kMargin,
                      kCell - kNameHeight - 1, kCell - 4 * kMargin, kNameHeight - kMargin, true);
}

void CObjectLibChooser::PressItem(VClic& click) {
  EventRecord press{};
  click.GetEventRecord(press);
  const LibraryObject* object = GetSelected();
  // A press without movement is a plain click and starts no drag.
  if (!object || !WaitMouseMoved(press.where)) return;
  const Rect outline{ClampToPort(press.where.v - kCell / 2), ClampToPort(press.where.h - kCell / 2),
                     ClampToPort(press.where.v + kCell / 2),
                     ClampToPort(press.where.h + kCell / 2)};
  // The chooser is given as the source, by which GetDropTarget recognises and refuses a drag of
  // its own.
  ObjectsDrag drag(fLibrary->Pack(*object), {0, 0}, this);
  drag.picture = fLibrary->DrawPreview(*object);
  // The user goes on where he has dropped it.
  if (!drag.Run(click, nullptr, {outline.top, outline.left}, outline)) return;
  Point mouse;
  WindowRef target = nullptr;
  GetGlobalMouse(&mouse);
  FindWindow(mouse, &target);
  SelectWindowEntry(target);
}

// --- The area ---

class CObjectLibPlugIn::Drops final : public DropTarget {
 public:
  explicit Drops(Host& host) : fHost(host) {}
  void Drop(DataDrag& drag, Point) override {
    // Only drags of objects carry a parcel; others are ignored.
    if (const auto* objects = dynamic_cast<const ObjectsDrag*>(&drag))
      fHost.TakeParcel(objects->parcel);
  }

 private:
  Host& fHost;
};

CObjectLibPlugIn::CObjectLibPlugIn(const AreaPlace& place, MessageTarget& dialog, Host& host,
                                   std::unique_ptr<CObjectLibDoc>& library)
    : VPlugIn(place, &dialog),
      fHost(host),
      fLibrary(library),
      fChooser(new CObjectLibChooser(this, library, [&host] { host.ShowMenu(); })) {
  SetContentView(fChooser);
  SetActive(true);
}

CObjectLibPlugIn::~CObjectLibPlugIn() = default;

// Not from here.
DropTarget* CObjectLibPlugIn::GetDropTarget(const DataDrag& drag) {
  // A library opened only for reading refuses every drop here. The target is made at the first
  // suitable drag and used again for later ones.
  const auto* objects = dynamic_cast<const ObjectsDrag*>(&drag);
  if (!objects || objects->source == fChooser || !fLibrary->IsWritable()) return nullptr;
  if (!fDrops) fDrops = std::make_unique<Drops>(fHost);
  return fDrops.get();
}

KeyResult CObjectLibPlugIn::HandleKey(VKeySwitch& key) {
  const int16_t code = key.GetKey();
  if (code != kDeleteKey && code != kForwardDeleteKey) return kKeyNotUsed;
  fHost.DeleteSelected();
  return kKeyUsed;
}

// The part's name is the item's number, from 1. With 3 columns, item 5 lies in column 4 % 3 = 1
// and row 4 / 3 = 1, so its cell begins at 120, 120 in the chooser.
bool CObjectLibPlugIn::FindPart(PView name, PView, Rect& inWindow) {
  const auto item = static_cast<int32_t>(PStringToLong(name));
  if (item < 1 || item > fChooser->GetItemCount()) return false;
  const int32_t columns = fChooser->GetColumnCount();
  inWindow = RectInWindow(
      *fChooser, {(item - 1) % columns * kCell, (item - 1) / columns * kCell, kCell, kCell});
  return true;
}

}  // namespace zv
