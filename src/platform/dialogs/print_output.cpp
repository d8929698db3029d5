/*
 * Draws print jobs into PDF, PostScript or picture files and delivers them to a printer, a viewer
 * or a place on disk. A PrintOutput opens its file when made; for each page NewPage gives a
 * PrintPage with a port to draw in, and Add takes it back. Deliver then completes the file and
 * sends it on. Faults on the way are kept in the state of fStream, which Deliver looks at through
 * FinishPaper. While a sink folder is set, a PDF, page images and a summary go there instead. What
 * fFile and fSink still name at the end is deleted by the destructor.
 */
#include "platform/dialogs/print_output.h"

#include <cairo-pdf.h>
#include <cairo-ps.h>
#include <cairo-tee.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <utility>

#include "platform/base/memory.h"
#include "platform/dialogs/print_printers.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/files/catalog.h"
#include "platform/files/file_names.h"
#include "platform/files/folders.h"
#include "platform/files/whole_file.h"
#include "platform/ui/outer.h"

namespace zv {
namespace {

namespace fs = std::filesystem;

constexpr size_t kPictureFileHeader = 512;

// The environment is read once, at the first call. The reference lets PMTestSink replace the
// folder; an empty one means that there is no sink.
std::string& SinkFolder() {
  static std::string folder = [] {
    const char* given = std::getenv("ZV_PRINT_DIR");
    return std::string(given ? given : "");
  }();
  return folder;
}

// "job-001" and so on: the first number whose files don't exist.
std::string FreeSinkPath() {
  std::error_code error;
  fs::create_directories(SinkFolder(), error);
  for (int number = 1;; ++number) {
    char name[16];
    std::snprintf(name, sizeof name, "job-%03d", number);
    const std::string path = SinkFolder() + "/" + name;
    // A check that fails counts as "doesn't exist", so a folder that can't be read doesn't keep
    // the loop going.
    if (!fs::exists(path + ".pdf", error)) return path;
  }
}

std::string MakeTemporaryFile(const char* extension) {
  std::error_code error;
  const fs::path folder = fs::temp_directory_path(error);
  std::string path = (folder.empty() ? "/tmp" : folder.string()) + "/ZvPrint-XXXXXX" + extension;
  // mkstemps replaces the six X's in path itself and creates the file, which reserves the name. It
  // must be told the length of the extension behind them. The descriptor isn't needed, as the
  // stream opens the file by name.
  const int file = mkstemps(path.data(), static_cast<int>(std::string_view(extension).size()));
  if (file < 0) return {};
  close(file);
  return path;
}

// "Name.pdf", then "Name-2.pdf": pages that are files of their own.
std::string PathOfPage(const std::string& path, size_t page) {
  if (page == 0) return path;
  const fs::path whole(path);
  // The page counts from 0, so page 1 gets "-2". The number goes between the name and its
  // extension.
  return (whole.parent_path() / whole.stem()).string() + "-" + std::to_string(page + 1) +
         whole.extension().string();
}

// The sheet as it is looked at: 595 by 842 becomes 842 by 595 when it lies sideways.
struct PaperExtent {
  explicit PaperExtent(const PageLayout& layout)
      : width(IsSideways(layout.orientation) ? layout.height : layout.width),
        height(IsSideways(layout.orientation) ? layout.width : layout.height) {}
  double width, height;
};

// The colours of the finished page lose their saturation.
void TurnGray(cairo_t* cairo) {
  // Whatever transformation and clip the drawing left behind would keep the paint from covering
  // the whole page.
  cairo_identity_matrix(cairo);
  cairo_reset_clip(cairo);
  // This operator takes the saturation from the source and hue and luminosity from the page. The
  // source is a grey, whose saturation is 0, so its brightness doesn't matter.
  cairo_set_operator(cairo, CAIRO_OPERATOR_HSL_SATURATION);
  cairo_set_source_rgb(cairo, 0.5, 0.5, 0.5);
  cairo_paint(cairo);
}

bool WritePNG(cairo_surface_t* drawing, double width, double height, const std::string& path) {
  // One pixel stands for one point, with sizes rounded: 595.3 by 841.9 gives 595 by 842.
  cairo_surface_t* image = cairo_image_surface_create(
      CAIRO_FORMAT_RGB24, static_cast<int>(width + 0.5), static_cast<int>(height + 0.5));
  cairo_t* cairo = cairo_create(image);
  cairo_set_source_surface(cairo, drawing, 0, 0);
  cairo_paint(cairo);
  cairo_destroy(cairo);
  const cairo_status_t status = cairo_surface_write_to_png(image, path.c_str());
  cairo_surface_destroy(image);
  return status == CAIRO_STATUS_SUCCESS;
}

// Called by cairo with each piece of the file. The error returned here sticks to the surface,
// where FinishPaper finds it.
cairo_status_t WriteBytes(void* stream, const unsigned char* bytes, unsigned int length) {
  auto& file = *static_cast<std::ofstream*>(stream);
  file.write(reinterpret_cast<const char*>(bytes), length);
  return file ? CAIRO_STATUS_SUCCESS : CAIRO_STATUS_WRITE_ERROR;
}

// Names the paper for lp by its size in whole points, as it lies in the printer and not as it is
// turned. An unlisted size of 300 by 400 gives "Custom.300x400".
std::string MediaOf(const PageLayout& layout) {
  const auto width = static_cast<int>(std::lround(layout.width));
  const auto height = static_cast<int>(std::lround(layout.height));
  const auto isThis = [=](const PaperSize& paper) {
    return paper.width == width && paper.height == height;
  };
  const auto known = std::ranges::find_if(PaperSizes(), isThis);
  return known != PaperSizes().end()
             ? known->name
             : "Custom." + std::to_string(width) + "x" + std::to_string(height);
}

}  // namespace

const std::string& PrintSinkFolder() { return SinkFolder(); }

// Concerns outputs made from now on. One that exists already keeps the path it chose.
void PMTestSink(const std::string& folder) { SinkFolder() = folder; }

PrintPage::PrintPage(const PageLayout& layout, Kind kind, cairo_surface_t* surface, bool keeps)
    : fKind(kind), fWidth(PaperExtent(layout).width), fHeight(PaperExtent(layout).height) {
  // Margins are for whoever prints. A picture is the printable page alone.
  const PMRect area = kind == kPicture ? AdjustedPage(layout) : AdjustedPaper(layout);
  // A port's bounds are 16-bit whole numbers. Rounding down moves an edge at -18.5 to -19; the
  // last translation below makes up for it with -19 - -18.5 = -0.5.
  const auto edge = [](double value) {
    return static_cast<int16_t>(std::clamp(std::floor(value), -32768.0, 32767.0));
  };
  const Rect bounds{edge(area.top), edge(area.left), edge(area.bottom), edge(area.right)};

  if (kind == kVectors) {
    // The tee passes the drawing on to the file and to a recording, from which WritePNG later
    // makes the page's image.
    if (keeps) {
      const cairo_rectangle_t extents{0, 0, fWidth, fHeight};
      fDrawing = cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, &extents);
      cairo_surface_t* both = cairo_tee_surface_create(surface);
      cairo_tee_surface_add(both, fDrawing);
      fCairo = cairo_create(both);
      // The context holds a reference of its own, so this one can go.
      cairo_surface_destroy(both);
    } else {
      fCairo = cairo_create(surface);
    }
    // Painted before the page is turned and scaled, so that it covers the whole sheet.
    cairo_set_source_rgb(fCairo, 1, 1, 1);
    cairo_paint(fCairo);
    // Half a turn: the origin moves to the opposite corner and both axes are reversed. On a sheet
    // of 595 by 842 the point 10, 20 lands at 585, 822.
    if (layout.orientation >= kPMReversePortrait) {
      cairo_translate(fCairo, fWidth, fHeight);
      cairo_scale(fCairo, -1, -1);
    }
    // Comes before the translation because the area is measured in units of the scale.
    cairo_scale(fCairo, layout.scale / 100, layout.scale / 100);
    // The port's own corner lies at the sheet's, to the point.
    cairo_translate(fCairo, bounds.left - area.left, bounds.top - area.top);
  }
  fPort = DrawMakePagePort(fCairo, bounds);
  if (kind == kVectors && fPort) fPort->dirty = NewRgn();  // white paper, nothing on it yet
  if (kind == kPicture && fPort) {
    // OpenPicture records what is drawn in the current port, so the page's port is made current
    // for the call.
    const StPort current(fPort);
    fPicture = OpenPicture(&bounds);
  }
}

