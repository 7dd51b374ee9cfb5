/*
 * Separates QzUrl from the code that does the transfers. An AbstractUrl makes the requests and
 * answers questions about the last one, and an AbstractUrlFactory supplies such objects, so an
 * implementation can be exchanged without a change to its users. Replies come back through the
 * caller's references, and the ErrorCode tells how the request ended.
 */
#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "http/QzUrl.h"

namespace Qz::Url {

// What stands behind a QzUrl; each operation means what it means there.
class AbstractUrl {
 public:
  using ErrorCode = QzUrl::ErrorCode;

  virtual ~AbstractUrl() = default;
  virtual ErrorCode Get(const std::string& url, std::vector<char>& body,
                        std::vector<std::string>& headers, long ifModifiedSince,
                        const std::string& range, size_t maxBodySize) = 0;
  virtual ErrorCode Post(const std::string& url, const std::vector<char>& body,
                         std::vector<char>& response, std::vector<std::string>& headers) = 0;
  virtual ErrorCode Post(const std::string& url, const std::vector<char>& body,
                         ReadHttpChunkListener& response, std::vector<std::string>& headers) = 0;
  virtual ErrorCode Post(const std::string& url, WriteHttpChunkListener& body,
                         std::vector<char>& response, std::vector<std::string>& headers) = 0;
  virtual ErrorCode SetProxyConfiguration(const std::string& host, int port,
                                          const std::string& user, const std::string& password) = 0;
  virtual ErrorCode ClearProxyConfiguration() = 0;
  virtual void Cancel() = 0;
  virtual ErrorCode ResponseCode(long& code) = 0;
  virtual std::string EffectiveURL() = 0;
  // Not pure, so an implementation that can't watch a flag may leave it out; the flag is then
  // ignored.
  virtual void CancelOn(const std::atomic<bool>* /*flag*/) {}
};

class AbstractUrlFactory {
 public:
  virtual ~AbstractUrlFactory() = default;
  // Never empty.
  virtual std::shared_ptr<AbstractUrl> CreateUrl() = 0;
};

}  // namespace Qz::Url
