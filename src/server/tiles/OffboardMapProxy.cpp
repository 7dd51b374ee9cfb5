#include "server/tiles/OffboardMapProxy.h"

#include <algorithm>

#include "foundation/util/TaggedLog.h"
#include "http/HttpHeaders.h"
#include "messages/Constants.h"
#include "messages/map/map.vector.pb.h"
#include "server/tiles/BigTile.h"
#include "storage/FileCacheHelper.h"

namespace Qz::Offboard {
namespace {

using Internal::GetMapTile;
using std::to_string;
using Url::urlForLog;

constexpr int coordinateBits = 24;
constexpr uint32_t coordinateMask = (1u << coordinateBits) - 1;

uint32_t columnOf(int64_t tileId) {
  return static_cast<uint32_t>(tileId >> coordinateBits) & coordinateMask;
}
uint32_t rowOf(int64_t tileId) { return static_cast<uint32_t>(tileId) & coordinateMask; }

// A big tile's id is made like a tile's key, with its layer for the zoom level.
struct Place {
  explicit Place(int64_t key)
      : level(to_string(Internal::zoomOfKey(key))),
        x(to_string(columnOf(Internal::tileIdOfKey(key)))),
        y(to_string(rowOf(Internal::tileIdOfKey(key)))) {}
  std::string text() const { return "(" + level + "," + x + "," + y + ")"; }

  const std::string level, x, y;
};

template <typename Event>
void logTiles(const std::string& what, const Event& event) {
  std::string text = what + ": zoom =" + to_string(event.zoom) + " request tiles =";
  for (const int64_t id : event.tileIds)
    text += "(" + to_string(columnOf(id)) + "," + to_string(rowOf(id)) + ")";
  OffboardMapProxy::log.info(text);
}

class VectorMapRequest : public HttpResourceRequest {
 public:
  using Callback = std::function<void(bool success, const std::string& data)>;

  VectorMapRequest(std::string url, std::string description, Callback callback)
      : HttpResourceRequest(std::move(url)),
        description_(std::move(description)),
        callback_(std::move(callback)) {}

  void OnCompleted(bool success, const std::string& data) override {
    if (!success) Common::TaggedLog{"VectorMapRequest"}.info("NetworkError: ", description_);
    callback_(success && !data.empty(), data);
  }

