// How often the program's converters work and how fast, counted while the page exists.
#pragma once

#include <cstdint>
#include <vector>

#include "shell/dialogs.h"
#include "toolbox/system/intl/conversion_figures.h"

namespace zv {

class ConversionPage {
 public:
  explicit ConversionPage(DialogContext& dialog);
  ~ConversionPage();
  ConversionPage(const ConversionPage&) = delete;
  ConversionPage& operator=(const ConversionPage&) = delete;

  void Show();  // the converters that there are now, and the figures of the chosen one
  void TakeHit(PView object);

 private:
  void ShowFigures();

  DialogContext& fDialog;
  FiguresOfConverters fFigures;
  std::vector<int16_t> fDialects;  // by the items of the menu; 0: the default one
};

}  // namespace zv
