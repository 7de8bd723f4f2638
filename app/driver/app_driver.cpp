// Runs the whole program and controls it by lines of JSON: see program.h. With --no-window it shows nothing.
#include <unistd.h>

#include <iostream>
#include <thread>

#include "backend/services.h"
#include "driver/page_types.h"
#include "driver/program.h"
#include "platform/gtk/gtk.h"
#include "platform/none/none.h"
#include "platform/testing.h"
#include "system/tools.h"

namespace {

std::string open_film(const std::string& path) {
    using stage::JsonValue;
    const JsonValue::Object args = {{"path", path}, {"base_revision", 0}, {"discard", true}};
    return stage::json_text(
        JsonValue::Object{{"do", "call"},
                          {"name", "stage_document"},
                          {"args", JsonValue::Object{{"name", "stage_open"}, {"args", args}}}});
}

}  // namespace

int main(int count, char** arguments) {
    app::AppSetup setup = {.make_platform = app::create_gtk_platform};
    std::string film;
    for (int i = 1; i < count; ++i) {
        const std::string_view argument = arguments[i];
        if (argument == "--no-window") {
            setup.make_platform = app::create_plain_platform;
            setup.has_windows = false;
        } else if (argument == "--film" && i + 1 < count) {
            film = arguments[++i];
            setup.page = "/editor";
        } else if (argument == "--one-line") {  // instead of the usual pages
            setup.load = [](const std::string&) {
                return app::WebReply{.body = {.type = "text/html", .head = "<!doctype html><p>one line"}};
            };
        } else if (argument == "--page-types") {
            const auto types = app::page_types(app::app_commands().rows());
            (types ? std::cout << *types : std::cerr << types.error() << '\n');
            return types ? 0 : 1;
        } else if (argument == "--data" && i + 1 < count) {
            app::set_app_data_dir(std::filesystem::absolute(arguments[++i]));
        } else if (app::take_service_address(argument, i + 1 < count ? arguments[i + 1] : "")) {
            ++i;
        } else {
            std::cerr << "app-driver [--no-window] [--data FOLDER] [--film NAME] [--one-line] [--voice URL] "
                         "[--backend URL]\n"
                         "           [--speech-model URL] [--video-site URL] [--reels URL] | --page-types\n";
            return 2;
        }
    }
    setup.started = [&film](app::App& app) {
        app::watch_pictures(app, "main");
        std::thread([&app, film] {
            app::Driver driver(app);
            if (!film.empty()) driver.answer(open_film(film));
            std::string line;
            while (std::getline(std::cin, line)) std::cout << driver.answer(line) << std::endl;
            _exit(0);
        }).detach();
    };
    const int code = app::app_run(std::move(setup));
    std::this_thread::sleep_for(std::chrono::milliseconds(50));  // so that the answer to "quit" still arrives
    // `exit` would clean up the GPU's driver while the drawing thread is still running.
    _exit(code);
}
