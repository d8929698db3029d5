// For tests: looks at what was drawn.
#pragma once

#include <string>
#include <vector>

#include "platform/draw/draw_types.h"

namespace zv {

// The pixels of a port as rows of characters, each row ended by a line feed: '.' is white, '#'
// black, 'a', 'b' ... are other colours by first appearance. Without a rectangle: the whole port.
std::string DrawTestText(CGrafPtr port);
std::string DrawTestText(CGrafPtr port, const Rect& box);

uint32_t DrawTestPixel(CGrafPtr port, int h, int v);  // 0xRRGGBB
uint64_t DrawTestHash(CGrafPtr port, const Rect& box);

bool DrawTestPNG(CGrafPtr port, const std::string& path);
bool DrawTestPNG(const BitMap& map, const std::string& path);

// Compares with a reference picture: true when no colour part differs by more than `tolerance`
// outside the ignored rectangles. A failure says why on stderr and leaves the picture and a map of
// the differences, named like the reference, in the temporary folder. With ZV_TEST_UPDATE=1 the
// reference is written instead.
bool DrawTestSame(CGrafPtr port, const std::string& reference, int tolerance = 0,
                  const std::vector<Rect>& ignored = {});
bool DrawTestSame(const BitMap& map, const std::string& reference, int tolerance = 0,
                  const std::vector<Rect>& ignored = {});

// One operation a line, from the clip on: what a recorded picture draws.
std::string DrawTestListPicture(PicHandle picture);

// A printed page that can be looked at like any other port; one unit is one pixel.
class DrawTestPage {
 public:
  explicit DrawTestPage(const Rect& bounds);
  ~DrawTestPage();
  DrawTestPage(const DrawTestPage&) = delete;
  DrawTestPage& operator=(const DrawTestPage&) = delete;

  CGrafPtr Port() const { return fPort; }

 private:
  CGrafPtr fPort;
};

}  // namespace zv
