/*
 * Lines of code are scanned for declarations, and the arguments found are compared as one string.
 * Scanned also saves them and loads them again, so each case tests the stored form too.
 */
#include "lang/tokens/published_arguments.h"

#include "tests/lang/interp/run/test_methods.h"

namespace zv {
namespace {

class PublishedArgumentsTest : public MethodsTest {
 protected:
  // "IN name $1 9;" for each.
  static std::string Shown(const PublishedArguments& arguments) {
    std::string shown;
    for (const PublishedArgument& argument : arguments)
      shown += (argument.isOutput ? "OUT " : "IN ") + argument.PublishedName() + " " +
               argument.VariableText() + " " + std::to_string(argument.type) + ";";
    return shown;
  }
  static std::string Scanned(std::string_view code) {
    MethodScanner scanner;
    for (const OwnedHandle& line : Tokenize(code)) scanner.TakeLine(TokensOf(line.get()));
    const PublishedArguments& arguments = scanner.Arguments();
    const std::string stored = SavePublishedArguments(arguments);
    EXPECT_EQ(Shown(LoadPublishedArguments(stored)), Shown(arguments));
    // Loads the stored form cut off at every length; the results are ignored, since it is enough
    // that loading copes.
    for (size_t i = 0; i < stored.size(); ++i) LoadPublishedArguments(stored.substr(0, i));
    return Shown(arguments);
  }
};

TEST_F(PublishedArgumentsTest, AreWhatTheCodeDeclares) {
  // Without a name the number of the parameter makes one, as in Quill_arg2 for $2, and $0 is an
  // output. In the SOAP line the 1 stands for input and the 2 for output, and one variable may be
  // published both ways.
  for (const auto& [code, arguments] : std::initializer_list<std::pair<const char*, const char*>>{
           {"", ""},
           {"x:=1\n$1:=2", ""},
           {"Declare longint($0;$2)", "OUT Quill_arg0 $0 9;IN Quill_arg2 $2 9;"},
           {"Declare text($1)\nDeclare SOAP argument($1;2;1;\"city\")", "IN city $1 2;"},
           {"Declare SOAP argument(list;18;2)", "OUT list list 18;"},
           {"Declare SOAP argument(list;18;2;\"a\")\nDeclare SOAP argument(list;18;1;\"b\")",
            "OUT a list 18;IN b list 18;"},
           {"Declare string(10;$1)\nDeclare integer($2)",
            "IN Quill_arg1 $1 2;IN Quill_arg2 $2 9;"}})
    EXPECT_EQ(Scanned(code), arguments) << code;
}

}  // namespace
}  // namespace zv
