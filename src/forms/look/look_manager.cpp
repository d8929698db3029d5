/*
 * Owns the painters by look number and decides which number applies when none is asked for.
 * InitFromSettings works out a look for each of two platforms from the structure's preferences and
 * gSettings, and the current look follows from that. Functions that ask for a painter, a look
 * number or a look's colour go through the single manager in gLookManager, so they have to run
 * between CreateLookManager and DeleteLookManager.
 */
#include "forms/look/look_manager.h"

#include <memory>

#include "forms/look/classic/printer_look.h"
#include "forms/look/classic/win2000_look.h"
#include "forms/look/classic/win311_look.h"
#include "forms/look/look_painter.h"
#include "forms/look/platinum/grey_look.h"
#include "forms/look/theme/theme_look.h"
#include "net/protocol/resource_types.h"
#include "platform/draw/draw_port.h"
#include "toolbox/core/look_handler.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int16_t kThemePainterLook = 5;
constexpr int8_t kClassicLook = 1;

std::unique_ptr<VI_Manager> gLookManager;

bool IsLook(int32_t number) { return number >= kClassicLook && number <= kPrinterLook; }

int16_t LookOfSetting(int32_t setting) {
  // Numbers that are no look, such as 0, become the theme look.
  return static_cast<int16_t>(IsLook(setting) ? setting : kThemeLook);
}

int8_t ReadLookSetting(int16_t id, int8_t otherwise) {
  int8_t setting = otherwise;
  ReadPrefResource("Look"_4, id, &setting, sizeof setting, kStructurePreferences);
  return setting;
}

// Older structures were made for the classic look.
bool IsStructureMadeForTheme() {
  constexpr Size kThemeByte = 74;
  const Handle prefs = gStructure.GetResource(kStructureType, 0);
  // Byte 74 is the 75th, so the handle has to be larger than 74 bytes.
  return prefs && GetHandleSize(prefs) > kThemeByte && (*prefs)[kThemeByte] != 0;
}

VLookHandler* ToolboxLookOf(const VI_Handler* painter) {
  return GetLookHandler(GetObjectLook(painter));
}

}  // namespace

// The place in the table is the look number; place 0 is null because IsLook accepts numbers from
// 1. A painter has to stand where its number points. Painters can't use LookManager() while they
// are constructed, as gLookManager is set after the whole manager exists.
VI_Manager::VI_Manager()
    : fPainters{nullptr,
                std::make_unique<VI_Handler_MacOS>(),
                std::make_unique<VI_Handler_311>(),
                std::make_unique<VI_Handler_2000>(),
                std::make_unique<VI_Handler_Grey>(),
                std::make_unique<VI_Handler_MacTheme>(kThemePainterLook),
                std::make_unique<VI_Handler_MacTheme>(kThemePainterLook),
                std::make_unique<VI_Handler_Printer>()} {
  InitFromSettings();
}

VI_Manager::~VI_Manager() = default;

void VI_Manager::InitFromSettings() {
  constexpr int16_t kWindowsClients = 2, kMacClients = 3;
  fWindowsLook = fMacLook = kThemeLook;
  if (gStructure.IsOpen()) {
    const int8_t otherwise = IsStructureMadeForTheme() ? kAutomaticLook : kClassicLook;
    fWindowsLook = LookOfSetting(ReadLookSetting(kWindowsClients, kAutomaticLook));
    fMacLook = LookOfSetting(ReadLookSetting(kMacClients, otherwise));
  }
  // A look number in the settings overrides both looks read from the structure.
  if (HasLookNumber()) fWindowsLook = fMacLook = LookOfSetting(gSettings.look);
  // Comes last, since SetCurrentHandler may take fMacLook; a look chosen before is replaced.
  SetCurrentHandler(kAutomaticLook);
}

void VI_Manager::SetCurrentHandler(int16_t look) { fCurrentLook = IsLook(look) ? look : fMacLook; }

VI_Handler& VI_Manager::GetHandler(int16_t look) const {
  // LookOfSetting keeps fMacLook among the looks, so the null at place 0 is not reached.
  return *fPainters[IsLook(look) ? look : fMacLook];
}

int16_t VI_Manager::GetLookIndex(const VI_Handler* painter) const {
  return painter ? painter->GetLook() : GetCurrentHandler().GetLook();
}

int16_t VI_Manager::GetLookSetting(int16_t platform) const {
  constexpr int16_t kWindows = 3, kMac = 4, kThis = -1;
  if (platform == kWindows) return fWindowsLook;
  return platform == kMac || platform == kThis ? fMacLook : kThemePainterLook;
}

void CreateLookManager() { gLookManager = std::make_unique<VI_Manager>(); }

void DeleteLookManager() { gLookManager.reset(); }

VI_Manager& LookManager() { return *gLookManager; }

void ApplyDatabaseLook() {
  constexpr int16_t kOfEverything = 128;
  // The stored number is one less than that of the look: 0 stands for look 1. InitFromSettings
  // reads gSettings.look, so it is set first.
  gSettings.look =
      static_cast<int16_t>(ReadLookSetting(kOfEverything, VI_Manager::kAutomaticLook) + 1);
  LookManager().InitFromSettings();
}

int16_t GetObjectLook(const VI_Handler* painter) { return LookManager().GetLookIndex(painter); }

int16_t GetLookSettingOf(int16_t platform) { return LookManager().GetLookSetting(platform); }

bool IsSameLook(int16_t a, int16_t b) {
  // Two numbers stand for the theme, so kThemeLook is turned into 5 before comparing.
  const auto plain = [](int16_t look) { return look == kThemeLook ? kThemePainterLook : look; };
  return plain(a) == plain(b);
}

void GetColourForLook(int32_t colour, RGBColor& out, int16_t look) {
  LookManager().GetHandler(look).GetColour(colour, out);
}

void SetPenColourFromLook(int32_t colour, const VI_Handler* painter) {
  RGBColor pen;
  // The pen starts with the colour of the port, which remains if the look sets none.
  GetForeColor(&pen);
  GetColourForLook(colour, pen, GetObjectLook(painter));
  RGBForeColor(&pen);
}

void SetForeColorFromLook(int32_t role, const VI_Handler* painter) {
  if (VLookHandler* look = ToolboxLookOf(painter)) SetForeColorRGB24(look->GetColor(role));
}

void SetBackColorFromLook(int32_t role, const VI_Handler* painter) {
  if (VLookHandler* look = ToolboxLookOf(painter)) SetBackColorRGB24(look->GetColor(role));
}

RGBColor AverageRGB(const RGBColor& a, const RGBColor& b) {
  // The sum is an int, so two channels of 65535 don't overflow; halves are rounded down, 255 and 0
  // to 127.
  const auto average = [](uint16_t x, uint16_t y) { return static_cast<uint16_t>((x + y) >> 1); };
  return {average(a.red, b.red), average(a.green, b.green), average(a.blue, b.blue)};
}

void SetForeColorAverage(const RGBColor& a, const RGBColor& b) {
  const RGBColor average = AverageRGB(a, b);
  RGBForeColor(&average);
}

}  // namespace zv
