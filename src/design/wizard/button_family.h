// What the buttons of a generated form do, and how they look.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "forms/model/layout/layout_object.h"

namespace zv {

// Of the program's own table of actions. The first ones are standard actions of buttons.
enum ButtonActionNumber : int16_t {
  kCancelButton = 1,
  kAcceptButton = 2,
  kNextRecordButton = 3,
  kPreviousRecordButton = 4,
  kFirstRecordButton = 5,
  kLastRecordButton = 6,
  kDeleteButton = 7,
  kNextPageButton = 8,
  kPreviousPageButton = 9,
  kOpenRecordButton = 12,
  kDeleteHighlightedButton = 13,  // in lists and subforms
  kNewRecordButton = 14,

  // Texts in the head of a form.
  kRecordNumberText = 1000,
  kPageNumberText = 1001,
  kDateText = 1002,
  kTimeText = 1003,
  kPageOfPagesText = 1004,
  kDateAndTimeText = 1005,
  kButtonGap = 1006,  // what stands before it goes to the left, what follows to the right
};

struct AButtonAction {
  int16_t number = 0;
  uint8_t standardAction = 0;
  uint16_t forms = 0;  // bit n - 1: offered for forms of kind n
  PStr<31> objectName;
  PStr<63> name;       // as designers see it
  PStr<255> tip;       // empty: none
  std::string method;  // lines of code; empty: none
  ActiveObjectBody::Shortcut shortcut;

  bool IsFor(int16_t kind) const { return (forms >> (kind - 1)) & 1; }
};
const std::vector<AButtonAction>& ListButtonActions();
const AButtonAction* FindButtonAction(int16_t number);  // null: there is none

enum class ButtonKind : int16_t {
  kTitled = 1,            // a push button
  kPicture = 2,           // a picture with an invisible button over it, and its name below
  kHighlightPicture = 3,  // the same, that lights up
  kPictureButton = 4,
  kOrnament = 5,  // a picture alone, which stretches across the bar
  kBevel = 6,     // with picture and name
};

struct AButtonFamily {
  struct Entry {
    int16_t action = 0;
    ButtonKind kind = ButtonKind::kTitled;
    PStr<63> label;
    PStr<31> text;  // format of the button, or the number of a picture
    int16_t picture = 0;
  };

  int16_t number = 0;  // above 0: of the program; else -id of the structure's resource
  PStr<31> name;
  TextLook text;
  int16_t look = 0, border = 0;
  int16_t spacing = 12;
  std::vector<Entry> entries;

  const Entry* Find(int16_t action) const;  // null: it becomes a titled button
  int16_t ClosestButtonId(int16_t action) const;
};

struct ButtonFamilyName {
  PStr<31> name;
  int16_t number = 0;
};
std::vector<ButtonFamilyName> ListButtonFamilies();
// Nothing: there is none, or it can't be read.
std::optional<AButtonFamily> LoadButtonFamily(int16_t number);

}  // namespace zv
