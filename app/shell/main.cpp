/*
 * Runs the app on GTK, then exits without running static destructors.
 */
#include <cstdlib>

#include "platform/gtk/gtk.h"
#include "shell/app.h"

int main() {
    std::_Exit(app::app_run({.make_platform = app::create_gtk_platform}));
}
