// Shows documents as long as there is no pdf_viewer.cpp; goes when that comes.
#if !__has_include("pdf_editor/viewer/pdf_viewer.cpp")
#include "framework/elements.h"
#include "pdf_editor/viewer/pdf_viewer.h"

namespace pdf_editor::viewer {

using namespace framework;

struct PdfViewer::State {
  Entity<document::Document> document;
  FocusHandle focus = FocusHandle::create();
  ScrollHandle scroll;
  float zoom = 1;
  ZoomMode mode = ZoomMode::Automatic;
  size_t page = 0;
  std::unordered_map<uint64_t, ImagePtr> pictures;
  uint64_t revision = 0;
};

PdfViewer::PdfViewer(Entity<document::Document> document, Window&)
    : state_(std::make_unique<State>()) {
  state_->document = document;
  observe(document, [this] { notify(); });
}
PdfViewer::~PdfViewer() = default;
const Entity<document::Document>& PdfViewer::document() const {
  return state_->document;
}
const FocusHandle& PdfViewer::focus() const {
  return state_->focus;
}
size_t PdfViewer::current_page() const {
  return state_->page;
}
void PdfViewer::scroll_to_page(size_t page, std::optional<Point>) {
  state_->page = page;
  state_->scroll.show_child(page);
  emit(ViewChanged{});
  notify();
}
float PdfViewer::zoom() const {
  return state_->zoom;
}
ZoomMode PdfViewer::zoom_mode() const {
  return state_->mode;
}
void PdfViewer::set_zoom_mode(ZoomMode mode) {
  state_->mode = mode, notify();
}
void PdfViewer::set_zoom(float zoom) {
  state_->zoom = zoom, state_->mode = ZoomMode::Custom, notify();
}
void PdfViewer::zoom_in() {
  set_zoom(zoom() * 1.25f);
}
void PdfViewer::zoom_out() {
  set_zoom(zoom() / 1.25f);
}
bool PdfViewer::has_selection() const {
  return false;
}
Task<std::string> PdfViewer::selected_text() const {
  co_return std::string();
}
void PdfViewer::park() {}

static Task<void> load(WeakEntity<PdfViewer> viewer,
                       std::shared_ptr<std::pair<uint64_t, ImagePtr>> out,
                       engine::Ticket<engine::PageBitmap> ticket) {
  auto bitmap = co_await std::move(ticket);
  if (!bitmap) co_return;
  out->second = Image::create(static_cast<int>(bitmap->width), static_cast<int>(bitmap->height),
                              std::move(bitmap->pixels), true);
  if (auto it = viewer.upgrade()) it.notify();
}

Element PdfViewer::render(Window&) {
  using Slot = std::shared_ptr<std::pair<uint64_t, ImagePtr>>;
  static std::unordered_map<uint64_t, Slot> slots;
  auto list = column()
                  .id("pages")
                  .track_focus(state_->focus)
                  .key_context("PdfViewer")
                  .fill()
                  .scroll_y()
                  .track_scroll(state_->scroll)
                  .background(rgb(0xe3e3e5))
                  .align_items(Align::Center)
                  .padding(14)
                  .gap(14);
  const auto& document = state_->document;
  for (const auto& page : *document->pages()) {
    auto& slot = slots[page.key.id * 1000 + page.key.revision];
    if (!slot) {
      slot = std::make_shared<std::pair<uint64_t, ImagePtr>>();
      engine::RenderRequest request{.page = page.key,
                                    .target_width = static_cast<uint32_t>(page.width),
                                    .target_height = static_cast<uint32_t>(page.height)};
      app()
          .spawn(load(weak(this), slot,
                      document->engine().render_page(document->engine_id(), request)))
          .detach();
    }
    auto box = div()
                   .no_shrink()
                   .size(page.width * state_->zoom, page.height * state_->zoom)
                   .background(white());
    if (slot->second) box.child(picture(slot->second).fill());
    list.child(box);
  }
  return list;
}

}  // namespace pdf_editor::viewer
#endif
