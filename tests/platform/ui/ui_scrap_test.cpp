#include "platform/ui/ui_scrap.h"

#include "platform/ui/ui_display.h"
#include "platform/ui/ui_host.h"
#include "tests/platform/ui/ui_fixture.h"

namespace zv {
namespace {

class ScrapTest : public UiTest {
 protected:
  static std::string Read(uint32_t type) {
    ScrapRef scrap;
    GetCurrentScrap(&scrap);
    int32_t size;
    if (GetScrapFlavorSize(scrap, type, &size)) return "none";
    std::string data(static_cast<size_t>(size), '\0');
    EXPECT_EQ(GetScrapFlavorData(scrap, type, &size, data.data()), 0);
    return data;
  }

  static ScrapRef Put(uint32_t type, std::string_view data) {
    ScrapRef scrap;
    GetCurrentScrap(&scrap);
    EXPECT_EQ(PutScrapFlavor(scrap, type, 0, static_cast<int32_t>(data.size()), data.data()), 0);
    return scrap;
  }
};

TEST_F(ScrapTest, ReferenceTellsThatTheClipboardChanged) {
  ClearCurrentScrap();
  const ScrapRef first = Put("PICT"_4, "one");
  EXPECT_EQ(Put("PICT"_4, "two"), first);
  EXPECT_EQ(Read("PICT"_4), "two");
  ClearCurrentScrap();
  ScrapRef second;
  GetCurrentScrap(&second);
  EXPECT_NE(second, first);
  EXPECT_EQ(Read("PICT"_4), "none");
  EXPECT_NE(PutScrapFlavor(first, "PICT"_4, 0, 1, "x"), 0) << "an old reference";
}

TEST_F(ScrapTest, TextIsSharedWithOtherPrograms) {
  ClearCurrentScrap();
  Put("TEXT"_4, "caf\x8E\rnoir");
  HostWait(0);
  EXPECT_EQ(HostClipboardText(), u"café\nnoir");

  HostSetClipboardText(u"über\r\n日");
  HostClipboardChanged();
  EXPECT_EQ(Read("TEXT"_4),
            "\x9F"
            "ber\r?");
  const std::string unicode = Read("utxt"_4);
  EXPECT_EQ(std::u16string(reinterpret_cast<const char16_t*>(unicode.data()), unicode.size() / 2),
            u"über\r日");
}

}  // namespace
}  // namespace zv
