// Serves the whole program to pages in a real browser: page-server [--data FOLDER] [--port N] [--voice URL]
// [--backend URL] [--speech-model URL] prints the address to open.
#include <unistd.h>

#include <charconv>
#include <future>
#include <iostream>
#include <random>
#include <thread>

#include "backend/services.h"
#include "base/message.h"
#include "driver/program.h"
#include "platform/none/none.h"
#include "platform/page_feed.h"
#include "system/loopback.h"
#include "system/tools.h"

namespace app {
namespace {

using namespace stage;
using namespace std::chrono_literals;

// Gives a page in a browser what the program's own window would provide: its key and a stream of messages.
// Messages wait until the page's own script has run, as they do in a window.
constexpr std::string_view page_script = R"(<script>
window.pageHost = {key: '{}', window: '{}', picture: false};
new EventSource('/hear?{}').onmessage = event => window.hear?.(JSON.parse(event.data));
</script>)";

std::string random_key() {
    std::random_device dice;
    std::string key;
    for (int i = 0; i < 8; ++i) key += std::to_string(dice()) + '-';
    return key;
}

// A browser tab that listens for messages.
struct Listener {
    std::string window;
    std::mutex lock;
    std::condition_variable wake;
    std::vector<PageMessage> waiting;
};

class Browser : public PlainPlatform {
  public:
    explicit Browser(uint16_t port) : wanted_port_(port) {}

    int run(App& app, PageHost host) override {
        host_ = host;
        app.events.set_pages([this](PageMessage message) { tell(message); });
        auto server = LoopbackServer::start(wanted_port_, [this](HttpConnection& peer) { serve(peer); });
        if (!server) return std::cerr << server.error() << '\n', 1;
        server_ = *std::move(server);
        std::cout << "http://127.0.0.1:" << server_->port() << "/editor" << std::endl;
        return PlainPlatform::run(app, std::move(host));
    }

  private:
    void tell(const PageMessage& message) {
        std::lock_guard guard(lock_);
        for (const auto& listener : listeners_) {
            if (!message.window.empty() && message.window != listener->window) continue;
            std::lock_guard its(listener->lock);
            listener->waiting.push_back(message);
            listener->wake.notify_one();
        }
    }

    void serve(HttpConnection& peer) {
        const auto head = peer.read_head(65536, 5s);
        if (!head) return;
        const std::string target = head->target.substr(0, head->target.find('?'));
        // Browsers name another site as host or origin, so it can't read our key out of a page.
        const std::string* host = head->find("host");
        if (!host || !host->starts_with("127.0.0.1")) return reply(peer, {.status = 403});
        if (target == "/hear") return stream(peer, window_of(head->target.substr(target.size() + 1)));
        if (head->method == "GET") return reply(peer, page(target));
        const std::string* key = head->find("x-key");
        const auto window = window_of(key ? *key : "");
        reply(peer, window ? answer(peer, *head, target, *window) : WebReply{.status = 403});
    }

    // A page's key ends with its window's label.
    std::optional<std::string> window_of(const std::string& key) const {
        return key.starts_with(key_) ? std::optional(key.substr(key_.size())) : std::nullopt;
    }

    // Parts of the program must answer on the main thread.
    WebReply ask(const std::function<WebReply(const std::string&)>& part, const std::string& path) {
        std::promise<WebReply> promise;
        on_main([&] { promise.set_value(part(path)); });
        return promise.get_future().get();
    }

    WebReply page(const std::string& target) {
        if (target == "/stage/frame") return ask(host_.stage, "/frame");
        if (target.starts_with("/asset/")) return ask(host_.asset, target.substr(6));
        WebReply reply = ask(host_.load, target);
        const size_t at =
            reply.body.type.starts_with("text/html") ? reply.body.head.find("<head>") : std::string::npos;
        if (at == std::string::npos) return reply;
        const std::string window = target == "/window/agent"  ? "agent-chat"
                                   : target == "/window/menu" ? "context-menu"
                                                              : "main";
        reply.body.head.insert(at + 6, fill(page_script, key_ + window, window, key_ + window));
        // The page's own policy would forbid this script and this address.
        std::erase_if(reply.headers,
                      [](const auto& header) { return header.first == "Content-Security-Policy"; });
        return reply;
    }

