// Reasons why an edit, an undo or the opening of a session failed.
#pragma once

#include "stage-doc/check/issue.h"

namespace stage {

// Each error has a code for tools, a text pattern for people, and the names of its members in order. The
// first `ids` members are IDs.
namespace edit_error {
// The places in the pattern are filled in member order, so names, fields and pattern have to be
// changed together. debug_edit_error wraps the first `ids` members in Id(…).
struct Text {
    std::string_view code, pattern;
    std::array<std::string_view, 3> members = {};
    size_t ids = 0;
    // Stops at the first empty name, so names must fill the array from the front: {"target",
    // "prop"} gives 2.
    constexpr size_t count() const {
        size_t count = 0;
        while (count < members.size() && !members[count].empty()) ++count;
        return count;
    }
};

// A single ID, used for both the message and the debug form: a becomes Id("a") in logs.
struct NotFound {
    std::string target;
    static constexpr Text text = {"not_found", "{}: 없는 대상이다", {"target"}, 1};
    bool operator==(const NotFound&) const = default;
};
// `expected` goes into the message as it is, so it is a word for people and not an ID.
struct WrongTarget {
    std::string target, expected;  // what it should have been, such as 그림판
    static constexpr Text text = {"wrong_target", "{}: {}이(가) 아니다", {"target", "expected"}, 1};
    bool operator==(const WrongTarget&) const = default;
};
// Both members count as IDs, so the debug text wraps the lock's layer as well as the target.
struct Locked {
    std::string target, locked_by;  // the locked layer
    static constexpr Text text = {
        "locked", "{}: 잠긴 레이어라 고칠 수 없다(잠근 레이어: {})", {"target", "locked_by"}, 2};
    bool operator==(const Locked&) const = default;
};
struct IdTaken {
    std::string id;
    static constexpr Text text = {"id_taken", "{}: 이미 쓰는 ID다", {"id"}, 1};
    bool operator==(const IdTaken&) const = default;
};
// The message explains that automatic forms, such as layer-2, can't be chosen by hand.
struct ReservedId {
    std::string id;
    static constexpr Text text = {
        "reserved_id",
        "{}: 자동 ID 모양(scene-, board-, layer-, media-, part- 뒤에 숫자)은 직접 정할 수 없다",
        {"id"},
        1};
    bool operator==(const ReservedId&) const = default;
};
// The layer type and the property are plain text; only the target is an ID.
struct NoSuchProp {
    std::string target, layer_type, prop;
    static constexpr Text text = {
        "no_such_prop", "{}: {} 레이어에는 {} 속성이 없다", {"target", "layer_type", "prop"}, 1};
    bool operator==(const NoSuchProp&) const = default;
};
// The same for a part, which is described by its kind instead of a layer type.
struct NoSuchPartProp {
    std::string target, kind, prop;
    static constexpr Text text = {
        "no_such_part_prop", "{}: {} 부품에는 {} 속성이 없다", {"target", "kind", "prop"}, 1};
    bool operator==(const NoSuchPartProp&) const = default;
};
// The kind is a name from a table and not an ID, so `ids` stays 0.
struct UnknownKind {
    std::string kind;
    static constexpr Text text = {"unknown_kind", "{}: 종류 표에 없는 부품 종류다", {"kind"}};
    bool operator==(const UnknownKind&) const = default;
};
// Since `ids` is 0, the debug text shows the target as a plain string. JSON and debug text still
// contain the property.
struct BadValue {
    std::string target, prop, reason;  // the property isn't part of the message
    static constexpr Text text = {"bad_value", "{}: {}", {"target", "prop", "reason"}};
    bool operator==(const BadValue&) const = default;
};
// Unlike BadValue, the message names the property, joined to the target by a dot: layer-2.opacity.
struct BadKeys {
    std::string target, prop, reason;
    static constexpr Text text = {"bad_keys", "{}.{}: {}", {"target", "prop", "reason"}, 1};
    bool operator==(const BadKeys&) const = default;
};
// `what` says where the time was given, such as add_layer. The value is in seconds and may be NaN
// or infinite, which JSON shows as null.
struct BadTime {
    std::string what;
    double value = 0;
    static constexpr Text text = {
        "bad_time", "{}: 시각 {}초는 0~86400초 안의 유한한 수여야 한다", {"what", "value"}};
    bool operator==(const BadTime&) const = default;
};
// Both members are plain text, and the reason has to make sense after "what: ".
struct BadRange {
    std::string what, reason;
    static constexpr Text text = {"bad_range", "{}: {}", {"what", "reason"}};
    bool operator==(const BadRange&) const = default;
};
// `relation` and `chain` are finished texts that the message takes over unchanged.
struct Cycle {
    std::string target, relation, chain;
    static constexpr Text text = {"cycle", "{}: {} 순환이다: {}", {"target", "relation", "chain"}, 1};
    bool operator==(const Cycle&) const = default;
};
// The reason ends the sentence that starts with the two scenes, so it must be a predicate such as
// 겹친다.
struct Overlap {
    std::string scene, other, reason;
    static constexpr Text text = {"overlap", "장면 {}: 장면 {}과(와) {}", {"scene", "other", "reason"}, 2};
    bool operator==(const Overlap&) const = default;
};
// `users` is one finished text, not a list, so whoever creates the error has to join several
// users.
struct InUse {
    std::string target, users;
    static constexpr Text text = {"in_use", "{}: {}이(가) 쓰고 있어 지울 수 없다", {"target", "users"}};
    bool operator==(const InUse&) const = default;
};
// The time is in seconds; a time of 2 reads "2초" in the message and 2.0 in JSON.
struct NoKey {
    std::string target, prop;
    double time = 0;
    static constexpr Text text = {"no_key", "{}.{}: {}초에 키가 없다", {"target", "prop", "time"}, 1};
    bool operator==(const NoKey&) const = default;
};
// The counterpart of NoKey: a key is already at this time.
struct KeyExists {
    std::string target, prop;
    double time = 0;
    static constexpr Text text = {
        "key_exists", "{}.{}: {}초에 이미 키가 있다", {"target", "prop", "time"}, 1};
    bool operator==(const KeyExists&) const = default;
};
// Keys take precedence over a fixed value, so setting one would have no effect. The message names
// both ways out: set_key, or clear_channel first.
struct Keyed {
    std::string target, prop;
    static constexpr Text text = {"keyed",
                                  "{}.{}: 키가 있는 속성이라 고정 값이 쓰이지 않는다. set_key로 바꾸거나 "
                                  "clear_channel로 키를 먼저 지운다",
                                  {"target", "prop"},
                                  1};
    bool operator==(const Keyed&) const = default;
};
// Keeps the ID of an object deleted in this session from being used for something else. `was` and
// `now` are texts that describe the old and the new object.
struct RetiredId {
    std::string id, was, now;
    static constexpr Text text = {"retired_id",
                                  "{}: 이 세션에서 지운 {}의 ID라 {}에 다시 쓰지 않는다. 다른 ID를 쓴다",
                                  {"id", "was", "now"},
                                  1};
    bool operator==(const RetiredId&) const = default;
};
// For reasons without a type of their own, such as a target that finish_property_command finds
// neither as a layer nor as a part.
struct Invalid {
    std::string target, reason;
    static constexpr Text text = {"invalid", "{}: {}", {"target", "reason"}};
    bool operator==(const Invalid&) const = default;
};
// `expected` is the revision the command was based on, `actual` the one the document has now, such
// as 4 and 7.
struct StaleRevision {
    uint64_t expected = 0, actual = 0;
    static constexpr Text text = {
        "stale_revision", "개정 {}을(를) 보고 만든 명령인데 문서는 이미 개정 {}이다", {"expected", "actual"}};
    bool operator==(const StaleRevision&) const = default;
};
// The message shows only the first issue and how many others there are; JSON and debug text list
// them all.
struct Check {
    Issues issues;  // errors only
    static constexpr Text text = {"check", "명령을 적용한 뒤 문서 검사에서 오류가 났다: {}", {"issues"}};
    bool operator==(const Check&) const = default;
};
// Without member names count() is 0, so the pattern must not have any places to fill.
struct NothingToUndo {
    static constexpr Text text = {"nothing_to_undo", "되돌릴 작업이 없다"};
    bool operator==(const NothingToUndo&) const = default;
};
struct NothingToRedo {
    static constexpr Text text = {"nothing_to_redo", "다시 할 작업이 없다"};
    bool operator==(const NothingToRedo&) const = default;
};
// Refuses a batch that contains no commands.
struct Empty {
    static constexpr Text text = {"empty", "명령이 하나도 없다"};
    bool operator==(const Empty&) const = default;
};
}  // namespace edit_error

using EditError =
    std::variant<edit_error::NotFound, edit_error::WrongTarget, edit_error::Locked, edit_error::IdTaken,
                 edit_error::ReservedId, edit_error::NoSuchProp, edit_error::NoSuchPartProp,
                 edit_error::UnknownKind, edit_error::BadValue, edit_error::BadKeys, edit_error::BadTime,
                 edit_error::BadRange, edit_error::Cycle, edit_error::Overlap, edit_error::InUse,
                 edit_error::NoKey, edit_error::KeyExists, edit_error::Keyed, edit_error::RetiredId,
                 edit_error::Invalid, edit_error::StaleRevision, edit_error::Check, edit_error::NothingToUndo,
                 edit_error::NothingToRedo, edit_error::Empty>;

std::string fmt_edit_error(const EditError& error);
// The view points to a constant of the error type, so it stays valid after the error is gone.
std::string_view edit_error_code(const EditError& error);
// The code and the named members, for tools and pages.
JsonValue::Object edit_error_to_json(const EditError& error);
// For logs: NotFound { target: Id("layer-2") }
std::string debug_edit_error(const EditError& error);

// An index of 0 names a command too, so test whether there is a value and not whether it is zero.
struct BatchError {
    EditError error;
    std::optional<size_t> index;  // which command; nothing if the batch as a whole is refused
};

}  // namespace stage
