/*
 * Draws the picker from its present state: a switch for the source, then the part that belongs to
 * the chosen source. Nothing is cached between redraws; each part looks at the listing state, the
 * choice and the problem text and picks what to show. Presses go back into the picker, either by
 * starting a search or dialog, or by storing a choice together with its fingerprint and announcing
 * it. Certificates from the computer and from cards share one kind of row, which can be pressed
 * only when the certificate can sign now.
 */
#include "foundation/texts.h"
#include "pdf_editor/sign/key_picker.h"
#include "pdf_editor/sign/panel.h"
#include "ui/icon_button.h"
#include "ui/palette.h"
#include "ui/panel_texts.h"
#include "ui/segmented.h"
#include "ui_component/button.h"
#include "ui_component/icon.h"
#include "ui_component/input/input.h"
#include "ui_component/theme/theme.h"

namespace pdf_editor::sign {

using namespace framework;
using certstore::Certificate;
using certstore::CertificateSummary;
using ui_component::button::Button;
using ui_component::input::Input;

namespace {

/// Why a certificate cannot sign now; empty when it can.
SharedString status_of(const Certificate& certificate, const CertificateSummary& summary) {
  // These tests must agree with `is_usable`: the rows here are enabled by this text, while the
  // picker accepts a choice by that function. If they differed, a row could be pressed and still
  // not count as chosen. Lasting reasons come before dates, so an expired certificate of the wrong
  // kind is reported as the wrong kind.
  const auto now =
      std::chrono::floor<std::chrono::seconds>(foundation::wall_now()).time_since_epoch().count();
  if (certificate.key().kind == certstore::KeyKind::Unsupported) return tr("sign.wrong_key");
  if (!summary.signing_usage || !summary.document_usage) return tr("sign.wrong_use");
  if (summary.not_after < now) return tr("sign.expired", {{"date", date_text(summary.not_after)}});
  if (now < summary.not_before)
    return tr("sign.valid_from", {{"date", date_text(summary.not_before)}});
  return {};
}

/// One certificate of a list; a press chooses it.
Element certificate_row(ElementId id, const Certificate& certificate, bool is_selected,
                        std::function<void()> choose) {
  const ui::Palette& colors = ui::palette();
  const auto summary = CertificateSummary::of(certificate);
  const SharedString status = status_of(certificate, summary);
  // The status text is also the switch: empty means the row shows its end date and can be pressed,
  // anything else is shown as the warning in place of that date.
  const bool works = status.empty();
  auto details =
      column()
          .align_items(Align::Stretch)
          .text(12, 16)
          .text_color(colors.text_muted)
          .child(div().child(tr("sign.issued_by", {{"issuer", summary.issuer_name}})))
          .child(works ? Element(div().child(
                             tr("sign.valid_until", {{"date", date_text(summary.not_after)}})))
                       : Element(row()
                                     .gap(4)
                                     .text_color(colors.warning)
                                     .child(ui_component::make_icon("circle-alert").size(12))
                                     .child(status)));
  // The row acts as a radio button for assistive tools, with the subject name as its label,
  // because its visible text is spread over several children.
  auto line = row()
                  .id(std::move(id))
                  .padding(8)
                  .gap(8)
                  .align_items(Align::Start)
                  .role(Role::RadioButton)
                  .label(summary.subject_name)
                  .toggled(is_selected ? Toggled::On : Toggled::Off)
                  .disabled(!works)
                  .child(column()
                             .flex()
                             .min_width(0)
                             .align_items(Align::Stretch)
                             .child(div()
                                        .font_weight(500)
                                        .text_color(works ? colors.text : colors.text_muted)
                                        .child(summary.subject_name))
                             .child(details));
  if (is_selected)
    line.background(colors.selected_row)
        .child(ui_component::make_icon("check").text_color(colors.primary_text));
  // A row that cannot sign gets no focus and no press handler, so `choose` is never called for it.
  // The handlers that callers pass in store the certificate without testing it again.
  if (!works) return line;
  return line.focusable()
      .focused(style().shadow(ui_component::focus_ring()))
      .hover(style().background(is_selected ? colors.selected_row
                                            : ui_component::theme::Theme::global().hover()))
      .on_click([choose = std::move(choose)] { choose(); });
}

Element wide_button(ElementId id, SharedString label,
                    ui_component::Handler<const ClickEvent&, Window&> press) {
  return Button{.id = std::move(id),
                .label = std::move(label),
                .full_width = true,
                .on_click = std::move(press)};
}

/// Text fields and buttons stand where text stands.
Container inset(Element element) {
  return column().padding_x(8).align_items(Align::Stretch).child(std::move(element));
}

}  // namespace

Element KeyPicker::refresh_button() {
  using CardState = Listing<TokenKeys>::State;
  const bool is_card = source_ == KeySource::Card;
  // A file has nothing to search again. Cards that were never searched have their own wide button
  // further down, so a second one here would do the same. In both cases the title stands without a
  // button.
  if (source_ == KeySource::File || (is_card && cards_.state == CardState::NotLoaded)) return {};
  return ui::widgets::IconButton{
      .id = "sign-refresh",
      .icon = "icons/refresh-cw.svg",
      .tip = ui::Tip{tr("sign.refresh")},
      .width = 24,
      .height = 20,
      .on_click = listener([this, is_card] { is_card ? list_cards() : list_computer(); })};
}

void KeyPicker::add_computer(Container& to) {
  using State = Listing<Certificate>::State;
  if (computer_.state == State::Failed) to.child(ui::panel::problem(computer_.problem));
  // `NotLoaded` looks like a running search, because this source starts its listing as soon as it
  // becomes active and has no button for it.
  if (computer_.state == State::Loading || computer_.state == State::NotLoaded)
    to.child(busy(tr("sign.looking")));
  if (computer_.state != State::Loaded) return;
  // Reached only after a search that worked, so an empty list means that no certificate was found,
  // not that reading failed.
  if (computer_.items.empty()) {
    to.child(ui::panel::note(tr("sign.computer_none")));
    return;
  }
  auto list = card().role(Role::Group).label(tr("sign.certificate"));
  for (size_t i = 0; i < computer_.items.size(); ++i) {
    const Certificate& certificate = computer_.items[i];
    // A line goes before each row except the first: three certificates get two lines, and none
    // hangs at an edge.
    if (i) list.child(div().height(1).no_shrink().background(ui::palette().line));
    // With no choice the optional is empty and equals no certificate, so no row is selected.
    list.child(certificate_row({"sign-cert", i}, certificate, computer_choice_ == certificate,
                               listener([this, certificate] {
                                 // The handler holds its own copy of the certificate, since a
                                 // refresh can replace the list while the row is still on screen.
                                 // Choice and fingerprint are both set before `changed()`, so
                                 // listeners see them agree.
                                 computer_choice_ = certificate;
                                 remembered_ = certificate.fingerprint();
                                 changed();
                               })));
  }
  to.child(list).child(ui::panel::note(tr("sign.computer_about")));
}

void KeyPicker::add_tokens(Container& to) {
  using State = Listing<TokenKeys>::State;
  switch (cards_.state) {
    case State::NotLoaded:
      // Asking for cards is left to the user: the search starts with this press, not with the
      // switch to this source.
      to.child(inset(wide_button("sign-token-list", tr("sign.show_cards"),
                                 listener([this] { list_cards(); }))));
      return;
    case State::Loading:
      to.child(busy(tr("sign.looking")));
      return;
    case State::Failed:
      to.child(ui::panel::problem(cards_.problem));
      return;
    case State::Loaded:
      break;
  }
  // No return is needed: the loop below has nothing to go through then.
  if (cards_.items.empty()) to.child(ui::panel::note(tr("sign.no_card")));
  // Counts on across all tokens, because the row ids share one name. Two cards with two
  // certificates each give 0, 1, 2, 3; starting again per card would use 0 and 1 twice.
  size_t number = 0;
  for (const TokenKeys& token : cards_.items) {
    to.child(row()
                 .padding_x(8)
                 .gap(6)
                 .text(12, 16)
                 .text_color(ui::palette().text_secondary)
                 .child(ui_component::make_icon("credit-card").size(14))
                 .child(div().min_width(0).truncate().child(SharedString(token.label))));
    // A card without certificates still shows its name, so the user can tell that it was found but
    // holds nothing to choose.
    if (token.keys.empty()) {
      to.child(ui::panel::note(tr("sign.empty_card")));
      continue;
    }
    auto list = card().role(Role::Group).label(SharedString(token.label));
    for (const Certificate& certificate : token.keys) {
      const bool is_selected = card_choice_ && card_choice_->certificate == certificate;
      list.child(certificate_row({"sign-token-cert", number++}, certificate, is_selected,
                                 listener([this, token, certificate] {
                                   // The token is stored along with the certificate: opening the
                                   // key needs both, and the token also tells whether a PIN must
                                   // be typed here.
                                   card_choice_ = CardChoice{token, certificate};
                                   remembered_ = certificate.fingerprint();
                                   changed();
                                 })));
    }
    to.child(list);
  }
}

void KeyPicker::add_cards(Container& to) {
  // Detached, because no field keeps this task. The handler serves both layouts below; their
  // buttons can share an id since one call draws just one of them.
  const auto choose = listener([this] { spawn(choose_module()).detach(); });
  // Without a module no card can be searched, so the choice of one comes first: a button for each
  // installed module, then one for picking a file. Choosing either sets the module and starts the
  // search.
  if (module_.empty()) {
    auto buttons = column().padding_x(8).gap(8).align_items(Align::Stretch);
    for (size_t i = 0; i < modules_.size(); ++i)
      buttons.child(wide_button({"sign-module", i},
                                tr("sign.use_module", {{"name", modules_[i].name}}),
                                listener([this, path = modules_[i].path] { set_module(path); })));
    to.child(buttons.child(wide_button("sign-choose-module", tr("sign.choose_module"), choose)))
        .child(ui::panel::note(tr("sign.module_about")));
    return;
  }
  to.child(row()
               .padding_left(8)
               .gap(8)
               .child(div().flex().min_width(0).truncate().child(module_name()))
               .child(Button{.id = "sign-choose-module",
                             .label = tr("sign.other_module"),
                             .variant = ui_component::button::Variant::Ghost,
                             .size = ui_component::button::Size::Small,
                             .on_click = choose}));
  add_tokens(to);
  // The PIN part waits for a certificate, as the token it lies on decides whether a PIN is typed
  // here or on the reader.
  if (!card_choice_) return;
  if (card_choice_->token.pin_pad) {
    to.child(ui::panel::note(tr("sign.pin_pad")));
    return;
  }
  // This is the same field that `is_ready()` looks at and `take_key()` empties, so the user has to
  // type the PIN again for another signature.
  to.child(inset(Input{.state = pin_,
                       .placeholder = tr("sign.pin"),
                       .mask_toggle = true,
                       .purpose = InputPurpose::Password}))
      .child(ui::panel::note(tr("sign.pin_about")));
}

void KeyPicker::add_file(Container& to) {
  const auto choose = listener([this] { spawn(choose_file()).detach(); });
  // No file yet: one button and a note. Once a file is chosen, the same handler moves to the small
  // folder button beside its name.
  if (file_.empty()) {
    to.child(inset(wide_button("sign-choose-certificate", tr("sign.choose_certificate"), choose)))
        .child(ui::panel::note(tr("sign.file_about")));
    return;
  }
  to.child(card().child(row()
                            .padding(2, 2)
                            .padding_left(8)
                            .gap(8)
                            .child(ui_component::make_icon("file-key"))
                            .child(div().flex().min_width(0).truncate().child(
                                SharedString(file_.filename().string())))
                            .child(ui::widgets::IconButton{.id = "sign-other-certificate",
                                                           .icon = "icons/folder-open.svg",
                                                           .tip = ui::Tip{tr("sign.other_file")},
                                                           .on_click = choose})));
  // The password row is there only while the file is locked. After it opens, its details take that
  // place, and choosing a file again brings the row back.
  if (!file_key_) {
    // Field and button both follow `opening_file_`, the flag that makes `unlock_file()` ignore
    // further calls, so the user sees why a press would do nothing.
    to.child(row()
                 .padding_x(8)
                 .gap(8)
                 .child(div().flex().min_width(0).child(Input{.state = file_password_,
                                                              .placeholder = tr("password.label"),
                                                              .name = tr("sign.file_password"),
                                                              .mask_toggle = true,
                                                              .is_loading = opening_file_,
                                                              .purpose = InputPurpose::Password}))
                 .child(Button{.id = "sign-unlock",
                               .label = tr("sign.unlock"),
                               .disabled = opening_file_,
                               .on_click = listener([this] { unlock_file(); })}));
  } else {
    const CertificateSummary& summary = file_key_->summary;
    to.child(
        column()
            .padding_x(8)
            .align_items(Align::Stretch)
            .child(div().font_weight(500).child(SharedString(summary.subject_name)))
            .child(div()
                       .text(12, 16)
                       .text_color(ui::palette().text_muted)
                       .child(tr("sign.issued_by", {{"issuer", summary.issuer_name}})))
            .child(div()
                       .text(12, 16)
                       .text_color(ui::palette().text_muted)
                       .child(tr("sign.valid_between", {{"from", date_text(summary.not_before)},
                                                        {"to", date_text(summary.not_after)}}))));
    // This only informs; it does not keep the key from being used.
    if (summary.self_issued) to.child(ui::panel::warning(tr("sign.self_signed")));
  }
  // Stands outside both branches, since a problem can come up in either: a file that did not open,
  // or an opened one whose certificate cannot sign now.
  if (!file_problem_.empty()) to.child(ui::panel::problem(file_problem_));
}

Element KeyPicker::render(Window&) {
  using ui::components::segmented::SegmentedControl;
  auto body = section(tr("sign.certificate"), refresh_button());
  // The position of an option is cast to `KeySource` and back, so this order must follow the
  // values of the enum. Adding or moving an option means changing both, or a press would show
  // another source's part.
  body.child(SegmentedControl{.id = "sign-source",
                              .options = {{tr("sign.from_computer"), "icons/monitor.svg"},
                                          {tr("sign.from_card"), "icons/credit-card.svg"},
                                          {tr("sign.from_file"), "icons/file-key.svg"}},
                              .selected = static_cast<size_t>(source_),
                              .stacked = true,
                              .name = tr("sign.certificate"),
                              .on_change = listener([this](size_t index) {
                                choose_source(static_cast<KeySource>(index));
                              })});
  // Only the active part is drawn, but the others keep their lists and choices, so switching there
  // and back loses nothing.
  switch (source_) {
    case KeySource::Computer:
      add_computer(body);
      break;
    case KeySource::Card:
      add_cards(body);
      break;
    case KeySource::File:
      add_file(body);
      break;
  }
  return body;
}

}  // namespace pdf_editor::sign
