// The looks of the program, and which one the open database has.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "platform/draw/draw_types.h"
#include "toolbox/core/look_handler.h"

namespace zv {

class VI_Handler;

constexpr int16_t kPrinterLook = 7;  // of what is drawn on paper

// Painters by look number. Numbers outside stand for the look that the database has by itself.
class VI_Manager {
 public:
  static constexpr int8_t kAutomaticLook = -1;

  VI_Manager();
  ~VI_Manager();
  VI_Manager(const VI_Manager&) = delete;
  VI_Manager& operator=(const VI_Manager&) = delete;

  // Reads the settings of the open database; without one everything is automatic.
  void InitFromSettings();

  void SetCurrentHandler(int16_t look);
  VI_Handler& GetHandler(int16_t look) const;
  VI_Handler& GetCurrentHandler() const { return GetHandler(fCurrentLook); }
  // Of the program's own dialogs, whatever the database's look is.
  VI_Handler& GetInterfaceHandler() const { return *fPainters[kThemeLook]; }

  int16_t GetLookIndex(const VI_Handler* painter) const;  // null: the current one
  // 3: of clients on Windows; 4 and -1: of this platform.
  int16_t GetLookSetting(int16_t platform) const;

 private:
  std::array<std::unique_ptr<VI_Handler>, kPrinterLook + 1> fPainters;  // none is number 0
  int16_t fCurrentLook, fWindowsLook, fMacLook;
};

// Between the two calls there are looks.
void CreateLookManager();
void DeleteLookManager();
VI_Manager& LookManager();

// After a database has opened, or its settings have changed. Windows aren't drawn anew.
void ApplyDatabaseLook();

inline void SelectLook(int16_t look) { LookManager().SetCurrentHandler(look); }
int16_t GetObjectLook(const VI_Handler* painter);
int16_t GetLookSettingOf(int16_t platform);
bool IsSameLook(int16_t a, int16_t b);  // 5 and 6 draw alike

// Colour numbers of a look, see VI_Handler::GetColour.
void GetColourForLook(int32_t colour, RGBColor& out, int16_t look);
void SetPenColourFromLook(int32_t colour, const VI_Handler* painter);
// Colour roles of the toolbox's looks, see VLookHandler.
void SetForeColorFromLook(int32_t role, const VI_Handler* painter);
void SetBackColorFromLook(int32_t role, const VI_Handler* painter);

RGBColor AverageRGB(const RGBColor& a, const RGBColor& b);
void SetForeColorAverage(const RGBColor& a, const RGBColor& b);

}  // namespace zv
