// Commands get whatever a method may hand them.
#include <cmath>
#include <limits>
#include <random>

#include "chart/document/storage/page_picture.h"
#include "chart/document/storage/page_stream.h"
#include "tests/chart/commands/commands_fixture.h"

namespace zv {
namespace {

// Room for one parameter or result of any kind. Which member counts is known only from the
// PluginCell kept beside it, so both must be passed on together.
union Cell {
  int64_t word;
  double real;
  uint8_t string[256];
  ZvText text;
  ZvDate date;
  Handle handle;
  TypedValue value;
};

// Holds the parameters and the result of one call. Fill makes them to suit the command, Addresses
// and Result go to the plugin, and Release frees what the cells own after the call. The generator
// and the references are borrowed and must outlive it.
class RandomCells {
 public:
  RandomCells(std::mt19937& random, const std::vector<int32_t>& references)
      : fRandom(random), fReferences(references) {}

  void Fill(const PluginNames::Command& command) {
    for (size_t i = 0; i < command.parameters.size(); ++i) {
      fKinds[i] = command.parameters[i];
      // The addresses point into this same object, so it must stay where it is until the call is
      // over.
      fAddresses[i] = &fCells[i];
      Fill(fCells[i], fKinds[i], i == 0);
    }
    fCount = command.parameters.size();
    fResultKind = command.result;
    // Cleared so that Release finds no stray handle if the command sets no result.
    fResult.word = 0;
    if (fResultKind == kTextCell) fResult.text = {};
  }
  void Release() {
    for (size_t i = 0; i < fCount; ++i) Release(fCells[i], fKinds[i]);
    Release(fResult, fResultKind);
  }
  void** Addresses() { return fAddresses; }
  void* Result() { return &fResult; }

 private:
  template <class T>
  T One(std::initializer_list<T> list) {
    return list.begin()[fRandom() % list.size()];
  }
  // A third are small numbers from 0 to 11. A sixth of the rest are thousands with a little added,
  // such as 24*1000+1=24001, the shape of menu item numbers. The others are limits and their
  // neighbours, or any 32 bits at all.
  int32_t Number() {
    if (fRandom() % 3 == 0) return static_cast<int32_t>(fRandom() % 12);
    if (fRandom() % 6 == 0) return static_cast<int32_t>(fRandom() % 26 * 1000 + fRandom() % 15);
    return One<int32_t>({-32000, -3, -2, -1, 0, 1, 2, 3, 5, 8, 100, 101, 200, 1000, 24001, 70000,
                         INT32_MIN, INT32_MAX, static_cast<int32_t>(fRandom())});
  }
  // Half are plain values from 0 to 249.5. The rest are hard to convert: no number, infinite, or
  // just too large, as 2147483648 is for 32 bits and 40000 for 16.
  double Real() {
    constexpr double kInfinite = std::numeric_limits<double>::infinity();
    if (fRandom() % 2 == 0) return fRandom() % 500 / 2.0;
    return One<double>({std::nan(""), 1e300, -1e300, kInfinite, -kInfinite, 2147483648.0, -32000,
                        -1, 0, 1e-300, 0.5, 40000});
  }
  // 255 is the most a string with a length byte can hold. The characters are those that formats
  // and numbers are made of, so some texts almost make sense.
  std::string Text() {
    std::string text(One<size_t>({0, 1, 2, 5, 40, 255}), ' ');
    for (char& c : text) c = One<char>({'#', '0', '9', '1', ',', '.', '%', '@', 'a', '\xC7', '\r'});
    return text;
  }
  void FillArray(TypedValue& value) {
    // The last two aren't arrays, so commands also get values of the wrong type.
    constexpr uint8_t kTypes[] = {kZvRealArray,    kZvIntegerArray, kZvLongintArray, kZvDateArray,
                                  kZvTextArray,    kZvPictureArray, kZvPointerArray, kZvStringArray,
                                  kZvBooleanArray, kZvArray2D,      kZvUndefined,    kZvReal};
    const uint8_t type = kTypes[fRandom() % std::size(kTypes)];
    NewArrayOfType(value, type, 10);
    if (value.type == kZvUndefined) return;
    const auto count = static_cast<int32_t>(fRandom() % 6);
    ResizeArrayValue(value, count);
    // Elements count from 1.
    for (int32_t i = 1; i <= count; ++i) {
      SetNumericArrayElement(value, i, Number());
      SetTextArrayElement(value, i, Text());
      // Comes last, so that infinite values and those that are no number aren't overwritten by the
      // setters.
      if (value.type == kZvRealArray) ElementAt<double>(value, i) = Real();
    }
  }
  void Fill(Cell& cell, PluginCell kind, bool isFirst) {
    cell.word = 0;
    const std::string text = Text();
    switch (kind) {
      case kLongCell:
        // Seven times out of eight the first number is one of the page references; pure chance
        // would hardly ever hit a page, and the commands would get no further than that.
        cell.word =
            isFirst && fRandom() % 8 != 0 ? fReferences[fRandom() % fReferences.size()] : Number();
        break;
      case kDoubleCell: cell.real = Real(); break;
      case kStringCell: PBuffer(cell.string).Assign(text); break;
      case kTextCell:
        cell.text = {static_cast<int16_t>(text.size()), NewHandleOf(text.data(), text.size())};
        break;
      // Parts are drawn independently, which also gives impossible dates such as day 31 of month
      // 99.
      case kDateCell:
        cell.date = {One<int16_t>({0, 1, 31, -5}), One<int16_t>({0, 2, 12, 99}),
                     One<int16_t>({0, 1, 2004, 32767, -1})};
        break;
      case kPictureCell:
        // Either no picture at all, or bytes that needn't be one.
        cell.handle = fRandom() % 3 == 0 ? nullptr : NewHandleOf(text.data(), text.size());
        break;
      default: FillArray(cell.value);
    }
  }
  // Only texts, pictures and arrays own memory. What counts is what stands in the cell after the
  // call, not what Fill put there.
  static void Release(Cell& cell, PluginCell kind) {
    if (kind == kTextCell && cell.text.characters) DisposeHandle(cell.text.characters);
    if (kind == kPictureCell && cell.handle) DisposeHandle(cell.handle);
    if (kind == kArrayCell) ClearValue(cell.value);
  }

