/*
 * Wraps single clips in nodes and flattens a prompt tree, depth first, into the list of its clips.
 */
#include "prompts/records/AudioDataNode.h"

namespace Qz::Guidance {
namespace {

void appendClips(const std::shared_ptr<AudioDataNode>& node, Clips& clips) {
  // A tree may hold empty children; they add nothing, like nodes without a clip.
  if (!node) return;
  if (node->audio) clips.push_back(node->audio);
  for (const auto& child : node->children) appendClips(child, clips);
}

}  // namespace

std::shared_ptr<AudioDataNode> AudioDataNode::Leaf(std::shared_ptr<AudioData> clip) {
  auto node = std::make_shared<AudioDataNode>();
  node->audio = std::move(clip);
  return node;
}

Clips FlattenSequence(const std::shared_ptr<AudioDataNode>& node) {
  Clips clips;
  appendClips(node, clips);
  return clips;
}

}  // namespace Qz::Guidance
