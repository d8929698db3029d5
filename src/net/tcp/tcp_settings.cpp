/*
 * Carries options between a call and the fields of TcpSettings. Set copies texts out of the
 * caller's memory, so the caller need not keep them; Get answers in optionValue or writes to the
 * buffer it points to. Fewer options can be read than set.
 */
#include "net/tcp/tcp_settings.h"

#include "platform/base/types.h"
#include "toolbox/core/pstring.h"

namespace zv {
namespace {

constexpr uint16_t kIntervalsOfTimeout = 3;
constexpr size_t kLongestService = 31;

template <class Number>
Number Value(const NetworkCallBlock& call) {
  return static_cast<Number>(call.optionValue);
}

std::string Service(const void* text) {
  return text ? std::string(PView(static_cast<const uint8_t*>(text)).substr(0, kLongestService))
              : std::string();
}

// Here length counts pointers, not bytes, and each of them must lead to a C string.
std::vector<std::string> Texts(const NetworkCallBlock& call) {
  const auto* texts = static_cast<const char* const*>(call.data);
  return texts && call.length > 0 ? std::vector<std::string>(texts, texts + call.length)
                                  : std::vector<std::string>();
}

void GiveText(const std::string& text, NetworkCallBlock& call) {
  // The caller's buffer needs 32 bytes, one for the length and 31 for text. Without a buffer
  // nothing is written, and Get still answers true.
  if (auto* out = reinterpret_cast<uint8_t*>(call.optionValue))
    PBuffer(out, kLongestService + 1).Assign(text);
}

}  // namespace

bool TcpSettings::Set(const NetworkCallBlock& call) {
  switch (call.optionCode) {
    case "port"_4: port = Value<uint16_t>(call); return true;
    // Whole seconds only: a time-out of 100 is kept as 33 and read back as 99. A time-out of 1 or
    // 2 becomes 0, which means no signs of life.
    case "time"_4: keepAliveSeconds = Value<uint16_t>(call) / kIntervalsOfTimeout; return true;
    case "reco"_4: reconnects = call.optionValue != 0; return true;
    case "ndel"_4: sendsAtOnce = call.optionValue != 0; return true;
    case "brst"_4: broadcasts = call.optionValue != 0; return true;
    case "altp"_4: webPort = Value<uint16_t>(call); return true;
    case "sslp"_4: secureWebPort = Value<uint16_t>(call); return true;
    case "alta"_4: webAddress = Value<uint32_t>(call); return true;
    case "tpub"_4: publishedService = Service(call.data); return true;
    case "tsel"_4: searchedService = Service(call.data); return true;
    case "tfin"_4:
      // This text comes by optionValue, while the two before come by data.
      soughtService = Service(reinterpret_cast<const void*>(call.optionValue));
      return true;
    case "IPTa"_4: acceptPatterns = Texts(call); return true;
    // Both are accepted and change nothing.
    case "cryp"_4:
    case "noMe"_4: return true;
    default: return false;
  }
}

bool TcpSettings::Get(NetworkCallBlock& call) const {
  switch (call.optionCode) {
    case "port"_4: call.optionValue = port; return true;
    case "time"_4: call.optionValue = keepAliveSeconds * kIntervalsOfTimeout; return true;
    case "ndel"_4: call.optionValue = sendsAtOnce; return true;
    case "altp"_4: call.optionValue = webPort; return true;
    case "tpub"_4: GiveText(publishedService, call); return true;
    case "tsel"_4: GiveText(searchedService, call); return true;
    case "tfin"_4: GiveText(soughtService, call); return true;
    case "cryp"_4: return true;
    default: return false;
  }
}

}  // namespace zv
