#include "plugins/dialog_services.h"

#include <gtest/gtest.h>

#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/scheduler.h"
#include "platform/ui_test.h"
#include "plugins/host_entry.h"
#include "shell/install_shell.h"
#include "tests/shell/fake_form.h"
#include "toolbox/controls/dialogs/dialog.h"
#include "toolbox/core/startup.h"

namespace zv {
namespace {

class Question final : public VDialZv {
 public:
  Question() : VDialZv(nullptr, "Question") {}
  std::string log;

 private:
  bool Loaded() override {
    SetLongByName("n", 7);
    ResetTextArray("names");
    for (const char* name : {"pear", "apple", "fig"}) SetArrayElementText("names", -1, VText(name));
    ResetLongArray("counts");
    for (const int32_t count : {1, 2, 3}) SetArrayElementLong("counts", -1, count);
    SortArraysByName(false, {"names", "counts"});
    return true;
  }
  void ObjectHit(const VString& object, int16_t) override {
    VStr<80> first;
    GetArrayElementText("names", 1, first);
    log += std::string(ByteView(object).operator std::string_view()) + " " +
           std::string(ByteView(first).operator std::string_view()) + " " +
           std::to_string(GetArrayElementLong("counts", 1)) + " " +
           std::to_string(GetLongByName("n")) + " " +
           std::to_string(FindInArray("names", VText("pear")));
  }
};

class DialogServices : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
    OpenTestResources();
    InstallTaskUsers();
    InstallScheduler();
    InstallShell();
    InstallDialogServices();
    ToolboxInit(PluginCallback);
    AdoptProcess("Test", kInternalProcess);
    FakeForm::Install({"Question"});
  }
  void TearDown() override {
    ToolboxShutdown();
    EXPECT_EQ(UiFailure(), "");
  }
};

TEST_F(DialogServices, RunTheDialogsOfTheToolbox) {
  Question dialog;
  UiRun("click obj \"bOK\"\n");
  EXPECT_TRUE(dialog.Open());
  EXPECT_EQ(dialog.log, "bOK apple 2 7 3");

  UiRun("click obj \"bCancel\"\n");
  EXPECT_FALSE(dialog.Open());
}

TEST(HostEntry, KeepsRealsInTheCallersForm) {
  HostCallBlock call{};
  constexpr int16_t kServed = 600, kNotServed = 33;
  const HostService doubles[] = {{kServed, [](HostCallBlock& block, int16_t) { block.real *= 2; }}};
  RegisterHostServices(doubles);
  call.real = 1.5;
  PluginCallback(-kServed, &call);
  EXPECT_EQ(call.real, 3);

  ZvExtendedFromReal(call.real80, 1.5);
  PluginCallback(kServed, &call);
  EXPECT_EQ(ZvRealFromExtended(call.real80), 3);
  EXPECT_EQ(call.error, 0);

  PluginCallback(-kNotServed, &call);
  EXPECT_EQ(call.error, kNoSuchService);
}

}  // namespace
}  // namespace zv
