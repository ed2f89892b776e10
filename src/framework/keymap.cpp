/*
 * Chooses which key bindings answer to the strokes typed so far, given the contexts from the
 * outermost element to the focus. Context texts become names and attributes, and predicate texts
 * become a tree that is tested against a part of the path from one context inwards. `Keymap` keeps
 * bindings in the order they were added. Matching filters them by strokes, predicate and later
 * `NoAction` entries, then sorts by depth and position, and `binding_for` runs that same match to
 * find the keys that really reach an action.
 */
#include "framework/keymap.h"

#include <algorithm>
#include <cctype>
#include <span>

#include "foundation/split.h"

namespace framework {

// --- Contexts ------------------------------------------------------------------------------------

KeyContext::KeyContext(std::string_view text) {
  for (size_t at = 0; at < text.size();) {
    size_t start = text.find_first_not_of(' ', at);
    if (start == std::string_view::npos) break;
    // `find` gives `npos` after the last word, and `min` turns that into the end of the text.
    size_t end = std::min(text.find(' ', start), text.size());
    std::string_view word = text.substr(start, end - start);
    // Only the first "=" divides: "a=b=c" sets `a` to "b=c".
    if (size_t equals = word.find('='); equals != std::string_view::npos)
      set(SharedString(word.substr(0, equals)), SharedString(word.substr(equals + 1)));
    else
      add(SharedString(word));
    at = end;
  }
}

// Attributes count as names in `has`, so a name that is already an attribute is not added again.
void KeyContext::add(SharedString name) {
  if (!has(name)) names.push_back(std::move(name));
}

// An attribute has one value; setting it again replaces the old one in place.
void KeyContext::set(SharedString attribute, SharedString value) {
  for (auto& [name, current] : attributes)
    if (name == attribute) return void(current = std::move(value));
  attributes.emplace_back(std::move(attribute), std::move(value));
}

bool KeyContext::has(std::string_view name) const {
  return std::ranges::any_of(names, [&](auto& it) { return it == name; }) ||
         std::ranges::any_of(attributes, [&](auto& it) { return it.first == name; });
}

// --- Predicates ----------------------------------------------------------------------------------

struct ContextPredicate::Node {
  // Name uses `name`, Equal uses `name` and `value`, Not uses `left` alone, And and Or use both
  // sides. Nodes do not change once built, so copies of a predicate share them.
  enum class Kind { Name, Equal, Not, And, Or } kind = Kind::Name;
  std::string name, value;
  std::shared_ptr<const Node> left, right;

  /// `contexts` begins with the one in question; the focus lies in the last one.
  bool holds(std::span<const KeyContext> contexts) const {
    switch (kind) {
      case Kind::Name:
        return contexts.front().has(name);
      case Kind::Equal:
        return std::ranges::any_of(contexts.front().attributes, [&](auto& it) {
          return it.first == name && it.second == value;
        });
      // The other leaves ask only the front context, but this one tries every start from there
      // inwards. So "mode != editor" also fails where a context further in has that value.
      case Kind::Not:
        // "Select && !Input": the focus is in the select, and in no input within it.
        for (size_t i = 0; i < contexts.size(); ++i)
          if (left->holds(contexts.subspan(i))) return false;
        return true;
      case Kind::And:
        return left->holds(contexts) && right->holds(contexts);
      case Kind::Or:
        return left->holds(contexts) || right->holds(contexts);
    }
    return false;
  }

  // Compares the trees by shape: "A || B" and "B || A" count as different, though they hold in the
  // same places.
  bool equals(const Node& other) const {
    auto same = [](auto& a, auto& b) { return a == b || (a && b && a->equals(*b)); };
    return kind == other.kind && name == other.name && value == other.value &&
           same(left, other.left) && same(right, other.right);
  }
};

namespace {

using Node = ContextPredicate::Node;
using NodePtr = std::shared_ptr<const Node>;

// Reads by recursive descent: `read_or` calls `read_and`, which calls `read_one`, so && binds
// tighter than ||. An empty pointer means an error and is passed up through every level.
class PredicateReader {
 public:
  explicit PredicateReader(std::string_view text) : rest_(text) {}

