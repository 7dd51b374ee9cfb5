#pragma once

#include <memory>
#include <vector>

#include "prompts/records/AudioData.h"

namespace Qz::Guidance {

struct AudioDataNode;
using Nodes = std::vector<std::shared_ptr<AudioDataNode>>;

// A part of a prompt: its own clip, if it has one, and then its children.
struct AudioDataNode {
  static std::shared_ptr<AudioDataNode> Leaf(std::shared_ptr<AudioData> clip);

  // Appends a leaf for each event of a range of internal AudioData events or of pointers to them.
  template <typename Range>
  void FromAudioVector(Range&& events) {
    for (const auto& event : events) {
      auto clip = std::make_shared<AudioData>();
      clip->FromAudioData(event);
      children.push_back(Leaf(std::move(clip)));
    }
  }

  std::shared_ptr<AudioData> audio;
  Nodes children;
};

// The clips of a tree in speaking order; none for an empty pointer.
Clips FlattenSequence(const std::shared_ptr<AudioDataNode>& node);

}  // namespace Qz::Guidance
