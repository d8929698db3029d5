// A line of text in a file dialog that holds a name.
#pragma once

#include <string>

#include "platform/text_object.h"

namespace zv {

class NameField {
 public:
  NameField(WindowRef window, const Rect& frame);
  ~NameField() { TXNDeleteObject(fText); }
  NameField(const NameField&) = delete;
  NameField& operator=(const NameField&) = delete;

  std::u16string Text() const;
  // Selects the beginning, so that typing leaves the rest as it is.
  void SetText(std::u16string_view text, size_t selected);

  void Place(const Rect& frame);
  void Focus(bool focus);
  bool HasFocus() const { return fHasFocus; }
  // False: the press, given in a mouse-down record, is beside the field.
  bool Press(const EventRecord& press);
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
