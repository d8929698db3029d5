#pragma once

namespace zv {

// Fetches the client that the server wants, and has a script put it in this one's place once the
// program has ended. Ends the program in every case.
void RunClientUpgrade();

}  // namespace zv
