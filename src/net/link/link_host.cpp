#include "net/link/link_host.h"

namespace zv {

LinkState& LinkHost::TheOnlyState() {
  static auto* state = new LinkState;  // never destroyed: the network ends before it
  return *state;
}

}  // namespace zv
