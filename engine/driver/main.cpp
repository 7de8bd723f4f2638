#include <iostream>

#include "driver/driver.h"

int main() {
    std::ios::sync_with_stdio(false);
    auto driver = stage::driver::new_driver();
    if (!driver) {
        std::cerr << driver.error() << '\n';
        return 1;
    }
    for (std::string line; std::getline(std::cin, line);) {
        std::cout << stage::driver::answer_line(*driver, line) << std::endl;
    }
}
