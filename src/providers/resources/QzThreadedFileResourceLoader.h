#pragma once

#include "providers/resources/QzThreadedResourceLoader.h"

// Turns the name of a resource into the path of its file.
class QzFileTranslate {
 public:
  // An empty answer leaves the name as it is.
  using Function = std::string (*)(const std::string& name);

  explicit QzFileTranslate(Function function) : function_(function) {}
  // Then the name is first tried without its folders.
  void SetDevMode(bool isOn) { isDevMode_ = isOn; }
  std::string GetResourcePath(const std::string& name) const;

 private:
  std::optional<std::string> Translate(const std::string& name) const;

  const Function function_;
  std::atomic<bool> isDevMode_ = false;
};

// Reads resources from files.
class QzThreadedFileResourceLoader : public QzThreadedResourceLoader {
 public:
  QzThreadedFileResourceLoader(QzFileTranslate::Function translate, unsigned workerCount)
      : QzThreadedFileResourceLoader(std::make_shared<QzFileTranslate>(translate), workerCount) {}

  void SetDevMode(bool isOn) { translate_->SetDevMode(isOn); }
  // On the caller's thread; whether it is complete.
  bool HandleRequestSynchronously(const Request& request) const;

 private:
  QzThreadedFileResourceLoader(const std::shared_ptr<QzFileTranslate>& translate,
                               unsigned workerCount);

  const std::shared_ptr<QzFileTranslate> translate_;
};
