#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "prompts/AudioManager.h"
#include "rules/Assembler.h"
#include "support/Folders.h"
#include "support/TemporaryFolder.h"

namespace support {

// The project's own rules with clips that hold their wording in place of sound, and a synthesizer
// that answers with the text: what is played can be read. Link rule_assembler.
class TextClips : Qz::EventManager::EventHandlers<Qz::Events::Internal::GetTts>,
                  Qz::EventManager::EventSources<Qz::Events::Internal::TtsResponse> {
 public:
  // Writes "rules", "clips" and "ttsparser" into the folder. As the data storage path, it gives
  // AudioManager::Init the street tables.
  explicit TextClips(const std::string& folder)
      : EventHandlers(Qz::EventManager::subscribeLater), folder_(folder) {
    namespace fs = std::filesystem;
    std::string error;
    const auto wordings =
        rules::readWordings(sourcePath("resources/guidance/clips.txt"), error).value();
    for (const auto& [id, wording] : wordings)
      writeFile(folder + "/clips/" + std::to_string(id) + ".amr", clipOf(wording));
    for (const fs::path& rule : fs::directory_iterator(sourcePath("resources/guidance/rules")))
      writeFile(folder + "/rules/" + std::to_string(std::stoi(rule.filename())) + ".rbn",
                rules::assemble(readFile(rule), wordings, error).value());
    for (const fs::path& table : fs::directory_iterator(sourcePath("resources/guidance/streets")))
      writeFile(folder + "/ttsparser/en_US/" + table.filename().string(), readFile(table));
    joinBus();
  }
  ~TextClips() override { leaveBus(); }

  // The three settings that a host's navigation parameters would bring.
  std::string ruleFolder() const { return folder_ + "/rules"; }
  std::string clipFolder() const { return folder_ + "/clips"; }
  static constexpr char format[] = "amr";

  void install(Qz::Guidance::AudioManager& audio) const {
    audio.SetStoragePath(ruleFolder(), clipFolder());
    audio.SetAudioFormat(format);
    audio.SetAudioLevel(Qz::Guidance::AudioGuidance::Both);
  }

  static std::string clipOf(const std::string& wording) { return header + wording + ' '; }

  // "in 300 meters turn left onto Main Street"
  static std::string said(const std::vector<Qz::DerUvo::Events::PlayAudio>& events) {
    std::string words;
    for (const auto& event : events) words += event.getByteStream().substr(sizeof header - 1);
    return words.substr(0, words.size() - 1);
  }

 private:
  static constexpr char header[] = "#!AMR\n";

  void handle(const Qz::Events::Internal::GetTts& request) override {
    const std::string& text = request.getText();
    broadcast(
        Qz::Events::Internal::TtsResponse().setStatus(true).setText(text).setData(clipOf(text)));
  }

  const std::string folder_;
};

}  // namespace support
