/*
 * Takes the user from the first choice in the panel to a signed copy of the document. The last
 * choices are loaded when the tool opens and saved when signing starts and when the tool closes;
 * in between, presses on the page place the box. apply() starts sign_document(), which asks for a
 * target, gathers what signing needs into a Work and runs that in the background, apart from the
 * tool and its fields. The Outcome leads to another try with a password, to fail(), or to a notice
 * and ToolDone.
 */
#include "pdf_editor/sign/sign_tool.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "foundation/lower_case.h"
#include "foundation/texts.h"
#include "foundation/trim.h"
#include "framework/app.h"
#include "pdf_editor/document/new_file.h"
#include "pdf_editor/document/password_sheet.h"
#include "pdf_editor/marks/signature/saved_signature.h"
#include "pdf_editor/sign/panel.h"
#include "pdf_engine/engine/boxes.h"
#include "pdf_engine/joining/output_names.h"
#include "platform/folders.h"
#include "platform/http.h"
#include "ui/notice.h"
#include "ui/running_work.h"
#include "ui/secret_input.h"

// What the tool does. How its panel looks stands in sign_panel.cpp.

namespace pdf_editor::sign {

using namespace framework;
using certstore::SignError;
using document::Document;
using document::DocumentChanged;
using tool::ToolContext;
using ui_base::input::InputBaseState;
using ui_base::input::InputEvent;
using viewer::PagePlace;
using viewer::PagePoint;

const tool::ToolType sign{.title = "tool.sign"_text,
                          .description = "tool.sign_about"_text,
                          .search_words = "words.sign"_text,
                          .icon = "icons/badge-check.svg",
                          .group = tool::ToolGroup::Protect,
                          .open = [](const ToolContext& context) -> Entity<tool::Tool> {
                            return make_entity<SignTool>(context);
                          },
                          .apply = "sign.apply"_text};

namespace {

constexpr float standard_width = 200, standard_height = 60, smallest = 24;

InputPtr field(std::string_view text = "") {
  return make_entity<InputBaseState>(ui_base::input::InputMode{}, text);
}

std::string trimmed(const InputPtr& input) {
  return std::string(foundation::trimmed(input->value()));
}

/// Whatever the corners' order, and all of it on the page.
engine::Rect box_between(PagePoint from, PagePoint to, const engine::PageEntry& page) {
  engine::Rect box = engine::box_between(from.at, to.at);
  // One short side is enough: a drag of 300 by 10 also gives the standard 200 by 60, centred on
  // where it ended.
  if (box.width < smallest || box.height < smallest)  // a click
    box = {to.at.x - standard_width / 2, to.at.y - standard_height / 2, standard_width,
           standard_height};
  // The size comes before the position. A page 150 wide cuts the standard width to 150, which
  // leaves 0 to 0 for x; with a box wider than its page the upper bound would be negative and
  // std::clamp undefined. On a large page, a click at (50, 20) gives the corner (-50, -10), which
  // is moved to (0, 0).
  box.width = std::min(box.width, page.width);
  box.height = std::min(box.height, page.height);
  box.x = std::clamp(box.x, 0.f, page.width - box.width);
  box.y = std::clamp(box.y, 0.f, page.height - box.height);
  return box;
}

/// "2027-02-12 10:42 +01:00"
std::string date_line(WallTime time) {
  const auto local = foundation::to_local(time);
  // The sign is written apart from the digits, since / and % of a negative number would each carry
  // their own: -210 minutes become 210 and then "-03:30".
  const int offset = std::abs(local.utc_offset_minutes);
  return fmt::format("{:04}-{:02}-{:02} {:02}:{:02} {}{:02}:{:02}", local.year, local.month,
                     local.day, local.hour, local.minute, local.utc_offset_minutes < 0 ? '-' : '+',
                     offset / 60, offset % 60);
}

}  // namespace

// Fills the fields from the last choices; the time stamp's password is not among them. The
// subscriptions come last because they need the entities made before them.
SignTool::SignTool(const ToolContext& context)
    : viewer_(context.viewer),
      documents_(context.documents),
      signatures_(make_entity<SignatureList>(context.viewer)) {
  const SigningChoices last = SigningChoices::load();
  keys_ = make_entity<KeyPicker>(last);
  reason_ = field(last.reason);
  location_ = field(last.location);
  server_ = field(last.tsa_url);
  user_ = field(last.tsa_user);
  password_ = ui::secret_input();
  visible_ = last.visible;
  hand_ = last.hand;
  timestamp_ = last.timestamp;
  saved_logins_ = last.tsa_saved;

  observe(signatures_, [this] { notify(); });
  observe(keys_, [this] { notify(); });
  // A problem that was told about the former key says nothing about the new one.
  subscribe<KeyChanged>(keys_, [this] { problem_ = {}; });
  // These three change what the panel shows. reason_ and location_ do not, nor do they matter to
  // can_apply().
  for (const InputPtr& input : {server_, user_, password_})
    subscribe<InputEvent>(input, [this] { notify(); });
  // The box is checked before the redraw, so that the panel does not speak of one whose page has
  // changed.
  subscribe<DocumentChanged>(document(), [this](const DocumentChanged& change) {
    if (change.pages) follow_pages();
    notify();
  });
}

SignTool::~SignTool() {
  job_.cancel();
  // The members still exist here, so the fields and keys_ can be read one last time. This also
  // writes a login that was added after the save in sign_document().
  choices().save();
}

// What is kept for the next time: the logins that have a stored password, but no password. Reason
// and location stay as typed and are trimmed only in request().
SigningChoices SignTool::choices() const {
  SigningChoices choices{.reason = reason_->value(),
                         .location = location_->value(),
                         .visible = visible_,
                         .hand = hand_,
                         .timestamp = timestamp_,
                         .tsa_url = trimmed(server_),
                         .tsa_user = trimmed(user_),
                         .tsa_saved = saved_logins_};
  keys_->add_to(choices);
  return choices;
}

// --- The box on the page -------------------------------------------------------------------------

bool SignTool::press(const viewer::PagePress& press, Window&) {
  if (!takes_presses()) return false;
  // Both corners start at the press, so a release without any movement gives an empty box, which
  // box_between() turns into the standard one.
  drag_ = Drag{press, press};
  notify();
  return true;
}

void SignTool::drag(PagePoint to, Window&) {
  if (!drag_) return;
  drag_->to = to;
  notify();
}

void SignTool::release(Window&) {
  if (!drag_) return;
  const auto& pages = *document()->pages();
  // The box belongs to the page where the drag began; of the other corner only the point is used.
  // The page is looked up afresh, and if the document has become shorter meanwhile, the former box
  // stays.
  if (const size_t page = drag_->from.page; page < pages.size())
    placed_ = Placed{pages[page].key, box_between(drag_->from, drag_->to, pages[page])};
  drag_.reset();
  problem_ = {};
  notify();
}

std::optional<Cursor> SignTool::hover(std::optional<PagePoint>, Window&) {
  // The same condition as in press(), so the crosshair shows just where a press would be taken.
  return takes_presses() ? std::optional(Cursor::Crosshair) : std::nullopt;
}

/// On a page that was turned or edited the box might lie over something else.
void SignTool::follow_pages() {
  // Follows placed_ without a test of its own, so it may run only after the check for an empty
  // placed_ below; the order around || matters. A page that merely moved still has its key in the
  // list and keeps its box.
  const auto is_same = [this](const engine::PageEntry& it) { return it.key == placed_->page; };
  if (!placed_ || std::ranges::any_of(*document()->pages(), is_same)) return;
  placed_.reset();
  problem_ = tr("sign.error.page_changed");
}

std::optional<SignaturePlace> SignTool::place() const {
  // The position is looked up each time and not stored: with two pages put in before it, a box on
  // position 2 is signed on position 4.
  const auto position = placed_ ? document()->position_of(placed_->page.id) : std::nullopt;
  if (!position) return std::nullopt;
  const engine::PageEntry& page = (*document()->pages())[*position];
  return SignaturePlace{static_cast<uint32_t>(*position), placed_->box, page.width, page.height};
}

// --- The time stamp's server ---------------------------------------------------------------------

bool SignTool::has_usable_server() const {
  const std::string address = trimmed(server_);
  const bool is_web =
      platform::is_https(address) || foundation::lower_case(address.substr(0, 7)) == "http://";
  const bool has_login = !trimmed(user_).empty();
  return is_web && address.size() >= 11 && address.find_first_of(" \t") == std::string::npos &&
         (platform::is_https(address) || !has_login);
}

std::string SignTool::login_address() const {
  return trimmed(server_);
}

// The name under which saved_logins_ lists a stored password. remove_password() puts it together
// in the same way, from trimmed parts with "@" between them; otherwise the two would not match.
std::string SignTool::login() const {
  const std::string user = trimmed(user_);
  return user.empty() ? "" : user + "@" + trimmed(server_);
}

void SignTool::forget_password() {
  if (!login().empty()) spawn(remove_password(trimmed(user_), trimmed(server_))).detach();
}

// Takes its strings by value, since the fields may change while the background works and the entry
// to erase is the one that was asked for. The list changes only after the removal has worked, so a
// failed one leaves the button in the panel for another try.
Task<void> SignTool::remove_password(std::string user, std::string address) {
  const bool removed = co_await app().background(
      [user, address] { return forget_timestamp_password(user, address); });
  if (removed) {
    std::erase(saved_logins_, user + "@" + address);
    choices().save();
  } else {
    problem_ = tr("sign.forget_failed");  // it would still be used
  }
  notify();
}

// --- Signing -------------------------------------------------------------------------------------

/// The file is signed as it is. A damaged one would stay unreadable for others, and lose its
/// signature with the next change; one that has signatures would lose those by saving.
bool SignTool::must_save() const {
  const bool is_damaged = document()->state().was_repaired && !document()->is_signed();
  return !document()->path() || document()->is_unsaved() || is_damaged;
}

// sign_document() relies on this when it follows its pointers: with must_save() false there is a
// path, and a visible signature has a place. It is asked before the file dialog and again after
// it.
bool SignTool::can_apply() const {
  return !is_signing_ && !must_save() && keys_->is_ready() && (!visible_ || place()) &&
         (!timestamp_ || has_usable_server());
}

void SignTool::apply(Window&) {
  if (can_apply()) spawn(sign_document()).detach();
}

// documents_ is weak; when the open documents are gone, nothing happens. The save runs on its own
// and is not waited for.
void SignTool::save_first() {
  if (auto documents = documents_.upgrade())
    documents.update([&](tool::OpenDocuments& it) { it.save_document(document()).detach(); });
}

// Ends the signing with a text for below_buttons(). An empty one shows nothing, which is how a
// dismissed password sheet ends.
void SignTool::fail(SharedString why) {
  is_signing_ = false;
  problem_ = std::move(why);
  notify();
}

SignRequest SignTool::request() const {
  // Read once, so that the signing time, its offset and the date in the look come from the same
  // moment.
  const WallTime now = foundation::wall_now();
  SignRequest request{
      .signing_time = std::chrono::floor<std::chrono::seconds>(now).time_since_epoch().count(),
      .utc_offset_minutes = foundation::to_local(now).utc_offset_minutes,
      .reason = trimmed(reason_),
      .location = trimmed(location_),
      .place = visible_ ? place() : std::nullopt};
  // hand_ alone is not enough: the saved signature may have been deleted since it was ticked, and
  // the look then has only its lines.
  if (visible_ && hand_)
    if (const auto saved = marks::signature::load_saved_signature())
      request.look.hand = saved->look;
  // In the order in which they are added: the signer, that it was signed, the date, then reason
  // and location if given. They are made for an invisible signature too, whose place stays empty.
  auto& lines = request.look.lines;
  lines = {keys_->signer_name().str(), tr("sign.look_signed").str(),
           tr("sign.look_date", {{"date", date_line(now)}}).str()};
  if (!request.reason.empty())
    lines.push_back(tr("sign.look_reason", {{"reason", request.reason}}).str());
  if (!request.location.empty())
    lines.push_back(tr("sign.look_location", {{"location", request.location}}).str());
  return request;
}

Task<std::optional<std::filesystem::path>> SignTool::ask_for_target() {
  // There is a path, since apply() gets here only with must_save() false. For "contract.pdf" the
  // translated name of a copy is made from "contract", and ".pdf" is put back on.
  const std::filesystem::path source = *document()->path();
  const std::string name = joining::without_ending(source.filename().string());
  co_return co_await document::ask_for_new_file(
      window(), source.parent_path(), tr("sign.copy_name", {{"name", name}}).str() + ".pdf", {},
      tr("sign.apply"));
}

/// One signature with everything that it needs, for the background.
struct SignTool::Work {
  SignRequest request;
  KeyPicker::OpenKey open_key;
  std::filesystem::path source, target;
  std::function<bool()> is_changed_outside;  ///< `source` no longer says what the window shows
  std::string password;                      ///< of the document
  std::optional<TimestampServer> server;
  JobControl job;

