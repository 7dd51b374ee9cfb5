#include "mapdb/codecs/RoadName.h"

#include <array>

#include "mapdb/codecs/VString.h"
#include "mapdb/common/StreamCursor.h"

namespace Qz::MapDb {
namespace {

// Reads parts that lie one behind the other into one buffer.
bool loadPieces(StreamCursor& in,
                std::initializer_list<std::pair<uint32_t, ResourcePiece*>> parts) {
  uint64_t size = 0;
  for (const auto& [length, piece] : parts) size += length;
  if (in.failed() || size > in.left()) return false;
  BufferedResource resource;
  resource.Reset(static_cast<size_t>(size));
  if (!in.copy(resource.data(), resource.size())) return false;
  size_t offset = 0;
  for (const auto& [length, piece] : parts) {
    piece->Reset(resource, offset, length);
    offset += length;
  }
  return true;
}

bool appendWord(const BufferedLzTrie& words, uint32_t key, BitSpan& literals, std::string& text) {
  if (key != words.GetWordCount()) return words.GetWord(text, key);
  VString word;
  if (!word.FromBits(literals)) return false;
  text += word;
  return true;
}

}  // namespace

RoadNameCodecParam::CodeHeader RoadNameCodecParam::CodeHeader::Load(const uint8_t* bytes) {
  return {LoadLittle<uint16_t>(bytes), LoadLittle<uint16_t>(bytes + 2)};
}

void RoadNameCodecParam::CodeHeader::Store(uint8_t* bytes) const {
  StoreLittle(bytes, wordCount);
  StoreLittle(bytes + 2, hyphen);
}

void RoadNameCodecParam::Reset() { wordTrie_ = keyCoder_ = headerCoder_ = ResourcePiece(); }

int64_t RoadNameCodecParam::Load(InputStream* stream, uint64_t position) {
  Reset();
  if (!stream) return -1;
  StreamCursor in(*stream, position);
  const auto trie = in.read<uint32_t>(), keys = in.read<uint32_t>(), headers = in.read<uint32_t>();
  const auto maxCodeBytes = in.read<uint32_t>();
  if (!loadPieces(in, {{trie, &wordTrie_}, {keys, &keyCoder_}, {headers, &headerCoder_}}))
    return -1;
  maxCodeBytes_ = maxCodeBytes;
  return static_cast<int64_t>(in.position() - position);
}

int64_t RoadNameCodecParam::Save(OutputStream* stream) const {
  if (!stream) return -1;
  const std::array pieces{&wordTrie_, &keyCoder_, &headerCoder_};
  std::string header;
  for (const ResourcePiece* piece : pieces)
    AppendLittle(header, static_cast<uint32_t>(piece->length()));
  AppendLittle(header, maxCodeBytes_);
  if (!stream->WriteBytes(header.data(), header.size())) return -1;
  size_t written = header.size();
  for (const ResourcePiece* piece : pieces) {
    if (piece->length() > 0 && !stream->WriteBytes(piece->data(), piece->length())) return -1;
    written += piece->length();
  }
  return static_cast<int64_t>(written);
}

bool RoadNameDecoder::Init(const RoadNameCodecParam& param) {
  *this = RoadNameDecoder();
  param_ = param;
  const ResourcePiece &trie = param_.GetWordTrieResource(), &keys = param_.GetKeyCoderResource(),
                      &headers = param_.GetHeaderCoderResource();
  return (trie.length() == 0 || words_.Open(trie)) &&
         (keys.length() == 0 || keys_.Init(keys.data(), keys.length())) &&
         (headers.length() == 0 || headers_.Init(headers.data(), headers.length()));
}

bool RoadNameDecoder::ReadKeys(BitSpan& in, RoadNameCodecParam::CodeHeader& header,
                               std::vector<int32_t>& keys) const {
  if (!headers_.FromBits(in, header)) return in.fail();
  keys.resize(header.wordCount);
  return keys_.FromBitsSeq(in, keys.size(), keys.data());
}

bool RoadNameDecoder::Decode(BitSpan& in, std::string& text) const {
  text.clear();
  RoadNameCodecParam::CodeHeader header;
  std::vector<int32_t> keys;
  if (!ReadKeys(in, header, keys)) return false;
  for (size_t i = 0; i < keys.size(); ++i) {
    if (i > 0) text += i == header.hyphen ? '-' : ' ';
    if (!appendWord(words_, static_cast<uint32_t>(keys[i]), in, text)) return in.fail();
  }
  return true;
}

size_t RoadNameDecoder::BitSize(BitSpan in) const {
  const size_t start = in.position();
  RoadNameCodecParam::CodeHeader header;
  std::vector<int32_t> keys;
  ReadKeys(in, header, keys);
  for (const int32_t key : keys)
    if (static_cast<uint32_t>(key) == words_.GetWordCount()) in.skip(VString::BitsSize(in));
  return in.passedSince(start);
}

namespace NameToolkit {

int64_t CoderParam::Load(InputStream* stream, uint64_t position) {
  *this = CoderParam();
  if (!stream) return -1;
  StreamCursor in(*stream, position);
  const auto bits = in.read<uint32_t>(), trieSize = in.read<uint32_t>(),
             keysSize = in.read<uint32_t>();
  if (!loadPieces(in, {{trieSize, &trie}, {keysSize, &keyCoder}})) return -1;
  maxBits = bits;
  return static_cast<int64_t>(in.position() - position);
}

bool Decoder::Init(const CoderParam& param) {
  *this = Decoder();
  param_ = param;
  if (param_.maxBits == 0) return true;
  return words_.Open(param_.trie) && keys_.Init(param_.keyCoder.data(), param_.keyCoder.length());
}

template <typename Word>
bool Decoder::ForEachWord(BitSpan& in, Word word) const {
  constexpr int32_t endOfName = -1;
  if (param_.maxBits == 0) return true;
  size_t start = in.position();
  for (int32_t key = 0; keys_.FromBits(in, key); start = in.position()) {
    if (key == endOfName) return true;
    if (in.position() == start) break;  // keys that take no bits would never end
    if (!word(static_cast<uint32_t>(key))) break;
  }
  return in.fail();
}

bool Decoder::Decode(BitSpan& in, std::string& text) const {
  text.clear();
  bool isFirst = true;
  return ForEachWord(in, [&](uint32_t key) {
    if (!isFirst) text += ' ';
    isFirst = false;
    return appendWord(words_, key, in, text);
  });
}

size_t Decoder::BitSize(BitSpan in) const {
  const size_t start = in.position();
  ForEachWord(in, [&](uint32_t key) {
    if (key == words_.GetWordCount()) return in.skip(VString::BitsSize(in));
    return key < words_.GetWordCount();
  });
  return in.passedSince(start);
}

}  // namespace NameToolkit
}  // namespace Qz::MapDb
