// A hundred photos as small pictures, beside ImageMagick.

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/image_codecs.h"
#include "platform/files/catalog.h"
#include "toolbox/graphics/pictures/image_transfer.h"

namespace zv {
namespace {

constexpr int kPhotos = 100;

std::string PathOf(const std::string& folder, int photo) {
  return folder + "/photo" + std::to_string(photo) + ".jpg";
}

// Each of 1600 x 1200 pixels.
struct PhotoFolder {
  PhotoFolder() {
    // mkdtemp replaces the X's in path itself, so from here on path names the new folder. The
    // member's initializer has run before this body.
    if (!mkdtemp(path.data())) std::abort();
    PixelImage image;
    image.SetSize(1600, 1200);
    // The mask leaves noise of 0 to 31 in each colour, and the second term brightens the picture
    // every 20000 pixels, which is 12.5 rows. The last step is 1919999 / 20000 = 95, so red
    // reaches at most 126 and the sum can't spill into the alpha byte 0xFF.
    for (size_t i = 0; i < image.pixels.size(); ++i)
      image.pixels[i] = 0xFF000000 | ((static_cast<uint32_t>(i) * 2654435761U >> 14 & 0x1F1F1F) +
                                      static_cast<uint32_t>(i / 20000) * 0x010203);
    // Coded once and written a hundred times, so all photos have the same contents.
    const std::string jpeg = WriteJpeg(image, 85);
    for (int photo = 0; photo < kPhotos; ++photo)
      std::ofstream(PathOf(path, photo), std::ios::binary) << jpeg;
  }
  ~PhotoFolder() { std::filesystem::remove_all(path); }

  std::string path = std::filesystem::temp_directory_path() / "zvphotos-XXXXXX";
};

// Made at the first call and shared by both benchmarks. The folder is removed when the program
// ends.
const std::string& Photos() {
  static const PhotoFolder folder;
  return folder.path;
}

void Thumbnails(benchmark::State& state) {
  // A Rect is top, left, bottom, right: 36 high and 48 wide, the 4:3 shape of the photos.
  // ImageMagick's 48x48 box gives the same size.
  constexpr Rect kSmall{0, 0, 36, 48};
  for (auto _ : state) {
    for (int photo = 0; photo < kPhotos; ++photo) {
      FSRef item;
      FSSpec file;
      FSPathMakeRef(PathOf(Photos(), photo), &item);
      FSGetCatalogInfo(item, 0, nullptr, nullptr, &file);
      const OwnedHandle picture = ImportPictureFromFile(file);
      const OwnedWorld world = MakeWorld(kSmall);
      // Declared after the world, so it is destroyed before the world it points to.
      const StPort inWorld(world.get());
      DrawPicture(reinterpret_cast<PicHandle>(picture.get()), &kSmall);
    }
  }
}
BENCHMARK(Thumbnails)->Unit(benchmark::kMillisecond);

void Thumbnails_ImageMagick(benchmark::State& state) {
  // With -format png the results go into new files beside the photos. The pattern matches just the
  // .jpg files, so each round starts from the same input.
  const std::string command =
      "mogrify -format png -define jpeg:size=96x96 -thumbnail 48x48 " + Photos() + "/photo*.jpg";
  for (auto _ : state)
    if (std::system(command.c_str()) != 0) state.SkipWithError("mogrify failed");
}
// The work runs in a child process, whose time the CPU clock of this one doesn't show, so real
// time is measured.
BENCHMARK(Thumbnails_ImageMagick)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zv
