#include "framework/app.h"
#include "pdf_editor/tool/tool_type.h"

namespace pdf_editor::converting {

using namespace framework;

namespace {

/// Whatever is no PDF becomes one when it is opened.
Task<void> open_chosen(Task<std::optional<std::vector<std::filesystem::path>>> choice,
                       WeakEntity<tool::OpenDocuments> documents) {
  const auto files = co_await std::move(choice);
  const auto open = documents.upgrade();
  if (files && !files->empty() && open)
    co_await open.update([&](tool::OpenDocuments& it) { return it.open_document(files->front()); });
}

}  // namespace

extern const tool::ToolType convert_to_pdf;
const tool::ToolType convert_to_pdf{
    .title = "tool.convert"_text,
    .description = "tool.convert_about"_text,
    .search_words = "words.convert"_text,
    .icon = "icons/file-input.svg",
    .needs = {},
    .keeps_typing = true,
    .needs_document = false,
    .group = tool::ToolGroup::Convert,
    .run = [](const tool::ToolContext& context) {
      OpenDialogOptions options{.title = tr("tool.convert").str()};
      if (context.document) options.folder = context.document->folder();
      app()
          .spawn(
              open_chosen(context.window.prompt_for_paths(std::move(options)), context.documents))
          .detach();
    }};

}  // namespace pdf_editor::converting
