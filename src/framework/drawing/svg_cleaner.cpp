/*
 * Reads an SVG file into a tree of Nodes and writes a new one from listed elements, attributes and
 * properties, checked references and text. Cleaner::run works in passes whose order matters:
 * reading gathers elements and style rules, the rules become attributes, ids are collected, and
 * the drawn elements are counted with the copies that "use" makes. Rules wait for the end of
 * reading because a style block may follow the elements it styles. Too many elements, or no svg
 * root, end in an error, while a refused attribute is just left out.
 */
#include "framework/drawing/svg_cleaner.h"

#include <QCoreApplication>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>
#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/split.h"
#include "foundation/trim.h"

namespace framework {

using foundation::trimmed;

namespace {

constexpr qsizetype longest_file = 32 << 20;
// Levels of nesting that are read. This also bounds the recursion of apply_rules, collect_ids and
// write; count follows references as well and allows four times as much.
constexpr int deepest = 64;
constexpr int64_t most_elements = 100'000;  ///< drawn, copies included
constexpr double largest_number = 1e6;

// What is not named here is dropped together with all it contains, except style, which
// read_element handles first.
constexpr std::string_view elements[] = {"svg",
                                         "g",
                                         "defs",
                                         "symbol",
                                         "path",
                                         "rect",
                                         "circle",
                                         "ellipse",
                                         "line",
                                         "polygon",
                                         "use",
                                         "linearGradient",
                                         "radialGradient",
                                         "stop",
                                         "switch",
                                         "polyline",
                                         "text",
                                         "tspan",
                                         "image",
                                         "a"};

constexpr std::string_view properties[] = {
    "fill",         "fill-opacity",   "fill-rule",         "stroke",
    "stroke-width", "stroke-opacity", "stroke-linecap",    "stroke-linejoin",
    "opacity",      "stop-color",     "stroke-dasharray",  "stroke-dashoffset",
    "stop-opacity", "color",          "stroke-miterlimit", "display",
    "visibility",   "font-family",    "font-size",         "font-style",
    "font-weight",  "text-anchor"};

constexpr std::string_view attributes[] = {"id",
                                           "d",
                                           "x",
                                           "y",
                                           "x1",
                                           "y1",
                                           "x2",
                                           "y2",
                                           "cx",
                                           "cy",
                                           "r",
                                           "rx",
                                           "ry",
                                           "fx",
                                           "fy",
                                           "width",
                                           "height",
                                           "viewBox",
                                           "points",
                                           "transform",
                                           "offset",
                                           "gradientUnits",
                                           "gradientTransform",
                                           "spreadMethod",
                                           "preserveAspectRatio"};

template <size_t N>
bool is_one_of(std::string_view name, const std::string_view (&names)[N]) {
  return std::find(std::begin(names), std::end(names), name) != std::end(names);
}

// An element, or a piece of text when the name is empty. The document above the root also has no
// name.
struct Node {
  std::string name;  ///< empty for text
  std::string text;
  std::vector<std::pair<std::string, std::string>> attributes;
  std::vector<std::unique_ptr<Node>> children;
  int64_t drawn = -1;  ///< how many elements it draws; -2 while counting

