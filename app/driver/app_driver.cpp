// The whole program, driven by lines: see program.h. With --no-window nothing is shown.
#include <unistd.h>

#include <iostream>
#include <thread>

#include "driver/page_types.h"
#include "driver/program.h"
#include "platform/gtk/gtk.h"
#include "platform/none/none.h"
#include "system/tools.h"

int main(int count, char** arguments) {
    app::AppSetup setup = {.make_platform = app::create_gtk_platform};
    for (int i = 1; i < count; ++i) {
        const std::string_view argument = arguments[i];
        if (argument == "--no-window") {
            setup.make_platform = app::create_plain_platform;
            setup.has_windows = setup.may_wait_for_pages = false;
        } else if (argument == "--page-types") {
            std::cout << app::page_types(app::app_commands().rows());
            return 0;
        } else if (argument == "--data" && i + 1 < count) {
            app::set_app_data_dir(std::filesystem::absolute(arguments[++i]));
        } else {
            std::cerr << "app-driver [--no-window] [--data FOLDER] | --page-types\n";
            return 2;
        }
    }
    setup.started = [](app::App& app) {
        std::thread([&app] {
            app::Driver driver(app);
            std::string line;
            while (std::getline(std::cin, line)) std::cout << driver.answer(line) << std::endl;
            _exit(0);
        }).detach();
    };
    // Not `exit`: it would clean up the GPU's driver beside the running drawing thread.
    _exit(app::app_run(std::move(setup)));
}
