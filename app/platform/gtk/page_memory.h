// A component can ask for memory without an end, and its page is then too busy to notice. So pages' processes
// are measured from outside, and ended before the machine stands still: their pages come back.
#pragma once

#include <cstdint>

namespace app {

// On a thread of its own, as long as the program runs.
void watch_page_memory();

// Ends all that have more bytes. Gives how many the largest of the others has.
uint64_t end_large_pages(uint64_t limit);

}  // namespace app
