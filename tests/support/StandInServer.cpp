/*
 * Runs a small HTTP server whose replies and failures a test controls. One thread accepts
 * connections, and each connection has a thread that reads a request, records it, looks up the
 * reply, cuts it to a range, applies the faults and sends it, until either side closes. The table,
 * faults, recorded requests and open sockets are shared under one lock, and a condition variable
 * announces their changes to waiting tests and held replies. A second lock covers starting and
 * stopping the listener. The framing helpers at namespace level turn packages into bodies and
 * back.
 */
#include "support/StandInServer.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <sstream>

#include "support/TemporaryFolder.h"

namespace support {
namespace {

constexpr std::chrono::seconds patience(15);
constexpr std::chrono::milliseconds slowness(50);

std::string lowerCase(std::string text) {
  for (char& c : text) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
  return text;
}

// Goes from the highest byte down, so 05 01 00 00 gives 261. The caller makes sure that four bytes
// are there.
size_t wordAt(const std::string& bytes, size_t at) {
  size_t value = 0;
  for (size_t i = 4; i-- > 0;) value = value << 8 | static_cast<unsigned char>(bytes[at + i]);
  return value;
}

// A text behind its length; moves `at` past it.
std::optional<std::string> countedAt(const std::string& bytes, size_t& at) {
  // Subtracting from the size, which `at` never exceeds, keeps a huge length word from overflowing
  // a sum. On failure `at` stays where it was.
  if (bytes.size() - at < 4 || wordAt(bytes, at) > bytes.size() - at - 4) return std::nullopt;
  std::string text = bytes.substr(at + 4, wordAt(bytes, at));
  at += 4 + text.size();
  return text;
}

void switchOn(int socket, int level, int option) {
  const int on = 1;
  setsockopt(socket, level, option, &on, sizeof on);
}

// Port 0 lets the system choose a free one.
int boundSocket(int port) {
  const int result = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  // Linux lets two sockets share a port when both have this option and neither listens yet. The
  // port holder never listens, so the listener can bind beside it, again and again.
  switchOn(result, SOL_SOCKET, SO_REUSEADDR);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  address.sin_port = htons(static_cast<uint16_t>(port));
  if (bind(result, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0) {
    std::perror("stand-in server");
    std::abort();
  }
  return result;
}

// One connection's bytes. Once the peer has gone, reads give nothing and `open` is false.
class Wire {
 public:
  explicit Wire(int socket) : socket_(socket) {}

  // Empty both for a blank line and for a lost peer; `open` tells them apart.
  std::string line() {
    size_t end;
    while ((end = buffer_.find("\r\n")) == buffer_.npos)
      if (!fill()) return {};
    return take(end + 2).substr(0, end);
  }
  // All or nothing: if the peer goes before `count` bytes are there, the result is empty and what
  // did arrive stays in the buffer.
  std::string take(size_t count) {
    while (buffer_.size() < count)
      if (!fill()) return {};
    std::string taken = buffer_.substr(0, count);
    buffer_.erase(0, count);
    return taken;
  }
  // send() may accept only a part, so the rest is tried again. MSG_NOSIGNAL turns a write to a
  // closed peer into an error, where SIGPIPE would end the test process.
  void write(std::string_view bytes) {
    while (open && !bytes.empty()) {
      const ssize_t sent = send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
      open = sent > 0;
      if (open) bytes.remove_prefix(static_cast<size_t>(sent));
    }
  }

  bool open = true;

 private:
  // Bytes beyond the current request stay in the buffer for the next one. Once false, `open` stays
  // false.
  bool fill() {
    char bytes[16384];
    const ssize_t count = recv(socket_, bytes, sizeof bytes, 0);
    if (count > 0) buffer_.append(bytes, static_cast<size_t>(count));
    return open = open && count > 0;
  }

  const int socket_;
  std::string buffer_;
};

std::optional<HttpRequest> readRequest(Wire& wire) {
  HttpRequest request;
  std::istringstream(wire.line()) >> request.method >> request.path;
  if (const size_t mark = request.path.find('?'); mark != std::string::npos) {
    request.query = request.path.substr(mark + 1);
    request.path.resize(mark);
  }
  for (std::string line; !(line = wire.line()).empty();) {
    const size_t colon = line.find(':');
    // The value starts after the colon and one space: in "Host: a" the colon is at 4 and the value
    // at 6. The minimum keeps "Name:" from reaching past the end.
    request.headers[lowerCase(line.substr(0, colon))] =
        line.substr(std::min(colon + 2, line.size()));
  }
  // Such a client may hold its body back until it sees this, so it has to go out before the body
  // is read.
  if (request.header("expect") == "100-continue") wire.write("HTTP/1.1 100 Continue\r\n\r\n");
  if (request.header("transfer-encoding") == "chunked") {
    // The loop's last clause eats the line end behind each chunk, and the blank line behind the
    // final chunk of size 0. If the peer goes, the empty line reads as size 0 and ends the loop
    // too.
    for (size_t size = 1; size > 0; wire.line()) {
      size = std::strtoul(wire.line().c_str(), nullptr, 16);
      request.body += wire.take(size);
    }
  } else {
    // Without the header the length is 0 and nothing is read.
    request.body = wire.take(std::strtoul(request.header("content-length").c_str(), nullptr, 10));
  }
  // A request that broke off is dropped here and is never recorded.
  if (!wire.open) return std::nullopt;
  return request;
}

// "bytes=first-last"; either number may be missing.
void cutToRange(HttpReply& reply, const std::string& range) {
  const size_t size = reply.body.size(), dash = range.find('-');
  // Skips the six characters of "bytes=".
  const std::string from = range.substr(6, dash - 6), to = range.substr(dash + 1);
  // Without a first number, the second is a count from the end: "bytes=-100" of 250 bytes starts
  // at 150.
  const size_t first = from.empty() ? size - std::min<size_t>(std::stoul(to), size)  //
                                    : std::stoul(from);
  if (first >= size) {
    reply = {.status = 416};
    return;
  }
  // The last position is inclusive and is held to the body: "bytes=200-999" of 250 bytes ends at
  // 249 and gives 50 bytes.
  const size_t last =
      from.empty() || to.empty() ? size - 1 : std::min<size_t>(std::stoul(to), size - 1);
  reply.status = 206;
  reply.body = reply.body.substr(first, last - first + 1);
  reply.headers.emplace_back(
      "Content-Range",
      "bytes " + std::to_string(first) + "-" + std::to_string(last) + "/" + std::to_string(size));
}

// The order matters when faults add up. Those that replace the whole reply come first, a later one
// winning, and then the remaining body is halved or inverted. All of this precedes the head, so
// Content-Length agrees with the spoilt body.
void spoil(HttpReply& reply, const std::set<Fault>& faults) {
  if (faults.contains(Fault::NotFound)) reply = {.body = "Not found", .status = 404};
  if (faults.contains(Fault::LoginPage))
    reply = {.body = "<html><body>Please log in to use this network.</body></html>",
             .headers = {{"Content-Type", "text/html; charset=utf-8"}}};
  if (faults.contains(Fault::Empty)) reply = {.chunked = reply.chunked};
  if (faults.contains(Fault::ShortBody)) reply.body.resize(reply.body.size() / 2);
  if (faults.contains(Fault::WrongBytes))
    for (char& byte : reply.body) byte = static_cast<char>(~byte);
}

// The length announced is that of the whole body, even when sendReply() will stop halfway.
std::string headOf(const HttpReply& reply, bool lowerCaseNames) {
  auto headers = reply.headers;
  if (std::ranges::none_of(headers, [](const auto& h) { return h.first == "Content-Type"; }))
    headers.emplace_back("Content-Type", "application/octet-stream");
  if (reply.chunked)
    headers.emplace_back("Transfer-Encoding", "chunked");
  else
    headers.emplace_back("Content-Length", std::to_string(reply.body.size()));
  std::string head = "HTTP/1.1 " + std::to_string(reply.status) + " Status\r\n";
  for (const auto& [name, value] : headers)
    head += (lowerCaseNames ? lowerCase(name) : name) + ": " + value + "\r\n";
  return head + "\r\n";
}

// "hello" becomes "5", a line end, "hello" and a line end. Empty bytes give the chunk of size 0
// that ends a body.
std::string chunkOf(const std::string& bytes) {
  char size[24];
  std::snprintf(size, sizeof size, "%zx\r\n", bytes.size());
  return size + bytes + "\r\n";
}

void sendReply(Wire& wire, const HttpReply& reply, const std::set<Fault>& faults) {
  const bool cut = faults.contains(Fault::Cut);
  const size_t size = cut ? reply.body.size() / 2 : reply.body.size();
  // With an empty body the step is 0, but then the loop below does not run.
  const size_t step = faults.contains(Fault::ByteByByte) ? 1 : size;
  // The head waits here to go out together with the first piece; after that, `pending` is empty.
  std::string pending = headOf(reply, faults.contains(Fault::LowerCaseHeaders));
  for (size_t at = 0; at < size; at += step) {
    const std::string piece = reply.body.substr(at, step);
    wire.write(std::exchange(pending, {}) + (reply.chunked ? chunkOf(piece) : piece));
  }
  // Sends the head if there was no piece to carry it. A cut reply gets no final chunk, so the
  // client can tell that it is incomplete: of 10 bytes announced, 5 arrive.
  wire.write(reply.chunked && !cut ? pending + chunkOf("") : pending);
  // Makes converse() leave its loop and close the socket.
  if (cut) wire.open = false;
}

}  // namespace

// 261 becomes 05 01 00 00; bits above the lowest 32 are lost.
std::string littleEndian32(size_t value) {
  std::string bytes;
  for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(value >> shift);
  return bytes;
}

std::string frame(const std::vector<Package>& packages) {
  std::string body;
  for (const auto& [name, data] : packages)
    body += littleEndian32(name.size()) + name + littleEndian32(data.size()) + data;
  return body;
}

// Stops at the first package that is not whole, which is also how it ends at the end of the body.
// A name without its data is dropped.
std::vector<Package> unframe(const std::string& body) {
  std::vector<Package> packages;
  for (size_t at = 0;;) {
    const auto name = countedAt(body, at);
    const auto data = countedAt(body, at);
    if (!name || !data) return packages;
    packages.push_back({*name, *data});
  }
}

std::string HttpRequest::header(const std::string& lowerCaseName) const {
  const auto found = headers.find(lowerCaseName);
  return found == headers.end() ? "" : found->second;
}

std::vector<Package> HttpRequest::packages() const {
  if (header("transfer-encoding") != "chunked") return unframe(body);
  std::string framed;  // an upload's chunks count their own length word
  // A word of 14 stands before 10 bytes of content. A word below 4 ends the loop, since it could
  // neither hold itself nor move `at` safely forward. The contents are joined before unframing, so
  // a package may span several chunks.
  for (size_t at = 0; at + 4 <= body.size() && wordAt(body, at) >= 4; at += wordAt(body, at))
    framed += body.substr(at + 4, wordAt(body, at) - 4);
  return unframe(framed);
}

HttpReply HttpReply::plain(const std::vector<Package>& packages) { return {frame(packages)}; }

HttpReply HttpReply::units(const std::vector<Package>& packages) {
  HttpReply reply{.chunked = true};
  for (const Package& package : packages) {
    const std::string framed = frame({package});
    // The length counts the second word but not itself, unlike in an upload: 20 framed bytes are
    // announced as 24.
    reply.body += littleEndian32(framed.size() + 4) + littleEndian32(0) + framed;
  }
  reply.body += littleEndian32(0);
  return reply;
}

// The holder is bound first, and getsockname() then tells which port the system chose.
StandInServer::StandInServer() : portHolder_(boundSocket(0)) {
  sockaddr_in address{};
  socklen_t size = sizeof address;
  getsockname(portHolder_, reinterpret_cast<sockaddr*>(&address), &size);
  port_ = ntohs(address.sin_port);
  startListening();
}

// The flag and the notification release held replies, and stopListening() ends the accepting
// thread and blocked reads. Only then is `connections_` sure to grow no more. The joins run
// without `lock_`, because each connection needs it to finish.
StandInServer::~StandInServer() {
  {
    const std::lock_guard guard(lock_);
    ending_ = true;
  }
  changed_.notify_all();
  stopListening();
  for (std::thread& connection : connections_) connection.join();
  close(portHolder_);
}

std::string StandInServer::url(const std::string& path) const {
  return "http://127.0.0.1:" + std::to_string(port_) + path;
}

void StandInServer::startListening() {
  const std::lock_guard guard(listenerLock_);
  // Makes behave() harmless while the server is listening.
  if (listener_ >= 0) return;
  listener_ = boundSocket(port_);
  listen(listener_, 64);
  acceptor_ = std::thread(&StandInServer::acceptConnections, this, listener_);
}

void StandInServer::stopListening() {
  const std::lock_guard listenerGuard(listenerLock_);
  if (listener_ < 0) return;
  // Shutting down wakes the thread blocked in accept4(). The descriptor is closed only after the
  // join, so its number cannot be reused while that thread may still use it.
  shutdown(listener_, SHUT_RDWR);
  acceptor_.join();
  close(std::exchange(listener_, -1));
  const std::lock_guard guard(lock_);
  // Only shut down, not closed: the closing belongs to converse(), whose reads now end.
  for (const int socket : openSockets_) shutdown(socket, SHUT_RDWR);
}

void StandInServer::acceptConnections(int listener) {
  for (;;) {
    const int socket = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
    // These concern a single attempt, so the listener carries on; other errors end the thread.
    if (socket < 0 && (errno == EINTR || errno == ECONNABORTED)) continue;
    if (socket < 0) return;
    // Without this the system may gather small writes, and bytes sent one by one would arrive
    // together.
    switchOn(socket, IPPROTO_TCP, TCP_NODELAY);
    // Held until both the socket and its thread are entered, so even a connection that ends at
    // once is removed after it was added. Finished threads stay in the list until the destructor,
    // which keeps the numbers unique.
    const std::lock_guard guard(lock_);
    openSockets_.insert(socket);
    connections_.emplace_back(&StandInServer::converse, this, socket,
                              static_cast<int>(connections_.size()) + 1);
    changed_.notify_all();
  }
}

void StandInServer::converse(int socket, int number) {
  Wire wire(socket);
  while (auto request = wire.open ? readRequest(wire) : std::nullopt) {
    request->connection = number;
    const auto packages = request->packages();
    const std::string action = packages.empty() ? "" : packages.front().name;
    const std::set<Fault> faults = admit(*request, action);
    if (faults.contains(Fault::Drop)) break;
    HttpReply reply = replyTo(*request, action);
    const std::string range = request->header("range");
    // Ranges apply only to successful replies and before the faults, so a fault spoils the part
    // and not the whole file.
    if (!range.empty() && reply.status == 200 && !faults.contains(Fault::IgnoreRange))
      cutToRange(reply, range);
    spoil(reply, faults);
    sendReply(wire, reply, faults);
  }
  // Removing and closing under one lock keeps stopListening() from shutting down a number that
  // already belongs to another socket.
  const std::lock_guard guard(lock_);
  openSockets_.erase(socket);
  close(socket);
  changed_.notify_all();
}

// Records the request, and returns the faults that meet it once it may be answered.
std::set<Fault> StandInServer::admit(const HttpRequest& request, const std::string& action) {
  std::unique_lock guard(lock_);
  std::set<Fault> faults;
  for (auto& [fault, where, times] : misbehaviours_) {
    // An empty `where` is found in every path, so it meets all requests.
    const bool meets = request.path.find(where) != where.npos || action.find(where) != where.npos;
    if (times == 0 || !meets) continue;
    faults.insert(fault);
    if (times != always) --times;
  }
  // Recorded before any waiting, so a test can see a request that is still hanging or is about to
  // be dropped.
  requests_.push_back(request);
  changed_.notify_all();
  // Waits for the count to change and not for the list to empty, so a fault added right after
  // behave() cannot keep this request waiting. Faults collected before the wait still apply after
  // it.
  if (faults.contains(Fault::Hang))
    changed_.wait(guard, [&, then = timesBehaved_] { return ending_ || timesBehaved_ != then; });
  if (faults.contains(Fault::Slow)) changed_.wait_for(guard, slowness, [&] { return ending_; });
  return faults;
}

HttpReply StandInServer::replyTo(const HttpRequest& request, const std::string& action) const {
  std::unique_lock guard(lock_);
  // The action goes before the path, and the folder is tried only when neither has an entry.
  auto found = table_.find(action);
  if (found == table_.end()) found = table_.find(request.path);
  const Handler handler = found == table_.end() ? nullptr : found->second;
  const std::string file = folder_.empty() ? "" : folder_ + request.path;
  // The handler is a copy and runs without the lock, so it may call the server itself, and a slow
  // one holds up no other connection.
  guard.unlock();
  if (handler) return handler(request);
  if (std::filesystem::is_regular_file(file)) return {readFile(file)};
  return {.status = 404};
}

void StandInServer::serve(const std::string& key, HttpReply reply) {
  // Each request gets a fresh copy, which ranges and faults may then change.
  serve(key, [reply = std::move(reply)](const HttpRequest&) { return reply; });
}

void StandInServer::serve(const std::string& key, Handler handler) {
  const std::lock_guard guard(lock_);
  table_[key] = std::move(handler);
}

void StandInServer::serveFolder(const std::string& folder) {
  const std::lock_guard guard(lock_);
  folder_ = folder;
}

void StandInServer::misbehave(Fault fault, const std::string& where, int times) {
  // Ignores `where` and `times`, and ends open connections too. It comes before `lock_` is taken,
  // because stopListening() takes that lock itself.
  if (fault == Fault::Refuse) return stopListening();
  const std::lock_guard guard(lock_);
  misbehaviours_.push_back({fault, where, times});
}

void StandInServer::behave() {
  // Comes before `lock_` to keep the order of the two locks.
  startListening();
  const std::lock_guard guard(lock_);
  misbehaviours_.clear();
  ++timesBehaved_;
  changed_.notify_all();
}

// A count of 0 is met at once, so this does not wait.
std::vector<HttpRequest> StandInServer::requests() const { return waitForRequests(0); }

std::vector<HttpRequest> StandInServer::waitForRequests(size_t count) const {
  std::unique_lock guard(lock_);
  // The result of the wait is not passed on: after a timeout the caller gets fewer requests than
  // it asked for and has to check.
  changed_.wait_for(guard, patience, [&] { return requests_.size() >= count; });
  return requests_;
}

bool StandInServer::waitForOpenConnections(size_t count) const {
  std::unique_lock guard(lock_);
  // A connection counts from its acceptance until its thread has closed the socket.
  return changed_.wait_for(guard, patience, [&] { return openSockets_.size() == count; });
}

}  // namespace support
