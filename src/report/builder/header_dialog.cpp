/*
 * Edits the header and footer that a report prints on its pages, in a modal dialog that works on
 * copies. Both run through the same code: an index of 0 or 1 picks the copy and spells the names
 * of the form's variables. Loaded fills these variables, clicks change the pictures in the copies
 * at once, and Accepted reads the other values back. The report gets the copies only after the
 * dialog was accepted.
 */
#include <array>
#include <string>

#include "forms/model/runtime/picture_value.h"
#include "report/builder/builder_commands.h"
#include "report/builder/report_dialogs.h"
#include "resources/report/reports.h"
#include "toolbox/controls/dialogs/dialog.h"

namespace zv {
namespace {

class CQR_DialHeadersFooters final : public VDialZv {
 public:
  explicit CQR_DialHeadersFooters(const CQR_Document& report)
      : VDialZv(nullptr, "NQR Headers"), header(report.header), footer(report.footer) {}

  QRPageText header, footer;

 private:
  // The order must match PageText: 0 is the header, 1 the footer. Name("v", 1, "Height") gives
  // "vFootHeight".
  static constexpr std::array<const char*, 2> kParts = {"Head", "Foot"};
  QRPageText& PageText(size_t part) { return part == 0 ? header : footer; }
  static std::string Name(const char* prefix, size_t part, const std::string& suffix) {
    return prefix + std::string(kParts[part]) + suffix;
  }

  bool Loaded() override {
    for (size_t part = 0; part < kParts.size(); ++part) {
      const QRPageText& page = PageText(part);
      for (size_t i = 0; i < page.texts.size(); ++i) {
        VText text;
        text.SetChars(page.texts[i], kMacCharSet);
        SetTextHandleByName(Name("v", part, std::to_string(i + 1)).c_str(), text);
      }
      SetLongByName(Name("v", part, "Height").c_str(), page.height);
      const std::string places = Name("ar", part, "Place");
      FillArrayFromResource(places.c_str(), "STR#"_4, kReportPlaceTexts.list);
      // The alignment counts from 0, the elements of the array from 1. Accepted takes the 1 off
      // again.
      SetLongByName(places.c_str(), page.pictureAlignment + 1);
    }
    ShowPictures();
    return true;
  }

  // Without a picture the check box is off and disabled, so a click on it can only remove a
  // picture, not add one.
  void ShowPictures() {
    for (size_t part = 0; part < kParts.size(); ++part) {
      const bool hasPicture = !PageText(part).picture.empty();
      SetLongByName(Name("chk", part, "Picture").c_str(), hasPicture);
      EnableVariable(Name("chk", part, "Picture").c_str(), hasPicture);
      EnableVariable(Name("ar", part, "Place").c_str(), hasPicture);
    }
  }

  void ObjectHit(const VString& object, int16_t) override {
    for (size_t part = 0; part < kParts.size(); ++part) {
      if (object.EqualsCString(Name("b", part, "Picture").c_str())) PastePicture(PageText(part));
      if (object.EqualsCString(Name("chk", part, "Picture").c_str()))
        PageText(part).picture.clear();
    }
    ShowPictures();
    for (const char* mark : {"Page", "Date", "Time"})
      if (object.EqualsCString((std::string("b") + mark).c_str())) Insert(mark);
  }

  static void PastePicture(QRPageText& page) {
    const OwnedValue picture = PastePictureFromClipboard();
    // With no picture on the clipboard, the page keeps the one that it has.
    if (picture.type != kZvPicture || !picture.bytes.data) return;
    page.picture.assign(*picture.bytes.data,
                        static_cast<size_t>(GetHandleSize(picture.bytes.data)));
  }

  // Behind the text that the user is in, or was last. The buttons leave the focus there.
  void OnEvent15(const VString& object, int16_t) override {
    PStr<31> name;
    object.ToPString(name);
    fFocused = name.View();
    constexpr size_t kNameOfText = 6;  // "vHead1"; heights have longer ones
    // A height such as "vHeadHeight" changes fFocused alone, so fLast still names a text.
    if (fFocused.size() == kNameOfText) fLast = fFocused;
  }
  void Insert(const char* mark) {
    VText text;
    // While the user types in that text, what he has typed so far is taken instead of the
    // variable's value. "Sheet " becomes "Sheet <Page>".
    const bool isTyping = fFocused == fLast && GetEditedText(text);
    if (!isTyping) GetTextHandleByName(fLast.c_str(), text);
    text.AppendCString(("<" + std::string(mark) + ">").c_str());
    SetTextHandleByName(fLast.c_str(), text);
    constexpr int32_t kEnd = INT16_MAX;
    // Start and end are the same, so the caret goes behind the mark and nothing is selected.
    if (isTyping) SetTextSelection(fLast.c_str(), kEnd, kEnd);
  }

  void Accepted() override {
    for (size_t part = 0; part < kParts.size(); ++part) {
      // Pictures aren't read here, since the clicks have already changed them in the copy.
      QRPageText& page = PageText(part);
      for (size_t i = 0; i < page.texts.size(); ++i) {
        VText text;
        GetTextHandleByName(Name("v", part, std::to_string(i + 1)).c_str(), text);
        page.texts[i] = std::string_view(ByteView(text));
      }
      page.height = static_cast<int16_t>(GetLongByName(Name("v", part, "Height").c_str()));
      page.pictureAlignment =
          static_cast<int16_t>(GetLongByName(Name("ar", part, "Place").c_str()) - 1);
    }
  }

  // Until a text has had the focus, marks go to the footer's texts[1].
  std::string fLast = "vFoot2", fFocused;
};

}  // namespace

bool EditReportPageTexts(QRArea& area) {
  CQR_DialHeadersFooters dialog(area.report);
  if (!dialog.Open()) return false;
  area.report.header = dialog.header;
  area.report.footer = dialog.footer;
  area.Changed(ReportCommandName(kQRPageTexts));
  return true;
}

}  // namespace zv
