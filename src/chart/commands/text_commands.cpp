// Texts that methods write into: what is selected there, and values that they show.

#include <algorithm>

#include "chart/commands/chart_commands.h"
#include "chart/document/text/reference_values.h"
#include "chart/editor/chart_call.h"
#include "chart/editor/tools/text_editing.h"
#include "data/structure/tables.h"
#include "resources/app/startup.h"
#include "resources/lang/chart_commands.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr int16_t kNoSuchRange = 58, kMeansNothing = 60;

// The text that the second parameter names, and the range in the next two. `written` is set when
// somebody writes in it.
struct TextPlace {
  // Stays unset when the second parameter is kWrittenText, so use it only where `written` is null.
  ChartObjectRef text;
  TextEditing* written = nullptr;
  PageTextRange range;
};
int16_t FindTextPlace(const ChartCall& call, TextPlace& place) {
  // Fills `place` or returns an error. If the named object is the one being edited, `written`
  // points to that editing, so length and insertion follow what has been typed so far and not the
  // object as stored on the page.
  if (call.Long(2) == kWrittenText) {
    place.written = call.WrittenText();
    if (!place.written) return kNoTextWritten;
  } else {
    if (const int16_t error = call.FindObject(2, ChartObjectKind::kText, place.text)) return error;
    const ChartArea* area = call.FindArea();
    TextEditing* const written = area ? area->GetTextEditing() : nullptr;
    if (written && written->GetObject().id == place.text->id) place.written = written;
  }
  place.range = {call.Long(3), call.Long(4)};
  const auto length =
      static_cast<int32_t>((place.written ? place.written->GetObject() : *place.text)
                               .As<ChartObject::Text>()
                               ->text.size());
  // Checked before the ends are cut to the length: 30 to 20 in a text of 10 characters would
  // otherwise become 10 to 10 and pass. A range beyond the end is fine: 3 to 32000 becomes 3 to
  // 10, and 20 to 30 an insertion point at 10.
  if (place.range.start < 0 || place.range.end < place.range.start) return kNoSuchRange;
  place.range = {std::min(place.range.start, length), std::min(place.range.end, length)};
  return 0;
}

int16_t CtGetTextSelection(ChartCall& call) {
  const TextEditing* text = call.WrittenText();
  if (!text) return kNoTextWritten;
  call.PutAll(2, {double(text->GetSelection().start), double(text->GetSelection().end)});
  return 0;
}

int16_t CtSetTextSelection(ChartCall& call) {
  TextPlace place;
  if (const int16_t error = FindTextPlace(call, place)) return error;
  ChartArea& area = call.Area();
  if (!place.written) {
    // A text that nobody is writing in has to be opened first, with the text tool, since a
    // selection exists only in a TextEditing.
    call.Page().Select({});
    area.SetTool(kTextTool);
    area.BeginText(*place.text);
  }
  // Asked again, as BeginText reports nothing here about whether the editing has started.
  if (!area.GetTextEditing()) return kNoTextWritten;
  area.GetTextEditing()->Select(place.range);
  return 0;
}

// --- Values in texts ---

// A number stands for one of the usual formats, and the method gets its text.
void TakeFormat(ChartCall& call, int n, ChartReference& reference) {
  constexpr int16_t kCount = 29;
  std::string format = call.Text(n);
  // At most two digits, so std::stoi can't overflow. "5" takes the fifth usual format, while "0"
  // and "45" are outside the list and stay format texts as they are.
  const bool isNumber = !format.empty() && format.size() <= 2 &&
                        std::ranges::all_of(format, [](char c) { return c >= '0' && c <= '9'; });
  int16_t number = isNumber ? static_cast<int16_t>(std::stoi(format)) : kCount;
  // Other text is looked up from the last format down to the first. A match gives its number, and
  // no match ends at 0, which leaves the text and the parameter as they were.
  while (!isNumber && number > 0 &&
         !AreTextsEqual(GetIndexedString(kChartFormatTexts[number]).View(), format))
    --number;
  if (number >= 1 && number <= kCount) {
    format = GetIndexedString(kChartFormatTexts[number]).View();
    call.PutText(n, format);
  }
  const ValueFormat known = FormatFromText(std::move(format));
  reference.format = known.text;
  reference.options = {known.date, known.time};
}

// A formula may run a method, which may close the page: so the text is looked for again.
int16_t PutReference(ChartCall& call, const ChartReference& reference) {
  // Both texts are worked out before the place is looked up, so no pointer into the page is held
  // while a formula runs. `value` serves only as a test: a reference without a value is refused
  // even where the page shows references instead of values.
  const auto value = ShownText(reference, true),
             shown = ShownText(reference, call.Page().settings.showsValues);
  if (!value || !shown) return kMeansNothing;
  ChartArea* area = call.FindArea();
  if (!area) return kNoSuchArea;
  TextPlace place;
  if (const int16_t error = FindTextPlace(call, place)) return error;
  const auto insert = [&](TextEditing& text) {
    text.Select(place.range);
    text.Insert(*shown, &reference);
  };
  if (place.written) return insert(*place.written), int16_t{0};
  // Here the target isn't being written in, so an editing that is open belongs to another text and
  // is ended first. The insertion then runs in a temporary TextEditing, and its object is copied
  // back through ChangeObjects as a typing step for undo.
  area->EndText();
  TextEditing text(*area, *place.text);
  insert(text);
  return call.ChangeObjects(place.text->id, SearchIn::kPage, ChartUndoKind::kTyping,
                            [&](ChartObject& object) { return object = text.GetObject(), true; });
}

int16_t CtInsertFieldReference(ChartCall& call) {
  TextPlace place;
  // The place is looked up here only to report a wrong text or range before the other parameters;
  // PutReference finds it again for the insertion.
  if (const int16_t error = FindTextPlace(call, place)) return error;
  const auto table = static_cast<int16_t>(call.Long(5)), field = static_cast<int16_t>(call.Long(6));
  // The number is compared with the full parameter because the cast may wrap: 65537 would become
  // table 1. The field is tested in the same way below.
  const TableDefinition definition =
      table > 0 && table == call.Long(5) ? GetTable(table) : TableDefinition();
  if (!definition) return kNoSuchTable;
  if (field < 1 || field != call.Long(6) || !definition.HasField(field)) return kNoSuchField;
  const uint8_t type = definition.Field(field).type;
  if (type == kPictureField || type == kBlobField) return kNoPictureField;
  ChartReference reference = MakeFieldReferenceTo(table, field);
  TakeFormat(call, 7, reference);
  return PutReference(call, reference);
}

int16_t CtInsertReference(ChartCall& call) {
  TextPlace place;
  if (const int16_t error = FindTextPlace(call, place)) return error;
  const std::string typed = call.Text(5);
  if (typed.starts_with('[') && typed.ends_with(']')) return 0;  // a table alone shows nothing
  ChartReference reference = MakeReference(typed, Notation::kOfCode);
  TakeFormat(call, 6, reference);
  return PutReference(call, reference);
}

constexpr ChartCommand kCommands[] = {
    {kGetChartTextSelectionCommand, CtGetTextSelection, 2},
    {kSetChartTextSelectionCommand, CtSetTextSelection},
    {kInsertChartFieldCommand, CtInsertFieldReference},
    {kInsertChartReferenceCommand, CtInsertReference},
};

}  // namespace

std::span<const ChartCommand> TextCommands() { return kCommands; }

}  // namespace zv
