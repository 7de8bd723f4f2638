#include "editor_sound/recipes.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "command/page_requests.h"
#include "editor_sound/connection.h"
#include "system/workers.h"

namespace app {

using namespace stage;

namespace {

constexpr int64_t most = std::numeric_limits<int64_t>::max();
constexpr size_t max_upload = 100;

constexpr std::string_view upsert = R"(
INSERT INTO sound_recipes (trigger_id, sound_key, gain, offset_ms, kept, removed, pinned, updated_at)
VALUES (?1,?2,?3,?4,?5,?6,?7,?8)
ON CONFLICT(trigger_id, sound_key) DO UPDATE SET gain = excluded.gain, offset_ms = excluded.offset_ms,
  kept = CASE WHEN kept > 9223372036854775807 - excluded.kept THEN 9223372036854775807
              ELSE kept + excluded.kept END,
  removed = CASE WHEN removed > 9223372036854775807 - excluded.removed THEN 9223372036854775807
                 ELSE removed + excluded.removed END,
  pinned = MAX(pinned, excluded.pinned), updated_at = excluded.updated_at)";

JsonValue number_or_null(double number) {
    return std::isfinite(number) ? JsonValue(number) : JsonValue();
}

JsonValue upload_form(const Recipe& recipe) {
    return JsonValue::Object{{"gain", number_or_null(recipe.gain)},
                             {"kept", recipe.kept + (recipe.pinned && recipe.kept < most)},
                             {"offset_ms", number_or_null(recipe.offset_ms)},
                             {"removed", recipe.removed},
                             {"sound_key", recipe.sound_key},
                             {"trigger_id", recipe.trigger_id}};
}

void upload_recipes(App& app, std::span<const Recipe> recipes) {
    for (size_t at = 0; at < recipes.size(); at += max_upload) {
        JsonValue::Array items;
        for (const Recipe& recipe : recipes.subspan(at, std::min(max_upload, recipes.size() - at))) {
            items.push_back(upload_form(recipe));
        }
        const auto sent = call_backend_json(app, "POST", "/v1/sound-recipes",
                                            JsonValue::Object{{"items", std::move(items)}});
        if (!sent) std::fputs(fill("짝꿍을 내 계정에 올리지 못했어요: {}\n", sent.error()).c_str(), stderr);
    }
}

template <class T>
T read(const SqlValue& value) {
    const T* found = std::get_if<T>(&value);
    return found ? *found : T();
}

}  // namespace

SoundAnswer<void> learn_recipes(App& app, const std::vector<Recipe>& recipes) {
    Database database = TRY(open_sound_db());
    const int64_t now = int64_t(unix_time_ms());
    Transaction transaction = TRY(Transaction::begin(database));
    for (const Recipe& recipe : recipes) {
        if (recipe.pinned) {
            TRY(database.query("UPDATE sound_recipes SET pinned = 0 WHERE trigger_id = ?1",
                               {recipe.trigger_id}));
        }
        TRY(database.query(upsert, {recipe.trigger_id, recipe.sound_key, std::clamp(recipe.gain, 0.0, 4.0),
                                    recipe.offset_ms, std::max<int64_t>(recipe.kept, 0),
                                    std::max<int64_t>(recipe.removed, 0), int64_t(recipe.pinned), now}));
    }
    TRY(transaction.commit());
    if (sound_cloud_enabled()) run_on_worker([&app, recipes] { upload_recipes(app, recipes); });
    return {};
}

SoundAnswer<std::vector<Recipe>> list_recipes() {
    Database database = TRY(open_sound_db());
    std::vector<Recipe> recipes;
    for (const SqlRow& row : TRY(database.query(
             "SELECT trigger_id, sound_key, gain, offset_ms, kept, removed, pinned FROM sound_recipes"))) {
        recipes.push_back({read<std::string>(row[0]), read<std::string>(row[1]), read<double>(row[2]),
                           read<double>(row[3]), read<int64_t>(row[4]), read<int64_t>(row[5]),
                           read<int64_t>(row[6]) != 0});
    }
    return recipes;
}

SoundAnswer<void> forget_recipe(const std::string& trigger_id, const std::string& sound_key) {
    Database database = TRY(open_sound_db());
    TRY(database.query("DELETE FROM sound_recipes WHERE trigger_id = ?1 AND sound_key = ?2",
                       {trigger_id, sound_key}));
    return {};
}

}  // namespace app
