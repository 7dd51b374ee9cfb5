#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Qz::Url {

// The value of the first of a reply's header lines with that name, in any letter case, without the
// blanks around it. It lives as long as the lines do.
std::optional<std::string_view> headerValue(const std::vector<std::string>& lines,
                                            std::string_view name);

// Whether that header is there and holds the word, in any letter case.
bool headerContains(const std::vector<std::string>& lines, std::string_view name,
                    std::string_view word);

// What may be logged of a URL: neither its query nor its user and password.
std::string urlForLog(std::string_view url);

}  // namespace Qz::Url
