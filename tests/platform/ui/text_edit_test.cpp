#include "platform/ui/text_edit.h"

#include <string>

#include "platform/base/clock.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/ui_scrap.h"
#include "tests/platform/draw/text_fixture.h"

namespace zv {
namespace {

enum Key : int16_t { kBackspace = 8, kLeft = 28, kRight, kUp, kDown, kForwardDelete = 127 };

class TextEdit : public TextPortTest {
 protected:
  ~TextEdit() override { TEDispose(fText); }

  void Set(const std::string& text) {
    TESetText(text.data(), static_cast<int32_t>(text.size()), fText);
  }
  void Type(const std::string& text) {
    for (char c : text) TEKey(c, fText);
  }
  std::string Text() const { return {*(*fText)->hText, static_cast<size_t>((*fText)->teLength)}; }
  // The text with its selection in brackets, or the caret.
  std::string State() const {
    std::string text = Text();
    const auto start = static_cast<size_t>((*fText)->selStart),
               end = static_cast<size_t>((*fText)->selEnd);
    if (start == end) return text.insert(start, "|");
    return text.insert(end, "]").insert(start, "[");
  }
  Point PointIn(int16_t offset) const {
    const Point p = TEGetPoint(offset, fText);
    return {static_cast<int16_t>(p.v - 3), p.h};
  }

