#include "pdf_editor/workspace/start_page.h"

#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/window.h"
#include "pdf_editor/actions/actions.h"
#include "platform/folders.h"
#include "shell/identity.h"
#include "ui/logo.h"
#include "ui/palette.h"
#include "ui_component/button.h"
#include "ui_component/theme/theme.h"

namespace pdf_editor::workspace {

using namespace framework;
namespace pdf = ::pdf;  // the commands, not the file format
namespace fs = std::filesystem;

namespace {

/// "~/Documents" rather than "/home/anna/Documents".
SharedString folder_text(const fs::path& file) {
  fs::path folder = file.parent_path(), home = platform::home_folder();
  fs::path inside = folder.lexically_relative(home);
  if (inside.empty() || *inside.begin() == "..") return SharedString(folder.string());
  return SharedString(inside == "." ? "~" : ("~" / inside).string());
}

constexpr float kCardWidth = 201, kPictureHeight = 127, kGap = 16, kMargin = 24;

/// The top of the page; a low one is cut at its sides.
Element page_picture(const ImagePtr& picture) {
  float scale =
      std::max(kCardWidth / picture->size().width, kPictureHeight / picture->size().height);
  float width = picture->size().width * scale;
  return framework::picture(picture)
      .absolute()
      .top(0)
      .left((kCardWidth - width) / 2)
      .width(width)
      .height(picture->size().height * scale)
      .fit(Fit::Stretch);
}

Element preview(const previews::Preview& preview) {
  using State = previews::Preview::State;
  auto box = div()
                 .relative()
                 .width(kCardWidth)
                 .height(kPictureHeight)
                 .radius(8)
                 .clip()
                 .background(ui::palette().card);
  if (preview.state == State::Ready) return box.child(page_picture(preview.picture));
  if (preview.state == State::Pending) return box;
  SharedString icon = "icons/file-text.svg";
  if (preview.state == State::Protected) icon = "icons/lock.svg";
  return box.child(row().absolute().inset(0).center().child(
      svg(icon).size(24).text_color(ui::palette().text_muted)));
}

Element recent_card(size_t index, const fs::path& file, const previews::Preview& shown) {
  SharedString name(file.filename().string());
  BoxShadow ring{.spread = 1, .color = ui::palette().card_ring};
  return column()
      .id({"recent", index})
      .width(kCardWidth)
      .role(Role::Button)
      .label(name)
      .focusable()
      .radius(8)
      .focused(style().shadow(ui_component::button::focus_ring()))
      .hover(style().opacity(0.8f))
      .on_click(
          [index](const ClickEvent&, Window& window) { window.dispatch(pdf::OpenRecent{index}); })
      .child(div().radius(8).shadow({ring}).child(preview(shown)))
      .child(div().truncate().margin_top(8).child(name))
      .child(div()
                 .truncate()
                 .text(12, 16)
                 .text_color(ui::palette().text_muted)
                 .child(folder_text(file)));
}

}  // namespace

Element StartPage::render(Window& window) const {
  using ui_component::button::Button;
  auto page = column()
                  .id("start")
                  .fill()
                  .scroll_y()
                  .align_items(Align::Center)
                  .padding(72, kMargin)
                  .gap(16)
                  .child(ui::logo::BrandLogo{56})
                  .child(div()
                             .text(22, 28)
                             .font_weight(600)
                             .role(Role::Heading)
                             .child(SharedString(shell::app().display_name)))
                  .child(div().text_color(ui::palette().text_muted).child(tr("start.hint")))
                  .child(Button{.id = "open",
                                .label = tr("menu.open"),
                                .variant = ui_component::button::Variant::Primary,
                                .on_click = [](const ClickEvent&, Window& window) {
                                  window.dispatch(pdf::Open{});
                                }});
  if (recent.empty()) return page;

  float room = window.viewport_size().width - 2 * kMargin + kGap;
  auto fitting = static_cast<size_t>(std::clamp(room / (kCardWidth + kGap), 1.f, 4.f));
  auto columns = static_cast<float>(std::min(fitting, recent.size()));
  auto cards = row().wrap().gap(kGap).align_items(Align::Start);
  for (size_t i = 0; i < recent.size(); ++i)
    cards.child(recent_card(i, recent[i], previews->preview(recent[i])));
  return page.child(
      column()
          .width(columns * (kCardWidth + kGap) - kGap)
          .margin_top(24)
          .gap(12)
          .child(div().text(14, 20).font_weight(600).role(Role::Heading).child(tr("start.recent")))
          .child(cards));
}

}  // namespace pdf_editor::workspace
