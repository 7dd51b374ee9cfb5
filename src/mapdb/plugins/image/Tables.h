#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/codecs/HuffmanDecoder.h"
#include "mapdb/common/StreamCursor.h"
#include "mapdb/plugins/Stored.h"

// What the plugins of this folder share.
namespace Qz::MapDb {

// Common data that no writer adds to.
struct FixedCommonData : ReadOnlyCommonData {
  bool Add(OrvikReader*, const FeatureId&, AttrValue*) { return false; }
};

// Records that fields name by a code, behind the size of their table.
template <typename Record>
struct CodedRecords : FixedCommonData {
  std::vector<uint8_t> table;
  HuffmanDecoder<Record> decoder;

  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    table = in.bytes(in.read<uint32_t>());
    if (in.failed() || !decoder.Init(table.data(), table.size())) return -1;
    return static_cast<int32_t>(in.position() - offset);
  }
};

// A value that is one record of such a table. Behind the catch-all code there is none.
template <typename Value, typename Family, typename Record>
class CodedValue : public AttrValueOf<Value, Family, CodedRecords<Record>> {
 public:
  static bool Walk(const AttrContext<CodedRecords<Record>>& context, BitSpan& bits,
                   CodedValue* value) {
    Record unused;
    return context.common.decoder.FromBits(bits, value ? value->record_ : unused);
  }
  void Clear() { record_ = {}; }

  int32_t GetRelevance(const char*) override { return 0; }

 protected:
  Record record_{};
};

// Writes the text and its ending zero from the next whole byte on. The bits written, with those
// that completed the byte before; -1 on failure.
inline int32_t WriteAlignedText(OutputStream& out, const std::string& text) {
  const auto padding = static_cast<int32_t>(out.ByteAlign());
  const auto size = static_cast<int32_t>(text.size() + 1);
  return out.WriteString(text.c_str()) == size ? padding + 8 * size : -1;
}

}  // namespace Qz::MapDb