    WebReply answer(HttpConnection& peer, const HttpHead& head, const std::string& target,
                    const std::string& window) {
        const size_t slash = target.find('/', 1);
        const std::string kind = target.substr(0, slash);
        const std::string name = slash == std::string::npos ? "" : target.substr(slash + 1);
        const std::string* length = head.find("content-length");
        auto body = peer.read(length ? std::strtoull(length->c_str(), nullptr, 10) : 0);
        if (!body) return {.status = 400};
        if (kind == "/bytes") {
            auto bytes = feed_.fetch(window, std::strtoull(name.c_str(), nullptr, 10));
            return bytes ? WebReply{.body = *std::move(bytes)} : WebReply{.status = 404};
        }
        const std::string *type = head.find("content-type"), *args = head.find("x-design-args");
        auto given = std::make_shared<std::promise<Answer<PagePayload>>>();
        PageRequest request = {
            .name = name,
            .window = window,
            .upload = {.bytes = *std::move(body), .args = args ? *args : ""},
            .is_json = !type || !type->starts_with("application/octet-stream"),
            .answer = [given](Answer<PagePayload> value) { given->set_value(std::move(value)); }};
        on_main([this, kind, request = std::move(request)]() mutable {
            (kind == "/ipc" ? host_.command : host_.operation)(std::move(request));
        });
        Answer<PagePayload> value = given->get_future().get();
        const auto json = [](std::string text) {
            return PageBytes{.type = "application/json", .head = std::move(text)};
        };
        if (!value) return {.status = 400, .body = json(value.error().json)};
        if (auto* text = std::get_if<std::string>(&*value)) return {.body = json(std::move(*text))};
        return {.body = std::get<PageBytes>(*std::move(value))};
    }

    void stream(HttpConnection& peer, std::optional<std::string> window) {
        if (!window) return reply(peer, {.status = 403});
        auto listener = std::make_shared<Listener>();
        listener->window = *std::move(window);
        {
            std::lock_guard guard(lock_);
            listeners_.push_back(listener);
        }
        bool there = peer.write(
            "HTTP/1.1 200 OK\r\nContent-Type: text/event-stream\r\nConnection: close\r\n\r\n:\n\n");
        while (there) {
            std::unique_lock guard(listener->lock);
            listener->wake.wait_for(guard, 1s, [&] { return !listener->waiting.empty(); });
            const auto messages = std::exchange(listener->waiting, {});
            guard.unlock();
            std::string items;
            for (const PageMessage& message : messages)
                items += (items.empty() ? "" : ",") + feed_.item(message);
            there = peer.write(items.empty() ? ":\n\n" : "data: [" + items + "]\n\n");
        }
        std::lock_guard guard(lock_);
        std::erase(listeners_, listener);
    }

    static void reply(HttpConnection& peer, const WebReply& reply) {
        const std::string body = reply.body.joined();
        std::string head =
            fill("HTTP/1.1 {} {}\r\nContent-Type: {}\r\nContent-Length: {}\r\nConnection: close\r\n",
                 reply.status, reply.status < 300 ? "OK" : "Refused", reply.body.type, body.size());
        for (const auto& [name, value] : reply.headers) head += name + ": " + value + "\r\n";
        if (peer.write(head + "\r\n")) peer.write(body);
    }

    const uint16_t wanted_port_;
    const std::string key_ = random_key();
    PageHost host_;
    PageFeed feed_{[] {}};
    std::unique_ptr<LoopbackServer> server_;
    std::mutex lock_;
    std::vector<std::shared_ptr<Listener>> listeners_;
};

}  // namespace
}  // namespace app

int main(int count, char** arguments) {
    uint16_t port = 0;
    for (int i = 1; i + 1 < count; i += 2) {
        const std::string_view name = arguments[i], value = arguments[i + 1];
        if (name == "--data") app::set_app_data_dir(std::filesystem::absolute(value));
        if (name == "--port") std::from_chars(value.begin(), value.end(), port);
        app::take_service_address(name, value);
    }
    _exit(app::app_run({.make_platform = [port] { return std::make_shared<app::Browser>(port); },
                        // Tests in a browser answer dialogs and read events like those of app-driver.
                        .started =
                            [](app::App& app) {
                                std::thread([&app] {
                                    // Never destroyed, since it must hear events until the program ends.
                                    app::Driver& driver = *new app::Driver(app);
                                    std::string line;
                                    while (std::getline(std::cin, line)) {
                                        std::cout << driver.answer(line) << std::endl;
                                    }
                                }).detach();
                            }}));
}
