// The web server of the whole program, with the sample database, and visitors good and bad.

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <future>
#include <thread>

#include "tests/app/web_server_fixture.h"
#include "tests/app/web_visitor.h"
#include "tests/support/command_output.h"
#include "tests/support/free_port.h"
#include "tests/support/patience.h"
#include "xml/soap/base64.h"

namespace zv {
namespace {

TEST_F(WebServerTest, PublishesTheDatabase) {
  ServerProcess server(Sample());
  Serve(server, [&](pid_t) {
    const WebReply home = Get(fPort, "/");
    EXPECT_EQ(home.status, 200);
    EXPECT_EQ(home.Field("Content-Length"), std::to_string(home.body.size()));
    EXPECT_EQ(Count(home.body, ">Firm "), 120);
    EXPECT_EQ(Count(home.body, "<!--Zv"), 0);

    const WebReply found = Post(fPort, "/ZvACTION/WebFind", "vSearch=Firm+00");
    EXPECT_EQ(Count(found.body, ">Firm 00"), 9);
    EXPECT_EQ(Count(found.body, ">Firm "), 9);
    EXPECT_NE(found.body.find("value=\"Firm 00\""), std::string::npos);
    std::string fields = "vSearch=x";
    for (int i = 1; i < 1000; ++i) fields += "&vSearch=x";
    EXPECT_EQ(Post(fPort, "/ZvACTION/WebFind", fields).status, 200);
    EXPECT_EQ(Post(fPort, "/ZvACTION/WebFind", fields + "&vSearch=x").status, 413);

    const WebReply added =
        Post(fPort, "/ZvACTION/WebAddPerson/7", "vName=%3Cb%3E%22Zo%EB%22+%26+%5Bx%5D%3C%2Fb%3E");
    EXPECT_EQ(added.status, 302);
    EXPECT_EQ(added.Field("Location"), "/ZvACTION/WebFirm/7");
    const WebReply firm = Get(fPort, added.Field("Location"));
    for (const char* shown : {"<h1>Firm 007</h1>", "<li>Anna 007</li>", "<li>Bert 007</li>",
                              "<li>&#60;b&#62;&#34;Zo&#235;&#34; &#38; [x]&#60;/b&#62;</li>"})
      EXPECT_NE(firm.body.find(shown), std::string::npos) << shown;
    EXPECT_EQ(Get(fPort, "/ZvACTION/WebFirm/700").status, 404);
    // A query belongs to no number, and a mere link changes nothing.
    Get(fPort, "/ZvACTION/WebAddPerson/7?vName=Linked");
    Post(fPort, "/ZvACTION/WebAddPerson/7?ref=3", "vName=M%C3%BCnch");
    const WebReply linked = Get(fPort, "/ZvACTION/WebFirm/7?ref=3");
    EXPECT_NE(linked.body.find("<li>M&#252;nch</li>"), std::string::npos) << linked.body;
    EXPECT_EQ(linked.body.find("Linked"), std::string::npos);
    std::ofstream(WebFolder() + "/utf8.shtml") << "\xEF\xBB\xBFZo\xC3\xAB, \xC5\x81\xC3\xB3"
                                                  "d\xC5\xBA";
    EXPECT_EQ(Get(fPort, "/utf8.shtml").body,
              "Zo\xEB, &#321;\xF3"
              "d&#378;");

    EXPECT_EQ(Get(fPort, "/?from=mail").status, 200);
    std::filesystem::create_directory(WebFolder() + "/part");
    std::ofstream(WebFolder() + "/part/page.shtml") << "<!--ZvINCLUDE foot.shtml-->";
    std::ofstream(WebFolder() + "/part/foot.shtml") << "beside";
    EXPECT_NE(Get(fPort, "/part/page.shtml").body.find("beside"), std::string::npos);
    std::ofstream(WebFolder() + "/c++.txt") << "plus";
    EXPECT_EQ(Get(fPort, "/c++.txt").body, "plus");
    EXPECT_EQ(Get(fPort, "/style.css").Field("Content-Type"), "text/css");
    std::ofstream(WebFolder() + "/own.css") << "/* Gr\xC3\xBC\xC3\x9F"
                                               "e */";
    EXPECT_EQ(Get(fPort, "/own.css").Field("Content-Type"), "text/css;Charset=UTF-8");
    const std::string feed =
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?><a>Gr\xC3\xBC\xC3\x9F"
        "e</a>";
    std::ofstream(WebFolder() + "/feed.xml") << feed;
    EXPECT_EQ(Get(fPort, "/feed.xml").Field("Content-Type"), "text/xml;Charset=UTF-8");
    EXPECT_EQ(Get(fPort, "/feed.xml").body, feed);
    std::ofstream(WebFolder() + "/cut.xml") << "<?xml encoding=?><a/>";
    EXPECT_EQ(Get(fPort, "/cut.xml").status, 200);
    EXPECT_EQ(Get(fPort, "/ZvACTION/WebAddPerson/7").status, 302) << "a link adds nobody";
    const WebReply tooLong =
        Post(fPort, "/ZvACTION/WebAddPerson/7", "vName=" + std::string(41, 'x'));
    EXPECT_NE(tooLong.body.find(std::string(41, 'x')), std::string::npos) << tooLong.body;
    std::ofstream(WebFolder() + "/Zo\xC3\xAB.txt") << "found";
    for (const char* name : {"/Zo%C3%AB.txt", "/Zo%EB.txt"})
      EXPECT_EQ(Get(fPort, name).body, "found");
    EXPECT_EQ(Get(fPort, "/firms.png").body, ReadTestFile(WebFolder() + "/firms.png"));

    KeepPictureOf(fPort, "/", "web_home");
    KeepPictureOf(fPort, "/ZvACTION/WebFirm/7", "web_firm");
    KeepPictureOf(fPort, "/ZvMETHOD/WebEdit/7", "web_entry");
    KeepPictureOf(fPort, "/ZvMETHOD/WebList", "web_selection");
  });
  server.Stop();
  EXPECT_NE(server.Dump().find("7, \"<b>\"\"Zo\xC3\xAB\"\" & [x]</b>\""), std::string::npos);
}

// As when somebody asks for it while it is being saved. Browsers would ask again by its date.
TEST_F(WebServerTest, KeepsNoFileThatChangesWithinTheSecond) {
  const auto thisSecond =  // however long the test takes
      std::filesystem::file_time_type::clock::now() + std::chrono::hours(1);
  Serve(ServerProcess(Sample("resource 'wpgo' -101 hex 00000001\n")), [&](pid_t) {
    for (const char* name : {"/news.shtml", "/sign.gif"})
      for (const char* text : {"half", "the whole file"}) {
        std::ofstream(WebFolder() + name) << text;
        std::filesystem::last_write_time(WebFolder() + name, thisSecond);
        const WebReply reply = Get(fPort, name);
        EXPECT_EQ(reply.body, text) << name;
        EXPECT_EQ(reply.Field("Last-Modified"), "") << name;
      }
  });
}

TEST_F(WebServerTest, ServesManyAtOnce) {
  Serve(ServerProcess(Sample()), [&](pid_t) {
    std::vector<std::thread> visitors;
    std::atomic<int> answers = 0;
    for (int visitor = 0; visitor < 8; ++visitor)
      visitors.emplace_back([&, visitor] {
        for (int i = 1; i <= 10; ++i) {
          const std::string number = std::to_string(visitor * 10 + i);
          const std::string name = "Firm " + std::string(3 - number.size(), '0') + number;
          answers += Count(Get(fPort, "/ZvACTION/WebFirm/" + number).body, "<h1>" + name + "</h1>");
          answers += Get(fPort, "/style.css").status == 200;
        }
      });
    for (std::thread& visitor : visitors) visitor.join();
    EXPECT_EQ(answers, 160);
  });
}

TEST_F(WebServerTest, KeepsNothingOfWhatItServed) {
  const auto handlesAfter = [&](int rounds) {
    Play(
        ServerProcess(Sample()),
        [&](pid_t) {
          for (int i = 0; i < rounds; ++i) {
            for (const char* url :
                 {"/style.css", "/ZvACTION/WebFirm/7", "/none", "/ZvACTION/Report"})
              Get(fPort, url);
            Post(fPort, "/ZvACTION/WebFind", "vSearch=Firm+01");
            Exchange(fPort, "nonsense\r\n\r\n");
          }
        },
        "handles handles.txt\n");
    return ReadScriptFile("handles.txt");
  };
  EXPECT_EQ(handlesAfter(3), handlesAfter(40));
}

// A method that leaves all that it can, and one that looks for it.
TEST_F(WebServerTest, VisitorsFindNothingOfEachOther) {
  std::ofstream(TestHomeFolder() + "/leave.txt")
      << "Select all records([Companies])\nvLeft:=\"x\"\nStart transaction\n"
         "Create record([People])\nSet default century(18)\nSend HTML text(\"left\")\n";
  std::ofstream(TestHomeFolder() + "/look.txt")
      << "$text:=Number to text(Records in selection([Companies]))\n"
         "If (Undefined(vLeft) & Not(In transaction) & Not(Is record loaded([People])))\n"
         "$text:=$text+\" nothing\"\nEnd if\n"
         "If (Year of(Text to date(\"1/1/50\"))<1900)\n$text:=$text+\" but a century\"\nEnd if\n"
         "Send HTML text($text)\n";
  const ServerProcess server(
      Sample("method \"Leave\" from leave.txt\nmethod \"Look\" from look.txt\n"));
  Serve(server, [&](pid_t) {
    for (int i = 0; i < 3; ++i) {
      EXPECT_EQ(Get(fPort, "/ZvACTION/Leave").body, "left");
      EXPECT_EQ(Get(fPort, "/ZvACTION/Look").body, "0 nothing");
    }
  });
}

// A link or a bookmark may lead to the method that takes a form.
TEST_F(WebServerTest, NothingIsIncompleteWhereNothingWasSent) {
  std::ofstream(TestHomeFolder() + "/look.txt")
      << "If (WebIncomplete=\"\")\nSend HTML text(\"whole\")\nEnd if\n";
  const std::string more = "method \"Look\" from look.txt\nmethod 3 from look.txt\n";
  Serve(ServerProcess(Sample(more)), [&](pid_t) {
    std::ofstream(WebFolder() + "/tags.shtml") << "whole<!--ZvVAR WebIncomplete-->";
    for (const char* url :
         {"/ZvACTION/Look", "/ZvACTION/Look?vName=Ann", "/ZvCGI/look", "/look", "/tags.shtml"})
      EXPECT_EQ(Get(fPort, url).body, "whole") << url;
  });
}

TEST_F(WebServerTest, WhatIsCutIsIncomplete) {
  std::ofstream(TestHomeFolder() + "/look.txt") << "Send HTML text(vShort+\", \"+WebIncomplete)\n";
  const std::string text = Sample("method \"Look\" from look.txt\n");
  std::ofstream(TestHomeFolder() + "/methods/compiler-web.txt", std::ios::app)
      << "\nDeclare string(5;vShort)\n";
  Serve(ServerProcess(text), [&](pid_t) {
    EXPECT_EQ(Post(fPort, "/ZvACTION/Look", "vShort=Riverside").body, "River, vShort");
    EXPECT_EQ(Post(fPort, "/ZvACTION/Look", "vShort=River").body, "River, ");
  });
}

TEST_F(WebServerTest, BrowsersGetHeadersInTheirCharacters) {
  std::ofstream(TestHomeFolder() + "/look.txt")
      << "Declare text array($names;1)\nDeclare text array($values;1)\n$names{1}:=\"Set-Cookie\"\n"
         "$values{1}:=\"who=Zo\xC3\xAB\"\nSet HTTP header($names;$values)\n"
         "Send HTML text(\"ok\")\n";
  Serve(ServerProcess(Sample("method \"Look\" from look.txt\n")), [&](pid_t) {
    EXPECT_EQ(Get(fPort, "/ZvACTION/Look").Field("Set-Cookie"), "who=Zo\xC3\xAB");
  });
}

// Texts are too short for some pages.
TEST_F(WebServerTest, PagesInBlobsKeepTheirLetters) {
  std::ofstream(TestHomeFolder() + "/own.txt") << "Text to BLOB(\"Zo\xC3\xAB \";vPage;3)\n"
                                                  "Text to BLOB(\"\xC3\xA9\";vPage;3;*)\n"
                                                  "Send HTML BLOB(vPage;Subtext($1;2))\n";
  std::ofstream(TestHomeFolder() + "/sent.txt")
      << "Declare BLOB(vPage)\nGet HTTP body(vPage)\nSend HTML BLOB(vPage;\"sent.html\")\n";
  Serve(ServerProcess(Sample("method \"Own\" from own.txt\nmethod \"Sent\" from sent.txt\n")),
        [&](pid_t) {
          EXPECT_EQ(Get(fPort, "/ZvACTION/Own/text/html").body, "Zo\xEB \xE9");
          EXPECT_EQ(Get(fPort, "/ZvACTION/Own/text/xml").body, "Zo\xC3\xAB \xC3\xA9");
          EXPECT_EQ(Post(fPort, "/ZvACTION/Sent", "Zo\xC3\xAB").body, "Zo\xEB") << "UTF-8";
        });
}

TEST_F(WebServerTest, LetsInWhoHasAPassword) {
  std::ofstream(TestHomeFolder() + "/shared.txt")
      << "If (Undefined(<>vShared))\nSend HTML text(\"untouched\")\nEnd if\n";
  std::string text = Sample(
      "method \"Shared\" from shared.txt\nuser 3 \"Ann\" password \"pear\"\nuser 4 \"Zo\xC3\xAB\" "
      "password \"K\xC3\xA4se\"\n"
      "resource 'dusr' -1 hex 00000002\n"
      "resource 'wpas' -101 hex 00000001\nresource 'wpas' -102 hex 00000001\n");
  constexpr std::string_view kDesigner = "user 1 \"Designer\"";
  text.insert(text.find(kDesigner) + kDesigner.size(), " password \"secret\"");
  const auto request = [&](std::string_view login, const std::string& method = "WebFirm/7") {
    return "GET /ZvACTION/" + method + " HTTP/1.1\r\nAuthorization: Basic " + EncodeBase64(login) +
           "\r\n\r\n";
  };
  const auto ask = [&](std::string_view login, const std::string& method = "WebFirm/7") {
    return ReadReply(Exchange(fPort, request(login, method)));
  };
  Serve(ServerProcess(text), [&](pid_t) {
    EXPECT_EQ(Post(fPort, "/ZvACTION/WebFirm/7", "%3C%3EvShared=x").status, 401);
    EXPECT_EQ(ask("Ann:pear", "Shared").body, "untouched");
    const WebReply refused = Get(fPort, "/ZvACTION/WebFirm/7");
    EXPECT_EQ(refused.status, 401);
    EXPECT_TRUE(refused.Field("WWW-Authenticate").starts_with("Basic realm="));
    std::ofstream(WebFolder() + "/phone.shtml") << "<!--ZvVAR PhoneOf(\"Firm 007\")-->";
    EXPECT_EQ(Get(fPort, "/phone.shtml").status, 401) << "pages call methods, too";
    EXPECT_EQ(ask("Ann:pear").status, 200);
    EXPECT_EQ(ask("@:pear").status, 401);
    int status = 200;  // until the second question comes in time
    for (const Patience patience; status == 200 && patience.Lasts();
         status = ask("Ann:pear").status)
      EXPECT_EQ(ask("Ann:apple").status, 401);
    EXPECT_EQ(status, 401) << "who guesses has to wait";
    EXPECT_EQ(ask("Zo\xC3\xAB:K\xC3\xA4se").status, 200) << "others at the address haven't";
    const SilentVisitor elsewhere(fPort, {}, 2);
    EXPECT_EQ(ReadReply(ExchangeOver(elsewhere.Socket(), request("Ann:pear"))).status, 200)
        << "nor has the user himself";
    for (const Patience patience; status == 401 && patience.Lasts();
         status = ask("Ann:pear").status)
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
    EXPECT_EQ(status, 200);
    EXPECT_EQ(Get(fPort, "/ZvSTATS").status, 401);
    EXPECT_EQ(Get(fPort, "/style.css").status, 200);
  });
}

// Where an ordinary user has started the web server, the database takes its time for each guess.
TEST_F(WebServerTest, GuessersKeepOnlyAFewProcessesBusy) {
  std::string text = Sample(
      "user 3 \"Ann\" password \"pear\"\nuser 4 \"Bob\" password \"plum\"\nuser 5 \"Publisher\"\n"
      "user 6 \"Cid\" password \"fig\"\n"
      "resource 'dusr' -1 hex 00000005\nresource 'wprs' -103 hex 00000014\n"
      "resource 'wpas' -101 hex 00000001\nresource 'wpas' -102 hex 00000001\n");
  constexpr std::string_view kDesigner = "user 1 \"Designer\"";
  text.insert(text.find(kDesigner) + kDesigner.size(), " password \"secret\"");
  const auto request = [&](std::string_view login) {
    return "GET /ZvACTION/WebFirm/7 HTTP/1.1\r\nAuthorization: Basic " + EncodeBase64(login) +
           "\r\n\r\n";
  };
  Serve(ServerProcess(text), [&](pid_t) {
    EXPECT_EQ(ReadReply(Exchange(fPort, request("Ann:pear"))).status, 200);
    std::vector<SilentVisitor> guessers;
    for (uint8_t computer = 10; computer < 40; ++computer)
      for (const char* login : {"Bob:apple", "Cid:apple", "Ann:apple"})
        guessers.emplace_back(fPort, request(login), computer);
    for (int i = 0; i < 5; ++i)
      EXPECT_EQ(ReadReply(Exchange(fPort, request("Ann:pear"))).status, 200);
  });
}

// Also as one who has a password, which the program doesn't know.
TEST_F(WebServerTest, VisitorsWorkAsTheUserThatTheSettingsName) {
  std::ofstream(TestHomeFolder() + "/who.txt") << "Send HTML text(Current user)\n";
  std::string text = Sample(
      "method \"Who\" from who.txt\nuser 3 \"Ann\" password \"pear\"\n"
      "resource 'dusr' -1 hex 00000002\nresource 'wgen' -101 hex 00000003\n");
  constexpr std::string_view kDesigner = "user 1 \"Designer\"";
  text.insert(text.find(kDesigner) + kDesigner.size(), " password \"secret\"");
  Serve(ServerProcess(text), [&](pid_t) {
    EXPECT_EQ(Get(fPort, "/ZvACTION/Who").body, "Ann");
    EXPECT_EQ(Get(fPort, Get(fPort, "/ZvMETHOD/Who").Field("Location")).body, "Ann");
  });
}

TEST_F(WebServerTest, VisitorsLoseTheRightsOfADesignerWhoHasLeft) {
  const std::string left = TestHomeFolder() + "/left.txt";
  const auto write = [](const char* name, const std::string& text) {
    std::ofstream(TestHomeFolder() + "/" + name) << text;
  };
  write("who.txt", "Send HTML text(Current user+\".\")\n<>seen:=1\n");
  write("start.txt",
        "<>seen:=0\nChange user(\"Designer\";\"secret\")\n"
        "$leaves:=New process(\"Leaves\";0;\"Leaves\")\n");
  write("leaves.txt",
        "While (<>seen=0)\nDelay process(Current process;1)\nEnd while\n"
        "Change user(\"Ann\";\"pear\")\n$left:=Create document(\"" +
            left + "\")\n");
  std::string text = Sample(
      "method 1 from start.txt\nmethod \"Who\" from who.txt\nmethod \"Leaves\" from leaves.txt\n"
      "user 3 \"Ann\" password \"pear\"\n"
      "resource 'dusr' -1 hex 00000002\nresource 'wgen' -101 hex 00000001\n");
  constexpr std::string_view kDesigner = "user 1 \"Designer\"";
  text.insert(text.find(kDesigner) + kDesigner.size(), " password \"secret\"");
  Serve(ServerProcess(text), [&](pid_t) {
    EXPECT_EQ(Get(fPort, "/ZvACTION/Who").body, "Designer.");
    for (const Patience patience; !std::filesystem::exists(left) && patience.Lasts();)
      Patience::Rest();
    EXPECT_EQ(Get(fPort, "/ZvACTION/Who").body, ".");
    EXPECT_EQ(Get(fPort, Get(fPort, "/ZvMETHOD/Who").Field("Location")).body, ".");
  });
}

TEST_F(WebServerTest, VisitorsWorkAtOnceAsTheUserWhoIsChosenForThem) {
  const auto write = [](const char* name, const std::string& text) {
    std::ofstream(TestHomeFolder() + "/" + name) << text;
  };
  write("who.txt", "Send HTML text(Current user+\".\")\n<>seen:=1\n");
  write("start.txt", "<>seen:=0\n$asks:=New process(\"Asks\";0;\"Asks\")\n");
  write("asks.txt",
        "While (<>seen=0)\nDelay process(Current process;1)\nEnd while\nOpen preferences(\"\")\n");
  const ServerProcess server(
      Sample("method 1 from start.txt\nmethod \"Who\" from who.txt\nmethod \"Asks\" from asks.txt\n"
             "user 3 \"Ann\"\nresource 'wasw' -101 hex 00000001\n"));
  constexpr char kScript[] = R"(
    wait "Companies"
    tree started.txt
    wait "Preferences"
    click obj "ftab" "Connections"
    click obj "ftab" "Web"
    click obj "WebGenUser"
    popup "Ann"
    click obj "bOK"
    gone "Preferences"
    tree chosen.txt
  )";
  const auto hasCome = [](const char* file) { return std::filesystem::exists(ScriptFile(file)); };
  for (const char* file : {"started.txt", "chosen.txt"}) std::filesystem::remove(ScriptFile(file));
  ExpectCleanRun(RunClientWhile(
      server, kScript, [=] { return hasCome("started.txt"); },
      [=, this](pid_t) {
        EXPECT_EQ(Get(fPort, "/ZvACTION/Who").body, ".");
        for (const Patience patience; !hasCome("chosen.txt") && patience.Lasts();) Patience::Rest();
        EXPECT_EQ(Get(fPort, "/ZvACTION/Who").body, "Ann.");
      }));
}

TEST_F(WebServerTest, AsksTheMethodsOfTheDatabase) {
  std::ofstream(TestHomeFolder() + "/connection.txt")
      << "If ($1=\"/hello?a=b\")\nSend HTML text($5+\" from \"+$3)\nEnd if\nvCaller:=$5\n"
         "If ($1=\"/one.php\")\nSet environment variable(\"OWN\";\"own\")\nEnd if\n"
         "If (Position(\".php\";$1)>0)\nSet CGI program(\"cgi-bin/reads\";\"\")\nEnd if\n";
  std::ofstream(TestHomeFolder() + "/authentication.txt")
      << "$0:=($5=\"Ann\") & ($6=\"pear\") & ($1#\"/no\")\nvLogin:=$5\n";
  std::ofstream(TestHomeFolder() + "/who.txt") << "Send HTML text(vLogin+\" \"+vCaller)\n";
  const auto ask = [&](std::string_view url, std::string_view login) {
    return ReadReply(Exchange(fPort, "GET " + std::string(url) +
                                         " HTTP/1.1\r\nAuthorization: Basic " +
                                         EncodeBase64(login) + "\r\n\r\n"));
  };
  const ServerProcess server(
      Sample("method 3 from connection.txt\nmethod 4 from authentication.txt\n"
             "method \"Who\" from who.txt\nresource 'wpas' -102 hex 00000001\n"));
  std::filesystem::create_directory(WebFolder() + "/cgi-bin");
  const std::string program = WebFolder() + "/cgi-bin/reads";
  std::ofstream(program) << "#!/bin/sh\necho A: b\necho\necho \"$OWN\"\ncat \"$1\"\n";
  std::filesystem::permissions(program, std::filesystem::perms::owner_all);
  for (const char* page : {"one", "two"}) std::ofstream(WebFolder() + "/" + page + ".php") << page;
  Serve(server, [&](pid_t) {
    EXPECT_EQ(ask("/hello?a=b", "Ann:pear").body, "Ann from 127.0.0.1");
    EXPECT_EQ(ask("/hello?a=b", "Ann:apple").status, 401);
    EXPECT_EQ(ask("/no", "Ann:pear").status, 401);
    for (const char* pattern : {"Ann:@", "Ann:p@r", "@:pear", "A@:pear"})
      EXPECT_EQ(ask("/hello?a=b", pattern).status, 401) << pattern;
    EXPECT_EQ(ask("/other", "Ann:pear").status, 404);
    EXPECT_EQ(Get(fPort, "/ZvACTION/WebFirm/7").status, 401);
    EXPECT_EQ(ask("/ZvACTION/WebFirm/7", "Ann:pear").status, 200);
    // Who he is, is known in his session, too.
    const WebReply session = ask("/ZvMETHOD/Who", "Ann:pear");
    EXPECT_EQ(ask(session.Field("Location"), "Ann:pear").body, "Ann Ann");
    EXPECT_EQ(Get(fPort, session.Field("Location")).status, 401) << "whoever has got the address";
    // Pages of other languages go through the program that the method names.
    EXPECT_EQ(ask("/one.php", "Ann:pear").body, "own\none");
    EXPECT_EQ(ask("/two.php", "Ann:pear").body, "\ntwo");
  });
}

TEST_F(WebServerTest, AnswersWithoutTheDatabaseServer) {
  ServerProcess server(Sample());
  Play(server, [&](pid_t) {
    EXPECT_EQ(Get(fPort, "/").status, 200);
    server.Kill();
    for (int i = 0; i < 3; ++i) EXPECT_EQ(Get(fPort, "/").status, 503);
    EXPECT_EQ(Get(fPort, "/style.css").status, 200);
  });
}

TEST_F(WebServerTest, PublishesTheDatabaseAgainThatWasLost) {
  std::ofstream(TestHomeFolder() + "/page.txt") << "Send HTML text(\"firms\")\n";
  ServerProcess server(
      Sample("method \"Page\" from page.txt\nresource 'wasw' -101 hex 00000001\n"));
  const auto has = [](const char* file) { return std::filesystem::exists(ScriptFile(file)); };
  const auto visit = [&](pid_t) {
    EXPECT_EQ(Get(fPort, "/ZvACTION/Page").body, "firms");
    server.Kill();
    server.Restart();
    // Steady visits don't keep the message away.
    for (const Patience patience; !has("again.txt") && patience.Lasts(); Patience::Rest())
      Get(fPort, "/ZvACTION/Page");
    EXPECT_EQ(Get(fPort, "/ZvACTION/Page").body, "firms");
  };
  ExpectCleanRun(RunClientWhile(
      server, R"(
    wait "Companies: 120 of 120"
    tree open.txt
    patience 60
    wait obj "bretry"
    click obj "bretry"
    idle 5
    wait "Companies: 120 of 120"
    tree again.txt
  )",
      [&] { return has("open.txt"); }, visit));
}

