#pragma once

#include <netinet/in.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "support/TemporaryFolder.h"

namespace support {

// A program that runs beside the test and ends with this object, or with the test's process.
class ChildProcess {
 public:
  explicit ChildProcess(const std::vector<std::string>& command) {
    std::vector<char*> arguments;
    for (const std::string& word : command) arguments.push_back(const_cast<char*>(word.c_str()));
    arguments.push_back(nullptr);
    id_ = fork();
    if (id_ != 0) return;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    execv(arguments[0], arguments.data());
    _exit(127);
  }
  ChildProcess(const ChildProcess&) = delete;
  ~ChildProcess() {
    if (id_ > 0) kill(id_, SIGKILL);
    wait();
  }

  bool hasEnded() const {
    siginfo_t news{};
    waitid(P_PID, id_, &news, WEXITED | WNOHANG | WNOWAIT);
    return news.si_pid != 0;
  }

  // Whether it ended by itself, and well.
  bool wait() {
    int status = -1;
    if (id_ > 0) waitpid(std::exchange(id_, -1), &status, 0);
    return status == 0;
  }

 private:
  pid_t id_;
};

// The real server NGINX_PROGRAM on a free port of the loopback, serving the files of its folder.
class Nginx {
 public:
  Nginx() {
    // This socket only keeps the port from others until the server listens on it too.
    sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    socklen_t length = sizeof address;
    const int holder = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0), on = 1;
    if (bind(holder, reinterpret_cast<sockaddr*>(&address), length) != 0) std::abort();
    setsockopt(holder, SOL_SOCKET, SO_REUSEPORT, &on, sizeof on);
    getsockname(holder, reinterpret_cast<sockaddr*>(&address), &length);
    host_ = "127.0.0.1:" + std::to_string(ntohs(address.sin_port));

    std::string settings = "daemon off; master_process off; pid pid; events {}\nhttp {\n";
    for (const char* kind : {"client_body", "proxy", "fastcgi", "uwsgi", "scgi"})
      settings += std::string(kind) + "_temp_path temp;\n";
    settings += "log_format ranges '$uri $http_range'; access_log requests ranges; sendfile on;\n";
    settings += "gzip on; gzip_types *;\n";  // then it ignores ranges, where the client lets it
    settings += "server { listen " + host_ + " reuseport; root files; } }\n";
    writeFile(home_.path("conf"), settings);
    std::filesystem::create_directory(folder());
    server_ = std::make_unique<ChildProcess>(
        std::vector<std::string>{NGINX_PROGRAM, "-p", home_.path(), "-c", "conf", "-e", "errors"});
    // It writes its process id once it listens.
    for (int triesLeft = 3000; !std::filesystem::exists(home_.path("pid")); usleep(10'000))
      if (--triesLeft == 0) std::abort();
    close(holder);
  }

  std::string url(const std::string& path = "") const { return "http://" + host_ + path; }
  std::string folder() const { return home_.path("files"); }
  // A line for each: its path and its range.
  std::string requests() const { return readFile(home_.path("requests")); }

 private:
  TemporaryFolder home_;
  std::string host_;
  std::unique_ptr<ChildProcess> server_;
};

}  // namespace support