  std::mt19937& fRandom;
  const std::vector<int32_t>& fReferences;
  Cell fCells[kMostPluginParameters], fResult;
  PluginCell fKinds[kMostPluginParameters] = {}, fResultKind = kNoCell;
  size_t fCount = 0;
  void* fAddresses[kMostPluginParameters];
};

// Paper and dialogs take too long for thousands of calls.
bool IsForUsers(int16_t routine) {
  return routine == 1 || routine == 2 || routine == 3 || routine == 56 || routine == 57 ||
         routine == 500;
}

TEST_F(ChartCommandsTest, SurviveWhateverTheyAreGiven) {
  const char* const wanted = std::getenv("ZV_CALLS");
  // ZV_CALLS sets another number of calls. The seed is fixed, so a failure comes back at the same
  // call.
  const int calls = wanted ? std::atoi(wanted) : 3000;
  std::mt19937 random(7);
  const ChartArea* hidden = ChartArea::MakeHidden();
  // The visible page is listed twice to be hit more often; the last two stand for references that
  // belong to neither page.
  const std::vector<int32_t> references = {area->GetReference(), area->GetReference(),
                                           hidden->GetReference(), -1, 4711};
  Set("aNames", TextArray({"North", "South"}));
  Set("aValues", RealArray({10, 20, 30, 40}));
  for (int i = 0; i < calls; ++i) {
    // The calls may delete or spoil everything, so the page starts afresh every 200, beginning
    // with the first.
    if (i % 200 == 0) {  // something to work on
      Run("Clear chart page(page)");
      for (const char* kind : {"Column chart", "Pie chart", "Point chart", "Columns in space"})
        Run("chart:=New chart of arrays(page;" + std::string(kind) + ";1;aNames;aNames;aValues)");
      Run("text:=New chart text(page;10;10;200;40;\"Hello\")\n"
          "box:=New chart rectangle(page;10;60;200;90;5)");
    }
    const PluginNames::Command& command =
        gPluginNames.commands[random() % gPluginNames.commands.size()];
    if (IsForUsers(command.routine)) continue;
    RandomCells cells(random, references);
    cells.Fill(command);
    // The name starts with its length byte, which is skipped.
    SCOPED_TRACE(command.name.bytes + 1);
    ChartPluginMain(command.routine, cells.Addresses(), nullptr, cells.Result());
    cells.Release();
    // Drawing reaches damage that the command itself wouldn't notice.
    if (i % 20 == 0) DrawPagePicture(Page().GetObjects());
  }
  StoredPage stored;
  // Whatever the calls have done, the page must still be sound when written and read back, with no
  // object lost.
  EXPECT_EQ(ReadPage(WritePage(Page()), stored), kPageIsSound);
  EXPECT_EQ(stored.contents.objects.size(), Page().GetObjects().size());
}

}  // namespace
}  // namespace zv
