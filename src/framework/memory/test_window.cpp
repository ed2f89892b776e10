/*
 * Plays the user of one window: pointer, touch, keyboard and window events go straight into
 * WindowImpl, and what it shows is read back from its last frame. Elements are addressed by the
 * ids on their way to the root, or by the tail of that path. Nearly all actions end in settled(),
 * so the next call sees the finished result. The window is looked up by id each time, because an
 * action may close it.
 */
#include <algorithm>

#include "foundation/split.h"
#include "foundation/utf8.h"
#include "framework/memory/test_app_state.h"
#include "framework/window/window_scope.h"

// What tests do with a window, and what they see of it.

namespace framework {
namespace {

/// The ids that people write: views and elements without an id are left out.
std::string path_of(const detail::Frame& frame, const detail::ReactingNode& node) {
  // Walks from the node up to the root and puts each id in front. A "row" inside an element
  // without id inside "list" gives "list/row".
  std::string text;
  for (uint32_t step = node.path; step != detail::kNone; step = frame.paths[step].parent) {
    auto& path = frame.paths[step];
    if (path.is_view || path.id.empty()) continue;
    text = text.empty() ? path.id.text() : path.id.text() + "/" + text;
  }
  return text;
}

// The node needs an id of its own; one on an ancestor is not enough.
bool has_id(const detail::Frame& frame, const detail::ReactingNode& node) {
  return !node.hidden && !frame.paths[node.path].id.empty();
}

// Matches whole steps at the end of a path: "row" names "list/row" but not "list/arrow", where the
// character before the match is no slash.
bool is_named(std::string_view path, std::string_view name) {
  return path == name || (path.ends_with(name) && path.size() > name.size() &&
                          path[path.size() - name.size() - 1] == '/');
}

}  // namespace

// The cast is unchecked and holds only for windows that were opened on a MemoryPlatform.
MemoryWindow& WindowImpl::shell() {
  return static_cast<MemoryWindow&>(*platform_window_);
}

// Throws once the window is gone. Don't keep the reference across settled(), as a handler that
// runs there may close the window.
WindowImpl& TestWindow::impl() const {
  auto* window = app_->app->find_window(id_);
  if (!window) throw TestFailure("the window has closed");
  return *window;
}

TestWindow& TestWindow::settled() {
  app_->settle();
  return *this;
}

// --- What is shown -------------------------------------------------------------------------------

std::vector<TestElement> TestWindow::elements() const {
  auto& window = impl();
  auto& frame = window.shown();
  auto texts = window.texts_by_node();
  std::vector<TestElement> all;
  for (size_t i = 0; i < frame.nodes.size(); ++i) {
    auto& node = frame.nodes[i];
    if (!has_id(frame, node)) continue;
    auto index = static_cast<uint32_t>(i);
    // Access entries refer to nodes by index. A node without an entry is listed with an empty
    // AccessNode.
    auto entry = std::ranges::find(frame.access, index, &detail::AccessEntry::node);
    all.push_back({path_of(frame, node), node.bounds, texts[index],
                   entry == frame.access.end() ? AccessNode() : window.access_node(*entry, texts)});
  }
  return all;
}

bool TestWindow::has(std::string_view id) const {
  return std::ranges::any_of(elements(), [&](auto& it) { return is_named(it.path, id); });
}

// Several nodes may share one path, and then the first is returned. Different paths are an error:
// "ok" fails if both "dialog/ok" and "bar/ok" exist, and the longer name must be used.
TestElement TestWindow::element(std::string_view id) const {
  std::vector<TestElement> found;
  for (auto& element : elements())
    if (is_named(element.path, id)) found.push_back(element);
  if (found.empty()) throw TestFailure(fmt::format("there is no \"{}\" among\n{}", id, tree()));
  for (auto& other : found)
    if (other.path != found[0].path)
      throw TestFailure(
          fmt::format("\"{}\" may be \"{}\" or \"{}\"", id, found[0].path, other.path));
  return found[0];
}

std::string TestWindow::text() const {
  return impl().texts_by_node().at(0);
}

// Searches the access tree instead of the ids, so the path of the result is empty. The first node
// with this role and name wins.
std::optional<TestElement> TestWindow::find(Role role, std::string_view name) const {
  for (auto& node : impl().access_tree().nodes)
    if (node.role == role && node.name == name)
      return TestElement{"", node.bounds, node.name.str(), node};
  return std::nullopt;
}

// Sends the request to the node's access id, without any pointer or key event.
TestWindow& TestWindow::request(Role role, std::string_view name, AccessRequest request) {
  auto element = find(role, name);
  if (!element)
    throw TestFailure(fmt::format("no screen reader finds \"{}\" in\n{}", name, tree()));
  impl().access_request(element->access.id, request);
  return settled();
}

std::string TestWindow::tree() const {
  std::string text;
  for (auto& element : elements())
    text += fmt::format("  {}  at {},{} size {}x{}  \"{}\"\n", element.path,
                        element.bounds.origin.x, element.bounds.origin.y, element.bounds.size.width,
                        element.bounds.size.height, element.text);
  return text.empty() ? "  (no element has an id)\n" : text;
}

// An edited window has a star before its title, as in "*notes".
std::string TestWindow::title() const {
  return (impl().shell().edited ? "*" : "") + impl().title().str();
}

Cursor TestWindow::cursor() const {
  return impl().shell().cursor;
}

uint64_t TestWindow::frames() const {
  return impl().frames_drawn();
}

std::vector<Bounds> TestWindow::damage() const {
  return impl().shell().damage;
}

// --- Pointer -------------------------------------------------------------------------------------

Point TestWindow::visible_center(std::string_view id) const {
  auto& frame = impl().shown();
  auto element = this->element(id);
  Bounds visible = element.bounds.intersect({{}, frame.size});
  for (auto& node : frame.nodes)
    if (node.hitbox.id && has_id(frame, node) && path_of(frame, node) == element.path)
      visible = node.hitbox.bounds;
  if (visible.is_empty()) throw TestFailure(fmt::format("\"{}\" is not in view:\n{}", id, tree()));
  return visible.center();
}

// Passes on the held button, so that moves between press_at and release_at arrive as a drag.
TestWindow& TestWindow::move_to(Point at) {
  auto& window = impl();
  window.move({at, held_, window.modifiers()});
  return settled();
}

TestWindow& TestWindow::press_at(Point at, PointerButton button) {
  // A pointer has to arrive before it can press, so handlers see the move first. No move is sent
  // if it is already there.
  if (impl().pointer() != at) move_to(at);
  held_ = button;
  impl().press({.position = at, .button = button, .modifiers = impl().modifiers()});
  return settled();
}

TestWindow& TestWindow::release_at(Point at, PointerButton button) {
  if (impl().pointer() != at) move_to(at);
  // Reset only after the move above, which still has to report the button as held.
  held_ = PointerButton::None;
  impl().release({.position = at, .button = button, .modifiers = impl().modifiers()});
  return settled();
}

TestWindow& TestWindow::click(Point at, int count, PointerButton button) {
  // The clock stands still: without this a click after a click would be a double click.
  impl().forget_clicks();
  // Any press or release may close the window, and impl() would then throw, hence the checks.
  // Clicks are forgotten only before the loop, so a count of 2 can still become a double click.
  for (int i = 0; i < count && is_open(); ++i) {
    press_at(at, button);
    if (is_open()) release_at(at, button);
  }
  return *this;
}

// Unlike click, sends no move before the press and leaves held_ alone, as a finger has no position
// until it touches.
TestWindow& TestWindow::tap(Point at, int count) {
  impl().forget_clicks();
  for (int i = 0; i < count && is_open(); ++i) {
    impl().press({.position = at, .is_touch = true});
    if (is_open()) impl().release({.position = at, .is_touch = true});
    settled();
  }
  return *this;
}

TestWindow& TestWindow::click(std::string_view id, int count) {
  return click(visible_center(id), count);
}

TestWindow& TestWindow::right_click(std::string_view id) {
  return click(visible_center(id), 1, PointerButton::Right);
}

TestWindow& TestWindow::hover(std::string_view id) {
  return move_to(visible_center(id));
}

// Moves in two steps, so from 0 to 100 the window sees 50 and then 100 while the button is held.
TestWindow& TestWindow::drag(Point from, Point to) {
  impl().forget_clicks();
  press_at(from);
  move_to(from + (to - from) * 0.5f);
  move_to(to);
  return release_at(to);
}

TestWindow& TestWindow::drag(std::string_view from, std::string_view to) {
  return drag(visible_center(from), visible_center(to));
}

TestWindow& TestWindow::wheel(std::string_view id, Point pixels) {
  Point at = visible_center(id);
  impl().wheel({.position = at, .delta = pixels, .modifiers = impl().modifiers()});
  return settled();
}

// The answer to the first event decides the route for the whole gesture: if nobody takes the
// finger and it does not hold, the rest arrives as wheel events at `from`; otherwise as touch
// events at `to`.
TestWindow& TestWindow::touch(Point from, Point to, Finger finger,
                              const std::function<void()>& meanwhile) {
  bool holds = finger == Finger::Holds;
  // As on a desktop, a finger that nobody follows scrolls.
  bool scrolls = !impl().touch({from, from, GesturePhase::Began, holds}) && !holds;
  auto go_on = [&](Point by, GesturePhase phase) {
    if (scrolls)
      impl().wheel({.position = from, .delta = by, .phase = phase});
    else
      impl().touch({from, to, phase, holds});
    settled();
  };
  // The wheel has not heard of this gesture yet, so it needs a beginning of its own.
  if (scrolls) go_on({}, GesturePhase::Began);
  settled();
  if (!(from == to)) go_on(to - from, GesturePhase::Moved);
  // Runs after the move has settled and before the finger lifts, so a test can look at the gesture
  // halfway.
  if (meanwhile) meanwhile();
  go_on({}, GesturePhase::Ended);
  return *this;
}

TestWindow& TestWindow::pinch(Point at, float delta) {
  impl().pinch({.position = at, .delta = delta});
  return settled();
}

TestWindow& TestWindow::drop_files(std::string_view id, std::vector<std::filesystem::path> files) {
  Point at = visible_center(id);
  DraggedFiles dragged{std::move(files)};
  impl().files_dragged(dragged, at);
  // Draws once with the files hovering, so that the drop meets a window that has already reacted
  // to them.
  settled();
  impl().files_dropped(dragged, at);
  return settled();
}

// --- Keyboard ------------------------------------------------------------------------------------

void TestWindow::press_key(const KeyStroke& stroke, int repeats) {
  for (int i = 0; i <= repeats && is_open(); ++i) {
    if (!impl().key_down({stroke, i > 0}) && is_open() && !stroke.typed.empty())
      impl().commit_text(stroke.typed);
    settled();
  }
  if (is_open()) impl().key_up({stroke});
  settled();
}

// Takes strokes separated by spaces and fills in the text that each would type. Control, alt and
// the platform key suppress it; shift does not.
TestWindow& TestWindow::press(std::string_view strokes, int repeats) {
  for (std::string_view keys : foundation::split(strokes, ' ')) {
    auto stroke = KeyStroke::parse(keys);
    if (!stroke) throw TestFailure(stroke.error());
    auto& modifiers = stroke->modifiers;
    bool types = !modifiers.control && !modifiers.alt && !modifiers.platform;
    if (types && stroke->key == "space") stroke->typed = " ";
    // Leaves out named keys such as "enter", which have more than one character. With shift, "a"
    // types "A" (97 - 32 = 65); characters other than a to z are typed unchanged.
    if (types && foundation::count_characters(stroke->key) == 1) {
      char first = stroke->key.view()[0];
      bool capital = modifiers.shift && first >= 'a' && first <= 'z';
      stroke->typed =
          capital ? SharedString(std::string(1, static_cast<char>(first - 32))) : stroke->key;
    }
    press_key(*stroke, repeats);
  }
  return *this;
}

TestWindow& TestWindow::type(std::string_view text) {
  auto* input = impl().text_input();
  // While a composition is marked, the text is committed in one piece instead of key by key.
  if (input && input->marked_range()) {
    impl().commit_text(text);
    return settled();
  }
  for (std::string_view character : foundation::characters_of(text)) {
    KeyStroke stroke{.key = SharedString(character), .typed = SharedString(character)};
    char first = character[0];
    // "H" becomes the key "h" with shift, while `typed` keeps the capital.
    if (first >= 'A' && first <= 'Z') {
      stroke.key = SharedString(std::string(1, static_cast<char>(first + 32)));
      stroke.modifiers.shift = true;
    }
    if (character == " ") stroke.key = "space";
    // Replaces the whole stroke, which empties `typed`: enter and tab act only as keys and commit
    // no text of their own.
    if (character == "\n") stroke = {.key = "enter"};
    if (character == "\t") stroke = {.key = "tab"};
    press_key(stroke);
  }
  return *this;
}

TestWindow& TestWindow::compose(std::string_view text) {
  auto* input = impl().text_input();
  if (!input) throw TestFailure("nothing that takes text has the focus");
  {
    // The input is called directly, not through the window, so the scope must be set by hand. It
    // ends before the window settles.
    detail::WindowScope scope(id_);
    input->replace_and_mark(std::nullopt, text, std::nullopt);
  }
  return settled();
}

TestWindow& TestWindow::hold(Modifiers modifiers) {
  impl().modifiers({modifiers});
  return settled();
}

// --- The window ----------------------------------------------------------------------------------

TestWindow& TestWindow::resize(Size size) {
  impl().shell().resize(size);
  return settled();
}

TestWindow& TestWindow::set_scale(float scale) {
  impl().shell().set_scale(scale);
  return settled();
}

TestWindow& TestWindow::set_active(bool active, Modifiers held) {
  impl().shell().set_active(active);
  impl().modifiers({held, true});
  return settled();
}

// Asks the window first and closes it only if it agrees; the result is that answer. Settling works
// either way, since it does not look the window up.
bool TestWindow::close() {
  bool closes = impl().should_close();
  if (closes) impl().closed();
  settled();
  return closes;
}

bool TestWindow::is_open() const {
  return app_->app->find_window(id_) != nullptr;
}

WindowHandle TestWindow::handle() const {
  return WindowHandle(id_);
}

TestWindow& TestWindow::update(std::function<void(Window&)> f) {
  {
    detail::WindowScope scope(id_);
    f(impl());
  }
  return settled();
}

}  // namespace framework