  /// Empty if the text is wrong.
  NodePtr read() {
    auto node = read_or();
    skip_space();
    // Text left over is an error too, as in "Editor Input".
    return rest_.empty() ? node : nullptr;
  }

 private:
  NodePtr read_or() {
    return read_chain("||", Node::Kind::Or, [&] { return read_and(); });
  }
  NodePtr read_and() {
    return read_chain("&&", Node::Kind::And, [&] { return read_one(); });
  }

  template <class F>
  NodePtr read_chain(std::string_view sign, Node::Kind kind, F next) {
    // Groups from the left: "A && B && C" becomes (A && B) && C. A sign with nothing valid after
    // it fails the whole text.
    NodePtr left = next();
    while (left && take(sign)) {
      NodePtr right = next();
      if (!right) return nullptr;
      left = std::make_shared<Node>(Node{kind, {}, {}, left, right});
    }
    return left;
  }

  NodePtr read_one() {
    // Parentheses and "!" recurse, so this bounds the stack for deeply nested text. The early
    // returns need not lower the count again, since the whole read fails with them.
    if (++depth_ > 64) return nullptr;
    NodePtr node;
    if (take("(")) {
      node = read_or();
      if (!take(")")) node = nullptr;
    } else if (take("!")) {
      // "!" takes just the next piece: "!A && B" means (!A) && B.
      if (auto inner = read_one())
        node = std::make_shared<Node>(Node{Node::Kind::Not, {}, {}, inner});
    } else if (auto name = read_word(); !name.empty()) {
      // A word cannot contain "!" or "=", so "mode!=editor" is read just like the spaced form.
      bool differs = take("!=");
      if (differs || take("==")) {
        auto value = read_word();
        if (value.empty()) return nullptr;
        node = std::make_shared<Node>(Node{Node::Kind::Equal, name, value});
        if (differs) node = std::make_shared<Node>(Node{Node::Kind::Not, {}, {}, node});
      } else {
        node = std::make_shared<Node>(Node{Node::Kind::Name, name});
      }
    }
    --depth_;
    return node;
  }

  std::string read_word() {
    skip_space();
    size_t end = 0;
    while (end < rest_.size() && (std::isalnum(static_cast<unsigned char>(rest_[end])) ||
                                  rest_[end] == '_' || rest_[end] == '-' || rest_[end] == ':'))
      ++end;
    std::string word(rest_.substr(0, end));
    rest_.remove_prefix(end);
    return word;
  }
  // Consumes the sign only when it is there, so callers can try one after another.
  bool take(std::string_view sign) {
    skip_space();
    if (!rest_.starts_with(sign)) return false;
    rest_.remove_prefix(sign.size());
    return true;
  }
  void skip_space() {
    while (rest_.starts_with(' ')) rest_.remove_prefix(1);
  }

