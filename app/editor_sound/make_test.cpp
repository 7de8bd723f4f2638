// Tests sounds from descriptions, with stand-ins for the voice service and the shared pool.
#include "editor_sound/make.h"

#include <gmock/gmock.h>

#include <future>
#include <list>
#include <ranges>

#include "backend/services.h"
#include "backend/stand_in.h"
#include "base/files.h"
#include "base/text/base64.h"
#include "command/ask.h"
#include "editor_sound/commands.h"
#include "editor_sound/connection.h"
#include "editor_sound/recipes.h"
#include "editor_sound/system_voice.h"
#include "editor_sound/test_library.h"
#include "platform/secrets.h"
#include "system/markers.h"

namespace app {
namespace {

using stage::JsonValue;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

const std::string sfx_request = "POST /v1/sound-generation?output_format=mp3_44100_128",
                  voices_request = "GET /v2/voices?page_size=1",
                  no_key = "ElevenLabs 키가 없어요. 소리 화면의 '연결' 에서 넣어 주세요";

// Never destroyed, since work in the background may still use it.
App& lasting_app() {
    // A list never moves its elements, so the references handed out earlier stay valid when
    // another test adds its App.
    static auto& all = *new std::list<App>;
    return all.emplace_back();
}

// Two local servers stand in for the voice service and the pool, and the keyring is kept in
// memory. Members are set up in the order service, pool, secrets, app, before the constructor's
// body uses them.
class MakeSound : public TestLibrary {
  protected:
    MakeSound() {
        service_addresses() = {.voice = service.address(), .backend = pool.address()};
        app.state.manage(secrets);
        service.answer(voices_request, {.body = "{}"});
        service.answer(sfx_request, {.body = tone(440)});
    }
    // Half a second of sound, as MP3 by default.
    std::string tone(int pitch, const std::string& format = "mp3") {
        stage::ChildCommand command{find_ffmpeg()->string(), {"-v", "error", "-f", "lavfi", "-i"}};
        command.add({"sine=d=0.5:f=" + std::to_string(pitch), "-f", format, "-"});
        command.output = true;
        return stage::run_child(command)->output;
    }
    void connect() {
        ASSERT_TRUE(save_voice_service_key(app, " key-1 "));
        // Taking the recorded requests empties the list, so tests don't count the one that checked
        // the key.
        service.asked();
    }
    void log_in() {
        secrets->store("mivex_api_session", R"({"token":"token-1","address":")" + pool.address() + "\"}")
            .value();
        put_marker("mivex_api.saved").value();
    }
    std::string fault(const SoundAsk& ask) {
        const auto made = make_sound(app, ask);
        return made ? "made" : made.error().text;
    }
    // Waits for requests that are made in the background.
    std::vector<StandInService::Asked> wait_for_pool(size_t count) {
        std::vector<StandInService::Asked> all;
        // Gives up after 500 rounds of 10 ms, about 5 seconds, and returns what has come so far,
        // so callers check the size. It can return more than count, since a round takes everything
        // recorded.
        for (int i = 0; i < 500 && all.size() < count; ++i) {
            for (auto& each : pool.asked()) all.push_back(std::move(each));
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        return all;
    }

    StandInService service, pool;
    std::shared_ptr<SecretStore> secrets = create_secret_memory();
    App& app = lasting_app();
};

TEST_F(MakeSound, TheKeyIsCheckedAndKeptInTheKeyring) {
    EXPECT_EQ(fault({.kind = "sfx", .text = "종"}), no_key);
    EXPECT_EQ(save_voice_service_key(app, " \n").error().text, "키를 적어 주세요");
    // A line break can't be part of a header value, so this key fails before anything is sent. The
    // message may not repeat the key.
    EXPECT_THAT(save_voice_service_key(app, "secret\nline").error().text,
                AllOf(HasSubstr("ElevenLabs 에 연결하지 못했어요: "), Not(HasSubstr("secret"))));
    EXPECT_THAT(service.requests(), IsEmpty());

    // The service explains itself in three shapes: detail as an object with a message, as plain
    // text, or as a list of items with msg. Without readable JSON the text after the status stays
    // empty.
    const std::pair<StandInAnswer, std::string> refusals[] = {
        {{401, R"({"detail":{"message":"가"}})"}, "ElevenLabs 키가 맞지 않거나 권한이 없어요. 가"},
        {{429, R"({"detail":"나"})"}, "ElevenLabs 크레딧이나 한도를 다 썼어요. 나"},
        {{402, R"({"detail":[{"msg":"다"}]})"}, "ElevenLabs 크레딧이나 한도를 다 썼어요. 다"},
        {{403, "<html>"}, "ElevenLabs 오류 403 Forbidden. "},
        {{302, "", "Location: " + pool.address() + "/\r\n"}, "ElevenLabs 오류 302 Found. "},
    };
    for (const auto& [answer, text] : refusals) {
        service.answer(voices_request, answer);
        EXPECT_EQ(save_voice_service_key(app, "key-1").error().text, text);
    }
    EXPECT_THAT(pool.requests(), IsEmpty());  // redirects don't get the key
    EXPECT_FALSE(has_voice_service_key());

    service.answer(voices_request, {.body = "{}"});
    connect();
    EXPECT_EQ(secrets->read("elevenlabs_api_key"), "key-1");
    // The file on disk only marks that a key exists; it is empty, and the key itself lies in the
    // keyring.
    EXPECT_EQ(std::filesystem::file_size(folder / "elevenlabs.saved"), 0);
    EXPECT_TRUE(forget_voice_service_key(app) && forget_voice_service_key(app));
    EXPECT_EQ(voice_service_key(app).error().text, no_key);
}

TEST_F(MakeSound, TheSameSoundIsMadeOnce) {
    connect();
    // The outer blanks are trimmed from the text that is sent, while the three inside stay; only
    // the title is reduced to single spaces.
    const SoundAsk bell = {.kind = "sfx", .text = "  유리컵   부딪힘 ", .seconds = 1};
    std::vector<std::future<MadeSound>> both;
    // All three ask at once. One makes the sound, and the others wait for their turn and find it
    // in the library. The lambdas refer to local variables, which stay alive because get waits for
    // each result.
    for (int i = 0; i < 3; ++i)
        both.push_back(std::async(std::launch::async, [&] { return *make_sound(app, bell); }));
    int reused = 0;
    for (auto& made : both) reused += made.get().reused;
    EXPECT_EQ(reused, 2);
    const auto asked = service.asked();
    ASSERT_THAT(asked, SizeIs(1));
    EXPECT_EQ(asked[0].header("xi-api-key"), "key-1");
    EXPECT_EQ(asked[0].body,
              R"({"duration_seconds":1.0,"model_id":"eleven_text_to_sound_v2","text":"유리컵   부딪힘"})");

    const MadeSound made = *make_sound(app, bell);
    EXPECT_EQ(made.sound.title, "유리컵 부딪힘");
    EXPECT_EQ(made.sound.source, "elevenlabs");
    // The length is measured in the file, which lasts half a second, not taken from the 1 second
    // asked for. The tolerance leaves room for MP3 padding.
    EXPECT_NEAR(made.sound.seconds, 0.5, 0.1);
    EXPECT_THAT(pool.requests(), IsEmpty());  // nobody is logged in
}

TEST_F(MakeSound, WhatAFilmUsesStays) {
    connect();
    SoundAsk bell = {.kind = "sfx", .text = "종"};
    const SoundEntry first = make_sound(app, bell)->sound;
    const auto before = stage::read_file(first.path);
    use_in_project(first.path);
    bell.fresh = true;
    service.answer(sfx_request, {.body = "no sound at all"});
    EXPECT_EQ(fault(bell), "소리가 없는 파일이에요");
    service.answer(sfx_request, {.body = tone(880).substr(0, 4000), .missing = 100});
    EXPECT_THAT(fault(bell), HasSubstr("소리를 받지 못했어요: "));
    service.answer(sfx_request, {.status = 402});
    EXPECT_EQ(fault(bell), "ElevenLabs 크레딧이나 한도를 다 썼어요. ");
    // After three failed attempts the ask without fresh still gives the first sound, unchanged.
    EXPECT_EQ(make_sound(app, {.kind = "sfx", .text = "종"})->sound, first);

    service.answer(sfx_request, {.body = tone(880)});
    const SoundEntry second = make_sound(app, bell)->sound;
    // fresh isn't part of the key, so both sounds share it and the path tells them apart. The
    // film's file keeps its bytes.
    EXPECT_EQ(second.key, first.key);
    EXPECT_NE(second.path, first.path);
    EXPECT_EQ(stage::read_file(first.path), before);
}

TEST_F(MakeSound, RequestsAsTheServiceKnowsThem) {
    const struct {
        CheckedAsk ask;
        std::string path, body;
    } cases[] = {
        {{.kind = "sfx", .text = "t"},
         "sound-generation",
         R"({"model_id":"eleven_text_to_sound_v2","text":"t"})"},
        {{.kind = "sfx", .text = "t", .seconds = 45},
         "sound-generation",
         R"({"duration_seconds":30.0,"model_id":"eleven_text_to_sound_v2","text":"t"})"},
        {{.kind = "bgm", .text = "t"},
         "music",
         R"({"force_instrumental":true,"model_id":"music_v2_5","music_length_ms":30000,"prompt":"t"})"},
        {{.kind = "bgm", .text = "t", .seconds = 1},
         "music",
         R"({"force_instrumental":true,"model_id":"music_v2_5","music_length_ms":3000,"prompt":"t"})"},
        {{.kind = "voice", .text = "t", .voice = "eleven:aB3", .speed = 3},
         "text-to-speech/aB3",
         R"({"model_id":"eleven_multilingual_v2","text":"t","voice_settings":{"speed":1.2}})"},
    };
    for (const auto& c : cases) {
        const auto request = build_voice_service_request(c.ask);
        EXPECT_EQ(request->path, "/v1/" + c.path + "?output_format=mp3_44100_128");
        EXPECT_EQ(stage::json_text(request->body), c.body);
    }
    // The ID goes into the path, so signs such as - or / are refused. A system voice is refused as
    // well, since generate never sends one here.
    for (const char* voice : {"", "eleven:", "eleven:a-b", "eleven:../x", "macos:ko"}) {
        EXPECT_EQ(build_voice_service_request({.kind = "voice", .text = "t", .voice = voice}).error().text,
                  "성우를 골라 주세요");
    }
    // 1.004 and 1 count as the same speed, 1.006 doesn't, so tiny differences don't cost a new
    // sound.
    const auto key = [](double speed) { return cache_key({.kind = "voice", .text = "t", .speed = speed}); };
    EXPECT_EQ(key(1), key(1.004));
    EXPECT_NE(key(1), key(1.006));

    std::string long_text;
    // Each 가 takes three bytes in UTF-8, so 12000 bytes pass: the limit counts characters.
    for (int i = 0; i < 4000; ++i) long_text += "가";
    EXPECT_TRUE(check_ask({.kind = "sfx", .text = long_text}));
    EXPECT_EQ(check_ask({.kind = "?", .text = long_text + "가"}).error().text,
              "글이 너무 길어요. 4000자 안으로 나눠 주세요");
    EXPECT_EQ(check_ask({.kind = "?", .text = " \n"}).error().text, "무엇을 만들지 적어 주세요");
    EXPECT_EQ(check_ask({.kind = "SFX", .text = "t"}).error().text, "kind 는 sfx · bgm · voice 중 하나예요");
}

TEST_F(MakeSound, OthersMayHaveMadeItAlready) {
    connect();
    log_in();
    // One description serves the lookup and the search. Its score of 0.94 lies just above the
    // required 0.93, which only the search looks at.
    const auto in_pool = [&](const std::string& key, const std::string& format = "wav",
                             const std::string& id = "p1") {
        return R"({"id":")" + id + R"(","format":")" + format + R"(","cache_key":")" + key +
               R"(","title":"풍경","about":"바람 종","source":"elevenlabs","tags":["종"],"seconds":0.5,"score":0.94})";
    };
    const auto data = [](const std::string& sound) { return R"({"data":[)" + sound + "]}"; };
    pool.answer("GET /v1/sounds/p1/audio", {.body = tone(300, "wav")});
    pool.answer("POST /v1/sounds/lookup", {.body = data("")});
    pool.answer("POST /v1/sounds/search", {.body = data(in_pool("eleven:abc"))});
    const MadeSound found = *make_sound(app, {.kind = "sfx", .text = "바람에 흔들리는 종"});
    EXPECT_TRUE(found.reused);
    EXPECT_EQ(found.sound.key, "eleven:abc");
    EXPECT_THAT(found.sound.tags, ElementsAre("종"));
    EXPECT_THAT(service.requests(), IsEmpty());
    EXPECT_EQ(pool.asked()[0].header("authorization"), "Bearer token-1");

    // If a sound from the pool isn't what it claims to be, or would replace the user's own, a new one is
    // made.
    pool.answer("GET /v1/sounds/p2/audio", {.body = "#EXTM3U\n/etc/passwd"});
    // In order: a key kept for the user's own sounds, an empty key, an unsupported format, an ID
    // with a slash, and a file that calls itself WAV but holds a playlist. Each has its own text,
    // so the library can't answer before the pool.
    const std::pair<std::string, std::string> useless[] = {{"성냥", in_pool("own:1")},
                                                           {"장작", in_pool("")},
                                                           {"물결", in_pool("eleven:d", "ogg")},
                                                           {"기차", in_pool("eleven:d", "wav", "a/b")},
                                                           {"문소리", in_pool("eleven:d", "wav", "p2")}};
    for (const auto& [text, sound] : useless) {
        pool.answer("POST /v1/sounds/lookup", {.body = data(sound)});
        EXPECT_FALSE(make_sound(app, {.kind = "sfx", .text = text})->reused) << sound;
    }
    EXPECT_THAT(service.requests(), SizeIs(std::size(useless)));
    wait_for_pool(std::size(useless));
}