  const std::string* attribute(std::string_view wanted) const {
    for (const auto& [key, value] : attributes)
      if (key == wanted) return &value;
    return nullptr;
  }
  // Replaces an existing value, so the last one set wins and no attribute is written twice, which
  // XML forbids.
  void set(std::string_view key, std::string value) {
    for (auto& [existing, old] : attributes)
      if (existing == key) {
        old = std::move(value);
        return;
      }
    attributes.emplace_back(key, std::move(value));
  }
};

/// "fill: red; stroke: none"
template <class F>
void for_each_declaration(std::string_view css, F f) {
  for (std::string_view declaration : foundation::split(css, ';')) {
    size_t colon = declaration.find(':');
    if (colon == std::string_view::npos) continue;
    std::string_view value = declaration.substr(colon + 1);
    // Without a '!' find gives npos and the value stays whole. "red !important" becomes "red" and
    // gets no special rank.
    value = value.substr(0, value.find('!'));  // "!important"
    f(trimmed(declaration.substr(0, colon)), trimmed(value));
  }
}

// Numbers far outside any picture only serve to keep a program busy.
bool has_sane_numbers(std::string_view text) {
  for (size_t i = 0; i < text.size();) {
    char c = text[i];
    // A sign is skipped like any other character, so only magnitudes are compared. In "M10-2e7"
    // the 10 passes and 2e7 is over the limit of 1e6.
    if (!((c >= '0' && c <= '9') || c == '.')) {
      ++i;
      continue;
    }
    double value = 0;
    auto [end, error] = std::from_chars(text.data() + i, text.data() + text.size(), value);
    if (error == std::errc::result_out_of_range || !(std::abs(value) <= largest_number))
      return false;
    // A lone '.' parses as nothing, so at least one character is passed to avoid standing still.
    i = std::max(i + 1, static_cast<size_t>(end - text.data()));
  }
  return true;
}

bool is_safe_value(std::string_view name, std::string_view value) {
  // Digits in names are not measures: an id such as "part2000000" passes, as only the length is
  // limited.
  if (name == "id" || name == "font-family") return value.size() < 1000;
  if (name == "stroke-dasharray") {
    // Tiny dashes on a long line take for ever.
    double sum = 0;
    // Adds up the numbers and steps over whatever lies between: "4,2" gives 6. "0.01 0.01" gives
    // 0.02 and is refused, and so is "none", which adds up to 0.
    for (const char *at = value.data(), *end = at + value.size(); at < end;) {
      double number = 0;
      auto [next, error] = std::from_chars(at, end, number);
      if (error == std::errc()) sum += number;
      at = next == at ? at + 1 : next;
    }
    if (!(sum >= 0.05)) return false;
  }
  size_t reference = value.find("url(");
  if (reference != std::string_view::npos) {
    std::string_view target = trimmed(value.substr(reference + 4));
    if (!target.starts_with('#') && !target.starts_with("'#") && !target.starts_with("\"#"))
      return false;
    return true;
  }
  // Must come before the number check, which would read "#1e9e9e" as 1e9 and refuse it.
  if (value.starts_with('#')) return true;  // a colour
  return has_sane_numbers(value);
}

// Good for one document, as the reader, the rules and the ids belong to it. The text is not copied
// and must outlive the object.
class Cleaner {
 public:
  explicit Cleaner(std::string_view svg)
      : reader_(QByteArray::fromRawData(svg.data(), static_cast<qsizetype>(svg.size()))) {}

  Result<std::string, std::string> run() {
    auto document = std::make_unique<Node>();
    read(*document, 0);
    if (!problem_.empty()) return Err(problem_);
    auto root = std::find_if(document->children.begin(), document->children.end(),
                             [](const auto& child) { return child->name == "svg"; });
    if (root == document->children.end()) return Err(std::string("not an SVG picture"));
    apply_rules(**root);
    collect_ids(**root);
    int64_t drawn = count(**root);
    if (drawn > most_elements) return Err(std::string("too many elements"));
    QByteArray output;
    QXmlStreamWriter writer(&output);
    writer.writeStartDocument();
    write(**root, writer, true);
    writer.writeEndDocument();
    return output.toStdString();
  }

 private:
  void read(Node& parent, int depth) {
    while (!reader_.atEnd() && problem_.empty()) {
      switch (reader_.readNext()) {
        case QXmlStreamReader::StartElement:
          read_element(parent, depth);
          break;
        // read_element consumes each child up to its end, so the end seen here is the parent's
        // own.
        case QXmlStreamReader::EndElement:
          return;
        case QXmlStreamReader::Characters:
          if (parent.name == "text" || parent.name == "tspan" || parent.name == "a") {
            auto node = std::make_unique<Node>();
            node->text = reader_.text().toString().toStdString();
            parent.children.push_back(std::move(node));
          }
          break;
        default:
          break;
      }
    }
    // What stands before a damaged spot is still shown.
  }

