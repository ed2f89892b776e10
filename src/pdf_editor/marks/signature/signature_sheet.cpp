/*
 * Shows a sheet on which the user signs with the pointer or picks a picture, and hands back the
 * result. A press starts a stroke, moves extend it, and a release ends it; points are kept in the
 * pad's own coordinates. Drawing and picture replace each other, so at most one of them is held.
 * Painting does more than draw: it records where the pad lies in the window and registers the
 * listeners that follow the pointer during a stroke. Once the sheet is accepted, make_signature()
 * stores the signature and returns it.
 */
#include "pdf_editor/marks/signature/signature_sheet.h"

#include <algorithm>
#include <cmath>

#include "foundation/texts.h"
#include "framework/app.h"
#include "framework/elements.h"
#include "framework/path.h"
#include "pdf_editor/document/file_kinds.h"
#include "pdf_engine/content/marks/mark.h"
#include "platform/read_file.h"
#include "ui/notice.h"
#include "ui/palette.h"
#include "ui/sheet.h"
#include "ui_component/button.h"
#include "ui_component/checkbox.h"

namespace pdf_editor::marks::signature {

using namespace framework;
using content::marks::Stroke;
using ui_component::button::Button;
using ui_component::button::Variant;

namespace {

constexpr Size pad{460, 170};
constexpr float pen = 2.4f, shortest_move = 0.75f;

class SignatureSheet : public ui::Sheet {
 public:
  SharedString title() const override { return tr("signature.title"); }
  SharedString detail() const override { return tr("signature.detail"); }
  SharedString button() const override { return tr("signature.use"); }
  /// A click leaves a dot, which is no signature.
  bool is_complete() const override {
    // Two points suffice, since add_point() keeps neighbours at least shortest_move apart.
    return picture_ ||
           std::ranges::any_of(strokes_, [](const Stroke& stroke) { return stroke.size() > 1; });
  }
  float width() const override { return pad.width + 32; }
  bool remembers() const { return remembers_; }
  std::optional<SavedSignature> signature() const {
    // The strokes are fitted to their own bounds here, on a copy, so the ones on the pad stay
    // where they were drawn.
    return picture_ ? picture_ : signature_from_strokes(strokes_);
  }

  Element render(Window&) override;
  Element beside_buttons(Window&) override;

 private:
  void begin_stroke(Point in_window);
  void add_point(Point in_window);
  void clear();
  Task<void> choose_picture();
  Element drawing();

