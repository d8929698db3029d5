// Screens, palettes, colour tables, cursors.
#pragma once

#include "platform/draw/draw_types.h"

namespace zv {

// --- Devices: the screens, and one for each offscreen world ---

GDHandle GetMainDevice();
GDHandle GetDeviceList();  // the first screen, the main one
GDHandle GetNextDevice(GDHandle device);

enum DeviceAttribute : int16_t { kDeviceIsMain = 11, kDeviceIsScreen = 13, kDeviceIsActive = 15 };
Boolean TestDeviceAttribute(GDHandle device, int16_t attribute);

GDHandle GetGDevice();
void SetGDevice(GDHandle device);  // null: the main screen

// 0 when the screen can't show the depth, else the number of its mode.
int16_t HasDepth(GDHandle device, int16_t depth, int16_t whichFlags, int16_t flags);
OSErr SetDepth(GDHandle device, int16_t depth, int16_t whichFlags, int16_t flags);

// All screens together, global. Borrowed.
RgnHandle GetGrayRgn();

// Screens report this depth from now on, and worlds made with depth 0 get it. Windows stay at 32.
void DrawTestScreenDepth(int depth);

// --- Colours ---

// A copy of the 'pltt' resource, as it is stored; null when missing.
PaletteHandle GetNewPalette(int16_t id);
void GetEntryColor(PaletteHandle palette, int16_t index, RGBColor* out);  // black past the end

// The 'clut' resource, else the standard table of 1, 2, 4 or 8 bits, else null. The caller owns it.
CTabHandle GetCTable(int16_t id);
void DisposeCTable(CTabHandle table);

// All parts from 0 to 65535; lightness halfway between the least and the greatest part.
struct HSLColor {
  uint16_t hue, saturation, lightness;
};
void RGB2HSL(const RGBColor* rgb, HSLColor* hsl);
void HSL2RGB(const HSLColor* hsl, RGBColor* rgb);

// Asks the user for a colour; false: cancelled. (0, 0) and (-1, -1) center the dialog.
Boolean GetColor(Point where, ConstStr255Param prompt, const RGBColor* start, RGBColor* out);

// --- Cursors ---

enum CursorID : int16_t { kCursorIBeam = 1, kCursorCross, kCursorPlus, kCursorWatch };
enum ThemeCursor : int16_t {
  kThemeArrow = 0,
  kThemeCopyArrow = 1,
  kThemeClosedHand = 8,
  kThemeOpenHand = 9,
  kThemeResizeLeftRight = 17,
};

void InitCursor();  // the arrow
void SetCursor(const Cursor* cursor);
// The 'CURS' resource, else the built-in one, else null.
CursHandle GetCursor(int16_t id);
OSStatus SetThemeCursor(int16_t cursor);

// Id given to GetCursor for the cursor that is shown; 0 the arrow, -1000 - n theme cursor n.
int DrawTestCursor();

}  // namespace zv
