#pragma once

#include <unistd.h>

#include <chrono>

namespace zv {

// Waits for something that surely comes, for as long as a busy machine may need:
//   for (const Patience patience; !HasCome() && patience.Lasts();) Patience::Rest();
class Patience {
 public:
  bool Lasts() const { return std::chrono::steady_clock::now() < fEnd; }
  static void Rest() { usleep(100); }

 private:
  const std::chrono::steady_clock::time_point fEnd =
      std::chrono::steady_clock::now() + std::chrono::seconds(60);
};

}  // namespace zv
