#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "pdf_engine/translation/failure.h"

namespace pdf_editor::translation {

/// Cuts a sentence into the word pieces that a model knows, and puts such pieces together again.
class SentencePieces {
 public:
  /// `model`: a SentencePiece model, with a score for each piece. `vocabulary`: a JSON object with
  /// the number of each piece.
  static Result<SentencePieces, Failure> read(std::string_view model, std::string_view vocabulary);

  /// The numbers of the pieces, the end mark last.
  std::vector<uint32_t> encode(std::string_view sentence) const;
  std::string decode(const std::vector<uint32_t>& pieces) const;

  size_t size() const { return pieces_.size(); }
  uint32_t end() const { return end_; }
  uint32_t padding() const { return padding_; }

 private:
  void add_word(const std::u32string& word, std::vector<uint32_t>& to) const;

  std::vector<std::string> pieces_;  ///< by number
  /// Of those that sentences are cut into.
  struct Piece {
    uint32_t number;
    float score;
  };
  std::unordered_map<std::u32string, Piece> known_;
  size_t longest_ = 0;  ///< in characters
  float unknown_score_ = 0;
  uint32_t end_ = 0, padding_ = 0, unknown_ = 0;
};

}  // namespace pdf_editor::translation
