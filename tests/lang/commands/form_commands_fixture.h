// Commands in the method of an object, on the form around it.
#pragma once

#include "forms/model/runtime/control_kinds.h"
#include "lang/commands/commands.h"
#include "tests/forms/model/runtime/test_context.h"

namespace zv {

class FormCommandsFixture : public FormTest {
 protected:
  FormCommandsFixture() {
    InstallCommands();
    InstallFormControls();
    AddVariable("entry");
  }

  void RunInForm(std::string_view source, uint8_t event = 0) {
    auto code = MakeCounted<MethodCode>();
    code->lines = Tokenize(source);
    PushExpressionDescriptor();
    RunMethod(code, {.form = context.get(), .object = &Object("entry"), .formEvent = event});
    PopCodeDescriptor();
    EXPECT_EQ(PendingRuntimeError(), 0) << source;
  }
};

}  // namespace zv
