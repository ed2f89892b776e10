#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>

#include "pdf_engine/engine/error.h"
#include "pdf_engine/pdf/byte_chain.h"
#include "pdf_engine/pdf/page_tree.h"

// A new document from pages of others. Their objects are copied as they are: pages look the same,
// and bookmarks, links, form fields, layers, attachments and page numbers go on working.

namespace pdf_editor::joining {

class FileTargets;

struct InputFile {
  std::string name;      ///< for messages, and for the group of its layers
  std::string password;  ///< that opens it
  pdf::Reader reader;
  pdf::PageTree tree;
  std::shared_ptr<FileTargets> targets;

  /// All but those that a damaged file only names.
  std::vector<uint32_t> readable_pages() const;
  /// With all that are lost.
  size_t page_count() const;

  /// A PDF document, or a picture, which becomes one page.
  static Result<InputFile, engine::EngineError> open(std::string name, pdf::SourceBytes bytes,
                                                     std::string password = "");
};

/// Why one of several files could not be used.
engine::EngineError cannot_join(std::string name, engine::OpenError why);

struct PageChoice {
  size_t file;
  uint32_t page;
};

struct JoinOptions {
  /// The file whose settings the new document takes over: its title, how it opens, its layers as
  /// they are. Without one the document is a new one of its own.
  std::optional<size_t> primary = {};
  /// Protects the new file.
  security::ObjectEncryptor* encryptor = nullptr;
};

/// Pages may come in any order, and more than once.
Result<pdf::ByteChain, engine::EngineError> join_pages(std::span<const InputFile> files,
                                                       std::span<const PageChoice> pages,
                                                       const JoinOptions& options = {});

/// Each file as a whole, one after another; lost pages of damaged ones are left out.
Result<pdf::ByteChain, engine::EngineError> join_files(std::span<const InputFile> files);

}  // namespace pdf_editor::joining