TEST_F(MakeSound, MadeSoundsGoToTheAccount) {
    connect();
    log_in();
    // A pool that fails is only reported, and the sound is made anyway. The lookup is the first of
    // the two requests awaited below, the upload the second.
    pool.answer("POST /v1/sounds/lookup", {.status = 500});
    const SoundEntry made = make_sound(app, {.kind = "sfx", .text = "종"})->sound;
    const auto asked = wait_for_pool(2);
    ASSERT_THAT(asked, SizeIs(2));
    EXPECT_EQ(asked[1].request, "PUT /v1/sounds/" + short_hash_hex({made.key}));
    EXPECT_EQ(asked[1].body, stage::read_file(made.path));
    const auto about = stage::parse_json(*stage::base64_bytes(asked[1].header("x-sound-meta")));
    EXPECT_EQ(*about->find("cache_key"), JsonValue(made.key));

    // Being logged in isn't enough: with the cloud off, nothing is looked up, uploaded or shared
    // as a recipe.
    ASSERT_TRUE(switch_sound_cloud(false));
    EXPECT_TRUE(make_sound(app, {.kind = "sfx", .text = "북", .fresh = true}));
    EXPECT_TRUE(learn_recipes(app, {{.trigger_id = "t", .sound_key = "s"}}));
    EXPECT_THAT(pool.requests(), IsEmpty());
}

