// Where the program spends its time, as the runtime explorer shows it.
#pragma once

#include <array>
#include <cstdint>

namespace zv {

enum ProfileCategory : uint8_t {
  kProfileScheduler,  // all that no other one takes
  kProfileProcess,
  kProfileSystem,  // waiting for events
  kProfileNetwork,
  kProfileDirectUpdate,
  kProfileToolBar,
  kProfileCategories
};
const char* ProfileCategoryName(ProfileCategory category);

// From here on time goes to the category, until ProfileEnter.
void ProfileLeave(ProfileCategory category);
void ProfileEnter();

class StProfile {
 public:
  explicit StProfile(ProfileCategory category) { ProfileLeave(category); }
  ~StProfile() { ProfileEnter(); }
  StProfile(const StProfile&) = delete;
  StProfile& operator=(const StProfile&) = delete;
};

struct ProfileCounts {
  std::array<uint32_t, kProfileCategories> calls{};
  std::array<uint64_t, kProfileCategories> microseconds{};
};
// Off at first: then nothing is measured.
void SetProfiling(bool on);
// Of the last three whole seconds.
const ProfileCounts& LastProfile();

}  // namespace zv
