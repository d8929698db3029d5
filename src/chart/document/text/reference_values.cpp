/*
 * Works out what the references of a page show, and puts it into texts and pictures. FollowRecords
 * decides whether a refresh is due, RefreshReferences works on copies of the objects concerned,
 * and RefreshObject goes on to RefreshText or RefreshFieldPicture. For each reference in a text,
 * ShownText picks the value, the name or a blank; no answer at all means that the present
 * characters stay. MakeReference goes the other way, from typed text to a reference.
 */
#include "chart/document/text/reference_values.h"

#include <algorithm>
#include <utility>

#include "chart/document/objects/object_geometry.h"
#include "chart/document/storage/page_picture.h"
#include "chart/document/text/page_text.h"
#include "chart/document/text/reference_list.h"
#include "data/records/auto_relations.h"
#include "data/records/lists_behind.h"
#include "data/records/record_host.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "forms/model/runtime/value_text.h"
#include "lang/interp/process/variable_table.h"
#include "lang/interp/run/expression.h"
#include "lang/interp/values/field_value.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/token_check.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "platform/draw/draw_picture.h"
#include "toolbox/core/value_text.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {
namespace {

// Stand in `field` when `table` isn't above 0. The code tests for the formula alone, so there any
// other value counts as a variable.
enum FieldCode : int16_t { kVariableReference = 0, kFormulaReference = -1 };
constexpr int16_t kNoTable = -3;
constexpr char kOpeningQuote = '\xC7', kClosingQuote = '\xC8';
// Bytes at the end of a picture value that don't belong to the picture; RefreshFieldPicture cuts
// them off.
constexpr int32_t kPictureTrailer = 6;

OwnedHandle AsHandle(std::string_view bytes) {
  return OwnedHandle(NewHandleOf(bytes.data(), bytes.size()));
}

// Pages are drawn at any time.
OwnedValue RunMethodsOfFormula(Handle tokens) {
  const RecordsInHand inHand;
  return ExecuteFormula(tokens, {});
}

// Its errors are nobody's: the page shows a blank.
OwnedValue RunFormula(Handle tokens) {
  // An error may already be pending for the code that was running. It is set aside, so that it
  // isn't taken for one of the formula, and comes back below in the same step that reads the
  // formula's own error.
  const int16_t before = PendingRuntimeError();
  PendingRuntimeError() = 0;
  // Without `areAll` in the answer, the formula counts as one that runs methods, and RecordsInHand
  // is held while it runs.
  const bool runsMethods = !gLanguageHost.NeedsOfFormula(0, tokens).areAll;
  OwnedValue value = runsMethods ? RunMethodsOfFormula(tokens) : ExecuteFormula(tokens, {});
  if (std::exchange(PendingRuntimeError(), before) != 0) value = {};
  return value;
}

// Relations lead there from the record in front, which names none.
bool IsRelatedToNone(const TableState& state) {
  const RecordState& records = gRecordHost.Current();
  if (state.isLoaded || records.tablesLeftAlone.Has(state.table)) return false;
  return std::ranges::any_of(records.tables, [&](const auto& other) {
    return other->isLoaded && LeadsToRecordOf(other->table, state.table);
  });
}

std::string AsText(const TypedValue& value, const ChartReference& reference) {
  const auto [dateFormat, timeFormat] = reference.options;
  // Text without a format goes out whole. Everything else passes through a string of at most 255
  // characters, and stays empty if it can't be written.
  const bool isText = value.type == kZvText && reference.format.empty();
  if (isText && value.text.characters)
    return {*value.text.characters, static_cast<uint16_t>(value.text.length)};
  VStr<255> text;
  PStr<255> bytes;
  if (value.type == kZvDate && dateFormat != 0) {
    FormatDate(value.date, bytes, dateFormat);
  } else if (value.type == kZvTime && timeFormat != 0) {
    FormatTime(value.time, bytes, timeFormat);
  } else if (WriteFormattedValue(value, reference.format, *GetIntlMgr(), text)) {
    text.ToPString(bytes);
  }
  return std::string(bytes.View());
}

// The three kinds fail differently. A field that no longer exists gives a space, and an unknown
// variable an empty string, which ShownText turns into a space. A formula that may not run gives
// nullopt, and RefreshText then leaves the old characters alone.
std::optional<std::string> ValueOf(const ChartReference& reference) {
  OwnedValue value;
  if (reference.table > 0) {
    const TableDefinition table = GetTable(reference.table);
    if (!table || !table.HasField(reference.field)) return " ";
    ReadFieldReference(MakeFieldReference(table, reference.field), value);
    return AsText(value, reference);
  }
  if (reference.field != kFormulaReference) {
    TypedValue shared;
    const bool isThere = GetVariableByName(kProcessScope, reference.name, shared);
    return isThere ? AsText(shared, reference) : std::string();
  }
  const OwnedHandle tokens = AsHandle(reference.name);
  // For a formula, `name` holds token bytes, not a name. The order matters: the stream must be
  // sound before CheckFormulaTokens reads it, and only a formula that passes both, with
  // assignments refused, is run.
  const bool mayRun =
      tokens && ValidateTokenStream({}, tokens.get()) == kSoundTokens &&
      CheckFormulaTokens(tokens.get(), Assignments::kRefused, reference.origin) == kSoundFormula;
  if (!mayRun) return {};
  value = RunFormula(tokens.get());
  return AsText(value, reference);
}

bool RefreshText(ChartObject& object, bool showsValues) {
  auto* text = object.As<ChartObject::Text>();
  bool hasChanged = false;
  for (size_t i = 0; i < text->references.size(); ++i) {
    // Each reference is looked up by index when its turn comes, because ReplaceReferenceText has
    // by then moved the starts of those behind a changed one. `now` is a view into the text and is
    // of no use after the replacement.
    const auto shown = ShownText(text->references[i], showsValues);
    const ChartReference& reference = text->references[i];
    const std::string_view now =
        std::string_view(text->text)
            .substr(static_cast<size_t>(reference.start), static_cast<size_t>(reference.length));
    if (!shown || *shown == now) continue;
    ReplaceReferenceText(*text, i, *shown);
    hasChanged = true;
  }
  // Once for all the references, as each fit lays out the whole text.
  if (hasChanged) FitTextHeight(object);
  return hasChanged;
}

Rect FrameOf(const ChartObject::Picture& content) {
  Rect frame{};
  if (content.picture && *content.picture)
    QDGetPictureBounds(reinterpret_cast<PicHandle>(content.picture->get()), &frame);
  return frame;
}

// The new one is scaled as the user has scaled the one before. Without one, it has its own size.
void KeepScale(ChartObject& object, const Rect& before) {
  const auto& content = *object.As<ChartObject::Picture>();
  constexpr int8_t kAsLargeAsTheObject = 0;
  const Rect now = FrameOf(content);
  const int32_t width = now.right - now.left, height = now.bottom - now.top;
  if (content.display != kAsLargeAsTheObject || width <= 0 || height <= 0) return;
  // Rounds to the nearest unit. An object 300 units wide that showed 100 pixels gets (300 * 50 +
  // 50) / 100 = 150 units for a picture of 50 pixels. The product is taken in 64 bits so that it
  // can't overflow.
  const auto scaled = [](int64_t length, int32_t is, int32_t was) {
    return was > 0 ? (length * is + was / 2) / was : int64_t{UnitsOfPixels(is)};
  };
  DocRect& bounds = object.bounds;
  bounds.right = AddUnits(bounds.left, scaled(bounds.Width(), width, before.right - before.left));
  bounds.bottom =
      AddUnits(bounds.top, -scaled(bounds.Height(), height, before.bottom - before.top));
}

bool RefreshFieldPicture(ChartObject& object) {
  auto* content = object.As<ChartObject::Picture>();
  const TableDefinition table = content->table > 0 ? GetTable(content->table) : TableDefinition();
  if (!table || !table.HasField(content->field)) return false;
  OwnedValue value;
  ReadFieldReference(MakeFieldReference(table, content->field), value);
  const Handle data = value.type == kZvPicture ? value.bytes.data : nullptr;
  // A value no longer than the trailer counts as no picture, just like a null handle.
  const int32_t size = data ? value.bytes.size - kPictureTrailer : 0;
  const Handle old = content->picture ? content->picture->get() : nullptr;
  const std::string_view before =
      old ? std::string_view(*old, static_cast<size_t>(GetHandleSize(old))) : std::string_view();
  // Where the record has none, the frame stays: the next one keeps the scale of the one before.
  const std::string_view now = size > 0 ? std::string_view(*data, static_cast<size_t>(size))
                                        : before.substr(0, sizeof(Picture));
  if (now == before) return false;
  // Copies of an object share the picture, so a new handle takes its place and the old bytes are
  // never altered. It is made before ReplacePicture lets go of the old one, which `now` may still
  // point into.
  ReplacePicture(object, std::make_shared<const OwnedHandle>(AsHandle(now)));
  return true;
}

}  // namespace