  void read_element(Node& parent, int depth) {
    std::string name = reader_.name().toString().toStdString();
    if (name == "style" && problem_.empty()) {
      read_rules(reader_.readElementText(QXmlStreamReader::SkipChildElements).toStdString());
      return;
    }
    if (!is_one_of(name, elements) || depth >= deepest) {
      reader_.skipCurrentElement();
      return;
    }
    // Stops reading when the limit is passed: a set problem_ ends every open read loop and makes
    // run() fail.
    if (++read_elements_ > most_elements) {
      problem_ = "too many elements";
      return;
    }
    auto node = std::make_unique<Node>();
    node->name = name;
    std::string style, href;
    // Names come without their prefix, so "href" and "xlink:href" are the same. class and style
    // are stored unchecked and removed again in apply_rules.
    for (const QXmlStreamAttribute& attribute : reader_.attributes()) {
      std::string key = attribute.name().toString().toStdString();
      std::string value = attribute.value().toString().toStdString();
      if (key == "style")
        style = value;
      else if (key == "href")
        href = value;
      else if (key == "class")
        node->set("class", value);
      else if (is_one_of(key, attributes) || is_one_of(key, properties))
        add(*node, key, value);
    }
    if (!href.empty() && is_allowed_reference(name, href)) node->set("xlink:href", href);
    node->set("style", style);
    // Must run even for a node that is then dropped, or the reader would be left in the middle of
    // it.
    read(*node, depth + 1);
    bool needs_reference = name == "image" || name == "use";
    if (!needs_reference || node->attribute("xlink:href"))
      parent.children.push_back(std::move(node));
  }

  static void add(Node& node, std::string_view key, std::string_view value) {
    if (is_safe_value(key, value)) node.set(key, std::string(value));
  }

  static bool is_allowed_reference(std::string_view element, std::string_view href) {
    // Images must carry their PNG or JPEG data themselves; for other elements the reference must
    // begin with '#'.
    if (element == "image")
      return href.starts_with("data:image/png;base64,") ||
             href.starts_with("data:image/jpeg;base64,");
    return href.starts_with('#');
  }

