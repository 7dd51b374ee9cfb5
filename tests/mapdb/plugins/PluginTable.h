#pragma once

#include <gmock/gmock.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "mapdb/attributes/AttrMgr.h"
#include "mapdb/common/Bits.h"
#include "mapdb/common/CachedInputStream.h"
#include "mapdb/common/OrvikMemoryFile.h"
#include "mapdb/geometry/TextOutputStream.h"
#include "support/Bytes.h"

// One table of cases for all attribute plugins:
//
//   TEST(RoadPlugins, DecodeTheirFields) {
//     plugin_table::run(RegisterRoadAttrs(), {
//       {"RoadDistance", 0x3000000, bits({{1000, 32}}), "1000"},
//       {"RoadCode", 0x3010000, aligned("01 2f"), {}, [](AttrValue& value) {
//          EXPECT_EQ(dynamic_cast<AttrRoadCode&>(value).GetCode(), 47u); }},
//       {.encoding = "Sign", .version = 0x3000000, .field = bits({{2, 7}}), .text = "exit",
//        .common = support::bytes("02 00 00 00")},
//     });
//   }
//
// Each row is measured, decoded and copied with its field at bits 0, 3 and 7 of a record; then the
// record is cut short by a byte, which must fail; then the record and the common data are damaged
// in every way of support::feedDamaged, which must not crash. A long table that has such a test of
// its own may be left whole.
namespace plugin_table {

using namespace Qz::MapDb;

// Writes a field from the writer's position on, its padding included.
using Field = std::function<void(BitWriter&)>;

// Numbers of so many bits each.
inline Field bits(std::vector<std::pair<uint32_t, unsigned>> numbers) {
  return [numbers = std::move(numbers)](BitWriter& out) {
    for (const auto& [value, count] : numbers) out.write(value, count);
  };
}
// Bytes from the next whole byte on.
inline Field alignedBytes(std::string bytes) {
  return [bytes = std::move(bytes)](BitWriter& out) {
    out.align();
    out.writeBytes(bytes);
  };
}
inline Field aligned(const std::string& hex) { return alignedBytes(support::bytes(hex)); }

struct Row {
  const char* encoding;
  uint32_t version;
  Field field;
  std::optional<std::string> text = {};        // what ToPlomb writes; without it, no matter
  std::function<void(AttrValue&)> check = {};  // looks at the getters
  std::string common = {};                     // the common data
  FeatureId id = {2, 10};                      // the feature
  OrvikReader* reader = nullptr;               // for values that read other features
  bool fails = false;                          // the record is bad: the decode must say so
  bool copies = true;                          // CopyValue works
  bool writes = false;                         // ToOrvik gives the field again
  std::string whole = {};                      // a part of the common data not to be damaged
};

// A codec as a feature set opens it; null when that fails.
class Codec {
 public:
  Codec(const RegisterAttrImpl& plugin, const std::string& common)
      : plugin_(plugin), codec_(plugin.create()) {
    const std::string front = "front";  // as in a file
    const std::string path = fileOf(front + common);
    opened_ = stream_.Open(path) == 0 && codec_->Initialize() == 0 &&
              codec_->ReadCommonData(&stream_, static_cast<uint32_t>(front.size())) >= 0;
  }
  ~Codec() { plugin_.destroy(codec_); }
  Codec(const Codec&) = delete;
  Codec& operator=(const Codec&) = delete;

  explicit operator bool() const { return opened_; }
  AttrImplBase* operator->() const { return codec_; }
  AttrImplBase* get() const { return codec_; }

 private:
  // A file in memory, for thousands of them are opened; the next one takes its place.
  static std::string fileOf(const std::string& content) {
    static const int file = memfd_create("common data", 0);
    EXPECT_EQ(ftruncate(file, 0), 0);
    EXPECT_EQ(pwrite(file, content.data(), content.size(), 0),
              static_cast<ssize_t>(content.size()));
    return "/proc/self/fd/" + std::to_string(file);
  }

  const RegisterAttrImpl& plugin_;
  AttrImplBase* codec_;
  FullCacheInputStream stream_;
  bool opened_ = false;
};

// A record in a buffer of just its size, so that the address sanitizer sees a read past its end.
class Record {
 public:
  explicit Record(const std::string& bytes)
      : bytes_(new uint8_t[bytes.size()]), size_(bytes.size()) {
    std::copy(bytes.begin(), bytes.end(), bytes_.get());
  }
  BitSpan at(size_t start) const {
    BitSpan span(bytes_.get(), size_);
    span.skip(start);
    return span;
  }

