/*
 * Follows a web request from its head to the log. Requests are parsed into path, query, host and
 * credentials; forms are split into parts and turned into typed values; replies, pages and
 * addresses are written out. The byte 1, which marks a fragment of a page, has to vanish from
 * whatever a visitor sends. Many results depend on the character set in the global settings, so
 * tests that need a certain one set it first.
 */
#include "web/server/web_context.h"

#include <gtest/gtest.h>

#include "toolbox/core/calendar.h"
#include "toolbox/core/settings.h"
#include "web/handlers/form_data.h"
#include "web/handlers/web_log.h"
#include "web/server/web_settings.h"
#include "web/server/web_text.h"

namespace zv {
namespace {

VWebContext Request(const std::string& lines) {
  VWebContext context;
  EXPECT_TRUE(context.ParseRequest(lines + "\r\n\r\n"));
  return context;
}

TEST(WebContextTest, ReadsTheRequest) {
  // Field names and the word "basic" are taken in any case and extra spaces are skipped. The
  // password holds a colon, so the name ends at the first one.
  VWebContext context = Request(
      "POST /a%20b/c?x=%26 HTTP/1.1\r\nHost: a.b:80\r\n"
      "authorization:  basic QW5uYTpwOnc=\r\n"
      "Content-Type: multipart/form-data; charset=x; boundary=\"a b\"");
  EXPECT_EQ(context.Path(), "/a b/c");
  EXPECT_EQ(context.GetFullURL(), "/a b/c?x=&");
  EXPECT_EQ(context.RawQuery(), "x=%26");
  EXPECT_EQ(context.HostName(), "a.b:80");
  EXPECT_EQ(context.MultipartBoundary(), "a b");
  EXPECT_EQ(context.Credentials().user, "Anna");
  EXPECT_EQ(context.Credentials().password, "p:w");
  // A host with characters that could break out of a page's markup is dropped altogether.
  EXPECT_EQ(Request("GET / HTTP/1.0\r\nHost: \"><x").HostName(), "");
  EXPECT_TRUE(Request("GET / HTTP/1.0\r\nAuthorization: Digest x").Credentials().user.IsEmpty());
}

// Whoever shows a part of an address shows it as text.
TEST(WebContextTest, AddressesHoldNoFragmentsOfPages) {
  VWebContext context =
      Request("GET /ZvACTION/Find/%01%01<b>?%01<i> HTTP/1.1\r\nAuthorization: Basic ATxiPjp3");
  EXPECT_EQ(context.GetFullURL(), "/ZvACTION/Find/<b>?<i>");
  EXPECT_EQ(context.Credentials().user, "<b>");
  // A "<" before "!" would open a tag, so another character takes its place. "<b>" above is left
  // as it is.
  EXPECT_EQ(Request("GET /%3C!--ZvVAR%20x--%3E HTTP/1.1").Path(), "/\xDC!--ZvVAR x-->");
  // "Anna<!:p<!": a page may show the name, but the password must be the one that is stored.
  context = Request("GET / HTTP/1.1\r\nAuthorization: Basic QW5uYTwhOnA8IQ==");
  EXPECT_EQ(context.Credentials().user, "Anna\xDC!");
  EXPECT_EQ(context.Credentials().password, "p<!");
}

TEST(WebContextTest, RefusesContradictoryLengthsOfAnyMethod) {
  // Two different lengths, or a length beside chunks, leave it open where the request ends. A sign
  // before the digits is refused too.
  for (const char* lengths :
       {"Content-Length: 1\r\nContent-Length: 2", "Content-Length: 1\r\nTransfer-Encoding: chunked",
        "Content-Length: +1"})
    EXPECT_FALSE(
        VWebContext().ParseRequest("GET / HTTP/1.1\r\n" + std::string(lengths) + "\r\n\r\n"))
        << lengths;
}

TEST(WebContextTest, RepliesStayOneHead) {
  VHTTPHeader head;
  head.SetField("Location", "/a\r\nSet-Cookie: x", FieldUse::kReplace);
  head.SetField("Bad name", "x", FieldUse::kReplace);
  const std::string text = head.Compose();
  EXPECT_TRUE(text.starts_with("HTTP/1.0 302 "));
  // Carriage return and line feed become a space each, so the value can't start a field of its
  // own.
  EXPECT_NE(text.find("Location: /a  Set-Cookie: x\r\n"), std::string::npos);
  EXPECT_EQ(text.find("Bad name"), std::string::npos);

  VHTTPHeader written;
  // Lines may end in a bare line feed. Both status lines set the status instead of becoming
  // fields, and the later 404 wins over 201. Both cookies stay.
  const std::string_view reply = "Status: 201\nSet-Cookie: a\nSet-Cookie: b\nX-STATUS: 404\n\nbody";
  EXPECT_EQ(reply.substr(written.Parse(reply)), "body");
  const std::string composed = written.Compose();
  EXPECT_NE(composed.find(" 404 "), std::string::npos);
  EXPECT_NE(composed.find("Set-Cookie: a\r\nSet-Cookie: b\r\n"), std::string::npos);
  EXPECT_EQ(composed.find("Status"), std::string::npos);
}

TEST(WebContextTest, ReadsForms) {
  const auto parts = [](std::string_view data, std::string_view boundary = {}) {
    std::string text;
    WebParseMultipartFormData(data, boundary, [&](const PostedPart& part) {
      text += part.name + '=' + part.value + (part.isFile ? "!" : ";");
    });
    return text;
  };
  gWebSettings.characterSet = 1;  // bytes stay as they are
  EXPECT_EQ(parts("a=1&b=2&x=%41+B\r\n"), "a=1;b=2;x=A B;");
  // A part without "=" or without a name is dropped, but an empty value is kept.
  EXPECT_EQ(parts("a&b=2&=3&c="), "b=2;c=;");
  EXPECT_EQ(parts("img.x=10&img.y=20"), "img_x=10;img_y=20;");
  const std::string body =
      "--XX\r\nContent-Disposition: form-data; name=\"a\"\r\n\r\n1\r\n2\r\n"
      "--XX\r\nContent-Disposition: form-data; name=\"f\"; filename=\"n\"\r\n\r\nbytes\r\n--XX--";
  // The value of a file begins with the rest of its header line, so that the file's name travels
  // with the bytes. A line break within a plain value is kept.
  EXPECT_EQ(parts(body, "XX"), "a=1\r\n2;f=; filename=\"n\"\r\n\r\nbytes!");
  EXPECT_EQ(
      parts("--XX\r\nContent-Disposition: form-data; name=\"f\"x; filename=\"n\"\r\n\r\n\r\n--XX",
            "XX"),
      "f=; filename=\"n\"\r\n\r\n!");
  // Cut anywhere, it is read as far as it goes.
  for (size_t length = 0; length < body.size(); ++length) parts(body.substr(0, length), "XX");
}

// Wherever the mark stands, and whatever hides it before the text is converted.
TEST(WebContextTest, FormsHoldNoFragmentsOfPages) {
  for (const int32_t set : {0, 1}) {
    gWebSettings.characterSet = set;
    // The mark stands at the front, between the letters, behind a byte order mark, beside a byte
    // that is not UTF-8, and beside a character reference. The name has one as well.
    for (const char* value :
         {"%01<b>", "<%01%01b>", "%EF%BB%BF%01<b>%C3%A9", "%01<b>%E9", "%01<b>%26%23321;"}) {
      std::string text;
      WebParseMultipartFormData(std::string("%01a=") + value, {},
                                [&](const PostedPart& part) { text = part.name + part.value; });
      EXPECT_EQ(text.substr(0, 4), "a<b>") << value;
    }
  }
  const OwnedValue file = *WebTextToValue("; filename=\"\x01<b>\"", OwnedValue());
  EXPECT_EQ(ValueText(file), "; filename=\"<b>\"");
}

// One point and no thousands, but for the comma that people type where it is the decimal sign.
TEST(WebContextTest, TakesNumbersAsTheyWereSent) {
  // None of the numbers below is -1, so it can stand for a text that was refused.
  constexpr double kNone = -1;
  // The columns are a real with a point as decimal sign, a long integer with either sign, and a
  // real with a comma. 3000000000 is above 2147483647 and so no long integer, while "3.0" has no
  // fraction and is one. An empty text gives 0.
  const struct {
    const char* text;
    double real, longint, withComma;
  } cases[] = {
      {"12.50", 12.5, kNone, 12.5},
      {"3.0", 3, 3, 3},
      {"1234567", 1234567, 1234567, 1234567},
      {"12,50", kNone, kNone, 12.5},
      {"1,234.5", kNone, kNone, kNone},
      {"3000000000", 3e9, kNone, 3e9},
      {"", 0, 0, 0},
      {"two", kNone, kNone, kNone},
  };
  const auto read = [](const char* text, uint8_t type) {
    TypedValue like{};
    like.type = type;
    const std::optional<OwnedValue> value = WebTextToValue(text, like);
    return value ? ValueToReal(*value) : kNone;
  };
  for (const auto& [text, real, longint, withComma] : cases) {
    gSettings.decimalSeparator = '.';
    EXPECT_EQ(read(text, kZvReal), real) << text;
    EXPECT_EQ(read(text, kZvLongint), longint) << text;
    gSettings.decimalSeparator = ',';
    EXPECT_EQ(read(text, kZvReal), withComma) << text;
    EXPECT_EQ(read(text, kZvLongint), longint) << text;
  }
  TypedValue like{};
  like.type = kZvBoolean;
  for (const auto& [text, value] : {std::pair{"on", true}, {"1", true}, {"0", false}, {"", false}})
    EXPECT_EQ(WebTextToValue(text, like)->boolean != 0, value) << text;
  like.type = kZvDate;
  EXPECT_EQ(WebTextToValue("2026-12-31", like)->date, (DateRecord{31, 12, 2026}));
  EXPECT_TRUE(WebTextToValue("", like));
  // 2027 is not a leap year. An empty date or time is accepted, unlike one that can't be read.
  EXPECT_FALSE(WebTextToValue("2027-02-29", like));
  like.type = kZvTime;
  // 10 * 3600 + 30 * 60 seconds.
  EXPECT_EQ(WebTextToValue("10:30", like)->time, 37800);
  EXPECT_TRUE(WebTextToValue("", like));
  EXPECT_FALSE(WebTextToValue("noon", like));
}

TEST(WebContextTest, KeepsEnteredCharactersThatItKnows) {
  gWebSettings.characterSet = 0;
  // The "!" at the end tells that a character was lost on the way.
  const auto entered = [](std::string_view text, EnteredIn set = EnteredIn::kPageSet) {
    const EnteredText taken = TakeEnteredText(text, set);
    return taken.text + (taken.isWhole ? "" : "!");
  };
  EXPECT_EQ(entered("Zo\xEB \x80 5"), "Zo\x91 \xDB 5");
  // The last character is converted by a call of its own, whose "!" then also stands for the whole
  // text.
  EXPECT_EQ(entered("&#937;<&#8804;&#1055;&#128512;"), "\xBD<\xB2?" + entered("&#128512;"));
  EXPECT_EQ(entered("\x8Akoda"), "?koda!");
  // The letter u and the separate dots after it are joined into one character.
  EXPECT_EQ(entered("Mu&#776;ller"), "M\x9Fller") << "copied out of a document";
  for (int i = 0x20; i < 0x100; ++i) {  // what the program's pages show comes back as it was
    const std::string own{static_cast<char>(i), '.'};
    EXPECT_EQ(entered(WebConvertPage(own)), own) << i;
  }
  EXPECT_EQ(entered("a\tb\r\nc"), "a\tb\r\nc");
  // A reference to a plain letter stays as typed, as do those without a number or a semicolon. A
  // number that is far too large becomes "?".
  EXPECT_EQ(entered("&#65; &# &#99999999999; a&#937"), "&#65; &# ? a&#937");
  constexpr EnteredIn kUtf8 = EnteredIn::kUtf8;
  // In UTF-8 a reference is just text, since the character could have been sent itself.
  EXPECT_EQ(entered("&#937; \xCE\xA9 \xC3\xAB e\xCC\x88", kUtf8), "&#937; \xBD \x91 \x91");
  EXPECT_EQ(entered("\xD0\x9F.", kUtf8), "?.!");
  // A lone \xEB is not UTF-8, so it is read in the page's set instead.
  EXPECT_EQ(entered("Zo\xEB", kUtf8), "Zo\x91") << "of somebody else";
  EXPECT_EQ(WebEscapeHtml("Zo\x91 \xBD"), "Zo&#235; &#937;");
}

TEST(WebContextTest, WritesTextsForPagesAndAddresses) {
  gWebSettings.characterSet = 1;
  EXPECT_EQ(WebEscapeHtml("a<b>\"&%="), "a&#60;b&#62;&#34;&#38;&#37;&#61;");
  EXPECT_EQ(WebConvertBuffer("a b:c%", WebEscaping::kUrl), "a%20b%3Ac%25");
  EXPECT_EQ(WebConvertBuffer("a b:c", WebEscaping::kUrl, false), "a%20b:c");
  // The highest byte comes first.
  EXPECT_EQ(IPAddressToText(0x0A000001), "10.0.0.1");
}

TEST(WebContextTest, WritesPagesWithAllCharacters) {
  gWebSettings.characterSet = 0;
  EXPECT_EQ(WebConvertPage("<p>\xF5 \xB0</p>"), "<p>&#305; &#8734;</p>");
  EXPECT_EQ(WebConvertPage(ReadForeignPage("Zo\xEB: 20 m\xB2")), "Zo&#235;: 20 m&#178;");
  // A path keeps its slashes but not "=". A query keeps the signs that divide it and encodes a
  // bare percent sign, while EncodeUrlRest leaves "%20" as it stands.
  EXPECT_EQ(EncodeUrlPath("/a b=c"), "/a%20b%3Dc");
  EXPECT_EQ(EncodeUrlQuery("?q=M\x9Awe 5%&n=1"), "?q=M%C3%B6we%205%25&n=1");
  EXPECT_EQ(EncodeUrlRest("/M\x9Awe?q=a%20b"), "/M%C3%B6we?q=a%20b");
}

TEST(WebContextTest, LogsOneLineForEachRequest) {
  const WebLogEntry entry{.client = 0x7F000001,
                          .requestLine = "GET /\" \n HTTP/1.1",
                          .user = "Anna B\n",
                          .status = 404,
                          .bytes = 12};
  WebLogEntry begun;
  WebLogBeginEntry(begun, 0, "GET /%23%2312.3/a HTTP/1.1");
  // What follows the two encoded number signs, up to the next slash, is kept out of the log.
  EXPECT_EQ(begun.requestLine, "GET /%23%23*/a HTTP/1.1");
  const std::string line = WebLogLine(entry);
  // Spaces and line breaks in a name become "_", and quotes and line breaks in the request are
  // encoded, so an entry keeps its fields and its single line. A time of 0 is the start of 1904.
  EXPECT_TRUE(line.starts_with("127.0.0.1 - Anna_B_ [01/Jan/1904:00:00:00 ")) << line;
  EXPECT_TRUE(line.ends_with("] \"GET /%22 %0A HTTP/1.1\" 404 12\n")) << line;
}

}  // namespace
}  // namespace zv
