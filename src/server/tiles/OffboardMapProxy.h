#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "foundation/util/TaggedLog.h"
#include "server/common/Request.h"
#include "server/tiles/BigTileCache.h"
#include "server/tiles/HttpResourceLoader.h"

namespace Qz::Common {
class FileCacheHelper;
}

namespace Qz::Offboard {

// The server's vector map tiles. They are cut from big tiles, each downloaded once however many
// tiles wait for it. Any thread may call.
//
// Every tile is answered by itself, with its data or an error, unless it is cancelled or was
// waiting already. Callbacks run outside all locks: on the caller's thread when nothing must be
// fetched, else on a worker of the task manager.
class OffboardMapProxy {
 public:
  static constexpr Common::TaggedLog log{"OffboardMapProxy"};

  // Made at the first call and never destroyed.
  static std::shared_ptr<OffboardMapProxy> GetInstance();

  // Once, and not from a handler on the bus. Until then every request fails.
  void Init(std::shared_ptr<Foundation::TaskManager> taskManager);
  // A new one drops the big tiles in memory and fetches that server's configuration, for which the
  // tiles wait that the former server still owes; an empty one changes nothing.
  void SetBaseURL(const std::string& url);
  // How many big tiles stay in memory.
  void SetCacheSize(int count);
  void FreeMemory();

  void SendMapRequest(const Internal::GetMapTile& request, OnOk<Internal::GetMapTile> onOk,
                      OnErr<Internal::GetMapTile> onErr);
  void CancelMapRequest(const Internal::CancelMapTile& cancel);

 private:
  using TileRequest = Request<Internal::GetMapTile>;

  // One tile of a request.
  struct Client {
    int64_t tileId;
    int zoom;
    std::shared_ptr<const TileRequest> request;

    bool IsForDrive() const { return request->event.isForDrive; }
    void Fail() const;
    // False, and no answer, when the big tile cannot serve it.
    bool DecodeVectorMapTile(const std::string& bigTile) const;
  };
  struct PendingBigTile {
    std::vector<Client> clients;
    HttpResourceLoader::RequestPtr request;
  };

  OffboardMapProxy() = default;

  void HandleMapTileRequest(const Client& client);
  void NotifyBigTileConfig(const std::string& baseUrl, bool ready, const std::string& data);
  void NotifyBigTile(bool valid, int64_t bigTileId, const std::string& data);

  // These need m_mutex.
  void RequestBigTileConfig();
  int64_t MappingToBigTileId(int64_t tileId, int zoom) const;  // -1 when there is none
  void WaitForBigTile(int64_t bigTileId, const Client& client);
  HttpResourceLoader::RequestPtr RequestBigTile(int64_t bigTileId);

  std::mutex m_mutex;  // guards all that follows; taken before the loader's
  std::shared_ptr<HttpResourceLoader> m_loader;
  std::shared_ptr<Common::FileCacheHelper> m_fileCacheHelper;
  BigTileCache m_bigTileCache;
  std::string m_baseUrl;
  bool m_configRequested = false;  // and not known to have failed
  std::vector<Client> m_waitingForConfig;
  std::map<int64_t, PendingBigTile> m_pendingBigTiles;
};

}  // namespace Qz::Offboard
