/*
 * Looks up ids and names of code in the loaded structure, and moves descriptors to and from a
 * stream. GetName calls the Resolve of the kind first and its ResolvedName afterwards, so that the
 * name rests on what the lookup found. In a stream each class puts the part of its base before its
 * own and reads in the same order. WriteCodeDescriptor puts the kind in front of it all, and
 * ReadCodeDescriptor picks the class by it. Names that Resolve finds are not stored, only the
 * numbers that lead to them.
 */
#include "lang/interp/process/code_descriptor.h"

#include "data/structure/method_list.h"
#include "data/structure/module_objects.h"
#include "data/structure/tables.h"
#include "lang/interp/process/method_lookup.h"
#include "net/protocol/resource_types.h"
#include "resources/lang/errors.h"
#include "resources/lang/vocabulary.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

// Answered in place of a stream error when a depth or length that was read is out of range.
constexpr int32_t kDamaged = -1;
constexpr int16_t kMaxDepth = std::size(TableReference{}.path);
constexpr int16_t kDatabaseMethods = 10;

PStr<255> Join(std::initializer_list<PView> parts) {
  PStr<255> joined;
  ConcatPascalStrings(joined, parts);
  return joined;
}

// Goes down one subtable per level. With field 3, depth 2 and path {4, 7} it enters the subtable
// of field 3, then that of field 4; the 7 is a field within the result and isn't followed.
TableDefinition DefinitionOf(const TableReference& table) {
  TableDefinition definition = GetTable(table.table);
  int16_t field = table.field;
  for (int16_t i = 0; i < table.depth; ++i) {
    definition = definition.Subtable(field);
    field = table.path[i];
  }
  return definition;
}

const FormRecord* FindForm(const TableReference& table, int16_t form) {
  const TableDefinition definition = DefinitionOf(table);
  // Positions count from 1 here; 0 means that the table has no form with this key.
  const int16_t position = GetFormEntryByKey(definition, form);
  return position ? &definition.Form(position) : nullptr;
}

int32_t ReadTable(VStreamVIT& stream, TableReference& table) {
  table = {};
  // A table of 0 ends the reference: WriteTable puts nothing behind it, so reading on would take
  // words of whatever follows.
  if (int32_t error = stream.GetWord(table.table); error || table.table == 0) return error;
  stream.GetWord(table.field);
  if (const int32_t error = stream.GetWord(table.depth)) return error;
  // Must come before the loop, as the path has room for kMaxDepth fields and the depth comes from
  // the stream.
  if (table.depth < 0 || table.depth > kMaxDepth) return kDamaged;
  int32_t error = 0;
  for (int16_t i = 0; i < table.depth && !error; ++i) error = stream.GetWord(table.path[i]);
  return error;
}

int32_t WriteTable(VStreamVIT& stream, const TableReference& table) {
  int32_t error = stream.PutWord(table.table);
  if (table.table == 0) return error;
  if (!error) error = stream.PutWord(table.field);
  if (!error) error = stream.PutWord(table.depth);
  for (int16_t i = 0; i < table.depth && !error; ++i) error = stream.PutWord(table.path[i]);
  return error;
}

}  // namespace

PStr<255> ACodeDesc::GetName(bool raw) {
  const bool mayBeNamed = !Resolve() || raw || IsModuleObjectVisible(kCodeType, fId);
  return mayBeNamed ? ResolvedName() : GetIndexedString(kHiddenCodeText);
}

// Both sides are resolved first, since an id may not have been looked up yet. Names, tables and
// forms are not compared.
bool ACodeDesc::IsSame(ACodeDesc& other) {
  Resolve();
  other.Resolve();
  return fKind == other.fKind && fId == other.fId;
}

int32_t ACodeDesc::ReadFrom(VStreamVIT& stream, int32_t) {
  int16_t kind = 0;
  const int32_t error = stream.GetWord(fId);
  return error ? error : stream.GetWord(kind);  // it was told before, and made this object
}

