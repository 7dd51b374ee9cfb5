// A large file from nginx on the loopback.
#include <benchmark/benchmark.h>

#include <atomic>
#include <chrono>
#include <cstdlib>

#include "download/Offer.h"
#include "download/files/FileDownloader.h"
#include "foundation/Factory.h"
#include "support/Nginx.h"

namespace {

using namespace Qz::DownLoad;

// Carries the status from the thread that reports it to the benchmark's thread, which sleeps on
// the atomic until the value changes.
struct Listener : IDownloadListener {
  void NotifyProcess(long, std::shared_ptr<TaskStatus> status) override {
    state = status->m_status;
    state.notify_all();
  }
  // Until it has come to rest.
  TaskStatus::ETaskStatus await() {
    // Relies on the order of the enum: values up to ETaskDownloading count as still moving,
    // greater ones as rest. The status is loaded again after each wake, since a change may lead to
    // another moving state.
    for (auto now = state.load(); now <= TaskStatus::ETaskDownloading; now = state) state.wait(now);
    return state;
  }
  // The first value matters: pauseInMidDownload waits for it to be replaced.
  std::atomic<TaskStatus::ETaskStatus> state = TaskStatus::ETaskWaiting;
};

// What the benchmarks share: the served file, its digest, the workers and the downloader.
struct Download {
  Download() {
    // 256 << 20 is 268,435,456 bytes. They are held in memory only while the constructor runs; the
    // digest stays for the requests.
    const std::string bytes = noise(256 << 20);
    digest = MD5(bytes).toString();
    support::writeFile(nginx.folder() + "/map", bytes);
    workers->Resize(12);
    downloader->SetTiming({.tickMs = 50});
    downloader->Init(root.path(), workers);
  }
  long begin(const std::shared_ptr<Listener>& listener) const {
    // Copied into a new FileItem for each request, so no two tasks share one.
    const FileItem file{"map", nginx.url(), "", "map", 0, 0, digest, true};
    DownloadRequest request{{std::make_shared<FileItem>(file)}, root.path()};
    return downloader->BeginDownloadTask(request, listener);
  }

  // Members are destroyed in reverse order, so the handles to the downloader and the workers go
  // before the folder and the server.
  const support::Nginx nginx;
  const support::TemporaryFolder root;
  const std::shared_ptr<Qz::Foundation::TaskManager> workers =
      Qz::Foundation::FoundationFactory::GetTaskManagerObj();
  const std::shared_ptr<FileDownloader> downloader = FileDownloader::GetInstance();
  std::string digest;
};

const Download& download() {
  static const Download one;
  return one;
}

void verified(benchmark::State& state) {
  // Builds the shared server and file before the timed loop.
  download();
  for (auto _ : state) {
    // A new listener for each download, or await would return at once on the last one's final
    // status.
    const auto listener = std::make_shared<Listener>();
    download().begin(listener);
    if (listener->await() != TaskStatus::ETaskFinished) state.SkipWithError("it has failed");
  }
}

void curlAndMd5sum(benchmark::State& state) {
  // The && passes on a failure of either program, and --fail turns an HTTP error into one. The
  // proxy is bypassed so that the transfer stays on the loopback.
  const std::string file = download().root.path("copy");
  const std::string command = "curl --silent --fail --noproxy '*' --output " + file + " " +
                              download().nginx.url("/map") + " && md5sum " + file + " >/dev/null";
  for (auto _ : state)
    if (std::system(command.c_str()) != 0) state.SkipWithError("it has failed");
}

// Until the last transfer has ended and the record is saved.
void pauseInMidDownload(benchmark::State& state) {
  for (auto _ : state) {
    const auto listener = std::make_shared<Listener>();
    const long id = download().begin(listener);
    // Returns once a status other than ETaskWaiting is stored, so the clock starts on a task that
    // has begun to report.
    listener->state.wait(TaskStatus::ETaskWaiting);
    const auto start = std::chrono::steady_clock::now();
    download().downloader->PauseDownloadTask(id);
    listener->await();
    // Only the span from the pause to rest is counted; starting the task and removing it are not.
    state.SetIterationTime(
        std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    download().downloader->RemoveDownloadTask(id, true);
  }
}

// A fixed yardstick: each iteration reports 0.05 s without doing any work.
void fiftyMilliseconds(benchmark::State& state) {
  for (auto _ : state) state.SetIterationTime(0.05);
}

BENCHMARK(verified)->Name("download_256_MiB/ours")->UseRealTime()->Iterations(3);
BENCHMARK(curlAndMd5sum)->Name("download_256_MiB/reference")->UseRealTime()->Iterations(3);
BENCHMARK(pauseInMidDownload)->Name("pause_against_50_ms/ours")->UseManualTime()->Iterations(10);
BENCHMARK(fiftyMilliseconds)->Name("pause_against_50_ms/reference")->UseManualTime()->Iterations(1);

}  // namespace
