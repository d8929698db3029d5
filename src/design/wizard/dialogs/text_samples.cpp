// What the wizard shows of text styles (style_set.h).
#include <algorithm>

#include "data/structure/title_lists.h"
#include "design/wizard/object_makers.h"
#include "forms/model/layout/form_preview.h"
#include "platform/base/bytes.h"
#include "platform/base/text_memory.h"
#include "platform/files/resources.h"
#include "resources/forms/wizard/dialogs.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int16_t kFirstSpecial = 1000;
// Vertical comes first: 58 high and 330 wide.
constexpr Point kSampleSize{58, 330};  // inside the frame that the wizard has for it

// Of a kind that shows the look best; 0: the table has no such field.
int16_t FieldForSample(TableDefinition table) {
  constexpr uint8_t kSuitable[] = {kAlphaField,   kRealField, kDateField,     kIntegerField,
                                   kLongintField, kTimeField, kInteger64Field};
  // The first suitable field in the table's order wins; the order of kSuitable has no influence.
  for (int16_t field = 1; field <= table.FieldCount(); ++field)
    if (std::ranges::find(kSuitable, table.Field(field).type) != std::end(kSuitable)) return field;
  // Without a suitable type the first field must do.
  return table.FieldCount() > 0 ? int16_t{1} : int16_t{0};
}

// Builds one of three samples: a field with its label, a group box, or a plain text with the
// table's name. The text also serves when a field is wanted but the table has none.
NewObjects MakeSample(FormMaker& maker, int16_t element) {
  constexpr int kGap = 10, kFieldWidth = 180, kBoxWidth = 200, kBoxHeight = 44, kAroundText = 4;
  const StyleElement* style = maker.Sample().styles.Find(element);
  NewObjects objects;
  const int16_t field = FieldForSample(maker.Table());
  if (element < kFirstSpecial && field != 0) {
    // Styles of fields come in pairs, the odd one for the field and the next even one for its
    // label. Elements 5 and 6 both give 5 here and 6 for the label, so either shows the whole
    // pair.
    const auto ofField = static_cast<int16_t>(element % 2 != 0 ? element : element - 1);
    auto label = maker.MakeText(maker.Table().Field(field).name,
                                maker.Sample().styles.Find(static_cast<int16_t>(ofField + 1)));
    // The label is made first because its measured width decides where the value begins.
    const int left = label->bounds.right + kGap;
    // The height of a digit in the field's style, so that the frame grows with the font.
    const int height = MeasureText("0", maker.Sample().styles.Find(ofField)).height + kAroundText;
    auto value = std::make_unique<FieldObject>();
    value->bounds = {0, static_cast<int16_t>(left), static_cast<int16_t>(height),
                     static_cast<int16_t>(left + kFieldWidth)};
    value->fieldNumber = field;
    value->tableNumber = maker.Table()->number;
    ApplyStyleElement(*value, maker.Sample().styles.Find(ofField));
    objects.push_back(std::move(label));
    objects.push_back(std::move(value));
  } else if (element < kTitleElement && element >= kGroupBoxElement) {
    auto box = std::make_unique<GroupBoxObj>();
    box->text = GetIndexedString(kGroupOfFieldsText).View();
    ApplyStyleElement(*box, style);
    box->bounds = {0, 0, kBoxHeight, kBoxWidth};
    objects.push_back(std::move(box));
  } else {
    objects.push_back(maker.MakeText(GetTableDisplayName(maker.Table()), style));
  }
  // Everything above is laid out from the corner 0, 0 and moved inwards only here, as a whole.
  OffsetObjects(objects, kGap, kGap);
  return objects;
}

}  // namespace

// The resource holds a count, then for each name a slot of 64 bytes, a count of pairs, and the
// pairs of form kind and element. A name is listed once for each of its pairs with the wanted
// kind, and a missing resource gives an empty list.
std::vector<StyleElementName> ListStyleElements(int16_t kind) {
  constexpr size_t kNameSize = 64;
  constexpr int16_t kList = 851;
  std::vector<StyleElementName> names;
  const Handle list = GetResource("FSt#"_4, kList);
  if (!list) return names;
  ByteReader bytes(BytesOfHandle(list));
  // Ok ends both loops when the data is shorter than its counts claim.
  for (int16_t left = bytes.S16(); left > 0 && bytes.Ok(); --left) {
    const PStr<63> name = bytes.PStringSlot(kNameSize);
    for (int16_t pairs = bytes.S16(); pairs > 0 && bytes.Ok(); --pairs) {
      const int16_t ofKind = bytes.S16(), element = bytes.S16();
      // Asked again after reading, since the pair itself may have run past the end.
      if (bytes.Ok() && ofKind == kind) names.push_back({name, element});
    }
  }
  return names;
}

// Puts the sample on page 1 of a form that exists only for this call and draws that form as a
// preview. The recipe has nothing but the given styles.
OwnedHandle DrawStylePreview(const AStyleSet& styles, int16_t element, TableDefinition table) {
  const AFormSample sample{.styles = styles};
  FormMaker maker(sample, table);
  FormLayout form;
  for (auto& object : MakeSample(maker, element)) form.pages[1].push_back(std::move(object));
  form.properties.width = kSampleSize.h;
  form.properties.height = kSampleSize.v;
  return DrawFormPreview(form, {.table = table});
}

}  // namespace zv
