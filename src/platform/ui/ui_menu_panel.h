// A menu that is open on the screen: where its items lie, and how they look.
#pragma once

#include "platform/draw/text_layout.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_menu_list.h"

namespace zv {

class MenuPanel {
 public:
  static constexpr int kNotPopUp = -1;
  // Opens with the top left at `at`, as far as the screen allows. In a pop-up menu `item` lies
  // there; 0: the menu's top.
  MenuPanel(MenuObject& menu, Point at, int item = kNotPopUp);
  ~MenuPanel();
  MenuPanel(const MenuPanel&) = delete;
  MenuPanel& operator=(const MenuPanel&) = delete;

  MenuObject& Menu() const { return fMenu; }
  const Rect& Bounds() const { return fBounds; }  // global
  int Selected() const { return fSelected; }
  Rect ItemBounds(int item) const;  // global

  // Selects what lies under the mouse, scrolling at the ends; 0 outside and for items that can't be
  // chosen.
  void Follow(Point mouse);
  void Roll(int lines);  // as the wheel does; positive: up
  void Select(int item);
  // To the next item that can be chosen, round the ends; with a letter: that begins with it.
  void Step(int direction, char16_t letter = 0);
  void Leap(int rows);  // as far as there are items
  // The same to the left or right, in menus that draw themselves. False: this is none.
  bool StepSideways(int direction);
  void ShowAlternates(uint16_t modifiers);

  // Must be followed again and again while the mouse stands still.
  bool IsRestless() const { return fMenu.definition || fScrolling; }

 private:
  struct Row {
    int item;
    int top, height;  // in the whole menu
  };

  void Measure();
  void Place(Point at, int item);
  void Draw();
  void DrawRow(const Row& row);
  void DrawContent(const MenuItem& item, const Rect& box, bool selected);
  const Row* RowOf(int item) const;
  Rect BoundsOf(const Row& row) const;
  void FollowDefinition(Point mouse);
  void StepDefinition(int right, int down);
  void Scroll(Point mouse);
  void ScrollTo(const Row& row);
  bool IsCut() const { return fHeight > fBounds.bottom - fBounds.top; }

  MenuObject& fMenu;
  HostLayer fLayer;
  CGrafPtr fPort = nullptr;
  Rect fBounds{};
  std::vector<Row> fRows;
  int fHeight = 0;  // of all rows
  int fScrolled = 0;
  bool fScrolling = false;
  int fSelected = 0;
  Rect fSelectedBounds{};   // of a menu that draws itself
  Point fMouse{};           // the same, where it was last
  bool fIsStepped = false;  // a key has marked the item; the mouse counts when it moves again
  uint16_t fModifiers = 0;
};

// The look's font for the menu, or its own.
TextStyle MenuTextStyle(const MenuObject& menu, uint16_t themeFont);

}  // namespace zv