// An error method may let the visitor's go on, which then has found nothing.
TEST_F(WebServerTest, SaysThatTheDatabaseWasLostMeanwhile) {
  const auto write = [](const std::string& name, const std::string& text) {
    std::ofstream(TestHomeFolder() + "/" + name) << text;
  };
  write("lose.txt",
        "Set error method(\"NoteLost\")\nvLost:=0\n<>isAsking:=1\n"
        "While (vLost=0)\n$count:=Records in table([Companies])\nEnd while\n");
  write("note-lost.txt", "vLost:=1\n");
  write("asks.txt",
        "Declare longint(<>isAsking)\nSend HTML text(Number to text(<>isAsking))\n<>isAsking:=0\n");
  write("page.txt", "LoseServer\nSend HTML text(\"0 firms\")\n");
  write("data.txt", "Send HTTP data(\"firms;\")\nLoseServer\nSend HTTP data(\"0\")\n");
  write("total.txt", "Declare longint($0)\nLoseServer\n$0:=0\n");
  write("authentication.txt", "If ($1=\"/login\")\nLoseServer\n$0:=False\nEnd if\n");
  ServerProcess server(
      Sample("method 4 from authentication.txt\nresource 'wpas' -102 hex 00000001\n"
             "method \"LoseServer\" from lose.txt\nmethod \"NoteLost\" from note-lost.txt\n"
             "method \"Asks\" from asks.txt\nmethod \"Page\" from page.txt\n"
             "method \"Data\" from data.txt\nmethod \"Total\" service from total.txt\n"));
  const std::string envelope =
      "<s:Envelope xmlns:s='http://schemas.xmlsoap.org/soap/envelope/'><s:Body>"
      "<m:Total xmlns:m='urn:x'/></s:Body></s:Envelope>";
  Play(server, [&](pid_t) {
    for (const char* url : {"/ZvACTION/Page", "/ZvACTION/Data", "/ZvSOAP/RPC", "/login"}) {
      auto reply = std::async(std::launch::async, [&] { return Post(fPort, url, envelope); });
      for (const Patience patience; Get(fPort, "/ZvACTION/Asks").body != "1" && patience.Lasts();)
        Patience::Rest();
      server.Kill();
      const WebReply got = reply.get();
      EXPECT_EQ(got.status, 503) << url << got.body;
      server.Restart();
    }
  });
}

