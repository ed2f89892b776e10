/*
 * Reads the style and numbering parts of a Word file and answers questions about them while
 * paragraphs are converted. Properties are optional, so "not said" stays distinct from "switched
 * off" and layers can be laid over each other. Both parts have to be read before they are asked.
 * Numbering also keeps running counters, so markers must be requested once per numbered paragraph,
 * in document order.
 */
#include "pdf_engine/conversion/word_styles.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

#include "foundation/lower_case.h"
#include "foundation/read_number.h"
#include "foundation/utf8.h"

namespace pdf_editor::convert::word {

// The prefix is up to the file, so "w:rPr" gives "rPr". The result points into `name` and lives no
// longer than that.
std::string_view local_name(const char* name) {
  const char* colon = std::strchr(name, ':');
  return colon ? colon + 1 : name;
}

// Gives an empty node if there is none. pugixml accepts lookups on empty nodes, so calls can be
// nested without checks.
pugi::xml_node child(pugi::xml_node node, std::string_view name) {
  for (pugi::xml_node it : node.children())
    if (it.type() == pugi::node_element && local_name(it.name()) == name) return it;
  return {};
}

// Null means absent, which callers tell apart from an empty value.
const char* attribute(pugi::xml_node node, std::string_view name) {
  for (pugi::xml_attribute it : node.attributes())
    if (local_name(it.name()) == name) return it.value();
  return nullptr;
}

/// Each paragraph compares names and takes texts: a long one would be gone through thousands of
/// times.
static std::string short_text(const char* text) {
  // Style ids and the `basedOn` references to them are cut alike, so long ones still match.
  constexpr size_t longest = 256;
  return std::string(foundation::first_characters(text, longest));
}

const char* child_value(pugi::xml_node node, std::string_view name) {
  return attribute(child(node, name), "val");
}

void each_element(pugi::xml_node node, const std::function<void(pugi::xml_node)>& use) {
  for (pugi::xml_node it : node.children())
    if (it.type() == pugi::node_element) {
      // A parent is handed out before its descendants, at every depth.
      use(it);
      each_element(it, use);
    }
}

RunProps RunProps::over(const RunProps& base) const {
  // Tests whether a value is present, not whether it is true: an explicit "not bold" wins over a
  // bold base. The list below is positional and must follow the order of the fields.
  auto pick = [](const auto& own, const auto& other) { return own ? own : other; };
  return {
      pick(size, base.size),           pick(bold, base.bold),         pick(italic, base.italic),
      pick(underline, base.underline), pick(strike, base.strike),     pick(mono, base.mono),
      pick(hidden, base.hidden),       pick(capitals, base.capitals), pick(height, base.height)};
}

// An absent element says nothing, one without a value means on. "none" is there for underlines,
// whose value names a kind of line.
std::optional<bool> on_off(pugi::xml_node element) {
  if (!element) return std::nullopt;
  const char* value = attribute(element, "val");
  constexpr std::string_view off[] = {"0", "off", "none", "false"};
  return !value || std::ranges::find(off, std::string_view(value)) == std::end(off);
}

RunProps read_run_properties(pugi::xml_node properties) {
  RunProps run{.bold = on_off(child(properties, "b")),
               .italic = on_off(child(properties, "i")),
               .underline = on_off(child(properties, "u")),
               .strike = on_off(child(properties, "strike")),
               .hidden = on_off(child(properties, "vanish")),
               .capitals = on_off(child(properties, "caps"))};
  if (const char* height = child_value(properties, "vertAlign"))
    run.height = std::string_view(height) == "superscript" ? Height::Raised
                 : std::string_view(height) == "subscript" ? Height::Lowered
                                                           : Height::OnLine;
  // Small capitals count as capitals unless full ones are already on, even where those are
  // switched off explicitly.
  if (!run.capitals.value_or(false))
    if (const auto small = on_off(child(properties, "smallCaps"))) run.capitals = small;
  // Unlike above, an explicit "off" for the single line is kept and the double one is not asked.
  if (!run.strike) run.strike = on_off(child(properties, "dstrike"));
  const pugi::xml_node fonts = child(properties, "rFonts");
  const char* font = attribute(fonts, "ascii");
  if (!font) font = attribute(fonts, "hAnsi");
  // Without a font name `mono` stays unset and is inherited. With one it is set either way, so a
  // proportional font overrides a mono base.
  if (font) {
    const std::string name = foundation::lower_case(font);
    constexpr std::string_view known[] = {"courier", "consolas", "mono",
                                          "menlo",   "monaco",   "lucida console"};
    // Parts of names are enough: "Courier New" matches "courier".
    run.mono = std::ranges::any_of(known, [&](auto part) { return name.find(part) != name.npos; });
  }
  if (const char* size = child_value(properties, "sz")) {
    float half_points = 0;
    const auto read = std::from_chars(size, size + std::strlen(size), half_points);
    // The file counts in half points, so "24" gives 12. Unreadable or infinite values leave the
    // size unset.
    if (read.ec == std::errc() && std::isfinite(half_points)) run.size = half_points / 2;
  }
  // Texts that came from web pages are small and shifted, which says the same.
  if (const char* shift = child_value(properties, "position"); shift && run.size && !run.height) {
    float half_points = 0;
    std::from_chars(shift, shift + std::strlen(shift), half_points);
    // The shift is in half points and the size in points, so the limit is a quarter of the size.
    // At size 12 a shift of 8 raises the text and 4 leaves it on the line. Unreadable text leaves
    // 0, which changes nothing.
    if (std::abs(half_points) > 0.5f * *run.size)
      run.height = half_points > 0 ? Height::Raised : Height::Lowered;
  }
  return run;
}

// Null and unknown names give no value, so an unset alignment is not mistaken for left.
std::optional<Align> alignment_of(const char* text) {
  const std::string_view name = text ? text : "";
  if (name == "left" || name == "start") return Align::Left;
  if (name == "center") return Align::Centre;
  if (name == "right" || name == "end") return Align::Right;
  if (name == "both" || name == "justify" || name == "distribute") return Align::Justified;
  return std::nullopt;
}

std::optional<uint8_t> small_number(const char* text) {
  return text ? foundation::read_number<uint8_t>(foundation::without_plus(text)) : std::nullopt;
}

void Styles::read(pugi::xml_node part) {
  const pugi::xml_node root = part.first_child();
  defaults_ = read_run_properties(child(child(child(root, "docDefaults"), "rPrDefault"), "rPr"));
  each_element(root, [&](pugi::xml_node element) {
    const char* id = attribute(element, "styleId");
    if (local_name(element.name()) != "style" || !id) return;
    const pugi::xml_node paragraph = child(element, "pPr"), numbers = child(paragraph, "numPr");
    // The id serves as the name until an element with a real name is found.
    Style style{.name = short_text(id),
                .list_level = small_number(child_value(numbers, "ilvl")).value_or(0),
                .run = read_run_properties(child(element, "rPr")),
                .outline_level = small_number(child_value(paragraph, "outlineLvl")),
                .align = alignment_of(child_value(paragraph, "jc")),
                .begins_page = on_off(child(paragraph, "pageBreakBefore"))};
    if (const char* name = child_value(element, "name")) style.name = short_text(name);
    if (const char* base = child_value(element, "basedOn")) style.based_on = short_text(base);
    if (const char* list = child_value(numbers, "numId")) style.list = short_text(list);
    // If an id occurs twice, the later style replaces the earlier one.
    styles_.insert_or_assign(short_text(id), std::move(style));
  });
}

// Begins with the style itself and goes on to its ancestors. The pointers lead into `styles_`, so
// they must not be kept across another read().
std::vector<const Style*> Styles::chain(const char* id) const {
  std::vector<const Style*> chain;
  std::string_view next = id ? id : "";
  constexpr size_t longest = 17;  // some are based on themselves
  // A style based on itself is listed until the limit stops the loop; an unknown or empty base
  // ends it sooner.
  while (!next.empty() && chain.size() < longest) {
    auto style = styles_.find(next);
    if (style == styles_.end()) break;
    chain.push_back(&style->second);
    next = style->second.based_on;
  }
  return chain;
}

RunProps Styles::run_properties(const char* id, const RunProps& base) const {
  RunProps run = base;
  const auto styles = chain(id);
  // Goes from the farthest ancestor to the style itself, so the nearest setting wins. With base
  // size 10, parent 12 and none in the style, the result is 12.
  for (auto style = styles.rbegin(); style != styles.rend(); ++style) run = (*style)->run.over(run);
  return run;
}

void Numbering::read(pugi::xml_node part) {
  // Needed only while reading. Lists that use the same definition share it, and `lists_` keeps it
  // alive afterwards.
  std::map<std::string, std::shared_ptr<const Definition>> definitions;
  each_element(part.first_child(), [&](pugi::xml_node element) {
    const std::string_view name = local_name(element.name());
    if (name == "abstractNum" && attribute(element, "abstractNumId")) {
      auto definition = std::make_shared<Definition>();
      each_element(element, [&](pugi::xml_node it) {
        const auto index = small_number(attribute(it, "ilvl"));
        // Levels run from 0 to 8; marker() relies on the same nine.
        if (local_name(it.name()) != "lvl" || !index || *index > 8) return;
        Level& level = (*definition)[*index];
        const char *format = child_value(it, "numFmt"), *text = child_value(it, "lvlText");
        const char* start = child_value(it, "start");
        level = {short_text(format ? format : "decimal"), short_text(text ? text : ""), 1};
        // If the number cannot be read, the 1 set above remains.
        if (start) std::from_chars(start, start + std::strlen(start), level.start);
      });
      definitions[short_text(attribute(element, "abstractNumId"))] = std::move(definition);
    } else if (const char* used = name == "num" ? child_value(element, "abstractNumId") : nullptr) {
      const char* id = attribute(element, "numId");
      // A list is kept only if its definition came earlier in the part; otherwise marker() treats
      // it as unknown.
      if (auto found = definitions.find(used); found != definitions.end() && id)
        lists_[short_text(id)] = found->second;
    }
  });
}

std::string Numbering::marker(const std::string& list, uint8_t wanted) {
  constexpr std::string_view bullets[] = {"•", "◦", "▪"};
  // Deeper levels are counted as the ninth.
  const size_t level = std::min<size_t>(wanted, 8);
  auto found = lists_.find(list);
  // An unknown list still gets a bullet by depth, level 4 for instance "◦", and no counter is
  // touched.
  if (found == lists_.end()) return std::string(bullets[level % 3]);
  const Definition& definition = *found->second;
  auto before = [](const Level& it) { return it.start > 0 ? it.start - 1 : 0; };
  // Counters belong to the list, not to its definition, so lists that share one count separately.
  auto [entry, is_new] = counters_.try_emplace(list);
  auto& counters = entry->second;
  // Each item sets the levels below it back: after 2.3, an item on the top level is 3, and the
  // next one under it 3.1. They are set one below their start because counting comes before use.
  for (size_t i = 0; i < 9; ++i)
    if (is_new || i > level) counters[i] = before(definition[i]);
  if (counters[level] < UINT32_MAX) ++counters[level];

  const Level& own = definition[level];
  // The counter has already moved on, so items without a visible marker are counted too.
  if (own.format == "none") return "";
  if (own.format == "bullet") return std::string(bullets[level % 3]);
  if (own.text.empty()) return format_list_number(counters[level], own.format);
  std::string text = own.text;
  for (size_t i = 0; i <= level; ++i) {
    const std::string place = "%" + std::to_string(i + 1);
    // A higher level that has had no item yet shows as 1, so a list that begins on its second
    // level reads "1.1" and not "0.1". The number's own full stops go, as the pattern brings its
    // own.
    std::string number = format_list_number(std::max(counters[i], 1u), definition[i].format);
    while (number.ends_with('.')) number.pop_back();
    // With counters 2 and 3, "%1.%2." becomes "2.3.". The search goes on behind the inserted
    // number and so does not look into it again.
    for (size_t at = text.find(place); at != text.npos; at = text.find(place, at + number.size()))
      text.replace(at, place.size(), number);
  }
  return text;
}

}  // namespace pdf_editor::convert::word
