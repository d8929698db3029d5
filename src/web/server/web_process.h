// What a process of the web server knows of the visitor that it serves, and sending to him.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files/file_types.h"
#include "toolbox/core/processes.h"
#include "web/server/web_context.h"

namespace zv {

struct WebVisitor {
  intptr_t connection = 0;  // 0: none
  int16_t component = 0;
  bool isSecure = false;
  uint32_t client = 0, server = 0;       // IPv4 addresses
  std::shared_ptr<VWebContext> request;  // its head
  bool isSound = false;                  // which could be read
  std::string surplus;                   // what came behind it
  bool hasSentAll = false;               // no body is to follow
};

// What a method has chosen as the reply, until it returns.
struct PendingReply {
  std::string file;  // of the web folder; empty: none
  bool hasText = false;
  std::string text, contentType;
  std::string location;  // to go to instead

  bool IsChosen() const { return hasText || !file.empty() || !location.empty(); }
};

// Of the page that shows a selection.
struct WebSelectionLayout {
  int32_t records = 20;  // on a page; 0: all
  int32_t links = 20;    // to other pages
  int16_t picture = 0;   // that opens a record; 0: the program's own
};

struct WebProcessState {
  WebVisitor visitor;
  std::shared_ptr<VWebContext> context;  // null: no request is in hand
  // Of sessions, whose visitor is another process's: takes what is sent. Answers as WebSendBytes.
  std::function<int32_t(std::string_view)> relay;
  PendingReply pending;
  WebSelectionLayout selectionLayout;
  bool makesFragments = false;  // a method has made the mark of page fragments

  FSRef folder;        // where the addresses of files begin
  PStr<255> homePage;  // of addresses that end with "/"
  bool replySent = false;
  bool needsAuthentication = false;
  std::optional<bool> isAccepted;  // whether the visitor was let in; none: nobody asked
  int16_t testedUser = 0;          // whose password the server is looking at; 0: nobody
  WebCredentials credentials;      // as methods see them: without a password that was tested
  int32_t sendResult = 0;          // of the last sending; after an error nothing more is sent

  bool mayUseLanguage = false;  // else it only sends files
  bool isPooled = false;        // one of the web server, see process_pool.h
  int16_t isIdle = 0;           // the listener clears this when a visitor has come
  bool isForgetting = false;    // the last visitor; it may have the next one already
  uint32_t idleSince = 0;       // ticks
};
inline PerProcess<WebProcessState> gWebProcess;

// The request that the running process serves; null: none.
inline VWebContext* CurrentWebContext() { return gWebProcess->context.get(); }
bool IsSecureWebConnection();
// False: what the process needs of the server can't be had. Without a connection of its own it
// would work on that of the user at the screen.
bool HasServer();

// 0 or an error of the network. Nothing is sent after an error, nor while the server stops.
int32_t WebSendBytes(std::string_view bytes);
void CloseWebConnection();

// How long browsers may keep what they got.
enum class WebCaching : uint8_t {
  kUntold,
  kForADay,
  kNever,
};

struct WebPage {
  std::string_view contentType;  // empty: as the method has set it, else not told
  WebCaching caching = WebCaching::kForADay;
  std::string_view body;
};
constexpr std::string_view kHtmlType = "text/html";  // sent with the set of characters

// The whole reply, with the status and the fields that the reply's head has already.
int32_t SendPage(const WebPage& page);
int32_t SendRedirect(std::string_view location);
int32_t SendStatus(int32_t status);  // a head alone

// What a method writes as it comes. The first piece may begin with the lines of a head.
int32_t WriteReplyData(std::string_view bytes, bool inChunks);
void FinishReply();

}  // namespace zv
