// Pages' processes, seen from outside. A component can ask for memory without an end, and its page is then
// too busy to notice: so they are measured, and ended before the machine stands still. Their pages come back.
#pragma once

#include <cstdint>

namespace app {

// On a thread of its own, as long as the program runs.
void watch_page_memory();

// Ends all that have more bytes. Gives how many the largest of the others has.
uint64_t end_large_pages(uint64_t limit);

// Whether somebody has stopped one, or looks at it with a debugger: then it can't answer.
bool is_page_held();

}  // namespace app
