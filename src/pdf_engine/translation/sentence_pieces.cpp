/*
 * Turns a sentence into the numbers a model works with, and such numbers back into text. `read`
 * joins two sources: the JSON vocabulary numbers each piece, the protocol buffer scores those that
 * a sentence may be cut into. `encode` normalises the sentence, splits it at blanks and gives each
 * word to `add_word`, which looks for the best cut by score. `decode` needs only the vocabulary.
 * The tables are filled once in `read` and not changed by the other methods.
 */
#include "pdf_engine/translation/sentence_pieces.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <optional>

#include "foundation/json.h"
#include "foundation/trim.h"
#include "foundation/utf8.h"

namespace pdf_editor::translation {

namespace {

constexpr char32_t word_mark = U'▁';  // stands for the blank before a word
// 1,048,576 entries; `read` refuses more before it sizes its own table.
constexpr size_t largest_vocabulary = 1 << 20;

Failure problem(std::string detail) {
  return {"word pieces: " + std::move(detail)};
}

/// Reads a protocol buffer field by field.
class Message {
 public:
  // Nothing is copied: fields are views into `bytes`, which must outlive them.
  explicit Message(std::string_view bytes) : rest_(bytes) {}

  struct Field {
    uint64_t number = 0;
    uint64_t value = 0;      ///< of a number
    std::string_view bytes;  ///< of everything else
  };
  /// None at the end, or when something is wrong.
  std::optional<Field> next() {
    if (rest_.empty()) return std::nullopt;
    // The key holds the field's number above three bits of wire type: 0x0A is field 1 of type 2, a
    // length followed by that many bytes.
    const uint64_t key = varint();
    Field field{.number = key >> 3};
    switch (key & 7) {
      case 0:
        field.value = varint();
        break;
      case 1:
        field.bytes = take(8);
        break;
      case 2:
        field.bytes = take(varint());
        break;
      case 5:
        field.bytes = take(4);
        break;
      default:
        // The old group types 3 and 4 end the reading too, like the undefined 6 and 7.
        is_broken_ = true;
    }
    return is_broken_ ? std::nullopt : std::optional(field);
  }
  // To be asked after the last `next`, since a loop over the fields stops in the same way at the
  // end and at damage.
  bool is_broken() const { return is_broken_; }

 private:
  // Seven bits a byte, the lowest first; a set top bit says that more follow. AC 02 gives 44 + (2
  // << 7) = 300. Input that stops midway, or a tenth byte that still wants more, is damage.
  uint64_t varint() {
    uint64_t value = 0;
    for (int shift = 0; shift < 70; shift += 7) {
      if (rest_.empty()) break;
      const auto byte = static_cast<uint8_t>(rest_[0]);
      rest_.remove_prefix(1);
      value |= static_cast<uint64_t>(byte & 127) << std::min(shift, 63);
      if (byte < 128) return value;
    }
    is_broken_ = true;
    return 0;
  }
  std::string_view take(uint64_t size) {
    // The size comes from the data itself, so it is compared in full 64 bits before anything is
    // cut off.
    if (size > rest_.size()) return is_broken_ = true, std::string_view();
    const std::string_view taken = rest_.substr(0, size);
    rest_.remove_prefix(size);
    return taken;
  }

