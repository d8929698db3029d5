/*
 * Fills the page of the toolkit where the help tips of a database are listed, made, renamed,
 * deleted and typed. A tip is an entry in a table of names plus a resource with the same number
 * that holds its text. The list and the names go through the shared table functions, while
 * ShowDetails reads the text into the form and TakeDetail stores it from there. Both work with at
 * most 255 characters, and ShowRoom shows how many are left.
 */
#include <algorithm>

#include "data/assets/help_tips.h"
#include "design/common/named_tables.h"
#include "design/common/stored_layouts.h"
#include "design/toolkit/named_objects_page.h"
#include "design/toolkit/toolkit_changes.h"
#include "design/toolkit/toolkit_pages.h"
#include "forms/model/runtime/form_events.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "platform/ui/sound.h"
#include "resources/design/toolkit.h"
#include "toolbox/core/formatted_strings.h"

namespace zv {
namespace {

constexpr char kText[] = "bat_tips_text", kLeft[] = "bat_tips_left";
constexpr size_t kLongestName = 15, kLongestText = 255;

class TipsPage final : public NamedObjectsPage {
 public:
  TipsPage()
      : NamedObjectsPage({.page = kTipsPage,
                          .form = "BAT_Dialog_5",
                          .list = "bat_lh_tips",
                          .name = "bat_tips_name",
                          .longestName = kLongestName,
                          .nameOfNew = kNewTipNameText}) {}

 private:
  std::vector<PageObject> ListObjects() override { return ListTableObjects(kTipTable); }

  bool MakeObject(PView name, const PageObject* like, int32_t& id) override {
    const std::string text = like ? GetStoredHelpTip(static_cast<int16_t>(like->id)) : "";
    return MakeTableObject(kTipTable, kNewTipStepText, name, kTipType, text, id);
  }
  bool RenameObject(const PageObject& object, PView name, int32_t&) override {
    return RenameTableObject(kTipTable, kRenameTipStepText, object, name);
  }
  bool DeleteObject(const PageObject& object) override {
    // Counted first, since MayDelete needs the number of forms that use the tip. Nothing is
    // deleted unless it answers true.
    const int32_t forms = CountFormsWith(kTipType, static_cast<int16_t>(object.id));
    return MayDelete(object, forms) &&
           DeleteTableObject(kTipTable, kDeleteTipStepText, object, kTipType);
  }

  void ShowDetails(const PageObject* object) override {
    const std::string text = object ? GetStoredHelpTip(static_cast<int16_t>(object->id)) : "";
    ShowText(kText, text.substr(0, kLongestText));
    EnableObject(kText, object != nullptr);
    // While the user types here, the edited text counts; it may differ from what is stored.
    const bool isTyped = DialogNameEquals(Context().form->GetEditedVariable(), kText);
    const size_t length = isTyped ? Context().form->GetEditedText().size() : text.size();
    ShowRoom(object ? std::optional(length) : std::nullopt);
  }

  void ShowRoom(std::optional<size_t> length) {
    // The length is limited before it is subtracted, or the unsigned difference would wrap: 250
    // characters leave 5, and 300 leave 0.
    const auto left =
        static_cast<int32_t>(kLongestText - std::min(length.value_or(0), kLongestText));
    SetDialogTextVariable(Context(), kLeft,
                          length ? FormatIndexedString(kCharactersLeftText, {left}) : PStr<255>());
  }

  bool TakeDetail(const PageObject& object, PView variable) override {
    if (!DialogNameEquals(variable, kText)) return true;
    const OwnedHandle typed = GetDialogTextHandle(Context(), kText);
    std::string text(typed ? BytesOfHandle(typed.get()) : std::string_view());
    const auto id = static_cast<int16_t>(object.id);
    if (text.size() > kLongestText) {
      // Cut text goes back into the field, so the user sees what will be stored.
      SysBeep(1);
      text.resize(kLongestText);
      SetDialogTextVariable(Context(), kText, text);
    }
    // Cut like the text on the page. A stored tip of 300 characters is shown as 255, and leaving
    // it as it is compares equal, so the rest isn't lost.
    const auto stored = [id] { return GetStoredHelpTip(id).substr(0, kLongestText); };
    if (text == stored() || !MayReplace(kText, stored)) return true;
    DesignChange change(kChangeTipStepText);
    return change.Finish(change.Write(kTipType, id, text)) || Refuse(kText, {});
  }

  void HandleDialogEvent(PView object, int32_t event) override {
    if (event == kEventAfterKey && DialogNameEquals(object, kText))
      ShowRoom(Context().form->GetEditedText().size());
    NamedObjectsPage::HandleDialogEvent(object, event);
  }
};

}  // namespace

std::unique_ptr<ToolKitWindow> MakeTipsPage() { return std::make_unique<TipsPage>(); }

}  // namespace zv