// Another one at its place doesn't know who has logged in at the screen.
TEST_F(WebServerTest, FindsNoPageMissingBecauseTheServerRefusesIt) {
  std::string text = Sample("resource 'dusr' -1 hex 00000002\n");
  constexpr std::string_view kDesigner = "user 1 \"Designer\"";
  text.insert(text.find(kDesigner) + kDesigner.size(), " password \"secret\"");
  ServerProcess server(text);
  Play(server, [&](pid_t) {
    EXPECT_EQ(Get(fPort, "/ZvACTION/WebFirm/7").status, 200);
    server.Kill();
    server.Restart();
    for (int i = 0; i < 3; ++i) EXPECT_EQ(Get(fPort, "/ZvACTION/WebFirm/7").status, 503);
  });
}

TEST_F(WebServerTest, ListensWhereThePreferencesSay) {
  const ServerProcess server(Sample());
  fPort = FreePort();
  ExpectCleanRun(Play(
      server, [&](pid_t) { EXPECT_EQ(Get(fPort, "/style.css").status, 200); },
      "wait \"Companies\"\nkey cmd+,\nwait \"Preferences\"\nclick obj \"ftab\" "
      "\"Connections\"\nclick obj \"ftab\" \"Web\"\n"
      "click obj \"TCPport\"\nkey cmd+a\ntype \"" +
          std::to_string(fPort) +
          "\"\npng preferences.png\nclick obj \"bOK\"\ngone \"Preferences\"\n"));
}

