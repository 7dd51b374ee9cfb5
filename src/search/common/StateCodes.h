#pragma once

#include <string>

namespace micro {

// The postal code of a state, district or territory of the USA, by its name in any letter case.
// False, and the code as it was, for any other name.
bool GetAbbrOfStateName(const std::string& name, std::string& code);

}  // namespace micro
