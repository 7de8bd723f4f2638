// Where the services outside are that the program speaks to.
#pragma once

#include <string>
#include <string_view>
#include <utility>

namespace app {

struct ServiceAddresses {
    std::string voice = "https://api.elevenlabs.io";
    std::string messages = "https://api.anthropic.com";
    // Nobody runs one yet: whoever does names it as "api_url" in video_settings.json.
    std::string backend = "https://backend.invalid";
    std::string speech_model =
        "https://huggingface.co/ggerganov/whisper.cpp/resolve/main/ggml-large-v3-turbo-q5_0.bin";
    std::string video_site = "https://www.youtube.com", reels = "https://www.instagram.com";
};
// Tests and drivers put stand-ins in their place, before anything asks for them.
inline ServiceAddresses& service_addresses() {
    static ServiceAddresses addresses;
    return addresses;
}
// "--voice URL" and its like on a test program's command line. False when it is something else.
inline bool take_service_address(std::string_view option, std::string_view url) {
    const std::pair<std::string_view, std::string ServiceAddresses::*> options[] = {
        {"--voice", &ServiceAddresses::voice},
        {"--backend", &ServiceAddresses::backend},
        {"--speech-model", &ServiceAddresses::speech_model},
        {"--video-site", &ServiceAddresses::video_site},
        {"--reels", &ServiceAddresses::reels},
    };
    for (const auto& [name, address] : options) {
        if (option == name && !url.empty()) return service_addresses().*address = url, true;
    }
    return false;
}

}  // namespace app
