#pragma once

#include <fmt/format.h>

#include "foundation/read_number.h"
#include "pdf_engine/engine/engine.h"
#include "pdf_engine/probe/command.h"

// For commands that work through the engine: what fails ends the program.

namespace pdf_editor::probe {

using namespace engine;

/// A page, or anything else that is counted from 1.
inline uint32_t number(std::string_view text) {
  const auto value = foundation::read_number<uint32_t>(text);
  if (!value || *value == 0) stop(fmt::format("{} is no page number", text));
  return *value;
}

/// The document of a command's first file, open in the engine.
struct Opened {
  Engine engine;
  DocumentSnapshot document;

  explicit Opened(const Arguments& arguments) : engine(need(Engine::global())) {
    std::optional<std::string> password;
    if (arguments.options.contains("--password")) password = arguments.option("--password");
    document = need(engine.open_document(arguments.files[0], password).wait());
  }
  DocumentId id() const { return document.document; }
  const PageEntry& page(std::string_view one_based) const {
    uint32_t position = number(one_based);
    if (position > document.pages->size()) stop(fmt::format("there is no page {}", position));
    return (*document.pages)[position - 1];
  }
  void edit(DocumentEdit change) { document = need(engine.apply_edit(id(), change).wait()); }
  void save(const std::string& target) { need(engine.save(id(), target).wait()); }
};

}  // namespace pdf_editor::probe
