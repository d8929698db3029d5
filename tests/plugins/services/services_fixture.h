// Services as plug-ins call them, with a database or without one.
#pragma once

#include <gtest/gtest.h>

#include <cstddef>
#include <string>

#include "data/structure/title_lists.h"
#include "plugins/host_answers.h"
#include "plugins/host_entry.h"
#include "plugins/services/services.h"
#include "plugins/system_calls.h"
#include "tests/lang/commands/record_commands_fixture.h"
#include "zvservices.h"

namespace zv {

// With criteria behind it, as many as there is room for.
struct BlockWithCriteria {
  HostCallBlock block{};
  int16_t count = 0;
  ZvCriterion criteria[4]{};
};
static_assert(offsetof(BlockWithCriteria, criteria) == offsetof(ZvCriteriaBlock, criteria));

inline void InstallAllServices() {
  InstallSystemCalls();
  InstallHostAnswers();
  InstallServices();
}

inline HostCallBlock Ask(int16_t selector, HostCallBlock call = {}) {
  PluginCallback(static_cast<int16_t>(-selector), &call);
  return call;
}

inline HostCallBlock Named(std::string_view text, HostCallBlock call = {}) {
  PBuffer(call.text).Assign(text);
  return call;
}

inline std::string TextIn(const uint8_t* text) { return std::string(PView(text)); }

// The bytes of a handle that a service gave, which is released.
inline std::string TakeBytes(intptr_t handle) {
  const OwnedHandle owned(reinterpret_cast<Handle>(handle));
  return owned ? std::string(*owned, size_t(GetHandleSize(owned.get()))) : std::string();
}
inline intptr_t HandleWith(std::string_view bytes) {
  return reinterpret_cast<intptr_t>(NewHandleOf(bytes.data(), bytes.size()));
}

class ServicesTest : public RecordCommandsFixture {
 protected:
  void SetUp() override {
    RecordCommandsFixture::SetUp();
    InstallAllServices();
  }

  static HostCallBlock OfTable(int16_t table, int16_t field = 0) {
    return {.shortArg1 = table, .shortArg2 = field};
  }
  static std::string FirmName() { return TextIn(Ask(kZvReadField, OfTable(kFirms, 2)).name); }

  // The people's names are shown as "Person" and "Number"; firms aren't.
  static void SetTitles() {
    TitleList& people = GetOrCreateTitleList(GetTable(kPeople), TitleSet::kOrdinary);
    people.title = "Staff";
    people.hasFieldTitles = true;
    people.fields = {{"Person", 3}, {"Number", 1}};
    ShowTitledTables(TitleSet::kOrdinary, std::vector{GetTable(kPeople)});
  }
};

}  // namespace zv
