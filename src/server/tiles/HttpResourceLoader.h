#pragma once

#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "foundation/tasks/TaskManager.h"
#include "foundation/util/TaggedLog.h"
#include "http/QzUrl.h"
#include "storage/FileCache.h"

namespace Qz::Offboard {

class HttpResourceRequest {
 public:
  explicit HttpResourceRequest(std::string url) : m_url(std::move(url)) {}
  virtual ~HttpResourceRequest() = default;

  // Once, on a worker of the task manager and outside the loader's lock; never after a Cancel that
  // came before the download's end.
  virtual void OnCompleted(bool success, const std::string& data) = 0;

  const std::string m_url;
};

// Fetches resources with GET, four at a time and in their order, in three attempts each. With a
// file cache it keeps what the server's "Cache-Control" allows, and asks for an expired copy only
// if it has changed. Any thread may call.
class HttpResourceLoader : public std::enable_shared_from_this<HttpResourceLoader> {
 public:
  static constexpr Common::TaggedLog log{"HttpResourceLoader"};

  using RequestPtr = std::shared_ptr<HttpResourceRequest>;

  static std::shared_ptr<HttpResourceLoader> MakeShared(
      std::shared_ptr<Foundation::TaskManager> taskManager);

  void SetCache(std::shared_ptr<Common::FileCache> cache);
  // A request that is already waiting or running stays as it is.
  void Push(const RequestPtr& request);
  void Cancel(const RequestPtr& request);
  void CancelAll();

 private:
  using Body = std::optional<std::string>;
  using Cache = std::shared_ptr<Common::FileCache>;

  explicit HttpResourceLoader(std::shared_ptr<Foundation::TaskManager> taskManager)
      : m_taskManager(std::move(taskManager)) {}

  void CheckAndSendBufferedRequests();  // with m_mutex held
  void HandleRequest(const RequestPtr& request);
  Body GetFromCache(const RequestPtr& request, const Cache& cache);
  Body GetFromServer(const RequestPtr& request, const Cache& cache, long ifModifiedSince);
  // Names the transfer that Cancel must end; false when the request is cancelled already.
  bool SetTransfer(const RequestPtr& request, std::shared_ptr<QzUrl> transfer);

  const std::shared_ptr<Foundation::TaskManager> m_taskManager;
  std::mutex m_mutex;  // guards all that follows
  std::map<RequestPtr, std::shared_ptr<QzUrl>> m_running;
  std::deque<RequestPtr> m_buffered;
  Cache m_fileCache;
};

}  // namespace Qz::Offboard