// Whoever only looks at the preferences changes nothing for visitors.
TEST_F(WebServerTest, HasTheHomePageThatAMethodHasChosen) {
  std::ofstream(TestHomeFolder() + "/shop.txt") << "Set home page(\"style.css\")\n";
  const ServerProcess server(Sample("method \"AShop\" from shop.txt\n"));
  ExpectCleanRun(Play(
      server,
      [&](pid_t) { EXPECT_EQ(Get(fPort, "/").body, ReadTestFile(WebFolder() + "/style.css")); }, {},
      ExecuteMethod("AShop") +
          "key cmd+,\nwait \"Preferences\"\nkey escape\ngone \"Preferences\"\n"));
}

// The list that another client changes counts here, too.
TEST_F(WebServerTest, LetsInThoseOnTheList) {
  const ServerProcess server(Sample());
  Serve(server, [&](pid_t) {
    EXPECT_EQ(Get(fPort, "/style.css").status, 200);
    ExpectCleanRun(server, R"(
      wait "Companies"
      key cmd+,
      wait "Preferences"
      click obj "ftab" "Connections"
      click obj "ftab" "Addresses"
      click obj "AllowDenyNew"
      type "10.9.8.7"
      click obj "bOK"
      gone "Preferences"
      key cmd+q
    )");
    int status = 200;
    for (const Patience patience; status == 200 && patience.Lasts();) {
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
      status = Get(fPort, "/style.css").status;
    }
    EXPECT_EQ(status, 403);
  });
}

