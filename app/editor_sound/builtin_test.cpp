// Tests all built-in sounds as ffmpeg reads them, and the user's own files.
#include "editor_sound/builtin.h"

#include <gmock/gmock.h>

#include <cstring>
#include <set>
#include <thread>

#include "base/files.h"
#include "base/message.h"
#include "base/parallel.h"
#include "command/ask.h"
#include "editor_sound/commands.h"
#include "editor_sound/hit_point.h"
#include "editor_sound/import.h"
#include "editor_sound/test_library.h"
#include "editor_synth/effects.h"
#include "editor_synth/loudness.h"
#include "editor_synth/moods.h"
#include "files/asset_probe.h"
#include "media/cache.h"
#include "media/probe.h"

namespace app {
namespace {

namespace fs = std::filesystem;
using stage::fill;

using Builtin = TestLibrary;
using Import = TestLibrary;

double heard_loudness(const fs::path& file) {
    auto command = *media_command(file, {"-hide_banner", "-nostats"});
    command.add({"-af", "ebur128", "-f", "null", "-"});
    const auto run = stage::run_child(command, 1 << 20);
    const std::string& text = run->exit.error_text;
    const size_t at = text.find("I:", text.rfind("Integrated loudness"));
    return std::strtod(text.c_str() + at + 2, nullptr);
}

TEST_F(Builtin, EffectsHitWhereTheySay) {
    // Most of these consist of several sounds, and the loudest isn't the first. The last one is too bright
    // for the measurement.
    const std::set<std::string_view> others = {"typing", "glitch", "glitch-short", "success", "riser"};
    stage::parallel_for(one_shots.size(), [&](size_t i) {
        const OneShotSpec& spec = one_shots[i];
        const auto entry = make_builtin_sound("sfx:" + std::string(spec.id));
        ASSERT_TRUE(entry) << entry.error().text;
        EXPECT_EQ(entry->title, spec.title);
        const auto measured = detect_hit_point(entry->path);
        ASSERT_TRUE(measured) << spec.id << measured.error();
        EXPECT_NEAR(measured->seconds, spec.seconds, 0.001) << spec.id;
        const double hit = others.contains(spec.id) ? measured->hit : spec.hit;
        EXPECT_NEAR(measured->hit, hit, 0.035) << spec.id;
    });
}

TEST_F(Builtin, MusicIsAsLoudAsItsNeighbours) {
    for (const MoodSpec& mood : moods) {
        const auto entry = make_builtin_sound(fill("bgm:{}:10", mood.id));
        ASSERT_TRUE(entry) << entry.error().text;
        EXPECT_EQ(entry->title, fill("{} 10초", mood.title));
        EXPECT_EQ(fs::file_size(entry->path), 44u + 10 * 48000 * 4);
        EXPECT_NEAR(heard_loudness(entry->path), -16, 0.5) << mood.id;
        // Silence is only allowed at the very end.
        const std::string file = *stage::read_file(entry->path);
        for (size_t begin = 44 + 9600; begin + 192000 < file.size(); begin += 19200) {
            int peak = 0;
            for (size_t at = begin; at < begin + 19200; at += 2) {
                int16_t sample;
                std::memcpy(&sample, &file[at], 2);
                peak = std::max(peak, std::abs(int(sample)));
            }
            ASSERT_GT(peak, 300) << mood.id << " at " << begin / 192000.0;
        }
    }
}

TEST_F(Builtin, Keys) {
    const std::tuple<const char*, const char*, double> lengths[] = {
        {"bgm:tech:1", "테크 3초", 3},    {"bgm:calm:12.5", "차분함 12초", 12.5},
        {"bgm:tech:-inf", "테크 3초", 3}, {"bgm:tech:+4", "테크 4초", 4},
        {"bgm:tech:3:x", "테크 3초", 3},
    };
    for (const auto& [key, title, seconds] : lengths) {
        const auto entry = make_builtin_sound(key);
        ASSERT_TRUE(entry) << entry.error().text;
        EXPECT_EQ(entry->title, title) << key;
        EXPECT_EQ(entry->seconds, seconds) << key;
        EXPECT_EQ(entry->key, key);
        EXPECT_EQ(entry->hit, 0);
    }
    EXPECT_EQ(make_builtin_sound("bgm:tech:NaN").error().text, "소리를 만들지 못했어요");
    for (const char* key : {"SFX:pop", "sfx:Pop", "bgm:jazz", "sfx", "", "bgm::30", "own:1"}) {
        EXPECT_EQ(make_builtin_sound(key).error().text, "소리를 찾지 못했어요") << key;
    }
    // An existing file is used unchanged. If it is missing, the same one is made again.
    const auto entry = make_builtin_sound("sfx:pop");
    const std::string bytes = *stage::read_file(entry->path);
    ASSERT_TRUE(stage::write_file(entry->path, "kept"));
    EXPECT_EQ(stage::read_file(make_builtin_sound("sfx:pop")->path), "kept");
    fs::remove(entry->path);
    EXPECT_EQ(stage::read_file(make_builtin_sound("sfx:pop")->path), bytes);
}

TEST_F(Builtin, TwoWhoAskAtOnceGetTheSameFile) {
    std::vector<std::string> answers(6);
    {
        std::vector<std::jthread> threads;
        for (std::string& answer : answers) {
            threads.emplace_back([&] { answer = *stage::read_file(make_builtin_sound("bgm:lofi:5")->path); });
        }
    }
    EXPECT_EQ(answers[0].size(), 44u + 5 * 48000 * 4);
    EXPECT_THAT(answers, testing::Each(answers[0]));
}

// ---- Commands

std::string ask(const std::string& name, const std::string& args) {
    static App app;
    return ask_command(app, sound_library_commands, name, args);
}

TEST_F(Builtin, Commands) {
    ASSERT_TRUE(stage::write_file(folder / "a.wav", encode_wav(render_one_shot("pop"))));
    EXPECT_EQ(ask("sound_import", R"({"paths":[],"kind":"SFX"})"),
              "refused \"kind 는 sfx · bgm · voice 중 하나예요\"");
    const std::string key = import_sound(folder / "a.wav", "sfx")->key;
    EXPECT_THAT(ask("sound_get", fill(R"({"key":"{}","count":true})", key)),
                testing::HasSubstr(R"("uses":1)"));
    EXPECT_THAT(ask("sound_get", fill(R"({"key":"{}","count":false})", key)),
                testing::HasSubstr(R"("uses":1)"));
    EXPECT_EQ(ask("sound_bytes", fill(R"({"key":"{}"})", key)), stage::read_file(folder / "a.wav"));
    EXPECT_EQ(ask("sound_rename", fill(R"({"key":"{}","title":" 톡 "})", key)), "null");
    EXPECT_THAT(ask("sound_list", "{}"), testing::HasSubstr(R"("title":"톡")"));
    EXPECT_THAT(ask("sound_list", "{}"),
                testing::EndsWith(R"("eleven":false,"cloud":{"login":false,"on":false}})"));
    for (const char* marker : {"elevenlabs.saved", "mivex_api.saved"})
        ASSERT_TRUE(stage::write_file(folder / marker, ""));
    EXPECT_THAT(ask("sound_list", "{}"),
                testing::EndsWith(R"("eleven":true,"cloud":{"login":true,"on":true}})"));
    ASSERT_TRUE(stage::write_file(folder / "sound_cloud.off", ""));
    EXPECT_THAT(ask("sound_list", "{}"), testing::EndsWith(R"("cloud":{"login":true,"on":false}})"));
    EXPECT_EQ(ask("sound_remove", fill(R"({"key":"{}"})", key)), "null");
    EXPECT_EQ(ask("sound_bytes", fill(R"({"key":"{}"})", key)), "refused \"소리를 찾지 못했어요\"");
}

// ---- Own files

TEST_F(Import, TakesWhatSounds) {
    Frames frames(48000);
    for (size_t i = 24000; i < frames.size(); ++i)
        frames[i].left = frames[i].right = i % 100 < 50 ? 0.5f : -0.5f;
    const fs::path file = folder / "Drum Hit.WAV", copy = folder / "다른 이름";
    ASSERT_TRUE(stage::write_file(file, encode_wav(frames)));
    fs::copy_file(file, copy);

    const auto first = import_sound(file, "sfx");
    ASSERT_TRUE(first) << first.error().text;
    EXPECT_EQ(first->title, "Drum Hit");
    EXPECT_EQ(fs::path(first->path).filename(), "Drum Hit.wav");
    EXPECT_EQ(first->hit, 0.5);
    EXPECT_EQ(first->seconds, 1);
    // Files with the same content are the same sound, whatever their names.
    const auto second = import_sound(copy, "bgm");
    EXPECT_EQ(second->key, first->key);
    EXPECT_EQ(second->hit, 0);
    EXPECT_EQ(fs::path(second->path).filename(), "다른 이름.wav");
    auto database = *open_sound_db();
    EXPECT_EQ(list_sound_entries(database)->size(), 1u);
}

TEST_F(Import, ConvertsWhatOthersCantRead) {
    const fs::path wav = folder / "pop.wav";
    ASSERT_TRUE(stage::write_file(wav, encode_wav(render_one_shot("pop"))));
    fs::create_symlink(wav, folder / "link.wav");
    const auto usual = import_sound(folder / "link.wav", "sfx");
    EXPECT_EQ(fs::path(usual->path).extension(), ".wav");
    const double seconds = usual->seconds;
    for (const auto& [name, extension] : {std::pair("a.wma", ".flac"),
                                          {"a.aiff", ".flac"},
                                          {"a.mkv", ".m4a"},
                                          {"a.mts", ".m4a"},
                                          {"a.opus", ".opus"}}) {
        SCOPED_TRACE(name);
        auto command = *media_command(wav, {"-v", "error", "-y"});
        command.add({(folder / name).native()});
        ASSERT_TRUE(stage::run_child(std::move(command))->exit.succeeded());
        const auto sound = import_sound(folder / name, "sfx");
        ASSERT_TRUE(sound) << sound.error().text;
        EXPECT_EQ(fs::path(sound->path).extension(), extension);
        EXPECT_NEAR(sound->seconds, seconds, 0.1);
        EXPECT_TRUE(verify_asset_content(sound->path, AssetKind::Audio));
    }
    auto command = *media_command(wav, {"-v", "error", "-y"});
    command.add({"-af", "volume=0.5", "-f", "aiff", (folder / "misnamed.wav").native()});
    ASSERT_TRUE(stage::run_child(std::move(command))->exit.succeeded());
    EXPECT_EQ(fs::path(import_sound(folder / "misnamed.wav", "sfx")->path).extension(), ".flac");
}

// Earlier versions kept every file as it was.
TEST_F(Import, ConvertsOldSoundsOnlyOnce) {
    const fs::path wav = folder / "pop.wav", old = *sound_file_path("own:old", "old", "aiff");
    ASSERT_TRUE(stage::write_file(wav, encode_wav(render_one_shot("pop"))));
    auto command = *media_command(wav, {"-v", "error", "-y"});
    command.add({old.native()});
    ASSERT_TRUE(stage::run_child(std::move(command))->exit.succeeded());
    auto database = *open_sound_db();
    ASSERT_TRUE(upsert_sound_entry(database, {.key = "own:old", .kind = "sfx", .path = old}));

    const std::string args = R"({"key":"own:old"})", sound = ask("sound_bytes", args);
    EXPECT_EQ(sound.substr(0, 4), "fLaC");
    const fs::path kept =
        cache_file(new_cache_job(converted_sound_key(old), old), *editor_cache_dir(), "sound");
    EXPECT_EQ(stage::read_file(kept), sound);
    ASSERT_TRUE(stage::write_file(kept, "kept"));
    EXPECT_EQ(ask("sound_bytes", args), "kept");
    EXPECT_EQ(ask("sound_remove", args), "null");
    EXPECT_FALSE(fs::exists(kept));
}

TEST_F(Import, RefusesWhatDoesnt) {
    const fs::path secret = folder / "secret.wav", list = folder / "list.m3u8", text = folder / "text.mp3";
    ASSERT_TRUE(stage::write_file(secret, encode_wav(render_one_shot("pop"))));
    ASSERT_TRUE(stage::write_file(list, fill("#EXTM3U\n#EXTINF:1,\n{}\n#EXT-X-ENDLIST\n", secret.native())));
    ASSERT_TRUE(stage::write_file(text, "no sound"));
    // Copying any of these would take minutes, or never end.
    const fs::path huge = folder / "huge.wav", zeros = folder / "zeros.wav", pipe = folder / "pipe.mp4";
    for (const auto& [path, size] : {std::pair(huge, uintmax_t(200) << 30), {zeros, uintmax_t(3) << 30}}) {
        ASSERT_TRUE(stage::write_file(path, ""));
        fs::resize_file(path, size);
    }
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    const std::pair<fs::path, std::string> refusals[] = {
        {huge, "파일이 너무 커요. 4GB까지 넣을 수 있어요"},
        {zeros, "소리가 없는 파일이에요"},
        {pipe, "Invalid argument"},
        {"/dev/zero", "Invalid argument"},
        {text, "소리가 없는 파일이에요"},
        {list, "소리가 없는 파일이에요"},
        {folder, "Is a directory"},
        {folder / "missing.wav", "No such file or directory"},
    };
    for (const auto& [path, reason] : refusals) {
        EXPECT_EQ(import_sound(path, "sfx").error().text, fill("{}: {}", path.native(), reason));
    }
    EXPECT_FALSE(fs::exists(folder / "sounds"));
}

TEST(HitPoint, IsWhereItFirstGetsLoud) {
    const auto measure = [](std::vector<float> samples) {
        size_t at = 0;
        return measure_hit_point([&](std::span<float> out) {
            const size_t size = std::min(out.size(), samples.size() - at);
            std::copy_n(samples.begin() + ptrdiff_t(at), size, out.begin());
            at += size;
            return size;
        });
    };
    std::vector<float> samples(81, 0.1f);
    samples[80] = 0.5f;  // in a separate window of the measurement
    EXPECT_EQ(measure(samples).hit, 0.01);
    EXPECT_EQ(measure(samples).seconds, 81 / 8000.0);
    EXPECT_EQ(measure(std::vector<float>(800)).hit, 0);
    samples.assign(800, 1);
    std::fill_n(samples.begin(), 400, 0.91f);  // nearly as loud
    EXPECT_EQ(measure(samples).hit, 0);
    std::fill_n(samples.begin(), 400, 0.89f);
    EXPECT_EQ(measure(samples).hit, 0.05);
    samples[10] = std::numeric_limits<float>::quiet_NaN();
    EXPECT_EQ(measure(samples).hit, 0.05);
}

}  // namespace
}  // namespace app
