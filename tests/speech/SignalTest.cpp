#include <gmock/gmock.h>

#include <cmath>
#include <numbers>
#include <numeric>

#include "speech/signal/AnalysisFiles.h"
#include "speech/signal/Spectrum.h"
#include "speech/signal/Vocoder.h"
#include "speech/signal/Wave.h"
#include "support/Bytes.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::Tts;
using Floats = std::vector<float>;
using std::numbers::pi;
using support::bytes;
using testing::ElementsAre;

auto isNear(const Floats& expected, float tolerance = 1e-4f) {
  return testing::Pointwise(testing::FloatNear(tolerance), expected);
}
Floats floats(const std::vector<double>& values) { return {values.begin(), values.end()}; }

Floats cosines(Floats frequencies) {
  for (float& value : frequencies) value = static_cast<float>(std::cos(2 * pi * value));
  return frequencies;
}

TEST(Lsp, MarginPushesFrequenciesApart) {
  Floats close = {0.005, 0.006, 0.3, 0.499}, apart = {0.1, 0.2, 0.3, 0.4};
  EXPECT_FALSE(quilfex_lsp_enforce_margin(close, 0.009375));
  EXPECT_THAT(close, isNear({0.009375, 0.01875, 0.3, 0.490625}, 1e-7));
  EXPECT_TRUE(quilfex_lsp_enforce_margin(apart, 0.009375));
}

TEST(Lsp, ConvertsToLpcAndBack) {
  EXPECT_THAT(dspLSPtoLPC(cosines({0.1, 0.2, 0.3, 0.4})), isNear({0, 0, 0, 0}));
  // Of order 2: a1 = -(x1 + x2), a2 = 1 - x1 + x2.
  EXPECT_THAT(dspLSPtoLPC(Floats{0.8, 0.3}), isNear({-1.1, 0.5}));
  const Floats roots = cosines({0.03, 0.06, 0.15, 0.18, 0.3, 0.41});
  EXPECT_THAT(dspLPCtoLSP(dspLSPtoLPC(roots), 4, 0.002), isNear(roots));
  EXPECT_THAT(LspInterpolate(Floats{0, 1}, Floats{1, 3}, 0.25), isNear({0.25, 1.5}));
}

TEST(Lsp, SharpeningNarrowsClosePairs) {
  Floats f = {0.1, 0.12, 0.3, 0.4};
  AdjustLSP(f, 0.1);
  EXPECT_THAT(f[1] - f[0], testing::AllOf(testing::Gt(0.005), testing::Lt(0.015)));
  EXPECT_FLOAT_EQ(f[3], 0.4);
}

TEST(Lpc, AllWaysLeadToTheSameFilter) {
  // A(z) = 1 - 0.5/z: r(k) = 0.5^k, c(k) = 0.5^k / k, and a log-area ratio of ln(1/3).
  const Prediction prediction = Durbin(std::vector<double>{8, 4, 2});
  EXPECT_THAT(floats(prediction.lpc), isNear({-0.5, 0}));
  EXPECT_DOUBLE_EQ(prediction.error, 6);
  EXPECT_THAT(dspLARtoLPC(Floats{std::log(1 / 3.f), 0}), isNear({-0.5, 0}));
  Floats cepstrum, expected(16);
  for (int k = 1; k <= 16; ++k) cepstrum.push_back(static_cast<float>(std::pow(0.5, k) / k));
  expected[0] = -0.5;
  EXPECT_THAT(floats(dspLPCCtoLPC(cepstrum).lpc), isNear(expected));
  const Spectrum spectrum = LPC_To_Spectrum(expected);
  EXPECT_NEAR(spectrum[0], 2, 1e-9);
  EXPECT_NEAR(spectrum[256], 1 / std::sqrt(1.25), 1e-9);
  EXPECT_THAT(floats(dspLPCCtoLPC_Mel(cepstrum, 16000).lpc),
              isNear(floats(Spectrum_Mel_To_LPC(spectrum, 16, 16000).lpc)));
  EXPECT_THAT(floats(dspLSPtoLPC_Mel(cosines({1 / 6.f, 2 / 6.f}), 16000).lpc), isNear({0, 0}));
}

TEST(Lpc, DurbinTamesWhatIsUnstable) {
  EXPECT_DOUBLE_EQ(Durbin(std::vector<double>{0, 0}).error, 1);
  EXPECT_THAT(Durbin(std::vector<double>{2, 2}, std::vector<double>{0.25}).lpc, ElementsAre(0.25));
  EXPECT_THAT(Durbin(std::vector<double>{2, 0, 3}).reflection, ElementsAre(0, -0.9));
}

TEST(Spectrum, TransformsAndWarps) {
  std::vector<std::complex<double>> values = {0, 1, 0, 0};
  FFT(values, false);
  EXPECT_NEAR(values[1].imag(), 1, 1e-12);
  FFT(values, true);
  EXPECT_NEAR(values[1].real(), 1, 1e-12);
  const auto mel = Do_Mel(16000), inverse = Do_Inv_Mel(16000);
  EXPECT_THAT((std::vector{mel[0], mel[64], mel[511], inverse[180], inverse[511]}),
              ElementsAre(0, 180, 511, 64, 511));
}

double power(const Floats& signal) {
  return std::inner_product(signal.begin(), signal.end(), signal.begin(), 0.0) / signal.size();
}

