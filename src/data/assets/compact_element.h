// The objects of a form as older versions stored them: one element for each, without names, looks
// and flags.
#pragma once

#include <optional>
#include <string_view>

#include "data/assets/form_object_kind.h"
#include "platform/base/bytes.h"
#include "platform/draw/draw_types.h"

namespace zv {

struct CompactElement {
  // 0: the list has ended. One that ReadCompactElement doesn't know: nobody can tell where the next
  // element begins.
  uint8_t kind = 0;  // FormObjectKind
  Rect bounds{};     // of shapes: any two corners
  int32_t foreColour = 0, backColour = 0;

  // Shapes.
  int16_t penWidth = 0, penHeight = 0;
  bool isFilled = false, isHairline = false, hasFrame = true;
  Pattern fillPattern{}, penPattern{};  // the first one is behind texts, too
  int16_t rows = 0, columns = 0;        // of a matrix

  // Texts, fields and variables.
  int16_t font = 0, size = 0, justification = 0;
  uint8_t face = 0;

  std::string_view text;  // also of a picture: its data; of fields and variables: the format

  // Subforms.
  uint8_t options = 0;
  int16_t source = 0;
  std::string_view listForm, detailForm;

  // Fields and variables.
  int16_t field = 0;
  uint8_t table = 0;
  std::string_view variable;
  bool isInterprocess = false;
  uint8_t displayType = 0, standardAction = 0;
  uint8_t character = 0, keyCode = 0;  // of a shortcut
  uint16_t modifiers = 0;
  int16_t method = 0;
  bool isMultiLine = false;
  uint64_t events = 0;  // a bit for each
  int16_t helpTip = 0;
  std::optional<std::string_view> entryRules;  // as newer forms store them, without the two texts
  std::string_view defaultValue, filter;
};

constexpr char kCompactFormVersion = 13;  // the first byte of such a form
bool IsCompactForm(std::string_view data);

// Behind the head of a form comes a list of elements for each page. False: the list ends here. Its
// texts lie in the reader's bytes. The members of a group are a list of their own behind it.
bool ReadCompactElement(ByteReader& bytes, CompactElement& element);

}  // namespace zv
