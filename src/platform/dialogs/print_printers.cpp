/*
 * Asks lpstat, the printing system's own command line tool, which queues there are, and builds
 * printer objects from its text, after a printer that stands for a PDF file. RunningProgram starts
 * a child and collects its output in short steps. PrintQuestion holds such a child and remembers
 * its last answer, so that lists and defaults can be asked for often at little cost.
 * RunPrintProgram follows a child in the same way, but to its end. The PM functions hand the
 * objects to callers and write a printer description made from the paper table.
 */
#include "platform/dialogs/print_printers.h"

#include <poll.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <sstream>
#include <utility>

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

CFOwned<PMPrinterObject> FilePrinter() {
  return MakePrinter(kPMFilePrinter, "PDF file in Documents");
}

using Clock = std::chrono::steady_clock;

// Reads what has come; false at the end.
bool Drain(int& descriptor, std::string* output) {
  char bytes[4096];
  const ssize_t count = read(descriptor, bytes, sizeof bytes);
  // Nothing has come yet, or a signal interrupted the read; the pipe is still open.
  if (count < 0 && (errno == EAGAIN || errno == EINTR)) return true;
  if (count > 0) {
    if (output) output->append(bytes, static_cast<size_t>(count));
    return true;
  }
  close(descriptor);
  // The caller's own descriptor becomes -1, which is how Follow and Close know that this pipe is
  // done.
  descriptor = -1;
  return false;
}

// A program that runs beside ours.
class RunningProgram {
 public:
  RunningProgram() = default;
  ~RunningProgram() { Stop(); }
  RunningProgram(const RunningProgram&) = delete;
  RunningProgram& operator=(const RunningProgram&) = delete;

  bool Start(const std::string& program, const std::vector<std::string>& arguments) {
    ChildSpec spec;
    spec.path = FindOnSearchPath(program);
    if (spec.path.empty()) return false;
    // By convention a program gets its own name as the first argument.
    spec.arguments = {program};
    spec.arguments.insert(spec.arguments.end(), arguments.begin(), arguments.end());
    spec.pipeOutput = true;
    fOutput.clear();
    fStart = Clock::now();
    fChild = ChildStart(spec, &fPipes);
    return fChild >= 0;
  }

  bool IsRunning() const { return fChild >= 0; }
  Clock::duration Age() const { return Clock::now() - fStart; }

  // Until it ends, it prints something or the time is over.
  void Follow(int milliseconds) {
    // poll skips negative descriptors and sets their revents to 0, so a closed pipe needs no case
    // of its own.
    pollfd ends[] = {{fPipes.output, POLLIN, 0}, {fPipes.errors, POLLIN, 0}};
    const bool isOpen = fPipes.output >= 0 || fPipes.errors >= 0;
    // With both pipes closed no output can wake poll, so it waits 1 ms at most and the end of the
    // child is noticed soon.
    poll(ends, 2, isOpen ? milliseconds : std::min(milliseconds, 1));
    if (ends[0].revents) Drain(fPipes.output, &fOutput);
    // Read and thrown away, because a child that writes many messages would block on a full pipe.
    if (ends[1].revents) Drain(fPipes.errors, nullptr);
    // A child can end with output still in its pipe, so the rest is read before the pipes are
    // closed.
    if (!ChildEnded(fChild, &fStatus)) return;
    while (fPipes.output >= 0 && Drain(fPipes.output, &fOutput)) continue;
    Close();
  }

  void Stop() {
    if (!IsRunning()) return;
    kill(fChild, SIGTERM);
    Close();
    // A stopped run counts as failed, even if an earlier one ended with 0.
    fStatus = -1;
  }

  int Status() const { return fStatus; }
  const std::string& Output() const { return fOutput; }

 private:
  void Close() {
    for (int* end : {&fPipes.output, &fPipes.errors})
      if (*end >= 0) close(std::exchange(*end, -1));
    fChild = -1;
  }

  int32_t fChild = -1;
  ChildPipes fPipes;
  int fStatus = -1;
  std::string fOutput;
  Clock::time_point fStart;
};

// What the printing system answers, asked again and again by sessions and dialogs. One that says
// nothing holds nobody up: the last answer holds until there is another one.
class PrintQuestion {
 public:
  explicit PrintQuestion(const char* option) : fOption(option) {}

