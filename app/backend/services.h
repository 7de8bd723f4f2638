// The addresses of the outside services that the program uses.
#pragma once

#include <string>
#include <string_view>
#include <utility>

namespace app {

struct ServiceAddresses {
    std::string voice = "https://api.elevenlabs.io";
    std::string messages = "https://api.anthropic.com";
    // Nobody runs this service yet. Whoever does names its address as "api_url" in video_settings.json.
    std::string backend = "https://backend.invalid";
    std::string speech_model =
        "https://huggingface.co/ggerganov/whisper.cpp/resolve/main/ggml-large-v3-turbo-q5_0.bin";
    std::string video_site = "https://www.youtube.com", reels = "https://www.instagram.com";
};
// Tests and drivers replace them with stand-ins before anything uses them.
inline ServiceAddresses& service_addresses() {
    static ServiceAddresses addresses;
    return addresses;
}
// Reads options such as "--voice URL" from a test program's command line. Returns false for all others.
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
