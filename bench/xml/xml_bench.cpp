// Documents read event by event beside libxml2's reader, and calls of a web service beside libcurl
// posting the same bytes to the same server.

#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <curl/curl.h>
#include <libxml/xmlreader.h>
#include <netinet/in.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>
#include <thread>

#include "net/components/component_table.h"
#include "net/tcp/tcp_entry.h"
#include "platform/base/memory.h"
#include "platform/ui/ui_host.h"
#include "shell/base/xml_prefs.h"
#include "xml/dom/dom_parse.h"
#include "xml/sax/sax_reader.h"
#include "xml/soap/soap_client.h"

namespace zv {
namespace {

// Ends the whole run with status 1, so no figures are reported for work that didn't succeed.
void Require(bool isDone, const char* what) {
  if (isDone) return;
  std::fprintf(stderr, "%s failed\n", what);
  std::exit(1);
}

constexpr size_t kDocumentSize = 10'000'000;

// The file exists as long as the object. Its path is set before the constructor's body runs,
// although it is declared last, and the process number keeps simultaneous runs apart.
struct Document {
  Document() {
    std::string text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<firms>\n";
    for (int i = 0; text.size() < kDocumentSize; ++i)
      text += "<firm id=\"" + std::to_string(i) +
              "\" kind=\"customer\">\n  <name>Zo\u00EB &amp; Company</name>\n"
              "  <phone>555-0123</phone>\n</firm>\n";
    // The temporary stream is closed at the end of this statement, so the file is complete before
    // a reader opens it.
    std::ofstream(path) << text << "</firms>\n";
  }
  ~Document() { std::remove(path.c_str()); }
  const std::string path = "/tmp/zvbench-" + std::to_string(getpid()) + ".xml";
};

void TenMegabytes_Zv(benchmark::State& state) {
  const Document document;
  for (auto _ : state) {
    XMLZvSaxReader reader(document.path);
    size_t bytes = 0;
    SaxEvent event;
    // Next only tells the kind of an event; the content is fetched by Take, and here for texts
    // alone. The loop leaves only at the end of the document, and failures are asked for
    // afterwards.
    for (SaxEventKind kind; (kind = reader.Next()) != SaxEventKind::kEndDocument;)
      if (kind == SaxEventKind::kText && reader.Take(kind, event)) bytes += event.texts[0].size();
    // Guards against a reader that skips the content. A firm takes about 102 bytes, of which name
    // and phone are 22 once the entity is resolved, so a tenth of the document is passed with room
    // to spare.
    Require(bytes > kDocumentSize / 10 && !reader.TakeFailure(), "reading");
  }
}
void TenMegabytes_Libxml2(benchmark::State& state) {
  const Document document;
  for (auto _ : state) {
    xmlTextReaderPtr reader = xmlReaderForFile(document.path.c_str(), nullptr, XML_PARSE_NOENT);
    size_t bytes = 0;
    // Both the end (0) and an error (-1) stop the loop; the count below catches an early stop.
    // Blank text between elements has a node type of its own and isn't counted.
    while (xmlTextReaderRead(reader) == 1)
      if (xmlTextReaderNodeType(reader) == XML_READER_TYPE_TEXT)
        bytes += std::string(reinterpret_cast<const char*>(xmlTextReaderConstValue(reader))).size();
    xmlFreeTextReader(reader);
    Require(bytes > kDocumentSize / 10, "reading");
  }
}

// Gives everybody the same answer.
class Service {
 public:
  // Binding to port 0 lets the system choose a free port, which getsockname then reads back for
  // the URL. The socket listens and the address is set before the thread starts, so callers can
  // connect as soon as the constructor returns.
  Service() : fListener(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    Require(bind(fListener, reinterpret_cast<sockaddr*>(&address), size) == 0, "binding");
    getsockname(fListener, reinterpret_cast<sockaddr*>(&address), &size);
    listen(fListener, 100);
    this->address = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/";
    std::thread([this] { Run(); }).detach();
  }
  // Despite its name, lastBody keeps the first body that arrived. It is stored before the reply
  // goes out, so a caller who has the answer can count on it.
  std::string address, lastBody;

