// Reports, labels and pages lie in folders that others share: nobody writes over what they have
// stored there meanwhile without knowing it.

#include <gtest/gtest.h>

#include <fstream>
#include <string>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Script pieces for one kind of document, put together by Play. The piece in save runs twice, so
// it must work again after its question was cancelled; leave has to lead back to the "Companies"
// window. The text in change must be absent from the file until the confirmed save.
struct Work {
  std::string open;  // with a change that isn't stored yet
  std::string save, leave;
  const char* change;
};

class SharedDocuments : public testing::Test {
 protected:
  bool Holds(std::string_view text) const {
    return ReadTestFile(fDocument).find(text) != std::string::npos;
  }

  // Stops the script three times. At the first pause the file gets text from elsewhere; the save
  // that follows must ask, and escape leaves the file alone, as the second pause checks. The same
  // save is then confirmed with bOK, and at the third pause the file holds the change and no
  // longer the foreign text.
  void Play(const Work& work) {
    const std::string script =
        "wait \"Companies\"\n" + work.open + "pause\n" + work.save +
        "wait obj \"mess0\"\npng asked.png\nkey escape\ngone obj \"mess0\"\npause\n" + work.save +
        "wait obj \"mess0\"\nclick obj \"bOK\"\ngone obj \"mess0\"\npause\n" + work.leave +
        "wait \"Companies\"\nkey cmd+q\n";
    int pauses = 0;
    const auto meanwhile = [&](pid_t) {
      ++pauses;
      // Appending keeps what is stored. The stream is a temporary that closes at the end of this
      // statement, so the checks below already read the new text.
      if (pauses == 1) std::ofstream(fDocument, std::ios::app) << "From others";
      EXPECT_EQ(Holds("From others"), pauses < 3);
      EXPECT_EQ(Holds(work.change), pauses == 3);
    };
    ExpectCleanRun(RunClientWithPause(SampleServer(), script, meanwhile));
    // Without this count, a script that ended early would skip the later checks unnoticed.
    EXPECT_EQ(pauses, 3);
  }

  // The order matters: fChosen is built from fDocument, and members are initialized as declared.
  const std::string fDocument = TestHomeFolder() + "/shared",
                    fChosen = "file \"" + fDocument + "\"\n";
};

TEST_F(SharedDocuments, ReportsAreNotReplacedUnasked) {
  const std::string menu = "click obj \"nqr_area\" \"Report\"\n";
  Play({.open = "menu 1801 1\nwait \"Quick Report\"\n" + menu + "popup \"Save As…\"\n" + fChosen +
                "idle 5\nclick obj \"hl_Fields\" \"Rating\" x2\nidle 5\n",
        .save = menu + "popup \"Save\"\n",
        .leave = "click obj \"b_Done\"\n",
        .change = "Rating"});
}

TEST_F(SharedDocuments, LabelsAreNotReplacedUnasked) {
  // Here leave only waits, since the confirmed save must close the window by itself.
  Play({.open = "menu 1801 2\nwait \"Labels for Companies\"\nclick obj \"hl_FilesFields\" \"Name\" "
                "x2\nidle 5\n" +
                fChosen +
                "click obj \"b_LabelsSave\"\nidle 5\nclick obj \"v_Static_Text\"\n"
                "type \"Visitor\"\nclick obj \"b_CopyText\"\nidle 5\n",
        .save = "click obj \"bCancel\"\nwait obj \"bSave\"\nclick obj \"bSave\"\n",
        .leave = "gone \"Labels for Companies\"\n",
        .change = "Visitor"});
}

TEST_F(SharedDocuments, PagesAreNotReplacedUnasked) {
  const std::string save = "menu 8194 \"Save\"\n";
  // The first save chooses the file, and only then is the text typed that must not be in it yet.
  // The save in leave follows the program's own write, so the script expects no question there.
  Play({.open = "menu 1801 5\nwait \"Chart Page\"\n" + fChosen + save +
                "wait \"shared\"\nclick \"shared\" 72 15\nclick \"shared\" 140 130\n"
                "type \"Visitor\"\nclick \"shared\" 48 15\nidle 5\n",
        .save = save,
        .leave = save + "idle 5\nkey cmd+w\n",
        .change = "Visitor"});
}

}  // namespace
}  // namespace zv
