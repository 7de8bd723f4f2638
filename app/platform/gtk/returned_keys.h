#pragma once

namespace app {

// Keys that the input method sends back reach the page. After GTK has begun, before the first window.
void take_returned_keys();

}  // namespace app