// The port goes before the context that it draws with. The picture can go too, since AddPicture
// has copied its bytes.
PrintPage::~PrintPage() {
  DisposePort(fPort);
  KillPicture(fPicture);
  if (fCairo) cairo_destroy(fCairo);
  if (fDrawing) cairo_surface_destroy(fDrawing);
}

PrintOutput::Form PrintOutput::FormOf(const PrintDestination& destination) {
  // The wanted format counts for files alone. Printer, preview and sink get a PDF, as does a
  // format that isn't known here.
  if (!PrintSinkFolder().empty() || destination.type != kPMDestinationFile) return Form::pdf;
  if (destination.format == "application/postscript") return Form::postScript;
  if (destination.format == "application/vnd.apple.printing-pict") return Form::pictures;
  return Form::pdf;
}

PrintOutput::PrintOutput(const PrintChoices& choices, const std::string& printer)
    : fChoices(choices), fPrinter(printer), fForm(FormOf(choices.destination)) {
  if (!PrintSinkFolder().empty()) fSink = FreeSinkPath();
  // Pictures stay in memory until Save writes them, so they need neither file nor surface.
  if (fForm == Form::pictures) return;
  const bool pdf = fForm == Form::pdf;
  fFile = !fSink.empty() ? fSink + ".pdf" : MakeTemporaryFile(pdf ? ".pdf" : ".ps");
  // If there is no file to open, the stream fails here, and Deliver reports it later.
  fStream.open(fFile, std::ios::binary);
  // The surface needs some size to begin with; NewPage sets the real one.
  const PageLayout usual;
  fPaper =
      pdf ? cairo_pdf_surface_create_for_stream(WriteBytes, &fStream, usual.width, usual.height)
          : cairo_ps_surface_create_for_stream(WriteBytes, &fStream, usual.width, usual.height);
  if (pdf) {
    cairo_pdf_surface_set_metadata(fPaper, CAIRO_PDF_METADATA_TITLE,
                                   ToUTF8(fChoices.jobName).c_str());
    // A fixed date keeps the time of the run out of the sink's files.
    if (!fSink.empty())
      cairo_pdf_surface_set_metadata(fPaper, CAIRO_PDF_METADATA_CREATE_DATE,
                                     "2000-01-01T00:00:00Z");
  }
}

