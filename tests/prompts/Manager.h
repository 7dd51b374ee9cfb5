#pragma once

#include <gmock/gmock.h>

#include <optional>

#include "foundation/util/FileSystem.h"
#include "support/MainBus.h"
#include "support/TextClips.h"

namespace prompts_test {

namespace Host = Qz::DerUvo::Events;
namespace Internal = Qz::Events::Internal;
using namespace Qz::Guidance;

inline std::shared_ptr<AudioDataNode> nodeOf(const Clips& clips) {
  auto node = std::make_shared<AudioDataNode>();
  for (const auto& clip : clips) node->children.push_back(AudioDataNode::Leaf(clip));
  return node;
}

// An audio manager that speaks the project's rules in metres, with clips that can be read.
class Manager : public testing::Test, public GuidanceListener {
 protected:
  Manager() {
    Qz::Foundation::SimpleFileSystem::SetDataCachePath(folder_.path("cache"));
    Qz::Foundation::SimpleFileSystem::SetDataStoragePath(folder_.path());
    audio_.Init(this);
    audio_.SetDistanceUnit(Host::DistanceUnit_0);
    clips_.install(audio_);
  }

  void PlayAudioResponse(bool success, const std::string& text, const std::string&) override {
    responses_.emplace_back(success, text);
  }

  // What was played since the last call.
  std::string heard() {
    support::deliverAll();
    return support::TextClips::said(played_.take());
  }
  std::string heard(const NavAudioComposeParam& param, bool userRequested = false) {
    audio_.PlayGuidanceAudio(param, userRequested);
    return heard();
  }

  // As the route follower prepares it.
  std::shared_ptr<AudioDataNode> street(std::optional<int> turnType, const std::string& name) {
    const auto node = audio_.BuildTTSAudioNode(turnType, name);
    if (node) audio_.AddAudioRequests({node->children.back()->audio});
    support::deliverAll();
    return node;
  }

  NavAudioComposeParam turn(NavAudioComposeParam::AudioType kind, int turnType, int metres,
                            const std::string& name = "") {
    NavAudioComposeParam param;
    param.audioType = kind;
    param.turnType = turnType;
    param.distance = metres;
    param.nextDataAudio = street(turnType, name);
    return param;
  }

  const support::TemporaryFolder folder_;
  const support::TextClips clips_{folder_.path()};
  AudioManager audio_;
  support::Recorder<Host::PlayAudio> played_;
  std::vector<std::pair<bool, std::string>> responses_;
};

}  // namespace prompts_test