  struct Outcome {
    std::optional<SignError> error;
    bool is_changed_outside = false;
    // The time stamp server's, when a new one was accepted:
    bool password_saved = false, password_not_kept = false;
    bool wants_password() const { return error && error->kind == SignError::Kind::KeychainLocked; }
  };
  // Runs in the background and uses only what the Work carries. The key is opened first, then the
  // source is checked, then the file is signed; the first failure ends it.
  Outcome run(const std::optional<Secret>& key_password) {
    auto key = open_key(key_password, job);
    if (!key) return {.error = key.error()};
    request.key = std::move(*key);
    // Asking for a PIN may have taken long.
    if (is_changed_outside()) return {.is_changed_outside = true};
    TimestampServer* stamps = server ? &*server : nullptr;
    const auto done = sign_file(request, source, password, target, stamps, job);
    if (!done) return {.error = done.error()};
    // A password is stored only after the server accepted the login, so a mistyped one is not
    // kept. An empty one leaves what is stored as it is. If storing fails, the signing still
    // counts, since the file is written by then; password_not_kept tells of it.
    const bool is_new = stamps && stamps->login_accepted && !stamps->password.empty();
    const bool saved = is_new && save_timestamp_password(*stamps);
    return {.password_saved = saved, .password_not_kept = is_new && !saved};
  }
};

Task<void> SignTool::sign_document() {
  const auto target = co_await ask_for_target();
  // Much may have changed while the dialog was open: the document, the key, or another signing may
  // have begun, since is_signing_ is set only further down.
  if (!target || !can_apply()) co_return;
  const std::filesystem::path source = *document()->path();
  std::error_code error;
  // Comparing the paths misses another spelling of the same file or a link to it, which
  // equivalent() finds. With an error code it gives false for a target that does not exist yet,
  // instead of throwing.
  if (*target == source || std::filesystem::equivalent(*target, source, error))
    co_return fail(tr("sign.other_name"));
  // Its tab would stay as it is, and look like the signed copy.
  if (tool::has_unsaved_changes(documents_, *target))
    co_return fail(tr("save.open_elsewhere", {{"name", target->filename().string()}}));

  job_ = JobControl::watched();
  Work work{.request = request(), .source = source, .target = *target, .job = job_};
  // Holds the engine and the id by value, so that the background need not go through document().
  work.is_changed_outside = [engine = document()->engine(), id = document()->engine_id()] {
    return engine.is_changed_outside(id);
  };
  work.open_key = keys_.update([](KeyPicker& it) { return it.take_key(); });
  if (timestamp_)
    work.server = TimestampServer{trimmed(server_), trimmed(user_),
                                  Secret(std::string_view(password_->value()))};
  const std::string used_login = login();  // the fields may change meanwhile
  choices().save();
  is_signing_ = true;
  problem_ = {};
  notify();
  // Lives until the coroutine ends, by whichever co_return that is.
  const ui::RunningWork running(
      {.title = sign.name(), .window = window(), .must_finish = true, .has_row = false});

  // `known` is kept apart from work.password: it goes into ToolDone as it is, while signing gets
  // an empty text when there is none.
  const auto password = co_await document()->engine().password(document()->engine_id());
  const std::optional<std::string> known = password ? *password : std::nullopt;
  work.password = known.value_or("");
  // Each try works on its own copy of the Work, because run() moves the key into the request and
  // lets the signing write to the server's data. On a shared one, a second try would start from
  // what the first left behind.
  const auto attempt = [&work](std::optional<Secret> key_password) {
    return app().background([work, key_password]() mutable { return work.run(key_password); });
  };
  // The first try goes without a password, so the sheet opens only when the keychain turns out to
  // be locked.
  Work::Outcome outcome = co_await attempt(std::nullopt);
  if (outcome.wants_password()) {
    auto sheet = ui::open_sheet<document::PasswordSheet>(
        window(), document::PasswordSheet::Question{tr("sign.unlock_title"),
                                                    tr("sign.unlock_detail"), tr("sign.unlock")});
    // A wrong password is refused on the sheet and asked for again. Any other result, good or bad,
    // leaves the loop and is dealt with below.
    while (outcome.wants_password()) {
      if (!co_await sheet.answered()) co_return fail({});
      outcome = co_await attempt(Secret(std::string_view(sheet->password())));
      if (outcome.wants_password()) sheet.refuse(tr("password.wrong"));
    }
  }
  // Has its own test, because run() leaves the error empty in this case.
  if (outcome.is_changed_outside)
    co_return fail(tr("sign.changed_outside", {{"name", document()->name()}}));
  if (outcome.error) co_return fail(certstore::error_text(*outcome.error));

  // A login that was stored before is not listed a second time when its password is replaced.
  if (outcome.password_saved && std::ranges::find(saved_logins_, used_login) == saved_logins_.end())
    saved_logins_.push_back(used_login);
  is_signing_ = false;
  // Cleared only on success; after a failure the typed password is still there for another try.
  password_.update([](InputBaseState& it) { it.set_value(""); });
  ui::Notice notice{.text = tr("sign.done", {{"name", target->filename().string()}}),
                    .tone = ui::Notice::Tone::Done,
                    .window = window()};
  if (outcome.password_not_kept) {
    // The good news moves up into the title, and the warning takes its place as the text.
    notice.title = std::exchange(notice.text, tr("sign.password_not_kept"));
    notice.tone = ui::Notice::Tone::Warning;
  }
  ui::Notice::show(std::move(notice));
  // Comes last, with is_signing_ off and the logins up to date, since a listener may act on the
  // tool at once.
  emit(tool::ToolDone{.open = *target, .password = known});
}

}  // namespace pdf_editor::sign
