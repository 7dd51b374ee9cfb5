/*
 * Cuts a voice that comes as one file into its parts. All that stands before the first "[DATA]"
 * line is a header, whose lines give byte ranges that count from the first byte after that line.
 * One key that isn't found, or one range that can't be read, makes the whole result empty.
 */
#include "voice/SourceVoice.h"

#include <span>
#include <sstream>

namespace voice {

std::optional<Qz::Tts::VoiceFiles> splitSourceVoice(std::string_view file) {
  constexpr std::string_view dataMark = "[DATA]\n";
  const std::size_t mark = file.find(dataMark);
  if (mark == std::string_view::npos) return {};
  const std::string_view header = file.substr(0, mark), data = file.substr(mark + dataMark.size());

  // From a line like "KEY:0-5,6-20".
  const auto cut = [&](const std::string& key, std::span<std::string> parts) {
    // The line break in front keeps a key from being found at the end of a longer one. A key on
    // the header's very first line isn't found either.
    const std::size_t line = header.find('\n' + key + ':');
    if (line == std::string_view::npos) return false;
    std::istringstream ranges(std::string(header.substr(line + 1 + key.size())));
    for (std::string& part : parts) {
      std::size_t first = 0, last = 0;
      char separator = 0;
      // The first separator is the colon, the later ones are commas. Both ends belong to the part,
      // so "0-5" is 6 bytes.
      if (!(ranges >> separator >> first >> separator >> last) || first > last ||
          last >= data.size())
        return false;
      part = data.substr(first, last - first + 1);
    }
    return true;
  };
  const auto cutStream = [&](const std::string& name, Qz::Tts::VoiceFiles::Stream& stream) {
    return cut("STREAM_PDF" + name, {&stream.pdf, 1}) &&
           cut("STREAM_TREE" + name, {&stream.tree, 1}) &&
           cut("STREAM_WIN" + name, stream.windows) &&
           cut("GV_PDF" + name, {&stream.globalVariance, 1});
  };

  Qz::Tts::VoiceFiles files;
  const bool isWhole = cut("DURATION_PDF", {&files.durationPdf, 1}) &&
                       cut("DURATION_TREE", {&files.durationTree, 1}) &&
                       cutStream("[MCP]", files.spectrum) && cutStream("[LF0]", files.logF0);
  return isWhole ? std::optional(std::move(files)) : std::nullopt;
}

}  // namespace voice
