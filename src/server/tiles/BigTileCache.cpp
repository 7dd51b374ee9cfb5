#include "server/tiles/BigTileCache.h"

#include <algorithm>

#include "foundation/util/Util.h"
#include "messages/server/ProtoBigTileConfigResp.pb.h"
#include "server/tiles/BigTile.h"

namespace Qz::Offboard {
namespace {

using Common::Util;
using std::to_string;

constexpr size_t mostLevels = 256;  // a big tile's id has one byte for its layer

std::string configurationPath() { return Util::GetFileFullPath("common", "bigTileConfig.bin", ""); }

auto withId(int64_t id) {
  return [id](const auto& entry) { return entry.first == id; };
}

}  // namespace

BigTileCache::Bytes BigTileCache::GetBigTile(int64_t id) {
  const auto found = std::ranges::find_if(m_tiles, withId(id));
  if (found == m_tiles.end()) return nullptr;
  std::rotate(found, found + 1, m_tiles.end());
  log.info("GetBigTile: bigTileId = " + to_string(id));
  return m_tiles.back().second;
}

void BigTileCache::SetBigTile(int64_t id, Bytes bytes) {
  const bool isNew = std::erase_if(m_tiles, withId(id)) == 0;
  m_tiles.emplace_back(id, std::move(bytes));
  while (m_tiles.size() > m_limit) m_tiles.erase(m_tiles.begin());
  log.info(std::string(isNew ? "SetBigTile(new)" : "SetBigTile(Refresh)") +
           ": bigTileId = " + to_string(id));
}

void BigTileCache::RemoveBigTile(int64_t id) {
  if (std::erase_if(m_tiles, withId(id)) > 0)
    log.info("RemoveBigTile: bigTileId = " + to_string(id));
}

bool BigTileCache::Apply(const std::string& configuration) {
  com::quilfex::framework::protocol::ProtoBigTileConfigResp message;
  std::map<int32_t, int32_t> powers;
  std::string text = "SetBigTileConfig:";
  if (message.ParseFromString(configuration))
    for (const auto& level : message.zoomlevel()) {
      powers.emplace(level.level(), level.power());
      text += "(" + to_string(level.level()) + "," + to_string(level.power()) + ")";
    }
  if (powers.empty() || powers.size() > mostLevels) {
    log.info("SetBigTileConfig: Fail to parse data from backend");
    return false;
  }
  m_powerByLevel = std::move(powers);
  log.info(text);
  return true;
}

bool BigTileCache::UpdateBigTileConfig(const std::string& bytes) {
  if (!Apply(bytes)) return false;
  Util::ReplaceFileAtPath(configurationPath(), bytes);
  return true;
}

bool BigTileCache::IsConfigAvailable() {
  if (!m_powerByLevel.empty()) return true;
  const std::string stored = Util::ReadFileFromPath(configurationPath());
  return !stored.empty() && Apply(stored);
}

int BigTileCache::GetLayerByZoom(int zoom) const {
  return zoom < 0 ? -1 : static_cast<int>(m_powerByLevel.size()) - 1 - zoom;
}

int BigTileCache::GetPowerByZoom(int zoom) const {
  const auto found = m_powerByLevel.find(GetLayerByZoom(zoom));
  return found == m_powerByLevel.end() || found->second > largestBigTilePower ? -1 : found->second;
}

}  // namespace Qz::Offboard
