// The list of check boxes with which users and groups are put together.
#pragma once

#include <cstdint>
#include <vector>

#include "shell/dialogs.h"
#include "users/access/user_changes.h"

namespace zv {

class MembersList {
 public:
  // Of the columns "bat_isMember" and "bat_member".
  explicit MembersList(DialogContext& dialog) : fDialog(dialog) {}

  // `members`: numbers of those that are marked.
  void Show(const std::vector<NamedNumber>& all, const std::vector<int16_t>& members);
  std::vector<int16_t> GetMarked() const;

  static bool IsFor(PView variable);

 private:
  DialogContext& fDialog;
  std::vector<int16_t> fNumbers;  // by rows
};

}  // namespace zv
