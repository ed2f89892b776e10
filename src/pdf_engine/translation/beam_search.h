#pragma once

#include <array>
#include <span>

#include "pdf_engine/translation/marian_model.h"

namespace pdf_editor::translation {

/// Looks for the most likely translation of a sentence, token by token, with the four best
/// beginnings in view.
class BeamSearch {
 public:
  BeamSearch(const MarianModel& model, onnx::Tensor encoded, std::span<const uint32_t> sentence);
  Result<std::vector<uint32_t>, Failure> run(const JobControl& job);

 private:
  using Tensor = onnx::Tensor;
  using Tokens = std::vector<uint32_t>;
  struct Hypothesis {
    Tokens tokens;
    float score = 0;    ///< sum of the logarithms of the probabilities
    size_t parent = 0;  ///< which one of the step before it goes on with
  };
  struct Candidate {
    size_t from;
    uint32_t token;
    float score;
  };

  Tensor next_input() const;
  Result<Tensor, Failure> run_decoder();
  std::vector<Candidate> candidates(const Tensor& logits) const;
  void grow(const std::vector<Candidate>& candidates);
  bool repeats_itself(const Tokens& tokens) const;
  void finish(const Tokens& tokens, float score);
  bool is_settled() const;

  const MarianModel& model_;
  const int64_t length_;                 ///< of the sentence, in tokens
  const Tensor encoded_;                 ///< what the encoder made of it
  std::vector<Tensor> growing_, fixed_;  ///< what the layers keep, see MarianModel
  std::vector<Tensor> shared_;           ///< `encoded_` and `fixed_`, once for each hypothesis
  /// How often a translation may say one, two, three or four tokens in a row.
  std::array<size_t, 4> most_times_{5, 2, 1, 1};
  std::vector<Hypothesis> live_{{}};
  bool is_first_ = true;
  size_t finished_ = 0;
  float best_score_ = 0;
  Tokens best_;
};

}  // namespace pdf_editor::translation