  std::string_view rest_;
  bool is_broken_ = false;
};

/// Pieces with their scores, as the SentencePiece model lists them.
std::optional<std::unordered_map<std::u32string, float>> read_scores(std::string_view model) {
  enum Type : uint64_t { Normal = 1, UserDefined = 4 };
  std::unordered_map<std::u32string, float> scores;
  Message message(model);
  while (const auto field = message.next()) {
    if (field->number != 1) continue;
    std::string_view text;
    float score = 0;
    // The format leaves out a type that has its default value, so a piece without one counts as
    // normal.
    uint64_t type = Normal;
    Message piece(field->bytes);
    while (const auto part = piece.next()) {
      if (part->number == 1) text = part->bytes;
      if (part->number == 2) {
        // A score sent with another wire type has bytes of another length, none at all for a
        // number. Without this check the copy would read past them.
        if (part->bytes.size() != sizeof score) return std::nullopt;
        std::memcpy(&score, part->bytes.data(), sizeof score);
      }
      if (part->number == 3) type = part->value;
    }
    if (piece.is_broken()) return std::nullopt;
    // Other types, control marks among them, get no score, so a sentence can't be cut into them.
    // Of a piece listed twice the later score counts.
    if (!text.empty() && (type == Normal || type == UserDefined))
      scores[foundation::to_utf32(text)] = score;
  }
  if (message.is_broken() || scores.empty()) return std::nullopt;
  return scores;
}

/// Letters in the one form that the model knows: "Ａ" as "A", "ﬁ" as "fi".
icu::UnicodeString normalised(std::string_view text) {
  // ICU calls do nothing once `status` holds an error, so one check after each step is enough. On
  // failure the text goes on as it was given.
  UErrorCode status = U_ZERO_ERROR;
  const icu::Normalizer2* form = icu::Normalizer2::getNFKCInstance(status);
  const auto given = icu::UnicodeString::fromUTF8(
      icu::StringPiece(text.data(), static_cast<int32_t>(text.size())));
  if (U_FAILURE(status)) return given;
  icu::UnicodeString result = form->normalize(given, status);
  return U_FAILURE(status) ? given : result;
}

}  // namespace

Result<SentencePieces, Failure> SentencePieces::read(std::string_view model,
                                                     std::string_view vocabulary) {
  const auto numbers = foundation::parse_json(vocabulary);
  if (!numbers) return Err(problem(numbers.error().message));
  if (!numbers->is_object()) return Err(problem("the vocabulary is no object"));
  if (numbers->empty() || numbers->size() > largest_vocabulary)
    return Err(problem("vocabulary size"));
  const auto scores = read_scores(model);
  if (!scores) return Err(problem("source.spm"));

  SentencePieces it;
  it.pieces_.resize(numbers->size());
  std::unordered_map<std::u32string, uint32_t> number_of;
  for (const auto& [piece, number] : numbers->items()) {
    // The table has one place for each entry, so numbers must lie below their count: with three
    // entries 0 to 2 pass and 3 is refused.
    if (!number.is_number_unsigned() || number.get<uint64_t>() >= it.pieces_.size())
      return Err(problem("vocabulary numbers"));
    it.pieces_[number.get<size_t>()] = piece;
    number_of[foundation::to_utf32(piece)] = number.get<uint32_t>();
  }
  // All three are required, since `encode` and `decode` rely on their numbers.
  const std::pair<const char*, uint32_t*> marks[] = {
      {"</s>", &it.end_}, {"<pad>", &it.padding_}, {"<unk>", &it.unknown_}};
  for (const auto& [name, number] : marks) {
    const auto found = number_of.find(foundation::to_utf32(name));
    if (found == number_of.end()) return Err(problem(name));
    *number = found->second;
  }
  // `fmin` passes over a score that is not a number, which would otherwise spoil the minimum.
  float lowest = std::numeric_limits<float>::infinity();
  for (const auto& [piece, score] : *scores) {
    const auto found = number_of.find(piece);
    // A scored piece without a number still takes part in the cutting, but comes out as the
    // unknown mark.
    it.known_[piece] = {found == number_of.end() ? it.unknown_ : found->second, score};
    it.longest_ = std::max(it.longest_, piece.size());
    lowest = std::fmin(lowest, score);
  }
  // One unknown character costs more than any known piece: with a lowest score of -12.5 it counts
  // -22.5.
  it.unknown_score_ = lowest - 10;
  return it;
}

std::vector<uint32_t> SentencePieces::encode(std::string_view sentence) const {
  std::vector<uint32_t> pieces;
  std::u32string word;
  const auto end_word = [&] {
    if (!word.empty()) add_word(word, pieces);
    word.clear();
  };
  const icu::UnicodeString text = normalised(sentence);
  // Steps by whole characters, so a surrogate pair becomes one `char32_t`.
  for (int32_t i = 0; i < text.length(); i = text.moveIndex32(i, 1)) {
    const UChar32 character = text.char32At(i);
    if (u_isUWhiteSpace(character)) {
      end_word();
    } else {
      // Every word gets the mark, the first one too: "a b" becomes "▁a" and "▁b". Blanks in a row
      // add nothing, because `end_word` skips an empty word.
      if (word.empty()) word = word_mark;
      word += static_cast<char32_t>(character);
    }
  }
  end_word();
  pieces.push_back(end_);
  return pieces;
}

/// Of all ways to cut it, that with the highest sum of scores.
void SentencePieces::add_word(const std::u32string& word, std::vector<uint32_t>& to) const {
  // The best cut of the characters before one place: its sum, where its last piece begins and
  // which piece that is.
  struct Best {
    float score = -std::numeric_limits<float>::infinity();
    size_t from = 0;
    uint32_t piece = 0;
  };
  std::vector<Best> best(word.size() + 1);
  best[0].score = 0;
  for (size_t end = 1; end <= word.size(); ++end) {
    // With "▁" -1, "▁a" -2, "ab" -5 and "b" -3, the word "▁ab" reaches -6 as "▁" "ab" and -5 as
    // "▁a" "b", so the second wins. Longer pieces are tried first and only a higher sum replaces
    // one, so the longer last piece wins a tie.
    for (size_t from = end - std::min(end, longest_); from < end; ++from) {
      const auto piece = known_.find(word.substr(from, end - from));
      if (piece == known_.end()) continue;
      const float score = best[from].score + piece->second.score;
      if (best[end].score < score) best[end] = {score, from, piece->second.number};
    }
    // No known piece ends here, so the last character alone counts as unknown. This gives later
    // places a sum to build on.
    if (std::isinf(best[end].score))
      best[end] = {best[end - 1].score + unknown_score_, end - 1, unknown_};
  }
  // What earlier words have put into `to` must neither merge with this word's unknown pieces nor
  // be turned round below.
  const size_t start = to.size();
  for (size_t end = word.size(); end > 0; end = best[end].from) {
    // Letters in a row that the model does not know are one unknown piece.
    const bool repeats = best[end].piece == unknown_ && to.size() > start && to.back() == unknown_;
    if (!repeats) to.push_back(best[end].piece);
  }
  // The walk from the end found the last piece first.
  std::reverse(to.begin() + static_cast<ptrdiff_t>(start), to.end());
}

// Marks and numbers beyond the table are passed over. "▁Hel", "lo", "▁you" become " Hello you",
// and the trimming takes off the blank that the first mark leaves.
std::string SentencePieces::decode(const std::vector<uint32_t>& pieces) const {
  std::u32string text;
  for (const uint32_t piece : pieces)
    if (piece < pieces_.size() && piece != end_ && piece != padding_ && piece != unknown_)
      text += foundation::to_utf32(pieces_[piece]);
  std::string utf8;
  for (const char32_t character : text)
    add_character(utf8, character == word_mark ? U' ' : character);
  return std::string(foundation::trimmed(utf8));
}

}  // namespace pdf_editor::translation
