// Reads and writes records as their descriptions say.
//
// A record is described once, as a table of its members, and a value by its form. The same description serves
// files and commands, which differ slightly in what they accept and how they word errors.
//
//     constexpr JsonMember clip_members[] = {
//         json_member<&Clip::layer>("layer", Required, id_form),
//         json_member<&Clip::inverted>("inverted", Always),
//     };
//     const JsonRecord clip_record = {"Clip", clip_members};
#pragma once

#include <array>
#include <concepts>
#include <limits>
#include <memory>
#include <optional>
#include <span>

#include "base/json/fault.h"
#include "base/json/value.h"
#include "base/json/write.h"
#include "base/lists/name_map.h"

namespace stage {

enum class JsonDialect : uint8_t {
    File,
    Command,
    Page,  // like Command, but of members with the same name the last one counts, as in a page's own objects
};

struct JsonReadFault {
    std::string message;  // without the place
    uint32_t node = 0;    // the value or member with the error; json_path leads there
    uint32_t end = 0;     // how much of the text had been read by then, for json_place
};

struct JsonReader {
    const JsonTree& tree;
    JsonDialect dialect;
    JsonReadFault fault = {};  // the first one

    bool in_file() const { return dialect == JsonDialect::File; }
    // These note an error and return false. Unless told otherwise, it is noticed at the end of the value.
    bool fail(std::string message, uint32_t node) { return fail(std::move(message), node, tree[node].end); }
    bool fail(std::string message, uint32_t node, uint32_t end) {
        fault = {std::move(message), node, end};
        return false;
    }
    bool wrong_type(uint32_t node, std::string_view expected);
    bool repeated_name(uint32_t node, uint32_t name);
};

struct JsonRecord;

// What a form consists of, for code that walks through descriptions, for example to write types for pages.
enum class JsonShape : uint8_t {
    Value,  // can be anything, or have several shapes
    Flag,
    Number,
    Text,
    Choice,    // one of `names`
    Record,    // the members of `record`
    Same,      // written like `inner`, but stored differently
    Optional,  // `inner` or nothing, which is written as null
    List,      // any number of `inner`
    Tuple,     // exactly `size` of `inner`
    Map,       // names, each with an `inner`
};

// How a value is written in JSON.
struct AnyJsonForm {
    bool (*read)(const AnyJsonForm& form, JsonReader& in, uint32_t node, void* value);
    void (*write)(const AnyJsonForm& form, JsonWriter& out, const void* value);
    JsonShape shape = JsonShape::Value;
    const AnyJsonForm* inner = nullptr;
    const AnyJsonForm* name = nullptr;  // for the names in a map
    const JsonRecord* record = nullptr;
    std::span<const std::string_view> names = {};
    std::string_view expected = {};
    size_t size = 0;
};
template <class T>
struct JsonForm : AnyJsonForm {
    using Value = T;
};

template <auto& form>
using JsonValueOf = typename std::remove_cvref_t<decltype(form)>::Value;

// The usual form of a type, if it has one.
template <class T>
extern const JsonForm<T> json_form;

enum JsonPresence : uint8_t {
    Required,
    Always,  // may be missing, but is always written
    Sparse,  // left out if it has the value that a missing member stands for
};

// If a member is missing, it has the value of a new record.
struct JsonMember {
    std::string_view name;
    JsonPresence presence;
    const AnyJsonForm* form;
    void* (*get)(void* record);
    bool (*is_default)(const void* record);
    bool (*same)(const void* a, const void* b);  // compares the member in two records
};

struct JsonRecord {
    std::string_view name;
    std::span<const JsonMember> members;                   // in written order, at most 64
    enum : uint8_t { Refuse, PassOver } unknown = Refuse;  // for other names
};

namespace json_detail {
template <class Record, class Member>
struct PointedTo {
    PointedTo(Member Record::*);
    using RecordType = Record;
    using MemberType = Member;
};
template <auto pointer>
using RecordOf = typename decltype(PointedTo(pointer))::RecordType;
template <auto pointer>
using MemberOf = typename decltype(PointedTo(pointer))::MemberType;
}  // namespace json_detail

// GCC keeps these functions apart by the type `Record`, but not by `pointer`: without that type, records with
// the same names in the unnamed namespaces of two files would share them.
template <auto pointer, class Record = json_detail::RecordOf<pointer>>
constexpr JsonMember json_member(
    std::string_view name, JsonPresence presence,
    const JsonForm<json_detail::MemberOf<pointer>>& form = json_form<json_detail::MemberOf<pointer>>) {
    return {name,
            presence,
            &form,
            [](void* record) -> void* { return &(static_cast<Record*>(record)->*pointer); },
            [](const void* record) {
                static const Record fresh{};
                return static_cast<const Record*>(record)->*pointer == fresh.*pointer;
            },
            [](const void* a, const void* b) {
                return static_cast<const Record*>(a)->*pointer == static_cast<const Record*>(b)->*pointer;
            }};
}

// Reads an object. Its member named `tag` is skipped, since the caller has read it.
bool read_record(const JsonRecord& record, JsonReader& in, uint32_t node, void* value,
                 std::string_view tag = {});
// Also accepts an array of the members in order, where those at the end may be missing.
bool read_record_or_array(const JsonRecord& record, JsonReader& in, uint32_t node, void* value);
// Reads such an array from the element `first` on. `expected` describes the array in messages if it is too
// short.
bool read_elements(const JsonRecord& record, JsonReader& in, uint32_t node, uint32_t first, void* value,
                   std::string_view expected);
void write_record(const JsonRecord& record, JsonWriter& out, const void* value);
// Writes into an object that the caller has begun.
void write_members(const JsonRecord& record, JsonWriter& out, const void* value);

// Reads the index of a choice, given by its name, or as an object with only that name and no value.
bool read_choice(JsonReader& in, uint32_t node, std::span<const std::string_view> names,
                 std::string_view expected, uint8_t& index);
// Fails if the array has more than `size` elements; `at` is the node after them.
bool check_surplus(JsonReader& in, uint32_t node, uint32_t at, size_t size);

// ---- Forms

template <class T>
constexpr JsonShape shape_of = std::same_as<T, bool>          ? JsonShape::Flag
                               : std::is_arithmetic_v<T>      ? JsonShape::Number
                               : std::same_as<T, std::string> ? JsonShape::Text
                                                              : JsonShape::Value;

// A form made of two functions for values of type T.
template <class T, bool read(JsonReader&, uint32_t, T&), void write(JsonWriter&, const T&),
          JsonShape shape = shape_of<T>>
constexpr JsonForm<T> custom_form = {{
    .read = [](const AnyJsonForm&, JsonReader& in, uint32_t node,
               void* value) { return read(in, node, *static_cast<T*>(value)); },
    .write = [](const AnyJsonForm&, JsonWriter& out,
                const void* value) { write(out, *static_cast<const T*>(value)); },
    .shape = shape,
}};

bool read_bool(JsonReader& in, uint32_t node, bool& value);
bool read_number(JsonReader& in, uint32_t node, double& value);
bool read_single(JsonReader& in, uint32_t node, float& value);
bool read_text(JsonReader& in, uint32_t node, std::string& value);
// These accept numbers up to `max`, and read_signed down to -max - 1. `expected` names the type in messages.
bool read_unsigned(JsonReader& in, uint32_t node, uint64_t max, std::string_view expected, uint64_t& value);
bool read_signed(JsonReader& in, uint32_t node, int64_t max, std::string_view expected, int64_t& value);

template <>
inline constexpr JsonForm<bool> json_form<bool> =
    custom_form<bool, read_bool, [](JsonWriter& out, const bool& value) { out.boolean(value); }>;
template <>
inline constexpr JsonForm<double> json_form<double> =
    custom_form<double, read_number, [](JsonWriter& out, const double& value) { out.number(value); }>;
template <>
inline constexpr JsonForm<float> json_form<float> =
    custom_form<float, read_single, [](JsonWriter& out, const float& value) { out.number(value); }>;
template <>
inline constexpr JsonForm<std::string> json_form<std::string> =
    custom_form<std::string, read_text, [](JsonWriter& out, const std::string& value) { out.text(value); }>;

template <>
inline constexpr JsonForm<JsonValue> json_form<JsonValue> =
    custom_form<JsonValue,
                [](JsonReader& in, uint32_t node, JsonValue& value) {
                    value = json_value(in.tree, node);
                    return true;
                },
                [](JsonWriter& out, const JsonValue& value) { write_json(out, value); }>;

template <class Unsigned>
constexpr JsonForm<Unsigned> unsigned_form(std::string_view type_name) {
    return {{
        .read =
            [](const AnyJsonForm& form, JsonReader& in, uint32_t node, void* value) {
                uint64_t number = 0;
                if (!read_unsigned(in, node, Unsigned(-1), form.expected, number)) return false;
                *static_cast<Unsigned*>(value) = Unsigned(number);
                return true;
            },
        .write = [](const AnyJsonForm&, JsonWriter& out,
                    const void* value) { out.integer(*static_cast<const Unsigned*>(value)); },
        .shape = JsonShape::Number,
        .expected = type_name,
    }};
}
template <class Signed>
constexpr JsonForm<Signed> signed_form(std::string_view type_name) {
    JsonForm<Signed> form = unsigned_form<Signed>(type_name);
    form.read = [](const AnyJsonForm& form, JsonReader& in, uint32_t node, void* value) {
        int64_t number = 0;
        if (!read_signed(in, node, std::numeric_limits<Signed>::max(), form.expected, number)) return false;
        *static_cast<Signed*>(value) = Signed(number);
        return true;
    };
    return form;
}
template <>
inline constexpr JsonForm<uint8_t> json_form<uint8_t> = unsigned_form<uint8_t>("u8");
template <>
inline constexpr JsonForm<uint32_t> json_form<uint32_t> = unsigned_form<uint32_t>("u32");
template <>
inline constexpr JsonForm<uint64_t> json_form<uint64_t> = unsigned_form<uint64_t>("u64");
template <>
inline constexpr JsonForm<int32_t> json_form<int32_t> = signed_form<int32_t>("i32");
template <>
inline constexpr JsonForm<int64_t> json_form<int64_t> = signed_form<int64_t>("i64");

// An enumeration whose names are numbered from 0. `expected` is used in messages about files if the value
// isn't a text.
template <class Enum>
constexpr JsonForm<Enum> choice_form(std::span<const std::string_view> names,
                                     std::string_view expected = {}) {
    static_assert(sizeof(Enum) == 1);
    return {{
        .read =
            [](const AnyJsonForm& form, JsonReader& in, uint32_t node, void* value) {
                uint8_t index = 0;
                if (!read_choice(in, node, form.names, form.expected, index)) return false;
                *static_cast<Enum*>(value) = Enum(index);
                return true;
            },
        .write = [](const AnyJsonForm& form, JsonWriter& out,
                    const void* value) { out.text(form.names[size_t(*static_cast<const Enum*>(value))]); },
        .shape = JsonShape::Choice,
        .names = names,
        .expected = expected,
    }};
}

// Accepts only an object.
template <class T>
constexpr JsonForm<T> record_form(const JsonRecord& record) {
    return {{
        .read = [](const AnyJsonForm& form, JsonReader& in, uint32_t node,
                   void* value) { return read_record(*form.record, in, node, value); },
        .write = [](const AnyJsonForm& form, JsonWriter& out,
                    const void* value) { write_record(*form.record, out, value); },
        .shape = JsonShape::Record,
        .record = &record,
    }};
}
// A function next to a type describes it and so gives it a form. It must be in the same namespace, which may
// be unnamed:
//
//     constexpr auto json_record(SeekArgs*) {
//         return json_members("SeekArgs", json_member<&SeekArgs::seconds>("seconds", Required), …);
//     }
template <size_t size>
struct JsonDescription {
    std::string_view name;
    std::array<JsonMember, size> members;
    decltype(JsonRecord::unknown) unknown = JsonRecord::Refuse;

