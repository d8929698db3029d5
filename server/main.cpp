/*
 * Turns the command line into one piece of work: writing a database as text, making or updating
 * one from text, or serving it. SplitWords evens out the two ways to give a value, Parse fills a
 * CommandLine from two tables of options, and Execute chooses the work by the paths that were
 * given. Whatever goes wrong travels as an exception to main, which makes a message and an exit
 * code of it.
 */
#include <malloc.h>

#include <charconv>
#include <csignal>
#include <cstdio>
#include <exception>
#include <functional>
#include <iostream>
#include <map>
#include <string>

#include "server/building.h"
#include "server/design_cut.h"
#include "server/server.h"
#include "server/store.h"

namespace zv::server {
namespace {

constexpr char kUsage[] =
    "zvserver DATABASE                        serves it\n"
    "zvserver --build TEXT -o DATABASE        makes a database from its text\n"
    "zvserver --update TEXT -o DATABASE       takes the text's structure and new users into a "
    "database\n"
    "                                         that exists; its records stay\n"
    "zvserver --dump DATABASE                 writes a database as text\n"
    "zvserver --dump DATABASE --stored        so that --build makes the same database of it\n"
    "zvserver --dump DATABASE --resources     its forms, methods, menus and pictures as a resource "
    "file\n"
    "\n"
    "  --port N       the port to listen on; 0: any free one. Else that of the database, or 19813\n"
    "  --ready-fd N   writes the port to this descriptor as soon as clients may come\n"
    "  --local        serves clients of this machine only\n"
    "  --once         ends when the last client has left\n"
    "  --key HEX      the key that passwords are scrambled with\n"
    "  --add FILE     building and updating: takes over the resources of a file, also forms and\n"
    "                 methods that \"formcomp\" has compiled; may be given again\n"
    "\n"
    "Tests of clients:\n"
    "  --order little, --mask HEX, --busy N, --damage N, --damage-only REQUEST,\n"
    "  --cut N, --cut-design N, --push, --slow MILLISECONDS, --trace\n"
    "  --refuse FILE  refuses the requests of its lines \"REQUEST ERROR [AFTER [TIMES]]\", by\n"
    "                 number; -REQUEST fails when its work has begun. The file may be replaced\n"
    "                 meanwhile\n";

// Not derived from std::exception, so that main can tell a wrong command line from work that
// failed. Thrown without a word it brings the whole usage.
struct BadUsage {
  std::string word;  // that nobody understands; empty: one is missing
};

// The whole text must be a number that fits the type. For a uint16_t "7x", "", "-1" and "70000"
// are all refused, and so are a leading space or plus sign. Base 16 takes no "0x".
template <class Number>
Number ParseNumber(const std::string& text, int base = 10) {
  Number number{};
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, number, base);
  if (error != std::errc() || stop != end) throw BadUsage();
  return number;
}

// Two digits make a byte: "0a1F" gives the bytes 10 and 31. With an odd number of digits the last
// byte would be unclear, so that is refused.
std::string ParseBytes(const std::string& hex) {
  std::string bytes;
  if (hex.size() % 2 != 0) throw BadUsage();
  for (size_t i = 0; i < hex.size(); i += 2)
    bytes += char(ParseNumber<uint8_t>(hex.substr(i, 2), 16));
  return bytes;
}

// An empty path means that its option wasn't given; Execute decides by that. The path of a
// database to serve is in `options` instead.
struct CommandLine {
  Options options;
  std::string source, newStructure, output, dumped;
  bool dumpsStoredRows = false, dumpsResources = false;
  std::vector<std::string> added;
};

// "--port=7" is as good as "--port 7".
std::vector<std::string> SplitWords(int count, char** given) {
  // `count` must be at least 1, since the name of the program is skipped.
  std::vector<std::string> words;
  for (const std::string& word : std::vector<std::string>(given + 1, given + count)) {
    // Only the first equals sign splits, so "--add=a=b" gives "--add" and "a=b". Other words stay
    // whole, as the path of a database may contain one: substr up to npos is the entire word.
    const size_t equals = word.starts_with("--") ? word.find('=') : std::string::npos;
    words.push_back(word.substr(0, equals));
    if (equals != std::string::npos) words.push_back(word.substr(equals + 1));
  }
  return words;
}

// Options may come in any order. One that is given again replaces its earlier value, except
// "--add", which collects. Whether the options fit together is left to Execute.
CommandLine Parse(const std::vector<std::string>& words) {
  CommandLine line;
  Options& options = line.options;
  // The functions refer to `line` and `options` and are called only below, while both exist.
  // "--cut-design" sets a global instead of an option.
  const std::map<std::string, std::function<void(const std::string&)>> withValue = {
      {"--build", [&](const auto& value) { line.source = value; }},
      {"--update", [&](const auto& value) { line.newStructure = value; }},
      {"-o", [&](const auto& value) { line.output = value; }},
      {"--dump", [&](const auto& value) { line.dumped = value; }},
      {"--add", [&](const auto& value) { line.added.push_back(value); }},
      {"--port", [&](const auto& value) { options.port = ParseNumber<uint16_t>(value); }},
      {"--ready-fd", [&](const auto& value) { options.readyDescriptor = ParseNumber<int>(value); }},
      {"--key", [&](const auto& value) { options.scramblingKey = ParseBytes(value); }},
      {"--order", [&](const auto& value) { options.isLittleEndian = value == "little"; }},
      {"--mask", [&](const auto& value) { options.mask = ParseNumber<uint32_t>(value, 16); }},
      {"--busy", [&](const auto& value) { options.busyEvery = ParseNumber<int>(value); }},
      {"--damage", [&](const auto& value) { options.damageEvery = ParseNumber<int>(value); }},
      {"--damage-only",
       [&](const auto& value) { options.damagedCode = ParseNumber<int16_t>(value); }},
      {"--refuse", [&](const auto& value) { options.refusals = value; }},
      {"--cut", [&](const auto& value) { options.cutAfter = ParseNumber<int>(value); }},
      {"--cut-design", [&](const auto& value) { gDesignCut.at = ParseNumber<int>(value); }},
      {"--identify",
       [&](const auto& value) {
         // "3,12" means 3 rounds and user 12; without the comma it is refused.
         const size_t comma = value.find(',');
         if (comma == std::string::npos) throw BadUsage();
         options.identifyingRounds = ParseNumber<int>(value.substr(0, comma));
         options.identifiedUser = ParseNumber<int16_t>(value.substr(comma + 1));
       }},
      {"--slow", [&](const auto& value) { options.delayMilliseconds = ParseNumber<int>(value); }},
  };
  const std::map<std::string, bool*> alone = {
      {"--once", &options.isOneShot},        {"--local", &options.isLocal},
      {"--push", &options.pushesNotices},    {"--stored", &line.dumpsStoredRows},
      {"--resources", &line.dumpsResources}, {"--trace", &options.traces}};
  for (size_t i = 0; i < words.size(); ++i) {
    const std::string& word = words[i];
    if (const auto option = withValue.find(word); option != withValue.end()) {
      // The next word is the value even if it begins with a dash, so that negative numbers can be
      // given. An option at the very end has none.
      if (++i == words.size()) throw BadUsage();
      option->second(words[i]);
    } else if (const auto flag = alone.find(word); flag != alone.end()) {
      *flag->second = true;
    } else if (!word.starts_with('-') && options.database.empty()) {
      // Only the first plain word is the database; a second one falls through to the error below
      // and is named there.
      options.database = word;
    } else {
      throw BadUsage{word};
    }
  }
  return line;
}

// What takes long is done now, and not when clients want to connect: new indexes.
void Update(const CommandLine& line) {
  // Done before the server is made, so a failure here goes to main unchanged, while one below
  // means that the new structure is already in.
  UpdateDatabase(line.newStructure, line.added, line.output);
  // Fresh options: a port or a test option on the command line has no effect on an update.
  Options options;
  options.database = line.output;
  try {
    // Made and ended at once, without Run. The braces matter: with parentheses this would declare
    // a variable named options instead of making a server from it.
    Server{options};
  } catch (const StorageError& error) {
    throw StorageError(line.output + " has the new structure, but not all of its indexes yet (" +
                       error.what() + "). The server makes them when it starts");
  }
}

// The first that fits wins: dumping goes before building, building before updating, and serving is
// what is left when none of the paths is given.
void Execute(const CommandLine& line) {
  if (!line.dumped.empty()) {
    if (line.dumpsResources) {
      Store store(line.dumped, Store::kRead);
      std::cout << DumpResources(store);
    } else if (line.dumpsStoredRows) {
      DumpStoredRows(line.dumped, std::cout);
    } else {
      DumpDatabase(line.dumped, std::cout);
    }
    // Output is buffered, so a full disk or a closed pipe may show only here. Without this check a
    // text that was cut short would end with exit code 0.
    if (!std::cout.flush()) throw std::runtime_error("the text can't be written");
  } else if (!line.source.empty() || !line.newStructure.empty()) {
    if (line.output.empty()) throw BadUsage();
    if (line.source.empty())
      Update(line);
    else
      BuildDatabase(line.source, line.added, line.output);
  } else {
    if (line.options.database.empty()) throw BadUsage();
    // Copied, because the line is const. Copies are switched on for serving alone; the short-lived
    // server of Update goes without them.
    Options options = line.options;
    options.keepsCopies = true;
    Server(options).Run();
  }
}

}  // namespace
}  // namespace zv::server

int main(int count, char** words) {
  std::signal(SIGPIPE, SIG_IGN);  // whoever reads the messages may be gone
  // What one sort has needed is there for the next one.
  mallopt(M_MMAP_THRESHOLD, 32 << 20);
  // Blocks below 32 MB now come from the heap, and its free end goes back to the system only
  // beyond 128 MB. Both are set before anything large is allocated.
  mallopt(M_TRIM_THRESHOLD, 128 << 20);
  try {
    // All three steps are inside the try, so errors in the words are reported like those of the
    // work.
    zv::server::Execute(zv::server::Parse(zv::server::SplitWords(count, words)));
    return 0;
  } catch (const zv::server::BadUsage& fault) {
    if (fault.word.empty())
      std::fputs(zv::server::kUsage, stderr);
    else
      std::fprintf(stderr,
                   "zvserver: \"%s\" means nothing here. zvserver alone lists its options\n",
                   fault.word.c_str());
    // 2 tells a script that the command line was wrong, 1 that the work failed.
    return 2;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zvserver: %s\n", error.what());
    return 1;
  }
}
