/*
 * Counts the wrong passwords of each guesser, and derives from the count and the time of the last
 * one how long the next must wait.
 */
#include "net/protocol/wrong_passwords.h"

#include <algorithm>

#include "platform/base/clock.h"

namespace zv {

int32_t WrongPasswords::WaitOf(const Guess& guess) const {
  constexpr int kStep = 500, kMostSteps = 20;
  constexpr uint64_t kMillisecond = 1'000'000;
  const auto found = fGuessers.find(guess);
  if (found == fGuessers.end()) return 0;
  const auto passed = (UpTime() - found->second.last) / kMillisecond;
  // Three wrong ones make 1500 ms; from the twentieth on it stays at 10 seconds.
  const auto wait = uint64_t(kStep * std::min(found->second.count, kMostSteps));
  return passed < wait ? static_cast<int32_t>(wait - passed) : 0;
}

void WrongPasswords::Note(const Guess& guess) {
  constexpr size_t kMostGuessers = 10'000;
  Guesser& guesser = fGuessers[guess];
  ++guesser.count;
  guesser.last = UpTime();
  // The guesser who was noted longest ago goes, which keeps the map bounded.
  if (fGuessers.size() > kMostGuessers)
    fGuessers.erase(std::ranges::min_element(fGuessers, {},
                                             [](const auto& entry) { return entry.second.last; }));
}

}  // namespace zv
