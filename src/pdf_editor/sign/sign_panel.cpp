/*
 * Draws the sign tool from its current state: the box over a page, what stands below the buttons,
 * and the panel itself. render() puts the panel together from top to bottom, and the add_ methods
 * append their parts to the container they are given. What lasts from one draw to the next are
 * members of SignTool, so a handler changes a member and calls notify() to have the panel drawn
 * again. Parts depend on one another: the form appears only with a certificate, and the password
 * field only with a user on an https server.
 */
#include "foundation/texts.h"
#include "pdf_editor/marks/signature/saved_signature.h"
#include "pdf_editor/sign/panel.h"
#include "pdf_editor/sign/sign_tool.h"
#include "pdf_engine/engine/boxes.h"
#include "platform/http.h"
#include "ui/palette.h"
#include "ui/panel_texts.h"
#include "ui/segmented.h"
#include "ui_component/button.h"
#include "ui_component/checkbox.h"
#include "ui_component/icon.h"
#include "ui_component/input/input.h"
#include "ui_component/progress.h"
#include "ui_component/theme/theme.h"

// How the sign tool looks: its panel, and the box on the page.

namespace pdf_editor::sign {

using namespace framework;
using ui_base::input::InputBaseState;
using ui_component::button::Button;
using ui_component::checkbox::Checkbox;
using ui_component::checkbox::checked;
using ui_component::input::Input;
using viewer::PagePlace;

namespace {

/// The provider of the public time stamp service that e-Szignó cards come with.
constexpr std::string_view microsec = "https://btsa.e-szigno.hu/tsa";

/// Fields, checkboxes and buttons stand where text stands.
Container fields() {
  return column().padding_x(8).gap(8).align_items(Align::Stretch);
}

}  // namespace

// Answers for the one page in `place`: no element at all for an invisible signature, and an empty
// layer where the visible one has no box.
Element SignTool::over_page(const PagePlace& place, Window&) {
  if (!visible_) return {};
  const ui::Palette& colors = ui::palette();
  std::optional<engine::Rect> box;
  // While a drag runs, it alone is drawn and the placed box is hidden. The drag knows its page by
  // index, which serves for one gesture; the placed box is matched by key, so that it does not
  // depend on the page's position. The corners are taken raw here: a drag of 10 by 10 shows at
  // that size, and only release() makes the standard box of it.
  if (drag_ && drag_->from.page == place.page)
    box = engine::box_between(drag_->from.at, drag_->to.at);
  else if (placed_ && !drag_ && placed_->page == place.key)
    box = placed_->box;
  auto layer = div().relative().fill();
  if (!box) return layer;
  return layer.child(place.area(*box)
                         .radius(3)
                         .border(1)
                         .border_color(colors.primary)
                         .background(colors.primary.with_alpha(0.05f)));
}

Element SignTool::below_buttons(Window&) const {
  // Progress takes the place of a problem text. sign_document() clears problem_ when the work
  // starts, and a failure sets it again through fail().
  if (is_signing_)
    return column()
        .padding_x(8)
        .gap(8)
        .align_items(Align::Stretch)
        .child(ui_component::progress::Progress{.id = "signing", .name = tr("sign.running")})
        .child(div().text(12, 16).text_color(ui::palette().text_muted).child(tr("sign.running")));
  return problem_.empty() ? Element() : Element(ui::panel::problem(problem_));
}

/// What was signed before, folded up: the form comes first.
void SignTool::add_list(Container& to) {
  const auto& reports = signatures_->reports();
  // Without reports the checking still runs, see SignatureList::render(). Neither then nor for a
  // document without signatures is there anything to unfold.
  if (!reports || reports->empty()) return;
  const SharedString title = tr("signatures.title");
  to.child(row()
               .id("signatures")
               .padding(6, 8)
               .gap(8)
               .radius(6)
               .role(Role::Button)
               .label(title)
               .expanded(shows_list_)
               .focusable()
               .focused(style().shadow(ui_component::focus_ring()))
               .hover(style().background(ui_component::theme::Theme::global().hover()))
               .child(signatures_->worst_icon())
               .child(div().flex().min_width(0).child(title))
               .child(div()
                          .text_color(ui::palette().text_muted)
                          .child(SharedString(std::to_string(reports->size()))))
               .child(ui_component::make_icon(shows_list_ ? "chevron-down" : "chevron-right"))
               .on_click(listener([this] {
                 shows_list_ = !shows_list_;
                 notify();
               })));
  // signatures_ lives on while folded up, since the row above still takes its count and its icon
  // from it.
  if (shows_list_) to.child(signatures_);
}

// Both fields may stay empty: can_apply() does not ask for them, and request() then leaves their
// lines out of the look.
void SignTool::add_details(Container& to) {
  to.child(section(tr("sign.details"))
               .child(fields()
                          .child(Input{.state = reason_, .placeholder = tr("sign.reason")})
                          .child(Input{.state = location_, .placeholder = tr("sign.location")})));
}

// How the signature appears on the page. An invisible one needs neither a box nor the handwriting,
// so those parts are left out, while placed_ and hand_ keep their values for a switch back.
void SignTool::add_place(Container& to) {
  using ui::components::segmented::SegmentedControl;
  auto group = section(tr("sign.on_page"));
  group.child(
      fields().child(SegmentedControl{.id = "sign-visible",
                                      .options = {{tr("sign.visible")}, {tr("sign.invisible")}},
                                      .selected = visible_ ? 0u : 1u,
                                      .full_width = true,
                                      .name = tr("sign.on_page"),
                                      .on_change = listener([this](size_t index) {
                                        visible_ = index == 0;
                                        notify();
                                      })}));
  if (!visible_) {
    to.child(group.child(ui::panel::note(tr("sign.invisible_about"))));
    return;
  }
  // place() counts pages from 0 and the reader from 1, so position 4 is shown as 5. It is also
  // empty when the page of the box is gone, and then the hint on placing comes back.
  if (const auto where = place())
    group.child(ui::panel::note(tr("sign.placed", {{"n", where->page + 1}})));
  else
    group.child(row()
                    .padding_x(8)
                    .gap(8)
                    .align_items(Align::Start)
                    .text(12, 16)
                    .child(ui_component::make_icon("square-dashed-mouse-pointer")
                               .text_color(ui::palette().primary_text))
                    .child(div().flex().min_width(0).child(tr("sign.place_it"))));
  // hand_ may still be true from last time when no signature is saved any more. The checkbox is
  // then not offered, and request() goes without the handwriting when nothing can be loaded.
  if (marks::signature::saved_signature_exists())
    group.child(fields().child(Checkbox{.id = "sign-hand",
                                        .state = checked(hand_),
                                        .label = tr("sign.hand"),
                                        .on_change = listener([this](bool on) {
                                          hand_ = on;
                                          notify();
                                        })}));
  to.child(group);
}

// The server's fields show only while the checkbox is ticked; unticking hides them without
// clearing them. The texts follow the rules of has_usable_server(): a user on a plain http address
// gets a problem instead of the note on passwords, and can_apply() stays false until one of the
// two is changed.
void SignTool::add_timestamp(Container& to) {
  auto group = section(tr("sign.timestamp"));
  auto list = fields();
  list.child(Checkbox{.id = "sign-timestamp",
                      .state = checked(timestamp_),
                      .label = tr("sign.add_timestamp"),
                      .on_change = listener([this](bool on) {
                        timestamp_ = on;
                        notify();
                      })});
  if (timestamp_) {
    list.child(
        Input{.state = server_, .placeholder = tr("sign.server"), .purpose = InputPurpose::Url});
    // An exact comparison after trimming: the same address with a slash added at its end still
    // counts as another one, and the button stays on offer.
    if (login_address() != microsec)
      list.child(row().child(Button{.id = "sign-tsa-microsec",
                                    .label = tr("sign.microsec"),
                                    .size = ui_component::button::Size::Small,
                                    .on_click = listener([this](const ClickEvent&, Window& window) {
                                      // Replaces whatever address was typed, then moves on to the
                                      // user's field as the next to fill in.
                                      server_.update(
                                          [](InputBaseState& it) { it.set_value(microsec); });
                                      window.focus(user_->focus_handle());
                                      notify();
                                    })}));
    list.child(Input{.state = user_, .placeholder = tr("sign.user")});
    // Without a user there is no login that a password could belong to, and over plain http it
    // would travel readable.
    if (!login().empty() && platform::is_https(login_address())) {
      list.child(Input{.state = password_,
                       .placeholder = tr("password.label"),
                       .mask_toggle = true,
                       .purpose = InputPurpose::Password});
      // saved_logins_ holds only names of the form "user@server", not the passwords. The hint and
      // the button give way once something is typed; the constructor's subscription to password_
      // sees to the redraw.
      const bool is_saved = std::ranges::find(saved_logins_, login()) != saved_logins_.end();
      if (is_saved && password_->value().empty())
        list.child(div()
                       .text(12, 16)
                       .text_color(ui::palette().text_muted)
                       .child(tr("sign.saved_password")))
            .child(row().child(Button{.id = "sign-tsa-forget",
                                      .label = tr("sign.forget_password"),
                                      .size = ui_component::button::Size::Small,
                                      .on_click = listener([this] { forget_password(); })}));
    }
  }
  group.child(list);
  if (timestamp_ && !login().empty())
    group.child(platform::is_https(login_address())
                    ? ui::panel::note(tr("sign.password_about"))
                    : ui::panel::problem(tr("sign.error.timestamp_login_in_clear")));
  to.child(group.child(ui::panel::note(tr("sign.timestamp_about"))));
}

Element SignTool::render(Window&) {
  auto panel = column().gap(20).align_items(Align::Stretch);
  add_list(panel);
  panel.child(ui::panel::note(tr("sign.introduction")));
  // can_apply() is false as long as this holds, so the reason and the way out stand above the
  // form.
  if (must_save())
    panel.child(column()
                    .gap(8)
                    .align_items(Align::Stretch)
                    .child(ui::panel::warning(tr("sign.save_first")))
                    .child(row().padding_x(8).child(
                        Button{.id = "sign-save",
                               .label = tr("menu.save"),
                               .size = ui_component::button::Size::Small,
                               .on_click = listener([this] { save_first(); })})));
  panel.child(keys_);
  // Without a certificate the panel ends with the key picker. The fields keep what they hold
  // meanwhile, as they are members and not part of what is drawn.
  if (!keys_->has_certificate()) return panel;
  add_details(panel);
  add_place(panel);
  add_timestamp(panel);
  return panel;
}

}  // namespace pdf_editor::sign