std::string NameOfReference(const ChartReference& reference) {
  if (reference.table > 0) {
    const TableDefinition table = GetTable(reference.table);
    return table && table.HasField(reference.field) ? GetFieldNameText(table, reference.field)
                                                    : "??";
  }
  if (reference.field != kFormulaReference) return reference.name;
  const OwnedHandle tokens = AsHandle(reference.name);
  return tokens ? TokensToText({}, tokens.get(), -1, Notation::kOfDesktop).text : std::string();
}

void ReplacePicture(ChartObject& object, std::shared_ptr<const OwnedHandle> picture) {
  auto& content = *object.As<ChartObject::Picture>();
  // Has to be read before the assignment, which may free the old picture; KeepScale needs both
  // frames. The object must be a picture.
  const Rect frame = FrameOf(content);
  content.picture = std::move(picture);
  KeepScale(object, frame);
}

// Without a record its name shows, or the user would look for a field that he has just inserted.
std::optional<std::string> ShownText(const ChartReference& reference, bool showsValues) {
  const TableState* state = reference.table > 0 ? StateOfTable(reference.table) : nullptr;
  // Has to come before the name is considered: this table has no record loaded either, but a
  // relation from a loaded one leads to nothing, so a blank is the right value.
  if (showsValues && state && IsRelatedToNone(*state)) return " ";
  if (showsValues && (!state || state->isLoaded)) {
    std::optional<std::string> value = ValueOf(reference);
    // With a space the reference keeps a length of 1, so there is still a character to select and
    // to delete it by.
    if (value && value->empty()) value = " ";
    return value;
  }
  std::string name = kOpeningQuote + NameOfReference(reference);
  if (!reference.format.empty()) name += ";" + reference.format;
  return name + kClosingQuote;
}

