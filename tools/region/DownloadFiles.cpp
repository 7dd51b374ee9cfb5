/*
 * Cuts content into pieces for download and describes the collected files in two more: a protocol
 * buffers message with sizes and MD5 sums, and a JSON text. All other files must be in place
 * before addDefinitions runs, because it lists and adds up just what it finds.
 */
#include "region/DownloadFiles.h"

#include <utility>

#include "foundation/util/MD5.h"

namespace region {
namespace {

// A message in the wire format of protocol buffers.
class Message {
 public:
  // The low three bits of a field's key are its wire type, here 0 for a varint.
  Message& number(uint32_t field, uint64_t value) {
    varint(field << 3);
    varint(value);
    return *this;
  }
  // Wire type 2: the length, then the bytes. Nested messages are added this way too.
  Message& text(uint32_t field, const std::string& value) {
    varint(field << 3 | 2);
    varint(value.size());
    bytes += value;
    return *this;
  }

  std::string bytes;

 private:
  void varint(uint64_t value) {
    // Seven bits at a time, lowest first, with the top bit set while more follow: 300 becomes AC
    // 02.
    for (; value >= 0x80; value >>= 7) bytes += static_cast<char>(value | 0x80);
    bytes += static_cast<char>(value);
  }
};

std::string definitions(const Files& files, uint64_t totalSize, const Region& region) {
  Message mandatory, regional;
  mandatory.number(1, files.size()).number(2, totalSize);
  for (const auto& [name, content] : files)
    mandatory.text(
        3,
        Message().text(1, name).number(2, content.size()).text(3, MD5(content).toString()).bytes);
  regional.number(1, region.states.size());
  uint32_t id = 0;
  for (const Area& state : region.states)
    regional.text(
        2, Message().number(1, ++id).text(2, state.name).text(3, state.name).number(4, 0).bytes);
  return Message().text(2, mandatory.bytes).text(3, regional.bytes).bytes;
}

std::string metadata(uint64_t totalSize, const Region& region, const std::string& url,
                     const std::string& version) {
  const std::pair<const char*, std::string> members[] = {
      {"region", region.market},
      {"region_content", region.admins.empty() ? "" : region.admins[0].state},
      {"data_size", std::to_string((totalSize + 1023) / 1024)},
      {"prefix_url", url},
      {"version", version},
      {"data_format_version", formatVersion},
      {"data_release_version", version},
      {"metadata_file", "rgn_cfg.ptb"}};
  std::string json = "{\n";
  for (const auto& [key, value] : members)
    json += "  \"" + std::string(key) + "\": \"" + value + "\",\n";
  return json + "  \"force_delete_versions\": []\n}\n";
}

}  // namespace

// The first piece keeps the plain name. Ten bytes in pieces of 4 give NAME and NAME_1 with 4 bytes
// and NAME_2 with 2; an exact multiple leaves no empty piece at the end.
void addInPieces(Files& files, const std::string& name, const std::string& content,
                 uint32_t pieceBytes) {
  const size_t size = pieceBytes > 0 ? pieceBytes : content.size();
  files[name] = content.substr(0, size);
  for (size_t piece = 1; piece * size < content.size(); ++piece)
    files[name + '_' + std::to_string(piece)] = content.substr(piece * size, size);
}

void addDefinitions(Files& files, const Region& region, const std::string& url,
                    const std::string& version) {
  // Added up before the two files below join, so neither counts itself.
  uint64_t totalSize = 0;
  for (const auto& [name, content] : files) totalSize += content.size();
  files.emplace("rgn_cfg.ptb", definitions(files, totalSize, region));
  files.emplace("version.json", metadata(totalSize, region, url, version));
}

}  // namespace region
