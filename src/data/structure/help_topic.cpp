/*
 * Keeps a big-endian topic number in filler bytes of a form's entry.
 */
#include "data/structure/help_topic.h"

#include <cstring>

namespace zv {
namespace {

constexpr int16_t kSettingsVersion = 2004, kOlderVersion = 13877;

}  // namespace

int32_t GetHelpTopic(const FormRecord& entry) {
  be32 topic;
  static_assert(sizeof topic <= sizeof entry.filler3);
  std::memcpy(&topic, entry.filler3, sizeof topic);
  // Under another version the filler bytes don't count as a topic.
  return entry.version == kSettingsVersion || entry.version == kOlderVersion ? int32_t{topic} : 0;
}

void SetHelpTopic(FormRecord& entry, int32_t topic) {
  be32 stored;
  stored = topic;
  std::memcpy(entry.filler3, &stored, sizeof stored);
  // Without this version, GetHelpTopic would answer 0 despite the stored bytes.
  entry.version = kSettingsVersion;
}

}  // namespace zv
