/* What modules may call out of the running program, beside the host entry of zvplugin.h. */
#ifndef ZVCALLS_H
#define ZVCALLS_H

#include "zvmodule.h"
#include "zvplugin.h"

/* Memory. Sizes are in bytes; a call that fails gives null or changes nothing, and MemError says
 * why. */
ZV_C int16_t MemError(void);
ZV_C ZvHandle NewHandle(int32_t size);
ZV_C ZvHandle NewHandleClear(int32_t size);
ZV_C void DisposeHandle(ZvHandle handle);
ZV_C int32_t GetHandleSize(ZvHandle handle);
ZV_C void SetHandleSize(ZvHandle handle, int32_t size);
ZV_C void HLock(ZvHandle handle);
ZV_C void HUnlock(ZvHandle handle);

/* The UTF-8 path of a file reference that the program handed over. 0 when done. */
struct FSRef;
ZV_C int32_t FSRefMakePath(const struct FSRef* reference, uint8_t* path, uint32_t size);

/* Drawing into the current port, in its coordinates. The horizontal number comes first. */
typedef struct ZvColor {
  uint16_t red, green, blue;
} ZvColor;

ZV_C void ZvLocalToGlobal(ZvPoint* place); /* from the port to the screen */
ZV_C void PenNormal(void);
ZV_C void RGBForeColor(const ZvColor* color);
ZV_C void RGBBackColor(const ZvColor* color);
ZV_C void MoveTo(int h, int v);
ZV_C void LineTo(int h, int v);
ZV_C void FrameRect(const ZvRect* box);
ZV_C void PaintRect(const ZvRect* box);
ZV_C void EraseRect(const ZvRect* box);
ZV_C void TextFont(int font);
ZV_C void TextFace(int face);
ZV_C void TextSize(int size);
/* Length-prefixed texts. */
ZV_C void DrawString(const uint8_t* text);
ZV_C int16_t StringWidth(const uint8_t* text);

#endif
