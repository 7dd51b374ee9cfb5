#pragma once

#include <string_view>

namespace micro {

// The language in which a country's names are shown, both in three letters; null for no country
// that is known.
const char* languageOfCountry(std::string_view country);

}  // namespace micro
