#include "providers/resources/QzThreadedResourceLoader.h"

#include <algorithm>
#include <condition_variable>
#include <map>

#include "providers/resources/QzPriorityQueue.h"

struct QzThreadedResourceLoader::Shared {
  struct Flight {
    Worker* worker;
    std::optional<int> nextPriority;

    void cancel() {
      nextPriority.reset();
      worker->isCancelled = true;
      worker->url.Cancel();
    }
  };

  Handler handle;
  std::mutex mutex;  // guards what follows
  std::condition_variable hasWork, hasEnded;
  QzPriorityQueue<Request> queue;
  std::map<const QzMapResourceData*, Flight> inFlight;
  bool isRunning = true;
  unsigned workersLeft = 0;
};

QzThreadedResourceLoader::QzThreadedResourceLoader(unsigned workerCount, Handler handler)
    : shared_(std::make_shared<Shared>()) {
  shared_->handle = std::move(handler);
  shared_->workersLeft = workerCount;
  while (threads_.size() < workerCount) threads_.emplace_back(BackgroundLoader, shared_);
}

QzThreadedResourceLoader::~QzThreadedResourceLoader() {
  CancelAll();
  // A request may have been the last to hold the loader's owner.
  const auto own = std::ranges::find(threads_, std::this_thread::get_id(), &std::thread::get_id);
  const unsigned notAwaited = own != threads_.end();
  if (notAwaited) own->detach();

  std::unique_lock lock(shared_->mutex);
  shared_->isRunning = false;
  shared_->hasWork.notify_all();
  // A cancellation misses a transfer that is about to begin.
  while (!shared_->hasEnded.wait_for(lock, std::chrono::milliseconds(20),
                                     [&] { return shared_->workersLeft == notAwaited; }))
    for (auto& [request, flight] : shared_->inFlight) flight.cancel();
  lock.unlock();
  for (std::thread& thread : threads_)
    if (thread.joinable()) thread.join();
}

void QzThreadedResourceLoader::Push(const Request& request, int priority) {
  const std::lock_guard lock(shared_->mutex);
  if (const auto flight = shared_->inFlight.find(request.get()); flight != shared_->inFlight.end())
    flight->second.nextPriority = priority;
  else if (shared_->queue.Push(request, priority))
    shared_->hasWork.notify_one();
}

void QzThreadedResourceLoader::Cancel(const Request& request) {
  const std::lock_guard lock(shared_->mutex);
  shared_->queue.Remove(request);
  if (const auto flight = shared_->inFlight.find(request.get()); flight != shared_->inFlight.end())
    flight->second.cancel();
}

void QzThreadedResourceLoader::CancelAll() {
  QzPriorityQueue<Request> dropped;  // they end outside the lock
  const std::lock_guard lock(shared_->mutex);
  std::swap(dropped, shared_->queue);
  for (auto& [request, flight] : shared_->inFlight) flight.cancel();
}

void QzThreadedResourceLoader::BackgroundLoader(const std::shared_ptr<Shared>& shared) {
  Worker worker;
  while (true) {
    Request request;  // it ends outside the lock
    std::unique_lock lock(shared->mutex);
    shared->hasWork.wait(lock, [&] { return !shared->isRunning || !shared->queue.IsEmpty(); });
    if (!shared->isRunning) {
      --shared->workersLeft;
      shared->hasEnded.notify_all();
      return;
    }
    request = *shared->queue.Pop();
    worker.isCancelled = false;
    shared->inFlight[request.get()] = {&worker, std::nullopt};
    lock.unlock();
    shared->handle(request, worker);
    lock.lock();
    if (const auto priority = shared->inFlight.extract(request.get()).mapped().nextPriority)
      shared->queue.Push(request, *priority);
  }
}
