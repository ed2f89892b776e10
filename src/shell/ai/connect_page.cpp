#include "shell/ai/connect_page.h"

#include <array>

#include "foundation/lanes.h"
#include "foundation/log.h"
#include "foundation/texts.h"
#include "foundation/time.h"
#include "framework/elements.h"
#include "framework/global.h"
#include "shell/ai/assistant_settings.h"
#include "shell/ai/session.h"
#include "shell/identity.h"
#include "ui/palette.h"
#include "ui_component/button.h"

namespace shell::ai {

using namespace framework;
using settings::Row;
using ui_component::button::Button;
using ui_component::button::Size;
using ui_component::button::Variant;
using Kind = AssistantStatus::Kind;

namespace {

constexpr size_t assistants = 2;
constexpr std::array<const char*, assistants> keys = {"claude", "codex"};
const std::array<SharedString, assistants> names = {"Claude Desktop", "Codex"};

/// What the page knows of the assistants' own settings, and what became of the last change.
class SetUp : public Model {
 public:
  static Entity<SetUp> global() {
    struct Store {
      Entity<SetUp> entity;
    };
    if (const auto* store = find_global<Store>()) return store->entity;
    auto made = make_entity<SetUp>();
    set_global(Store{made});
    return made;
  }

  const std::array<AssistantStatus, assistants>& states() const { return states_; }
  const SharedString& message() const { return message_; }
  bool has_copied() const { return has_copied_; }

  /// Looks again when the last look is some seconds old: others change these files, too.
  void look() {
    const Instant now = foundation::monotonic_now();
    if (looked_ && now - *looked_ < 3s) return;
    looked_ = now;
    looking_ = spawn(read());
  }
  void change(size_t assistant, bool adds) { spawn(write(assistant, adds)).detach(); }
  void copy() {
    framework::app().platform().write_clipboard(
        {.text = manual_settings(ServerEntry::of_this_program())});
    copying_ = spawn(say_copied());
  }

 private:
  Task<void> read() {
    auto states = co_await lanes.run(Lane::Blocking, [] {
      const ServerEntry entry = ServerEntry::of_this_program();
      return std::array{status_of(Assistant::ClaudeDesktop, entry),
                        status_of(Assistant::Codex, entry)};
    });
    if (states == states_) co_return;
    states_ = std::move(states);
    notify();
  }
  Task<void> write(size_t assistant, bool adds) {
    const auto done = co_await lanes.run(Lane::Blocking, [assistant, adds] {
      const auto which = static_cast<Assistant>(assistant);
      const ServerEntry entry = ServerEntry::of_this_program();
      return adds ? set_up(which, entry) : remove(which, entry);
    });
    const SharedString& name = names[assistant];
    if (!done) log_warn("shell::ai", "the settings of {} were not changed: {}", name, done.error());
    message_ = !done  ? tr("connect.not_changed", {{"assistant", name}})
               : adds ? tr("connect.done", {{"assistant", name}})
                      : tr("connect.removed", {{"assistant", name}});
    notify();
    looked_.reset();
    look();
  }
  Task<void> say_copied() {
    has_copied_ = true;
    notify();
    co_await sleep_for(3s);
    has_copied_ = false;
    notify();
  }

