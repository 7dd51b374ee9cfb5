#include <gmock/gmock.h>
#include <zlib.h>

#include <future>
#include <sstream>

#include "http/DefaultUrl.h"
#include "http/HttpHeaders.h"
#include "http/QzUrl.h"
#include "http/QzUrlStatistics.h"
#include "http/UrlCreator.h"
#include "support/StandInServer.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::Url;
using namespace support;
using namespace testing;

struct Transfer : Test {
  Transfer() { server.serve("/file", HttpReply{"0123456789"}); }

  template <typename... More>
  QzUrl::ErrorCode get(const std::string& address, More... more) {
    body.clear();
    headers.clear();
    return url.Get(address, body, headers, more...);
  }
  std::string text() const { return {body.begin(), body.end()}; }
  long status() {
    long code = -1;
    EXPECT_EQ(url.ResponseCode(code), QzUrl::OK);
    return code;
  }

  StandInServer server;
  QzUrl url;
  std::vector<char> body;
  std::vector<std::string> headers;
};

TEST_F(Transfer, GetAsksForRangesAndNewerVersions) {
  server.serve("/old", HttpReply{"old", 200, {{"Last-Modified", "Sat, 01 Jan 2000 00:00:00 GMT"}}});
  EXPECT_EQ(get(server.url("/old"), 1'000'000'000), QzUrl::OK);
  EXPECT_EQ(text(), "");
  EXPECT_EQ(status(), 304);

  EXPECT_EQ(get(server.url("/file"), QzUrl::unconditionally, "2-4"), QzUrl::OK);
  EXPECT_EQ(text(), "234");
  EXPECT_EQ(status(), 206);
  EXPECT_EQ(headerValue(headers, "content-range"), "bytes 2-4/10");
  EXPECT_EQ(headers.back(), "\r\n");

  const auto seen = server.requests();
  EXPECT_EQ(seen[0].header("if-modified-since"), "Sun, 09 Sep 2001 01:46:40 GMT");
  EXPECT_EQ(seen[0].header("user-agent"), "QuilFex Client/1.0");
  EXPECT_EQ(seen[1].header("if-modified-since"), "");
}

TEST_F(Transfer, InflatesRepliesUpToTheLimit) {
  const std::string plain(5000, 'x');
  std::string packed(100, 0);
  uLongf size = packed.size();
  ASSERT_EQ(compress(reinterpret_cast<Bytef*>(packed.data()), &size,
                     reinterpret_cast<const Bytef*>(plain.data()), plain.size()),
            Z_OK);
  server.serve("/packed",
               HttpReply{packed.substr(0, size), 200, {{"Content-Encoding", "deflate"}}});
  EXPECT_EQ(get(server.url("/packed"), QzUrl::unconditionally, "", 5000u), QzUrl::OK);
  EXPECT_EQ(text(), plain);
  EXPECT_EQ(get(server.url("/packed"), QzUrl::unconditionally, "", 4999u), QzUrl::UNSPECIFIED);
}

TEST_F(Transfer, PostAnnouncesItsLengthAndNothingElse) {
  for (const std::string sent : {"hello", ""}) {
    headers = {"X-Extra: yes"};
    EXPECT_EQ(url.Post(server.url("/file"), {sent.begin(), sent.end()}, body, headers), QzUrl::OK);
    const HttpRequest seen = server.requests().back();
    EXPECT_EQ(seen.method + " " + seen.body, "POST " + sent);
    EXPECT_EQ(seen.header("content-length"), std::to_string(sent.size()));
    EXPECT_EQ(seen.header("transfer-encoding") + seen.header("expect"), "");
    EXPECT_EQ(seen.header("x-extra"), "yes");
    EXPECT_EQ(seen.connection, 1);
    EXPECT_THAT(headers.front(), StartsWith("HTTP/1.1 200"));
  }
}

TEST_F(Transfer, EachFaultHasItsCodeAndItsRecord) {
  const struct {
    Fault fault;
    QzUrl::ErrorCode code;
    long status;
    const char* printed;
  } cases[] = {
      {Fault::ByteByByte, QzUrl::OK, 200, "OK"},
      {Fault::NotFound, QzUrl::HTTP_ERROR, 404, "HTTP Error"},
      {Fault::Cut, QzUrl::PARTIAL_FILE, 200, "PARTIAL_FILE"},
      {Fault::Drop, QzUrl::UNSPECIFIED, 0, "Unspecified"},
      {Fault::Refuse, QzUrl::COULDNT_CONNECT, 0, "Couldn't Connect"},
  };
  for (const auto& [fault, code, httpStatus, printed] : cases) {
    server.misbehave(fault);
    EXPECT_EQ(get(server.url("/file")), code);
    EXPECT_EQ(status(), httpStatus);
    EXPECT_EQ((std::ostringstream() << code).str(), printed);
    const auto record = QzUrlStatistics::GetInstance()->RequestBuffer().back();
    EXPECT_EQ(std::pair(record.errorCode, record.responseCode), std::pair(code, httpStatus));
    EXPECT_EQ(record.sizeDownload, body.size());
    server.behave();
  }
  EXPECT_EQ(get(server.url("/file")), QzUrl::OK);
}

TEST_F(Transfer, ASilentServerCostsTheTimeOut) {
  UrlCreator::GetInstance()->SetUrlFactory(
      std::make_shared<DefaultUrlFactory>(Timeouts{.transfer = std::chrono::milliseconds(50)}));
  UrlCreator::GetInstance()->SetUrlFactory(nullptr);
  server.misbehave(Fault::Hang);
  EXPECT_EQ(QzUrl().Get(server.url("/file"), body, headers), QzUrl::UNSPECIFIED);
}

TEST_F(Transfer, CancelEndsTheRunningTransferOnly) {
  server.misbehave(Fault::Hang, "", 1);
  auto result = std::async(std::launch::async, [&] { return get(server.url("/file")); });
  server.waitForRequests(1);
  EXPECT_EQ(QzUrlStatistics::GetInstance()->Requests(), 1u);
  url.Cancel();
  EXPECT_EQ(result.get(), QzUrl::CANCELED);
  EXPECT_EQ(QzUrlStatistics::GetInstance()->Requests(), 0u);
  EXPECT_EQ(get(server.url("/file")), QzUrl::OK);
}

TEST_F(Transfer, AFlagCancelsAlsoWhatBeginsWhileItIsSet) {
  const std::atomic<bool> isCancelled = true;
  server.misbehave(Fault::Hang);
  url.CancelOn(&isCancelled);
  EXPECT_EQ(get(server.url("/file")), QzUrl::CANCELED);
  server.behave();
  url.CancelOn(nullptr);
  EXPECT_EQ(get(server.url("/file")), QzUrl::OK);
}

TEST_F(Transfer, ReachesNoFileNotEvenByRedirection) {
  const TemporaryFolder folder;
  writeFile(folder.path("private"), "private");
  const std::string address = "file://" + folder.path("private");
  EXPECT_EQ(get(address), QzUrl::UNSPECIFIED);
  EXPECT_EQ(text(), "");
  server.serve("/moved", HttpReply{"", 302, {{"Location", address}}});
  get(server.url("/moved"));
  EXPECT_EQ(text(), "");
}

TEST_F(Transfer, AProxyHoldsUntilItIsCleared) {
  StandInServer proxy;
  proxy.serve(server.url("/file"), HttpReply{"from the proxy"});
  EXPECT_EQ(url.SetProxyConfiguration("", 1, "", ""), QzUrl::FAILED);
  ASSERT_EQ(url.SetProxyConfiguration("127.0.0.1", proxy.port(), "me", "pw"), QzUrl::OK);
  unsetenv("no_proxy");
  unsetenv("NO_PROXY");
  for (int i = 0; i < 2; ++i) {
    get(server.url("/file"));
    EXPECT_EQ(text(), "from the proxy");
  }
  EXPECT_EQ(proxy.requests().back().header("proxy-authorization"), "Basic bWU6cHc=");
  EXPECT_EQ(url.ClearProxyConfiguration(), QzUrl::OK);
  get(server.url("/file"));
  EXPECT_EQ(text(), "0123456789");
}

TEST(HttpHeaders, AUrlIsLoggedWithoutItsSecrets) {
  EXPECT_EQ(urlForLog("https://me:pw@host/a@b?token=1"), "https://host/a@b");
  EXPECT_EQ(urlForLog("me:pw@host"), "host");
  EXPECT_EQ(urlForLog("http://host/a@b"), "http://host/a@b");
}

TEST(QzUrlStatistics, KeepsTheLatestHundred) {
  QzUrlStatistics statistics;
  const auto add = [&](QzUrl::ErrorCode code) {
    statistics.Begin(&statistics, "url");
    statistics.End(&statistics, "url", code, 0, {.sizeDownload = 2, .sizeUpload = 1});
  };
  add(QzUrl::CANCELED);
  for (int i = 0; i < 99; ++i) add(QzUrl::HTTP_ERROR);
  EXPECT_FALSE(statistics.NetworkReachable());
  add(QzUrl::HTTP_ERROR);
  EXPECT_TRUE(statistics.NetworkReachable());
  EXPECT_EQ(statistics.RequestBuffer().size(), 100u);
  EXPECT_EQ(statistics.RequestBuffer().front().id, 2);
  EXPECT_EQ(statistics.BytesTransferred(), 303u);

  statistics.SetRequestBufferSize(2);
  add(QzUrl::OK);
  using Record = QzUrlStatistics::TxRecord;
  EXPECT_THAT(statistics.RequestBuffer(),
              ElementsAre(Field(&Record::id, 3), Field(&Record::id, 102)));
}

}  // namespace
