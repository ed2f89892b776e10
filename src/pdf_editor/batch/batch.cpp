#include "framework/global.h"
#include "pdf_editor/batch/batch_window.h"
#include "pdf_editor/tool/tool_type.h"
#include "ui_kit/open_window.h"

namespace pdf_editor::batch {

using namespace framework;

namespace {

struct OpenWindow {
  WindowHandle window;
};

}  // namespace

void open_batch_window(WeakEntity<tool::OpenDocuments> documents) {
  if (const auto* open = find_global<OpenWindow>();
      open && open->window.update([](Window& it) { it.activate(); }))
    return;
  OpenWindow opened;
  const auto view = ui_kit::open_window<BatchWindow>(
      {.title = tr("batch.title"), .size = {860, 620}, .minimum_size = {600, 440}},
      [&](Window& window) {
        opened.window = WindowHandle(window.id());
        return make_entity<BatchWindow>(window, std::move(documents));
      });
  if (view) set_global(std::move(opened));
}

extern const tool::ToolType batch;
const tool::ToolType batch{
    .title = "batch.title"_text,
    .description = "batch.about"_text,
    .search_words = "words.batch"_text,
    .icon = "icons/layers.svg",
    .needs = {},
    .needs_document = false,
    .group = tool::ToolGroup::Convert,
    .run = [](const tool::ToolContext& context) { open_batch_window(context.documents); }};

}  // namespace pdf_editor::batch
