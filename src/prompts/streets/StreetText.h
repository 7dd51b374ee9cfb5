#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What is done to the text of a street's name without any table.
namespace Qz::Guidance {

// The leading run of letters, digits, hyphens, blanks and apostrophes of a UTF-8 name, without the
// mark ":ENG" and without blanks at its ends. Latin letters lose their accents, the full stops of
// abbreviations are dropped, and "1/2" behind a number is written out.
std::string Cleanup(const std::string& name);

// Without empty pieces, but for the last.
std::vector<std::string> Split(const std::string& text, char separator);
std::string join(const std::vector<std::string>& pieces, char separator);

// The text with its numbers grouped as they are said: "3 50" for 350, "1o5" for 105.
std::string CreateAudioText(const std::string& text);

}  // namespace Qz::Guidance
