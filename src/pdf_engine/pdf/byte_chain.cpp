/*
 * Collects output bytes in order: small pieces are copied into a buffer that seal turns into a
 * finished block, while large SourceBytes go into sealed_ as they are. The buffered bytes come
 * last in the sequence.
 */
#include "pdf_engine/pdf/byte_chain.h"

#include <utility>

namespace pdf_editor::pdf {

namespace {
constexpr size_t block_size = 256 << 10;
constexpr size_t worth_sharing = 32 << 10;
}  // namespace

void ByteChain::append(std::string_view bytes) {
  if (gathered_.size() + bytes.size() > block_size) seal();
  gathered_ += bytes;
  size_ += bytes.size();
}

void ByteChain::append(const SourceBytes& bytes) {
  if (bytes.size() < worth_sharing) return append(bytes.view());
  // Sealed first, so that bytes gathered earlier stay in front of the large piece.
  seal();
  sealed_.push_back(bytes);
  size_ += bytes.size();
}

void ByteChain::append(const ByteChain& other) {
  for (const SourceBytes& piece : other.sealed_) append(piece);
  append(std::string_view(other.gathered_));
}

void ByteChain::seal() {
  if (!gathered_.empty()) sealed_.push_back(SourceBytes::own(std::exchange(gathered_, {})));
}

std::vector<std::string_view> ByteChain::pieces() const {
  std::vector<std::string_view> result(sealed_.begin(), sealed_.end());
  if (!gathered_.empty()) result.push_back(gathered_);
  return result;
}

std::vector<SourceBytes> ByteChain::parts() const {
  std::vector<SourceBytes> result = sealed_;
  // Borrowed from the buffer, so this part is valid only until the chain changes.
  if (!gathered_.empty()) result.push_back(SourceBytes::borrow(gathered_));
  return result;
}

std::string ByteChain::to_string() const {
  std::string result;
  result.reserve(size_);
  for (std::string_view piece : pieces()) result += piece;
  return result;
}

}  // namespace pdf_editor::pdf