 private:
  const std::string description_;
  const Callback callback_;
};

void failTiles(const GetMapTile& tiles, const OnErr<GetMapTile>& onErr) {
  Request<GetMapTile>{tiles, {}, onErr}.fail({.request = tiles});
}

}  // namespace

void OffboardMapProxy::Client::Fail() const { failTiles({{tileId}, zoom}, request->onErr); }

bool OffboardMapProxy::Client::DecodeVectorMapTile(const std::string& bigTile) const {
  const auto bytes = cutTile(bigTile, columnOf(tileId), rowOf(tileId));
  if (!bytes) return false;
  auto tile = std::make_shared<com::quilfex::proto::VectorMapTile>();
  if (tile->ParsePartialFromArray(bytes->data(), static_cast<int>(bytes->size())) &&
      tile->IsInitialized())
    request->succeed({zoom, {{tileId, std::move(tile), ""}}});
  else
    Fail();
  return true;
}

std::shared_ptr<OffboardMapProxy> OffboardMapProxy::GetInstance() {
  static const auto* const instance = new std::shared_ptr<OffboardMapProxy>(new OffboardMapProxy);
  return *instance;
}

void OffboardMapProxy::Init(std::shared_ptr<Foundation::TaskManager> taskManager) {
  auto helper = Common::FileCacheHelper::MakeShared(  // subscribes, so not under the lock
      "vectormapcache.offboard", Constants::DEBUG_FILE_CACHE_SIZE_FOR_OFFBOARD_MAP, taskManager);
  const std::lock_guard guard(m_mutex);
  if (m_loader) return;
  m_loader = HttpResourceLoader::MakeShared(std::move(taskManager));
  m_fileCacheHelper = std::move(helper);
  m_fileCacheHelper->Init();
}

void OffboardMapProxy::SetBaseURL(const std::string& url) {
  log.info("SetBaseURL:" + urlForLog(url));
  const std::lock_guard guard(m_mutex);
  if (!m_loader || url.empty() || url == m_baseUrl) return;
  m_baseUrl = url;
  m_loader->CancelAll();  // a server that hangs would keep the new one's tiles waiting
  for (const auto& [id, pending] : std::exchange(m_pendingBigTiles, {}))
    m_waitingForConfig.insert(m_waitingForConfig.end(), pending.clients.begin(),
                              pending.clients.end());
  RequestBigTileConfig();
  m_bigTileCache.Clear();
}

void OffboardMapProxy::SetCacheSize(int count) {
  const std::lock_guard guard(m_mutex);
  if (count > 0) m_bigTileCache.SetLimit(static_cast<size_t>(count));
}

void OffboardMapProxy::FreeMemory() {
  const std::lock_guard guard(m_mutex);
  m_bigTileCache.Clear();
}

void OffboardMapProxy::RequestBigTileConfig() {
  const std::string url = m_baseUrl + "/BigTileConfig";
  m_loader->Push(std::make_shared<VectorMapRequest>(
      url, "retrieve big tile config url=" + urlForLog(url),
      [this, baseUrl = m_baseUrl](bool ready, const std::string& data) {
        NotifyBigTileConfig(baseUrl, ready, data);
      }));
  m_configRequested = true;
  log.info("SendMapRequest: request big tile config, url=" + urlForLog(m_baseUrl));
}

void OffboardMapProxy::NotifyBigTileConfig(const std::string& baseUrl, bool ready,
                                           const std::string& data) {
  log.info(std::string("NotifyBigTileConfig: ready=") + (ready ? "true" : "false") +
           " datasize=" + to_string(data.size()));
  std::unique_lock guard(m_mutex);
  if (baseUrl != m_baseUrl) return;  // the new server's is on its way
  m_configRequested = ready && m_bigTileCache.UpdateBigTileConfig(data);
  const std::vector<Client> clients = std::exchange(m_waitingForConfig, {});
  guard.unlock();
  for (const Client& client : clients) HandleMapTileRequest(client);
}

void OffboardMapProxy::SendMapRequest(const GetMapTile& request, OnOk<GetMapTile> onOk,
                                      OnErr<GetMapTile> onErr) {
  logTiles("SendMapRequest", request);
  const auto shared =
      std::make_shared<const TileRequest>(TileRequest{request, std::move(onOk), std::move(onErr)});
  std::unique_lock guard(m_mutex);
  const bool hasServer = !m_baseUrl.empty();
  const bool hasConfig = hasServer && m_bigTileCache.IsConfigAvailable();
  if (!hasConfig && m_configRequested) {
    for (const int64_t id : request.tileIds)
      m_waitingForConfig.push_back({id, request.zoom, shared});
    return;
  }
  if (hasServer && !m_configRequested) RequestBigTileConfig();
  guard.unlock();
  if (!hasConfig) return failTiles(request, shared->onErr);
  for (const int64_t id : request.tileIds) HandleMapTileRequest({id, request.zoom, shared});
}

int64_t OffboardMapProxy::MappingToBigTileId(int64_t tileId, int zoom) const {
  const int layer = m_bigTileCache.GetLayerByZoom(zoom);
  const int power = m_bigTileCache.GetPowerByZoom(zoom);
  if (layer < 0 || power < 0) {
    log.info("MappingToBigTileId: zoom=" + to_string(zoom) + " ,layer=" + to_string(layer));
    return -1;
  }
  return Internal::tileKey(
      int64_t{columnOf(tileId) >> power} << coordinateBits | rowOf(tileId) >> power, layer);
}

void OffboardMapProxy::HandleMapTileRequest(const Client& client) {
  std::unique_lock guard(m_mutex);
  const int64_t bigTileId = MappingToBigTileId(client.tileId, client.zoom);
  if (bigTileId < 0) {
    guard.unlock();
    return client.Fail();
  }
  if (const auto bigTile = m_bigTileCache.GetBigTile(bigTileId)) {
    guard.unlock();
    if (client.DecodeVectorMapTile(*bigTile)) return;
    guard.lock();
    m_bigTileCache.RemoveBigTile(bigTileId);  // the server may have a better one by now
  }
  WaitForBigTile(bigTileId, client);
}

void OffboardMapProxy::WaitForBigTile(int64_t bigTileId, const Client& client) {
  PendingBigTile& pending = m_pendingBigTiles[bigTileId];
  if (std::ranges::none_of(pending.clients, [&](const Client& other) {
        return other.tileId == client.tileId && other.zoom == client.zoom &&
               other.IsForDrive() == client.IsForDrive();
      }))
    pending.clients.push_back(client);
  if (!pending.request)
    pending.request = RequestBigTile(bigTileId);
  else
    log.info("HandleMapTileRequest: big tile" + Place(bigTileId).text() + " includes client tile" +
             Place(Internal::tileKey(client.tileId, client.zoom)).text() +
             " already in request queue");
}

HttpResourceLoader::RequestPtr OffboardMapProxy::RequestBigTile(int64_t bigTileId) {
  const Place place(bigTileId);
  log.info("RequestBigTiles: wanted=(" + place.x + "," + place.y + "," + place.level + ")");
  auto request = std::make_shared<VectorMapRequest>(
      m_baseUrl + "/" + place.level + "/" + place.y + "/" + place.x,
      "layer=" + place.level + "yPos =" + place.y + "xPos =" + place.x,
      [this, bigTileId](bool valid, const std::string& data) {
        NotifyBigTile(valid, bigTileId, data);
      });
  m_loader->SetCache(m_fileCacheHelper->GetFileCache());
  m_loader->Push(request);
  return request;
}

void OffboardMapProxy::NotifyBigTile(bool valid, int64_t bigTileId, const std::string& data) {
  const Place place(bigTileId);
  log.info("NotifyBigTile: layer=" + place.level + " ,xPos=" + place.x + " ,yPos=" + place.y +
           (valid ? " valid" : " invalid"));
  std::unique_lock guard(m_mutex);
  if (valid) m_bigTileCache.SetBigTile(bigTileId, std::make_shared<const std::string>(data));
  const auto pending = m_pendingBigTiles.extract(bigTileId);
  guard.unlock();
  if (!pending) return;
  for (const Client& client : pending.mapped().clients) {
    if (valid && client.DecodeVectorMapTile(data)) continue;
    guard.lock();
    m_bigTileCache.RemoveBigTile(bigTileId);
    guard.unlock();
    client.Fail();
  }
}

void OffboardMapProxy::CancelMapRequest(const Internal::CancelMapTile& cancel) {
  logTiles("CancelMapRequest", cancel);
  const auto isCancelled = [&](const Client& client) {
    return !client.IsForDrive() && client.zoom == cancel.zoom &&
           std::ranges::count(cancel.tileIds, client.tileId) > 0;
  };
  const std::lock_guard guard(m_mutex);
  std::erase_if(m_waitingForConfig, isCancelled);
  for (auto& [id, pending] : m_pendingBigTiles) {
    std::erase_if(pending.clients, isCancelled);
    if (pending.clients.empty()) m_loader->Cancel(pending.request);
  }
  std::erase_if(m_pendingBigTiles, [](const auto& entry) { return entry.second.clients.empty(); });
}

}  // namespace Qz::Offboard