  // Written on each paint and read by add_point(), so pointer positions are right only after the
  // pad has been painted.
  Bounds pad_;  ///< in the window
  std::vector<Stroke> strokes_;
  // True from the press until a release, a move without the left button, or clear(). While it is
  // true, strokes_ is not empty.
  bool draws_ = false;
  std::optional<SavedSignature> picture_;
  // The picture in the form the framework can show; set and reset together with picture_.
  ImagePtr preview_;
  // Starts ticked if a signature is on the disk, as accepting the sheet unticked removes the
  // stored files.
  bool remembers_ = saved_signature_exists();
};

void SignatureSheet::begin_stroke(Point in_window) {
  picture_.reset();
  preview_ = {};
  // Must come before add_point(), which appends to the last stroke. An empty stroke takes its
  // first point whatever the distance, so no stroke stays empty.
  strokes_.emplace_back();
  draws_ = true;
  add_point(in_window);
}

/// The line goes on along the edge while the pointer is beyond it.
void SignatureSheet::add_point(Point in_window) {
  const Point at = in_window - pad_.origin;
  // With the pad at (100, 200), a pointer at (620, 250) is at (520, 50) on it and is held to (460,
  // 50).
  const content::marks::Point point{std::clamp(at.x, 0.f, pad.width),
                                    std::clamp(at.y, 0.f, pad.height)};
  Stroke& stroke = strokes_.back();
  // Measured from the last point kept, not from the last event, so slow movement adds up: of two
  // moves of 0.5 in one direction, the first is dropped and the second, now 1 away, is kept.
  if (!stroke.empty() &&
      std::hypot(point.x - stroke.back().x, point.y - stroke.back().y) < shortest_move)
    return;
  stroke.push_back(point);
  notify();
}

void SignatureSheet::clear() {
  // Ends a running stroke too; a further move would otherwise reach add_point() with no stroke to
  // extend.
  draws_ = false;
  strokes_.clear();
  picture_.reset();
  preview_ = {};
  notify();
}

// Leaves the pad as it is until the file has proved usable, so giving up the dialog or choosing a
// bad file costs the user nothing drawn so far.
Task<void> SignatureSheet::choose_picture() {
  Task<std::optional<std::vector<std::filesystem::path>>> answer;
  // The dialog is opened inside the update but awaited after it, so the update does not stay open
  // while the user chooses.
  window().update([&](Window& it) {
    answer = it.prompt_for_paths(
        {.title = tr("signature.choose").str(), .filters = {document::picture_files()}});
  });
  const auto chosen = co_await std::move(answer);
  if (!chosen || chosen->empty()) co_return;

  struct Loaded {
    std::optional<SavedSignature> signature;
    ImagePtr preview;
  };
  // Reading and decoding may be slow, so they run in the background. The lambda owns its path and
  // touches no member of the sheet.
  auto loaded = co_await app().background([path = chosen->front()]() -> Loaded {
    const std::string file = platform::read_file(path).value_or("");
    // Decoded here for display, and once more by signature_from_picture() for the document's own
    // kind of image. Both must succeed.
    const auto image = decode_image({reinterpret_cast<const uint8_t*>(file.data()), file.size()});
    return {signature_from_picture(file), image ? *image : ImagePtr()};
  });
  if (!loaded.signature || !loaded.preview) {
    ui::Notice::show({.text = tr("signature.no_picture"),
                      .tone = ui::Notice::Tone::Failure,
                      .window = window()});
    co_return;
  }
  // Comes first because it resets the picture as well. It also drops whatever was drawn while the
  // file was loading.
  clear();
  picture_ = std::move(loaded.signature);
  preview_ = std::move(loaded.preview);
  notify();
}

Element SignatureSheet::drawing() {
  const auto paint = [this](const Bounds& bounds, Window& window) {
    // Strokes are painted relative to these same bounds, which puts the line under the pointer.
    pad_ = bounds;
    for (const Stroke& stroke : strokes_) {
      PathBuilder line = PathBuilder::stroke({.width = pen, .round = true});
      line.move_to({stroke[0].x, stroke[0].y});
      // A short slant makes a single point visible as a dot.
      if (stroke.size() == 1) line.line_to({stroke[0].x + 0.6f, stroke[0].y + 0.6f});
      for (size_t i = 1; i < stroke.size(); ++i) line.line_to({stroke[i].x, stroke[i].y});
      if (auto shape = std::move(line).build())
        window.paint(PaintedPath{std::move(shape), bounds.origin, rgb(0x101A4A)});
    }
    // Only a running stroke needs the pointer followed across the window. The notify() after the
    // first point brings about the paint that gets past this line.
    if (!draws_) return;
    window.on_event<MoveEvent>(listener([this](const MoveEvent& event, Phase phase) {
      // Taking one phase keeps an event from being handled twice. draws_ is asked again because
      // the stroke may have ended since this paint.
      if (phase != Phase::Capture || !draws_) return;
      if (event.held == PointerButton::Left)
        add_point(event.position);
      else
        draws_ = false;  // it was let go outside of the window
    }));
    window.on_event<ReleaseEvent>(listener([this](const ReleaseEvent&, Phase phase) {
      // The stroke stays as it is; only its growth ends.
      if (phase == Phase::Capture) draws_ = false;
    }));
  };
  return canvas([](const Bounds&, Window&) {}, paint).absolute().inset(0);
}

Element SignatureSheet::render(Window&) {
  const ui::Palette& colors = ui::palette();
  // Later children lie on top: first the line to sign on, then a chosen picture, then the canvas
  // with the strokes.
  auto area =
      div()
          .id("signature-pad")
          .relative()
          .size(pad.width, pad.height)
          .clip()
          .radius(8)
          .background(white())
          .shadow({{.spread = 1, .color = colors.field_line}})
          .cursor(Cursor::Crosshair)
          .label(tr("signature.detail"))
          .role(Role::Image)
          .on_press(listener([this](const PressEvent& event) { begin_stroke(event.position); }))
          .child(div().absolute().left(24).right(24).top(132).height(1).background(black(0.12f)));
  // Contain keeps the picture's proportions within an inset of 12.
  if (preview_)
    area.child(div().absolute().inset(12).child(picture(preview_).fit(Fit::Contain).fill()));
  return column()
      .gap(12)
      .align_items(Align::Start)
      .child(area.child(drawing()))
      .child(ui_component::checkbox::Checkbox{.id = "signature-remember",
                                              .state = ui_component::checkbox::checked(remembers_),
                                              .label = tr("signature.remember"),
                                              .on_change = listener([this](bool on) {
                                                // Merely noted here; the disk is not touched until
                                                // the sheet is accepted.
                                                remembers_ = on;
                                                notify();
                                              })});
}

// Choosing runs as a detached task, since a click handler cannot wait for the dialog.
Element SignatureSheet::beside_buttons(Window&) {
  return row()
      .gap(8)
      .child(Button{.id = "signature-clear",
                    .label = tr("signature.clear"),
                    .variant = Variant::Ghost,
                    .disabled = strokes_.empty() && !picture_,
                    .on_click = listener([this] { clear(); })})
      .child(Button{.id = "signature-choose",
                    .label = tr("signature.choose"),
                    .on_click = listener([this] { spawn(choose_picture()).detach(); })});
}

}  // namespace

Task<std::optional<SavedSignature>> make_signature(WindowHandle window) {
  auto sheet = ui::open_sheet<SignatureSheet>(window);
  // Giving up returns before anything is stored, so the earlier signature remains the present one.
  if (!co_await sheet.answered()) co_return std::nullopt;
  auto signature = sheet->signature();
  // Stores a copy, as the signature is also returned. If it cannot be saved the user is told, but
  // still gets it for this run.
  if (signature && !store_signature(*signature, sheet->remembers()))
    ui::Notice::show(
        {.text = tr("signature.not_saved"), .tone = ui::Notice::Tone::Failure, .window = window});
  co_return signature;
}

}  // namespace pdf_editor::marks::signature