TEST_F(WebServerTest, SaysThatItsPortIsTaken) {
  const ScriptedServer other;
  fPort = other.Port();
  const ClientRun run =
      RunClient(ServerProcess(Sample()),
                "wait \"Companies\"\nmenu 1703 6\nidle 30\ntree tree.txt\nkey cmd+q\n");
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(run.errors, "The web server's port is in use by another program.\n");
  EXPECT_NE(ReadScriptFile("tree.txt").find("Start Web Server"), std::string::npos);
}

TEST_F(WebServerTest, ShowsPicturesOfRecords) {
  std::string text = Sample("method \"Show\" from show.txt\n");
  text.insert(text.find("\nform 1"),
              "\ntable 7 \"Photos\"\n  field 1 \"ID\" longint\n  field 2 \"Photo\" picture\n");
  // A black square of 20 by 20 points.
  constexpr char kPicture[] =
      "\0\0\0\0\0\0\0\x14\0\x14\0\x11\2\xFF\x0C\0\xFF\xFE\0\0\0\x48\0\0\0\x48\0\0\0\0\0\0\0\x14\0"
      "\x14\0\0\0\0"
      "\0\1\0\x0A\0\0\0\0\0\x14\0\x14\0\x31\0\0\0\0\0\x14\0\x14\0\xFF";
  std::ofstream(TestHomeFolder() + "/show.txt")
      << "Declare BLOB(bPhoto)\nDeclare picture(vPhoto)\nText to BLOB(\""
      << EncodeBase64({kPicture, sizeof kPicture - 1})
      << "\";bPhoto;3)\nDecode Base64(bPhoto)\nClear clipboard\nAdd to clipboard(\"PICT\";bPhoto)\n"
         "Picture from clipboard(vPhoto)\nCreate record([Photos])\n[Photos]Photo:=vPhoto\n"
         "Save record([Photos])\nSend HTML text(\"<!--ZvVAR [Photos]Photo-->\")\n";
  Serve(ServerProcess(text), [&](pid_t) {
    const std::string tag = Get(fPort, "/ZvACTION/Show").body;
    const size_t start = tag.find("/ZvImgField/7.2.");
    ASSERT_NE(start, tag.npos) << tag;
    const std::string address = tag.substr(start, tag.find('"', start) - start);
    const WebReply picture = Get(fPort, address);
    EXPECT_EQ(picture.Field("Content-Type"), "image/jpeg");
    EXPECT_TRUE(picture.body.starts_with("\xFF\xD8\xFF")) << picture.status;
    const std::string session = Get(fPort, "/ZvMETHOD/Show").Field("Location");
    const std::string page = Get(fPort, session).body;
    const size_t link = std::min(page.find('"') + 1, page.size());
    EXPECT_EQ(Get(fPort, page.substr(link, page.find('"', link) - link)).body, picture.body)
        << page;
    // Pages name a picture of the library by its number, also after a designer has changed it.
    const WebReply logo = Get(fPort, "/Zvimg/Zvstatic/128");
    EXPECT_TRUE(logo.body.starts_with("\xFF\xD8\xFF")) << logo.status;
    EXPECT_EQ(logo.Field("Expires"), "");
    for (const char* none :
         {"7.1.0-1", "7.2.99-1", "8.1.0-1", "7.2.0", "-1.2.3-4", "7.2.99999999999-1"})
      EXPECT_EQ(Get(fPort, std::string("/ZvImgField/") + none).status, 404) << none;
  });
}

