/*
 * Makes the source of a column from text, a field, tokens or a stored document, and answers what
 * it is called and whether it can be shown. The ways to make one meet in Make, which takes over
 * the tokens and tells the kind from them. Unknown names and refusal are settled when the source
 * is made, while fields and the user's rights are looked up at each question, so IsLost can change
 * its answer during the life of a source.
 */
#include "report/model/data_reference.h"

#include <utility>

#include "data/records/formula_records.h"
#include "data/records/record_buffer.h"
#include "data/structure/title_lists.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/token_check.h"
#include "lang/tokens/token_text.h"
#include "net/link/language_host.h"
#include "net/link/server_session.h"
#include "toolbox/core/memory.h"

namespace zv {
namespace {

bool IsVariable(uint8_t kind) { return kind == kProcessVariable || kind == kInterprocessVariable; }

// The only token of the line; else the end of a line.
TokenRecord OnlyToken(Handle tokens) {
  // Two tokens are read because only the second tells whether the first stands alone. A field
  // followed by "+ 1" gives an empty record, and Make then calls it a formula.
  TokenRecord first, next;
  int32_t offset = 0;
  ReadNextToken(tokens, first, offset);
  ReadNextToken(tokens, next, offset);
  return next.kind == kEndOfLine ? first : TokenRecord();
}

std::string CurrentDatabase() { return std::string(gCurrentServer.name.View()); }

// A name in it means nothing here.
bool HasUnresolvedText(Handle tokens) {
  int32_t offset = 0;
  TokenRecord token;
  do ReadNextToken(tokens, token, offset);
  while (token.kind != kEndOfLine && token.kind != kUnresolvedText);
  return token.kind == kUnresolvedText;
}

OwnedHandle TokensOfText(int16_t table, std::string_view text) {
  OwnedHandle tokens = NewTokenStream();
  const bool isRead =
      tokens && TokenizeLine(GetTable(table), tokens.get(), text, TextEscapes::kRead);
  return isRead ? std::move(tokens) : nullptr;
}

// Null: these are no tokens.
OwnedHandle StreamOf(std::string_view stored, TableDefinition table) {
  OwnedHandle stream =
      gMemoryMgr.NewHandleFromData(stored.data(), static_cast<Size>(stored.size()));
  // A missing field doesn't spoil the stream. If it stands alone, the source is still a field, for
  // which GetField finds nothing, and so it is lost.
  const TokenFault fault = ValidateTokenStream(table, stream.get());
  return fault == kSoundTokens || fault == kMissingField ? std::move(stream) : nullptr;
}

}  // namespace

std::shared_ptr<CQR_Data_Ref> CQR_Data_Ref::Make(int16_t table, OwnedHandle tokens) {
  // No source is made without tokens, so the other methods can use fTokens without asking.
  if (!tokens || TokensOf(tokens.get()).empty()) return nullptr;
  auto source = std::make_shared<CQR_Data_Ref>();
  const uint8_t kind = OnlyToken(tokens.get()).kind;
  source->fKind = kind == kFieldToken ? CQR_Data_Ref::kField
                  : IsVariable(kind)  ? CQR_Data_Ref::kVariable
                                      : CQR_Data_Ref::kFormula;
  source->fTable = table;
  // Must come before the tokens are moved away in the next step.
  source->fIsUnknown = HasUnresolvedText(tokens.get());
  source->fTokens = std::move(tokens);
  return source;
}

QRSource CQR_Data_Ref::FromTokens(int16_t table, OwnedHandle tokens) {
  return Make(table, std::move(tokens));
}

QRSource CQR_Data_Ref::FromText(int16_t table, std::string_view text) {
  const std::shared_ptr<CQR_Data_Ref> source = Make(table, TokensOfText(table, text));
  if (source) source->fText = text;
  return source;
}

QRSource CQR_Data_Ref::FromField(int16_t table, int16_t fieldTable, int16_t field) {
  OwnedHandle tokens = NewTokenStream();
  TokenRecord token;
  token.kind = kFieldToken;
  token.field.table = fieldTable;
  token.field.field = field;
  if (!tokens || !AppendToken(tokens.get(), token)) return nullptr;
  return Make(table, std::move(tokens));
}

QRSource CQR_Data_Ref::FromStored(int16_t table, const Stored& stored, bool isOwn) {
  OwnedHandle tokens;
  // Tokens name fields by number, and the same numbers may mean others in another database. There,
  // or if the stream isn't sound, the text is read instead.
  if (stored.database == CurrentDatabase()) tokens = StreamOf(stored.tokens, zv::GetTable(table));
  if (!tokens) tokens = TokensOfText(table, stored.text);
  const std::shared_ptr<CQR_Data_Ref> source = Make(table, std::move(tokens));
  if (!source) return nullptr;
  // Keeps the words of the document, so that a lost source can be shown and stored again as it
  // was.
  source->fText = stored.text;
  const bool isChecked = !isOwn && source->fKind == kFormula;
  // A refusal is stored too and holds from then on, even for a report that is its own. A lone
  // field or variable isn't checked here.
  source->fIsRefused =
      stored.isRefused ||
      (isChecked && CheckFormulaTokens(source->fTokens.get(), Assignments::kRefused,
                                       FormulaOrigin::kElsewhere) != kSoundFormula);
  return source;
}

CQR_Data_Ref::Stored CQR_Data_Ref::ToStored() const {
  // With its length, as the tokens may contain zero bytes.
  const std::string tokens(*fTokens.get(), static_cast<size_t>(GetHandleSize(fTokens.get())));
  return {CurrentDatabase(), tokens, GetText(), fIsRefused};
}

FieldPlace CQR_Data_Ref::GetField() const {
  if (fKind != kField) return {};
  const FieldPlace place = ResolveFieldToken(OnlyToken(fTokens.get()).field, zv::GetTable(fTable));
  if (!place || !place.definition.HasField(place.field)) return {};
  const int16_t table = place.definition->number;  // 0: a subtable, which has no value here
  const uint8_t type = place.definition.Field(place.field).type;
  // Subtables and BLOBs count as no field, just as one the user may not load.
  const bool isShown = table > 0 && type != kSubtableField && type != kBlobField;
  return isShown && MayAccessRecords(table, RecordAccess::kLoad) ? place : FieldPlace();
}

// What others may read alone would count as 0 in it.
bool CQR_Data_Ref::IsClosedFormula() const {
  return fKind == kFormula &&
         !FormulaRecords::AreOpen(gLanguageHost.NeedsOfFormula(fTable, fTokens.get()));
}

bool CQR_Data_Ref::IsLost() const {
  return fIsRefused || fIsUnknown || (fKind == kField && !GetField()) || IsClosedFormula();
}

std::string CQR_Data_Ref::GetText() const {
  // A source that isn't lost is written from its tokens, not from the text once stored. Sources
  // from a field or from the formula editor have no stored text, so even when lost they are
  // written from tokens.
  if (!fText.empty() && IsLost()) return fText;
  return TokensToText(zv::GetTable(fTable), fTokens.get()).text;
}

std::string CQR_Data_Ref::GetDisplayText() const {
  if (IsLost()) return "?";
  const FieldPlace place = GetField();
  // What is lost has left already, so no place means a variable or a formula here.
  if (!place) return GetText();
  std::string text(GetFieldDisplayName(place.definition, place.field).View());
  if (text.empty()) text = place.definition.Field(place.field).name.View();
  // Fields of the report's own table go by their name alone, others have the table before it, as
  // in "Customers: City".
  if (place.definition->number == fTable) return text;
  return std::string(GetTableDisplayName(place.definition).View()) + ": " + text;
}

std::string CQR_Data_Ref::GetDefaultTitle() const {
  const FieldPlace place = GetField();
  // Variables and formulas get an empty title, for which InsertColumn then takes the displayed
  // text.
  if (!place) return IsLost() ? "?" : std::string();
  const std::string title(GetFieldDisplayName(place.definition, place.field).View());
  return title.empty() ? std::string(place.definition.Field(place.field).name.View()) : title;
}

uint8_t CQR_Data_Ref::GetValueType() const {
  const FieldPlace place = GetField();
  return place ? GetValueTypeOfField(place.definition.Field(place.field).type)
               : uint8_t{kZvUndefined};
}

}  // namespace zv
