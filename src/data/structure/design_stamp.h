// How often the structure has changed, as the server keeps it for all clients.
#pragma once

namespace zv {

// After each change of tables, forms or methods: whoever keeps something that was made of them
// looks again when this has grown.
void IncrementDesignStamp();

}  // namespace zv