PrintOutput::~PrintOutput() {
  // The surface goes first: one that isn't finished yet still writes to fStream while it is
  // destroyed.
  if (fPaper) cairo_surface_destroy(fPaper);
  std::error_code error;
  // Deliver empties the two names once the files are to stay. After a failure they are still set,
  // and nothing half done is left behind.
  if (!fFile.empty()) fs::remove(fFile, error);
  for (int page = 1; !fSink.empty() && page <= fPages; ++page)
    fs::remove(fSink + "-p" + std::to_string(page) + ".png", error);
}

std::unique_ptr<PrintPage> PrintOutput::NewPage(const PageLayout& layout) {
  if (fForm == Form::pictures) return std::make_unique<PrintPage>(layout, PrintPage::kPicture);
  const PaperExtent extent(layout);
  // The first page decides on the paper that lp is asked for, for the whole job.
  if (fMedia.empty()) fMedia = MediaOf(layout);
  // Cairo wants the size before anything is drawn on the page, so it is set ahead of the
  // PrintPage, which paints at once.
  if (fForm == Form::pdf)
    cairo_pdf_surface_set_size(fPaper, extent.width, extent.height);
  else
    cairo_ps_surface_set_size(fPaper, extent.width, extent.height);
  return std::make_unique<PrintPage>(layout, PrintPage::kVectors, fPaper, !fSink.empty());
}

