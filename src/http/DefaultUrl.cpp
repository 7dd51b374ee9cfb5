/*
 * Makes HTTP requests with one libcurl handle per object, used again for each request. Setup
 * resets the handle and sets the common options and the proxy; the request then adds its own
 * options and ends in Perform, which runs the transfer and reports it to the statistics. If an
 * option is refused, FAILED comes back and nothing is sent. While it runs, libcurl calls back into
 * the listeners, the header list and the check for cancellation. ResponseCode and EffectiveURL
 * read what the last transfer left in the handle.
 */
#include "http/DefaultUrl.h"

#include <curl/curl.h>
#include <openssl/crypto.h>

#include <utility>

#include "http/QzUrlStatistics.h"

namespace Qz::Url {
namespace {

constexpr char userAgent[] = "QuilFex Client/1.0";
constexpr char protocols[] = "http,https";

// Neither libcurl nor OpenSSL below it is ever cleaned up: workers may still be inside them when
// the process ends. OpenSSL would do it by itself, unless the first call of all forbids it.
CURL* newHandle() {
  // Initialized once, even if several threads come at the same time. A failure stays too: handles
  // are then null and requests give FAILED.
  static const bool ready = OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr) == 1 &&
                            curl_global_init(CURL_GLOBAL_ALL) == CURLE_OK;
  return ready ? curl_easy_init() : nullptr;
}

// Sets options one after the other and remembers whether any was refused.
class Options {
 public:
  explicit Options(CURL* handle) : handle_(handle) {}

  template <typename Value>
  Options& set(CURLoption option, Value value) {
    // After a refusal the remaining options aren't tried, so a chain needs only one accepted() at
    // its end.
    accepted_ = accepted_ && curl_easy_setopt(handle_, option, value) == CURLE_OK;
    return *this;
  }
  bool accepted() const { return accepted_; }

 private:
  CURL* const handle_;
  bool accepted_ = true;
};

class Appender : public ReadHttpChunkListener {
 public:
  explicit Appender(std::vector<char>& bytes, size_t room = QzUrl::anySize)
      : bytes_(bytes), room_(room) {}

  unsigned ReadData(char* data, unsigned size) override {
    // A chunk that doesn't fit is refused whole; the 0 makes libcurl end the transfer, which
    // errorCodeOf turns into UNSPECIFIED. With room for 10 bytes, chunks of 6 and 5 leave 6 bytes
    // in the vector.
    if (size > room_) return 0;
    room_ -= size;
    bytes_.insert(bytes_.end(), data, data + size);
    return size;
  }

 private:
  std::vector<char>& bytes_;
  size_t room_;
};

// libcurl calls these with items of one byte, and with far less than 4 GiB of them.
size_t forwardToReadListener(char* data, size_t, size_t size, void* listener) {
  return static_cast<ReadHttpChunkListener*>(listener)->ReadData(data, static_cast<unsigned>(size));
}

size_t forwardToWriteListener(char* buffer, size_t, size_t size, void* listener) {
  const unsigned count = static_cast<WriteHttpChunkListener*>(listener)->WriteData(
      buffer, static_cast<unsigned>(size));
  // On an abort libcurl ends with CURLE_ABORTED_BY_CALLBACK, which comes out as CANCELED. A count
  // of 0 marks the end of the body.
  return count == WriteHttpChunkListener::abortUpload ? CURL_READFUNC_ABORT : count;
}

size_t appendHeaderLine(char* line, size_t, size_t size, void* lines) {
  // The line isn't null-terminated, so its size is needed. It keeps its line ending, and the
  // status line and the blank last line arrive here as well.
  static_cast<std::vector<std::string>*>(lines)->emplace_back(line, size);
  return size;
}

int ProgressCallback(void* url, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
  // Anything but 0 makes libcurl abort, and Perform then gives CANCELED.
  return static_cast<const DefaultUrl*>(url)->IsCancelled() ? 1 : 0;
}

QzUrl::ErrorCode errorCodeOf(CURLcode result) {
  switch (result) {
    case CURLE_OK:
      return QzUrl::OK;
    case CURLE_COULDNT_RESOLVE_HOST:
    case CURLE_COULDNT_CONNECT:
      return QzUrl::COULDNT_CONNECT;
    case CURLE_PARTIAL_FILE:
      return QzUrl::PARTIAL_FILE;
    case CURLE_HTTP_RETURNED_ERROR:
      return QzUrl::HTTP_ERROR;
    case CURLE_ABORTED_BY_CALLBACK:
      return QzUrl::CANCELED;
    default:
      return QzUrl::UNSPECIFIED;
  }
}

double figure(CURL* handle, CURLINFO which) {
  curl_off_t value = 0;
  curl_easy_getinfo(handle, which, &value);
  return static_cast<double>(value);
}

const char* nullIfEmpty(const std::string& text) { return text.empty() ? nullptr : text.c_str(); }

}  // namespace

