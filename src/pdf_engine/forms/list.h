#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/acroform/field_record.h"
#include "pdf_engine/engine/engine.h"
#include "pdf_engine/forms/design.h"

namespace pdf_editor::forms {

/// A field as somebody names it, with all its widgets. Unlike the engine's form index this has the
/// hidden ones too, and no places on the page.
struct NamedField {
  std::string name;  ///< full: "person.address"
  pdf::acroform::FieldKind kind{};
  std::vector<std::string> values;  ///< of buttons the name of the state
  std::vector<pdf::acroform::FieldOption> options;
  uint32_t flags = 0;
  uint32_t position = 0;  ///< of its first page in the page table

  struct Widget {
    pdf::Reference id;
    std::string on_state;  ///< of buttons
  };
  std::vector<Widget> widgets;
};

/// In the order of the pages.
engine::Ticket<std::vector<NamedField>> list_fields(const engine::Engine& engine,
                                                    engine::DocumentId document);

struct ListedLink {
  uint32_t position = 0;  ///< of its page in the page table
  pdf::Reference id;
  engine::Rect box;
  LinkTarget target;
};

/// The links of all pages, those that lead nowhere too: to be changed. To follow them, ask the
/// engine for those of one page.
engine::Ticket<std::vector<ListedLink>> list_links(const engine::Engine& engine,
                                                   engine::DocumentId document);

}  // namespace pdf_editor::forms
