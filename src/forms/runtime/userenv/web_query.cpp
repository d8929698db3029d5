/*
 * Lets a visitor fill in six lines of a modal dialog and turns the used ones into query criteria.
 * Before it opens, each line gets its choices in dialog variables named by kind and line number,
 * such as "field3". When it ends without being cancelled, the same variables are read back as
 * element numbers, checked and translated. A line that is refused keeps the dialog open.
 */
#include "forms/runtime/userenv/web_query.h"

#include <string>

#include "data/structure/chooser_names.h"
#include "data/structure/title_lists.h"
#include "forms/runtime/userenv/searched_value.h"
#include "resources/forms/records/queries.h"
#include "resources/web/server.h"
#include "shell/dialog_class.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_text.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr int kLines = 6;

bool CanBeSearched(const FieldRecord& field) {
  return !field.IsInvisible() && field.type != kPictureField && field.type != kSubtableField &&
         field.type != kBlobField;
}

// Each text stands one behind its code. The first element is empty: nothing is chosen.
void AddTexts(NameChoice& choice, TextList list) {
  PStr<255> text;
  // The text at list[2] gets code 1, that at list[3] code 2, and so on up to the first empty one.
  for (int16_t code = 1; !(text = GetIndexedString(list[code + 1])).IsEmpty(); ++code)
    choice.Add(text, code);
}

bool IsTruthValue(PView text) {
  PStr<255> yes, no;
  BooleanToText(true, yes);
  BooleanToText(false, no);
  return text == "1" || text == "0" || AreTextsEqual(text, yes.View()) ||
         AreTextsEqual(text, no.View());
}

class WebQueryDialog final : public ADialZv {
 public:
  WebQueryDialog(TableDefinition table, std::vector<QueryCriterion>& lines)
      : ADialZv("Search On Web"), fTable(table), fLines(lines) {}

 private:
  void BeforeOpen() override {
    for (int line = 1; line <= kLines; ++line) {
      NameChoice fields, comparisons, conjunctions;
      // Conjunctions get no empty element, so Select(1) picks a real one there but leaves field
      // and comparison unchosen.
      for (NameChoice* choice : {&fields, &comparisons}) choice->Add({}, 0);
      for (int16_t field = 1; field <= fTable.FieldCount(); ++field)
        if (CanBeSearched(fTable.Field(field)))
          fields.Add(GetFieldDisplayName(fTable, field), field);
      AddTexts(comparisons, kComparisonTexts);
      AddTexts(conjunctions, kVisitorConjunctionTexts);
      // Fields that can't be searched are left out, so elements and field numbers differ: without
      // field 2, elements 1 to 3 stand for 0, 1 and 3.
      fFields = fields.numbers;
      for (const auto& [name, choice] :
           {std::pair{"field", &fields}, {"comp", &comparisons}, {"logic", &conjunctions}}) {
        choice->Select(1);
        DefineDialogVariable(Context(), name + std::to_string(line), std::move(choice->names),
                             true);
      }
    }
  }

  int32_t HandleHit(DialogHit& hit) override {
    if (!hit.ended || hit.cancelled) return 0;
    // Taking back the end of the dialog lets the visitor correct a refused line.
    hit.ended = TakeLines();
    return hit.ended;
  }

  // These answer false when the visitor has been told what is wrong.

  bool TakeLines() {
    // An earlier attempt may have added some lines before one was refused.
    fLines.clear();
    for (int line = 1; line <= kLines; ++line)
      if (!TakeLine(std::to_string(line))) return false;
    return !fLines.empty() || AskForMissing();
  }

  static bool AskForMissing() {
    Alert(kWebQueryIncompleteText);
    return false;
  }

  bool TakeLine(const std::string& line) {
    const int32_t element = GetDialogNumVariable(Context(), "field" + line);
    // Element 1 is the empty one, so 0 or less means no comparison and element 2 gives code 1.
    const int32_t comparison = GetDialogNumVariable(Context(), "comp" + line) - 1;
    const PStr<255> value = GetDialogTextVariable(Context(), "val" + line);
    const bool hasField = element > 1 && element <= std::ssize(fFields);
    // The conjunction isn't looked at, because it is preselected even in an unused line.
    if (!hasField && comparison <= 0 && value.IsEmpty()) return true;  // isn't used
    if (!hasField || comparison <= 0) return AskForMissing();
    const int16_t field = fFields[static_cast<size_t>(element - 1)];
    if (fTable.Field(field).type == kBooleanField && !IsTruthValue(value)) {
      Alert(kWebQueryTruthText);
      return false;
    }
    QueryCriterion criterion = CriterionOfField({.field = field}, fTable->number);
    criterion.line.comparison = static_cast<uint8_t>(comparison);
    criterion.line.conjunction =
        static_cast<uint8_t>(GetDialogNumVariable(Context(), "logic" + line));
    // Comes before the line is added, so a value that can't be read adds nothing.
    if (!ReadSearchedValue(value, fTable.Field(field).type, EntryMessages::kShown, criterion))
      return false;
    fLines.push_back(criterion);
    return true;
  }

  const TableDefinition fTable;
  std::vector<QueryCriterion>& fLines;
  std::vector<int16_t> fFields;  // by element
};

}  // namespace

// The caller's vector is filled in place and may have changed even when the answer is false, so it
// counts only after true.
bool RunWebQueryEditor(TableDefinition table, std::vector<QueryCriterion>& lines) {
  return WebQueryDialog(table, lines).DoModal() != 0;
}

}  // namespace zv
