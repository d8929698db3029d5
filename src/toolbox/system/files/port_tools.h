// Small services for ports, windows and menus.
#pragma once

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

const Pattern* GetDarkGrayPattern();
const Pattern* GetLightGrayPattern();
const Pattern* GetGrayPattern();
const Pattern* GetBlackPattern();
const Pattern* GetWhitePattern();

// Show at once what was drawn. False: the port doesn't wait with it anyway.
bool FlushPortBuffer(CGrafPtr port);
bool FlushCurrentPortBuffer();
bool FlushWindowBuffer(WindowRef window);  // null: the current port's

void InvalidateAllWindows();  // frames and contents

// Nothing is written when an argument is null.
void GetPortVisibleBounds(CGrafPtr port, Rect* bounds);
void GetWindowVisibleBounds(WindowRef window, Rect* bounds);
void GetPortClipBounds(CGrafPtr port, Rect* bounds);

void HiliteRect(const Rect* box);  // in the highlight colour; a second time takes it away
void DrawTextQuartz(const char* text, int16_t length, int16_t h, int16_t v);

// Bit 0 for the menu itself, bits 1 to 31 for its items.
uint32_t GetMenuEnableBits(MenuRef menu);
void SetMenuFontDeep(MenuRef menu, int16_t font, uint16_t size);  // of its submenus too

// Whether pages are handed to the printer as pictures with PostScript in them. On: 1.
void SetPictPostScriptPrinting(int32_t mode);
bool IsPictPostScriptPrinting();

}  // namespace zv
