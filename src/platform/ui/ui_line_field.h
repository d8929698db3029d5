// A line of text to be edited in the dialogs of the platform.
#pragma once

#include <string>

#include "platform/ui/text_object.h"

namespace zv {

class LineField {
 public:
  LineField(WindowRef window, const Rect& frame);
  ~LineField() { TXNDeleteObject(fText); }
  LineField(const LineField&) = delete;
  LineField& operator=(const LineField&) = delete;

  std::u16string Text() const;
  // Selects the beginning, so that typing leaves the rest as it is.
  void SetText(std::u16string_view text, size_t selected);

  void Place(const Rect& frame);
  void Focus(bool focus);
  bool HasFocus() const { return fHasFocus; }
  // False: the press, given in a mouse-down record, is beside the field.
  bool Press(const EventRecord& press);
  // Cuts, copies, pastes or selects all, as menus do elsewhere. False: the key is no such one.
  bool EditByKey(const EventRecord& key);
  void Idle() { TXNIdle(fText); }
  void Draw() const;

 private:
  Rect TextBox() const;

  const WindowRef fWindow;
  Rect fFrame;
  TXNObject fText = nullptr;
  bool fHasFocus = false;
};

}  // namespace zv