 private:
  std::unique_ptr<uint8_t[]> bytes_;
  size_t size_;
};

inline std::optional<std::string> textOf(AttrValue& value) {
  TextOutputStream out;
  if (!value.ToPlomb(&out)) return std::nullopt;
  return out.Text();
}

inline void expectContent(const Row& row, AttrValue& value) {
  if (row.text) {
    EXPECT_EQ(textOf(value), row.text);
  }
  if (row.check) row.check(value);
}

inline void runAt(unsigned start, const Row& row, const Codec& codec) {
  BitWriter out;
  out.write(0x55, start);
  row.field(out);
  const auto size = static_cast<int32_t>(out.position() - start);
  const auto makeValue = [&] { return MakeAttrValue(codec.get(), row.reader); };
  const auto measure = [&](const std::string& bytes) {
    return codec->BitSize(row.reader, row.id, Record(bytes).at(start));
  };
  const auto decode = [&](AttrValue& value, const std::string& bytes, size_t from) {
    return value.FromOrvik(row.id, Record(bytes).at(from));
  };

  const std::string record = out.bytes() + "next";  // other fields follow
  const AttrValuePtr value = makeValue();
  if (row.fails) {
    EXPECT_LT(decode(*value, record, start), 0);
    return;
  }
  EXPECT_EQ(measure(record), size);
  ASSERT_EQ(decode(*value, record, start), size);
  expectContent(row, *value);

  if (row.writes) {
    BitWriter expected;
    row.field(expected);
    OrvikMemoryFile written(1024);
    codec->AddToCommonData(row.reader, row.id, value.get());
    ASSERT_EQ(value->ToOrvik(&written), static_cast<int32_t>(expected.position()));
    EXPECT_EQ(
        std::string(reinterpret_cast<const char*>(written.GetBuffer()), expected.bytes().size()),
        expected.bytes());
  }
  if (!row.reader && size > 0) {
    OrvikMemoryFile copy(1024);
    const int32_t copied = codec->CopyValue(&copy, Record(out.bytes()).at(start));
    if (row.copies) {
      ASSERT_GT(copied, 0);
      const std::string bytes(reinterpret_cast<const char*>(copy.GetBuffer()),
                              static_cast<size_t>(copied + 7) / 8);
      EXPECT_EQ(decode(*value, bytes, 0), copied);
      expectContent(row, *value);
    } else {
      EXPECT_EQ(copied, -1);
    }
  }

  const std::string cut = out.bytes().substr(0, out.bytes().empty() ? 0 : out.bytes().size() - 1);
  if (size > 0 && cut.size() * 8 >= start) {
    EXPECT_LT(measure(cut), 0);
    EXPECT_LT(decode(*value, cut, start), 0);
  }
  support::feedDamaged(out.bytes(), [&](const std::string& bytes) {
    if (bytes.size() * 8 < start) return;
    const AttrValuePtr damaged = makeValue();
    measure(bytes);
    if (decode(*damaged, bytes, start) >= 0) textOf(*damaged);
  });
}

inline void run(const std::vector<RegisterAttrImpl>& plugins, const std::vector<Row>& rows) {
  for (size_t i = 0; i < rows.size(); ++i) {
    const Row& row = rows[i];
    SCOPED_TRACE("row " + std::to_string(i) + ": " + row.encoding);
    const auto plugin = std::find_if(plugins.begin(), plugins.end(), [&](const auto& candidate) {
      return std::strcmp(candidate.name, row.encoding) == 0 && candidate.version == row.version;
    });
    if (plugin == plugins.end()) {
      ADD_FAILURE() << "no such plugin";
      continue;
    }
    const Codec codec(*plugin, row.common);
    if (!codec) {
      ADD_FAILURE() << "its common data is refused";
      continue;
    }
    for (const unsigned start : {0u, 3u, 7u}) {
      SCOPED_TRACE("at bit " + std::to_string(start));
      runAt(start, row, codec);
    }

    BitWriter record;
    row.field(record);
    const size_t whole = row.common.find(row.whole);
    ASSERT_NE(whole, std::string::npos);
    std::string rest = row.common;
    rest.erase(whole, row.whole.size());
    support::feedDamaged(rest, [&](std::string common) {
      if (common.size() >= whole) common.insert(whole, row.whole);
      const Codec damaged(*plugin, common);
      if (!damaged) return;
      const AttrValuePtr value = MakeAttrValue(damaged.get(), row.reader);
      const Record bytes(record.bytes());
      damaged->BitSize(row.reader, row.id, bytes.at(0));
      if (value->FromOrvik(row.id, bytes.at(0)) >= 0) textOf(*value);
    });
  }
}

}  // namespace plugin_table
