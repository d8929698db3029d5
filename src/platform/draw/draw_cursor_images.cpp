/*
 * Turns cursor pictures drawn as text into 16 by 16 bit images with a hot spot, and hands them out
 * by number. The conversion runs entirely during compilation: each drawing passes through
 * MakeCursor into a constant table, and at run time BuiltInCursor does no more than index that
 * table. The order of the table is therefore part of the contract with the enumeration that
 * callers use.
 */
#include "platform/draw/draw_cursor_images.h"

#include <string_view>

namespace zv {
namespace {

// '#' black, 'o' white, 'x' inverts what lies below, '.' shows it.
struct CursorDrawing {
  // Column and row counted from 0 at the top left, column first. In the cross, {7, 7} is the pixel
  // where the two lines meet.
  int16_t hotH, hotV;
  // Top row first, 16 characters each. Characters after the sixteenth are not read, and a row left
  // out is an empty view with null data, so reading it stops the compilation.
  std::string_view rows[16];
};

// Being consteval, it cannot be called at run time, so a drawing has to be a constant and its text
// is only needed while compiling.
consteval Cursor MakeCursor(const CursorDrawing& drawing) {
  Cursor cursor{};
  for (int v = 0; v < 16; ++v) {
    uint16_t data = 0, mask = 0;
    for (int h = 0; h < 16; ++h) {
      const char pixel = drawing.rows[v][h];
      // The leftmost pixel is the high bit: column 0 gives 0x8000, column 15 gives 0x0001.
      const uint16_t bit = static_cast<uint16_t>(0x8000 >> h);
      // The two tests are independent, so two bits encode four cases: '#' sets both, 'x' only
      // data, 'o' only mask. The row "o#o............." gives data 0x4000 and mask 0xE000; the
      // first row of the second picture, with 'x' in columns 4, 5, 9 and 10, gives data 0x0C60 and
      // mask 0.
      if (pixel == '#' || pixel == 'x') data |= bit;
      // Any character other than the three tested leaves both bits clear, so a mistyped one
      // compiles and shows what lies below.
      if (pixel == '#' || pixel == 'o') mask |= bit;
    }
    cursor.data[v] = data;
    cursor.mask[v] = mask;
  }
  // Copied as given, without a check against the 16 by 16 square.
  cursor.hotH = drawing.hotH;
  cursor.hotV = drawing.hotV;
  return cursor;
}

// In the order of CursorImage.
// clang-format off
constexpr Cursor kCursors[] = {
    MakeCursor({0, 0, {
        "o...............",
        "oo..............",
        "o#o.............",
        "o##o............",
        "o###o...........",
        "o####o..........",
        "o#####o.........",
        "o######o........",
        "o#######o.......",
        "o########o......",
        "o#####ooooo.....",
        "o##o##o.........",
        "o#o.o##o........",
        "oo..o##o........",
        "o....o##o.......",
        ".....oooo.......",
    }}),
    MakeCursor({7, 8, {
        "....xx...xx.....",
        "......x.x.......",
        ".......x........",
        ".......x........",
        ".......x........",
        ".......x........",
        ".......x........",
        ".......x........",
        ".......x........",
        ".......x........",
        ".......x........",
        ".....xxxxx......",
        ".......x........",
        ".......x........",
        "......x.x.......",
        "....xx...xx.....",
    }}),
    MakeCursor({7, 7, {
        ".......x........",
        ".......x........",
        ".......x........",
        ".......x........",
        ".......x........",
        ".......x........",
        ".......x........",
        "xxxxxxxxxxxxxxx.",
        ".......x........",
        ".......x........",
        ".......x........",
        ".......x........",
        ".......x........",
        ".......x........",
        ".......x........",
        "................",
    }}),
    MakeCursor({7, 7, {
        "................",
        ".....#####......",
        ".....#ooo#......",
        ".....#ooo#......",
        ".....#ooo#......",
        ".#####ooo#####..",
        ".#ooooooooooo#..",
        ".#ooooooooooo#..",
        ".#ooooooooooo#..",
        ".#####ooo#####..",
        ".....#ooo#......",
        ".....#ooo#......",
        ".....#ooo#......",
        ".....#####......",
        "................",
        "................",
    }}),
    MakeCursor({7, 7, {
        "....#######.....",
        "....#######.....",
        "...#########....",
        "..##ooo#ooo##...",
        ".##oooo#oooo##..",
        ".#ooooo#ooooo#..",
        ".#ooooo#ooooo##.",
        ".#o#ooo####o##..",
        ".#ooooooooooo##.",
        ".#ooooooooooo#..",
        ".##ooooooooo##..",
        "..##ooo#ooo##...",
        "...#########....",
        "....#######.....",
        "....#######.....",
        "................",
    }}),
    MakeCursor({0, 0, {
        "o...............",
        "oo..............",
        "o#o.............",
        "o##o............",
        "o###o...........",
        "o####o..........",
        "o#####o.........",
        "o######o........",
        "o#######o.ooooo.",
        "o########ooo#oo.",
        "o#####oooooo#oo.",
        "o##o##o..o#####o",
        "o#o.o##o.ooo#oo.",
        "oo..o##o..oo#oo.",
        "o....o##o.ooooo.",
        ".....oooo.......",
    }}),
    MakeCursor({7, 8, {
        "................",
        "................",
        "................",
        "................",
        "...##.##.##.....",
        "..#oo#oo#oo##...",
        "..#oo#oo#oo#o#..",
        "...#ooooooooo#..",
        "..##ooooooooo#..",
        ".#oooooooooooo#.",
        ".#oooooooooooo#.",
        "..#oooooooooo#..",
        "...#ooooooooo#..",
        "....#oooooooo#..",
        "....#oooooooo#..",
        "....##########..",
    }}),
    MakeCursor({7, 8, {
        ".......##.......",
        "...##.#oo###....",
        "..#oo##oo#oo#...",
        "..#oo##oo#oo#.#.",
        "...#oo#oo#oo##o#",
        "...#oo#oo#oo#oo#",
        ".##.#ooooooo#oo#",
        "#oo##ooooooooooo#",
        "#ooo#oooooooooo#",
        ".#oooooooooooo#.",
        "..#ooooooooooo#.",
        "..#ooooooooooo#.",
        "...#ooooooooo#..",
        "....#oooooooo#..",
        ".....#ooooooo#..",
        ".....#########..",
    }}),
    MakeCursor({7, 7, {
        "................",
        "......ooooo.....",
        "......o#o#o.....",
        "......o#o#o.....",
        "...oo.o#o#o.oo..",
        "..o#o.o#o#o.o#o.",
        ".o##ooo#o#ooo##o",
        "o######o#o######",
        ".o##ooo#o#ooo##o",
        "..o#o.o#o#o.o#o.",
        "...oo.o#o#o.oo..",
        "......o#o#o.....",
        "......o#o#o.....",
        "......ooooo.....",
        "................",
        "................",
    }}),
};
// clang-format on

}  // namespace

// The value of the enumerator is the index, so it must lie between 0 and 8 for the nine pictures;
// a picture added or moved needs the same change in CursorImage. The reference points into the
// constant table and stays valid as long as the program runs, so callers need neither copy nor
// free it.
const Cursor& BuiltInCursor(CursorImage image) { return kCursors[static_cast<int>(image)]; }

}  // namespace zv
