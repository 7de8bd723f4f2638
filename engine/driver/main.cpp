#include <iostream>

#include "driver/driver.h"

namespace {

int run() {
    std::ios::sync_with_stdio(false);
    auto driver = stage::driver::new_driver();
    if (!driver) {
        std::cerr << driver.error() << '\n';
        return 1;
    }
    for (std::string line; std::getline(std::cin, line);) {
        std::cout << stage::driver::answer_line(*driver, line) << std::endl;
    }
    return 0;
}

}  // namespace

// The system frees the remaining memory faster than the GPU's driver would.
int main() {
    std::_Exit(run());
}
