// The nodes of expressions that name a place: variables, elements, parameters and fields, also
// through pointers. Positions are those of their errors in the line.
#pragma once

#include "lang/interp/run/code_tree.h"

namespace zv {

// What stands in braces behind a reference: none, an element or a byte, or a row and its element.
struct Subscripts {
  Expression first, second;
  int32_t position = 0;
};

const ReferenceNode* VariableReference(CodeTree& tree, const VariableSlot& variable,
                                       const Subscripts& subscripts);
// The process variable whose name is the value of an expression.
const ReferenceNode* NamedVariableReference(CodeTree& tree, Expression name,
                                            const Subscripts& subscripts);
const ReferenceNode* FieldReference(CodeTree& tree, const ZvFieldReference& field,
                                    const Subscripts& subscripts);
// $n; with an expression, ${n}.
const ReferenceNode* ParameterReference(CodeTree& tree, int16_t number, Expression computed,
                                        int32_t position);
// A local variable or a parameter where methods are machine code, which keeps its own: an error.
const ReferenceNode* UnreachableReference(CodeTree& tree, int32_t position);
// pointer->
const ReferenceNode* DereferencePointerOperand(CodeTree& tree, Expression pointer,
                                               const Subscripts& subscripts);

// ->target
Expression MakePointer(CodeTree& tree, const ReferenceNode& target);
// A byte of a BLOB that is no variable or field.
Expression ByteExpression(CodeTree& tree, Expression blob, const Subscripts& subscripts);

// For those who read and write frequent elements where they lie.
inline bool HasElementOf(const TypedValue& array, uint8_t arrayType, int32_t index) {
  return array.type == arrayType && index >= 0 && index <= array.array.count;
}

// Below 0 there is no element, but an index was given all the same.
constexpr int32_t ElementOfIndex(int32_t index) { return index == kNoElement ? index - 1 : index; }

}  // namespace zv