  std::string_view rest_;
  int depth_ = 0;
};

}  // namespace

Result<ContextPredicate, std::string> ContextPredicate::parse(std::string_view text) {
  ContextPredicate predicate;
  predicate.root_ = PredicateReader(text).read();
  if (!predicate.root_) return Err(fmt::format("\"{}\" is no key context", text));
  return predicate;
}

std::optional<size_t> ContextPredicate::depth(const std::vector<KeyContext>& path) const {
  std::span<const KeyContext> contexts(path);
  // Goes from the focus outwards. For Window, Select, Input, the predicate "Select" fails at 3 and
  // holds at 2, so 2 is returned.
  for (size_t depth = path.size(); depth > 0; --depth)
    if (root_->holds(contexts.subspan(depth - 1))) return depth;
  return std::nullopt;
}

bool ContextPredicate::operator==(const ContextPredicate& other) const {
  return root_->equals(*other.root_);
}

// --- Bindings ------------------------------------------------------------------------------------

KeyBinding::KeyBinding(std::string_view text, AnyAction action, std::string_view context)
    : action(std::move(action)) {
  // Spaces separate the strokes of a sequence: "ctrl-k ctrl-s" gives two.
  for (std::string_view keys : foundation::split(text, ' ')) {
    auto stroke = KeyStroke::parse(keys);
    if (!stroke) fatal("a key binding is wrong: {}", stroke.error());
    strokes.push_back(std::move(*stroke));
  }
  expect(!strokes.empty(), "a key binding has no keys");
  if (context.empty()) return;
  auto predicate = ContextPredicate::parse(context);
  if (!predicate) fatal("a key binding is wrong: {}", predicate.error());
  this->context = std::move(*predicate);
}

// The position in the list is the precedence, so bindings are only appended. Pointers from an
// earlier `match` or `binding_for` may dangle afterwards, because the vector can move its
// elements.
void Keymap::add(std::vector<KeyBinding> bindings) {
  std::ranges::move(bindings, std::back_inserter(bindings_));
  ++version_;
}

bool Keymap::is_hidden(size_t index) const {
  auto& binding = bindings_[index];
  return std::any_of(bindings_.begin() + static_cast<ptrdiff_t>(index) + 1, bindings_.end(),
                     [&](const KeyBinding& later) {
                       // A `NoAction` binding is never hidden itself, so it stays in the result of
                       // `match`.
                       return later.action.is<NoAction>() && !binding.action.is<NoAction>() &&
                              later.strokes == binding.strokes &&
                              (!later.context || later.context == binding.context);
                     });
}

Keymap::Match Keymap::match(const std::vector<KeyStroke>& typed,
                            const std::vector<KeyContext>& path) const {
  struct Found {
    size_t depth, index;
  };
  std::vector<Found> found;
  Match match;
  for (size_t i = 0; i < bindings_.size(); ++i) {
    auto& binding = bindings_[i];
    if (binding.strokes.size() < typed.size() ||
        !std::equal(typed.begin(), typed.end(), binding.strokes.begin(),
                    [](auto& pressed, auto& bound) { return bound.matches(pressed); }))
      continue;
    // Depth 0 is a real value and means no context; only an empty optional rejects the binding.
    auto depth = binding.context ? binding.context->depth(path) : 0;
    if (!depth || is_hidden(i)) continue;
    // A binding longer than what was typed is not a match yet, but tells the caller to wait for
    // more strokes.
    if (binding.strokes.size() == typed.size())
      found.push_back({*depth, i});
    else
      match.pending = true;
  }
  // The deepest context comes first, and at equal depth the one added last. Depth 0 therefore
  // sorts behind every binding with a context.
  std::ranges::sort(found, [](const Found& a, const Found& b) {
    return a.depth != b.depth ? a.depth > b.depth : a.index > b.index;
  });
  for (auto& [depth, index] : found) {
    match.bindings.push_back(&bindings_[index]);
    match.depths.push_back(depth);
  }
  return match;
}

const KeyBinding* Keymap::binding_for(const AnyAction& action,
                                      const std::vector<KeyContext>& path) const {
  for (size_t i = bindings_.size(); i-- > 0;) {
    auto& binding = bindings_[i];
    if (!(binding.action == action)) continue;
    if (binding.context && !binding.context->depth(path)) continue;
    if (is_hidden(i)) continue;
    // Another binding of the same keys may come first from here.
    auto first = match(binding.strokes, path);
    // The actions are compared, not the bindings, so it is enough that the winner for these keys
    // does the same thing.
    if (!first.bindings.empty() && first.bindings.front()->action == action) return &binding;
  }
  return nullptr;
}

}  // namespace framework
