/*
 * Turns a form that is still being made into a picture for its designer. DrawNewForm works on a
 * copy of the layout, in which it gives head texts readable names and puts a sheet behind forms
 * for paper. The copy is drawn once at full size, and FormDrawing then plays that drawing, scaled
 * down, into a second picture: a page in one strip, a list as header, repeated rows and footer.
 * The second picture is recorded between OpenPicture and ClosePicture, with the port of a small
 * world in force.
 */
#include "design/wizard/dialogs/preview_picture.h"

#include <algorithm>

#include "design/wizard/object_makers.h"
#include "design/wizard/page_builder.h"
#include "design/wizard/subform_builder.h"
#include "forms/model/layout/form_preview.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int32_t kAround = 8;        // between the form and the edges of the area
constexpr int32_t kPaperMargin = 24;  // where printers don't print

Rect RectAt(int32_t left, int32_t top, int32_t right, int32_t bottom) {
  return {ClampToPort(top), ClampToPort(left), ClampToPort(bottom), ClampToPort(right)};
}

// Windows have a colour of their own, paper is white.
void PutOnPaper(FormLayout& form, const PageArea& page, bool isList) {
  const FormExtent size = ComputeFormSize(form);
  auto paper = std::make_unique<RectObject>();
  // The sheet grows if the form is larger than the page. For a list it has the form's own height,
  // since DrawList repeats the rows and draws the page around them.
  paper->bounds = RectAt(0, 0, std::max(size.width, page.width),
                         isList ? size.height : std::max(size.height, page.height));
  paper->drawing.foreColour = kRowTone;
  paper->drawing.fillPatternIndex = 1;
  form.pages[0].insert(form.pages[0].begin(), std::move(paper));
}

// "Page Number" tells designers more than the name of its variable.
void NameHeadTexts(FormLayout& form) {
  for (PageObjects& page : form.pages) {
    for (ObjectRef& object : page) {
      const auto* text = dynamic_cast<const VarObject*>(object.get());
      if (!text || text->displayType != kShownTextDisplay) continue;
      const auto& actions = ListButtonActions();
      const auto shown = std::ranges::find_if(actions, [text](const AButtonAction& action) {
        return action.objectName.View() == text->name.View();
      });
      if (shown == actions.end()) continue;
      // The object is replaced by a changed copy, because the layout may still share it with the
      // BuiltForm, which has to keep its variable.
      auto named = std::make_unique<VarObject>(*text);
      named->variable = shown->name.View();
      object = std::move(named);
    }
  }
}

void Fill(const Rect& area, int32_t colour) {
  const StPortColors colours(LongToRGB(colour), kWhiteRGB);
  PaintRect(&area);
}

// Draws a form smaller than it is, strip by strip.
class FormDrawing {
 public:
  FormDrawing(PicHandle picture, const Rect& area, int32_t margin)
      : fPicture(picture), fArea(area), fMargin(margin) {
    QDGetPictureBounds(picture, &fFrame);
    // Fits the width and never enlarges. An area 400 wide and a form of 720 with margin 24 give
    // (400 - 16) / (720 + 48) = 0.5. The area has to begin at 0, 0, as its right side is taken for
    // its width.
    fScale = std::min(1.0, double(area.right - 2 * kAround) / (fFrame.right + 2 * margin));
  }

  void DrawPage() {
    const int32_t height = fFrame.bottom + 2 * fMargin;
    fScale = std::min(fScale, double(fArea.bottom - 2 * kAround) / height);
    const int32_t top = (fArea.bottom - Scaled(fFrame.bottom)) / 2;
    DrawGround(top, top + Scaled(fFrame.bottom));
    DrawStrip(0, fFrame.bottom, top);
  }