  const std::string& Answer() {
    constexpr auto kGoodFor = std::chrono::seconds(5), kLongest = std::chrono::seconds(30);
    constexpr auto kPatience = std::chrono::seconds(2);  // with the first question only
    if (!PrintSinkFolder().empty()) return fNothing;     // tests see the same printers everywhere
    const bool isFirst = !std::exchange(fIsAsked, true);
    if (isFirst || (!fProgram.IsRunning() && fProgram.Age() > kGoodFor))
      fProgram.Start("lpstat", {fOption});
    // The first caller waits up to 2 seconds, in steps of at most 20 ms. Later callers look once
    // without waiting and get the old answer while a new lpstat runs.
    do {
      if (fProgram.IsRunning()) fProgram.Follow(isFirst ? 20 : 0);
    } while (isFirst && fProgram.IsRunning() && fProgram.Age() < kPatience);
    if (fProgram.IsRunning() && fProgram.Age() > kLongest) fProgram.Stop();
    // Taken over only when no run is under way, so that half a list is not mistaken for a whole
    // one.
    if (!fProgram.IsRunning()) fAnswer = fProgram.Status() == 0 ? fProgram.Output() : fNothing;
    return fAnswer;
  }

 private:
  const char* const fOption;
  const std::string fNothing;
  std::string fAnswer;
  bool fIsAsked = false;
  RunningProgram fProgram;
};

// "system default destination: NAME", in the user's language.
std::string DefaultQueue() {
  // Static, so that the last answer and a running lpstat outlive the call.
  static PrintQuestion question("-d");
  const std::string& line = question.Answer();
  const size_t colon = line.find(": ");
  // In "system default destination: Office" the colon is at 26 and the newline at 34, which leaves
  // 34 - 26 - 2 = 6 characters. Without a newline the count becomes huge and substr takes the
  // rest.
  return colon == std::string::npos ? "" : line.substr(colon + 2, line.find('\n') - colon - 2);
}

const std::string& ListQueues() {
  static PrintQuestion question("-e");
  return question.Answer();
}

}  // namespace

int RunPrintProgram(const std::string& program, const std::vector<std::string>& arguments,
                    const std::function<bool()>& goesOn) {
  constexpr int kTenTicks = 167;  // milliseconds
  constexpr auto kLongest = std::chrono::minutes(1);
  RunningProgram running;
  if (!running.Start(program, arguments)) return -1;
  while (running.IsRunning()) {
    running.Follow(kTenTicks);
    // Stop makes the status -1, so the caller can't tell a refusal or a timeout from a missing
    // program. A program that has just ended keeps its own status.
    if (running.IsRunning() && (!goesOn() || running.Age() > kLongest)) running.Stop();
  }
  return running.Status();
}

std::span<const PaperSize> PaperSizes() { return kPaperSizes; }

std::vector<CFOwned<PMPrinterObject>> AllPrinters() {
  std::vector<CFOwned<PMPrinterObject>> printers;
  printers.push_back(FilePrinter());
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

// The only queue is the usual one, also where nobody has said so.
CFOwned<PMPrinterObject> DefaultPrinter() {
  std::string queue = DefaultQueue();
  if (queue.empty()) {
    const std::string& queues = ListQueues();
    // Each queue has a line of its own, so a single newline means a single queue.
    if (std::ranges::count(queues, '\n') == 1) queue = queues.substr(0, queues.find('\n'));
  }
  return queue.empty() ? FilePrinter() : MakePrinter(queue, queue);
}

OSStatus PMServerCreatePrinterList(const void*, CFOwned<CFArray>* printers) {
  *printers = CFOwned<CFArray>(new CFArray);
  for (CFOwned<PMPrinterObject>& printer : AllPrinters())
    (*printers)->values.push_back(std::move(printer));
  return kPMNoError;
}

// The list keeps the printer; the pointer is good as long as the list holds it. Null past the end
// or for an object of another type.
PMPrinter PMPrinterInList(const CFArray* printers, size_t index) {
  return index < printers->values.size() ? dynamic_cast<PMPrinter>(printers->values[index].get())
                                         : nullptr;
}

const CFString* PMPrinterGetID(PMPrinter printer) { return printer ? printer->id.get() : nullptr; }

const CFString* PMPrinterGetName(PMPrinter printer) {
  return printer ? printer->name.get() : nullptr;
}

OSStatus PMPrinterGetDescriptionURL(PMPrinter printer, const CFString* type, CFOwned<CFURL>* file) {
  if (!printer || !type || type->text != u"PMPPDDescriptionType") return kPMParamErr;
  std::string text = "*PPD-Adobe: \"4.3\"\n*LanguageEncoding:\tUTF-8\n";
  for (const PaperSize& paper : kPaperSizes) {
    const std::string name = paper.name;
    // For A4 this gives the command <</PageSize[595 842]>>setpagedevice. The text is the same for
    // each printer.
    text += "*PageSize " + name + "/" + name + ": \"<</PageSize[" + std::to_string(paper.width) +
            " " + std::to_string(paper.height) + "]>>setpagedevice\"\n";
  }
  *file = CFOwned<CFURL>(new CFURL);
  // The user's number keeps the files of several users apart in a shared temporary folder.
  const std::string name = "ZvClient-" + std::to_string(getuid()) + ".ppd";
  std::error_code error;
  (*file)->path = (std::filesystem::temp_directory_path(error) / name).string();
  return ReplaceWholeFile((*file)->path, text);
}

}  // namespace zv
