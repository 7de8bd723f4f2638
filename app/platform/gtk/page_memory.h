// Watches the memory of the pages' processes. A component can ask for memory without end, and its page is
// then too busy to notice. So this ends its process before the machine stands still; the page is loaded
// again.
#pragma once

#include <cstdint>

namespace app {

// Runs on a thread of its own until the program ends.
void watch_page_memory();

// Ends all processes that use more than `limit` bytes. Returns the size of the largest one left.
uint64_t end_large_pages(uint64_t limit);

// Whether a page's process is stopped or watched by a debugger, so that it can't answer.
bool is_page_held();

}  // namespace app