 private:
  void Run() {
    const std::string body = SoapPrologue(SoapVersion::k11) + std::string(kSoapBody) +
                             "<m:r xmlns:m=\"urn:x\"><phone xsi:type=\"xsd:string\">5550007"
                             "</phone></m:r>" +
                             std::string(kSoapEnd);
    const std::string reply = "HTTP/1.1 200 OK\r\nContent-Type: text/xml\r\nContent-Length: " +
                              std::to_string(body.size()) + "\r\nConnection: close\r\n\r\n" + body;
    // Visitors are served one after another, one request per connection.
    for (;;) {
      const int visitor = accept(fListener, nullptr, nullptr);
      std::string request;
      char buffer[4096];
      size_t end = request.npos;
      // The end of a request is known by its closing tag, not by its length, so a body must end
      // with "Envelope>" and nothing behind it. A closed or failed connection ends the reading
      // too.
      while (!request.ends_with("Envelope>")) {
        const ssize_t got = recv(visitor, buffer, sizeof buffer, 0);
        if (got <= 0) break;
        request.append(buffer, static_cast<size_t>(got));
      }
      end = request.find("\r\n\r\n");
      if (lastBody.empty() && end != request.npos) lastBody = request.substr(end + 4);
      // With MSG_NOSIGNAL a visitor who has already gone causes an error here and not a SIGPIPE,
      // which would end the process.
      send(visitor, reply.data(), reply.size(), MSG_NOSIGNAL);
      close(visitor);
    }
  }
  const int fListener;
};

Service& TheService() {
  // Never deleted, because the detached thread uses the object until the process ends.
  static auto* service = new Service;
  return *service;
}

struct Network {
  Network() {
    HostStart({.headless = true});
    InstallTcpComponent();
    Require(LoadNetworkComponents(), "the network");
  }
};

// One complete call with its answer checked. The expected number must stay the one that
// Service::Run puts into its reply.
void Ask(const std::string& address) {
  SoapClient client;
  client.AddParameter({.name = "name", .type = kZvText, .texts = {"Firm 007"}});
  Require(client.Call(address, "act", "PhoneOf", "urn:x", 0), "the call");
  const SoapPart* phone = client.FindResult("phone");
  Require(phone && phone->text == "5550007", "the answer");
}

// The highest resident size so far, on Linux in kilobytes. It never falls, so a difference of two
// values shows only growth beyond the earlier peak.
long PeakMemory() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss;
}

void SoapCall_Zv(benchmark::State& state) {
  static const Network network;
  const std::string address = TheService().address;
  for (auto _ : state) Ask(address);
}
void SoapCall_Libcurl(benchmark::State& state) {
  static const Network network;
  // One call of our own makes the service record a body, which libcurl then posts unchanged.
  Ask(TheService().address);
  const std::string body = TheService().lastBody;
  CURL* curl = curl_easy_init();
  std::string answer;
  curl_slist* fields = curl_slist_append(nullptr, "Content-Type: text/xml; charset=utf-8");
  fields = curl_slist_append(fields, "SoapAction: \"act\"");
  curl_easy_setopt(curl, CURLOPT_URL, TheService().address.c_str());
  curl_easy_setopt(curl, CURLOPT_HTTPHEADER, fields);
  // libcurl doesn't copy these bytes, so the body has to outlive the transfers.
  curl_easy_setopt(curl, CURLOPT_POSTFIELDS, body.c_str());
  // A new connection for each round, as the service closes after every reply.
  curl_easy_setopt(curl, CURLOPT_FORBID_REUSE, 1L);
  curl_easy_setopt(curl, CURLOPT_WRITEDATA, &answer);
  // The plus turns the lambda into a plain function pointer, which a variadic function needs.
  // Returning any other count than was delivered would make libcurl abort the transfer.
  curl_easy_setopt(
      curl, CURLOPT_WRITEFUNCTION, +[](char* bytes, size_t size, size_t count, std::string* to) {
        to->append(bytes, size * count);
        return size * count;
      });
  for (auto _ : state) {
    answer.clear();
    Require(curl_easy_perform(curl) == CURLE_OK && answer.ends_with("Envelope>"), "posting");
  }
  curl_slist_free_all(fields);
  curl_easy_cleanup(curl);
}

// What calls and documents take is given back, however many there are. The time is of one of each.
void CallsAndDocuments_Zv(benchmark::State& state) {
  static const Network network;
  const std::string address = TheService().address;
  const auto use = [&address] {
    Ask(address);
    Require(
        ParseXMLDocument({.source = {"<firm><name>Zo\u00EB</name></firm>"}}).document != nullptr,
        "parsing");
  };
  // Warms up first, so that what is set up once and then kept isn't taken for growth.
  for (int i = 0; i < 50; ++i) use();
  const int32_t handles = TestLiveHandles();
  const long before = PeakMemory();
  for (auto _ : state) use();
  Require(TestLiveHandles() <= handles, "giving handles back");
  state.counters["KB more"] = static_cast<double>(PeakMemory() - before);
}

BENCHMARK(TenMegabytes_Zv)->UseRealTime();
BENCHMARK(TenMegabytes_Libxml2)->UseRealTime();
// Real time counts because the calling thread spends part of a call waiting for the service, which
// its processor time would leave out.
BENCHMARK(SoapCall_Zv)->UseRealTime()->Iterations(2000);
BENCHMARK(SoapCall_Libcurl)->UseRealTime()->Iterations(2000);
BENCHMARK(CallsAndDocuments_Zv)->UseRealTime()->Iterations(5000);

}  // namespace
}  // namespace zv
