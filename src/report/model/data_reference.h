// Where the values of a report's column come from: a field, a variable or a formula.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "data/structure/tables.h"
#include "platform/base/memory.h"

namespace zv {

class CQR_Data_Ref;
using QRSource = std::shared_ptr<const CQR_Data_Ref>;  // null: the column has none

class CQR_Data_Ref {
 public:
  enum Kind : uint8_t { kField, kVariable, kFormula };

  // As it is typed; fields of the table need no brackets. Null: there is nothing, or no memory.
  static QRSource FromText(int16_t table, std::string_view text);
  // `table`: of the report. The field may be another one's.
  static QRSource FromField(int16_t table, int16_t fieldTable, int16_t field);
  static QRSource FromTokens(int16_t table, OwnedHandle tokens);  // as the formula editor has them
  // Of a document. In another database the text counts. What a user couldn't type is refused,
  // unless it `isOwn`: written by this program, in this session.
  struct Stored {
    std::string database, tokens, text;
    bool isRefused = false;
  };
  static QRSource FromStored(int16_t table, const Stored& stored, bool isOwn);
  Stored ToStored() const;

  Kind GetKind() const { return fKind; }
  int16_t GetTable() const { return fTable; }  // of the report
  Handle GetTokens() const { return fTokens.get(); }
  // Of a field that is there, and that the user may read; else none.
  FieldPlace GetField() const;
  // Nothing can be shown for it: a name means nothing here, the user may not read what it names, or
  // the formula was refused.
  bool IsLost() const;

  std::string GetText() const;         // as it can be typed; what is lost as it was stored
  std::string GetDisplayText() const;  // what users call it
  std::string GetDefaultTitle() const;

  // kZvUndefined: only its values will tell.
  uint8_t GetValueType() const;

  CQR_Data_Ref() = default;
  CQR_Data_Ref(const CQR_Data_Ref&) = delete;
  CQR_Data_Ref& operator=(const CQR_Data_Ref&) = delete;

 private:
  static std::shared_ptr<CQR_Data_Ref> Make(int16_t table, OwnedHandle tokens);
  bool IsClosedFormula() const;

  Kind fKind = kFormula;
  int16_t fTable = 0;
  OwnedHandle fTokens;
  std::string fText;        // as it was stored
  bool fIsUnknown = false;  // some name in it is none here
  bool fIsRefused = false;  // what a document must not ask for
};

constexpr bool IsPictureType(uint8_t valueType) { return valueType == kZvPicture; }

}  // namespace zv
