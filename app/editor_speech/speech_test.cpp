// Tests how tokens become words, and captions from a film's sound with a recogniser that only prints a given
// answer.
#include <gmock/gmock.h>

#include <fstream>

#include "backend/services.h"
#include "backend/stand_in.h"
#include "base/files.h"
#include "command/ask.h"
#include "editor_speech/beats.h"
#include "editor_speech/commands.h"
#include "editor_speech/model.h"
#include "editor_speech/transcribe.h"
#include "files/test_folder.h"
#include "media/library.h"
#include "system/run_tool.h"
#include "system/tools.h"

namespace app {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;

std::vector<std::string> texts(const std::vector<SpeechWord>& words) {
    std::vector<std::string> texts;
    for (const SpeechWord& word : words) texts.push_back(word.text);
    return texts;
}

// The tokens get the times 0, 1, 2 and so on, and there are no pauses, so only the grouping
// decides the result. Marks without a letter or digit join the word before them, but the leading
// "..." has none before it and is dropped. "AI" isn't written closely, so it and the token after
// it stay in the word that "ー" began.
TEST(Words, AreJoinedAsEachLanguageIsWritten) {
    const struct {
        std::vector<std::string> tokens, words;
    } cases[] = {
        {{" 안녕", "하세요", " 반", "갑", "습니다", " ..."}, {"안녕하세요", "반갑습니다..."}},
        {{"...", " hello", ",", " it", "'s", " 3"}, {"hello,", "it's", "3"}},
        {{"今日", "は", "ー", "AI", "です", "ね"}, {"今日", "は", "ーAIです", "ね"}},
        {{" \xec\x95", "\x88"}, {"안"}},  // one letter split into two tokens
        {{"", " a", ""}, {"a"}},
        {{}, {}},
    };
    for (const auto& c : cases) {
        std::vector<SpeechToken> tokens;
        for (const std::string& text : c.tokens) tokens.push_back({text, double(tokens.size())});
        EXPECT_EQ(texts(build_words(tokens, {}, 99)), c.words);
    }
}

TEST(Words, BeginWherePausesEnd) {
    // With the pause, "word" (2.42) begins at 2.4, because that end lies between the token before
    // it (2.0) and its own. "more" then runs from 1.75 to 2.4 and is cut at 1.9, where the pause
    // begins. Without the pause, "word" begins halfway, at (2.0 + 2.42) / 2 = 2.21.
    const std::vector<SpeechToken> tokens = {{" one", 1.5}, {" more", 2.0}, {" word", 2.42}};
    const auto with = build_words(tokens, {{1.9, 2.4}}, 3);
    EXPECT_DOUBLE_EQ(with[1].end, 1.9);
    EXPECT_DOUBLE_EQ(with[2].start, 2.4);
    EXPECT_DOUBLE_EQ(with[2].end, 3);
    const auto without = build_words(tokens, {}, 3);
    EXPECT_DOUBLE_EQ(without[2].start, 2.21);
    EXPECT_DOUBLE_EQ(without[1].end, 2.21);
    // A pause over the whole sound contains every word, so all are dropped.
    EXPECT_THAT(build_words(tokens, {{0, 3}}, 3), IsEmpty());
}

TEST(Words, TokensOfTheRecogniser) {
    // The first two tokens are the recogniser's marks and are skipped, but a lone "[" is kept. The
    // times show each source in turn: 150 hundredths make 1.5, a negative t_dtw falls back to 1250
    // ms, and with neither the time is 0. Tokens whose text is missing or isn't a string are
    // skipped.
    const auto tokens = read_speech_tokens(
        "{\"transcription\":[{\"tokens\":[{\"text\":\"[_BEG_]\"},{\"text\":\"<|ko|>\"},{\"text\":\"[\",\"t_"
        "dtw\":150},"
        "{\"text\":\"\xec\x95\",\"t_dtw\":-1,\"offsets\":{\"to\":1250}},{\"text\":\"\x88\"},{\"text\":3},{}]}"
        ",{}]}");
    EXPECT_THAT(*tokens,
                ElementsAre(SpeechToken{"[", 1.5}, SpeechToken{"\xec\x95", 1.25}, SpeechToken{"\x88", 0}));
    EXPECT_THAT(*read_speech_tokens("{\"transcription\":[{\"tokens\":[{\"text\":\"a\tb\n\"}]}]}"),
                ElementsAre(SpeechToken{"a b ", 0}));
    // Broken JSON gives nothing, while valid JSON of another shape gives an empty list.
    EXPECT_EQ(read_speech_tokens("{"), std::nullopt);
    EXPECT_THAT(*read_speech_tokens("[]"), IsEmpty());
}

TEST(Pauses, AreQuietForAWhile) {
    // One frame is 10 ms, so frames 50 to 100 are 0.5 to 1 s. The 20 ms click doesn't split the
    // pause, and 100 ms of quiet isn't one.
    std::vector<float> loudness(300, -20);
    const auto quiet = [&](int from, int to) {
        std::fill(loudness.begin() + from, loudness.begin() + to, -60.f);
    };
    quiet(50, 80), quiet(82, 100);  // a click between them
    quiet(150, 160);                // too short
    EXPECT_THAT(find_pauses(loudness), ElementsAre(Pause{0.5, 1}));
    EXPECT_THAT(find_pauses(std::vector<float>(50, -90)), ElementsAre(Pause{0, 0.5}));
    EXPECT_THAT(find_pauses({}), ElementsAre(Pause{0, 0}));
}

// Makes clicks at a given tempo, with a low tone on the first beat of each bar.
std::vector<int16_t> beats(double bpm, double first, double seconds) {
    // Starts as silence. The loop below has no end condition: it returns at the first beat that
    // would begin past the last sample.
    std::vector<int16_t> samples(size_t(seconds * speech_rate));
    for (int beat = 0;; ++beat) {
        const size_t start = size_t((first + beat * 60 / bpm) * speech_rate);
        if (start >= samples.size()) return samples;
        for (size_t i = 0; i < std::min<size_t>(800, samples.size() - start); ++i) {
            const double time = double(i) / speech_rate, fade = std::exp(-time * 60);
            const double bass = beat % 4 == 0 ? std::sin(2 * M_PI * 80 * time) : 0;
            // The two sines add up to at most 24,000, which fits in 16 bits.
            samples[start + i] = int16_t(12'000 * fade * (std::sin(2 * M_PI * 4000 * time) + bass));
        }
    }
}

TEST(Beats, AreFoundWithTheirBars) {
    for (const auto& [bpm, first] : {std::pair(128.0, 0.3), {92.5, 0.1}, {150.0, 0.0}}) {
        const auto found = detect_beats(beats(bpm, first, 60));
        ASSERT_TRUE(found);
        EXPECT_NEAR(found->bpm, bpm, 0.05);
        const double bar = 4 * 60 / bpm;
        // The offset may name any bar's start, so only the distance to the nearest one counts. At
        // 128 BPM a bar lasts 1.875 s, and being one beat off would give 0.47 and fail.
        EXPECT_LT(std::abs(std::remainder(found->offset - first, bar)), 0.02) << bpm << " " << found->offset;
        EXPECT_GT(found->sure, 0.5);
    }
    EXPECT_FALSE(detect_beats(beats(128, 0, 3.9)));
    EXPECT_FALSE(detect_beats(std::vector<int16_t>(speech_rate * 10)));
    EXPECT_FALSE(detect_beats({}));
}

TEST(RunTool, TellsWhatWentWrong) {
    const auto run = [](const char* script) { return run_tool_capture({"sh", {"-c", script}}, "시험"); };
    EXPECT_EQ(run("printf 'a\\n\\n'"), "a\n\n");
    // Of the nine lines, only the last eight reach the message, without the blank ones between
    // them.
    EXPECT_EQ(run("for i in 1 2 3 4 5 6 7 8 9; do echo $i; echo; done >&2; exit 1").error(),
              "시험 실패\n2\n3\n4\n5\n6\n7\n8\n9");
    EXPECT_THAT(run_tool_capture({"/no/program"}, "시험").error(),
                HasSubstr("시험을(를) 실행하지 못했어요: No such file"));
}

// Points the data folder and HOME into the test's folder, and puts a short sound file there. The
// recogniser is a shell script under that home, which can leave traces through $HOME.
class Speech : public InFolder {
  protected:
    Speech() {
        set_app_data_dir(folder / "data");
        fs::create_directories(folder / ".local/bin");
        ::setenv("HOME", folder.c_str(), 1);
        // The factor in the expression is 0 between 1 and 1.5 s and 1 elsewhere. Its commas are
        // escaped because ffmpeg would otherwise read them as separators between filters.
        stage::ChildCommand ffmpeg{find_ffmpeg()->string(), {"-v", "error", "-f", "lavfi", "-i"}};
        // One second of sound, half a second of silence, another second of sound.
        ffmpeg.add({"aevalsrc=sin(2000*t)*(lt(t\\,1)+gt(t\\,1.5)):d=2.5", (folder / "talk.wav").native()});
        EXPECT_TRUE(stage::run_child(ffmpeg)->exit.succeeded());
    }

    void install_recogniser(const std::string& script) {
        const fs::path program = folder / ".local/bin/whisper-cli";
        std::ofstream(program) << "#!/bin/sh\n" << script;
        fs::permissions(program, fs::perms::owner_all);
    }
    // transcribe_media itself only checks that the model is a file, and the scripts never open it,
    // so four bytes are enough.
    void install_model() {
        fs::create_directories(whisper_model_path()->parent_path());
        std::ofstream(*whisper_model_path()) << "lmgg";
    }
    std::string fault() { return transcribe_media(folder / "talk.wav").error(); }
};

TEST_F(Speech, BecomesWordsWithTimes) {
    // The recogniser's arguments are: -m MODEL -f FOLDER/a.wav -of FOLDER/a …
    install_recogniser(R"(wc -c <"$4" >"$HOME/size"
printf '{"transcription":[{"tokens":[{"text":" 안녕","t_dtw":30},{"text":" 하세요","t_dtw":170}]}]}' >"$6.json")");
    EXPECT_THAT(fault(), HasSubstr("음성 인식 모델이 없어요."));
    install_model();
    const auto heard = transcribe_media(folder / "talk.wav");
    ASSERT_TRUE(heard) << heard.error();
    EXPECT_DOUBLE_EQ(heard->seconds, 2.5);
    // A head of 44 bytes, then 2 bytes for each of 2.5 * 16000 = 40000 samples.
    EXPECT_EQ(*stage::read_file(folder / "size"), std::to_string(44 + 2 * 40000) + "\n");
    ASSERT_THAT(texts(heard->words), ElementsAre("안녕", "하세요"));
    // The tokens are at 0.3 and 1.7 s, so these times come from the pause in the sound: the first
    // word is cut where it begins, and the second starts where it ends.
    EXPECT_NEAR(heard->words[0].end, 1, 0.02);
    EXPECT_NEAR(heard->words[1].start, 1.5, 0.02);

    const auto part = transcribe_media(folder / "talk.wav", SoundRange{1, 0.75});
    EXPECT_DOUBLE_EQ(part->seconds, 0.75);
    EXPECT_EQ(transcribe_media(folder / "talk.wav", SoundRange{9, 1}).error(), "소리를 읽지 못했어요");
    install_recogniser("echo unknown argument >&2; exit 1");
    EXPECT_EQ(fault(), "음성 인식 실패\nunknown argument");
    install_recogniser("exit 0");
    EXPECT_EQ(fault(), "음성 인식 결과를 읽지 못했어요");
    install_recogniser("echo error: failed to initialize whisper context >&2; exit 3");
    EXPECT_THAT(fault(), HasSubstr("다시 받아 주세요"));
    // The model that couldn't be loaded has been deleted, and the message asks for a new download.
    EXPECT_FALSE(fs::exists(*whisper_model_path()));
}

TEST_F(Speech, OfTheTimelinesMediaIsHeardOnce) {
    static App& app = *new App;
    ASSERT_TRUE(import_editor_media_file(app, "p", "m1", "talk", folder / "talk.wav"));
    const auto ask = [&](const std::string& args) {
        return ask_command(app, speech_commands, "editor_speech", args);
    };
    // Finding pauses needs no recogniser.
    EXPECT_THAT(ask(R"({"id":"m1","hearWords":false})"),
                MatchesRegex(R"(\{"pauses":\[\[[01.9]*,1.[45][0-9]*\]\],"seconds":2.5,"words":\[\]\})"));
    EXPECT_EQ(ask_command(app, speech_commands, "editor_beats", R"({"id":"m1"})"), "null");  // too short
    install_model();
    // Each run adds an empty line to the file, so its line feeds count the runs.
    install_recogniser(
        R"(echo >>"$HOME/runs"; echo '{"transcription":[{"tokens":[{"text":" a","t_dtw":30}]}]}' >"$6.json")");
    for (int i = 0; i < 2; ++i) {
        EXPECT_THAT(ask(R"({"id":"m1","hearWords":true})"), HasSubstr(R"("text":"a"}])"));
    }
    // The same sound imported again under another id uses the kept words as well, so the one line
    // feed below stands for all three questions.
    ASSERT_TRUE(import_editor_media_file(app, "copy", "m3", "talk", folder / "talk.wav"));
    EXPECT_THAT(ask(R"({"id":"m3","hearWords":true})"), HasSubstr(R"("text":"a"}])"));
    EXPECT_EQ(*stage::read_file(folder / "runs"), "\n");
    // Spoils what was kept by cutting its JSON off after ten characters. The next question reports
    // this and doesn't run the recogniser again.
    for (const auto& kept : fs::recursive_directory_iterator(folder / "data")) {
        if (kept.path().extension() == ".speech2") std::ofstream(kept.path()) << "{\"pauses\":";
    }
    EXPECT_EQ(ask(R"({"id":"m1","hearWords":true})"),
              R"(refused "EOF while parsing a value at line 1 column 10")");
    EXPECT_EQ(ask(R"({"id":"m2","hearWords":true})"), R"(refused "미디어를 찾지 못했어요")");
}

TEST_F(Speech, TheModelIsDownloadedWhole) {
    StandInService site;
    service_addresses().speech_model = site.address() + "/model";
    static App& app = *new App;
    std::vector<std::string> progress;
    app.events.listen("video-model-progress", [&](const std::string& json) { progress.push_back(json); });
    EXPECT_EQ(download_speech_model(app).error(), "모델을 받지 못했어요: 404 Not Found");
    // `missing` counts bytes that are announced but never sent.
    site.answer("GET /model", {.body = "lmgg", .missing = 9});
    EXPECT_THAT(download_speech_model(app).error(), HasSubstr("모델을 받다 끊겼어요: "));
    site.answer("GET /model", {.body = "<html>please sign in"});
    EXPECT_FALSE(download_speech_model(app));
    // Only four bytes are sent, so it is the announced size that gets the file refused.
    site.answer("GET /model", {.body = "lmgg", .missing = size_t(3) << 30});
    EXPECT_EQ(download_speech_model(app).error(), "모델을 받지 못했어요: 파일이 2GB보다 커요");
    // None of the failures may leave a partial file behind or report progress.
    EXPECT_TRUE(fs::is_empty(whisper_model_path()->parent_path()));
    EXPECT_THAT(progress, IsEmpty());

    site.answer("GET /model", {.body = "lmgg" + std::string(5 << 20, 'm')});
    EXPECT_TRUE(download_speech_model(app));
    EXPECT_EQ(fs::file_size(*whisper_model_path()), 4 + (5 << 20));
    // One report comes on the way and one at the end, when both numbers are 5 * 1048576 + 4 =
    // 5242884.
    ASSERT_EQ(progress.size(), 2);
    EXPECT_THAT(progress[0], HasSubstr("\"total\":5242884"));
    EXPECT_EQ(progress[1], R"({"downloaded":5242884,"total":5242884})");
}

}  // namespace
}  // namespace app
