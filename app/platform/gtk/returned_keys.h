#pragma once

namespace app {

// Makes the page get the keys that the input method sends back. Call it after GTK has started and before the
// first window.
void take_returned_keys();

}  // namespace app
