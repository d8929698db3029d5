// Cut and altered requests, forms and pages: every reader comes to its end.

#include "tests/support/damage.h"
#include "tests/lang/interp/run/test_methods.h"
#include "web/handlers/form_data.h"
#include "web/pages/page_tags.h"
#include "web/pages/tag_values.h"
#include "web/server/web_context.h"
#include "web/server/web_settings.h"
#include "web/server/web_text.h"

namespace zv {
namespace {

constexpr int kRounds = 400;

// Damaged requests may be refused. Those that are accepted go on through the address, the
// credentials, the form and a reply.
TEST(WebDamageTest, RequestsEnd) {
  gWebSettings.characterSet = 0;
  const std::string head =
      "POST /a%20b/%23%2312.3/c?x=%26&y HTTP/1.1\r\nHost: a.b:80\r\nContent-Length: 7\r\n"
      "Authorization: Basic QW5uYTpwOnc=\r\nContent-Type: multipart/form-data; boundary=XX\r\n\r\n";
  const std::string form =
      "--XX\r\nContent-Disposition: form-data; name=\"a\"; filename=\"n\"\r\n\r\n1\r\n--XX--";
  // The fixed seed gives the same damage on each run, so a round that fails can be repeated.
  std::mt19937 random(1);
  for (int round = 0; round < kRounds; ++round) {
    VWebContext context;
    if (!context.ParseRequest(Damaged(head, random))) continue;
    EXPECT_EQ(context.GetFullURL().find('\0'), std::string::npos);
    context.Credentials();
    // The boundary comes from the damaged head and may no longer match the form, which is damaged
    // separately.
    WebParseMultipartFormData(Damaged(form, random), context.MultipartBoundary(),
                              [](const PostedPart& part) { EXPECT_FALSE(part.name.empty()); });
    VHTTPHeader reply;
    reply.SetField("Location", Damaged("/a\r\nb", random), FieldUse::kReplace);
    const std::string composed = reply.Compose();
    // The first blank line must be the one that ends the head. A line break let through in
    // Location could put one earlier.
    EXPECT_EQ(composed.find("\r\n\r\n"), composed.size() - 4);
  }
}

class PageDamageTest : public MethodsTest {};

TEST_F(PageDamageTest, PagesEnd) {
  InstallPageTags();
  gWebSettings = {};
  Run("v:=3\nAppend to array(a;\"x\")\nAppend to array(a;\"y\")");
  const std::string page =
      "<!--ZvLOOP a--><!--ZvIF (v=3)-->1<!--ZvVAR a{v};###--><!--ZvELSE-->2<!--ZvENDIF-->"
      "<!--ZvENDLOOP--><!--ZvHTMLVAR v--><!--#ZvINCLUDE x-->";
  std::mt19937 random(1);
  for (int round = 0; round < kRounds; ++round) {
    std::string text = Damaged(page, random);
    // Tags that are cut or unknown still count as expanded; success doesn't depend on a
    // well-formed page.
    EXPECT_TRUE(ExpandPageTags(text, {}));
    // The kind found does not matter here, only that reading returns.
    ReadWebExpression(Damaged("[Table]Field{1}", random));
  }
}

}  // namespace
}  // namespace zv
