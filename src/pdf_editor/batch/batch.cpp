#include "pdf_editor/batch/batch_window.h"
#include "pdf_editor/tool/tool_type.h"
#include "ui_kit/open_window.h"

namespace pdf_editor::batch {

using namespace framework;

void open_batch_window(WeakEntity<tool::OpenDocuments> documents) {
  ui_kit::open_only_window<BatchWindow>(
      {.title = tr("batch.title"), .size = {860, 620}, .minimum_size = {600, 440}},
      [&](Window& window) { return make_entity<BatchWindow>(window, std::move(documents)); });
}

extern const tool::ToolType batch;
const tool::ToolType batch{
    .title = "batch.title"_text,
    .description = "batch.about"_text,
    .search_words = "words.batch"_text,
    .icon = "icons/layers.svg",
    .needs = {},
    .keeps_typing = true,
    .needs_document = false,
    .group = tool::ToolGroup::Convert,
    .place = 2,
    .run = [](const tool::ToolContext& context) { open_batch_window(context.documents); }};

}  // namespace pdf_editor::batch