int32_t ACodeDesc::WriteTo(VStreamVIT& stream) const {
  const int32_t error = stream.PutWord(fId);
  return error ? error : stream.PutWord(fKind);
}

// Method numbers count from 1, so method 3 is the record at 2. The name makes the descriptor
// resolved from the start, and a later Resolve leaves it alone.
AProcDesc AProcDesc::OfMethod(int16_t method) {
  const std::span<const MethodRecord> methods = ProjectMethods();
  if (method <= 0 || static_cast<size_t>(method) > methods.size()) return AProcDesc("??");
  AProcDesc descriptor(methods[method - 1].name);
  descriptor.SetId(methods[method - 1].codeId);
  return descriptor;
}

// Looks for the name by the id until it is found once. A failure keeps the old name, and the next
// call tries again.
bool AProcDesc::Resolve() {
  if (fIsResolved) return true;
  const int16_t method = FindProjectMethodIndexById(Id());
  if (method == 0) return false;
  fName = ProjectMethods()[method - 1].name;
  return fIsResolved = true;
}

int32_t AProcDesc::ReadFrom(VStreamVIT& stream, int32_t context) {
  // The stream holds the id without the name, so the name has to be looked up anew.
  fIsResolved = false;
  return ACodeDesc::ReadFrom(stream, context);
}

PStr<31> ATableCodeDesc::TableName() const {
  if (fTable.depth == 0) return gStructure.TableName(fTable.table);
  TableReference field = fTable;  // a subtable has the name of the field that it hangs from
  // One level less makes the reference end at the field itself: field 3 with path {4, 7} and depth
  // 2 becomes depth 1, which is field 4 in the subtable of field 3.
  --field.depth;
  const FieldPlace place = ResolveFieldToken(field);
  return place ? place.definition.Field(place.field).name : PStr<31>();
}

int32_t ATableCodeDesc::ReadFrom(VStreamVIT& stream, int32_t context) {
  const int32_t error = ACodeDesc::ReadFrom(stream, context);
  return error ? error : ReadTable(stream, fTable);
}

int32_t ATableCodeDesc::WriteTo(VStreamVIT& stream) const {
  const int32_t error = ACodeDesc::WriteTo(stream);
  return error ? error : WriteTable(stream, fTable);
}

// Asks the structure on each call and keeps no flag, so a changed method id is picked up. Without
// a definition the id becomes 0, and the answer is still true.
bool ATableMethodDesc::Resolve() {
  const TableDefinition definition = DefinitionOf(Table());
  SetId(definition ? int16_t{definition->methodId} : int16_t{0});
  return true;
}

PStr<255> ATriggerDesc::ResolvedName() const {
  return Join({GetIndexedString(kTriggerOfText), TableName()});
}

bool ALayoutDesc::Resolve() {
  if (fIsResolved) return true;
  const FormRecord* form = FindForm(Table(), fForm);
  if (!form) return false;
  fFormName = form->name;
  // Object methods share this Resolve, but their id came from the constructor or the stream; that
  // of the form's method must not overwrite it.
  if (Kind() == kFormMethod) SetId(form->methodId);
  return fIsResolved = true;
}

int32_t ALayoutDesc::ReadFrom(VStreamVIT& stream, int32_t context) {
  fIsResolved = false;
  const int32_t error = ATableCodeDesc::ReadFrom(stream, context);
  return error ? error : stream.GetWord(fForm);
}

int32_t ALayoutDesc::WriteTo(VStreamVIT& stream) const {
  const int32_t error = ATableCodeDesc::WriteTo(stream);
  return error ? error : stream.PutWord(fForm);
}

PStr<255> ALayoutDesc::ResolvedName() const {
  return Join({TableName(), GetIndexedString(kBetweenCodeNamesText), fFormName});
}

