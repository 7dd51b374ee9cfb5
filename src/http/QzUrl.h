#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>
#include <vector>

namespace Qz::Url {
class AbstractUrl;
}

// Takes the body of a reply while it arrives, on the thread of the transfer.
class ReadHttpChunkListener {
 public:
  virtual ~ReadHttpChunkListener() = default;
  // Any answer but `size` ends the transfer with UNSPECIFIED.
  virtual unsigned ReadData(char* data, unsigned size) = 0;
};

// Gives the body of a request while it is sent, on the thread of the transfer.
class WriteHttpChunkListener {
 public:
  // Ends the transfer with CANCELED, so that the server never sees a complete body.
  static constexpr unsigned abortUpload = ~0u;

  virtual ~WriteHttpChunkListener() = default;
  // The number of bytes put into the buffer; 0 ends the body. It may block, but no time-out and no
  // Cancel takes effect meanwhile.
  virtual unsigned WriteData(char* buffer, unsigned size) = 0;
};

// Makes HTTP transfers, one at a time, each on its caller's thread until it has ended, and keeps
// the connection open between them: take it from QzUrlPool. It speaks http and https only, checks
// certificates and follows no redirection. Only Cancel may come from another thread.
//
// `headers` gets the lines of the reply's head as they came, with their line ends; HttpHeaders.h
// reads them. A Post first sends the lines that it holds as further request headers.
class QzUrl {
 public:
  enum ErrorCode : int32_t {
    OK = 0,  // the status was below 400
    UNSUPPORTED = 1,
    FAILED = 2,  // the request could not be prepared
    CANCELED = 3,
    COULDNT_CONNECT = 4,
    HTTP_ERROR = 5,   // the status was 400 or more
    UNSPECIFIED = 6,  // time-out, broken connection, bad certificate, refused by the listener
    PARTIAL_FILE = 7,
  };

  static constexpr long unconditionally = -1;
  static constexpr size_t anySize = SIZE_MAX;

  QzUrl();
  // A copy has a connection of its own.
  QzUrl(const QzUrl&) : QzUrl() {}
  QzUrl& operator=(const QzUrl&) = delete;

  // Appends to `body` and `headers`. The time is in seconds since 1970, the range as "0-99" or
  // empty. A body that would grow past `maxBodySize` ends the transfer with UNSPECIFIED.
  ErrorCode Get(const std::string& url, std::vector<char>& body, std::vector<std::string>& headers,
                long ifModifiedSince = unconditionally, const std::string& range = {},
                size_t maxBodySize = anySize);
  ErrorCode Post(const std::string& url, const std::vector<char>& body, std::vector<char>& response,
                 std::vector<std::string>& headers);
  ErrorCode Post(const std::string& url, const std::vector<char>& body,
                 ReadHttpChunkListener& response, std::vector<std::string>& headers);
  ErrorCode Post(const std::string& url, WriteHttpChunkListener& body, std::vector<char>& response,
                 std::vector<std::string>& headers);

  // Both hold for all later transfers.
  ErrorCode SetProxyConfiguration(const std::string& host, int port, const std::string& user,
                                  const std::string& password);
  ErrorCode ClearProxyConfiguration();

  // Ends the transfer in progress with CANCELED, within about a second. Later ones know nothing of
  // it.
  void Cancel();
  // Has the flag end transfers in the same way for as long as it is set; also those that begin
  // then, which Cancel would miss. Null for none. It belongs to the thread of the transfers.
  void CancelOn(const std::atomic<bool>* flag);

  // Of the last transfer: 0 when no status came, 304 when a Get's condition was not met.
  ErrorCode ResponseCode(long& code);
  std::string EffectiveURL();
  // A time ticket.
  int32_t GetCreatedTimeStamp() const { return m_createdTimeStamp; }

 private:
  const int32_t m_createdTimeStamp;
  const std::shared_ptr<Qz::Url::AbstractUrl> m_url;
};

std::ostream& operator<<(std::ostream& stream, const QzUrl::ErrorCode& code);
