#pragma once

#include <atomic>
#include <chrono>
#include <optional>

#include "http/AbstractUrl.h"

namespace Qz::Url {

struct Timeouts {
  std::chrono::milliseconds connect = std::chrono::seconds(10);
  std::chrono::milliseconds transfer = std::chrono::seconds(120);  // all of it, uploads included
};

// Transfers over libcurl, which nothing else calls. Each is recorded in QzUrlStatistics.
class DefaultUrl : public AbstractUrl {
 public:
  explicit DefaultUrl(Timeouts timeouts = {});
  ~DefaultUrl() override;
  DefaultUrl(const DefaultUrl&) = delete;
  DefaultUrl& operator=(const DefaultUrl&) = delete;

  ErrorCode Get(const std::string& url, std::vector<char>& body, std::vector<std::string>& headers,
                long ifModifiedSince, const std::string& range, size_t maxBodySize) override;
  ErrorCode Post(const std::string& url, const std::vector<char>& body, std::vector<char>& response,
                 std::vector<std::string>& headers) override;
  ErrorCode Post(const std::string& url, const std::vector<char>& body,
                 ReadHttpChunkListener& response, std::vector<std::string>& headers) override;
  ErrorCode Post(const std::string& url, WriteHttpChunkListener& body, std::vector<char>& response,
                 std::vector<std::string>& headers) override;
  ErrorCode SetProxyConfiguration(const std::string& host, int port, const std::string& user,
                                  const std::string& password) override;
  ErrorCode ClearProxyConfiguration() override;
  void Cancel() override { m_cancel = true; }
  void CancelOn(const std::atomic<bool>* flag) override { m_cancelFlag = flag; }
  ErrorCode ResponseCode(long& code) override;
  std::string EffectiveURL() override;

  bool IsCancelled() const { return m_cancel || (m_cancelFlag && *m_cancelFlag); }

 private:
  struct Proxy {
    std::string host;  // empty: none, whatever the environment says
    int port = 0;
    std::string user, password;
  };

  // Drops the options of the last transfer and sets those that all have in common.
  bool Setup(const std::string& url, ReadHttpChunkListener& response,
             std::vector<std::string>& headers);
  bool ApplyProxy();
  ErrorCode PerformPost(const std::string& url, std::vector<std::string>& headers);
  ErrorCode Perform(const std::string& url);

  const Timeouts m_timeouts;
  void* const m_curl;  // null when libcurl gave no handle
  std::atomic<bool> m_cancel = false;
  const std::atomic<bool>* m_cancelFlag = nullptr;  // somebody else's
  std::optional<Proxy> m_proxy;
};

class DefaultUrlFactory : public AbstractUrlFactory {
 public:
  explicit DefaultUrlFactory(Timeouts timeouts = {}) : timeouts_(timeouts) {}
  std::shared_ptr<AbstractUrl> CreateUrl() override {
    return std::make_shared<DefaultUrl>(timeouts_);
  }

 private:
  const Timeouts timeouts_;
};

}  // namespace Qz::Url