  std::array<AssistantStatus, assistants> states_;
  SharedString message_;
  bool has_copied_ = false;
  std::optional<Instant> looked_;
  Task<void> looking_, copying_;
};

// --- This session --------------------------------------------------------------------------------

Row status_row(const Session& session) {
  const ui::Palette& colors = ui::palette();
  Hsla color = colors.text_disabled;
  SharedString text = tr("connect.off");
  std::string clients;
  for (const SharedString& name : session.clients())
    clients += (clients.empty() ? "" : ", ") + name.str();
  if (!clients.empty()) {
    color = colors.success;
    text = tr("connect.connected", {{"clients", clients}});
  } else if (session.is_on()) {
    text = tr("connect.waiting");
  } else if (session.could_not_start()) {
    color = colors.danger;
    text = tr("connect.failed", {{"app", app().display_name}});
  }
  return {.control = row()
                         .id("ai-connect-status")
                         .gap(7)
                         .child(div().no_shrink().size(7).radius(4).background(color))
                         .child(div().flex().min_width(0).child(text))};
}

void add_session(std::vector<Row>& rows, const Session& session) {
  rows.push_back(settings::switch_row(
      "ai-connect-session", tr("connect.session"),
      tr("connect.session_help", {{"app", app().display_name}}), session.is_on(), [](bool on) {
        Session::global().update([&](Session& it) { on ? it.turn_on() : it.turn_off(); });
      }));
  rows.push_back(status_row(session));
  // This window may lie over the question.
  if (const SharedString client = session.asking_client(); !client.empty())
    rows.push_back(settings::button_row("ai-show-question", tr("ai.wants", {{"client", client}}),
                                        {}, tr("common.show"),
                                        [](Window&) { Session::global()->show_question(); }));
  if (session.is_on() && session.edits_allowed())
    rows.push_back(settings::button_row(
        "ai-ask-again", tr("connect.edits_allowed"), {}, tr("connect.ask_again"),
        [] { Session::global().update([](Session& it) { it.ask_every_time(); }); }));
}

// --- The assistants' settings --------------------------------------------------------------------

SharedString text_of(const AssistantStatus& status) {
  switch (status.kind) {
    case Kind::NotFound:
      return tr("connect.not_found");
    case Kind::NotSetUp:
      return tr("connect.not_set_up");
    case Kind::SetUp:
      return tr("connect.set_up");
    case Kind::SetUpElsewhere:
      return tr("connect.set_up_elsewhere", {{"app", app().display_name}});
    default:
      return tr("connect.unreadable");
  }
}

Element set_up_button(size_t assistant, SharedString label, bool adds) {
  return Button{.id = fmt::format("ai-setup-{}-{}", keys[assistant], adds),
                .label = std::move(label),
                .variant = adds ? Variant::Primary : Variant::Secondary,
                .size = Size::Small,
                .on_click = [assistant, adds](const ClickEvent&, Window&) {
                  SetUp::global().update([&](SetUp& it) { it.change(assistant, adds); });
                }};
}

Row assistant_row(size_t assistant, const AssistantStatus& status, bool may_add) {
  auto buttons = row().gap(8);
  if (status.kind == Kind::SetUp || status.kind == Kind::SetUpElsewhere)
    buttons.child(set_up_button(assistant, tr("connect.do_remove"), false));
  if (may_add && status.kind == Kind::SetUpElsewhere)
    buttons.child(set_up_button(assistant, tr("connect.do_update"), true));
  if (may_add && (status.kind == Kind::NotFound || status.kind == Kind::NotSetUp))
    buttons.child(set_up_button(assistant, tr("connect.do_set_up"), true));
  return {names[assistant], text_of(status), buttons};
}

Row temporary_place_row() {
  const ui::Palette& colors = ui::palette();
  return {
      .control =
          row()
              .id("ai-temporary-place")
              .padding(10)
              .gap(8)
              .radius(8)
              .background(colors.warning_tint)
              .text(12, 16)
              .align_items(Align::Start)
              .child(
                  svg("icons/triangle-alert.svg").size(14).no_shrink().text_color(colors.warning))
              .child(div().flex().min_width(0).child(
                  tr("connect.temporary", {{"app", app().display_name}})))};
}

void add_assistants(std::vector<Row>& rows) {
  const auto set_up = SetUp::global();
  set_up.update([](SetUp& it) { it.look(); });
  rows.push_back({.label = tr("connect.here"),
                  .help = tr("connect.here_help", {{"app", app().display_name}}),
                  .card = "",
                  .is_heading = true});
  const bool is_temporary = ServerEntry::of_this_program().is_temporary();
  if (is_temporary) rows.push_back(temporary_place_row());
  for (size_t i = 0; i < assistants; ++i)
    rows.push_back(assistant_row(i, set_up->states()[i], !is_temporary));
  if (!set_up->message().empty())
    rows.push_back({.control = div()
                                   .id("ai-setup-message")
                                   .text_color(ui::palette().text_secondary)
                                   .child(set_up->message())});
}

}  // namespace

std::vector<Row> connect_rows() {
  const auto session = Session::global();
  if (!session) return {};
  std::vector<Row> rows;
  add_session(rows, session.read());
  add_assistants(rows);
  // Said on the button: a line of its own would push it away from the pointer.
  const auto set_up = SetUp::global();
  Row others =
      settings::button_row("ai-copy-settings", tr("connect.others"), tr("connect.others_help"),
                           set_up->has_copied() ? tr("connect.copied") : tr("connect.copy"),
                           [] { SetUp::global().update([](SetUp& it) { it.copy(); }); });
  others.card = "";
  others.is_heading = true;
  rows.push_back(std::move(others));
  return rows;
}

}  // namespace shell::ai
