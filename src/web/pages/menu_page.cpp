/*
 * Writes the menu bar of the session as an HTML page and runs the item that a visitor picks from
 * it. WebSendMenuBarPage tries the home page first, then builds the menus with MenuPage and leaves
 * a list of their methods in the session. The link of an item that runs in the session's own
 * process carries numbers, not a method. RunChosenMenuItem therefore loads the bar again, compares
 * it with that list and repeats the tests of IsActive before the method runs.
 */
#include "web/pages/menu_page.h"

#include <algorithm>
#include <string>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "net/protocol/resource_types.h"
#include "shell/menus/database_menus.h"
#include "shell/menus/menu_cache.h"
#include "users/access/access_tests.h"
#include "web/forms/html_writer.h"
#include "web/handlers/method_urls.h"
#include "web/handlers/standard_replies.h"
#include "web/handlers/static_files.h"
#include "web/pages/web_session.h"
#include "web/server/web_process.h"
#include "web/server/web_text.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

constexpr size_t kMenusInRow = 5;
constexpr int16_t kBarPictures = 500;  // and the number of the bar
constexpr std::string_view kGap = "&nbsp;&nbsp;&nbsp;";

// A number below 1 counts as bar 1.
int16_t MenuBarOfSession() { return std::max(GetMenuBarNumber(), int16_t{1}); }

// Whether the running process may choose it.
bool IsActive(const UserMenu& menu, int16_t index) {
  // Items are counted from 1 here, as in the addresses, but from 0 in the vector.
  const MenuItemRecord& item = menu.Items()[static_cast<size_t>(index - 1)];
  const int16_t position = menu.GetMenuItemPositionFromIndex(index);
  const int16_t method = item.method.IsEmpty() ? int16_t{0} : FindWebMethod(item.method.View());
  // The page and the click are put to the same tests, so a number typed by hand gets no further
  // than a link that was shown.
  return method != 0 && position > 0 && IsMenuItemEnabled(menu.Menu(), position) &&
         UserBelongsToGroup(item.accessGroup) && MayRunFromWeb(method);
}

class MenuPage {
 public:
  // Keeps references only: the bar and the session must outlive it.
  MenuPage(const UserMenuBar& bar, const WebSession& session) : fBar(bar), fSession(session) {}

  std::string Write() {
    fHtml.Line("<!DOCTYPE HTML PUBLIC \"-//W3C//DTD HTML 4.0 Final//EN\">").Line("<HTML>");
    fHtml.Line("<HEAD>").Line("<META NAME=\"GENERATOR\" CONTENT=\"Zv Studio - Zv\">");
    fHtml.Line("<TITLE>Menu Bar " + std::to_string(fBar.Number()) + "</TITLE>").Line("</HEAD>");
    fHtml.Line("<BODY BGCOLOR=\"#EEEEEE\">");
    for (size_t first = 0; first < fBar.Menus().size(); first += kMenusInRow) WriteRow(first);
    WritePicture();
    return fHtml.Line("</BODY>").Line("</HTML>").Take();
  }

 private:
  // Of the cells of a row, the last one takes what is left.
  void OpenCell(size_t number, size_t count) {
    // Three menus get 33, 33 and 34 percent. Of seven, the second row holds two, with 20 and 80,
    // so that its first column is as wide as the one above. Without a menu this would divide by
    // zero; WriteMenuPage returns before that.
    const size_t width = 100 / std::min(fBar.Menus().size(), kMenusInRow);
    // The tag stays open: the callers add their own attributes and the ">".
    fHtml.Open("TD NOWRAP")
        .Attribute("WIDTH",
                   std::to_string(number + 1 == count ? 100 - number * width : width) + "%");
  }

  void WriteRow(size_t first) {
    const size_t count = std::min(fBar.Menus().size() - first, kMenusInRow);
    fHtml.Raw("<TABLE WIDTH=\"100%\" BORDER=\"0\" CELLPADDING=\"4\" CELLSPACING=\"1\" ");
    fHtml.Line("BGCOLOR=\"#CCCCCC\">").Line("<TR>");
    for (size_t i = 0; i < count; ++i) {
      OpenCell(i, count);
      Str255 title;
      fHtml.Line(" BGCOLOR=\"#000000\">").Raw("<FONT COLOR=\"#FFFFFF\"><B>&nbsp;");
      fHtml.Text(PView(GetMenuTitle(fBar.Menus()[first + i]->Menu(), title))).Raw(kGap);
      fHtml.Line("</B></FONT>").Line("</TD>");
    }
    fHtml.Line("</TR>").Line("<TR>");
    for (size_t i = 0; i < count; ++i) {
      OpenCell(i, count);
      fHtml.Line(" VALIGN=\"TOP\" BGCOLOR=\"#FFFFFF\">");
      WriteItems(first + i);
      fHtml.Line("<BR>&nbsp;").Line("</TD>");
    }
    fHtml.Line("</TR>").Line("</TABLE>").Line("<BR>");
  }

  void WritePicture() {
    // Bar 1 has picture 501. Without such a resource the page ends with the menus.
    const auto id = static_cast<int16_t>(fBar.Number() + kBarPictures);
    if (!GetPseudoResource(kMenuBarPictureType, id)) return;
    fHtml.Raw("<BR><BR><CENTER>").Open("IMG");
    fHtml.Attribute("SRC", "/Zvimg/Zvmbarpict/" + std::to_string(id));
    fHtml.Attribute("ALT", std::string_view("Image")).Close().Line("</CENTER>");
  }