TEST_F(MakeSound, TheComputerReadsWithoutAKey) {
    const std::string list =
        "Pty Language       Age/Gender VoiceName          File                 Other Languages\n"
        " 5  ko              --/M      Korean             ko                   \n"
        " 2  en-gb           --/M      English_(Great_Britain) gmw/en               (en 2)\n"
        " 5  en-us           --/M      us-mbrola-2        mb/mb-us2            (en 7)\n";
    std::vector<std::string> ids;
    for (const auto& voice : parse_system_voices(list))
        ids.push_back(voice.id + "|" + voice.name + "|" + voice.lang);
    // Korean gets a second, higher voice, underscores become spaces, and the MBROLA voice is left
    // out.
    EXPECT_THAT(ids, ElementsAre("macos:ko|Korean|ko", "macos:ko+f3|Korean (high)|ko",
                                 "macos:en-gb|English (Great Britain)|en-gb"));

    SoundAsk ask = {.kind = "voice", .text = "안녕하세요. [[h@]] 3월 5일입니다.", .voice = "macos:ko"};
    const SoundEntry normal = make_sound(app, ask)->sound;
    EXPECT_EQ(normal.source, "macos");
    EXPECT_TRUE(normal.path.ends_with(".wav"));
    const std::string file = *stage::read_file(normal.path);
    // Bytes 24 and 25 of a WAV hold the low end of the sample rate, lowest byte first: 68 + 256 *
    // 172 = 44100.
    EXPECT_EQ(uint8_t(file[24]) + 256 * uint8_t(file[25]), 44100);
    // The last tenth of a second can still be heard.
    const auto is_heard = [&](size_t at) { return std::abs(int8_t(file[file.size() - 2 * at - 1])) > 1; };
    // Looks at the high byte of the last 4410 samples of 16 bits. A value of -1, 0 or 1 counts as
    // silence, which covers samples from -256 to 511.
    EXPECT_TRUE(std::ranges::any_of(std::views::iota(0, 4410), is_heard));
    ask.speed = 2;
    // Held to 1.2 as for the service, the sound would still last about 0.83 of the normal time, so
    // this also shows that 2 isn't cut to 1.2.
    EXPECT_LT(make_sound(app, ask)->sound.seconds, normal.seconds * 0.7);
    // A name that could be read as an option or a path is refused with the same message as a
    // missing one.
    for (const char* voice : {"macos:", "macos:--help", "macos:../x"}) {
        ask.voice = voice;
        EXPECT_EQ(fault(ask), "성우를 골라 주세요");
    }
    EXPECT_THAT(service.requests(), IsEmpty());
}

