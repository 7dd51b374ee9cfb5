#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace Qz::Guidance {

// The information frame that leads an MP3 stream: a frame without sound that is tagged "Xing" and
// counts the stream's frames and bytes. A stream that starts with sound has one of length 0 that
// knows nothing. It refers to the bytes that it was read from.
class AudioInfoMp3 {
 public:
  // None when the data starts with no frame, or ends inside the fields.
  static std::optional<AudioInfoMp3> ParseData(std::string_view data);

  // The bytes that the frame takes in its stream.
  std::size_t get_length() const { return length_; }

  // Counts a stream that follows. What one of the two doesn't know is unknown from then on.
  void Add(const AudioInfoMp3& next);

  // The whole frame with the present counts, and without its table of contents.
  std::string to_buffer() const;

 private:
  std::size_t length_ = 0;
  std::string_view head_;  // frame header, CRC and side information
  std::uint32_t flags_ = 0;
  std::optional<std::uint32_t> frameCount_, byteCount_, quality_, musicLength_;
  std::string_view encoderTag_;  // from "LAME" on
};

}  // namespace Qz::Guidance
