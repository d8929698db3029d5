/*
 * Checks the clipboard on three levels: the program's own scrap, the text shared through the host,
 * and a file in the home folder that carries other types between clients. Put and Read work on the
 * current scrap, and HostWait lets the host take over what was put. Other clients are played by
 * forked processes, whose memory is separate, so a flavor of theirs can be read here only if it
 * went through the file.
 */
#include "platform/ui/ui_scrap.h"

#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <functional>

#include "platform/ui/ui_display.h"
#include "platform/ui/ui_host.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

class ScrapTest : public UiTest {
 protected:
  static std::string Read(uint32_t type) {
    ScrapRef scrap;
    GetCurrentScrap(&scrap);
    int32_t size;
    // Any error counts as absence, so "none" must not be used as data in these tests.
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
  // Adding to a scrap keeps its reference, and the same type replaces the older data. Only
  // clearing gives a new reference, after which the old one is refused.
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
  // The text reaches the host during a wait, with line ends turned from \r into \n.
  HostWait(0);
  EXPECT_EQ(HostClipboardText(), u"café\nnoir");

  HostSetClipboardText(u"über\r\n日");
  // Tells the scrap that the host's text is newer than its own; the reads below then convert it. A
  // character that "TEXT" cannot hold becomes '?', while "utxt" keeps it.
  HostClipboardChanged();
  EXPECT_EQ(Read("TEXT"_4),
            "\x9F"
            "ber\r?");
  const std::string unicode = Read("utxt"_4);
  EXPECT_EQ(std::u16string(reinterpret_cast<const char16_t*>(unicode.data()), unicode.size() / 2),
            u"über\r日");
}

// In a process of its own: another client of the same user.
void CopyElsewhere(const std::function<void()>& copy) {
  const pid_t other = fork();
  if (other == 0) {
    ClearCurrentScrap();
    copy();
    // The copy leaves the process during this wait. _exit then skips the cleanup and the test
    // framework's ending, which belong to the parent.
    HostWait(0);
    _exit(0);
  }
  waitpid(other, nullptr, 0);
}

TEST_F(ScrapTest, OtherClientsGetTypesOfOurOwn) {
  EXPECT_EQ(Read("OBZv"_4), "none");
  CopyElsewhere([] { Put("OBZv"_4, "a button"); });
  EXPECT_EQ(Read("OBZv"_4), "a button");
  CopyElsewhere([] { Put("PICT"_4, "lines, and a page"); });
  EXPECT_EQ(Read("PICT"_4), "lines, and a page") << "the host has its dots alone";

  // A style belongs to one text. It is offered only once the host's text equals the words it was
  // copied with.
  CopyElsewhere([] {
    Put("TEXT"_4, "some words");
    Put("styl"_4, "bold");
  });
  EXPECT_EQ(Read("styl"_4), "none") << "the host has another text";
  HostSetClipboardText(u"some words");  // which all programs share
  HostClipboardChanged();
  EXPECT_EQ(Read("styl"_4), "bold");

  ClearCurrentScrap();
  Put("TEXT"_4, "only words");
  HostWait(0);
  EXPECT_EQ(Read("styl"_4), "none");
  // A plain copy of our own also removes the file, so the old style cannot return.
  EXPECT_FALSE(std::filesystem::exists(TestHomeFolder() + "/.cache/zvclient/clipboard"));
}

TEST_F(ScrapTest, ACopyHasNothingOfWhatOthersHaveCopiedBefore) {
  EXPECT_EQ(Read("OBZv"_4), "none");
  CopyElsewhere([] { Put("OBZv"_4, "a button"); });
  ClearCurrentScrap();
  Put("TEXT"_4, "my words");
  HostWait(0);
  EXPECT_EQ(Read("OBZv"_4), "none");
  EXPECT_EQ(Read("TEXT"_4), "my words");
}

TEST_F(ScrapTest, FilesOfOthersThatAreDamagedOrHugeAreNotRead) {
  const std::string path = TestHomeFolder() + "/.cache/zvclient/clipboard";
  CopyElsewhere([] { Put("OBZv"_4, "a button"); });
  const uintmax_t whole = std::filesystem::file_size(path);
  // One byte short, nearly empty, empty, and 2 to the 40th, about a million megabytes, which must
  // be turned down by its size before memory is asked for.
  for (const uintmax_t size : {whole - 1, uintmax_t{9}, uintmax_t{0}, uintmax_t{1} << 40}) {
    // Written afresh each time, so that each size is tried on a file that was whole.
    CopyElsewhere([] { Put("OBZv"_4, "a button"); });
    std::filesystem::resize_file(path, size);
    EXPECT_EQ(Read("OBZv"_4), "none") << size;
  }
}

}  // namespace
}  // namespace zv
