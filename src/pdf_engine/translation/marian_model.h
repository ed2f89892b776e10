#pragma once

#include <filesystem>

#include "foundation/job_control.h"
#include "pdf_engine/translation/onnx.h"
#include "pdf_engine/translation/sentence_pieces.h"

namespace pdf_editor::translation {

/// A model that translates from one language into another, sentence by sentence. One sentence at a
/// time.
class MarianModel {
 public:
  /// `files`: encoder..., decoder..., source.spm and vocab..., in any order.
  static Result<MarianModel, Failure> load(const std::vector<std::filesystem::path>& files);

  Result<std::string, Failure> translate(std::string_view sentence, const JobControl& job) const;
  /// More than it can take at once.
  bool is_too_long(std::string_view sentence) const;

 private:
  friend class BeamSearch;
  MarianModel(SentencePieces pieces, onnx::Session encoder, onnx::Session decoder)
      : pieces_(std::move(pieces)), encoder_(std::move(encoder)), decoder_(std::move(decoder)) {}
  Result<void, Failure> read_layout();
  bool keeps_tokens() const { return !growing_.empty(); }

  SentencePieces pieces_;
  onnx::Session encoder_, decoder_;
  int64_t heads_ = 0, head_size_ = 0;
  /// What the decoder's layers keep from token to token: of the translation so far, and of the
  /// sentence. "0.decoder.key". A decoder that keeps nothing gets the whole translation each time.
  std::vector<std::string> growing_, fixed_;
};

}  // namespace pdf_editor::translation
