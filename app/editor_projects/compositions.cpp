// Stores the current scene of every project and analysed video.
#include "base/json/fault.h"
#include "base/json/member.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "editor_projects/tables.h"
#include "media/server.h"

namespace app {

using namespace stage;

// The pointer is null if `tracks` is missing or isn't an array. An empty array counts as a
// timeline.
bool has_tracks(const JsonValue& scene) {
    return json_at<JsonValue::Array>(scene, {"tracks"});
}

ProjectAnswer<JsonValue> read_project_json(std::string_view text) {
    auto value = parse_json(text);
    // Adds the place in the text where parsing stopped, so that the reader can find the fault.
    if (!value) return fail(message_at(value.error().message, json_place(text, value.error().end)));
    return *std::move(value);
}

ProjectAnswer<JsonValue> check_stored_composition(std::string_view text) {
    auto scene = read_project_json(text);
    if (!scene) return fail(fill("저장된 내용이 깨졌어요 ({})", scene.error()));
    if (!has_tracks(*scene)) return fail("저장된 내용에 타임라인이 없어요");
    return scene;
}

ProjectAnswer<std::optional<JsonValue>> load_foundry_composition(const std::string& id) {
    if (!is_store_id(id)) return fail("잘못된 프로젝트예요");
    Database database = TRY(open_foundry_db());
    const auto text = TRY(read_composition_text(database, id));
    // Nothing stored is a normal result and differs from stored text that fails the check below.
    if (!text) return std::nullopt;
    return TRY(check_stored_composition(*text));
}

ProjectAnswer<void> store_foundry_composition(const std::string& id, const JsonValue& scene) {
    if (!is_store_id(id) || !has_tracks(scene)) return fail("올바른 컴포지션 형식이 아니에요");
    Database database = TRY(open_foundry_db());
    Transaction transaction = TRY(Transaction::begin(database));
    // A stored scene that is broken or has no timeline stops the save, so that its text isn't
    // overwritten and can still be recovered. Reading inside the transaction ties this check to
    // the text that the write replaces.
    if (const auto text = TRY(read_composition_text(database, id))) TRY(check_stored_composition(*text));
    TRY(write_composition_text(database, id, json_text(scene), int64_t(unix_time_ms())));
    return transaction.commit();
}

}  // namespace app