  void WriteItems(size_t menuIndex) {
    const UserMenu& menu = *fBar.Menus()[menuIndex];
    for (int16_t index = 1; index <= std::ssize(menu.Items()); ++index) {
      const int16_t position = menu.GetMenuItemPositionFromIndex(index);
      const MenuItemRecord& item = menu.Items()[static_cast<size_t>(index - 1)];
      // Such an item is left out of the page, but index goes on counting, so the numbers in the
      // links still fit menu.Items().
      if (position <= 0) continue;
      fHtml.Raw("<BR>");
      if (item.IsSeparator()) continue;
      Str255 text;
      GetMenuItemText(menu.Menu(), position, text);
      if (IsActive(menu, index)) {
        // All three count from 1: the third item in the second menu of bar 1 is "1-2-3".
        // RunChosenMenuItem reads it back.
        const std::string place = std::to_string(fBar.Number()) + '-' +
                                  std::to_string(menuIndex + 1) + '-' + std::to_string(index);
        fHtml.Raw("<B>&nbsp;</B>").Open("A");
        // An item with a process of its own is called by its method's name and opens another
        // window. The others carry their numbers, and the session's key and stamp behind "%23%23",
        // which is "##" escaped.
        if (item.RunsInNewProcess())
          fHtml
              .Attribute("Href",
                         "/ZvMETHOD/" + WebConvertBuffer(item.method.View(), WebEscaping::kUrl))
              .Attribute("Target", std::string_view("_blank"));
        else
          fHtml.Attribute("Href", "/Zvmenu/" + place + "/%23%23" + fSession.key + '.' +
                                      std::to_string(fSession.stamp));
        fHtml.Close().Text(PView(text)).Raw("</A>").Line(kGap);
      } else {
        fHtml.Raw("<FONT COLOR=\"#777777\"><B>&nbsp;</B>").Text(PView(text)).Raw(kGap);
        fHtml.Line("</FONT>");
      }
    }
  }

  const UserMenuBar& fBar;
  const WebSession& fSession;
  HtmlWriter fHtml;
};

// Empty: there are no menus, or they can't be read.
Counted<UserMenuBar> LoadBarOfSession() {
  OSErr error;
  return UserMenuBar::Load(MenuBarOfSession(), error);
}

// One line for each item, even without a method: "A", none and "B" give three lines, the second
// one empty. So an item that is added or taken away changes the text, while a new title doesn't.
std::string MethodsOf(const UserMenuBar& bar) {
  std::string methods;
  for (const auto& menu : bar.Menus())
    for (const MenuItemRecord& item : menu->Items())
      methods.append(item.method.View()).append(1, '\n');
  return methods;
}

// Empty: there are no menus.
std::string WriteMenuPage(WebSession& session) {
  const Counted<UserMenuBar> bar = LoadBarOfSession();
  if (!bar || bar->Menus().empty()) return {};
  // Raised before the page is written, as its links carry the new stamp.
  ++session.stamp;
  session.menuMethods = MethodsOf(*bar);
  return MenuPage(*bar, session).Write();
}

// Empty: the visitor may not choose it, or a designer has changed the menus since he has seen them.
std::string FindMethodOfItem(int32_t barNumber, int32_t menuNumber, int32_t item) {
  const Counted<UserMenuBar> bar = LoadBarOfSession();
  // The numbers mean something only in the bar that the visitor has seen, hence the comparison.
  // The menu's number is tested before it is used as an index; 0, which a missing number becomes,
  // is refused here.
  if (!bar || barNumber != bar->Number() || MethodsOf(*bar) != CurrentWebSession()->menuMethods ||
      menuNumber < 1 || menuNumber > std::ssize(bar->Menus()))
    return {};
  const UserMenu& menu = *bar->Menus()[static_cast<size_t>(menuNumber - 1)];
  // The range comes first, because IsActive uses the number as an index without a test of its own.
  if (item < 1 || item > std::ssize(menu.Items()) || !IsActive(menu, static_cast<int16_t>(item)))
    return {};
  return std::string(menu.Items()[static_cast<size_t>(item - 1)].method.View());
}

}  // namespace

int32_t WebSendMenuBarPage() {
  const PStr<255>& homePage = gWebProcess->homePage;
  // A home page that can't be sent falls through to the menus.
  if (!homePage.IsEmpty() && WebSendPageFile(homePage.View()) == 0) return 0;
  WebSession& session = *CurrentWebSession();
  const std::string page = WriteMenuPage(session);
  if (page.empty()) {
    session.hasEnded = true;
    return WebSendStandardReply(kNothingToShowReply);
  }
  // Not to be cached, since the links belong to one session and one stamp.
  return SendPage({.contentType = kHtmlType,
                   .caching = WebCaching::kNever,
                   .body = WebConvertBuffer(page, WebEscaping::kNone)});
}

int32_t RunChosenMenuItem(std::string_view path) {
  // In "/Zvmenu/1-2-3" the second slash is at 7, so reading begins at 8.
  size_t position = path.find('/', 1) + 1;
  int32_t numbers[3];
  for (int32_t& number : numbers) {
    number = ParseDecimalRun(path, position).value_or(0);
    ++position;  // the line between them
  }
  const std::string method = FindMethodOfItem(numbers[0], numbers[1], numbers[2]);
  // The method is called in the form of its address, as if the visitor had asked for it that way.
  // 0 also stands for an item that was refused.
  return method.empty() ? 0 : WebExecuteMethod("/ZvMETHOD/" + method);
}

}  // namespace zv