  Rect fBox{10, 10, 90, 110};
  TEHandle fText = TENew(&fBox, &fBox);
};

TEST_F(TextEdit, KeysEditAndMove) {
  struct {
    const char* text;
    int start, end;
    int16_t key;
    const char* after;
  } constexpr kCases[] = {
      {"abc", 1, 1, 'x', "ax|bc"},
      {"abc", 1, 3, 'x', "ax|"},
      {"abc", 0, 0, kBackspace, "|abc"},
      {"abc", 2, 2, kBackspace, "a|c"},
      {"abc", 0, 2, kBackspace, "|c"},
      {"abc", 1, 1, kForwardDelete, "a|c"},
      {"abc", 3, 3, kForwardDelete, "abc|"},
      {"abc", 1, 2, kForwardDelete, "a|c"},
      {"abc", 1, 3, kLeft, "a|bc"},
      {"abc", 1, 3, kRight, "abc|"},
      {"abc", 0, 0, kLeft, "|abc"},
      {"abc", 2, 2, kRight, "abc|"},
      {"abc\rdef", 6, 6, kUp, "ab|c\rdef"},
      {"abc\rdef", 2, 2, kUp, "|abc\rdef"},
      {"abc\rdef", 1, 1, kDown, "abc\rd|ef"},
      {"abc\rdef", 5, 5, kDown, "abc\rdef|"},
      {"abc\r", 1, 1, kDown, "abc\r|"},
  };
  for (const auto& c : kCases) {
    Set(c.text);
    TESetSelect(c.start, c.end, fText);
    TEKey(c.key, fText);
    EXPECT_EQ(State(), c.after) << c.text << " " << c.start << " " << c.end << " key " << c.key;
  }
}

TEST_F(TextEdit, LinesAreCountedWithoutTheEmptyOneAfterAReturn) {
  const std::pair<const char*, std::vector<int16_t>> cases[] = {
      {"", {0}}, {"abc", {0, 3}}, {"ab\r", {0, 3}}, {"ab\r\rc", {0, 3, 4, 5}}};
  for (const auto& [text, starts] : cases) {
    Set(text);
    EXPECT_EQ((*fText)->lineStarts, starts) << text;
    EXPECT_EQ((*fText)->nLines, static_cast<int16_t>(starts.size() - 1));
    EXPECT_EQ(TEGetHeight(32767, 0, fText), (*fText)->nLines * (*fText)->lineHeight);
  }
}

TEST_F(TextEdit, TakesChangedFieldsWhenItCalculates) {
  Set("first");
  SetHandleSize((*fText)->hText, 9);
  std::copy_n("one two 3", 9, *(*fText)->hText);
  (*fText)->destRect.right =
      static_cast<int16_t>((*fText)->destRect.left + StringWidth("one tw"_p));
  (*fText)->lineHeight = 20;
  TECalText(fText);
  EXPECT_EQ((*fText)->lineStarts, (std::vector<int16_t>{0, 4, 9}));
  EXPECT_EQ(TEGetHeight(2, 1, fText), 40);

  SetHandleSize((*fText)->hText, 0);
  TECalText(fText);
  EXPECT_EQ(State(), "|");
  Type("ok");
  EXPECT_EQ(State(), "ok|");
  SetHandleSize((*fText)->hText, 1);
  (*fText)->teLength = 1;
  Type("n");
  EXPECT_EQ(State(), "on|") << "without TECalText";

  Set("one two 3");
  (*fText)->crOnly = -1;
  TECalText(fText);
  EXPECT_EQ((*fText)->nLines, 1);
}

TEST_F(TextEdit, InsertingKeepsTheSelectionBehindTheText) {
  Set("abcd");
  TESetSelect(1, 3, fText);
  TEInsert("xy", 2, fText);
  EXPECT_EQ(State(), "axy[bc]d");
  TESetSelect(2, 32767, fText);
  EXPECT_EQ(State(), "ax[ybcd]");
}

TEST_F(TextEdit, HoldsNoMoreThan32767Characters) {
  Set(std::string(32766, 'a'));
  Type("bc");
  EXPECT_EQ((*fText)->teLength, 32767);
  EXPECT_EQ((*fText)->selStart, 32767);
  TEInsert("dd", 2, fText);
  EXPECT_EQ(Text().back(), 'b');
}

TEST_F(TextEdit, ClicksSelectAndDoubleClicksTakeWords) {
  TestClock();
  Set("one two three");
  TEClick(PointIn(5), false, fText);
  EXPECT_EQ(State(), "one t|wo three");
  TEClick(PointIn(5), false, fText);
  EXPECT_EQ(State(), "one [two] three");
  TestAdvance(100);
  TEClick(PointIn(10), true, fText);
  EXPECT_EQ(State(), "one [two th]ree");
  TestAdvance(100);
  TEClick(PointIn(1), true, fText);
  EXPECT_EQ(State(), "o[ne two th]ree");
}

TEST_F(TextEdit, DrawsNothingOutsideItsViewOrTheClipOrWithoutPort) {
  Set("The quick brown fox jumps over the lazy dog again and again and again and again.");
  TEActivate(fText);
  const Rect nothing{};
  ClipRect(&nothing);
  TEUpdate(&fBox, fText);
  (*fText)->inPort = nullptr;
  TEUpdate(&fBox, fText);
  Type("x");
  (*fText)->inPort = fPort;
  EXPECT_EQ(DrawTestText(fPort).find_first_not_of(".\n"), std::string::npos);

  const Rect all{0, 0, 100, 200};
  ClipRect(&all);
  TEUpdate(&all, fText);
  for (int h = 0; h < 200; ++h)
    for (int v = 0; v < 100; ++v)
      if (h < 10 || h >= 110 || v < 10 || v >= 90) {
        ASSERT_EQ(DrawTestPixel(fPort, h, v), 0xFFFFFFu) << h << " " << v;
      }
  EXPECT_NE(DrawTestText(fPort).find('#'), std::string::npos);
}

TEST_F(TextEdit, CaretBlinksAndSelectionShowsOnlyWhileActive) {
  TestClock();
  Set("abc");
  const Point at = PointIn(3);
  auto caret = [&] { return DrawTestPixel(fPort, at.h - 1, at.v); };
  EXPECT_EQ(caret(), 0xFFFFFFu);
  TEActivate(fText);
  EXPECT_EQ(caret(), 0u);
  TEIdle(fText);
  EXPECT_EQ(caret(), 0u);
  TestAdvance(40);
  TEIdle(fText);
  EXPECT_EQ(caret(), 0xFFFFFFu);
  TESetSelect(0, 3, fText);
  EXPECT_EQ(DrawTestPixel(fPort, 12, TEGetPoint(0, fText).v - 1), 0xB5D5FFu);
  TEDeactivate(fText);
  EXPECT_EQ(DrawTestPixel(fPort, 12, TEGetPoint(0, fText).v - 1), 0xFFFFFFu);
}

TEST_F(TextEdit, AutoViewScrollsByLinesToTheCaret) {
  TEAutoView(true, fText);
  Set("1\r2\r3\r4\r5\r6\r7\r8\r9\r");
  TESelView(fText);
  const TERec& te = **fText;
  EXPECT_LE(TEGetPoint(te.teLength, fText).v, te.viewRect.bottom);
  EXPECT_EQ((te.viewRect.top - te.destRect.top) % te.lineHeight, 0);
  TESetSelect(0, 0, fText);
  TESelView(fText);
  EXPECT_EQ(te.destRect.top, te.viewRect.top);
}

TEST_F(TextEdit, TextBoxErasesThroughTheRectangleProcedure) {
  const Rect box{20, 20, 60, 120};
  PaintRect(&box);
  CQDProcs procs;
  SetStdCProcs(&procs);
  procs.rect = [](GrafVerb, const Rect*) {};
  SetPortGrafProcs(fPort, &procs);
  TETextBox("text", 4, &box, kJustifyLeft);
  EXPECT_EQ(DrawTestPixel(fPort, 110, 50), 0u);
  SetPortGrafProcs(fPort, nullptr);
  TETextBox("text", 4, &box, kJustifyLeft);
  EXPECT_EQ(DrawTestPixel(fPort, 110, 50), 0xFFFFFFu);
}

class StyledTextEdit : public TextEdit {
 protected:
  StyledTextEdit() {
    TEDispose(fText);
    fText = TEStyleNew(&fBox, &fBox);
  }
  // The faces of all characters as digits.
  std::string Faces() const {
    std::string faces;
    for (int16_t i = 0; i < (*fText)->teLength; ++i) {
      TextStyle style;
      int16_t height, ascent;
      TEGetStyle(i, &style, &height, &ascent, fText);
      faces += static_cast<char>('0' + style.face);
    }
    return faces;
  }
  void SetFace(int start, int end, int16_t mode, uint8_t face) {
    const TextStyle style{.face = face};
    TESetSelect(start, end, fText);
    TESetStyle(mode, &style, false, fText);
  }
};

TEST_F(StyledTextEdit, FacesAreReplacedOrToggled) {
  Set("abcdef");
  SetFace(1, 4, kTEFace, kFaceBold);
  EXPECT_EQ(Faces(), "011100");
  SetFace(0, 6, kTEFace | kTEToggleFaces, kFaceBold);
  EXPECT_EQ(Faces(), "111111");
  SetFace(2, 4, kTEFace | kTEToggleFaces, kFaceBold);
  EXPECT_EQ(Faces(), "110011");
  SetFace(0, 3, kTEFace, kFaceItalic);
  EXPECT_EQ(Faces(), "222011");

  TESetSelect(3, 6, fText);
  int16_t mode = kTEAll;
  TextStyle style;
  EXPECT_FALSE(TEContinuousStyle(&mode, &style, fText));
  EXPECT_EQ(mode, kTEFont | kTESize | kTEColor);
}

TEST_F(StyledTextEdit, TypingTakesTheStyleAtTheCaret) {
  Set("ab");
  SetFace(0, 1, kTEFace, kFaceBold);
  TESetSelect(1, 1, fText);
  Type("x");
  EXPECT_EQ(Faces(), "110");
  SetFace(2, 2, kTEFace, kFaceItalic);  // for what is typed next
  Type("yz");
  EXPECT_EQ(Text(), "axyzb");
  EXPECT_EQ(Faces(), "11220");
}

TEST_F(StyledTextEdit, LinesAreAsHighAsTheirLargestStyle) {
  Set("a\rb");
  const TextStyle large{.size = 30};
  TESetSelect(0, 1, fText);
  TESetStyle(kTESize, &large, false, fText);
  EXPECT_GT(TEGetHeight(1, 1, fText), 30);
  EXPECT_LT(TEGetHeight(2, 2, fText), 20);
  EXPECT_EQ((*fText)->lineHeight, -1);
  const TEStyleRec* styles = TEGetStyleHandle(fText);
  EXPECT_EQ(styles->nRuns, 2);
  EXPECT_EQ(styles->nStyles, 2);
  EXPECT_EQ(styles->runs[1].start, 1);
}

TEST_F(StyledTextEdit, StyleScrapsAreStoredBigEndianAndBringStylesBack) {
  Set("abcdef");
  SetFace(2, 4, kTEFace, kFaceBold);
  TESetSelect(1, 6, fText);
  StyleScrapHandle scrap = TEGetStyleScrapHandle(fText);
  ASSERT_EQ(GetHandleSize(reinterpret_cast<Handle>(scrap)), 2 + 3 * 20);
  const std::string bytes(*reinterpret_cast<Handle>(scrap), 62);
  EXPECT_EQ(bytes.substr(0, 6), std::string("\0\3\0\0\0\0", 6));
  EXPECT_EQ(bytes.substr(22, 4), std::string("\0\0\0\1", 4));

  SetFace(0, 6, kTEFace, kFacePlain);
  TEUseStyleScrap(0, 6, scrap, false, fText);
  EXPECT_EQ(Faces(), "011000");
  TESetSelect(0, 0, fText);
  TEStyleInsert("xyz", 3, scrap, fText);
  EXPECT_EQ(Faces(), "011011000");

  // Counts and starts that the data doesn't bear out change nothing else.
  (*scrap)->count = 32767;
  (*scrap)->elements[1].start = -5;
  TEUseStyleScrap(0, 3, scrap, false, fText);
  EXPECT_EQ(Faces().substr(3), "011000");
  DisposeHandle(reinterpret_cast<Handle>(scrap));
}

TEST_F(StyledTextEdit, CopiesThroughTheClipboardWithStyles) {
  Set("abcd");
  SetFace(1, 2, kTEFace, kFaceBold);
  TESetSelect(0, 3, fText);
  TECut(fText);
  EXPECT_EQ(State(), "|d");
  TEStylePaste(fText);
  TEPaste(fText);
  EXPECT_EQ(State(), "abcabc|d");
  EXPECT_EQ(Faces(), "0100000");
}

TEST_F(TextEdit, PlainRecordsShareAScrapOfTheirOwn) {
  ASSERT_EQ(ClearCurrentScrap(), 0);
  Set("abcd");
  TESetSelect(1, 3, fText);
  TECopy(fText);
  TESetSelect(4, 4, fText);
  TEPaste(fText);
  EXPECT_EQ(State(), "abcdbc|");
}

}  // namespace
}  // namespace zv
