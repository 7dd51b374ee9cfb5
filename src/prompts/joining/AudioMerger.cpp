/*
 * Joins recorded clips byte by byte into streams that play without a break. MultiMerge cuts the
 * list at synthesized clips and hands each longer run to Merge, which picks the joiner for the
 * format. The MP3 joiner first collects views of the bare sound and sums the counts, then copies
 * everything once behind the new leading frame.
 */
#include "prompts/joining/AudioMerger.h"

#include <algorithm>
#include <optional>
#include <string_view>

#include "foundation/util/TaggedLog.h"
#include "prompts/joining/AudioInfoMp3.h"

namespace Qz::Guidance {
namespace {

constexpr std::size_t id3v2HeaderSize = 10, id3v1Size = 128;
constexpr std::size_t amrHeaderSize = 6;

// Of a leading ID3v2 tag, whose size has seven bits a byte.
std::size_t GetHeaderSize(std::string_view data) {
  if (data.size() < id3v2HeaderSize || !data.starts_with("ID3")) return 0;
  std::size_t size = 0;
  // Size bytes 0, 0, 2, 1 give 2 * 128 + 1 = 257, so the whole tag takes 267 bytes, or 277 with a
  // footer.
  for (const char byte : data.substr(6, 4)) size = size << 7 | (byte & 0x7f);
  const bool hasFooter = (data[5] & 0x10) != 0;
  return std::min(data.size(), size + (hasFooter ? 2 : 1) * id3v2HeaderSize);
}

std::size_t GetFooterSize(std::string_view data) {
  const bool hasTag =
      data.size() >= id3v1Size && data.substr(data.size() - id3v1Size).starts_with("TAG");
  return hasTag ? id3v1Size : 0;
}

Buffer mergeMp3(const Clips& clips) {
  if (clips.empty()) return nullptr;
  std::optional<AudioInfoMp3> total;
  std::vector<std::string_view> sounds;
  std::size_t size = 0;
  for (const auto& clip : clips) {
    std::string_view sound = clip->data;
    sound.remove_prefix(GetHeaderSize(sound));
    sound.remove_suffix(GetFooterSize(sound));
    const auto info = AudioInfoMp3::ParseData(sound);
    if (!info) Common::TaggedLog{"AudioMergerMp3"}.error("Bad mp3 header found.");
    // An empty clip must not reach Add, where its missing counts would make the totals unknown.
    if (sound.empty()) continue;
    const AudioInfoMp3 known = info.value_or(AudioInfoMp3());
    if (total)
      total->Add(known);
    else
      total = known;
    size += sounds.emplace_back(sound.substr(known.get_length())).size();
  }
  // When the first clip with sound has no information frame, the joined stream gets none either.
  auto joined = std::make_shared<std::string>(total ? total->to_buffer() : "");
  joined->reserve(joined->size() + size);
  for (const std::string_view sound : sounds) joined->append(sound);
  return joined;
}

Buffer mergeAmr(const Clips& clips) {
  std::size_t size = 0;
  // The max keeps the unsigned difference from wrapping for clips shorter than the header. Clips
  // of 106 and 56 bytes give 100 + 50.
  for (const auto& clip : clips) size += std::max(clip->data.size(), amrHeaderSize) - amrHeaderSize;
  if (size == 0) return nullptr;
  auto joined = std::make_shared<std::string>();
  joined->reserve(amrHeaderSize + size);
  for (const auto& clip : clips)
    if (clip->data.size() >= amrHeaderSize)
      joined->append(clip->data, joined->empty() ? 0 : amrHeaderSize);
  return joined;
}

}  // namespace

Buffers AudioMerger::MultiMerge(const Clips& clips, AudioFormat format) {
  Buffers buffers;
  for (auto first = clips.begin(); first != clips.end();) {
    const auto isTts = [](const auto& clip) { return clip->isTts; };
    // Two recordings, a synthesized clip and a recording give three buffers: the joined pair, then
    // two copies.
    const auto end = isTts(*first) ? first + 1 : std::find_if(first, clips.end(), isTts);
    buffers.push_back(end == first + 1 ? std::make_shared<std::string>((*first)->data)
                                       : Merge(Clips(first, end), format));
    first = end;
  }
  return buffers;
}

Buffer AudioMerger::Merge(const Clips& clips, AudioFormat format) {
  if (format == AudioFormat::Mp3) return mergeMp3(clips);
  return format == AudioFormat::Amr ? mergeAmr(clips) : nullptr;
}

}  // namespace Qz::Guidance
