/*
 * Builds a form that shows one record and works out how large its page may be. Planning comes
 * first and yields only rectangles; the objects are made from that plan at the end, so the area,
 * the pages and the subform kept in the builder must be settled before MakePages runs. The bar
 * takes room from the fields and depends on whether there are several pages, which is why a plan
 * can be made twice. The finished objects, size and lines go to PutIntoForm in one piece.
 */
#include "design/wizard/page_builder.h"

#include <algorithm>
#include <array>
#include <utility>

#include "design/wizard/bar_builder.h"
#include "design/wizard/field_layout.h"
#include "design/wizard/form_parts.h"
#include "design/wizard/subform_builder.h"
#include "forms/runtime/userenv/user_window.h"
#include "resources/design/form_wizard.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/graphics/printing/print_record.h"

namespace zv {
namespace {

constexpr int32_t kNarrowestForm = 250;

// The area is counted in 32 bits, so both sides are clamped before they go into a Rect at the
// origin.
Rect RectOf(const PageArea& area) {
  return {0, 0, ClampToPort(area.height), ClampToPort(area.width)};
}

class PageFormBuilder {
 public:
  PageFormBuilder(FormMaker& maker, std::span<const AFieldGroup> groups, BuiltForm& built)
      : fMaker(maker),
        fSample(maker.Sample()),
        fGroups(groups),
        fStyle(NewFormDecorator(fSample)),
        fBuilt(built) {}

  void Build() {
    fArea = GetPageArea(fSample);
    Plan(false);
    // The first plan reckons with the bar of a single page. If the fields then need more pages,
    // the bar may take other room, so everything is placed again with the bar for several.
    if (fPages.size() > 1) Plan(true);
    // This has to wait for the last plan, because it measures the placed pages. Paper keeps the
    // area that was planned.
    if (!fSample.Has(kKeepsSize) && !fSample.IsOnPaper()) Shrink();
    MakePages();
  }

 private:
  const StyleNumbers& Numbers() const { return fStyle->Numbers(); }

  Rect FieldArea(const PageFrame& frame) const {
    const Rect& content = frame.content;
    return {ClampToPort(content.top + Numbers().insetV),
            ClampToPort(content.left + Numbers().insetH),
            ClampToPort(content.bottom - Numbers().insetV),
            ClampToPort(content.right - Numbers().insetH)};
  }

  // Where everything goes when the page has all its room.
  void Plan(bool hasSeveralPages) {
    const BarBuilder bar(fMaker, hasSeveralPages);
    const Rect area = FieldArea(fStyle->FramePage(fMaker, RectOf(fArea), bar.Extent()));
    const FieldRoom room{area.right - area.left, area.bottom - area.top};
    // Plan may run twice, and what the first run reported must not stay in the list.
    fBuilt.missing.clear();
    fPages = PlaceFields(fMaker, *fStyle, fGroups, room, fBuilt.missing);
    // MakePages uses the first page without asking, so there is one even when no field was placed.
    if (fPages.empty()) fPages.emplace_back();
    fSubform = PlaceSubform(fMaker, Numbers(), room, fPages);
    fHasSeveralPages = fPages.size() > 1;
  }

  // The page becomes as large as what stands on it.
  void Shrink() {
    const BarBuilder bar(fMaker, fHasSeveralPages);
    // Reads fArea anew at each call: the first call below frames the whole page, the second one
    // the shrunken page.
    const auto frame = [&] { return fStyle->FramePage(fMaker, RectOf(fArea), bar.Extent()); };
    const PageArea whole = fArea;
    const Rect area = FieldArea(frame());
    int32_t width = 0, height = 0;
    for (const PlacedPage& page : fPages) {
      width = std::max(width, page.width);
      height = std::max(height, page.height);
    }
    // What frame, bar and insets take is the whole less the field area, and that is added to the
    // largest page. With 640 in all, 600 for fields and a widest page of 300, the form becomes 300
    // + 640 - 600 = 340 wide. A result under 250 is raised to 250.
    fArea = {std::max(width + whole.width - (area.right - area.left), kNarrowestForm),
             height + whole.height - (area.bottom - area.top)};

    const Rect place = frame().bar, &buttons = bar.Extent().bounds;
    const BarSide side = bar.Extent().side;
    // The smaller page may be too short for its buttons, so it grows by what they lack. If they
    // end at 300 and the bar is 290 long, that is 300 + 12 - 290 = 22. A bar with enough room adds
    // 0.
    if (side == BarSide::kTop || side == BarSide::kBottom)
      fArea.width += std::max(buttons.right + kBetweenEnds - (place.right - place.left), 0);
    else if (side != BarSide::kNone)
      fArea.height += std::max(buttons.bottom + kBetweenEnds - (place.bottom - place.top), 0);
    // The planned area stays the upper limit, even against kNarrowestForm and the length of the
    // bar.
    fArea = {std::min(fArea.width, whole.width), std::min(fArea.height, whole.height)};
  }

