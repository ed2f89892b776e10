#include "foundation/trim.h"
#include "pdf_editor/document/change.h"
#include "pdf_editor/document/file_kinds.h"
#include "pdf_editor/document/messages.h"
#include "pdf_editor/marks/mark_layer.h"
#include "pdf_editor/marks/signature/signature_sheet.h"
#include "pdf_engine/content/marks/read_image.h"
#include "pdf_engine/engine/picture_error.h"
#include "platform/read_file.h"
#include "ui/notice.h"
#include "ui/sheet.h"
#include "ui_component/input/input.h"

// Choosing tools, and what some of them need first: a picture, a signature, a text.

namespace pdf_editor::marks {

using namespace framework;
using engine::OpenError;
using viewer::PdfViewer;

void MarkLayer::start(MarkTool tool, Window&) {
  switch (tool) {
    case MarkTool::Signature:
      return use_signature();
    case MarkTool::Picture:
      return spawn(choose_picture()).detach();
    case MarkTool::Stamp:
      return choose(tool, {.stamp_text = tr("mark.paid").str()});
    default:
      return choose(tool);
  }
}

void MarkLayer::choose(MarkTool tool, ToolOption option) {
  spawn(switch_tool(tool, std::move(option))).detach();
}

Task<void> MarkLayer::switch_tool(MarkTool tool, ToolOption option) {
  // Also what is being written on other layers: the pages are for the new tool.
  if (!co_await commit() || !co_await document()->finish_typing()) co_return;
  const bool makes_marks = tool != MarkTool::Select;
  if (makes_marks && !co_await document::allow(document(), engine::Right::Comment, window()))
    co_return;
  // Whoever selected a text first wants that one marked.
  if (is_text_markup(tool) && viewer_->has_selection()) co_return mark_selected_text(tool);
  // It has been done, or given up.
  if (const auto* hint = ui::Notice::current();
      hint && look_of(tool_).hint && hint->text == tr(*look_of(tool_).hint))
    ui::Notice::dismiss();
  gesture_.reset();
  tool_ = tool;
  option_ = std::move(option);
  viewer_.update([&](PdfViewer& it) {
    it.set_hand_tool(false);
    if (makes_marks) it.select_mark(std::nullopt);
  });
  window().update([&](Window& it) { it.focus(viewer_->focus()); });
  // Both come from a dialog, and nothing on the page says what to do with them. Lines to sign on
  // mostly stand low on a page, where the message must not cover them.
  if ((tool == MarkTool::Signature || tool == MarkTool::Picture) && !shows_hint_)
    ui::Notice::show(
        {.text = tr(*look_of(tool).hint), .window = window(), .place = ui::Notice::Place::Top});
  notify();
}

// --- Pictures ------------------------------------------------------------------------------------

namespace {

Result<ToolOption, OpenError> load_picture(const std::filesystem::path& path) {
  auto bytes = platform::read_file(path);
  if (!bytes)
    return Err(bytes.error().code == EFBIG ? OpenError::PictureTooLarge : engine::why_unread(path));
  auto shown = decode_image({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()});
  auto image = content::marks::read_image(std::move(*bytes));
  if (!image) return Err(engine::open_error(image.error()));
  if (!shown) return Err(OpenError::Damaged);
  return ToolOption{.picture = std::make_shared<const content::marks::Image>(std::move(*image)),
                    .picture_shown = *shown};
}

}  // namespace

Task<void> MarkLayer::choose_picture() {
  if (!co_await document::allow(document(), engine::Right::Comment, window())) co_return;
  Task<std::optional<std::vector<std::filesystem::path>>> answer;
  window().update([&](Window& it) {
    answer = it.prompt_for_paths({.title = tr("mark.insert_picture").str(),
                                  .filters = {document::picture_files()},
                                  .folder = document()->folder()});
  });
  const auto files = co_await std::move(answer);
  if (!files || files->empty()) co_return;
  auto loaded = co_await app().background([file = files->front()] { return load_picture(file); });
  if (!loaded) {
    const std::string name = files->front().filename().string();
    ui::Notice::show({.text = document::adding_failure(loaded.error(), name),
                      .tone = ui::Notice::Tone::Failure,
                      .window = window()});
    co_return;
  }
  choose(MarkTool::Picture, std::move(*loaded));
}

// --- Signatures ----------------------------------------------------------------------------------

namespace {

ToolOption with_signature(signature::SavedSignature saved) {
  ToolOption option;
  if (!saved.picture.empty()) {
    const auto& file = saved.picture;
    if (auto shown = decode_image({reinterpret_cast<const uint8_t*>(file.data()), file.size()}))
      option.picture_shown = *shown;
  }
  option.signature = std::move(saved);
  return option;
}

}  // namespace

void MarkLayer::use_signature() {
  if (auto saved = signature::load_saved_signature())
    choose(MarkTool::Signature, with_signature(std::move(*saved)));
  else
    spawn(write_signature()).detach();
}

Task<void> MarkLayer::write_signature() {
  if (!co_await document::allow(document(), engine::Right::Comment, window())) co_return;
  if (auto made = co_await signature::make_signature(window()))
    choose(MarkTool::Signature, with_signature(std::move(*made)));
}

// --- Stamps --------------------------------------------------------------------------------------

namespace {

class StampSheet : public ui::Sheet {
 public:
  StampSheet() {
    observe(text_, [this] { notify(); });
  }
  SharedString title() const override { return tr("mark.custom_stamp"); }
  SharedString button() const override { return tr("mark.use"); }
  bool is_complete() const override { return !text().empty(); }
  float width() const override { return 360; }
  FocusHandle first_focus() const override { return text_->focus_handle(); }
  Element render(Window&) override {
    return ui_component::input::Input{.state = text_,
                                      .placeholder = tr("mark.custom_stamp_hint"),
                                      .name = tr("mark.custom_stamp")};
  }
  std::string text() const { return std::string(foundation::trimmed(text_->value())); }

 private:
  Entity<ui_base::input::InputBaseState> text_ = make_entity<ui_base::input::InputBaseState>();
};

}  // namespace

Task<void> MarkLayer::write_stamp() {
  auto sheet = ui::open_sheet<StampSheet>(window());
  if (!co_await sheet.answered()) co_return;
  choose(MarkTool::Stamp, {.stamp_text = sheet->text()});
}

}  // namespace pdf_editor::marks