TEST(Excitation, PulsesHaveTheSamePowerAtEveryPitch) {
  for (const auto generate : {Generate_Impulse_Train_withFS, Generate_Impulse_Train}) {
    for (const float f0 : {100.f, 250.f}) {
      const Floats pulses = generate(Floats(200, f0), {});
      EXPECT_NEAR(16000 - std::ranges::count(pulses, 0.f), f0, 2);
      EXPECT_NEAR(power(pulses) * 80, 1, 0.03);
    }
    EXPECT_EQ(power(generate(Floats(200, 30), {})), 0);
  }
}

TEST(Excitation, PitchRunsStraightThroughUnvoicedFrames) {
  const Floats pitch = Linear_Smooth_Pitch(Floats{0, 100, 0, 200, 300}, {});
  EXPECT_THAT((Floats{pitch[79], pitch[80], pitch[160], pitch[240], pitch[241]}),
              isNear({160, 100, 150, 200, 160}));
}

TEST(Excitation, IsNoiseUnlessVoiced) {
  const auto repetition = [](const Floats& e) {
    return std::inner_product(e.begin() + 160, e.end(), e.begin(), 0.0) / e.size() / power(e);
  };
  const Floats noise = mixedExcitation(Floats(200, 0), {});
  EXPECT_THAT(std::span(noise).first(40), testing::Each(0));
  EXPECT_NEAR(power(noise) * 80, 0.9, 0.05);
  EXPECT_NEAR(repetition(noise), 0, 0.05);
  EXPECT_NEAR(repetition(mixedExcitation(Floats(200, 100), {})), 0.7, 0.1);
}

TEST(Vocoder, FiltersAcrossFramesAndScalesLoudOnes) {
  const Frames halving = {3, {-0.5, 0, 0, -0.5, 0, 0}};
  EXPECT_THAT(Synthesis_LPC(halving, Floats{32767, 0, 0, 0}),
              ElementsAre(32767, 16383, 8191, 4095));
  EXPECT_THAT(Synthesis_LPC(halving, Floats{-65536, 0, 0, 0}),
              ElementsAre(-32760, -16380, -8190, -4095));
  EXPECT_THAT(Synthesis_LPC({3, {0, 0, NAN, 0, 0, 0}}, Floats{1, 1, 5, 6}),
              ElementsAre(0, 0, 5, 6));
}

TEST(Vocoder, FirstFramesBorrowTheFilterOfALaterOne) {
  for (const std::size_t count : {3, 11}) {
    Frames frames = {3, {}};
    for (std::size_t i = 1; i < count; ++i)
      frames.values.insert(frames.values.end(), {0.05, 0.1, 7});
    frames.values.insert(frames.values.end(), {1 / 6.f, 2 / 6.f, 9});
    lsp2lpc(frames, {});
    EXPECT_THAT(frames[0], isNear({0, 0, 7}));
  }
}

TEST(Vocoder, HandsOverBlocksOfFiftyFrames) {
  std::vector<std::size_t> sizes;
  const SampleSink sink = {[&](auto block) { sizes.push_back(block.size()); },
                           [&] { sizes.push_back(0); }};
  const Tracks tracks = {Floats(120, 100), {3, Floats(360, 0.2f)}};
  for (const FrameKind kind : {FrameKind::Cepstrum, FrameKind::LogAreaRatios}) {
    EXPECT_EQ(synthesis(tracks, {}, 1, {kind, true}, sink).size(), 9600u);
    EXPECT_THAT(std::exchange(sizes, {}), ElementsAre(4000, 4000, 1600, 0));
  }
}

TEST(Wave, HasEachSampleInBothChannels) {
  EXPECT_EQ(waveFile(std::vector<std::int16_t>{1, -2}, 16000, 2),
            "RIFF" + bytes("2c000000") + "WAVEfmt " +
                bytes("10000000 0100 0200 803e0000 00fa0000 0400 1000") + "data" +
                bytes("08000000 0100 0100 feff feff"));
}

TEST(AnalysisFiles, GiveWholeFramesOrNothing) {
  const support::TemporaryFolder folder;
  const std::string binary = folder.path("binary"), text = folder.path("text");
  support::writeFile(binary, bytes("00000000 f90215d0 0000803f"));  // 0, -1e10, 1
  support::writeFile(text, "120.5 0\n99");
  EXPECT_EQ(FileSize(binary), 12u);
  EXPECT_EQ(loadLSP(binary, 2).size(), 1u);
  EXPECT_EQ(loadLSP(binary, 4).size(), 0u);
  EXPECT_THAT(Load_LSP(binary, 2, FrameKind::LogAreaRatios, false).values, isNear({0, -1, 1}));
  EXPECT_THAT(Load_Pitch_Binary(binary, 4), isNear({1, 0, 2.71828, 0}));
  EXPECT_THAT(Load_Pitch(text, 2), isNear({120.5, 0}));
  EXPECT_TRUE(Load_Pitch(folder.path("missing"), 2).empty());
}

TEST(AnalysisFiles, ReadImagesInMemory) {
  std::string_view image = " QS\n\"a b\",'c' 12345";
  for (const char* token : {"QS", "a b", ",", "c"})
    EXPECT_EQ(HTS_get_pattern_token_mmap(image), token);
  std::string elements(8, '.');
  EXPECT_EQ(HTS_fread_big_endian_mmap(elements, 4, image), 4u);
  EXPECT_EQ(elements, "321 ....");
}

}  // namespace
