#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "prompts/records/AudioData.h"

namespace Qz::Guidance {

enum class AudioFormat : std::int32_t { Mp3 = 0, Amr = 1 };

using Buffer = std::shared_ptr<std::string>;
using Buffers = std::vector<Buffer>;

// Joins clips without decoding them. Any thread may call it; no clip is null, and any bytes are
// safe.
class AudioMerger {
 public:
  // A buffer for each run of recorded clips and for each synthesized clip, in order. A clip that
  // stands alone stays as it is. A buffer may be null or empty.
  static Buffers MultiMerge(const Clips& clips, AudioFormat format);

  // One stream of all clips; null for an unknown format.
  //   MP3  ID3 tags and "Xing" frames go; one such frame with the summed counts leads the stream
  //   AMR  only the first file header stays
  static Buffer Merge(const Clips& clips, AudioFormat format);
};

}  // namespace Qz::Guidance
