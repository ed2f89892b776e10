#include "pdf_editor/protect/protect_sheet.h"

#include <algorithm>

#include "foundation/texts.h"
#include "foundation/utf8.h"
#include "framework/elements.h"
#include "ui/field.h"
#include "ui/palette.h"
#include "ui/secret_input.h"
#include "ui_component/button.h"
#include "ui_component/checkbox.h"
#include "ui_component/input/input.h"
#include "ui_component/switch.h"

namespace pdf_editor::protect {

using namespace framework;
using security::ProtectionRequest;
using ui_base::input::InputEvent;
using ui_component::checkbox::Checkbox;

namespace {

constexpr size_t fewest_characters = 6;

/// As people count: an accented letter is one.
bool is_too_short(const std::string& password) {
  return foundation::count_characters(password) < fewest_characters;
}

}  // namespace

ProtectSheet::ProtectSheet(Document document)
    : document_(document),
      current_(ui::secret_input()),
      open_(ui::secret_input()),
      repeated_(ui::secret_input()),
      permissions_(ui::secret_input()) {
  // What the owner forbade is not allowed by a new password alone.
  const auto allows = [&](engine::Right right) { return document_.access_of_others.allows(right); };
  allowed_.allow_print = allows(engine::Right::Print);
  allowed_.allow_copy = allows(engine::Right::Copy);
  allowed_.allow_change = allows(engine::Right::Change);
  allowed_.allow_annotate = allows(engine::Right::Comment);
  restricts_ = !(allowed_.allow_print && allowed_.allow_copy && allowed_.allow_change &&
                 allowed_.allow_annotate);
  // What was wrong with the passwords need not be with these.
  for (const Text& field : {current_, open_, repeated_, permissions_})
    subscribe<InputEvent>(field, [this](const InputEvent& event) {
      if (event.kind != InputEvent::Kind::Change || !problem_) return;
      problem_.reset();
      notify();
    });
}

// --- What the user wants -------------------------------------------------------------------------

std::optional<ProtectSheet::Problem> ProtectSheet::find_problem() const {
  if (document_.is_restricted && current_->value().empty())
    return Problem{current_, tr("protect.wrong")};
  if (removes_) return std::nullopt;
  const SharedString too_short = tr("protect.too_short", {{"n", fewest_characters}});
  if (is_too_short(open_->value())) return Problem{open_, too_short};
  if (repeated_->value() != open_->value()) return Problem{repeated_, tr("protect.mismatch")};
  if (!restricts_) return std::nullopt;
  if (is_too_short(permissions_->value())) return Problem{permissions_, too_short};
  if (permissions_->value() == open_->value()) return Problem{permissions_, tr("protect.same")};
  return std::nullopt;
}

bool ProtectSheet::check() {
  problem_ = find_problem();
  notify();
  return !problem_;
}

void ProtectSheet::refuse_current_password() {
  problem_ = Problem{current_, tr("protect.wrong")};
  notify();
}

std::optional<ProtectionRequest> ProtectSheet::protection() const {
  if (removes_) return std::nullopt;
  ProtectionRequest request = allowed_;
  request.user_password = open_->value();
  if (restricts_) request.owner_password = permissions_->value();
  return request;
}

std::optional<std::string> ProtectSheet::current_password() const {
  return document_.is_restricted ? std::optional(current_->value()) : std::nullopt;
}

// --- How it looks --------------------------------------------------------------------------------

SharedString ProtectSheet::title() const {
  return document_.is_protected ? tr("tool.protect") : tr("protect.title");
}
SharedString ProtectSheet::detail() const {
  return document_.is_protected ? SharedString() : tr("protect.about");
}
SharedString ProtectSheet::button() const {
  return document_.is_protected ? tr("protect.save_new") : tr("protect.save");
}

FocusHandle ProtectSheet::first_focus() const {
  const Text& first = problem_ ? problem_->field : document_.is_restricted ? current_ : open_;
  return first->focus_handle();
}

Element ProtectSheet::field(const Text& state, SharedString label, SharedString hint) const {
  const bool is_wrong = problem_ && problem_->field == state;
  return ui::Field{.label = label,
                   .control = ui_component::input::Input{.state = state,
                                                         .name = label,
                                                         .mask_toggle = true,
                                                         .purpose = InputPurpose::Password},
                   .hint = std::move(hint),
                   .error = is_wrong ? problem_->text : SharedString()};
}

/// The button is not at the end with the others: in some languages they need the whole line.
Element ProtectSheet::present_password() {
  const ui::Palette& colors = ui::palette();
  return row()
      .padding(8)
      .gap(8)
      .radius(8)
      .border(1)
      .border_color(colors.line)
      .child(svg("icons/lock-keyhole.svg").size(16).no_shrink())
      .child(div().flex().min_width(0).child(tr("protect.is_protected")))
      .child(ui_component::button::Button{.id = "protect-remove",
                                          .label = tr("protect.remove"),
                                          .size = ui_component::button::Size::Small,
                                          .disabled = is_working(),
                                          .on_click = [sheet = weak(this), answer = answer()] {
                                            sheet.update(
                                                [](ProtectSheet& it) { it.removes_ = true; });
                                            answer();
                                          }});
}

void ProtectSheet::set_restricted(bool restricted, Window& window) {
  restricts_ = restricted;
  if (restricted) window.focus(permissions_->focus_handle());
  notify();
}

Element ProtectSheet::restrictions() {
  auto fields = column().gap(12);
  if (restricts_) fields.child(div().height(1).margin(4, -16).background(ui::palette().separator));
  fields.child(
      row()
          .gap(16)
          .child(div().flex().min_width(0).child(tr("protect.restrict")))
          .child(ui_component::switches::Switch{
              .id = "protect-restrict",
              .checked = restricts_,
              .name = tr("protect.restrict"),
              .on_change = listener([this](bool on, Window& it) { set_restricted(on, it); })}));
  if (!restricts_) return fields;
  fields.child(field(permissions_, tr("protect.permissions"), tr("protect.permissions_note")));
  const auto right = [&](ElementId id, SharedString label, bool ProtectionRequest::*allows) {
    return Checkbox{.id = std::move(id),
                    .state = ui_component::checkbox::checked(allowed_.*allows),
                    .label = std::move(label),
                    .on_change = listener([this, allows](bool on) {
                      allowed_.*allows = on;
                      notify();
                    })};
  };
  return fields.child(
      column()
          .gap(8)
          .child(right("allow-print", tr("protect.allow_print"), &ProtectionRequest::allow_print))
          .child(right("allow-copy", tr("protect.allow_copy"), &ProtectionRequest::allow_copy))
          .child(
              right("allow-change", tr("protect.allow_change"), &ProtectionRequest::allow_change))
          .child(right("allow-annotate", tr("protect.allow_annotate"),
                       &ProtectionRequest::allow_annotate)));
}

Element ProtectSheet::render(Window&) {
  auto fields = column().id("protect-fields").gap(12);
  if (document_.is_protected) fields.child(present_password());
  if (document_.is_signed) fields.child(ui::WarningLine{tr("protect.signed")});
  if (document_.is_restricted)
    fields.child(field(current_, tr("protect.current"), tr("protect.current_note")));
  return fields.child(field(open_, tr("protect.open")))
      .child(field(repeated_, tr("protect.repeat")))
      .child(restrictions())
      .child(row()
                 .gap(6)
                 .text(12, 16)
                 .text_color(ui::palette().text_muted)
                 .child(svg("icons/lock-keyhole.svg").size(14).no_shrink())
                 .child(div().min_width(0).child(tr("protect.footnote"))));
}

}  // namespace pdf_editor::protect
