#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace zv {

// The local server, as users run it, on a database of the test's own.
class ServerProcess {
 public:
  // `source` is the text of the database; files that it names lie in the test's home folder. One
  // with forms or methods can be built only where the program is. One that offers a plug-in finds
  // the sample in "sample.pack".
  // `options` are those of the command line, such as {"--busy", "3"}.
  explicit ServerProcess(std::string_view source = kSmallDatabase,
                         std::vector<std::string> options = {});
  ~ServerProcess();
  ServerProcess(const ServerProcess&) = delete;
  ServerProcess& operator=(const ServerProcess&) = delete;

  int Process() const { return fProcess; }
  uint16_t Port() const { return fPort; }
  std::string Address() const { return "127.0.0.1," + std::to_string(fPort); }

  void Kill();     // at once, without a chance to write anything
  void Restart();  // at the same port, with what was written
  void Freeze();   // it lives, and says nothing more
  void Stop();     // in order

  // From now on it answers requests with errors: "79 -10605" refuses each request 79, "79 -10605 1
  // 2" serves the first and refuses two. Empty: it serves them all again.
  void Refuse(const std::string& lines) const;

  // Once it has stopped: its records as text, and what it has written, also about its requests if
  // one of the options is "--trace". Who fails sees the latter.
  std::string Dump() const;
  std::string DumpForm(const std::string& name) const;  // as its source
  void Update(std::string_view source) const;           // with another text
  std::string Trace() const;

  static constexpr char kSmallDatabase[] =
      "database \"Small\"\n"
      "table 1 \"Firms\"\n"
      "  field 1 \"ID\" longint unique\n"
      "  field 2 \"Name\" alpha 20 indexed\n"
      "user 1 \"Designer\"\n"
      "user 2 \"Administrator\"\n";

 private:
  void Start(uint16_t port);

  const std::string fDatabase;
  const std::vector<std::string> fOptions;
  int fProcess = -1;
  uint16_t fPort = 0;
};

}  // namespace zv
