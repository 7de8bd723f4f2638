/*
 * Keeps settings in a JSON file and saves what it can from a damaged one. `change_settings` merges
 * new members into those that `read_settings` still finds and writes the whole file again, after
 * copying a damaged one aside. `readable_json` first tries the text as a whole and otherwise takes
 * it apart with `members_of`, going down level by level. That works by indentation alone, so it
 * depends on files being written in the pretty layout.
 */
#include "system/settings_file.h"

#include <chrono>
#include <mutex>

#include "base/files.h"
#include "base/message.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Counts the spaces from `line` on. The cap covers a text that ends in spaces, where nothing else
// is found.
size_t indentation(std::string_view text, size_t line) {
    return std::min(text.find_first_not_of(' ', line), text.size()) - line;
}

// Each member begins on a line of its own, and its other lines are indented more.
std::vector<std::string_view> members_of(std::string_view text) {
    // Holds the start of each line but the first, which has only the opening bracket in the
    // expected layout. A text on a single line therefore has no members.
    std::vector<size_t> lines;
    for (size_t at = text.find('\n'); at != text.npos; at = text.find('\n', at)) lines.push_back(++at);
    std::vector<std::string_view> members;
    // The first line after the bracket sets the indentation at which members begin.
    const size_t margin = lines.empty() ? 0 : indentation(text, lines[0]);
    size_t begin = text.npos;
    // Finishes the open member, if there is one, and cuts off the comma and line break that
    // separate it from the next.
    const auto end = [&](size_t at) {
        if (begin == text.npos) return;
        std::string_view member = text.substr(begin, at - begin);
        while (!member.empty() && std::string_view(", \n\r").contains(member.back())) member.remove_suffix(1);
        members.push_back(member);
        begin = text.npos;
    };
    for (const size_t line : lines) {
        const size_t own = indentation(text, line);
        // At the very end of the text `substr` gives an empty text, which counts as contained, so
        // no member begins there.
        const bool closes = own <= margin && std::string_view("]}").contains(text.substr(line + own, 1));
        // A closing line ends its member without belonging to it. From "a": [ with 1 and ] on the
        // lines below, the member lacks the ], so its value doesn't parse as a whole and
        // `readable_json` takes it apart in turn.
        if (own <= margin) end(line);
        if (own == margin && !closes) begin = line + own;
    }
    // In a file that was cut off, the last member has no line after it and runs to the end.
    end(text.size());
    return members;
}

}  // namespace

// Returns null if nothing can be read. Each level of nesting uses up one of `depth`, and at 0 only
// text that parses as a whole is accepted. While a damaged text is taken apart, members that are
// null are left out like unreadable ones, and later items of an array move up.
JsonValue readable_json(std::string_view text, int depth) {
    if (auto value = parse_json(text)) return *std::move(value);
    if (!depth) return {};
    if (text.starts_with('[')) {
        JsonValue::Array items;
        for (const std::string_view item : members_of(text)) {
            if (JsonValue value = readable_json(item, depth - 1); value != JsonValue())
                items.push_back(std::move(value));
        }
        return items;
    }
    if (!text.starts_with('{')) return {};
    JsonValue::Object members;
    for (const std::string_view member : members_of(text)) {
        // For "a": 1 this finds index 2, so the name is the first 3 characters with both quotes
        // and the value begins at 5. A name that itself contains an escaped quote, a colon and a
        // space is cut short there, fails to parse and is skipped.
        const size_t colon = member.find("\": ");
        const auto name = colon == member.npos ? fail(JsonFault()) : parse_json(member.substr(0, colon + 1));
        const std::string* key = name ? name->get<std::string>() : nullptr;
        JsonValue value = key ? readable_json(member.substr(colon + 3), depth - 1) : JsonValue();
        if (value != JsonValue()) members.insert_or_assign(*key, std::move(value));
    }
    return members;
}

// For settings.json this gives settings.json.bak or, if that is taken, a name with the time in
// milliseconds, counted up until one is free. Earlier copies are thus kept. `symlink_status` makes
// a link count as taken even if its target is gone.
fs::path damaged_file_name(const fs::path& file) {
    fs::path name = fs::path(file).replace_extension("json.bak");
    std::error_code error;
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    for (int64_t time = now / std::chrono::milliseconds(1); fs::exists(fs::symlink_status(name, error));
         ++time) {
        name = fs::path(file).replace_extension(fill("json.{}.bak", time));
    }
    return name;
}

// A missing or unreadable file and one that holds no object all give an empty object, so callers
// can't tell these apart.
JsonValue::Object read_settings(const fs::path& file) {
    JsonValue value = readable_json(read_file(file).value_or(""));
    JsonValue::Object* members = value.get<JsonValue::Object>();
    return members ? std::move(*members) : JsonValue::Object();
}

Result<void, std::string> change_settings(const fs::path& file, JsonValue::Object changes) {
    // never destroyed, since threads may use it while the program ends
    static std::mutex& lock = *new std::mutex;  // two changes at once would otherwise undo one another
    const std::lock_guard guard(lock);
    const auto failed = [&](const std::string& why) { return fail(fill("{}: {}", file.native(), why)); };
    std::error_code error;
    // Only a file that doesn't exist counts as new. If one exists but can't be read, the change
    // fails below instead of replacing it with just the new members.
    const bool is_new = fs::status(file, error).type() == fs::file_type::not_found;
    const auto text = is_new ? Result<std::string, std::string>("{}") : read_file(file);
    if (!text) return failed(text.error());
    const auto whole = parse_json(*text);
    if (!whole || !whole->get<JsonValue::Object>()) {
        // The copy must come before the write, which keeps only the members that could still be
        // read. If copying fails, the file stays as it is.
        if (fs::copy_file(file, damaged_file_name(file), error); error) return failed(error.message());
    }
    JsonValue::Object members = read_settings(file);
    // Members that `changes` doesn't name keep their values.
    for (auto& [name, value] : changes) members.insert_or_assign(name, std::move(value));
    // The pretty layout puts members on their own lines, which `members_of` needs if the file is
    // damaged later.
    const auto written = write_file(file, json_text(members, {.pretty = true}));
    if (!written) return failed(written.error());
    return {};
}

}  // namespace app
