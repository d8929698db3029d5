// What code is running or stored, wherever it is loaded: for the call stack, for break points that
// outlive the session, and for its name in messages.
#pragma once

#include <memory>

#include "toolbox/containers/typed_stream.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/typed_value.h"

namespace zv {

enum CodeKind : int16_t {
  kProjectMethod = 1,
  kObjectMethod = 2,
  kFormMethod = 3,
  kTableFormula = 4,
  kDatabaseMethod = 5,
  kPluginCallback = 6,
  kTrigger = 7,
  kExpression = 8,
};

// A table, or a subtable by the path of fields that leads to it. All zero: none.
using TableReference = ZvFieldReference;
constexpr TableReference ReferenceToTable(int16_t table) { return {0, table, 0, {}}; }

class ACodeDesc : public VStreamableObject {
 public:
  CodeKind Kind() const { return fKind; }
  // Of the resource 'CCZv' that holds the code; 0: not known.
  int16_t Id() const { return fId; }
  void SetId(int16_t id) { fId = id; }

  // As users know it. Code of a hidden module has no name, unless `raw`.
  PStr<255> GetName(bool raw = false);
  // Looks up again what can change: ids, and names by ids. False: the code is gone.
  virtual bool Resolve() { return true; }
  virtual std::unique_ptr<ACodeDesc> Clone() const = 0;
  bool IsSame(ACodeDesc& other);

  int32_t ReadFrom(VStreamVIT& stream, int32_t context = 0) override;
  int32_t WriteTo(VStreamVIT& stream) const override;

 protected:
  ACodeDesc(CodeKind kind, int16_t id) : fId(id), fKind(kind) {}
  ACodeDesc(const ACodeDesc&) = default;

 private:
  virtual PStr<255> ResolvedName() const = 0;

  int16_t fId;
  CodeKind fKind;
};

class AProcDesc final : public ACodeDesc {
 public:
  explicit AProcDesc(int16_t codeId = 0) : ACodeDesc(kProjectMethod, codeId) {}
  explicit AProcDesc(PView name) : ACodeDesc(kProjectMethod, 0), fName(name), fIsResolved(true) {}
  static AProcDesc OfMethod(int16_t method);  // by its number in the method list; 0: "??"

  bool Resolve() override;
  std::unique_ptr<ACodeDesc> Clone() const override { return std::make_unique<AProcDesc>(*this); }
  int32_t ReadFrom(VStreamVIT& stream, int32_t context = 0) override;

 private:
  PStr<255> ResolvedName() const override { return fName; }

  PStr<31> fName;
  bool fIsResolved = false;
};

// Code that belongs to a table, or to one of its forms.
class ATableCodeDesc : public ACodeDesc {
 public:
  const TableReference& Table() const { return fTable; }

  int32_t ReadFrom(VStreamVIT& stream, int32_t context = 0) override;
  int32_t WriteTo(VStreamVIT& stream) const override;

 protected:
  ATableCodeDesc(CodeKind kind, const TableReference& table) : ACodeDesc(kind, 0), fTable(table) {}
  PStr<31> TableName() const;

 private:
  TableReference fTable;
};

// The one method that a table has: it runs for forms, and as the trigger.
class ATableMethodDesc : public ATableCodeDesc {
 public:
  bool Resolve() override;

 protected:
  using ATableCodeDesc::ATableCodeDesc;
};

class ATriggerDesc final : public ATableMethodDesc {
 public:
  explicit ATriggerDesc(const TableReference& table = {}) : ATableMethodDesc(kTrigger, table) {}
  std::unique_ptr<ACodeDesc> Clone() const override {
    return std::make_unique<ATriggerDesc>(*this);
  }

 private:
  PStr<255> ResolvedName() const override;
};

class AFileFormulaDesc final : public ATableMethodDesc {
 public:
  explicit AFileFormulaDesc(const TableReference& table = {})
      : ATableMethodDesc(kTableFormula, table) {}
  std::unique_ptr<ACodeDesc> Clone() const override {
    return std::make_unique<AFileFormulaDesc>(*this);
  }

