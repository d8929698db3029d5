// Lists of characters and codes in the developers' dialog of code pages.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "shell/dialogs.h"
#include "toolbox/core/string.h"
#include "toolbox/views/lists/list_model.h"

namespace zv {

std::string ToHex(uint32_t number);  // "0x41"
// "0x41" and "65" are the same.
uint32_t NumberOf(std::string_view text);
std::string InProgramSet(UniChar character);

// Rows with numbers of their own.
class NumberedRows {
 public:
  NumberedRows(DialogContext& dialog, const char* variable)
      : fDialog(dialog), fVariable(variable) {}

  void Clear();
  void Add(int32_t number, const std::string& text);
  void Show();
  std::optional<int32_t> Selected() const;
  void Select(int32_t number);  // before it shows
  HList& GetList() { return fList; }

 private:
  DialogContext& fDialog;
  const char* const fVariable;
  HList fList;
};

}  // namespace zv