bool RefreshObject(ChartObject& object, bool showsValues) {
  return ChangeObject(object, [=](ChartObject& part) {
    if (part.Kind() == ChartObjectKind::kText) return RefreshText(part, showsValues);
    return part.Kind() == ChartObjectKind::kPicture && RefreshFieldPicture(part);
  });
}

bool RefreshReferences(ChartDocument& document) {
  std::vector<ChartObjectRef> changed;
  for (const ChartObjectRef& object : document.GetObjects()) {
    // The callback answers false at the first part with a reference, which ends the walk; hence
    // the negation.
    const bool hasReferences = !ForEachObject(*object, [](const ChartObject& part) {
      const auto* text = part.As<ChartObject::Text>();
      const auto* picture = part.As<ChartObject::Picture>();
      return !(text && !text->references.empty()) && !(picture && picture->field > 0);
    });
    if (!hasReferences) continue;
    // The document's own object stays as it is while values are worked out. Only copies that did
    // change go back, all in one Refresh.
    auto copy = std::make_shared<ChartObject>(*object);
    if (RefreshObject(*copy, document.settings.showsValues)) changed.push_back(std::move(copy));
  }
  document.Refresh(changed);
  return !changed.empty();
}

bool FollowRecords(ChartDocument& document) {
  bool hasTable = false, hasRecord = false;
  // Variables and formulas have no table and set neither flag. If fields are named but none of
  // their tables has a record, or a relation that leads to none, nothing is refreshed and the page
  // keeps its last values. A page without fields is always refreshed.
  const auto note = [&](int16_t table) {
    const TableState* state = table > 0 ? StateOfTable(table) : nullptr;
    hasTable |= state != nullptr;
    hasRecord |= state && (state->isLoaded || IsRelatedToNone(*state));
  };
  ForEachObject(document.GetObjects(), [&](const ChartObject& part) {
    if (const auto* picture = part.As<ChartObject::Picture>()) note(picture->table);
    if (const auto* text = part.As<ChartObject::Text>())
      for (const ChartReference& reference : text->references) note(reference.table);
    return !hasRecord;
  });
  // A formula may run code that closes the document, so this holds on to it until the refresh is
  // over. The document must already belong to a shared_ptr.
  const std::shared_ptr<ChartDocument> open = document.shared_from_this();  // formulas run
  return (hasRecord || !hasTable) && RefreshReferences(document);
}

// --- New ones ---

ChartReference MakeFieldReferenceTo(int16_t table, int16_t field) {
  ChartReference reference;
  reference.table = table;
  reference.field = field;
  return reference;
}

ChartReference MakeReference(std::string_view typed, Notation notation) {
  ChartReference reference;
  reference.table = kNoTable;
  const OwnedHandle tokens(NewHandle(0));
  // What can't be split into tokens is kept as typed, as the name of a variable.
  if (!tokens || !TokenizeLine({}, tokens.get(), typed, TextEscapes::kNone, notation)) {
    reference.name = typed;
    return reference;
  }
  const std::vector<TokenRecord> read = ReadTokens(tokens.get());
  // Only a lone field token that resolves becomes a reference to a field. All else, even a single
  // variable or a field that isn't found, is kept as a formula, with its token bytes in `name` for
  // ValueOf to check and run.
  if (read.size() == 1 && read[0].kind == kFieldToken) {
    const FieldPlace place = ResolveFieldToken(read[0].field);
    if (place) return MakeFieldReferenceTo(read[0].field.table, place.field);
  }
  reference.field = kFormulaReference;
  reference.name.assign(*tokens, static_cast<size_t>(GetHandleSize(tokens.get())));
  return reference;
}

}  // namespace zv
