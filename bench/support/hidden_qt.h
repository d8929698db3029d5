// Qt without a display, as long as this lives. Make it before anything of Qt that shows.
#pragma once

#include <QApplication>

namespace zv {

class HiddenQt {
 public:
  HiddenQt() : fApplication(Arguments(), nullptr) {}

 private:
  static int& Arguments() {
    static int count = 0;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    return count;
  }

  QApplication fApplication;
};

}  // namespace zv