int32_t AScriptDynaDesc::ReadFrom(VStreamVIT& stream, int32_t context) {
  int32_t error = ALayoutDesc::ReadFrom(stream, context);
  int16_t length = 0;
  if (!error) error = stream.GetWord(length);
  if (error) return error;
  // A negative length would turn into a huge size when the string is made.
  if (length < 0) return kDamaged;
  std::string object(length, ' ');
  error = stream.Read(object.data(), length);
  fObject = object;
  return error;
}

int32_t AScriptDynaDesc::WriteTo(VStreamVIT& stream) const {
  int32_t error = ALayoutDesc::WriteTo(stream);
  if (!error) error = stream.PutWord(static_cast<int16_t>(fObject.Length()));
  return error ? error : stream.Write(fObject.View().data(), fObject.Length());
}

PStr<255> AScriptDynaDesc::ResolvedName() const {
  const PStr<31> table = TableName();
  const PStr<255> separator = GetIndexedString(kBetweenCodeNamesText);
  // Without a table name, the texts that go around it are left out too.
  if (table.IsEmpty()) return Join({FormName(), separator, fObject});
  return Join({GetIndexedString(kBeforeTableText), table, GetIndexedString(kBehindTableText),
               FormName(), separator, fObject});
}

bool ADBProcDesc::Resolve() {
  const Handle ids = gStructure.GetResource(kDatabaseMethodsType, 0);
  // The resource is a list of 16-bit big-endian ids, one for each method from 1 on. Method 3 needs
  // at least 6 bytes and is read at index 2; a shorter list gives id 0.
  const bool isKnown = ids && fMethod >= 1 && fMethod <= kDatabaseMethods &&
                       GetHandleSize(ids) >= static_cast<Size>(fMethod * sizeof(be16));
  SetId(isKnown ? int16_t{HPtr<be16>(ids)[fMethod - 1]} : int16_t{0});
  return true;
}

int32_t ADBProcDesc::ReadFrom(VStreamVIT& stream, int32_t context) {
  const int32_t error = ACodeDesc::ReadFrom(stream, context);
  return error ? error : stream.GetWord(fMethod);
}

int32_t ADBProcDesc::WriteTo(VStreamVIT& stream) const {
  const int32_t error = ACodeDesc::WriteTo(stream);
  return error ? error : stream.PutWord(fMethod);
}

PStr<255> ADBProcDesc::ResolvedName() const {
  return GetIndexedString(kDatabaseMethodTexts[fMethod + 1]);
}

PStr<255> AUnnamedCodeDesc::ResolvedName() const { return GetIndexedString(kExpressionCodeText); }

std::unique_ptr<ACodeDesc> NewCodeDescriptor(int16_t kind) {
  switch (kind) {
    case kProjectMethod: return std::make_unique<AProcDesc>();
    case kObjectMethod: return std::make_unique<AScriptDynaDesc>();
    case kFormMethod: return std::make_unique<ALayoutDesc>();
    case kTableFormula: return std::make_unique<AFileFormulaDesc>();
    case kDatabaseMethod: return std::make_unique<ADBProcDesc>();
    case kTrigger: return std::make_unique<ATriggerDesc>();
    default: return nullptr;
  }
}

int32_t WriteCodeDescriptor(VStreamVIT& stream, const ACodeDesc& descriptor) {
  // WriteTo writes the kind once more behind the id, and ACodeDesc::ReadFrom skips that second
  // one.
  const int32_t error = stream.PutWord(descriptor.Kind());
  return error ? error : descriptor.WriteTo(stream);
}

int32_t ReadCodeDescriptor(VStreamVIT& stream, std::unique_ptr<ACodeDesc>& descriptor) {
  descriptor.reset();
  int16_t kind = 0;
  int32_t error = stream.GetWord(kind);
  // A kind that isn't stored gives null without an error, and nothing behind the kind is read.
  // Callers have to test the descriptor as well as the answer.
  if (!error) descriptor = NewCodeDescriptor(kind);
  if (descriptor) error = descriptor->ReadFrom(stream);
  // A descriptor that was read in part is dropped, so that none is left half filled.
  if (error) descriptor.reset();
  return error;
}

}  // namespace zv
