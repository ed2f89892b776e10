/*
 * Puts a question in a dialog and gives back the index of the chosen button as a task. `ask` makes
 * a channel, hands the sending end to an `Answer` that the dialog holds, and spawns a task that
 * waits at the other end. A click or Enter records an index and closes the layer; the index is
 * sent when the `Answer` is destroyed, so a dismissal takes the same road as a click. `build`
 * describes the dialog anew from the shared `Question`, which holds what must outlast a frame.
 */
#include "foundation/channel.h"
#include "ui_component/button.h"
#include "ui_component/dialog/dialog.h"
#include "ui_component/theme/theme.h"

namespace ui_component::dialog {

using namespace framework;

namespace {

using Kind = PromptOptions::Button::Kind;

/// Sent when the dialog lets go of it.
struct Answer {
  Sender<size_t> to;
  // Starts as the index of the Cancel button, so a dismissal that goes past `choose` still answers
  // with it. Empty means that nothing is sent.
  std::optional<size_t> button;
  ~Answer() {
    if (button) to.send(*button);
  }
};

struct Question {
  PromptOptions options;
  std::vector<FocusHandle> buttons;
  // Weak, because the handlers of the buttons hold the question too: a strong pointer would put
  // off the sending until the last of them is gone.
  std::weak_ptr<Answer> answer;
  uint64_t layer = 0;

  void choose(size_t button, Window& window) const {
    // The index has to be recorded before the layer closes, since closing lets go of the `Answer`
    // and so sends it.
    if (auto it = answer.lock()) it->button = button;
    root::WindowState::of(window).update(
        [&](root::WindowState& state) { state.close_layer(layer, window); });
  }
  std::optional<size_t> find(Kind kind) const {
    for (size_t i = 0; i < options.buttons.size(); ++i)
      if (options.buttons[i].kind == kind) return i;
    return std::nullopt;
  }
  /// With the arrow keys, as in the questions of the system: who goes from "Save" to "Don't save"
  /// must not save with Enter.
  bool move_focus(const KeyStroke& stroke, Window& window) const {
    const bool back = stroke.key == "left" || stroke.key == "up";
    if (stroke.modifiers.any() || (!back && stroke.key != "right" && stroke.key != "down"))
      return false;
    for (size_t i = 0; i < buttons.size(); ++i) {
      if (!buttons[i].is_focused(window)) continue;
      // Stops at both ends instead of going round: of three buttons, "right" on 2 stays on 2, and
      // "left" on 0 gives max(0, 1) - 1 = 0, without going below zero in an unsigned type.
      window.focus(
          buttons[back ? std::max<size_t>(i, 1) - 1 : std::min(i + 1, buttons.size() - 1)]);
      return true;
    }
    return false;
  }
  /// What Enter answers. A question without a default button is one where nothing may happen by it.
  std::optional<size_t> for_enter() const {
    const auto wanted = find(Kind::Default);
    return wanted ? wanted : find(Kind::Cancel);
  }
};

/// Whether the buttons have room beside one another.
bool fit_in_a_row(const std::vector<PromptOptions::Button>& buttons, float room, Window& window) {
  constexpr float around_label = 24, gap = 8;
  TextStyle look = window.text_style();
  look.font.weight = 500;
  // Begins one gap short, as n buttons have n - 1 gaps: labels of 40 and 60 px give -8 + 72 + 92 =
  // 156.
  float width = -gap;
  for (const auto& button : buttons) {
    const TextRun run = look.run(button.label.size());
    const auto line = app().text_system().shape_line(SharedString(button.label), 13, {&run, 1});
    width += line.width() + around_label + gap;
  }
  return width <= room;
}

void build(const std::shared_ptr<Question>& question, Dialog& dialog, Window& window) {
  const PromptOptions& options = question->options;
  dialog.title = SharedString(options.message);
  dialog.description = SharedString(options.detail);
  dialog.role = Role::Alert;
  dialog.closes_on_outside_press = false;
  if (!options.detail.empty())
    dialog.content = div()
                         .text_color(theme::Theme::global().colors.muted_foreground)
                         .child(SharedString(options.detail));

  // The width inside the padding: in a window 400 px wide, min(448, 368) - 32 = 336.
  const float room = std::min(dialog.width, window.viewport_size().width - 32) - 2 * dialog.padding;
  const bool in_a_row = fit_in_a_row(options.buttons, room, window);
  std::vector<Element> buttons;
  for (size_t i = 0; i < options.buttons.size(); ++i) {
    bool is_default = options.buttons[i].kind == Kind::Default;
    bool destroys = is_default && options.level == PromptOptions::Level::Critical;
    buttons.push_back(button::Button{
        .id = {"answer", i},
        .label = SharedString(options.buttons[i].label),
        .variant = destroys     ? button::Variant::Danger
                   : is_default ? button::Variant::Primary
                                : button::Variant::Secondary,
        .full_width = !in_a_row,
        .focus = question->buttons[i],
        .on_click = [question, i](const ClickEvent&, Window& it) { question->choose(i, it); }});
  }
  // Else one above another: two in one line and one below it look like different things.
  const Element all = in_a_row ? button_row(std::move(buttons))
                               : Element(column().gap(8).children(std::move(buttons)));
  dialog.footer = div()
                      .on_key_down([question](const KeyDownEvent& event, Window& at) {
                        if (question->move_focus(event.stroke, at)) at.stop_propagation();
                      })
                      .child(all);

  // Enter without a focused button.
  dialog.allow_confirm = [question](Window& it) {
    // The result is false in both cases: `choose` closes the layer itself, and without an answer
    // for Enter the dialog stays.
    if (auto button = question->for_enter()) question->choose(*button, it);
    return false;
  };
}

Task<std::optional<size_t>> receive(Receiver<size_t> answer) {
  co_return co_await answer.receive();
}

}  // namespace

Task<std::optional<size_t>> ask(PromptOptions options, Window& window) {
  auto [sender, receiver] = channel<size_t>();
  auto question = std::make_shared<Question>(Question{.options = std::move(options)});
  auto answer = std::make_shared<Answer>(std::move(sender), question->find(Kind::Cancel));
  question->answer = answer;
  // Made once here and not in `build`, which runs in every frame: new handles there would lose the
  // focus. Their order is that of the options.
  for (size_t i = 0; i < question->options.buttons.size(); ++i)
    question->buttons.push_back(FocusHandle::create().tab_stop(true));
  question->layer =
      open_dialog([question](Dialog& dialog, Window& at) { build(question, dialog, at); }, window,
                  std::move(answer));
  if (auto button = question->for_enter()) window.focus(question->buttons[*button]);
  return app().spawn(receive(std::move(receiver)));
}

Task<std::optional<size_t>> ask(PromptOptions question, WindowHandle window) {
  Task<std::optional<size_t>> answer;
  if (!window.update([&](Window& it) { answer = ask(std::move(question), it); }))
    co_return std::nullopt;
  co_return co_await std::move(answer);
}

}  // namespace ui_component::dialog