  // Drawing programs write colours as rules for classes: ".st0 { fill: #d70a0f }".
  void read_rules(std::string_view css) {
    // ".a, .b { fill: red }" adds the body under both ".a" and ".b". Bodies for the same selector
    // are joined in order, so later declarations win.
    while (true) {
      size_t open = css.find('{');
      if (open == std::string_view::npos) return;
      size_t close = std::min(css.find('}', open), css.size());
      std::string_view selectors = css.substr(0, open);
      std::string body(css.substr(open + 1, close - open - 1));
      while (!selectors.empty()) {
        std::string_view selector = trimmed(foundation::take_until(selectors, ','));
        // Only a plain name, class or id can be looked up later, so selectors with combinators and
        // the like are passed over. Once 10,000 selectors are stored, nothing more is added.
        if (!selector.empty() && selector.find_first_of(" >+~:[@*") == std::string_view::npos &&
            rules_.size() < 10'000)
          rules_[std::string(selector)] += body + ";";
      }
      css.remove_prefix(std::min(css.size(), close + 1));
    }
  }

  // Each add overwrites, so the order gives the rank: plain attributes, then rules for the element
  // name, the classes and the id, and last the style attribute. With "path { fill: red }" and ".a
  // { fill: blue }" a path of class a turns blue.
  void apply_rules(Node& node) {
    auto apply = [&](std::string_view css) {
      for_each_declaration(css, [&](std::string_view name, std::string_view value) {
        if (is_one_of(name, properties)) add(node, name, value);
      });
    };
    auto apply_rule = [&](const std::string& selector) {
      auto rule = rules_.find(selector);
      if (rule != rules_.end()) apply(rule->second);
    };
    if (!rules_.empty() && !node.name.empty()) {
      apply_rule(node.name);
      if (const std::string* classes = node.attribute("class")) {
        std::string_view rest = *classes;
        while (!(rest = trimmed(rest)).empty()) {
          size_t end = std::min(rest.find_first_of(" \t\r\n"), rest.size());
          apply_rule("." + std::string(rest.substr(0, end)));
          rest.remove_prefix(end);
        }
      }
      if (const std::string* id = node.attribute("id")) apply_rule("#" + std::string(*id));
    }
    // Copied, since adding attributes may move the string it comes from.
    if (const std::string* style = node.attribute("style")) apply(std::string(*style));
    // Both are spent now. Left in, they would be written out unchecked.
    std::erase_if(node.attributes, [](const auto& attribute) {
      return attribute.first == "style" || attribute.first == "class";
    });
    for (const auto& child : node.children) apply_rules(*child);
  }

  void collect_ids(Node& node) {
    // try_emplace keeps the first element with an id; later duplicates are ignored.
    if (const std::string* id = node.attribute("id")) ids_.try_emplace(*id, &node);
    for (const auto& child : node.children) collect_ids(*child);
  }

  /// Copies of copies of copies grow without end: count what would be drawn.
  int64_t count(Node& node, int depth = 0) {
    // Each node is counted once and its result reused. A group of 10 paths counts 11. Ten uses of
    // it in a group give 1 + 10 * 12 = 121, and ten uses of that group give 1221, so a few more
    // levels pass the limit.
    if (node.drawn >= 0) return node.drawn;
    if (node.drawn == -2 || depth > 4 * deepest) return most_elements + 1;  // it holds itself
    node.drawn = -2;
    int64_t sum = 1;
    if (node.name == "use")
      if (const std::string* href = node.attribute("xlink:href")) {
        auto target = ids_.find(href->substr(1));
        if (target != ids_.end()) sum += count(*target->second, depth + 1);
      }
    for (const auto& child : node.children) {
      sum += count(*child, depth + 1);
      // Stopping here, with the cap below, keeps the sums far from overflowing.
      if (sum > most_elements) break;
    }
    return node.drawn = std::min(sum, most_elements + 1);
  }

  static void write(const Node& node, QXmlStreamWriter& writer, bool is_root = false) {
    if (node.name.empty()) {
      writer.writeCharacters(QString::fromStdString(node.text));
      return;
    }
    // Texts need the desktop's fonts.
    if (node.name == "text" && !qobject_cast<QCoreApplication*>(QCoreApplication::instance()))
      return;
    writer.writeStartElement(QString::fromStdString(node.name));
    if (is_root) {
      // The reader took the namespaces off, so the root declares them anew; the xlink:href
      // attributes need the second.
      writer.writeAttribute("xmlns", "http://www.w3.org/2000/svg");
      writer.writeAttribute("xmlns:xlink", "http://www.w3.org/1999/xlink");
    }
    for (const auto& [key, value] : node.attributes)
      if (QCoreApplication::instance() || !key.starts_with("font-"))
        writer.writeAttribute(QString::fromStdString(key), QString::fromStdString(value));
    for (const auto& child : node.children) write(*child, writer);
    writer.writeEndElement();
  }

  QXmlStreamReader reader_;
  std::string problem_;
  int64_t read_elements_ = 0;
  std::map<std::string, std::string> rules_;
  std::unordered_map<std::string, Node*> ids_;
};

}  // namespace

Result<std::string, std::string> clean_svg(std::string_view svg) {
  if (svg.size() > static_cast<size_t>(longest_file))
    return Err(std::string("the file is too large"));
  return Cleaner(svg).run();
}

}  // namespace framework
