// Tests how addresses and transcripts are read.
#include <gmock/gmock.h>

#include "video_store/channels/addresses.h"
#include "video_store/transcript.h"

namespace app {
namespace {

using namespace stage;

TEST(VideoSiteAddresses, NameTheirVideo) {
    // All contain the same ID of 11 characters. It may follow another parameter, and a parameter,
    // a slash or a Korean letter may follow it.
    const char* with_id[] = {"https://www.youtube.com/watch?v=abc_EFG-123&t=4",
                             "https://www.youtube.com/watch?list=x&v=abc_EFG-123",
                             "https://youtu.be/abc_EFG-123?si=x",
                             "https://youtube.com/shorts/abc_EFG-123",
                             "https://youtube.com/embed/abc_EFG-123/",
                             "https://youtube.com/live/abc_EFG-123가"};
    for (const char* address : with_id) EXPECT_EQ(parse_youtube_video_id(address), "abc_EFG-123") << address;
    // Among these are IDs of 10 and 12 characters, which must not be padded or cut to 11, and a
    // bare ID without an address.
    const char* without[] = {"https://youtube.com/watch?ev=1&v=abc_EFG-123",
                             "https://youtu.be/shorts/abc_EFG-123",
                             "https://youtube.com/watch?v=abc_EFG-12",
                             "https://youtube.com/watch?v=abc_EFG-1234",
                             "https://youtube.com/@channel/videos",
                             "https://example.com/watch?v=abc_EFG-123",
                             "abc_EFG-123",
                             ""};
    for (const char* address : without) EXPECT_EQ(parse_youtube_video_id(address), std::nullopt) << address;
}

TEST(Transcript, KnowsWhatRecognisersMakeUp) {
    // The first line lasts exactly 6 seconds, the shortest time that counts. Its space, brackets
    // and capitals must not hide the phrase.
    const TranscriptLine thanks = {" (Thank you for watching!)", 0, 6},
                         please = {"구독과 좋아요 부탁드려요", 6, 16};
    EXPECT_TRUE(is_hallucinated_transcript(std::vector{thanks}));
    EXPECT_TRUE(is_hallucinated_transcript(std::vector{thanks, please}));
    EXPECT_FALSE(is_hallucinated_transcript({}));
    // Three lines are too many, even if each of them is filler.
    EXPECT_FALSE(is_hallucinated_transcript(std::vector{thanks, please, thanks}));
    // One line with real words is enough to keep the transcript.
    EXPECT_FALSE(
        is_hallucinated_transcript(std::vector<TranscriptLine>{thanks, {"정말 좋은 옷이에요", 6, 16}}));
    // The same phrase is believed if it lasts only 5.9 seconds.
    EXPECT_FALSE(is_hallucinated_transcript(std::vector<TranscriptLine>{{"Thank you for watching", 0, 5.9}}));
}

TEST(Transcript, NumbersEveryEntryAndSkipsSilence) {
    const JsonValue job =
        parse_json(R"({"transcript":[3,{"text":" "},{"text":" hi ","start":1,"end":2}]})").value();
    const std::vector<TranscriptLine> lines = collect_transcript_lines(job);
    // The number 3 becomes an empty line at time 0 and the blank text stays untrimmed, so "hi"
    // keeps its index 2.
    EXPECT_EQ(lines, (std::vector<TranscriptLine>{{"", 0, 0}, {" ", 0, 0}, {" hi ", 1, 2}}));
    // The span points into `job`, which has to outlive it.
    std::span<const JsonValue> entries = *job.find("transcript")->get<JsonValue::Array>();
    // This call skips two entries and uses up the third, so the next call finds nothing.
    EXPECT_EQ(next_spoken_transcript_line(entries), (TranscriptLine{"hi", 1, 2}));
    EXPECT_EQ(next_spoken_transcript_line(entries), std::nullopt);
    // An object in place of the list counts as no transcript.
    EXPECT_TRUE(collect_transcript_lines(parse_json(R"({"transcript":{}})").value()).empty());
}

}  // namespace
}  // namespace app
