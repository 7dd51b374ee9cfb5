#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/codecs/BufferedTrie.h"
#include "mapdb/common/StreamCursor.h"

namespace Qz::MapDb {

// Common data with the words of an index, their size in front; there may be none. No writer adds
// to them.
class WordIndex {
 public:
  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    const auto size = in.read<uint32_t>();
    if (offset == 0 || size > in.left()) return -1;
    BufferedResource bytes;
    bytes.Reset(size);
    in.copy(bytes.data(), size);
    if (in.failed() || (size > 0 && !words_.Open({bytes, 0, size}))) return -1;
    return static_cast<int32_t>(in.position() - offset);
  }
  bool Add(OrvikReader*, const FeatureId&, AttrValue*) { return false; }

 protected:
  BufferedListTrie words_;
};

}  // namespace Qz::MapDb