TEST_F(MakeSound, LearnsWhichSoundGoesWithWhat) {
    const int64_t most = std::numeric_limits<int64_t>::max();
    ASSERT_TRUE(learn_recipes(app, {{"t", "a", 7, -120, 1, -3, true}, {"t", "b", -1, 0, most, 2}}));
    // The later call replaces gain and offset but adds to the counts: 2 + 1 is 3, and the largest
    // number stays instead of overflowing. Gain 7 is stored as 4, and a count of -3 as 0. The mark
    // moves from a to b, since b now claims it for the same trigger.
    ASSERT_TRUE(learn_recipes(app, {{"t", "b", 0.5, 10, 1, 1, true}}));
    EXPECT_THAT(*list_recipes(), ElementsAre(Recipe{"t", "a", 4, -120, 1, 0, false},
                                             Recipe{"t", "b", 0.5, 10, most, 3, true}));
    ASSERT_TRUE(forget_recipe("t", "a") && forget_recipe("t", "a"));
    EXPECT_THAT(*list_recipes(), SizeIs(1));

    log_in();
    ASSERT_TRUE(learn_recipes(app, std::vector<Recipe>(250, {"t", "c", 7, 0, -1, 0, true})));
    // 250 recipes go out in three requests, the last with the 50 left over. Those learned above
    // weren't sent, as nobody was logged in.
    const auto asked = wait_for_pool(3);
    ASSERT_THAT(asked, SizeIs(3));
    const auto sent = stage::parse_json(asked[2].body);
    EXPECT_THAT(*sent->find("items")->get<JsonValue::Array>(), SizeIs(50));
    EXPECT_THAT(asked[0].body, HasSubstr(R"({"gain":7.0,"kept":0,"offset_ms":0.0,"removed":0,)"));
}

