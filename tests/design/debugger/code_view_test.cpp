/*
 * Checks that a code view measures the code it is given, even if that code has the same address as
 * code it showed before. Two methods are built one after the other in the same storage and handed
 * to one view, whose height must grow with the number of lines.
 */
#include "design/debugger/code_view.h"

#include <array>
#include <cstddef>
#include <memory>
#include <new>

#include "lang/interp/run/prepared_code.h"
#include "tests/lang/interp/run/test_methods.h"
#include "tests/toolbox/views/frames/window_fixture.h"

namespace zv {
namespace {

class NoHost final : public CodeHost {
  std::string DescribeValue(const std::string&) override { return {}; }
  void WatchExpression(const std::string&) override {}
  void MoveArrow(int32_t) override {}
  void MarkClicked(int32_t, const VClic&) override {}
};

class CodeViewTest : public WithMethods<ServedWindowTest> {
 protected:
  void SetUp() override {
    StartLanguage();
    ServedWindowTest::SetUp();
  }
};

TEST_F(CodeViewTest, ShowsCodeThatLiesWhereOlderCodeHasBeen) {
  NoHost host;
  auto* pane = new CodePane(window.get(), host);
  pane->SetSize(100, 20, Redraw::kNone);
  ACodeView& code = pane->GetCode();
  // Both methods are constructed here, so their pointers are equal and a view that compared only
  // pointers would keep the old lines.
  alignas(MethodCode) std::array<std::byte, sizeof(MethodCode)> place;
  const auto heightOf = [&](std::string_view source) {
    auto* method = new (place.data()) MethodCode;
    method->lines = Tokenize(source);
    std::ignore = PreparedCodeOf(*method);
    code.SetContext(method, {}, 1, false);
    // The height is read after the method is gone, so it has to come from what the view took over
    // in SetContext.
    std::destroy_at(method);
    return code.GetMaximumV();
  };
  const int64_t height = heightOf("a:=1");
  // Three lines instead of one make two line steps more.
  EXPECT_EQ(heightOf("a:=1\nb:=2\nc:=3"), height + 2 * code.GetLineStepV());
}

}  // namespace
}  // namespace zv
