#pragma once

#include <memory>
#include <optional>

#include "foundation/shared_string.h"
#include "foundation/time.h"
#include "framework/color.h"
#include "framework/style.h"

namespace ui_base::theme {

struct HighlightThemeStyle;  // highlight_theme.h

enum class ScrollbarShow : uint8_t {
  WhileScrolling,  ///< appears when the area moves, and fades
  OnHover,         ///< also when the pointer is over the area
  Always,
};

/// What the unstyled primitives need to know of the look. The ready-made views' theme fills it; see
/// ui_component/theme/theme.h for theirs.
struct Theme {
  static const Theme& current();

  bool is_dark = false;
  SharedString font_family = ".SystemUIFont";
  SharedString mono_font_family = "monospace";
  float font_size = 13;
  float mono_font_size = 13;
  float radius = 6;

  framework::Hsla background = framework::white();
  framework::Hsla foreground = framework::black();
  framework::Hsla muted_foreground = framework::black(0.55f);
  framework::Hsla border = framework::black(0.12f);
  framework::Hsla selection = framework::hsla(0.6f, 1, 0.6f, 0.3f);
  framework::Hsla caret = framework::black();
  framework::Hsla match = framework::rgb(0xffc533).with_alpha(0.4f);  ///< behind what was found
  framework::Hsla misspelling = framework::rgb(0xc4231b);
  framework::Hsla link = framework::black();
  framework::Hsla focus_ring = framework::black(0.5f);
  std::shared_ptr<const HighlightThemeStyle> highlight;  ///< of source text; may be missing

  framework::Fill scrollbar_track;
  framework::Hsla scrollbar_border;
  framework::Fill scrollbar_thumb = framework::black(0.4f);
  framework::Fill scrollbar_thumb_hover = framework::black(0.55f);
  std::optional<float> scrollbar_size;  ///< across its axis
  ScrollbarShow scrollbar_show = ScrollbarShow::WhileScrolling;
  Duration scrollbar_hide_delay = 2s;
  Duration scrollbar_fade = 200ms;

  Duration caret_blink_interval = 500ms;  ///< zero: the caret does not blink
  std::optional<Duration> caret_blink_limit;
};

}  // namespace ui_base::theme
