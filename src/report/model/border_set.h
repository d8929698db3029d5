// The lines around the cells of a report: each cell has six, of which the inner two show only where
// several cells are looked at together.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace zv {

enum QRLineKind : uint8_t {
  kQRNoLine = 0,
  kQRHairline = 1,
  kQRThinLine = 2,
  kQRLine = 3,
  kQRThickLine = 4,
  kQRMixedLine = 255,  // cells differ, or it isn't to be changed
};

constexpr int32_t kQRDefaultColor = -1;  // drawn as black; colours are 0x00BBGGRR

struct QRBorderLine {
  uint8_t kind = kQRNoLine;
  int32_t color = kQRDefaultColor;
  bool operator==(const QRBorderLine&) const = default;
};

enum QRBorderPlace : uint8_t {
  kQRLeft,
  kQRInnerVertical,
  kQRRight,
  kQRTop,
  kQRInnerHorizontal,
  kQRBottom,
  kQRBorderPlaces,
};

struct QRBorderSet {
  std::array<QRBorderLine, kQRBorderPlaces> lines;

  QRBorderLine& operator[](int place) { return lines[static_cast<size_t>(place)]; }
  const QRBorderLine& operator[](int place) const { return lines[static_cast<size_t>(place)]; }
  bool operator==(const QRBorderSet&) const = default;
};

double QRBorderWidth(uint8_t kind);  // in points; 0: nothing is drawn

// Methods name the lines by bits. -1: the bit is none of them.
int QRBorderPlaceOfBit(int32_t bit);

}  // namespace zv