DefaultUrl::DefaultUrl(Timeouts timeouts) : m_timeouts(timeouts), m_curl(newHandle()) {}

DefaultUrl::~DefaultUrl() {
  if (!m_curl) return;
  curl_easy_reset(m_curl);  // closing a connection must reach no listener of an earlier transfer
  curl_easy_cleanup(m_curl);
}

bool DefaultUrl::Setup(const std::string& url, ReadHttpChunkListener& response,
                       std::vector<std::string>& headers) {
  // A cancellation of an earlier request must not end this one.
  m_cancel = false;
  if (!m_curl) return false;
  // Drops the options and pointers of the previous request but keeps open connections for reuse.
  // The proxy goes too, which is why ApplyProxy follows below.
  curl_easy_reset(m_curl);
  Options options(m_curl);
  // libcurl copies the strings given here but keeps only the addresses of response, headers and
  // this, which have to live until the transfer ends. Without NOSIGNAL, timeouts could raise
  // signals, which doesn't go with several threads. FAILONERROR turns a status of 400 or above
  // into HTTP_ERROR, and ProgressCallback is called only if NOPROGRESS is 0. Compressed replies
  // are unpacked before they reach response, so a size limit counts unpacked bytes.
  options.set(CURLOPT_NOSIGNAL, 1L)
      .set(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(m_timeouts.connect.count()))
      .set(CURLOPT_TIMEOUT_MS, static_cast<long>(m_timeouts.transfer.count()))
      .set(CURLOPT_URL, url.c_str())
      .set(CURLOPT_PROTOCOLS_STR, protocols)
      .set(CURLOPT_REDIR_PROTOCOLS_STR, protocols)
      // A streamed reply is told by its "Transfer-Encoding", which later versions don't have.
      .set(CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1))
      .set(CURLOPT_USERAGENT, userAgent)
      .set(CURLOPT_ACCEPT_ENCODING, "gzip,deflate")
      .set(CURLOPT_FAILONERROR, 1L)
      .set(CURLOPT_WRITEFUNCTION, forwardToReadListener)
      .set(CURLOPT_WRITEDATA, &response)
      .set(CURLOPT_HEADERFUNCTION, appendHeaderLine)
      .set(CURLOPT_HEADERDATA, &headers)
      .set(CURLOPT_NOPROGRESS, 0L)
      .set(CURLOPT_XFERINFOFUNCTION, ProgressCallback)
      .set(CURLOPT_XFERINFODATA, this);
  return options.accepted() && ApplyProxy();
}

bool DefaultUrl::ApplyProxy() {
  return !m_proxy || Options(m_curl)
                         .set(CURLOPT_PROXY, m_proxy->host.c_str())
                         .set(CURLOPT_PROXYPORT, static_cast<long>(m_proxy->port))
                         .set(CURLOPT_PROXYUSERNAME, nullIfEmpty(m_proxy->user))
                         .set(CURLOPT_PROXYPASSWORD, nullIfEmpty(m_proxy->password))
                         .accepted();
}

QzUrl::ErrorCode DefaultUrl::Perform(const std::string& url) {
  const auto statistics = QzUrlStatistics::GetInstance();
  statistics->Begin(m_curl, url);
  const ErrorCode code = errorCodeOf(curl_easy_perform(m_curl));
  long status = 0;
  curl_easy_getinfo(m_curl, CURLINFO_RESPONSE_CODE, &status);
  // Failed transfers are reported too, with status 0 if no reply came. The time is in
  // microseconds: 1500000 becomes 1.5 seconds.
  statistics->End(m_curl, url, code, status,
                  {.totalTime = figure(m_curl, CURLINFO_TOTAL_TIME_T) / 1e6,
                   .sizeDownload = figure(m_curl, CURLINFO_SIZE_DOWNLOAD_T),
                   .speedDownload = figure(m_curl, CURLINFO_SPEED_DOWNLOAD_T),
                   .sizeUpload = figure(m_curl, CURLINFO_SIZE_UPLOAD_T),
                   .speedUpload = figure(m_curl, CURLINFO_SPEED_UPLOAD_T)});
  return code;
}

QzUrl::ErrorCode DefaultUrl::Get(const std::string& url, std::vector<char>& body,
                                 std::vector<std::string>& headers, long ifModifiedSince,
                                 const std::string& range, size_t maxBodySize) {
  // The reply is added to what body and headers already hold; neither is emptied first.
  Appender appender(body, maxBodySize);
  if (!Setup(url, appender, headers)) return QzUrl::FAILED;
  Options options(m_curl);
  // A server that compresses ignores the range, or counts it in compressed bytes.
  if (!range.empty())
    options.set(CURLOPT_RANGE, range.c_str()).set(CURLOPT_ACCEPT_ENCODING, "identity");
  // 0 is a valid time, so only a negative value means no condition.
  if (ifModifiedSince >= 0)
    options.set(CURLOPT_TIMECONDITION, static_cast<long>(CURL_TIMECOND_IFMODSINCE))
        .set(CURLOPT_TIMEVALUE, ifModifiedSince);
  return options.accepted() ? Perform(url) : QzUrl::FAILED;
}

