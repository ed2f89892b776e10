#include "pdf_editor/actions/actions.h"
#include "pdf_editor/crop/crop_sheet.h"
#include "pdf_editor/document/change.h"
#include "pdf_editor/document/messages.h"
#include "pdf_editor/tool/tool_host.h"
#include "ui/notice.h"

namespace pdf_editor::crop {

using namespace framework;
using tool::DocumentPtr;

namespace {

Task<void> crop_in(DocumentPtr document, engine::PageIds pages, WindowHandle window) {
  auto sheet = ui::open_sheet<CropSheet>(window, document, std::move(pages));
  if (!co_await sheet.answered()) co_return;
  auto edit = sheet->edit();
  sheet.close();
  co_await document::change(std::move(document), std::move(edit), window);
}

Task<void> remove_crop_in(DocumentPtr document, engine::PageIds pages, WindowHandle window) {
  if (!co_await document::allow(document, engine::Right::Change, window)) co_return;
  const auto done = co_await document.update(
      [&](document::Document& it) { return it.apply(content::RemoveCrop{std::move(pages)}); });
  if (done) co_return;
  // There was nothing to do.
  const bool was_whole = done.error() == engine::EngineError::Kind::NotApplicable;
  ui::Notice::show(
      {.text = was_whole ? tr("change.not_cropped") : document::change_failure(done.error()),
       .tone = was_whole ? ui::Notice::Tone::Hint : ui::Notice::Tone::Failure,
       .window = window});
}

template <auto work>
void run(const tool::ToolContext& context) {
  auto pages = context.pages();
  if (!pages.empty())
    app()
        .spawn(work(context.document, std::move(pages), WindowHandle(context.window.id())))
        .detach();
}

}  // namespace

extern const tool::ToolType crop, remove_crop;
const tool::ToolType crop{.title = "menu.crop_pages"_text,
                          .icon = "icons/crop.svg",
                          .action = ::pdf::CropPages{},
                          .run = run<crop_in>};
const tool::ToolType remove_crop{.title = "menu.remove_crop"_text,
                                 .icon = "icons/frame.svg",
                                 .in_panel = false,
                                 .action = ::pdf::RemoveCrop{},
                                 .run = run<remove_crop_in>};

}  // namespace pdf_editor::crop
