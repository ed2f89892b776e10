#include "ui/gallery/gallery.h"

#include <unistd.h>

#include <algorithm>

#include "ui/brand.h"
#include "ui/palette.h"
#include "ui_component/icon.h"
#include "ui_component/init.h"
#include "ui_component/theme/theme.h"

namespace ui::gallery {

using namespace framework;
using ui_component::IconName;
using ui_component::make_icon;
namespace theme = ui_component::theme;

Page basics_page();
Page choice_sheet_page();
Page code_editor_page();
Page colors_page();
Page controls_page();
Page dialogs_page();
Page field_sheet_page();
Page icons_page();
Page inputs_page();
Page menus_page();
Page messages_page();
Page rich_text_page();
Page open_picker_page();
Page question_page();
Page motion_page();
Page pile_page();
Page sheets_page();
Page text_fields_page();
Page theme_page();

const std::vector<Page>& pages() {
  static const std::vector<Page> all = {
      basics_page(),  theme_page(),    controls_page(),    inputs_page(),       text_fields_page(),
      icons_page(),   menus_page(),    messages_page(),    rich_text_page(),    pile_page(),
      dialogs_page(), question_page(), sheets_page(),      choice_sheet_page(), field_sheet_page(),
      motion_page(),  colors_page(),   open_picker_page(), code_editor_page(),
  };
  return all;
}

const Page* find_page(std::string_view name) {
  auto found = std::ranges::find(pages(), name, &Page::name);
  return found == pages().end() ? nullptr : &*found;
}

std::function<Entity<View>(Window&)> show(std::function<Element(Window&)> render) {
  struct Showing : View {
    explicit Showing(std::function<Element(Window&)> make) : make(std::move(make)) {}
    Element render(Window& window) override { return make(window); }
    std::function<Element(Window&)> make;
  };
  return [render = std::move(render)](Window&) { return make_entity<Showing>(render); };
}

Container page() {
  return column().padding(24, 32).gap(28).background(theme::Theme::global().colors.background);
}

Container section(SharedString heading, Element content) {
  return column()
      .gap(10)
      .child(div()
                 .text(12, 16)
                 .font_weight(500)
                 .text_color(palette().text_muted)
                 .role(Role::Heading)
                 .child(heading))
      .child(content);
}

namespace {

/// Starts the gallery anew at another scale, which a running program cannot change.
void restart(float scale, const Page& page) {
  std::string factor = fmt::format("{}", scale), name(page.name);
  const char* mode = theme::Theme::global().is_dark() ? "--dark" : "--light";
  execl("/proc/self/exe", "kit-gallery", "--scale", factor.c_str(), "--page", name.c_str(), mode,
        nullptr);
}

class GalleryView final : public View {
 public:
  GalleryView(const Page& first, float scale) : scale_(scale), page_(&first) {}

  Element render(Window& window) override {
    if (!content_) content_ = page_->make(window);
    return column()
        .fill()
        .child(title_bar(window))
        .child(row()
                   .flex()
                   .min_height(0)
                   .align_items(Align::Stretch)
                   .child(page_list())
                   .child(div().id("page").flex().min_width(0).scroll_y().child(content_)));
  }

 private:
  Element choice(ElementId id, SharedString label, bool is_chosen, std::function<void()> choose) {
    const auto& colors = palette();
    return row()
        .id(std::move(id))
        .height(28)
        .padding_x(10)
        .radius(6)
        .background(is_chosen ? colors.control_active_background : transparent())
        .hover(style().background(colors.control_hover_background))
        .focusable()
        .focused(style().shadow({{.spread = 2, .color = colors.focus_ring_outer}}))
        .role(Role::Button)
        .label(label)
        .selected(is_chosen)
        .child(div().min_width(0).truncate().child(label))
        .on_click(std::move(choose));
  }

  Element page_list() {
    auto list = column()
                    .width(180)
                    .no_shrink()
                    .padding(8)
                    .gap(2)
                    .background(theme::Theme::global().colors.sidebar_background)
                    .border_right(1)
                    .border_color(theme::Theme::global().colors.sidebar_border);
    for (const Page& page : pages())
      list.child(choice(SharedString(page.name), SharedString::from_static(page.title),
                        &page == page_, listener([this, &page] {
                          page_ = &page;
                          content_ = {};
                          notify();
                        })));
    return list;
  }

  Element title_bar(Window& window) {
    using enum theme::AppearanceSetting;
    const auto& colors = theme::Theme::global().colors;
    auto mode = [&](SharedString label, theme::AppearanceSetting setting) {
      return choice(label, label, theme::appearance() == setting,
                    [setting] { theme::set_appearance(setting); });
    };
    auto scale = [&](SharedString label, float factor) {
      return choice(label, label, factor == scale_,
                    listener([this, factor] { restart(factor, *page_); }));
    };
    auto caption = [&](ElementId id, IconName icon, SharedString label, WindowArea area) {
      return row()
          .id(std::move(id))
          .size(40, 28)
          .center()
          .radius(6)
          .window_area(area)
          .hover(style().background(palette().control_hover_background))
          .role(Role::Button)
          .label(label)
          .child(make_icon(icon));
    };
    return row()
        .height(44)
        .no_shrink()
        .padding_x(8)
        .gap(2)
        .background(colors.title_bar_background)
        .border_bottom(1)
        .border_color(colors.title_bar_border)
        .window_area(WindowArea::Drag)
        .child(div().flex().padding_x(10).font_weight(600).child("Kit gallery"))
        .child(mode("System", FollowSystem))
        .child(mode("Light", Light))
        .child(mode("Dark", Dark))
        .child(div().width(16))
        .child(scale("Scale 1", 1))
        .child(scale("Scale 2", 2))
        .child(div().width(16))
        .child(caption("minimize", IconName::Minus, "Minimize", WindowArea::Minimize))
        .child(caption("maximize", window.is_maximized() ? IconName::Copy : IconName::Square,
                       "Maximize", WindowArea::Maximize))
        .child(caption("close", IconName::Close, "Close", WindowArea::Close));
  }

  float scale_;
  const Page* page_;
  Entity<View> content_;
};

}  // namespace

Entity<View> make_gallery(const Page& first, float scale) {
  return make_entity<GalleryView>(first, scale);
}

void init(bool dark) {
  ui_component::init();
  add_example_language();
  brand::install_themes("Kelvo PDF");
  theme::set_appearance(dark ? theme::AppearanceSetting::Dark : theme::AppearanceSetting::Light);
}

}  // namespace ui::gallery
