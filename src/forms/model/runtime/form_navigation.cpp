/*
 * Puts a page's objects into entry order and finds objects in the current chain by step, by point
 * or by key. SortPageEntryOrder rearranges the form's part itself; the lookups take the chain from
 * CurrentChain and answer with running objects. Both searches for enterable objects go through
 * FindEnterable, which repeats a plain step until an object can take the keyboard focus.
 */
#include <algorithm>

#include "forms/model/runtime/form_context.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// Whether `b` is entered before `a`, which stands in front of it: it lies above, or to the left in
// the same row. Lines that run upwards have their edges exchanged.
bool ComesFirst(const Rect& b, const Rect& a) {
  // One pixel of slack allows for objects slightly out of line. With a.top at 20, a `b` further
  // left is in the row when its top is 21, but not when it is 22; above means a bottom of 18 or
  // less.
  const int topA = std::min(a.top, a.bottom), topB = std::min(b.top, b.bottom);
  const int bottomB = std::max(b.top, b.bottom);
  return bottomB + 1 < topA || (b.left < a.left && topA >= topB - 1);
}

VFormObject* ObjectAt(const FormChain& chain, int32_t index) { return ObjectOf(chain.At(index)); }

int32_t IndexOf(const FormChain& chain, const VFormObject* object) {
  return object ? chain.IndexOf(&object->GetRecord()) : -1;
}

}  // namespace

void VFormContext::SortPageEntryOrder() {
  if (!fForm || fPage < 1) return;
  // The order is none that a sort could use: of three objects each may come before the next. So
  // neighbours change places, at most as often as a list that is upside down needs.
  FormPart& page = fForm->parts[fPage];
  for (size_t pass = 0; pass < page.size(); ++pass) {
    bool isSorted = true;
    for (size_t n = 1; n < page.size(); ++n) {
      if (!ComesFirst(page[n]->bounds, page[n - 1]->bounds)) continue;
      std::swap(page[n], page[n - 1]);
      isSorted = false;
    }
    if (isSorted) return;
  }
}

VFormObject* VFormContext::NextObject(const VFormObject* object, bool wrap) {
  const FormChain chain = CurrentChain();
  const int32_t index = IndexOf(chain, object);
  if (VFormObject* next = ObjectAt(chain, index + 1)) return next;
  // Index 0 here means a sole object, which doesn't follow itself: the answer is null.
  return wrap && index > 0 ? ObjectAt(chain, 0) : nullptr;
}

VFormObject* VFormContext::PreviousObject(const VFormObject* object, bool wrap) {
  const FormChain chain = CurrentChain();
  // Null counts as the first object: with `wrap` the walk begins at the last, without it there is
  // none.
  const int32_t index = object ? IndexOf(chain, object) : 0;
  if (index > 0) return ObjectAt(chain, index - 1);
  return wrap && chain.Count() > 1 ? ObjectAt(chain, chain.Count() - 1) : nullptr;
}

VFormObject* VFormContext::NextEnterableObject(const VFormObject* object, bool wrap) {
  return FindEnterable(&VFormContext::NextObject, object, wrap);
}

VFormObject* VFormContext::PreviousEnterableObject(const VFormObject* object, bool wrap) {
  return FindEnterable(&VFormContext::PreviousObject, object, wrap);
}

VFormObject* VFormContext::FindEnterable(Step step, const VFormObject* object, bool wrap) {
  VFormObject* found = (this->*step)(object, wrap);
  // The count ends a wrapping walk in which nothing takes the focus. It can return to its start:
  // from the first of three it tries the second, the third, then the first itself.
  for (int32_t left = CurrentChain().Count(); found && left > 0; --left) {
    if (found->CanTakeFocus(FocusReason::kKeyboard)) return found;
    found = (this->*step)(found, wrap);
  }
  return nullptr;
}

VFormObject* VFormContext::FindObjectAt(Point point, bool enterableOnly) {
  const FormChain chain = CurrentChain();
  // Backwards, so that of overlapping objects the later one in the chain wins.
  for (int32_t n = chain.Count() - 1; n >= 0; --n) {
    VFormObject* object = ObjectAt(chain, n);
    if (object && object->HitTestVisible(point) &&
        (!enterableOnly || object->IsEnterableAt(kNoRow)))
      return object;
  }
  return nullptr;
}

VFormObject* VFormContext::FindObjectForKey(const EventRecord& event, bool defaultFirst) {
  if (event.what != kKeyDown && event.what != kAutoKey) return nullptr;
  for (FormObjectRecord& record : CurrentChain()) {
    const ActiveObjectRecord* active = AsActiveRecord(&record);
    VFormObject* object = ObjectOf(&record);
    if (!active || !object) continue;
    const bool isDefault =
        defaultFirst && !record.isHidden && active->displayType == kDefaultButtonDisplay;
    // The key isn't compared for the default button, so a caller that sets `defaultFirst` must
    // know the key is meant for it. A fitting shortcut earlier in the chain still wins.
    if (isDefault || (KeyEventMatchesShortcut(event, active->shortcut) && !object->IsDisabled()))
      return object;
  }
  return nullptr;
}

bool KeyEventMatchesShortcut(const EventRecord& event, const ActiveObjectBody::Shortcut& shortcut) {
  constexpr uint16_t kCompared =
      kCommandModifier | kShiftModifier | kOptionModifier | kControlModifier;
  if (event.what != kKeyDown && event.what != kAutoKey) return false;
  // The modifiers must be exactly those of the shortcut; bits outside kCompared, such as caps
  // lock, don't count.
  if (shortcut.character == 0 || (event.modifiers & kCompared) != shortcut.modifiers) return false;
  const auto typed = static_cast<uint8_t>(event.message);
  if (UpperCharKeepDiacritics(typed) != UpperCharKeepDiacritics(shortcut.character)) return false;
  // Function keys share one character, so the key code decides: message 0x7A10 holds character
  // 0x10 and key code 0x7A.
  const auto keyCode = static_cast<uint8_t>(event.message >> 8);
  return shortcut.character != kFunctionKeyCharacter || keyCode == shortcut.keyCode;
}

}  // namespace zv