// Calls the commands as pages do.
TEST_F(MakeSound, ListsTheVoicesOfBoth) {
    const auto ask = [&](const std::string& name, const std::string& args) {
        return ask_command(app, sound_making_commands, name, args);
    };
    EXPECT_THAT(ask("sound_voices", "{}"),
                AllOf(HasSubstr(R"({"id":"macos:ko","lang":"ko","name":"Korean","source":"macos"})"),
                      Not(HasSubstr("eleven"))));
    connect();
    // The entry 3 is no object and still gives a row, with null for what is missing. Languages
    // without a name are skipped, and the label's description wins over the outer one.
    service.answer("GET /v2/voices?page_size=100", {.body = R"({"voices":[{"voice_id":"v1","name":"서연",
        "labels":{"description":"차분함"},"description":"x","verified_languages":[{"language":"en"},{},{"language":"ko"}]},
        3]})"});
    EXPECT_THAT(
        ask("sound_voices", "{}"),
        HasSubstr(R"({"about":"차분함","id":"eleven:v1","lang":"en,ko","name":"서연","source":"elevenlabs"},)"
                  R"({"about":null,"id":"eleven:","lang":"","name":null,"source":"elevenlabs"}])"));
    // A refused key fails the whole command with a code of its own, instead of giving a shorter
    // list.
    service.answer("GET /v2/voices?page_size=100", {.status = 401});
    EXPECT_EQ(ask("sound_voices", "{}"),
              R"(refused {"code":"voice_key","message":"ElevenLabs 키가 맞지 않거나 권한이 없어요. "})");

    // An item may be an array by position or an object, and unknown fields such as x are ignored.
    EXPECT_EQ(
        ask("sound_learn", R"({"items":[["t","a",0.6],{"trigger_id":"t","sound_key":"b","gain":1,"x":1}]})"),
        "null");
    EXPECT_THAT(ask("sound_learn", R"({"items":[["t","a"]]})"), HasSubstr("invalid args"));
    EXPECT_THAT(ask("sound_learn", R"({"items":[{"trigger_id":"t","sound_key":"b","gain":1,"kept":1.5}]})"),
                HasSubstr("invalid args"));
    EXPECT_THAT(ask("sound_recipes", "{}"),
                HasSubstr(R"("sound_key":"a","gain":0.6,"offset_ms":0.0,"kept":0)"));
}

}  // namespace
}  // namespace app
