// A document while it is printed: its pages, and where it goes in the end. For the printing sources
// alone.
#pragma once

#include <fstream>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/dialogs/print_objects.h"

struct _cairo;
struct _cairo_surface;

namespace zv {

// Where tests want documents, see PMTestSink. Empty: they go where their settings say.
const std::string& PrintSinkFolder();

// One page while it is drawn, with its port.
class PrintPage {
 public:
  enum Kind : uint8_t { kVectors, kPicture, kDropped };
  // Vectors are drawn on a surface whose page has the right size; `keeps` them for a picture, too.
  PrintPage(const PageLayout& layout, Kind kind, _cairo_surface* surface = nullptr,
            bool keeps = false);
  ~PrintPage();
  PrintPage(const PrintPage&) = delete;
  PrintPage& operator=(const PrintPage&) = delete;

  CGrafPtr Port() const { return fPort; }

 private:
  friend class PrintOutput;
  const Kind fKind;
  double fWidth, fHeight;              // of the paper as it is read, points
  _cairo_surface* fDrawing = nullptr;  // if it is kept
  _cairo* fCairo = nullptr;
  PicHandle fPicture = nullptr;
  CGrafPtr fPort;
};

class PrintOutput {
 public:
  PrintOutput(const PrintChoices& choices, const std::string& printer);
  ~PrintOutput();  // nothing stays of a document that was not delivered
  PrintOutput(const PrintOutput&) = delete;
  PrintOutput& operator=(const PrintOutput&) = delete;

  std::unique_ptr<PrintPage> NewPage(const PageLayout& layout);
  void Add(PrintPage& page);
  // Hands the document to its destination. A printing system that takes its time is left alone as
  // soon as `goesOn` answers false.
  OSStatus Deliver(const std::function<bool()>& goesOn);

 private:
  enum class Form : uint8_t { pdf, postScript, pictures };
  static Form FormOf(const PrintDestination& destination);

  void AddPicture(PicHandle picture);
  bool FinishPaper();
  OSStatus Print(const std::function<bool()>& goesOn);
  OSStatus Preview();
  OSStatus Save(std::string path);
  std::string PlaceInDocuments() const;
  OSStatus WriteSummary() const;

  const PrintChoices fChoices;
  const std::string fPrinter;
  const Form fForm;
  std::string fSink;   // path in the folder of tests, without extension
  std::string fMedia;  // the paper's name or size, as the printing system knows it
  std::string fFile;   // what the pages are written into; ours until it is delivered
  // The drawing library doesn't tell when the end of a document is lost, the stream does.
  std::ofstream fStream;
  _cairo_surface* fPaper = nullptr;
  std::vector<std::string> fPictures;  // whole files
  int fPages = 0;
};

}  // namespace zv
