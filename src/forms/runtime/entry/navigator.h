// The palette at the left of an entry form that has no buttons of its own: it goes from record to
// record and from page to page, and ends the entry.
#pragma once

#include <memory>
#include <vector>

#include "forms/runtime/entry/saisierec.h"

namespace zv {

class ANavigatorControl;

class ANavigator final : public VObject {
 public:
  // Null: the form has buttons, or needs none.
  static std::unique_ptr<ANavigator> CreateNavigator(saisierec& entry);
  ~ANavigator() override;
  ANavigator(const ANavigator&) = delete;
  ANavigator& operator=(const ANavigator&) = delete;

  int16_t Width() const { return fWidth; }
  void DrawNavigator();  // in the current port
  // Follows the mouse; the point is the port's. kNoAction: nothing was chosen.
  StandardAction NavigatorClick(Point point);
  void UpdateNavigator();  // draws later what has changed
  // For scripts that play the user: where the button of an action stands. False: there is none.
  bool FindButton(StandardAction action, Rect& bounds) const;

 private:
  explicit ANavigator(saisierec& entry);
  Rect Bounds() const;
  void AddTextButtons();
  void AddPageControls();

  saisierec& fEntry;
  std::vector<std::unique_ptr<ANavigatorControl>> fControls;
  int16_t fWidth = 0;
  int16_t fBackground = 0;  // a picture; 0: plain
};

}  // namespace zv