QzUrl::ErrorCode DefaultUrl::PerformPost(const std::string& url,
                                         std::vector<std::string>& headers) {
  // libcurl doesn't copy the list, so it has to outlive Perform.
  std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> list(nullptr, curl_slist_free_all);
  for (const std::string& line : headers) {
    // Returns the head of the list, which is new only for the first line. On failure the list so
    // far stays intact and its owner frees it.
    curl_slist* const first = curl_slist_append(list.get(), line.c_str());
    if (!first) return QzUrl::FAILED;
    if (!list) list.reset(first);
  }
  // The lines to send are in list by now. Setup gave libcurl the address of this same vector,
  // which next fills with the reply's headers.
  headers.clear();
  if (!Options(m_curl).set(CURLOPT_HTTPHEADER, list.get()).accepted()) return QzUrl::FAILED;
  return Perform(url);
}

QzUrl::ErrorCode DefaultUrl::Post(const std::string& url, const std::vector<char>& body,
                                  std::vector<char>& response, std::vector<std::string>& headers) {
  Appender appender(response);
  return Post(url, body, appender, headers);
}

// libcurl reads the body in place, and from its start again when a kept connection has died.
QzUrl::ErrorCode DefaultUrl::Post(const std::string& url, const std::vector<char>& body,
                                  ReadHttpChunkListener& response,
                                  std::vector<std::string>& headers) {
  // The size is given because the body may contain null characters. An empty body still needs a
  // pointer that isn't null, or libcurl would ask a read callback for the body.
  const bool ready = Setup(url, response, headers) &&
                     Options(m_curl)
                         .set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body.size()))
                         .set(CURLOPT_POSTFIELDS, body.empty() ? "" : body.data())
                         .accepted();
  return ready ? PerformPost(url, headers) : QzUrl::FAILED;
}

QzUrl::ErrorCode DefaultUrl::Post(const std::string& url, WriteHttpChunkListener& body,
                                  std::vector<char>& response, std::vector<std::string>& headers) {
  Appender appender(response);
  const bool ready =
      Setup(url, appender, headers) && Options(m_curl)
                                           .set(CURLOPT_POST, 1L)
                                           .set(CURLOPT_READFUNCTION, forwardToWriteListener)
                                           .set(CURLOPT_READDATA, &body)
                                           .accepted();
  if (!ready) return QzUrl::FAILED;
  // Over HTTP/1.1 a body of unknown length has to be sent in chunks. The line goes into the
  // caller's vector, which PerformPost empties before the transfer.
  headers.insert(headers.begin(), "Transfer-Encoding: chunked");
  return PerformPost(url, headers);
}

QzUrl::ErrorCode DefaultUrl::SetProxyConfiguration(const std::string& host, int port,
                                                   const std::string& user,
                                                   const std::string& password) {
  if (!m_curl || host.empty()) return QzUrl::FAILED;
  // The former proxy is put back if the handle refuses the new one, so later requests go on with
  // it.
  const auto former = std::exchange(m_proxy, Proxy{host, port, user, password});
  if (ApplyProxy()) return QzUrl::OK;
  m_proxy = former;
  return QzUrl::FAILED;
}

QzUrl::ErrorCode DefaultUrl::ClearProxyConfiguration() {
  // A default Proxy rather than an empty m_proxy: ApplyProxy sets nothing for an empty one, and
  // the handle would keep the former proxy until the next reset.
  m_proxy = Proxy{};
  return m_curl && ApplyProxy() ? QzUrl::OK : QzUrl::FAILED;
}

QzUrl::ErrorCode DefaultUrl::ResponseCode(long& code) {
  long conditionUnmet = 0;
  if (!m_curl || curl_easy_getinfo(m_curl, CURLINFO_RESPONSE_CODE, &code) != CURLE_OK ||
      curl_easy_getinfo(m_curl, CURLINFO_CONDITION_UNMET, &conditionUnmet) != CURLE_OK)
    return QzUrl::FAILED;
  // libcurl sets this if the document is no newer than ifModifiedSince, even when the server
  // ignored the condition and answered 200; the caller sees 304 either way.
  if (conditionUnmet) code = 304;
  return QzUrl::OK;
}

std::string DefaultUrl::EffectiveURL() {
  const char* url = nullptr;
  if (m_curl) curl_easy_getinfo(m_curl, CURLINFO_EFFECTIVE_URL, &url);
  return url ? url : "";
}

}  // namespace Qz::Url
