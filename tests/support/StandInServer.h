#pragma once

#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <thread>
#include <utility>
#include <vector>

// Link `stand_in_server`. It shares no code with the library.
namespace support {

// The servers' framing: a name and data, each behind its length.
struct Package {
  std::string name, data;
  bool operator==(const Package&) const = default;
};
std::string littleEndian32(size_t value);
std::string frame(const std::vector<Package>& packages);
// As far as they are whole.
std::vector<Package> unframe(const std::string& body);

struct HttpRequest {
  std::string method, path, query;
  std::map<std::string, std::string> headers;  // by their names in lower case
  std::string body;                            // without the framing of HTTP's chunks
  int connection = 0;                          // counts from 1

  // Empty when it is missing.
  std::string header(const std::string& lowerCaseName) const;
  // Those of the body, or of all chunks of an upload.
  std::vector<Package> packages() const;
};

struct HttpReply {
  std::string body = {};
  int status = 200;
  std::vector<std::pair<std::string, std::string>> headers = {};
  bool chunked = false;

  static HttpReply plain(const std::vector<Package>& packages);
  // A streamed reply: each package in a unit of its own, then the end word.
  static HttpReply units(const std::vector<Package>& packages);
};

enum class Fault {
  Refuse,            // nothing listens; for all paths and until behave()
  Hang,              // no answer until behave(), then the right one
  Drop,              // closes the connection without a word
  Cut,               // closes it in the middle of the body
  ByteByByte,        // each byte of the body is sent by itself
  Slow,              // the answer comes after 50 ms
  NotFound,          // 404
  LoginPage,         // an HTML page with status 200
  Empty,             // status 200 and no body
  IgnoreRange,       // the whole file with status 200
  LowerCaseHeaders,  // their names
  ShortBody,         // half of the body, announced as that
  WrongBytes,        // as many bytes, but others
};

// An HTTP/1.1 server on a free port of the loopback, with a thread for each connection. A GET is
// answered by its path, ranges included; a POST by the name of its first package or else by its
// path; the rest with 404. Any thread may call.
class StandInServer {
 public:
  using Handler = std::function<HttpReply(const HttpRequest&)>;  // called on a connection's thread
  static constexpr int always = -1;

  StandInServer();
  ~StandInServer();

  int port() const { return port_; }
  std::string url(const std::string& path = "") const;

  // `key` is a path, which starts with "/", or an action. A later entry replaces an earlier one.
  void serve(const std::string& key, HttpReply reply);
  void serve(const std::string& key, Handler handler);
  // Paths that have no entry are files below the folder.
  void serveFolder(const std::string& folder);

  // For the next `times` requests whose path or action contains `where`. Faults add up.
  void misbehave(Fault fault, const std::string& where = "", int times = always);
  // Ends all faults.
  void behave();

  // Those that have arrived whole, in that order.
  std::vector<HttpRequest> requests() const;
  // The same once there are `count`, or after 15 s.
  std::vector<HttpRequest> waitForRequests(size_t count) const;
  // False when there are still more, or fewer, after 15 s.
  bool waitForOpenConnections(size_t count) const;

 private:
  struct Misbehaviour {
    Fault fault;
    std::string where;
    int times;
  };

  void startListening();
  void stopListening();
  void acceptConnections(int listener);
  void converse(int socket, int number);
  std::set<Fault> admit(const HttpRequest& request, const std::string& action);
  HttpReply replyTo(const HttpRequest& request, const std::string& action) const;

  int portHolder_ = -1;  // keeps the port ours while nothing listens
  int port_ = 0;
  std::mutex listenerLock_;  // guards the two that follow; taken before lock_
  int listener_ = -1;
  std::thread acceptor_;

  mutable std::mutex lock_;  // guards all that follows
  mutable std::condition_variable changed_;
  std::map<std::string, Handler> table_;
  std::string folder_;
  std::vector<Misbehaviour> misbehaviours_;
  int timesBehaved_ = 0;
  bool ending_ = false;
  std::vector<HttpRequest> requests_;
  std::set<int> openSockets_;
  std::vector<std::thread> connections_;
};

}  // namespace support