void PrintOutput::Add(PrintPage& page) {
  // A dropped page isn't counted, so the numbers of the page images have no gaps.
  if (page.fKind == PrintPage::kDropped) return;
  ++fPages;
  if (page.fKind == PrintPage::kPicture) {
    // ClosePicture ends the recording of the current port, which must be the one that the
    // constructor opened it in.
    const StPort current(page.fPort);
    ClosePicture();
    return AddPicture(page.fPicture);
  }
  if (fChoices.colorMode == kPMBlackAndWhite || fChoices.colorMode == kPMGray)
    TurnGray(page.fCairo);
  // Behind a fault cairo leaves out the rest of the page.
  if (cairo_status(page.fCairo) != CAIRO_STATUS_SUCCESS) fStream.setstate(std::ios::failbit);
  // Ends the page in the file. The recording in fDrawing is apart from it and can still be drawn
  // into the image.
  cairo_surface_show_page(fPaper);
  if (!fSink.empty() && !WritePNG(page.fDrawing, page.fWidth, page.fHeight,
                                  fSink + "-p" + std::to_string(fPages) + ".png"))
    fStream.setstate(std::ios::failbit);
}

void PrintOutput::AddPicture(PicHandle picture) {
  // A PICT file has 512 bytes ahead of the picture itself. They are zeros here.
  std::string file(kPictureFileHeader, '\0');
  const auto handle = reinterpret_cast<Handle>(picture);
  if (handle) file.append(*handle, static_cast<size_t>(GetHandleSize(handle)));
  fPictures.push_back(std::move(file));
}

// The order counts: finishing the surface writes the end of the file through fStream, and closing
// flushes it. After that the stream and the surface show whether anything went wrong since the
// start.
bool PrintOutput::FinishPaper() {
  if (!fPaper) return true;
  cairo_surface_finish(fPaper);
  fStream.close();
  return fStream && cairo_surface_status(fPaper) == CAIRO_STATUS_SUCCESS;
}

OSStatus PrintOutput::Deliver(const std::function<bool()>& goesOn) {
  if (fPages == 0) return kPMNoPagesErr;
  if (!FinishPaper()) {
    std::error_code unknown;
    // If the free space can't be found out, it reads as a huge number and not as 0, so the answer
    // is the general error.
    return fs::space(fFile, unknown).available == 0 ? kErrDiskFull : kErrInputOutput;
  }
  if (!fSink.empty()) {
    if (const OSStatus error = WriteSummary()) return error;
    // Keeps the destructor from deleting the files. If the summary fails, the names stay and the
    // files go.
    fSink.clear();
    fFile.clear();
    return kPMNoError;
  }
  const PrintDestination& destination = fChoices.destination;
  if (destination.type == kPMDestinationPreview) return Preview();
  if (destination.type == kPMDestinationFile)
    return Save(destination.path.empty() ? PlaceInDocuments() : destination.path);
  // The file printer has no place of its own to write to and uses the documents folder.
  return fPrinter == kPMFilePrinter ? Save(PlaceInDocuments()) : Print(goesOn);
}

