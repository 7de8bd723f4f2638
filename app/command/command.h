// Named commands, which are all that pages can ask of the program. Each is a function and a row that names
// its arguments:
//
//     Answer<void> stage_seek(Caller& caller, double seconds, bool scrubbing, uint32_t seq);
//     constexpr CommandRow rows[] = {row<stage_seek, "seconds", "scrubbing", "seq">("stage_seek"), …};
//
// Only std::optional arguments may be absent. If there are many arguments, or some have defaults, they form a
// record, which must be in the unnamed namespace next to its command:
//
//     struct ListArgs { std::string folder; bool refresh = false; };
//     constexpr auto json_record(ListArgs*) {
//         return json_members("ListArgs", json_member<&ListArgs::folder>("folder", Required),
//                             json_member<&ListArgs::refresh>("refresh", Always));
//     }
//     Answer<std::vector<Entry>> list_entries(Caller& caller, const ListArgs& args);
//     … row<list_entries>("list_entries") …
//
// The types of arguments and answers determine how they are read and written, and the types in pages.
#pragma once

#include <algorithm>
#include <tuple>

#include "base/json/record.h"
#include "command/events.h"
#include "command/state.h"

namespace app {

struct App {
    AppState state;
    EventBus events;
};

// Why a command failed: a sentence or an object of the command's own, sent to the page as JSON.
struct Refusal {
    std::string json;

    Refusal(std::string_view sentence);
    Refusal(const std::string& sentence) : Refusal(std::string_view(sentence)) {}
    Refusal(const char* sentence) : Refusal(std::string_view(sentence)) {}
    static Refusal object(std::string json);
};
template <class T>
using Answer = stage::Result<T, Refusal>;

// An answer that is already JSON text.
struct JsonText {
    std::string text;
};

// A body that isn't JSON. The command finds its other arguments in the header "x-design-args".
struct Upload {
    std::string bytes = {}, args = {};
    bool too_large = false;  // longer than its row allows, so it wasn't read
    bool is_json = false;    // raw_body turns it into bytes
};
// Returns the bytes that a page sent, either as they are or as a JSON array of numbers. Anything else fails
// with the given text.
stage::Result<std::string, std::string_view> raw_body(Upload upload, std::string_view no_bytes,
                                                      std::string_view no_array);

// A channel that a page opened for its call, sent as {"channel": N} in the arguments.
struct ChannelId {
    uint64_t number = 0;
    bool operator==(const ChannelId&) const = default;
};
constexpr auto json_record(ChannelId*) {
    return stage::json_members("Channel", stage::json_member<&ChannelId::number>("channel", stage::Required));
}

struct Caller {
    App& app;
    std::string window;  // its label

    Channel channel(ChannelId id) const { return {window, id.number}; }

    // Returns null if the program isn't ready for it, or runs without it.
    template <class T>
    std::shared_ptr<T> find() const {
        return app.state.find<T>();
    }
};

enum class Thread : uint8_t { Main, Worker };
enum Windows : uint8_t {
    pages = 1,          // main, agent-chat, context-menu
    render_window = 2,  // pages that are never shown
};

struct CommandRow {
    std::string_view name;
    Thread thread = Thread::Worker;
    uint8_t windows = pages;
    uint64_t max_upload = 0;                    // bytes; 0 if the arguments come as JSON
    const stage::AnyJsonForm* args = nullptr;   // a record; null if it takes none
    const stage::AnyJsonForm* reply = nullptr;  // null for JSON text, bytes or no answer
    bool replies_bytes = false;
    // `upload.bytes` holds the JSON of commands without max_upload.
    Answer<PagePayload> (*run)(const CommandRow& row, Caller& caller, Upload upload) = nullptr;
};

// Fills `args` from the JSON object that a page sent. Refuses missing and wrong members by name, and ignores
// unknown ones.
Answer<void> read_arguments(const CommandRow& row, std::string_view json, void* args);

// A page's request, however it arrived. `answer` is called once, on any thread.
struct PageRequest {
    std::string name, window;
    std::optional<std::string> origin = {};
    Upload upload = {};
    bool is_json = true;
    bool unseen = false;  // from a page that is never shown
    std::function<void(Answer<PagePayload>)> answer = {};
};

// All commands of the program. Each name is unique.
class CommandTable {
  public:
    explicit CommandTable(std::span<const std::span<const CommandRow>> lists);
    const CommandRow* find(std::string_view name) const;
    std::span<const CommandRow> rows() const { return rows_; }  // by name

    // Must be called on the main thread. Commands that run on workers are answered later.
    void handle(App& app, PageRequest request) const;

