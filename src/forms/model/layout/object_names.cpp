/*
 * Makes names for designed objects in two separate ways. AssignKindDefaultName numbers objects by
 * kind, with counters that the caller keeps, and doesn't look at names in use. ObjectNames gathers
 * the names of a form once and then hands out free ones, so later changes to the form must reach
 * it through its own methods.
 */
#include "forms/model/layout/object_names.h"

#include <algorithm>
#include <string>

#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr size_t kLongestName = 31;

struct KindWord {
  FormObjectKind kind;
  int16_t counter;
  TextId text;
};
// Both picture kinds use counter 10 and the same word, so their numbers run on in one series. A
// kind that isn't listed falls back to counter 0 and gets a bare number.
constexpr KindWord kKindWords[] = {
    {kFieldObject, 1, kFieldWordText},
    {kRectangleObject, 2, kRectangleWordText},
    {kRoundRectObject, 3, kRoundRectangleWordText},
    {kOvalObject, 4, kOvalWordText},
    {kTextObject, 5, kTextWordText},
    {kLineObject, 6, kLineWordText},
    {kActiveObject, 9, kVariableWordText},
    {kPictureObject, 10, kPictureWordText},
    {kLibraryPictureObject, 10, kPictureWordText},
    {kSubformObject, 11, kSubformWordText},
    {kGroupObject, 18, kGroupWordText},
    {kMatrixObject, 19, kMatrixWordText},
    {kGroupBoxObject, 20, kGroupBoxWordText},
};

std::string_view WithoutNumber(std::string_view name) {
  // The space stays: "Field 12" gives "Field ". A name of nothing but digits gives an empty one.
  const size_t last = name.find_last_not_of("0123456789");
  return name.substr(0, last == std::string_view::npos ? 0 : last + 1);
}

std::string CleanName(PView name) {
  // Cut first and cleaned afterwards, so the result may be shorter than the limit even for a long
  // name.
  std::string clean(name.substr(0, kLongestName));
  std::erase_if(clean, [](uint8_t character) { return character < ' ' || character == 0x7F; });
  return clean;
}

}  // namespace

PStr<31> AppendNumberToName(PView name, int32_t number) {
  const std::string digits = std::to_string(number);
  const std::string_view base = WithoutNumber(name);
  // Room for the digits is taken from the end of the base: 31 letters with number 12 keep 29 of
  // them.
  return std::string(base.substr(0, kLongestName - digits.size())) + digits;
}

void AssignKindDefaultName(LayoutObject& object, NameCounters& counters) {
  if (!object.name.IsEmpty()) return;
  const auto word = std::ranges::find(kKindWords, object.GetRecordKind(), &KindWord::kind);
  const bool isKnown = word != std::end(kKindWords);
  const int32_t number = ++counters[isKnown ? word->counter : 0];
  const std::string text = isKnown ? TextOf(word->text) : "";
  object.name = text.substr(0, kLongestName) + std::to_string(number);
}

ObjectNames::ObjectNames(const FormLayout& form, ObjectKey without) {
  ForEachObject(form.pages, [&](const ObjectRef& object) {
    if (object->key == without) return false;
    for (const PView name : object->GetPartNames()) fTaken.emplace(name);
    return false;
  });
}

PStr<31> ObjectNames::MakeUniqueObjectName(PView wanted) {
  const std::string clean = CleanName(wanted);
  // The insertion is both test and claim: it succeeds only if the name was free.
  if (fTaken.insert(clean).second) return clean;
  int32_t& number = fLastNumbers[std::string(WithoutNumber(clean))];  // those up to it are taken
  while (true) {
    // Counting starts at 1, not at the number in the wanted name: if "Field 3" is taken, "Field 1"
    // is tried first. The last number is kept for each base, so later calls don't try the same
    // ones again.
    const PStr<31> name = AppendNumberToName(clean, ++number);
    if (fTaken.emplace(name.View()).second) return name;
  }
}

// The last number isn't turned back, so a returned name comes up again when it is asked for
// itself, not by counting.
void ObjectNames::GiveBack(PView name) { fTaken.erase(std::string(name)); }

}  // namespace zv