 private:
  PStr<255> ResolvedName() const override { return TableName(); }
};

// The method of a form.
class ALayoutDesc : public ATableCodeDesc {
 public:
  // A form number of 0 means a form that isn't known: "??".
  explicit ALayoutDesc(const TableReference& table = {}, int16_t form = 0)
      : ALayoutDesc(kFormMethod, table, form) {}
  int16_t Form() const { return fForm; }

  bool Resolve() override;
  std::unique_ptr<ACodeDesc> Clone() const override { return std::make_unique<ALayoutDesc>(*this); }
  int32_t ReadFrom(VStreamVIT& stream, int32_t context = 0) override;
  int32_t WriteTo(VStreamVIT& stream) const override;

 protected:
  ALayoutDesc(CodeKind kind, const TableReference& table, int16_t form)
      : ATableCodeDesc(kind, table), fForm(form) {}
  PStr<255> ResolvedName() const override;
  const PStr<31>& FormName() const { return fFormName; }

 private:
  int16_t fForm;
  PStr<31> fFormName = "??";
  bool fIsResolved = false;
};

// The method of an object in a form.
class AScriptDynaDesc final : public ALayoutDesc {
 public:
  explicit AScriptDynaDesc(const TableReference& table = {}, int16_t form = 0, int16_t codeId = 0,
                           PView object = {})
      : ALayoutDesc(kObjectMethod, table, form), fObject(object) {
    SetId(codeId);
  }

  std::unique_ptr<ACodeDesc> Clone() const override {
    return std::make_unique<AScriptDynaDesc>(*this);
  }
  int32_t ReadFrom(VStreamVIT& stream, int32_t context = 0) override;
  int32_t WriteTo(VStreamVIT& stream) const override;

 private:
  PStr<255> ResolvedName() const override;

  PStr<63> fObject;
};

class ADBProcDesc final : public ACodeDesc {
 public:
  explicit ADBProcDesc(int16_t method = 0)  // 1 to 10
      : ACodeDesc(kDatabaseMethod, 0), fMethod(method) {}
  bool Resolve() override;
  std::unique_ptr<ACodeDesc> Clone() const override { return std::make_unique<ADBProcDesc>(*this); }
  int32_t ReadFrom(VStreamVIT& stream, int32_t context = 0) override;
  int32_t WriteTo(VStreamVIT& stream) const override;

 private:
  PStr<255> ResolvedName() const override;

  int16_t fMethod;
};

// What exists only while it runs.
class AUnnamedCodeDesc : public ACodeDesc {
 protected:
  explicit AUnnamedCodeDesc(CodeKind kind) : ACodeDesc(kind, 0) {}

 private:
  PStr<255> ResolvedName() const override;
};

class AExternalCallBackDesc final : public AUnnamedCodeDesc {
 public:
  AExternalCallBackDesc() : AUnnamedCodeDesc(kPluginCallback) {}
  std::unique_ptr<ACodeDesc> Clone() const override {
    return std::make_unique<AExternalCallBackDesc>(*this);
  }
};

class AExpressionDesc final : public AUnnamedCodeDesc {
 public:
  AExpressionDesc() : AUnnamedCodeDesc(kExpression) {}
  std::unique_ptr<ACodeDesc> Clone() const override {
    return std::make_unique<AExpressionDesc>(*this);
  }
};

// Null for kinds that are never stored.
std::unique_ptr<ACodeDesc> NewCodeDescriptor(int16_t kind);
// The kind, then the descriptor. Both answer 0 or an error of the stream; one that can't be read is
// null.
int32_t WriteCodeDescriptor(VStreamVIT& stream, const ACodeDesc& descriptor);
int32_t ReadCodeDescriptor(VStreamVIT& stream, std::unique_ptr<ACodeDesc>& descriptor);

}  // namespace zv