  void MakePages() {
    if (!fHasSeveralPages) fMaker.HasOnePage();
    BarBuilder bar(fMaker, fHasSeveralPages);
    // Framed once more, since Shrink may have changed fArea after the plan. The placed fields need
    // no change, as their places count from the corner of the field area.
    PageFrame frame = fStyle->FramePage(fMaker, RectOf(fArea), bar.Extent());
    NewObjects buttons = bar.Place(frame.bar, frame.band, fBuilt.missingButtons);
    const Rect area = FieldArea(frame);
    std::vector<NewObjects> pages;
    for (const PlacedPage& page : fPages) pages.push_back(MakeFields(page, area));
    // The subform's page counts from 1, and 0 means that there is none.
    if (fSubform.page > 0)
      AppendObjects(pages[static_cast<size_t>(fSubform.page - 1)],
                    MakeSubform(fMaker, fSubform, area));
    // Measured before the hidden numbers join the first page, so they don't count, and before the
    // objects are moved away.
    const int32_t bottom = std::max<int32_t>(
        BoundsOfObjects(frame.objects).bottom,
        std::max<int32_t>(BoundsOfObjects(buttons).bottom, BoundsOfObjects(pages[0]).bottom));

    // The hidden numbers stand once, at the front of the first page, but serve the fields of all
    // pages.
    std::vector<ChosenField> shown;
    for (const PlacedPage& page : fPages)
      for (const PlacedGroup& group : page.groups)
        for (const PlacedField& field : group.fields) shown.push_back(field.field);
    NewObjects first = fMaker.MakeHiddenNumbers(shown, area.top);
    AppendObjects(first, std::exchange(pages[0], {}));
    pages[0] = std::move(first);

    // Takes an object out of the frame, so it must come before the frame's objects are moved into
    // the parts.
    NumberPages(frame.objects, pages);
    PartsOfForm parts;
    // A single page leaves entry 0 empty and puts frame, fields and buttons into entry 1. With
    // several, entry 0 holds the frame and the buttons once, and the pages follow from entry 1.
    if (pages.size() == 1) {
      AppendObjects(frame.objects, std::move(pages[0]));
      AppendObjects(frame.objects, std::move(buttons));
      parts.pages.emplace_back();
      parts.pages.push_back(std::move(frame.objects));
    } else {
      AppendObjects(frame.objects, std::move(buttons));
      parts.pages.push_back(std::move(frame.objects));
      std::ranges::move(pages, std::back_inserter(parts.pages));
    }
    if (!fSample.IsOnPaper()) {
      parts.width = fArea.width;
      parts.height = fArea.height;
    }
    // With a bottom of 400 the footer is at 410 on the screen and at 400 on paper.
    const int32_t footer = bottom + (fSample.IsOnPaper() ? 0 : 10);  // no more than a page
    parts.lines = {.header = 0, .detail = bottom, .afterRows = bottom, .footer = footer};
    PutIntoForm(fMaker, std::move(parts), fBuilt);
  }

  // No event tells a variable that another page shows. So each page has a text of its own.
  void NumberPages(NewObjects& frame, std::vector<NewObjects>& pages) const {
    const AButtonAction* action = FindButtonAction(kPageOfPagesText);
    // Without such an action nothing matches, and the pages stay as they are.
    const auto number = std::ranges::find_if(frame, [&](const auto& object) {
      return action && object->name.View() == action->objectName.View();
    });
    if (number == frame.end()) return;
    for (size_t page = 0; page < pages.size(); ++page) {
      std::string text = TextOf(kPageAndCountText);
      // On the second of three pages, ^1 becomes 2 and ^2 becomes 3. Only the first of each is
      // replaced, and a text without them stays whole.
      for (const auto& [place, count] : {std::pair("^1", page + 1), {"^2", pages.size()}})
        if (const size_t at = text.find(place); at != text.npos)
          text.replace(at, 2, std::to_string(count));
      auto shown = fMaker.MakeText(text, fMaker.Style(kButtonElement));
      const auto& variable = static_cast<const VarObject&>(**number);
      shown->bounds = variable.bounds;
      shown->textLook.justification = variable.text.justification;
      shown->resizeFlags = variable.resizeFlags;
      pages[page].insert(pages[page].begin(), std::move(shown));
    }
    // Removed only now, because the text of each page takes its place, justification and resizing
    // from it.
    frame.erase(number);
  }

