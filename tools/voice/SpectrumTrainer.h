#pragma once

#include <optional>
#include <string>
#include <vector>

namespace voice {

using Labels = std::vector<std::string>;

// Our "mgc.pdf" for the trees of the source voice. The source speaks the phrases; each frame is
// converted, and each leaf gets the means and variances of the frames that it produced. (Converting
// the leaves' own means gives a voice that is hardly understood.) None when the source is not the
// kind of voice that LspAnalysis knows.
std::optional<std::string> trainSpectrum(const std::string& sourceVoice,
                                         const std::string& sourcePdf,
                                         const std::vector<Labels>& phrases);

}  // namespace voice
