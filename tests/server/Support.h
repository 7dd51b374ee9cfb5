#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <future>
#include <memory>
#include <string>
#include <typeinfo>
#include <vector>

#include "server/OffboardDataReformatter.h"
#include "support/SampleReplies.h"
#include "support/StandInServer.h"
#include "support/TemporaryFolder.h"

namespace server_tests {

using namespace Qz::Offboard;
using namespace support;
using Texts = std::vector<std::string>;

// Between the text format of protocol buffers and bytes. A type without a package is a server's.
std::string encode(const std::string& type, const std::string& text);
std::string decode(const std::string& type, const std::string& bytes);
inline std::string normal(const std::string& type, const std::string& text) {
  return decode(type, encode(type, text));
}

template <typename Event>
std::string typeOf() {
  if constexpr (std::is_same_v<Event, None>) {
    return {};
  } else {
    const bool isInternal = std::string(typeid(Event).name()).find("Internal") != std::string::npos;
    return (isInternal ? "Qz.Events.Internal.Impl." : "Qz.DerUvo.Events.Impl.") +
           Event().getClassName();
  }
}

template <typename Event>
Event eventOf(const std::string& text) {
  Event event;
  EXPECT_TRUE(event.parseFromString(encode(typeOf<Event>(), text)));
  return event;
}

template <typename Event>
std::string textOf(const Event& event) {
  std::string bytes;
  event.serializeToString(&bytes);
  return decode(typeOf<Event>(), bytes);
}

// Gathers what the callbacks of one request get. They share it, so that it ends, and keeps its
// promise, when nothing more can come.
template <typename Answer>
struct Collector {
  ~Collector() { promise.set_value(std::move(answers)); }
  void add(Answer answer) {
    const std::lock_guard guard(lock);
    answers.push_back(std::move(answer));
  }

  std::mutex lock;
  std::vector<Answer> answers;
  std::promise<std::vector<Answer>> promise;
};

// A request of any kind. Its answers read "ok <result>" and "error <error>".
class Question {
 public:
  template <typename Event>
  static Question of(const std::string& text) {
    Question question;
    question.description_ = Event().getClassName() + " " + text;
    question.resultType_ = typeOf<ResultOf<Event>>();
    question.errorType_ = typeOf<ErrorOf<Event>>();
    const Event event = eventOf<Event>(text);
    question.send_ = [=](const Answers& answers) {
      const Request<Event> request = bind(event, answers);
      OffboardDataReformatter::GetInstance()->HandleDataServiceAdapterReq(event, request.onOk,
                                                                          request.onErr);
    };
    question.handler_ = [=](const Answers& answers) {
      return makeReplyHandler(bind(event, answers));
    };
    return question;
  }

  // Through the data reformatter.
  std::future<Texts> send() const;
  // Of a reply handler that is given these packages.
  Texts answersTo(const std::vector<Package>& packages) const;
  // Spells expected answers as the two above do.
  Texts spell(Texts answers) const;
  const std::string& description() const { return description_; }

 private:
  using Answers = std::shared_ptr<Collector<std::string>>;

  template <typename Event>
  static Request<Event> bind(const Event& event, const Answers& answers) {
    Request<Event> request{event, [=](auto& result) { answers->add("ok " + textOf(*result)); }};
    if constexpr (!std::is_same_v<ErrorOf<Event>, None>)
      request.onErr = [=](auto& error, auto& asked) {
        EXPECT_EQ(textOf(*asked), textOf(event));
        answers->add("error " + textOf(*error));
      };
    return request;
  }

  std::string description_, resultType_, errorType_;
  std::function<void(const Answers&)> send_;
  std::function<ReplyHandlerPtr(const Answers&)> handler_;
};

template <typename Event>
Question ask(const std::string& text = "") {
  return Question::of<Event>(text);
}

// A data folder, the stand-in with its samples, and no pause between attempts.
struct WithServer : testing::Test {
  WithServer();

  // Gives each key the address "/<key>"; all keys but the tiles' when there are none.
  Public::ServiceLocatorUpdateRequest locator(Texts keys = {}) const;

  TemporaryFolder folder;
  StandInServer server;
  OffboardDataReformatter& reformatter = *OffboardDataReformatter::GetInstance();
};

}  // namespace server_tests
