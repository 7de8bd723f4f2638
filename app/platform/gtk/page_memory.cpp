#include "platform/gtk/page_memory.h"

#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

namespace app {

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

// For comparison, the timeline editor uses an eighth of it while it plays six 4K films at once.
constexpr uint64_t max_page_memory = uint64_t(4000) << 20;
constexpr uint64_t fastest_growth = 8 << 20;  // bytes per millisecond, as fast as memory can be written

std::vector<pid_t> children_of(const fs::path& process) {
    std::vector<pid_t> found;
    std::error_code error;
    for (fs::directory_iterator at(process / "task", error), end; !error && at != end; at.increment(error)) {
        std::ifstream children(at->path() / "children");
        for (pid_t child = 0; children >> child;) found.push_back(child);
    }
    return found;
}

void find_pages(const fs::path& process, std::vector<pid_t>& found) {
    for (const pid_t child : children_of(process)) {
        const fs::path folder = fs::path("/proc") / std::to_string(child);
        std::string name;
        std::getline(std::ifstream(folder / "comm"), name);
        if (name == "WebKitWebProces") found.push_back(child);  // the kernel cuts the name off here
        if (name == "bwrap") find_pages(folder, found);
    }
}

uint64_t memory_of(pid_t process) {
    std::ifstream status("/proc/" + std::to_string(process) + "/status");
    uint64_t sum = 0;
    for (std::string name; status >> name; status.ignore(1000, '\n')) {
        uint64_t size = 0;
        if ((name == "VmRSS:" || name == "VmSwap:") && status >> size) sum += size << 10;
    }
    return sum;
}

uint64_t page_limit() {
    const uint64_t machine = uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGESIZE));
    // A page that loads pictures from huge addresses takes as much again here, where the addresses are kept
    // until then.
    return std::min(max_page_memory, machine / 3);
}

// Whether the process is stopped or watched by a debugger.
bool is_held(pid_t process) {
    std::ifstream status("/proc/" + std::to_string(process) + "/status");
    for (std::string name, value; status >> name >> value; status.ignore(1000, '\n')) {
        if (name == "State:" && (value == "T" || value == "t")) return true;
        if (name == "TracerPid:") return value != "0";
    }
    return false;
}

std::vector<pid_t> own_pages() {
    std::vector<pid_t> pages;
    find_pages("/proc/self", pages);
    return pages;
}

}  // namespace

bool is_page_held() {
    return std::ranges::any_of(own_pages(), is_held);
}

uint64_t end_large_pages(uint64_t limit) {
    uint64_t most = 0;
    for (const pid_t page : own_pages()) {
        const uint64_t memory = memory_of(page);
        if (memory > limit) {
            kill(page, SIGKILL);
        } else {
            most = std::max(most, memory);
        }
    }
    return most;
}

void watch_page_memory() {
    std::thread([limit = page_limit()] {
        for (;;) {
            const auto room = std::chrono::milliseconds((limit - end_large_pages(limit)) / fastest_growth);
            std::this_thread::sleep_for(std::clamp(room, 20ms, 500ms));
        }
    }).detach();
}

}  // namespace app
