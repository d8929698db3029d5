#include "platform/dialogs/print_printers.h"

#include <poll.h>
#include <signal.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <sstream>

#include "platform/dialogs/print_output.h"
#include "platform/files/process.h"
#include "platform/files/whole_file.h"

namespace zv {
namespace {

constexpr double kPrinterResolution = 300;

constexpr PaperSize kPaperSizes[] = {
    {"Letter", 612, 792}, {"Legal", 612, 1008}, {"Tabloid", 792, 1224}, {"Executive", 522, 756},
    {"A3", 842, 1191},    {"A4", 595, 842},     {"A5", 420, 595},       {"B5", 499, 709},
};

CFOwned<CFString> MakeString(const std::string& text) {
  CFOwned<CFString> string(new CFString);
  string->text = FromUTF8(text);
  return string;
}

CFOwned<PMPrinterObject> MakePrinter(const std::string& id, const std::string& name) {
  CFOwned<PMPrinterObject> printer(new PMPrinterObject);
  printer->id = MakeString(id);
  printer->name = MakeString(name);
  return printer;
}

std::string OutputOf(const std::string& program, const std::string& option) {
  std::string output;
  if (!PrintSinkFolder().empty()) return output;  // tests see the same printers everywhere
  constexpr auto kQuestion = std::chrono::seconds(3);
  return RunPrintProgram(program, {option}, nullptr, &output, kQuestion) == 0 ? output
                                                                              : std::string();
}

// "system default destination: NAME", in the user's language.
std::string DefaultQueue() {
  const std::string line = OutputOf("lpstat", "-d");
  const size_t colon = line.find(": ");
  return colon == std::string::npos ? "" : line.substr(colon + 2, line.find('\n') - colon - 2);
}

// Reads what has come; false at the end.
bool Drain(int& descriptor, std::string* output) {
  char bytes[4096];
  const ssize_t count = read(descriptor, bytes, sizeof bytes);
  if (count < 0 && (errno == EAGAIN || errno == EINTR)) return true;
  if (count > 0) {
    if (output) output->append(bytes, static_cast<size_t>(count));
    return true;
  }
  close(descriptor);
  descriptor = -1;
  return false;
}

// Sessions and dialogs ask again and again.
std::string ListQueues() {
  using Clock = std::chrono::steady_clock;
  constexpr auto kGoodFor = std::chrono::seconds(5);
  static std::string queues;
  static Clock::time_point askedAt;
  if (askedAt == Clock::time_point() || Clock::now() - askedAt > kGoodFor) {
    queues = OutputOf("lpstat", "-e");
    askedAt = Clock::now();
  }
  return queues;
}

}  // namespace

int RunPrintProgram(const std::string& program, const std::vector<std::string>& arguments,
                    PMIdleProc idle, std::string* output, std::chrono::seconds limit) {
  using Clock = std::chrono::steady_clock;
  constexpr int kTenTicks = 167;  // milliseconds

  ChildSpec spec;
  spec.path = FindOnSearchPath(program);
  if (spec.path.empty()) return -1;
  spec.arguments = {program};
  spec.arguments.insert(spec.arguments.end(), arguments.begin(), arguments.end());
  spec.pipeOutput = true;
  ChildPipes pipes;
  const int32_t child = ChildStart(spec, &pipes);
  if (child < 0) return -1;

  const auto start = Clock::now();
  int status = -1;
  while (!ChildEnded(child, &status)) {
    pollfd ends[] = {{pipes.output, POLLIN, 0}, {pipes.errors, POLLIN, 0}};
    const bool open = pipes.output >= 0 || pipes.errors >= 0;
    poll(ends, 2, open ? kTenTicks : 1);
    if (ends[0].revents) Drain(pipes.output, output);
    if (ends[1].revents) Drain(pipes.errors, nullptr);
    if (idle) idle();
    if (Clock::now() - start > limit) {
      kill(child, SIGTERM);
      output = nullptr;
    }
  }
  while (pipes.output >= 0 && Drain(pipes.output, output)) continue;
  if (pipes.errors >= 0) close(pipes.errors);
  return status;
}

std::span<const PaperSize> PaperSizes() { return kPaperSizes; }

std::vector<CFOwned<PMPrinterObject>> AllPrinters() {
  std::vector<CFOwned<PMPrinterObject>> printers;
  printers.push_back(MakePrinter(kPMFilePrinter, "PDF file"));
  std::istringstream lines(ListQueues());
  for (std::string queue; std::getline(lines, queue);)
    if (!queue.empty()) printers.push_back(MakePrinter(queue, queue));
  return printers;
}

CFOwned<PMPrinterObject> FindPrinter(const CFString& id) {
  for (CFOwned<PMPrinterObject>& printer : AllPrinters())
    if (printer->id->text == id.text) return std::move(printer);
  return nullptr;
}

CFOwned<PMPrinterObject> DefaultPrinter() {
  static const std::string queue = DefaultQueue();  // sessions are made for every question
  const bool known = !queue.empty() && PrintSinkFolder().empty();
  return known ? MakePrinter(queue, queue) : MakePrinter(kPMFilePrinter, "PDF file");
}

OSStatus PMServerCreatePrinterList(const void*, CFOwned<CFArray>* printers) {
  *printers = CFOwned<CFArray>(new CFArray);
  for (CFOwned<PMPrinterObject>& printer : AllPrinters())
    (*printers)->values.push_back(std::move(printer));
  return kPMNoError;
}

PMPrinter PMPrinterInList(const CFArray* printers, size_t index) {
  return index < printers->values.size() ? dynamic_cast<PMPrinter>(printers->values[index].get())
                                         : nullptr;
}

const CFString* PMPrinterGetID(PMPrinter printer) { return printer ? printer->id.get() : nullptr; }

const CFString* PMPrinterGetName(PMPrinter printer) {
  return printer ? printer->name.get() : nullptr;
}

OSStatus PMPrinterGetPrinterResolution(PMPrinter printer, uint32_t tag, PMResolution* resolution) {
  if (!printer || (tag != "curr"_4 && tag != "maxv"_4)) return kPMParamErr;
  *resolution = {kPrinterResolution, kPrinterResolution};
  return kPMNoError;
}

OSStatus PMPrinterGetDescriptionURL(PMPrinter printer, const CFString* type, CFOwned<CFURL>* file) {
  if (!printer || !type || type->text != u"PMPPDDescriptionType") return kPMParamErr;
  std::string text = "*PPD-Adobe: \"4.3\"\n*LanguageEncoding:\tUTF-8\n";
  for (const PaperSize& paper : kPaperSizes) {
    const std::string name = paper.name;
    text += "*PageSize " + name + "/" + name + ": \"<</PageSize[" + std::to_string(paper.width) +
            " " + std::to_string(paper.height) + "]>>setpagedevice\"\n";
  }
  *file = CFOwned<CFURL>(new CFURL);
  const std::string name = "ZvClient-" + std::to_string(getuid()) + ".ppd";
  (*file)->path = (std::filesystem::temp_directory_path() / name).string();
  return ReplaceWholeFile((*file)->path, text);
}

}  // namespace zv
