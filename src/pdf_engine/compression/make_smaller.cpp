#include "pdf_engine/compression/make_smaller.h"

#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/save/write_full.h"

namespace pdf_editor::compression {

using pdf::ByteChain;
using pdf::Reader;
using pdf::SourceBytes;
using pdf::save::RewriteError;

namespace {

/// A damaged document is first written as it was understood, a protected one without protection.
bool needs_rewrite(const Reader& reader) {
  if (reader.is_encrypted() || reader.was_repaired()) return true;
  const auto tree = pdf::read_page_tree(reader);
  return tree && tree->guessed;
}

}  // namespace

Result<ByteChain, RewriteError> make_smaller(const Reader& reader, Level level,
                                             const JobControl& job) {
  if (!needs_rewrite(reader)) {
    auto smaller = pdf::save::write_full(reader, {}, job);
    // What was read before a repair may be wrong.
    if (!reader.was_repaired()) return smaller;
  }
  auto bytes = SourceBytes::own(TRY(pdf::save::rewrite(reader)).to_string());
  auto clean = Reader::open(std::move(bytes));
  if (!clean) return Err(pdf::save::unreadable_because(clean.error()));
  return pdf::save::write_full(*clean, {}, job);
}

}  // namespace pdf_editor::compression
