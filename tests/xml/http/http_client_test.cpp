#include "xml/http/http_client.h"
#include "tests/support/free_port.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "net/crypto/crypto_bundle.h"
#include "tests/net/tcp/scripted_server.h"
#include "tests/support/child_process.h"
#include "tests/support/test_places.h"
#include "tests/xml/http/http_reply_server.h"
#include "xml/http/document_fetch.h"

namespace zv {
namespace {

std::string Shown(const std::optional<HttpAddress>& address) {
  if (!address) return "none";
  return FormatHttpAddress(*address) + " " + address->user + " " + address->password;
}

TEST(HttpAddressTest, IsTakenApart) {
  for (const auto& [text, shown] : std::initializer_list<std::pair<const char*, const char*>>{
           {"http://me:se:cret@Example.ORG:8080/a/b?c=1#d",
            "http://example.org:8080/a/b?c=1 me se:cret"},
           {"https://a", "https://a/  "},
           {"a.b/c d\x9F%20", "http://a.b/c%20d%C3%BC%20  "},
           {"https://a/?u=http://b/", "https://a/?u=http://b/  "},
           {"HTTP://me@a:80", "http://a/ me "},
           {"http://a:0/", "none"},
           {"http://a:65536/", "none"},
           {"http://a:x/", "none"},
           {"http:///a", "none"},
           {"http://a/b\r\nX: y", "none"},
           {"ftp://a/", "none"}})
    EXPECT_EQ(Shown(ParseHttpAddress(text)), shown) << text;
}

TEST(ProxySettingsTest, ComeFromTheHost) {
  setenv("http_proxy", "http://me@Proxy.org:3128/", 1);
  setenv("no_proxy", "*.example.org,local?", 1);
  const HttpProxySettings settings = ReadProxySettings();
  EXPECT_EQ(settings.host + " " + std::to_string(settings.port), "Proxy.org 3128");
  for (const auto& [host, uses] :
       std::initializer_list<std::pair<const char*, bool>>{{"www.Example.org", false},
                                                           {"example.org", true},
                                                           {"locala", false},
                                                           {"localhost", false},
                                                           {"127.0.0.1", false},
                                                           {"local", true}})
    EXPECT_EQ(UsesProxy(settings, host), uses) << host;
  unsetenv("http_proxy");
  EXPECT_FALSE(UsesProxy(ReadProxySettings(), "a"));
}

class HttpClientTest : public TcpTest {
 protected:
  struct Reply {
    int32_t result, status;
    std::string body;
  };
  static Reply Get(const std::string& reply) {
    HttpReplyServer server({reply});
    HTTP request(*ParseHttpAddress(server.Address()));
    request.SetTimeout(2);
    const int32_t result = request.Get();
    return {result, request.GetStatusCode(), request.GetBody()};
  }
};

TEST_F(HttpClientTest, SendsWhatItWasGiven) {
  HttpReplyServer server({"HTTP/1.1 200 OK\r\nContent-Length: 2\r\nX-A: b\r\n\r\nok"});
  std::optional<HttpAddress> address = ParseHttpAddress(server.Address("a b?c"));
  address->user = "me";
  address->password = std::string(100, 'x');
  HTTP request(*address);
  request.AddHeader("SoapAction", "\"a\r\nEvil: 1\"");
  EXPECT_EQ(request.Post("body"), 0);
  EXPECT_EQ(request.GetStatusCode(), 200);
  EXPECT_EQ(request.GetStatusLine(), "HTTP/1.1 200 OK");
  EXPECT_EQ(request.GetBody(), "ok");
  ASSERT_TRUE(request.GetHeaderValue("x-a"));
  EXPECT_EQ(*request.GetHeaderValue("x-a"), "b");

  const std::string sent = server.Requests().at(0);
  EXPECT_TRUE(sent.starts_with("POST /a%20b?c HTTP/1.1\r\nAuthorization: Basic ")) << sent;
  EXPECT_EQ(sent.find("Authorization:", 40), std::string::npos) << sent;
  EXPECT_NE(sent.find("\r\nSoapAction: \"a  Evil: 1\"\r\n"), std::string::npos);
  EXPECT_NE(sent.find("\r\nHost: 127.0.0.1:"), std::string::npos);
  EXPECT_TRUE(sent.ends_with("\r\nContent-Length: 4\r\n\r\nbody"));

  HttpReplyServer root({"HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n"});
  EXPECT_EQ(HTTP(*ParseHttpAddress(root.Address("?wsdl"))).Get(), 0);
  EXPECT_TRUE(root.Requests().at(0).starts_with("GET /?wsdl HTTP/1.1\r\n"));
}

TEST_F(HttpClientTest, ReadsEveryKindOfBody) {
  for (const auto& [reply, body] : std::initializer_list<std::pair<const char*, const char*>>{
           {"HTTP/1.1 100 Continue\r\n\r\nHTTP/1.1 200 OK\r\nContent-Length: 3\r\n\r\nabc", "abc"},
           {"HTTP/1.1 200 OK\r\nTransfer-Encoding: "
            "chunked\r\n\r\n1a;x=y\r\nabcdefghijklmnopqrstuvwxyz"
            "\r\n0\r\n\r\n",
            "abcdefghijklmnopqrstuvwxyz"},
           {"HTTP/1.0 200 OK\r\n\r\nup to the end", "up to the end"},
           {"HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\n\r\n", ""}}) {
    const Reply got = Get(reply);
    EXPECT_EQ(got.result, 0) << reply;
    EXPECT_EQ(got.body, body);
  }
}

TEST_F(HttpClientTest, HalfARepliesIsNone) {
  for (const std::string& reply :
       {std::string(), std::string("HTTP/1.1 200 OK\r\nContent-"), std::string("hello\r\n\r\n"),
        std::string("HTTP/1.1 200 OK\r\nContent-Length: 10\r\n\r\nabc"),
        std::string(
            "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\nFFFFFFFFFFFFFFFFF\r\nabc"),
        std::string("HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n5\r\nabc"),
        "HTTP/1.1 200 OK\r\nX: " + std::string(100000, 'x')})
    EXPECT_EQ(Get(reply).result, kZvNetConnectionLost) << reply.substr(0, 60);
  HTTP nobody(*ParseHttpAddress("http://127.0.0.1:1/"));
  EXPECT_NE(nobody.Get(), 0);
}

TEST_F(HttpClientTest, ProxiesGetTheWholeAddress) {
  HttpReplyServer proxy(
      {"HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n", "HTTP/1.0 403 No\r\n\r\n"});
  const HttpAddress place = *ParseHttpAddress(proxy.Address());
  const HttpProxySettings settings{.host = place.host, .port = place.port};
  HTTP plain(*ParseHttpAddress("http://example.org/a"), settings);
  EXPECT_EQ(plain.Get(), 0);
  HTTP secure(*ParseHttpAddress("https://example.org/a"), settings);
  EXPECT_EQ(secure.Post("secret"), kZvNetNoSession);
  EXPECT_TRUE(proxy.Requests().at(0).starts_with("GET http://example.org:80/a HTTP/1.1\r\n"));
  EXPECT_EQ(proxy.Requests().at(1),
            "CONNECT example.org:443 HTTP/1.0\r\nHost: example.org:443\r\n\r\n");
}

// A program of somebody else, as companies have one. The address is that of another machine to us.
TEST_F(HttpClientTest, EncryptsThroughAProxy) {
  const std::string folder = TestHomeFolder(), files = folder + "/server.";
  const uint16_t port = FreePort(), proxyPort = FreePort();
  std::ofstream(folder + "/page") << "secret";
  std::ofstream(folder + "/proxy") << "Port " << proxyPort << "\nListen 127.0.0.1\nTimeout 10\n";
  ASSERT_EQ(std::system(("openssl req -x509 -newkey rsa:2048 -nodes -subj /CN=x -days 2 -addext "
                         "subjectAltName=IP:127.0.0.2 -keyout " +
                         files + "key -out " + files + "pem 2>/dev/null")
                            .c_str()),
            0);
  setenv("SSL_CERT_FILE", (files + "pem").c_str(), 1);
  ASSERT_TRUE(LoadCryptoBundle());
  const auto run = [&](const std::string& command) {
    if (ForkChild() != 0) return;
    std::filesystem::current_path(folder);
    execl("/bin/sh", "sh", "-c", ("exec " + command + " >/dev/null 2>&1").c_str(), nullptr);
    _exit(127);
  };
  run("openssl s_server -WWW -accept 127.0.0.2:" + std::to_string(port) +
      " -key server.key -cert server.pem");
  run("tinyproxy -d -c proxy");

  const HttpProxySettings settings{.host = "127.0.0.1", .port = proxyPort};
  const std::string address = "127.0.0.2:" + std::to_string(port) + "/page";
  int32_t result = -1;
  for (int i = 0; i < 100 && result != 0; ++i) {  // until both are there
    HTTP page(*ParseHttpAddress("https://" + address), settings);
    result = page.Get();
    EXPECT_EQ(page.GetBody(), result == 0 ? "secret" : "");
    if (result != 0) usleep(50000);
  }
  EXPECT_EQ(result, 0);
}

TEST_F(HttpClientTest, DocumentsFollowRedirections) {
  HttpReplyServer other({"HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\n<a/>"});
  std::string away = other.Address("z");
  away.replace(away.find("127.0.0.1"), 9, "localhost");
  HttpReplyServer server(
      {"HTTP/1.1 302 Found\r\nLocation: c?d\r\nContent-Length: 0\r\n\r\n",
       "HTTP/1.1 301 Moved\r\nLocation: " + away + "\r\nContent-Length: 0\r\n\r\n"});
  std::string address = server.Address("a/b");
  address.insert(7, "me:secret@");
  EXPECT_EQ(FetchDocument(address).bytes, "<a/>");
  EXPECT_TRUE(server.Requests().at(1).starts_with("GET /a/c?d HTTP/1.1\r\nAuthorization"));
  EXPECT_EQ(other.Requests().at(0).find("Authorization"), std::string::npos);

  HttpReplyServer missing({"HTTP/1.1 404 Not here\r\nContent-Length: 4\r\n\r\n<a/>"});
  EXPECT_EQ(FetchDocument(missing.Address()).problem, "HTTP/1.1 404 Not here");
  HttpReplyServer local(
      {"HTTP/1.1 302 x\r\nLocation: file:///etc/passwd\r\nContent-Length: 0\r\n\r\n"});
  EXPECT_EQ(FetchDocument(local.Address()).bytes, "");
}

}  // namespace
}  // namespace zv