  NewObjects MakeFields(const PlacedPage& page, const Rect& area) {
    NewObjects extras, objects;
    for (const PlacedGroup& group : page.groups) {
      std::vector<Rect> labels, fields;
      // Placed rectangles count from the corner of the field area: a left of 10 in an area that
      // starts at 20 becomes 30.
      const auto inForm = [&](Rect rect) {
        OffsetRect(&rect, area.left, area.top);
        return rect;
      };
      for (const PlacedField& field : group.fields) {
        const bool hasLabel = field.label.right > field.label.left;
        // A field without a label gets an empty rectangle, so that both lists keep the same index
        // for DecorateGroup.
        labels.push_back(hasLabel ? inForm(field.label) : Rect{});
        fields.push_back(inForm(field.bounds));
        // The page may be wider than its fields need.
        if (field.mayGrow && !fSample.IsOnPaper() && group.name.empty())
          fields.back().right = std::max(fields.back().right, area.right);
        if (hasLabel) {
          auto label = fMaker.MakeLabel(field.field, false);
          label->bounds = labels.back();
          if (fSample.Has(kLabelsAbove)) label->textLook.justification = kJustLeft;
          objects.push_back(std::move(label));
        }
        auto object = fMaker.MakeField(field.field, fields.back());
        if (field.mayGrow && !fSample.IsOnPaper()) object->resizeFlags = kGrowsHorizontally;
        objects.push_back(std::move(object));
      }
      AppendObjects(extras, fStyle->DecorateGroup(fMaker, {.name = group.name,
                                                           .area = area,
                                                           .fields = inForm(group.bounds),
                                                           .labelRects = labels,
                                                           .fieldRects = fields}));
    }
    // Decorations come before the labels and fields in the page's list.
    AppendObjects(extras, std::move(objects));
    return extras;
  }

  static constexpr int32_t kBetweenEnds = 12;  // of a bar, whose buttons stand at both ends

  FormMaker& fMaker;
  const AFormSample& fSample;
  const std::span<const AFieldGroup> fGroups;
  // Made from fSample, and members are initialised in the order they are declared, so this one
  // must stay below it.
  const std::unique_ptr<AFormDecorator> fStyle;
  BuiltForm& fBuilt;
  PageArea fArea;
  std::vector<PlacedPage> fPages;
  PlacedSubform fSubform;
  bool fHasSeveralPages = false;
};

}  // namespace

void BuildPageForm(FormMaker& maker, std::span<const AFieldGroup> groups, BuiltForm& built) {
  PageFormBuilder(maker, groups, built).Build();
}

PageArea GetPageArea(const AFormSample& sample) {
  if (!sample.IsOnPaper()) {
    const FormSize& window = sample.window;
    const PageArea usual = GetUsualWindow();
    // Width and height fall back separately: a stored 500 by 0 gives 500 and the usual height.
    return {window.width > 0 ? window.width : usual.width,
            window.height > 0 ? window.height : usual.height};
  }
  constexpr int32_t kAtTheEnd = 2;  // else a full page begins another one
  PrintRecord paper;
  // The handle lives until the end of this statement, as long as its bytes are read. Without one,
  // the new record is used as it is.
  if (const OwnedHandle stored = PaperOfSample(sample, false))
    UseOldPrintRecord(paper, {*stored, static_cast<size_t>(GetHandleSize(stored.get()))});
  Rect page{};
  GetPageRect(paper, page);
  return {page.right - page.left, page.bottom - page.top - kAtTheEnd};
}

PageArea GetUsualWindow() {
  constexpr int32_t kScrollBar = 16;
  constexpr PageArea kSmallest{640, 400}, kLargest{1024, 768};  // for the others who use the form
  const Rect window = GetUserWindowRect();
  // Clamped first and reduced after, so the result lies between 624 by 384 and 1008 by 752.
  return {std::clamp(window.right - window.left, kSmallest.width, kLargest.width) - kScrollBar,
          std::clamp(window.bottom - window.top, kSmallest.height, kLargest.height) - kScrollBar};
}

OwnedHandle PaperOfSample(const AFormSample& sample, bool isLandscape) {
  PrintRecord paper;
  if (!sample.paper.empty() && !sample.Has(kUsualPaper)) UseOldPrintRecord(paper, sample.paper);
  // Comes after the stored record is read, which would otherwise replace it. When false, the
  // orientation stays what the record says.
  if (isLandscape) PMSetOrientation(paper.Format(), kPMLandscape);
  return GetOldPrintRecord(paper);
}

}  // namespace zv