TEST_F(WebServerTest, RunsProgramsOfTheWebFolder) {
  const ServerProcess server(Sample());
  std::filesystem::create_directory(WebFolder() + "/cgi-bin");
  const std::string program = WebFolder() + "/cgi-bin/prog";
  std::ofstream(program)
      << "#!/bin/sh\n"
         "echo 'Status: 201'\n"
         "echo 'Content-Type: text/plain'\n"
         "echo\n"
         "echo \"$PATH_INFO|$QUERY_STRING|$HTTP_X_MY_NAME|$HTTP_PROXY|$FORMVAR_LAST_NAME\"\n"
         "cat\n";
  std::filesystem::permissions(program, std::filesystem::perms::owner_all);
  // Has answered, goes on and reads nothing.
  const std::string hasty = WebFolder() + "/cgi-bin/hasty";
  std::ofstream(hasty) << "#!/bin/sh\necho 'A: b'\necho\necho done\nexec sleep 20 >&- 2>&-\n";
  std::filesystem::permissions(hasty, std::filesystem::perms::owner_all);
  Serve(server, [&](pid_t) {
    EXPECT_EQ(Post(fPort, "/cgi-bin/hasty", std::string(300'000, 'x')).body, "done\n");
    const WebReply reply = ReadReply(Exchange(
        fPort, "GET /cgi-bin/prog/a/b?x=%26 HTTP/1.1\r\nX-My-Name: me\r\nProxy: no\r\n\r\n"));
    EXPECT_EQ(reply.status, 201);
    EXPECT_EQ(reply.Field("Content-Type"), "text/plain");
    EXPECT_EQ(reply.body, "/a/b|x=%26|me||\n");
    EXPECT_EQ(Post(fPort, "/cgi-bin/prog", "last.name=Smith").body, "||||Smith\nlast.name=Smith");
    EXPECT_EQ(Get(fPort, "/cgi-bin/prog/../a").status, 403);
    EXPECT_EQ(Get(fPort, "/cgi-bin/other").status, 404);
  });
}

// What visitors enter is a text, wherever a page or a method shows it, and so is what records hold.
TEST_F(WebServerTest, RunsNothingThatVisitorsEnter) {
  std::ofstream(TestHomeFolder() + "/trim.txt")
      << "While (Subtext(vName;1;1)=\" \")\nvName:=Subtext(vName;2)\nEnd while\n"
         "Send HTML text(\"<!--ZvVAR vName-->\")\n";
  // As nobody should write it.
  std::ofstream(TestHomeFolder() + "/greet.txt")
      << "If ($1#\"\")\nQuery([Companies];[Companies]ID;=;7)\n[Companies]Notes:=vName\n"
         "Save record([Companies])\nEnd if\nGet HTTP header($head)\n"
         "Query([Companies];[Companies]ID;=;7)\n"
         "Send HTML text($1+$head+Replace text([Companies]Notes;\"@\";\"\"))\n";
  std::ofstream(TestHomeFolder() + "/echo.txt")
      << "Declare BLOB(vFile)\nSet BLOB size(vFile;3;65)\nGet HTTP body(vFile)\n"
         "Send HTML BLOB(vFile;\"text/html\")\n";
  std::ofstream(TestHomeFolder() + "/plant.txt")
      << "Query([Companies];[Companies]ID;=;7)\n"
         "[Companies]Notes:=Character(1)+\"<!--ZvVAR 3+4-->\"\nSave record([Companies])\n"
         "vPart:=Character(1)+\"<b><!--ZvVAR 3+4--></b>\"\n"
         "Send HTML text(\"<!--ZvVAR vPart--><!--ZvVAR [Companies]Notes-->\")\n";
  std::ofstream(TestHomeFolder() + "/note.txt")
      << "Query([Companies];[Companies]ID;=;7)\nvPart:=[Companies]Notes\n"
         "Fields to arrays([Companies]Notes;aNotes)\n"
         "Send HTML text(\"<!--ZvVAR vPart--><!--ZvVAR aNotes{1}-->\")\n";
  const std::string tag = "&#60;!--ZvVAR 3+4--&#62;", sentTag = "&#8249;!--ZvVAR 3+4--&#62;";
  const ServerProcess server(
      Sample("method \"Trim\" from trim.txt\nmethod \"Plant\" from plant.txt\n"
             "method \"Note\" from note.txt\nmethod \"Greet\" from greet.txt\n"
             "method \"Echo\" from echo.txt\n"));
  Serve(server, [&](pid_t) {
    const std::string entered = "%01%3C!--ZvVAR+3%2B4--%3E";
    for (const std::string& value :
         {entered, "%EF%BB%BF" + entered + "%C3%A9", "x%01" + entered + "%E9"}) {
      const WebReply found = Post(fPort, "/ZvACTION/WebFind", "vSearch=" + value);
      EXPECT_NE(found.body.find(sentTag), std::string::npos) << found.body;
    }
    const std::string head = "Content-Type: multipart/form-data; boundary=XX\r\nContent-Length: ",
                      part =
                          "--XX\r\nContent-Disposition: form-data; name=\"vSearch\"\x01"
                          "<!--ZvVAR 3+4-->; filename=\"a\"\r\n\r\nb\r\n--XX--\r\n";
    const WebReply sent =
        ReadReply(Exchange(fPort, "POST /ZvACTION/WebFind HTTP/1.1\r\n" + head +
                                      std::to_string(part.size()) + "\r\n\r\n" + part));
    EXPECT_NE(sent.body.find("value=\"; filename"), std::string::npos) << sent.body;
    EXPECT_EQ(Post(fPort, "/ZvACTION/Trim", "vName=+" + entered).body, sentTag);

    const std::string shout = "<!--ZvVAR 123*1000-->", begin = "!--ZvVAR 123*1000--";
    const std::string greeted =
        Exchange(fPort,
                 "GET /ZvACTION/Greet/%3C!--ZvVAR%20123*1000--%3E?vName=%3C!-@-ZvVAR+123*1000--%3E "
                 "HTTP/1.1\r\nUser-Agent: " +
                     shout + "\r\n\r\n");
    EXPECT_EQ(Count(greeted, begin), 3) << greeted;
    for (const std::string& page : {greeted, Get(fPort, "/ZvACTION/Greet").body}) {
      EXPECT_NE(page.find(begin), std::string::npos) << page;
      EXPECT_EQ(page.find("123000"), std::string::npos) << page;
    }

    const std::string file = Post(fPort, "/ZvACTION/Echo", "<p>" + shout).body;
    EXPECT_EQ(file, "<p><!-- vVAR 123*1000-->");
    EXPECT_EQ(Get(fPort, "/ZvACTION/Echo").body, "") << "nothing of another one";

    EXPECT_EQ(Get(fPort, "/ZvACTION/Plant").body, "<b>7</b>\x01" + tag) << "a method may";
    EXPECT_NE(Get(fPort, "/ZvACTION/WebFirm/7").body.find(tag), std::string::npos);
    EXPECT_EQ(Get(fPort, "/ZvACTION/Note").body, "\x01" + tag + "\x01" + tag);
  });
}

// Nobody would answer them, and who sits at the publishing machine works on something else.
TEST_F(WebServerTest, ShowsNoFormsOfVisitorsOnItsOwnScreen) {
  const std::string form = "Form dialog([Companies];\"Entry\")\n";
  std::ofstream(TestHomeFolder() + "/dialog.txt") << form << "Send HTML text(Number to text(OK))\n";
  std::ofstream(TestHomeFolder() + "/shows.txt") << form;
  std::ofstream(TestHomeFolder() + "/starts.txt")
      << "$number:=New process(\"Shows\";0)\nDelay process(Current process;30)\n"
         "Send HTML text(\"started\")\n";
  const ServerProcess server(
      Sample("method \"Dialog\" from dialog.txt\nmethod \"Shows\" from shows.txt\n"
             "method \"Starts\" from starts.txt\n"));
  Serve(server, [&](pid_t) {
    EXPECT_EQ(Get(fPort, "/ZvACTION/Dialog").body, "0");
    EXPECT_EQ(Get(fPort, "/ZvACTION/Starts").body, "started");
  });
}

// What the table says goes out as it stands.
TEST_F(WebServerTest, RefusesWhatAttackersSend) {
  const std::string outside = TestHomeFolder() + "/secret.txt";
  std::ofstream(outside) << "secret";
  ServerProcess server(Sample());
  std::ofstream(WebFolder() + "/x.php") << "secret";
  std::ofstream(WebFolder() + "/._index.shtml") << "secret";
  std::filesystem::create_directory(WebFolder() + "/CGI-Bin");
  std::ofstream(WebFolder() + "/CGI-Bin/x.sh") << "secret";
  std::filesystem::create_symlink(outside, WebFolder() + "/link.txt");
  std::filesystem::create_directory_symlink(TestHomeFolder(), WebFolder() + "/folder");

  const struct {
    std::string request;
    int status;
  } cases[] = {
      {"GET /../secret.txt HTTP/1.1\r\n\r\n", 404},
      {"GET /%2e%2e/secret.txt HTTP/1.1\r\n\r\n", 404},
      {"GET /__/secret.txt HTTP/1.1\r\n\r\n", 404},
      {"GET /a/../../secret.txt HTTP/1.1\r\n\r\n", 404},
      {"GET /style.css%00.txt HTTP/1.1\r\n\r\n", 400},
      {"GET /:style.css HTTP/1.1\r\n\r\n", 404},
      {"GET //ContactsWeb/style.css HTTP/1.1\r\n\r\n", 404},
      {"GET /ZvBin/_ContactsWeb/style.css HTTP/1.1\r\n\r\n", 404},
      {"GET /ZvBin/style.css HTTP/1.1\r\n\r\n", 200},
      {"GET /ZvBin/index.shtml HTTP/1.1\r\n\r\n", 404},
      {"GET /._index.shtml HTTP/1.1\r\n\r\n", 404},
      {"GET /link.txt HTTP/1.1\r\n\r\n", 404},
      {"GET /folder/secret.txt HTTP/1.1\r\n\r\n", 404},
      {"GET /x.php HTTP/1.1\r\n\r\n", 404},
      {"GET /ZvBin/x.php HTTP/1.1\r\n\r\n", 404},
      {"GET /ZvBin/cgi-bin/x.sh HTTP/1.1\r\n\r\n", 404},
      {"GET /CGI-Bin/x.sh HTTP/1.1\r\n\r\n", 404},
      {"GET /ZvACTION/Report HTTP/1.1\r\n\r\n", 404},
      {"GET /ZvACTION/@ HTTP/1.1\r\n\r\n", 404},

      {"GET / HTTP/1.1\r\nContent-Length : 4\r\n\r\n", 400},
      {"GET / HTTP/1.1\r\nA: b\r\n c\r\n\r\n", 400},
      {"GET / HTTP/1.1\nA: b\n\n", 400},
      {"GET /\x01 HTTP/1.1\r\n\r\n", 400},
      {"GET / HTTP/1.1\r\nA: " + std::string(66000, 'a') + "\r\n\r\n", 400},
      {"POST / HTTP/1.1\r\nContent-Length: 1\r\nContent-Length: 1\r\n\r\na", 400},
      {"POST / HTTP/1.1\r\nContent-Length: 1\r\nTransfer-Encoding: chunked\r\n\r\na", 400},
      {"POST / HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n1\r\na\r\n0\r\n\r\n", 411},
      {"POST / HTTP/1.1\r\nContent-Length: 2000\r\n\r\n", 413},
  };
  const std::string before = ReadTestFile(outside);
  Serve(ServerProcess(Sample("resource 'rmax' -101 hex 000003E8\n")), [&](pid_t) {
    for (const auto& test : cases) {
      const WebReply reply = ReadReply(Exchange(fPort, test.request));
      EXPECT_EQ(reply.status, test.status) << test.request.substr(0, 80);
      EXPECT_EQ(reply.body.find("secret"), std::string::npos) << test.request;
    }
    // One that breaks off runs nothing.
    Exchange(fPort, "POST /ZvACTION/WebAddPerson/1 HTTP/1.1\r\nContent-Length: 50\r\n\r\nvName=x",
             1);
    EXPECT_EQ(Count(Get(fPort, "/ZvACTION/WebFirm/1").body, "<li>"), 2);
  });
}

// What somebody reads at this machine may come from anywhere, and must not work here in his name.
TEST_F(WebServerTest, ServesThisMachineAloneWhenItIsToldTo) {
  const struct {
    std::string request;
    int status;
  } cases[] = {
      {"GET / HTTP/1.1\r\nHost: localhost:8080", 200},
      {"GET / HTTP/1.1\r\nHost: evil.example:8080", 403},
      {"GET /style.css HTTP/1.1\r\nHost: 127.0.0.1.evil.example", 403},
      {"GET /style.css HTTP/1.1\r\nHost: evil_host.example", 403},
      {"GET /ZvACTION/WebFirm/7 HTTP/1.1\r\nHost: localhost\r\nSec-Fetch-Site: cross-site\r\n"
       "Sec-Fetch-Mode: no-cors",
       403},
      {"GET /ZvACTION/WebFirm/7 HTTP/1.1\r\nHost: localhost\r\nSec-Fetch-Site: cross-site\r\n"
       "Sec-Fetch-Mode: navigate\r\nSec-Fetch-User: ?1",
       200},
      {"POST /ZvACTION/WebAddPerson/7 HTTP/1.1\r\nHost: localhost\r\nSec-Fetch-Site: cross-site\r\n"
       "Sec-Fetch-Mode: navigate\r\nSec-Fetch-User: ?1\r\nContent-Length: 7",
       403},
      {"POST /ZvACTION/WebAddPerson/7 HTTP/1.1\r\nHost: localhost\r\nSec-Fetch-Site: "
       "same-origin\r\n"
       "Content-Length: 7",
       302},
      {"POST /ZvACTION/WebAddPerson/7 HTTP/1.1\r\nHost: localhost\r\nAuthorization: Basic QTpi\r\n"
       "Origin: http://evil.example\r\nContent-Length: 7",
       403},
      {"POST /ZvACTION/WebAddPerson/7 HTTP/1.1\r\nHost: localhost\r\nAuthorization: Basic QTpi\r\n"
       "Origin: http://localhost\r\nContent-Length: 7",
       302},
  };
  Serve(ServerProcess(Sample()), [&](pid_t) {
    for (const auto& [request, status] : cases)
      EXPECT_EQ(ReadReply(Exchange(fPort, request + "\r\n\r\nvName=x")).status, status) << request;
  });
}

// Who sees a part takes it for all.
TEST_F(WebServerTest, SaysWhereRecordsAreMissing) {
  std::ofstream(TestHomeFolder() + "/mark.txt") << "$0:=\"+\"\n";
  const ServerProcess server(Sample("method \"Mark\" from mark.txt\n"));
  // The record's values come together, unless a method may want more of it.
  const struct {
    const char *refused, *row;
  } cases[] = {{"183 -10605", "<!--ZvVAR [Companies]Name-->"},
               {"91 -10605", "<!--ZvVAR [Companies]Name-->"},
               {"2 -10605 40", "<!--ZvSCRIPT/Mark-->"}};
  const ClientRun run = Play(server, [&](pid_t) {
    for (const auto& [refused, row] : cases) {
      std::ofstream(WebFolder() + "/loop.shtml")
          << "<!--ZvSCRIPT/WebFind/list--><!--ZvLOOP [Companies]-->" << row
          << "<!--ZvENDLOOP-->.<!--ZvVAR 3+4-->";
      server.Refuse(refused);
      const std::string page = Get(fPort, "/loop.shtml").body;
      EXPECT_TRUE(
          page.ends_with("ZvLOOP [Companies]--&gt; : The server can't read or write its data..7"))
          << refused << page;
      server.Refuse("");
    }
  });
  EXPECT_EQ(run.status, 0);
  EXPECT_NE(run.errors.find("/loop.shtml"), std::string::npos) << run.errors;
}

TEST_F(WebServerTest, SilentVisitorsKeepNobodyWaiting) {
  Serve(ServerProcess(Sample()), [&](pid_t) {
    std::vector<SilentVisitor> silent;
    for (int i = 0; i < 150; ++i) {
      silent.emplace_back(fPort, i % 2 ? "" : "G");
      silent.emplace_back(fPort, "POST / HTTP/1.1\r\nContent-Length: 100\r\n\r\na=");
    }
    EXPECT_EQ(ReadReply(Exchange(fPort, "GET /style.css HTTP/1.1\r\n\r\n")).status, 200);
    EXPECT_EQ(ReadReply(Exchange(fPort, "GET / HTTP/1.1\r\n\r\n")).status, 200);
  });
}

}  // namespace
}  // namespace zv
