#include "pdf_editor/workspace/connect_chip.h"

#include <cmath>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "shell/actions.h"
#include "shell/ai/session.h"
#include "ui/palette.h"
#include "ui/tip.h"
#include "ui_component/theme/theme.h"

namespace pdf_editor::workspace {

using namespace framework;

namespace {
constexpr float icon = 16, gap = 6, padding = 6, longest_label = 200;
}

std::optional<ConnectChip> ConnectChip::now() {
  const auto session = shell::ai::Session::global();
  if (!session || !session->is_on()) return std::nullopt;
  const ui::Palette& colors = ui::palette();
  if (const SharedString& client = session->working_client(); !client.empty())
    return ConnectChip{tr("connect.chip_working", {{"client", client}}), colors.info};
  const auto clients = session->clients();
  if (!clients.empty())
    return ConnectChip{tr("connect.chip_connected", {{"client", clients.front()}}), colors.success};
  return ConnectChip{tr("connect.chip_on"), colors.text_secondary};
}

float ConnectChip::width(Window& window) const {
  if (!with_label) return icon + 2 * padding;
  TextRun run = window.text_style().run(label.size());
  run.font.weight = 500;
  const float text = std::ceil(app().text_system().shape_line(label, 12, {&run, 1}).width());
  return icon + 2 * padding + gap + std::min(text, longest_label);
}

Element ConnectChip::render(Window& window) const {
  const auto& theme = ui_component::theme::Theme::global();
  auto chip =
      row()
          .id("ai-connect-chip")
          .no_shrink()
          .width(width(window))
          .height(28)
          .padding_x(padding)
          .gap(gap)
          .radius(6)
          .text(12, 16)
          .font_weight(500)
          .text_color(color)
          .hover(style().background(theme.hover()))
          .role(Role::Button)
          .label(label)
          .tooltip(ui::Tip{.title = tr("connect.chip_tip")})
          .on_press([](const PressEvent&, Window& it) { it.prevent_default(); })
          .on_click([](const ClickEvent&, Window& it) { it.dispatch(shell::AiConnectSettings{}); })
          .child(svg("icons/bot.svg").size(icon).no_shrink());
  if (with_label) chip.child(div().min_width(0).truncate().child(label));
  return chip;
}

}  // namespace pdf_editor::workspace
