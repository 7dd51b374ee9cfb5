#pragma once

#include <string>

namespace micro {

// Logs why something failed, and answers its code.
int failure(int code, const std::string& reason);

}  // namespace micro
