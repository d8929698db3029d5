// Guessing takes long: after each wrong password the next one for the same user from the same
// address is looked at later. Others at that address aren't held up.
#pragma once

#include <cstdint>
#include <map>
#include <utility>

namespace zv {

class WrongPasswords {
 public:
  using Guess = std::pair<uint32_t, int16_t>;  // where from, and for whom

  int32_t WaitOf(const Guess& guess) const;  // milliseconds; 0: the next one is looked at now
  void Note(const Guess& guess);
  void Forget(const Guess& guess) { fGuessers.erase(guess); }

 private:
  struct Guesser {
    int count = 0;
    uint64_t last = 0;  // nanoseconds
  };
  std::map<Guess, Guesser> fGuessers;
};

}  // namespace zv
