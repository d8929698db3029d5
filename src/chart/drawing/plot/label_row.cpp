/*
 * Decides which labels of an axis are shown and whether all would fit. LabelsStandApart only
 * answers whether neighbours keep their distance, stopping at the first that don't. ChooseLabels
 * widens the step between labels until they no longer touch, then drops those still in the way.
 * Both lay out and compare labels through RowBuilder, and with alternate rows compare only labels
 * of the same row.
 */
#include "chart/drawing/plot/label_row.h"

#include <algorithm>
#include <cmath>

namespace zv {
namespace {

// Holds a reference to the row, which must outlive it.
class RowBuilder {
 public:
  explicit RowBuilder(const LabelRow& row)
      : fRow(row),
        fLine(LineHeight(row.style->font)),
        fDigits(WidthOfText("00", row.style->font)) {}

  // Every so many have a label, and the room of those between.
  RowLabel Make(size_t index, size_t every = 1) const {
    return {
        index, fRow.place(index),
        LayText(fRow.text(index), fRow.style->font, fRow.style->orientation,
                static_cast<int>(std::min<size_t>(static_cast<size_t>(fRow.room) * every, 32767)))};
  }
  double Length(const RowLabel& label) const {
    return fRow.isColumn ? label.text.Height() : label.text.Width();
  }
  bool Touch(const RowLabel& a, const RowLabel& b, double gap) const {
    if (a.text.text.empty() || b.text.text.empty()) return false;
    // Places are the middles of labels, so lengths of 30 and 50 with a gap of 6 need 46 pixels
    // between them.
    return std::abs(a.place - b.place) < (Length(a) + Length(b)) / 2 + gap;
  }
  bool HasTwoRows() const { return fRow.style->orientation == kAlternateRows && !fRow.isColumn; }

  // Between names; numbers on a scale want more air.
  double NameGap() const { return fRow.isColumn || IsTurned() ? 0 : fDigits / 2.0; }
  double NumberGap() const { return fRow.isColumn ? fLine : IsTurned() ? 2 : fDigits; }
  // A guess at the least length of a label, to begin with a likely step before anything is
  // measured.
  double Shortest() const { return fRow.isColumn || IsTurned() ? fLine : fDigits / 2.0; }

 private:
  bool IsTurned() const {
    return !fRow.isColumn && (fRow.style->orientation == kClockwiseText ||
                              fRow.style->orientation == kCounterClockwiseText);
  }

  const LabelRow& fRow;
  const int fLine, fDigits;
};

// Every `step`th from the first on, and the last one.
std::vector<size_t> Every(size_t count, size_t step) {
  // One within half a step of the last makes way for it: 10 labels with step 4 give 0, 4 and 9,
  // not 8.
  std::vector<size_t> shown;
  for (size_t i = 0; i < count; i += step)
    if (step == 1 || count - 1 - i > step / 2) shown.push_back(i);
  if (count > 0 && (shown.empty() || shown.back() != count - 1)) shown.push_back(count - 1);
  return shown;
}

}  // namespace

bool LabelsStandApart(const LabelRow& row) {
  // Fewer would say nothing of the scale; more aren't worth measuring.
  constexpr size_t kFewest = 3, kMost = 400;
  if (row.count <= kFewest || row.count > kMost) return row.count <= kFewest;
  const RowBuilder builder(row);
  const size_t rows = builder.HasTwoRows() ? 2 : 1;
  std::vector<RowLabel> last(rows);
  for (size_t i = 0; i < row.count; ++i) {
    RowLabel label = builder.Make(i);
    RowLabel& before = last[i % rows];
    if (i >= rows && builder.Touch(before, label, builder.NumberGap())) return false;
    before = std::move(label);
  }
  return true;
}

// A positive `step` is the caller's wish: it is raised where too small, but not written back.
// Otherwise the chosen step is stored there, 255 at most.
std::vector<RowLabel> ChooseLabels(const LabelRow& row, int& step) {
  if (row.count == 0) return {};
  const RowBuilder builder(row);
  const double gap = builder.NameGap();
  const double pitch = row.count > 1 ? std::abs(row.place(1) - row.place(0)) : 32767;
  const size_t rows = builder.HasTwoRows() ? 2 : 1;
  const auto stepFor = [&](double length) {
    // A length of 50 and a gap of 6 at a pitch of 20 need 2.8, so step 3; two rows double the
    // pitch. The small amount taken off keeps an exact fit from rounding up to the next step.
    const double needed =
        std::ceil((length + gap) / std::max(pitch * static_cast<double>(rows), 1e-6) - 1e-6);
    return static_cast<size_t>(std::clamp(needed, 1.0, static_cast<double>(row.count)));
  };
  const size_t least = stepFor(builder.Shortest());
  size_t every = step > 0 ? std::max(static_cast<size_t>(step), least) : least;
  std::vector<RowLabel> labels;
  for (int pass = 0; pass < 8; ++pass) {
    labels.clear();
    double longest = 0;
    bool touches = false;
    for (const size_t index : Every(row.count, every)) {
      RowLabel label = builder.Make(index, every);
      // Rows alternate over the labels shown, not over their indices, and the first is in the
      // lower one.
      label.isLower = rows == 2 && labels.size() % 2 == 0;
      longest = std::max(longest, builder.Length(label));
      if (labels.size() >= rows) touches |= builder.Touch(labels[labels.size() - rows], label, gap);
      labels.push_back(std::move(label));
    }
    if (step > 0 || !touches || every >= row.count) break;
    // Grows by one at least, as a wider step gives wrapped texts more room and can change their
    // lengths.
    every = std::max(every + 1, stepFor(longest));
  }
  if (step <= 0) step = static_cast<int>(std::min<size_t>(every, 255));
  // The last one shows where the axis ends, so others make room for it.
  std::vector<RowLabel> kept;
  // Goes backwards, so the last label is kept first and each earlier one is tested against the
  // nearest kept in its row. This also thins out a fixed step whose labels touch.
  for (size_t i = labels.size(); i-- > 0;) {
    const auto next = std::find_if(kept.rbegin(), kept.rend(), [&](const RowLabel& other) {
      return other.isLower == labels[i].isLower;
    });
    if (next == kept.rend() || !builder.Touch(*next, labels[i], gap))
      kept.push_back(std::move(labels[i]));
  }
  std::ranges::reverse(kept);
  return kept;
}

}  // namespace zv
