#pragma once

namespace app {

// Lets the input method replace text that was already written in a page. Call it after GTK has started.
void let_text_be_replaced();

}  // namespace app
