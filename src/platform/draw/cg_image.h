// Images with transparency and smoothed vector drawing.
//
// Contexts count from the bottom left corner upwards, as their callers expect.
#pragma once

#include <cstddef>
#include <functional>

#include "platform/draw/draw_types.h"

struct _cairo_surface;  // cairo_surface_t

namespace zv {

struct CGRect {
  double x, y, width, height;
};

// --- Images. Counted: whoever makes or retains one releases it. Null is ignored ---

struct CGImage;
using CGImageRef = CGImage*;

// Clear where the mask is white, solid where it is black; the mask may be the image itself.
// Null when out of memory.
OSStatus CreateCGImageFromPixMaps(PixMapHandle image, PixMapHandle mask, CGImageRef* out);
CGImageRef CGImageRetain(CGImageRef image);
void CGImageRelease(CGImageRef image);
size_t CGImageGetWidth(CGImageRef image);
size_t CGImageGetHeight(CGImageRef image);

// For the platform's own sources. Pixels are 0xAARRGGBB, colours multiplied by their alpha.
_cairo_surface* DrawSurfaceOf(CGImageRef image);  // borrowed
CGImageRef MakeCGImage(int width, int height, const std::function<uint32_t(int h, int v)>& pixelAt);
uint32_t PremultipliedPixel(uint32_t rgb, uint32_t alpha);

// --- Vector contexts ---

struct CGContext;
using CGContextRef = CGContext*;

// Draws on the port's pixels; the port must outlive the context. Cleared parts turn white.
OSStatus CreateCGContextForPort(CGrafPtr port, CGContextRef* out);
// Draws on the caller's memory: 0xAARRGGBB, colours multiplied by their alpha. Null for rows that
// are too short or not a multiple of 4.
CGContextRef CGBitmapContextCreate(void* pixels, size_t width, size_t height, size_t rowBytes);
void CGContextRelease(CGContextRef context);
void CGContextFlush(CGContextRef context);

void CGContextClearRect(CGContextRef context, CGRect box);
void CGContextFillRect(CGContextRef context, CGRect box);
void CGContextSetRGBFillColor(CGContextRef context, double red, double green, double blue,
                              double alpha);

void CGContextBeginPath(CGContextRef context);
void CGContextMoveToPoint(CGContextRef context, double x, double y);
void CGContextAddLineToPoint(CGContextRef context, double x, double y);
void CGContextAddCurveToPoint(CGContextRef context, double x1, double y1, double x2, double y2,
                              double x, double y);
void CGContextClosePath(CGContextRef context);
void CGContextFillPath(CGContextRef context);

void CGContextDrawImage(CGContextRef context, CGRect box, CGImageRef image);

}  // namespace zv