OSStatus PrintOutput::Print(const std::function<bool()>& goesOn) {
  const std::string title = ToUTF8(fChoices.jobName);
  // The "--" ends the options, so what follows is taken as a file.
  const std::vector<std::string> arguments{"-d", fPrinter,
                                           "-n", std::to_string(fChoices.copies),
                                           "-t", title.empty() ? "ZvClient" : title,
                                           "-o", "media=" + fMedia,
                                           "-o", "collate=true",
                                           "--", fFile};
  return RunPrintProgram("lp", arguments, goesOn) == 0 ? kPMNoError : kPMPrintFailedErr;
}

// The file stays for the program that shows it, as long as this one runs.
OSStatus PrintOutput::Preview() {
  struct ShownFiles {
    std::vector<std::string> paths;
    ~ShownFiles() {
      std::error_code ignored;
      for (const std::string& path : paths) fs::remove(path, ignored);
    }
  };
  // Being static, it is destroyed when the program ends, and the previewed files go with it.
  static ShownFiles shown;
  if (OpenFileOutside(fFile) != 0) return kPMNoViewerErr;
  // With fFile emptied, the destructor leaves the file to the viewer. If the viewer couldn't be
  // opened, it is still set and the file is deleted.
  shown.paths.push_back(std::exchange(fFile, {}));
  return kPMNoError;
}

OSStatus PrintOutput::Save(std::string path) {
  if (fForm != Form::pictures) {
    // The file is copied by its contents; the temporary one is left for the destructor.
    std::string bytes;
    const OSErr error = ReadWholeFile(fFile, &bytes, INT64_MAX);
    return error ? error : ReplaceWholeFile(path, bytes);
  }
  // Each picture gets a file of its own. An error ends the loop, and files written before it stay.
  for (size_t page = 0; page < fPictures.size(); ++page)
    if (const OSErr error = ReplaceWholeFile(PathOfPage(path, page), fPictures[page])) return error;
  return kPMNoError;
}

std::string PrintOutput::PlaceInDocuments() const {
  const char* extension = fForm == Form::pdf ? ".pdf" : fForm == Form::postScript ? ".ps" : ".pict";
  std::string name, folder;
  // Slashes would be taken for folders, so they are replaced along with colons before DiskName
  // makes a file name of the title.
  std::u16string title = fChoices.jobName.substr(0, 60);
  std::ranges::replace_if(
      title, [](char16_t c) { return c == ':' || c == '/'; }, u'-');
  if (DiskName(title, &name) != 0) name = "ZvClient";
  FSRef documents;
  if (FSFindFolder(kUserDomain, "docs"_4, true, &documents) == 0) FSRefMakePath(documents, &folder);

  std::string path = folder + "/" + name + extension;
  std::error_code error;
  // An existing file isn't overwritten: after "Report.pdf" come "Report 2.pdf" and "Report 3.pdf".
  for (int number = 2; fs::exists(path, error); ++number)
    path = folder + "/" + name + " " + std::to_string(number) + extension;
  return path;
}

// Describes the job as lines of text beside its PDF. A type beyond the table becomes "?", and an
// open range reads like "range: 2 to all". The pages are those that Add counted, not those asked
// for.
OSStatus PrintOutput::WriteSummary() const {
  constexpr const char* kDestinations[] = {"?", "printer", "file", "fax", "preview"};
  const PrintDestination& destination = fChoices.destination;
  std::string text = "title: " + ToUTF8(fChoices.jobName) + "\n";
  text +=
      std::string("destination: ") + kDestinations[destination.type <= 4 ? destination.type : 0];
  text += " " + (destination.type == kPMDestinationFile ? destination.format : fPrinter) + "\n";
  text += "copies: " + std::to_string(fChoices.copies) + "\n";
  text += "range: " + std::to_string(fChoices.firstPage) + " to " +
          (fChoices.lastPage == kPMAllPages ? "all" : std::to_string(fChoices.lastPage)) + "\n";
  text += "colour mode: " + std::to_string(fChoices.colorMode) + "\n";
  text += "pages: " + std::to_string(fPages) + "\n";
  return ReplaceWholeFile(fSink + ".txt", text);
}

}  // namespace zv
