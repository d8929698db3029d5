/*
 * Reads, replaces and refreshes a picture or BLOB that a command has as an argument. The work
 * first splits by target: a field is resolved against the statement's table and goes through its
 * record buffer, while a variable or array element is found by PlaceOfArgument and handled in
 * place. Reading lends out the handle that the target holds, and assigning takes over an
 * OwnedHandle. A command that alters lent bytes calls StoreHandleInArgument afterwards, so that
 * the record or the variable's size follows.
 */
#include "lang/interp/run/bytes_args.h"

#include "lang/interp/process/array_element.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/interp/values/field_value.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

constexpr int16_t kKeepsOtherTypeError = 64;

bool IsField(const CommandParams& params, int n) {
  return HasArg(params, n) && params.args[n - 1].kind == CommandArgument::kField;
}

RecordField FieldOf(const CommandParams& params, int n) {
  return ResolveFieldReference(params.args[n - 1].field, StatementTable(params));
}

Handle BytesOfValue(const TypedValue& value, uint8_t kind) {
  return value.type == kind ? value.bytes.data : nullptr;
}

Handle BytesOfField(const RecordField& field, uint8_t kind) {
  if (!field) return nullptr;
  // Not an OwnedValue: the bytes stay the field's, and the caller only borrows the handle.
  TypedValue stored;
  GetRecordFieldValue(field.definition, field.buffer, field.field, stored);
  return BytesOfValue(stored, kind);
}

OwnedValue ValueOfBytes(OwnedHandle bytes, uint8_t kind) {
  OwnedValue value;
  value.type = kind;
  // Braces evaluate from left to right, so the size is read before release() empties the owner. No
  // bytes give a value of this kind with size 0 and a null handle.
  value.bytes = {bytes ? GetHandleSize(bytes.get()) : 0, bytes.release()};
  return value;
}

bool IsArrayOf(const TypedValue& value, uint8_t kind) {
  return IsArrayType(value.type) && GetArrayType(value.type)->element == kind;
}

// Null: the array has no such element, which has been reported.
ZvHandle* ElementOf(const CommandParams& params, const ArgumentPlace& place) {
  // Element 0 counts too: an array with a count of 3 takes 0 to 3, and 4 raises kIndexError.
  if (place.element >= 0 && place.element <= place.value->array.count)
    return &ElementAt<ZvHandle>(*place.value, place.element);
  RaiseError(params, kIndexError);
  return nullptr;
}

void AssignToField(const CommandParams& params, const RecordField& field, const TypedValue& value) {
  if (!field || !field.buffer) return RaiseError(params, kNoRecordError);
  if (!StoreValueInField(field.definition, field.buffer, field.field, value))
    RaiseError(params, kKeepsOtherTypeError);
}

}  // namespace

Handle GetArgumentTargetValue(const CommandParams& params, int n, uint8_t kind) {
  if (IsField(params, n)) return BytesOfField(FieldOf(params, n), kind);
  const ArgumentPlace place = PlaceOfArgument(params, n, TargetUse::kRead);
  if (!place.value) return nullptr;
  if (place.element == kNoElement) return BytesOfValue(*place.value, kind);
  const ZvHandle* element = IsArrayOf(*place.value, kind) ? ElementOf(params, place) : nullptr;
  return element ? *element : nullptr;
}

Handle GetArgumentBlob(const CommandParams& params, int n) {
  return GetArgumentTargetValue(params, n, kZvBlob);
}

void AssignToArgument(const CommandParams& params, int n, OwnedHandle bytes, uint8_t kind) {
  if (IsField(params, n))
    return AssignToField(params, FieldOf(params, n), ValueOfBytes(std::move(bytes), kind));
  const ArgumentPlace place = PlaceOfArgument(params, n, TargetUse::kChange);
  if (!place.value) return;
  TypedValue& target = *place.value;
  if (place.element != kNoElement) {
    if (!IsArrayOf(target, kind)) return RaiseError(params, kKeepsOtherTypeError);
    // The element takes the new handle before its old one is disposed of. With no such element
    // nothing is released, and `bytes` keeps its handle.
    if (ZvHandle* element = ElementOf(params, place))
      DisposeHandle(std::exchange(*element, bytes.release()));
    return;
  }
  if (place.keepsType && target.type != kind) return RaiseError(params, kKeepsOtherTypeError);
  OwnedValue value = ValueOfBytes(std::move(bytes), kind);
  // Taken before ClearValue, so that the new value goes in with the flags the target had.
  value.flags = target.flags;
  ClearValue(target);
  value.GiveTo(target);
}

void AssignBlobToArgument(const CommandParams& params, int n, OwnedHandle bytes) {
  AssignToArgument(params, n, std::move(bytes), kZvBlob);
}

void EmptyVariableArgument(const CommandParams& params, int n, uint8_t kind) {
  if (!IsField(params, n)) AssignToArgument(params, n, nullptr, kind);
}

bool StoreHandleInArgument(const CommandParams& params, int n, uint8_t kind) {
  const Handle bytes = GetArgumentTargetValue(params, n, kind);
  if (!bytes) return true;
  if (IsField(params, n)) {
    // A record learns of a change by being given a value.
    OwnedHandle copy = CopyHandleErr(bytes);
    if (!copy) return false;
    AssignToArgument(params, n, std::move(copy), kind);
    return true;
  }
  const ArgumentPlace place = PlaceOfArgument(params, n, TargetUse::kChange);
  // A variable keeps the size beside its handle, so a resized handle needs it set again. An array
  // element is a bare handle and has nothing to update.
  if (place.element == kNoElement) place.value->bytes.size = GetHandleSize(bytes);
  return true;
}

bool StoreBlobInArgument(const CommandParams& params, int n) {
  return StoreHandleInArgument(params, n, kZvBlob);
}

}  // namespace zv