    constexpr JsonDescription pass_over() const { return {name, members, JsonRecord::PassOver}; }
};
template <std::same_as<JsonMember>... Members>
constexpr JsonDescription<sizeof...(Members)> json_members(std::string_view name, Members... members) {
    return {name, {members...}};
}

template <class T>
concept HasJsonRecord = requires(T* type) {
    json_record(type);
};
template <HasJsonRecord T>
inline constexpr auto json_description = json_record(static_cast<T*>(nullptr));
template <HasJsonRecord T>
inline constexpr JsonRecord json_record_of = {json_description<T>.name, json_description<T>.members,
                                              json_description<T>.unknown};
template <HasJsonRecord T>
inline constexpr JsonForm<T> json_form<T> = record_form<T>(json_record_of<T>);

// Accepts an object, or an array of the members.
template <class T>
constexpr JsonForm<T> record_or_array_form(const JsonRecord& record) {
    JsonForm<T> form = record_form<T>(record);
    form.read = [](const AnyJsonForm& form, JsonReader& in, uint32_t node, void* value) {
        return read_record_or_array(*form.record, in, node, value);
    };
    return form;
}

// A value that may be missing. With null_too, null means the same.
template <auto& inner_form, bool null_too = false, class T = JsonValueOf<inner_form>>
constexpr JsonForm<std::optional<T>> optional_of = {{
    .read =
        [](const AnyJsonForm& form, JsonReader& in, uint32_t node, void* value) {
            auto& optional = *static_cast<std::optional<T>*>(value);
            if (null_too && in.tree[node].kind == JsonKind::Null) {
                optional.reset();
                return true;
            }
            return form.inner->read(*form.inner, in, node, &optional.emplace());
        },
    .write =
        [](const AnyJsonForm& form, JsonWriter& out, const void* value) {
            auto& optional = *static_cast<const std::optional<T>*>(value);
            optional ? form.inner->write(*form.inner, out, &*optional) : out.null();
        },
    .shape = JsonShape::Optional,
    .inner = &inner_form,
}};
template <auto& inner_form>
constexpr auto& or_null = optional_of<inner_form, true>;
template <class T>
inline constexpr JsonForm<std::optional<T>> json_form<std::optional<T>> = optional_of<json_form<T>>;

template <auto& inner_form, class T = JsonValueOf<inner_form>>
constexpr JsonForm<std::vector<T>> list_of = {{
    .read =
        [](const AnyJsonForm& form, JsonReader& in, uint32_t node, void* value) {
            if (in.tree[node].kind != JsonKind::Array) return in.wrong_type(node, "a sequence");
            auto& list = *static_cast<std::vector<T>*>(value);
            // The length is limited, so that a long list of wrong values doesn't need more memory than its
            // text.
            list.reserve(std::min<size_t>(in.tree.count(node), 256));
            for (uint32_t at = node + 1; at < in.tree[node].next; at = in.tree[at].next) {
                if (!form.inner->read(*form.inner, in, at, &list.emplace_back())) return false;
            }
            return true;
        },
    .write =
        [](const AnyJsonForm& form, JsonWriter& out, const void* value) {
            out.begin_array();
            for (const T& element : *static_cast<const std::vector<T>*>(value)) {
                form.inner->write(*form.inner, out, &element);
            }
            out.end_array();
        },
    .shape = JsonShape::List,
    .inner = &inner_form,
}};
template <class T>
inline constexpr JsonForm<std::vector<T>> json_form<std::vector<T>> = list_of<json_form<T>>;

// An object of type T that may be shared.
template <auto& inner_form, class T = JsonValueOf<inner_form>>
constexpr JsonForm<std::shared_ptr<const T>> shared_of = {{
    .read =
        [](const AnyJsonForm& form, JsonReader& in, uint32_t node, void* value) {
            auto made = std::make_shared<T>();
            if (!form.inner->read(*form.inner, in, node, made.get())) return false;
            *static_cast<std::shared_ptr<const T>*>(value) = std::move(made);
            return true;
        },
    .write =
        [](const AnyJsonForm& form, JsonWriter& out, const void* value) {
            form.inner->write(*form.inner, out, static_cast<const std::shared_ptr<const T>*>(value)->get());
        },
    .shape = JsonShape::Same,
    .inner = &inner_form,
}};

std::string array_of_length(size_t size);

// An array with exactly `size` elements.
template <auto& inner_form, size_t size, class T = JsonValueOf<inner_form>>
constexpr JsonForm<std::array<T, size>> array_of = {{
    .read =
        [](const AnyJsonForm& form, JsonReader& in, uint32_t node, void* value) {
            auto& array = *static_cast<std::array<T, size>*>(value);
            if (in.tree[node].kind != JsonKind::Array) return in.wrong_type(node, array_of_length(size));
            uint32_t at = node + 1;
            for (size_t i = 0; i < size; ++i, at = in.tree[at].next) {
                if (at == in.tree[node].next) return in.fail(invalid_length(i, array_of_length(size)), node);
                if (!form.inner->read(*form.inner, in, at, &array[i])) return false;
            }
            return check_surplus(in, node, at, size);
        },
    .write =
        [](const AnyJsonForm& form, JsonWriter& out, const void* value) {
            out.begin_array();
            for (const T& element : *static_cast<const std::array<T, size>*>(value)) {
                form.inner->write(*form.inner, out, &element);
            }
            out.end_array();
        },
    .shape = JsonShape::Tuple,
    .inner = &inner_form,
    .size = size,
}};
template <class T, size_t size>
inline constexpr JsonForm<std::array<T, size>> json_form<std::array<T, size>> = array_of<json_form<T>, size>;

// A value that is stored differently from how it is written. `from` returns a T, or a Result<T, std::string>
// if not every written value is valid.
template <class T, auto& raw_form, auto from, auto to>
constexpr JsonForm<T> converted_form = {{
    .read =
        [](const AnyJsonForm& form, JsonReader& in, uint32_t node, void* value) {
            JsonValueOf<raw_form> raw{};
            if (!form.inner->read(*form.inner, in, node, &raw)) return false;
            auto made = from(std::move(raw));
            if constexpr (std::same_as<decltype(made), T>) {
                *static_cast<T*>(value) = std::move(made);
            } else {
                if (!made) return in.fail(std::move(made).error(), node);
                *static_cast<T*>(value) = *std::move(made);
            }
            return true;
        },
    .write =
        [](const AnyJsonForm& form, JsonWriter& out, const void* value) {
            auto raw = to(*static_cast<const T*>(value));
            form.inner->write(*form.inner, out, &raw);
        },
    .shape = JsonShape::Same,
    .inner = &raw_form,
}};

// The entries of a map, as found in an object.
struct JsonEntries {
    struct Entry {
        std::string name;
        uint32_t node;   // the name's node; the value follows it
        uint32_t index;  // position in the text
    };
    std::vector<Entry> by_name;  // entries with the same name keep their written order
    uint32_t repeated = 0;       // the first name that occurred before, or 0
};
// Returns nothing if the names are in order, as they are in every text that we write.
std::optional<JsonEntries> sort_entries(const JsonTree& tree, uint32_t node, std::string_view tag);

enum class JsonRepeat : uint8_t { Refuse, KeepLast };

// The member named `tag` isn't an entry.
template <class T>
bool read_map(const AnyJsonForm& form, JsonReader& in, uint32_t node, NameMap<T>& map, JsonRepeat repeat,
              std::string_view tag = {}) {
    std::optional<JsonEntries> entries = sort_entries(in.tree, node, tag);
    std::vector<T> values(entries ? entries->by_name.size() : 0);
    std::string name;
    size_t index = 0;
    for (uint32_t at = node + 1; at < in.tree[node].next; at = in.tree[at + 1].next) {
        if (!tag.empty() && in.tree.is_string(at, tag)) continue;
        const bool refuse = repeat == JsonRepeat::Refuse && in.dialect != JsonDialect::Page;
        if (entries && at == entries->repeated && refuse) {
            return in.repeated_name(node, at);
        }
        if (!form.name->read(*form.name, in, at, &name)) return false;
        T& value = entries ? values[index++] : map[name];
        if (!form.inner->read(*form.inner, in, at + 1, &value)) return false;
    }
    if (!entries) return true;
    for (const JsonEntries::Entry& entry : entries->by_name) {
        map.insert_or_assign(entry.name, std::move(values[entry.index]));
    }
    return true;
}

template <class T>
void write_entries(const AnyJsonForm& inner, JsonWriter& out, const NameMap<T>& map) {
    for (const auto& [name, value] : map) {
        out.key(name);
        inner.write(inner, out, &value);
    }
}

// An object whose members are the entries of a map. `expected` is used in messages if it isn't one.
template <auto& inner_form, JsonRepeat repeat, auto& name_form = json_form<std::string>,
          class T = JsonValueOf<inner_form>>
constexpr JsonForm<NameMap<T>> map_of(std::string_view expected) {
    return {{
        .read =
            [](const AnyJsonForm& form, JsonReader& in, uint32_t node, void* value) {
                if (in.tree[node].kind != JsonKind::Object) return in.wrong_type(node, form.expected);
                return read_map(form, in, node, *static_cast<NameMap<T>*>(value), repeat);
            },
        .write =
            [](const AnyJsonForm& form, JsonWriter& out, const void* value) {
                out.begin_object();
                write_entries(*form.inner, out, *static_cast<const NameMap<T>*>(value));
                out.end_object();
            },
        .shape = JsonShape::Map,
        .inner = &inner_form,
        .name = &name_form,
        .expected = expected,
    }};
}

// ---- One value

template <class T>
Result<T, JsonReadFault> read_json(const JsonTree& tree, uint32_t node, JsonDialect dialect,
                                   const JsonForm<T>& form = json_form<T>) {
    JsonReader in{tree, dialect};
    T value{};
    if (!form.read(form, in, node, &value)) return fail(std::move(in.fault));
    return value;
}

template <class T>
void write_json(JsonWriter& out, const T& value, const JsonForm<T>& form = json_form<T>) {
    form.write(form, out, &value);
}

}  // namespace stage
