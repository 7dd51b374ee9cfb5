#include "http/QzUrl.h"

#include <iterator>
#include <ostream>

#include "foundation/util/Util.h"
#include "http/UrlCreator.h"

QzUrl::QzUrl()
    : m_createdTimeStamp(Qz::Common::Util::GetTimeTicket()),
      m_url(Qz::Url::UrlCreator::GetInstance()->CreateUrl()) {}

QzUrl::ErrorCode QzUrl::Get(const std::string& url, std::vector<char>& body,
                            std::vector<std::string>& headers, long ifModifiedSince,
                            const std::string& range, size_t maxBodySize) {
  return m_url->Get(url, body, headers, ifModifiedSince, range, maxBodySize);
}

QzUrl::ErrorCode QzUrl::Post(const std::string& url, const std::vector<char>& body,
                             std::vector<char>& response, std::vector<std::string>& headers) {
  return m_url->Post(url, body, response, headers);
}

QzUrl::ErrorCode QzUrl::Post(const std::string& url, const std::vector<char>& body,
                             ReadHttpChunkListener& response, std::vector<std::string>& headers) {
  return m_url->Post(url, body, response, headers);
}

QzUrl::ErrorCode QzUrl::Post(const std::string& url, WriteHttpChunkListener& body,
                             std::vector<char>& response, std::vector<std::string>& headers) {
  return m_url->Post(url, body, response, headers);
}

QzUrl::ErrorCode QzUrl::SetProxyConfiguration(const std::string& host, int port,
                                              const std::string& user,
                                              const std::string& password) {
  return m_url->SetProxyConfiguration(host, port, user, password);
}

QzUrl::ErrorCode QzUrl::ClearProxyConfiguration() { return m_url->ClearProxyConfiguration(); }

void QzUrl::Cancel() { m_url->Cancel(); }

void QzUrl::CancelOn(const std::atomic<bool>* flag) { m_url->CancelOn(flag); }

QzUrl::ErrorCode QzUrl::ResponseCode(long& code) { return m_url->ResponseCode(code); }

std::string QzUrl::EffectiveURL() { return m_url->EffectiveURL(); }

std::ostream& operator<<(std::ostream& stream, const QzUrl::ErrorCode& code) {
  static constexpr const char* texts[] = {"OK",          "Unsupported",      "Failed",
                                          "Canceled",    "Couldn't Connect", "HTTP Error",
                                          "Unspecified", "PARTIAL_FILE"};
  const auto index = static_cast<uint32_t>(code);
  return stream << (index < std::size(texts) ? texts[index] : "*** INVALID QzUrl::ErrorCode ***");
}