  private:
    std::vector<CommandRow> rows_;
};

// Requests from our own pages carry one of these origins, or none.
inline constexpr std::string_view page_origin = "app://localhost";

namespace detail {

template <class T>
Answer<PagePayload> pack(const CommandRow& row, Answer<T> answer) {
    if (!answer) return stage::fail(std::move(answer).error());
    if constexpr (std::is_void_v<T>) {
        return std::string("null");
    } else if constexpr (std::same_as<T, JsonText>) {
        return std::move(answer->text);
    } else if constexpr (std::same_as<T, PageBytes>) {
        return *std::move(answer);
    } else {
        stage::JsonWriter out;
        row.reply->write(*row.reply, out, &*answer);
        return out.take();
    }
}

template <class T>
constexpr const stage::AnyJsonForm* reply_form() {
    if constexpr (std::is_void_v<T> || std::same_as<T, JsonText> || std::same_as<T, PageBytes>) {
        return nullptr;
    } else {
        return &stage::json_form<T>;
    }
}

// The name of an argument, in a form that templates accept.
template <size_t size>
struct ArgName {
    char text[size] = {};
    consteval ArgName(const char (&name)[size]) { std::ranges::copy(name, text); }
    constexpr operator std::string_view() const { return {text, size - 1}; }
};

// Reads one argument into the tuple of all. Only an optional one may be absent.
template <class Values, size_t index>
constexpr stage::JsonMember argument(std::string_view name) {
    using T = std::tuple_element_t<index, Values>;
    return {
        .name = name,
        .presence = stage::json_form<T>.shape == stage::JsonShape::Optional ? stage::Always : stage::Required,
        .form = &stage::json_form<T>,
        .get = [](void* values) -> void* { return &std::get<index>(*static_cast<Values*>(values)); },
        .is_default = nullptr,
        .same = nullptr};
}

template <class Values, ArgName... names>
struct ArgumentsForm {
    template <size_t... index>
    static constexpr std::array<stage::JsonMember, sizeof...(names)> list(std::index_sequence<index...>) {
        return {argument<Values, index>(names)...};
    }
    static constexpr std::array members = list(std::index_sequence_for<decltype(names)...>());
    static constexpr stage::JsonRecord record = {"", members};
    static constexpr stage::JsonForm<Values> form = stage::record_form<Values>(record);
};

template <class Function, Function function, ArgName... names>
struct Row {
    static_assert(sizeof(Function) == 0, "each argument needs its name, but one record of them doesn't");
};
template <class Reply, class... Args, Answer<Reply> (*function)(Caller&, Args...), ArgName... names>
requires(sizeof...(names) > 0) struct Row<Answer<Reply> (*)(Caller&, Args...), function, names...> {
    static_assert(sizeof...(names) == sizeof...(Args), "each argument has a name");
    using ReplyType = Reply;
    using Values = std::tuple<std::remove_cvref_t<Args>...>;
    static constexpr const stage::AnyJsonForm* args = &ArgumentsForm<Values, names...>::form;
    static Answer<PagePayload> run(const CommandRow& row, Caller& caller, Upload upload) {
        Values read{};
        TRY(read_arguments(row, upload.bytes, &read));
        return pack(row,
                    std::apply([&](auto&... each) { return function(caller, std::move(each)...); }, read));
    }
};
template <class Reply, Answer<Reply> (*function)(Caller&)>
struct Row<Answer<Reply> (*)(Caller&), function> {
    using ReplyType = Reply;
    static constexpr const stage::AnyJsonForm* args = nullptr;
    static Answer<PagePayload> run(const CommandRow& row, Caller& caller, Upload) {
        return pack(row, function(caller));
    }
};
template <class Reply, class Args, Answer<Reply> (*function)(Caller&, Args)>
struct Row<Answer<Reply> (*)(Caller&, Args), function> {
    static_assert(stage::json_form<std::remove_cvref_t<Args>>.shape == stage::JsonShape::Record,
                  "an argument that is no record needs its name");
    using ReplyType = Reply;
    static constexpr const stage::AnyJsonForm* args = &stage::json_form<std::remove_cvref_t<Args>>;
    static Answer<PagePayload> run(const CommandRow& row, Caller& caller, Upload upload) {
        std::remove_cvref_t<Args> read{};
        TRY(read_arguments(row, upload.bytes, &read));
        return pack(row, function(caller, std::move(read)));
    }
};
template <class Reply, Answer<Reply> (*function)(Caller&, Upload)>
struct Row<Answer<Reply> (*)(Caller&, Upload), function> {
    using ReplyType = Reply;
    static constexpr const stage::AnyJsonForm* args = nullptr;
    static Answer<PagePayload> run(const CommandRow& row, Caller& caller, Upload upload) {
        return pack(row, function(caller, std::move(upload)));
    }
};

}  // namespace detail

// If `names` are given, the function takes its arguments one by one.
template <auto function, detail::ArgName... names>
constexpr CommandRow row(std::string_view name, Thread thread = Thread::Worker, uint8_t windows = pages,
                         uint64_t max_upload = 0) {
    using Made = detail::Row<decltype(function), function, names...>;
    using Reply = typename Made::ReplyType;
    return {name,
            thread,
            windows,
            max_upload,
            Made::args,
            detail::reply_form<Reply>(),
            std::same_as<Reply, PageBytes>,
            Made::run};
}

}  // namespace app