  // As many rows as a page or the area has room for, and nobody has to wait for. Of very wide lists
  // the beginning shows, so that it can be read.
  void DrawList(const FormRecord& lines, int32_t pageHeight, size_t objects) {
    constexpr double kSmallest = 0.4;
    // A row of 100 objects may be repeated 4000 / 100 = 40 times, one of 1000 objects still 8
    // times instead of 4.
    constexpr int32_t kMostObjects = 4000, kFewestRows = 8;
    const auto mostRows =
        std::max(kMostObjects / std::max(static_cast<int32_t>(objects), 1), kFewestRows);
    fScale = std::max(fScale, kSmallest);
    const int32_t rowHeight = std::max(Scaled(lines.detailEnd - lines.headerEnd), int32_t{1});
    const int32_t above = Scaled(lines.headerEnd),
                  below = std::max(Scaled(fFrame.bottom - lines.detailEnd), int32_t{0});
    const int32_t most = fArea.bottom - 2 * (kAround + Scaled(fMargin));
    const int32_t room = pageHeight > 0 ? std::min(most, Scaled(pageHeight)) : most;
    // With 300 of room, 40 above, 20 below and rows of 16 there are 240 / 16 = 15 rows. One is
    // drawn even where none fits.
    const int32_t rows = std::clamp((room - above - below) / rowHeight, int32_t{1}, mostRows);
    const int32_t top = kAround + Scaled(fMargin);
    // A page shows down to its end, with the part that stays empty; a list in a window ends with
    // its last strip.
    DrawGround(top, pageHeight > 0 ? top + room : top + above + rows * rowHeight + below);
    DrawStrip(0, lines.headerEnd, top);
    for (int32_t row = 0; row < rows; ++row)
      DrawStrip(lines.headerEnd, lines.detailEnd, top + above + row * rowHeight);
    if (below > 0) DrawStrip(lines.detailEnd, fFrame.bottom, top + above + rows * rowHeight);
  }

 private:
  int32_t Scaled(int32_t length) const { return static_cast<int32_t>(length * fScale + 0.5); }
  int32_t Left() const {
    return std::max((fArea.right - Scaled(fFrame.right)) / 2, kAround + Scaled(fMargin));
  }

  void DrawGround(int32_t top, int32_t bottom) const {
    constexpr int32_t kEdge = 0xA4ABB2;
    const int32_t margin = Scaled(fMargin);
    Rect sheet = RectAt(Left() - margin, top - margin, Left() + Scaled(fFrame.right) + margin,
                        bottom + margin);
    InsetRect(&sheet, -1, -1);
    Fill(sheet, kEdge);
    InsetRect(&sheet, 1, 1);
    Fill(sheet, kRowTone);
  }

  void DrawStrip(int32_t from, int32_t to, int32_t at) const {
    // Places the whole picture so that its line "from" falls on "at", and clips the rest away. At
    // scale 0.5 the strip from 100 to 120 at 200 puts the top of the picture at 150 and shows 200
    // to 210.
    const int32_t start = at - Scaled(from), right = Left() + Scaled(fFrame.right);
    const Rect strip = RectAt(Left(), at, right, start + Scaled(to));
    const Rect whole = RectAt(Left(), start, right, start + Scaled(fFrame.bottom));
    ClipRect(&strip);
    DrawPicture(fPicture, &whole);
    ClipRect(&fArea);
  }

  const PicHandle fPicture;
  const Rect fArea;
  const int32_t fMargin;
  Rect fFrame{};
  double fScale = 1;
};

}  // namespace

OwnedHandle DrawNewForm(const BuiltForm& built, const AFormSample& sample, TableDefinition table,
                        const Rect& area) {
  FormLayout layout = built.form;
  NameHeadTexts(layout);
  const PageArea page = sample.IsOnPaper() ? GetPageArea(sample) : PageArea();
  if (sample.IsOnPaper()) PutOnPaper(layout, page, sample.IsList());
  const auto list = BuildListOfSubform(sample.subform, table);
  const OwnedHandle drawn =
      DrawFormPreview(layout, {.table = table, .newListForm = list ? &list->built.form : nullptr});
  // One pixel is enough, since the drawing is recorded and not looked at in this world.
  const OwnedWorld world = drawn ? MakeWorld({0, 0, 1, 1}) : nullptr;
  if (!world || EmptyRect(&area)) return nullptr;
  const StPort inWorld(world.get());
  // What is drawn from here on goes into the picture until ClosePicture, so nothing in between may
  // return.
  const PicHandle picture = OpenPicture(&area);
  if (!picture) return nullptr;
  constexpr int32_t kGround = 0xCAD0D7;
  ClipRect(&area);
  Fill(area, kGround);
  FormDrawing form(reinterpret_cast<PicHandle>(drawn.get()), area,
                   sample.IsOnPaper() ? kPaperMargin : 0);
  sample.IsList() ? form.DrawList(built.entry, page.height, built.form.pages[1].size())
                  : form.DrawPage();
  ClosePicture();
  return OwnedHandle(reinterpret_cast<Handle>(picture));
}

}  // namespace zv
