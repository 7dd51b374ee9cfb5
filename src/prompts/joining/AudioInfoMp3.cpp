/*
 * Reads the tagged frame at the front of an MP3 stream and writes a new one for a joined stream.
 * ParseData takes the optional fields in their fixed order through a cursor that remembers whether
 * one ran past the end, so one check covers a series of takes. Add sums the counts, and to_buffer
 * puts the remaining fields behind the first stream's own header. The views point into the parsed
 * data, which has to live until to_buffer has run.
 */
#include "prompts/joining/AudioInfoMp3.h"

#include <algorithm>

#include "prompts/common/BigEndian.h"

namespace Qz::Guidance {
namespace {

enum XingFlag : std::uint32_t { Frames = 1, Bytes = 2, Contents = 4, Quality = 8 };
constexpr std::size_t contentsSize = 100, encoderTagSize = 36, musicLengthOffset = 28;

// The four bytes that start every frame.
struct FrameHeader {
  std::uint32_t bits;

  bool hasSync() const { return bits >> 21 == 0x7ff; }
  std::uint32_t version() const { return bits >> 19 & 3; }  // 3: MPEG-1; 2: MPEG-2; 0: MPEG-2.5
  bool isMpeg1() const { return version() % 2 == 1; }

  // MPEG-1 stereo without a CRC gives 32, which puts the tag at byte 36 of the frame.
  std::size_t crcAndSideInformationSize() const {
    const bool isMono = (bits >> 6 & 3) == 3, hasCrc = (bits >> 16 & 1) == 0;
    return (hasCrc ? 2 : 0) + (isMpeg1() ? (isMono ? 17 : 32) : (isMono ? 9 : 17));
  }

  // 0 when the header doesn't tell. Information frames are of Layer III only.
  std::size_t frameSize() const {
    static constexpr std::size_t kilobits[2][16] = {
        {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160, 0},
        {0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 0}};
    static constexpr std::size_t hertz[] = {44100, 48000, 32000, 0};
    const std::size_t rate = hertz[bits >> 10 & 3] / (isMpeg1() ? 1 : version() == 2 ? 2 : 4);
    const bool isLayer3 = (bits >> 17 & 3) == 1;
    if (!isLayer3 || rate == 0) return 0;
    const std::size_t samples = isMpeg1() ? 1152 : 576;
    // The division drops the fraction: MPEG-1 at 128 kbit/s and 44100 Hz gives 144000 * 128 /
    // 44100 = 417 bytes, or 418 with the padding bit.
    return samples / 8 * 1000 * kilobits[isMpeg1()][bits >> 12 & 15] / rate + (bits >> 9 & 1);
  }
};

// Takes fields from the front. A field fits when at least one byte follows it.
class Fields {
 public:
  explicit Fields(std::string_view data) : rest_(data) {}

  std::string_view take(std::size_t size) {
    // Once a field doesn't fit, this stays false, though later takes still return what is left.
    fits_ = fits_ && size < rest_.size();
    const std::string_view field = rest_.substr(0, size);
    rest_.remove_prefix(field.size());
    return field;
  }
  std::uint32_t number() { return readBigEndian(take(4), 0); }
  bool nextIs(std::string_view tag) const {
    return rest_.size() > tag.size() && rest_.starts_with(tag);
  }
  bool allFit() const { return fits_; }
  std::size_t left() const { return rest_.size(); }

 private:
  std::string_view rest_;
  bool fits_ = true;
};

// A sum without one of its streams would be too small, so it becomes unknown instead.
void addTo(std::optional<std::uint32_t>& sum, const std::optional<std::uint32_t>& count) {
  sum = sum && count ? std::optional(*sum + *count) : std::nullopt;
}

}  // namespace

std::optional<AudioInfoMp3> AudioInfoMp3::ParseData(std::string_view data) {
  Fields fields(data);
  const FrameHeader header{fields.number()};
  fields.take(header.crcAndSideInformationSize());
  if (!header.hasSync() || !fields.allFit()) return {};
  AudioInfoMp3 info;
  if (!fields.nextIs("Xing")) return info;

  info.head_ = data.substr(0, data.size() - fields.left());
  fields.take(4);
  info.flags_ = fields.number();
  if (info.flags_ & Frames) info.frameCount_ = fields.number();
  if (info.flags_ & Bytes) info.byteCount_ = fields.number();
  if (info.flags_ & Contents) fields.take(contentsSize);
  if (info.flags_ & Quality) info.quality_ = fields.number();
  if (fields.nextIs("LAME")) info.encoderTag_ = fields.take(encoderTagSize);
  if (!fields.allFit()) return {};
  if (!info.encoderTag_.empty())
    info.musicLength_ = readBigEndian(info.encoderTag_, musicLengthOffset);
  // At least the fields just read and at most the data, whatever size the header gives, so that
  // the caller can cut here.
  info.length_ = std::clamp(header.frameSize(), data.size() - fields.left(), data.size());
  return info;
}

void AudioInfoMp3::Add(const AudioInfoMp3& next) {
  addTo(frameCount_, next.frameCount_);
  addTo(byteCount_, next.byteCount_);
  addTo(musicLength_, next.musicLength_);
}

std::string AudioInfoMp3::to_buffer() const {
  if (length_ == 0) return {};
  // The table of contents goes because its seek points fit the first stream alone. The bits must
  // match the fields written below.
  std::uint32_t flags = flags_ & ~(Frames | Bytes | Contents);
  if (frameCount_) flags |= Frames;
  if (byteCount_) flags |= Bytes;
  std::string frame = std::string(head_) + "Xing" + bigEndian(flags);
  // In the order in which ParseData takes them.
  for (const auto& field : {frameCount_, byteCount_, quality_})
    if (field) frame += bigEndian(*field);
  // An unknown music length is written as 0, since this field has no flag.
  if (!encoderTag_.empty())
    frame +=
        std::string(encoderTag_).replace(musicLengthOffset, 4, bigEndian(musicLength_.value_or(0)));
  // Shorter than its header says, the frame would swallow the sound behind it.
  frame.resize(std::max(frame.size(), FrameHeader{readBigEndian(head_, 0)}.frameSize()));
  return frame;
}

}  // namespace Qz::Guidance
