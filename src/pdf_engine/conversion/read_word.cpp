/*
 * Turns a Word package into a Document of blocks, notes, headers and footers. WordReader first
 * loads the main part, styles, numbering and relations, then walks the body: read_blocks hands
 * paragraphs and tables on, paragraphs gather runs in a Filling, and finish() and emit() turn that
 * into blocks. The walkers return nothing; trouble collects in error_ and budget_, which read()
 * checks at the end. The order of steps matters: the body collects the note references that
 * read_notes resolves, and read_frames comes last because it changes targets_ and in_frame_ for
 * good.
 */
#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

#include "foundation/utf8.h"
#include "pdf_engine/conversion/package.h"
#include "pdf_engine/conversion/readers.h"
#include "pdf_engine/conversion/signs.h"
#include "pdf_engine/conversion/word_styles.h"

namespace pdf_editor::convert {
namespace {

using namespace word;
using pugi::xml_node;

// Bounds the recursion of read_blocks and read_inline. Content nested deeper is dropped without an
// error.
constexpr int deepest = 32;

// Counts levels below the node without recursion, so that a very deep tree cannot exhaust the
// stack while it is being measured. For a first child with one child of its own, followed by a
// plain sibling, the answer is 2.
size_t depth_of(xml_node node) {
  size_t most = 0, depth = 0;
  for (xml_node it = node.first_child(); it;) {
    most = std::max(most, ++depth);
    if (it.first_child()) {
      it = it.first_child();
      continue;
    }
    // From here on depth is the number of levels above "it", so each step up to a parent takes one
    // off.
    --depth;
    while (it && !it.next_sibling()) {
      it = it.parent();
      // Must come before the decrement: at the starting node depth is already 0, and the unsigned
      // value would wrap.
      if (it == node) return most;
      --depth;
    }
    it = it.next_sibling();
  }
  return most;
}

// Good for one read(): the budgets, the notes and in_frame_ are not reset afterwards.
class WordReader {
 public:
  explicit WordReader(Package package) : package_(std::move(package)) {}

  Result<Document, Failure> read() {
    // Stands when the package has no usable relations or none that names a main document.
    std::string main = "word/document.xml";
    pugi::xml_document part;
    if (TRY(load("_rels/.rels", part)))
      each_element(part, [&](xml_node it) {
        const char *type = attribute(it, "Type"), *target = attribute(it, "Target");
        // Compared by its ending, because the transitional and the strict form of the standard put
        // different prefixes before it.
        if (type && target && std::string_view(type).ends_with("/officeDocument"))
          main = resolved("", target);
      });
    pugi::xml_document body_part, styles, numbering;
    if (!TRY(load(main, body_part))) return Err(Failure::Damaged);
    // Styles, numbering and notes are looked for under fixed names beside the main part, not
    // through its relations.
    folder_ = std::filesystem::path(main).parent_path().string();
    if (TRY(load(resolved(folder_, "styles.xml"), styles))) styles_.read(styles);
    if (TRY(load(resolved(folder_, "numbering.xml"), numbering))) numbering_.read(numbering);
    // Has to precede read_blocks, which looks up links and pictures by their ids in targets_.
    TRY(read_targets(main));
    Document document;
    if (TRY(load("docProps/core.xml", part)))
      each_element(part, [&](xml_node it) {
        if (document.title.empty() && local_name(it.name()) == "title")
          document.title = it.text().get();
      });
    xml_node body;
    each_element(body_part, [&](xml_node it) {
      if (!body && local_name(it.name()) == "body") body = it;
    });
    if (!body) return Err(Failure::Damaged);
    read_blocks(body, document.blocks, 0);
    // Needs the body to be read already, since read_run fills notes_ as it meets the references.
    append_notes(document.blocks, TRY(read_notes()));
    TRY(read_frames(body, document));
    // read_blocks and what it calls cannot return a failure; they stop early through must_stop(),
    // and here the reason becomes the result. Without these checks a document cut short would pass
    // as complete.
    if (error_) return Err(*error_);
    if (budget_.is_spent()) return Err(Failure::TooLarge);
    return document;
  }

 private:
  /// A paragraph while it is read: pictures and page breaks cut it in pieces.
  struct Filling {
    // "empty" is what "paragraph" goes back to after each piece. It has the kind and alignment but
    // no list marker or heading number, so these appear on the first piece alone.
    Paragraph paragraph, empty;
    std::vector<Block>& blocks;
    // Tells read_paragraph whether anything came out, so that a paragraph holding just a picture
    // leaves no empty one behind.
    bool has_emitted = false;
    size_t characters = 0;
    // "size" belongs to the run being read; "largest" takes it over once that run has visible
    // text.
    float size = 11, largest = 0;
    bool all_bold = true;
  };

  /// A field whose result stands between other runs: "HYPERLINK …", "PAGE".
  struct Field {
    // The code may arrive in several runs; "link" stays empty until begin_result has parsed it.
    std::string code, link;
    bool has_result = false;
    bool is_number = false;  ///< the program puts in what is true here
    bool is_contents = false;
  };

  /// What a part of the package refers to.
  Result<void, Failure> read_targets(const std::filesystem::path& name) {
    // Ids count within one part, so the table is replaced, not extended. A caller that needs the
    // old one must save it, as read_notes does.
    targets_.clear();
    pugi::xml_document part;
    const std::string folder = name.parent_path().string();
    // For "word/document.xml" this asks for "_rels/document.xml.rels" relative to "word". A part
    // without relations leaves the table empty.
    if (TRY(load(resolved(folder, "_rels/" + name.filename().string() + ".rels"), part)))
      each_element(part, [&](xml_node it) {
        const char *id = attribute(it, "Id"), *target = attribute(it, "Target");
        const char* mode = attribute(it, "TargetMode");
        // External targets stay as written, since they are not paths within the package.
        if (id && target)
          targets_[id] = mode && std::string_view(mode) == "External" ? std::string(target)
                                                                      : resolved(folder, target);
      });
    return {};
  }

  /// Of the sections, which may all have their own, the first that has any.
  Result<void, Failure> read_frames(xml_node body, Document& document) {
    // emplace keeps the first entry of a kind, so later sections fill gaps but replace nothing.
    std::map<std::string, std::string> parts;  // by kind, "headerReference first"
    bool has_first = false;
    each_element(body, [&](xml_node section) {
      if (local_name(section.name()) != "sectPr") return;
      // Evaluated before this section's references are added, so the flag comes from the section
      // that supplies the first of them.
      if (parts.empty()) has_first = on_off(child(section, "titlePg")).value_or(false);
      for (xml_node it : section.children()) {
        const char *id = attribute(it, "id"), *type = attribute(it, "type");
        // Ids become part names here, while targets_ still belongs to the main part; the loop
        // below replaces it.
        const auto target = targets_.find(id ? id : "");
        if (local_name(it.name()).ends_with("erReference") && type && target != targets_.end())
          parts.emplace(std::string(local_name(it.name())) + " " + type, target->second);
      }
    });
    // Comes before the list of places, which takes pointers into first_frame.
    if (has_first) document.first_frame.emplace();
    const std::pair<std::string, std::vector<Block>*> places[] = {
        {"headerReference default", &document.frame.header},
        {"footerReference default", &document.frame.footer},
        {"headerReference first", has_first ? &document.first_frame->header : nullptr},
        {"footerReference first", has_first ? &document.first_frame->footer : nullptr}};
    // From now on paragraphs start no page breaks of their own, note references are ignored and
    // page fields become placeholders.
    in_frame_ = true;
    for (const auto& [kind, blocks] : places) {
      pugi::xml_document part;
      const auto name = parts.find(kind);
      if (!blocks || name == parts.end() || !TRY(load(name->second, part))) continue;
      TRY(read_targets(name->second));
      read_blocks(part.first_child(), *blocks, 0);
    }
    return {};
  }

  /// Footnotes and endnotes in the order in which the text refers to them.
  Result<std::vector<std::vector<Block>>, Failure> read_notes() {
    // One slot for each reference, so slot i belongs to the number i + 1 in the text. The size is
    // fixed before reading, because references inside notes make notes_ grow further.
    std::vector<std::vector<Block>> notes(notes_.size());
    auto targets = targets_;
    for (const std::string kind : {"footnote", "endnote"}) {
      pugi::xml_document part;
      // Saves loading a part to which the text never refers.
      if (std::ranges::none_of(notes_, [&](auto& it) { return it.first == kind; })) continue;
      const std::string name = resolved(folder_, kind + "s.xml");
      if (!TRY(load(name, part))) continue;
      TRY(read_targets(name));
      // A multimap, because several references may name the same note; each then gets its own copy
      // of the blocks.
      std::multimap<std::string, size_t, std::less<>> places;
      // Notes may have notes, which nobody sees.
      for (size_t i = 0; i < notes.size(); ++i)
        if (notes_[i].first == kind) places.emplace(notes_[i].second, i);
      for (xml_node it : part.first_child().children()) {
        const char* id = attribute(it, "id");
        const auto [first, end] = places.equal_range(std::string_view(id ? id : ""));
        for (auto place = first; place != end; ++place) read_blocks(it, notes[place->second], 0);
      }
    }
    // read_frames still has to resolve header and footer ids of the main part.
    targets_ = std::move(targets);
    return notes;
  }

  // Answers false for a part that is absent, malformed or has a document type, which callers may
  // treat as missing. A failure is kept for what must end the whole read, such as too much
  // content.
  Result<bool, Failure> load(const std::string& name, pugi::xml_document& part) {
    auto text = TRY(package_.read(name, part_bytes_));
    if (!text) return false;
    // All parts share one allowance. This counts on read() keeping to the limit it is given, as
    // the unsigned difference would otherwise wrap.
    part_bytes_ -= text->size();
    // A cheap upper measure of elements and attributes, taken before the parser spends memory on
    // them. An element with one attribute and an end tag counts 3: two "<" and one "=". The sum
    // runs over all loaded parts.
    marks_ += static_cast<size_t>(std::ranges::count(*text, '<') + std::ranges::count(*text, '='));
    if (marks_ > 3'000'000) return Err(Failure::TooLarge);
    // Entities that a document declares for itself can grow without end: they are not read.
    const bool is_fine =
        part.load_buffer(text->data(), text->size(),
                         pugi::parse_default | pugi::parse_ws_pcdata | pugi::parse_doctype)
            .status == pugi::status_ok;
    // The declaration shows up as a node because parse_doctype is set above; without that flag the
    // parser would skip it silently.
    for (xml_node it : part.children())
      if (it.type() == pugi::node_doctype) return false;
    // What reads a part goes down with its elements.
    constexpr size_t most_levels = 256;
    // read_rows, read_cells and nested rubies keep no depth count that stops them, so this limit
    // is what bounds their recursion.
    if (depth_of(part) > most_levels) return Err(Failure::TooLarge);
    return is_fine;
  }

  // Asked between blocks and between rows, so a paragraph that has been started is read to its
  // end.
  bool must_stop() const { return error_ || budget_.is_spent(); }

  // Wrappers such as content controls and insertions are opened and their blocks land in the same
  // list. Elements not named here, deletions among them, are passed over.
  void read_blocks(xml_node container, std::vector<Block>& blocks, int depth) {
    if (depth > deepest) return;
    for (xml_node it : container.children()) {
      if (must_stop()) return;
      const std::string_view name = local_name(it.name());
      if (name == "p") read_paragraph(it, blocks);
      if (name == "tbl") read_table(it, blocks, depth);
      if (name == "sdt") read_blocks(child(it, "sdtContent"), blocks, depth + 1);
      if (name == "ins" || name == "moveTo" || name == "smartTag" || name == "customXml")
        read_blocks(it, blocks, depth + 1);
    }
  }

  void read_paragraph(xml_node element, std::vector<Block>& blocks) {
    const xml_node properties = child(element, "pPr");
    const char* style = child_value(properties, "pStyle");
    const auto chain = styles_.chain(style);
    Paragraph paragraph;
    // The first source that gives a level wins: the style's id, then the names and outline levels
    // along the chain, then the paragraph's own outline level.
    std::optional<uint8_t> level = style ? heading_level_of_style(style) : std::nullopt;
    auto by_outline = [](std::optional<uint8_t> outline) -> std::optional<uint8_t> {
      // Outline levels count from 0, and 9 means body text. So 0 becomes heading 1, 2 becomes
      // heading 3, and 5 is held down to 3.
      if (!outline || *outline >= 9) return std::nullopt;
      return static_cast<uint8_t>(std::min(*outline + 1, 3));
    };
    for (const Style* it : chain) {
      if (!level) level = heading_level_of_style(it->name);
      if (!level) level = by_outline(it->outline_level);
    }
    if (!level) level = by_outline(small_number(child_value(properties, "outlineLvl")));
    if (level) paragraph.kind = ParagraphKind::Heading, paragraph.level = *level;

    // Going backwards lets the front of the chain win, as the forward loops do by keeping the
    // first value they find.
    for (auto it = chain.rbegin(); it != chain.rend(); ++it)
      if ((*it)->align) paragraph.align = *(*it)->align;
    if (auto align = alignment_of(child_value(properties, "jc"))) paragraph.align = *align;

    paragraph.leftwards = on_off(child(properties, "bidi"));

    // An explicit "off" on the paragraph also counts as set, and keeps a style from starting a
    // page.
    auto begins_page = on_off(child(properties, "pageBreakBefore"));
    for (const Style* it : chain)
      if (!begins_page) begins_page = it->begins_page;
    if (begins_page.value_or(false) && !in_frame_) blocks.emplace_back(PageBreak{});

    const xml_node numbers = child(properties, "numPr");
    std::optional<std::string> list;
    uint8_t list_level = small_number(child_value(numbers, "ilvl")).value_or(0);
    if (const char* id = child_value(numbers, "numId")) list = id;
    // When the list comes from a style, its level comes along and replaces the paragraph's own.
    for (const Style* it : chain)
      if (!list && it->list) list = it->list, list_level = it->list_level;
    // Only this copy gets the marker or number; "paragraph" stays without it as the pattern for
    // later pieces.
    Paragraph first = paragraph;
    // The id "0" switches off a list inherited from a style. It then gets neither a marker nor the
    // indent below, which is for paragraphs that mention no list.
    if (list && *list != "0") {
      std::string marker = numbering_.marker(*list, list_level);
      if (level)
        number_heading(first, marker);
      else
        first.marker = std::move(marker), first.list_level = list_level;
    } else if (!list) {
      const xml_node indent = child(properties, "ind");
      const char* left = attribute(indent, "left");
      if (!left) left = attribute(indent, "start");
      // Widths are twentieths of a point, so a step is 18 points: 720 gives 2, 900 rounds up to 3,
      // 10000 is held at 6. Clamping comes before the cast, because a negative float has no
      // defined value as uint8_t.
      first.indent = paragraph.indent =
          static_cast<uint8_t>(std::clamp(std::round(number(left) / 360), 0.f, 6.f));
    }
    Filling filling{.paragraph = std::move(first), .empty = paragraph, .blocks = blocks};
    read_inline(element, styles_.run_properties(style, styles_.defaults()), "", filling, 1);
    // Forced if nothing came out so far, so that an empty paragraph survives as a block.
    finish(filling, !filling.has_emitted);
  }

  // Reads the leading number and ignores what follows: "54pt" gives 54. Null, text without a
  // number, overflow and infinity give 0, which the size checks take as not given.
  static float number(const char* text) {
    float value = 0;
    if (text) std::from_chars(text, text + std::strlen(text), value);
    return std::isfinite(value) ? value : 0;
  }

  // "link" is the target of the enclosing hyperlink, or empty. It is handed down so that runs
  // within nested wrappers keep it.
  void read_inline(xml_node container, const RunProps& base, const std::string& link,
                   Filling& filling, int depth) {
    if (depth > deepest) return;
    for (xml_node it : container.children()) {
      const std::string_view name = local_name(it.name());
      if (name == "r") {
        read_run(it, base, link, filling);
      } else if (name == "hyperlink") {
        const char* id = attribute(it, "id");
        auto target = targets_.find(id ? id : "");
        // A hyperlink whose target is unknown or not accepted keeps its text and the outer link.
        const bool leads = target != targets_.end() && is_link_target(target->second);
        read_inline(it, base, leads ? target->second : link, filling, depth + 1);
      } else if (name == "sdt") {
        read_inline(child(it, "sdtContent"), base, link, filling, depth + 1);
      } else if (name == "oMath" || name == "oMathPara") {
        // Formulas bypass read_run, so they do the counting here. Clearing all_bold keeps a line
        // with a formula from being taken for a level 3 heading.
        const std::string text = formula_text(it);
        budget_.text(text.size(), link.size());
        push_run(filling.paragraph, text, {}, link);
        filling.characters += foundation::count_characters(text);
        filling.all_bold = false;
      } else if (name == "fldSimple") {
        const char* code = attribute(it, "instr");
        // The whole code is known at once, so the result begins right away, and the field stays
        // open while its content is read.
        fields_.push_back({code ? code : ""});
        begin_result(filling);
        read_inline(it, base, link, filling, depth + 1);
        fields_.pop_back();
      } else if (name == "ins" || name == "moveTo" || name == "bdo" || name == "dir" ||
                 name == "smartTag" || name == "customXml") {
        read_inline(it, base, link, filling, depth + 1);
      }
    }
  }

  // Needs an open field. Parses the code gathered so far and marks the innermost field, which
  // read_run then consults for each piece of text.
  void begin_result(Filling& filling) {
    Field& field = fields_.back();
    field.has_result = true;
    std::string_view code = field.code;
    // The minimum covers a code of nothing but blanks, where the search gives npos and the whole
    // view has to go.
    code.remove_prefix(std::min(code.find_first_not_of(" \t"), code.size()));
    const std::string_view name = code.substr(0, code.find_first_of(" \t\\\""));
    if (name == "HYPERLINK") {
      const size_t start = code.find('"');
      // Takes what stands between the first two quotes: HYPERLINK "x" \h gives x.
      if (start != code.npos) code = code.substr(start + 1);
      code = code.substr(0, code.find('"'));
      if (is_link_target(code)) field.link = code;
    }
    field.is_contents = name == "TOC";
    field.is_number = in_frame_ && (name == "PAGE" || name == "NUMPAGES");
    // Puts in one placeholder character. While this field is open, add() in read_run drops the
    // stored result, or the old number would stand beside it. In the body the stored text is kept
    // instead.
    if (field.is_number)
      push_run(filling.paragraph, std::string(1, name == "PAGE" ? page_number : page_count));
  }

  // Follows a field through "begin", its code, "separate", its result and "end". A "separate" or
  // "end" with no open field is ignored.
  void field_character(const char* type, Filling& filling) {
    const std::string_view name = type ? type : "";
    constexpr size_t most = 100;  // within each other
    if (name == "begin" && fields_.size() < most) fields_.emplace_back();
    if (fields_.empty()) return;
    if (name == "separate") begin_result(filling);
    if (name != "end") return;
    if (!fields_.back().has_result) {  // programs may leave the result out
      begin_result(filling);
      // The view may point into the field's code, so it has to be used before the field is popped.
      const std::string_view text = button_text(fields_.back().code);
      budget_.text(text.size(), 0);
      push_run(filling.paragraph, text);
      filling.characters += foundation::count_characters(text);
    }
    fields_.pop_back();
  }

  void read_run(xml_node element, const RunProps& base, const std::string& outer_link,
                Filling& filling) {
    const xml_node properties = child(element, "rPr");
    // Properties set on the run itself come first, then its character style, then what the
    // paragraph passes down.
    const RunProps run = read_run_properties(properties)
                             .over(styles_.run_properties(child_value(properties, "rStyle"), {}))
                             .over(base);
    // Nothing within a hidden run is looked at, so a note reference there gets no number either.
    if (run.hidden.value_or(false)) return;
    // A table of contents consists of links, and Word shows them without their lines.
    const bool is_contents = std::ranges::any_of(fields_, &Field::is_contents);
    const RunStyle style{run.bold.value_or(false), run.italic.value_or(false),
                         run.underline.value_or(false) && !is_contents, run.strike.value_or(false),
                         run.mono.value_or(false)};
    filling.size = run.size.value_or(11);
    // The one way for a run's text into the paragraph: it applies the run's look, picks the link,
    // charges the budget and updates what finish() uses to guess headings.
    auto add = [&](std::string text) {
      if (std::ranges::any_of(fields_, &Field::is_number)) return;
      if (run.capitals.value_or(false)) text = in_capitals(text);
      text = at_height(text, run.height.value_or(Height::OnLine));
      // Searches from the innermost open field outwards; a field's link takes precedence over that
      // of the enclosing hyperlink.
      const auto field = std::ranges::find_if_not(fields_.rbegin(), fields_.rend(),
                                                  &std::string::empty, &Field::link);
      const std::string& link = field == fields_.rend() ? outer_link : field->link;
      budget_.text(text.size(), link.size());
      push_run(filling.paragraph, text, style, link);
      // Blanks do not count, so a large or plain space cannot sway the heading guess. "a b\n" has
      // 4 characters, of which 2 are visible.
      const size_t visible = foundation::count_characters(text) -
                             static_cast<size_t>(std::ranges::count_if(
                                 text, [](char c) { return c == ' ' || c == '\t' || c == '\n'; }));
      if (visible == 0) return;
      filling.characters += visible;
      filling.largest = std::max(filling.largest, filling.size);
      filling.all_bold &= style.bold;
    };
    for (xml_node it : element.children()) {
      const std::string_view name = local_name(it.name());
      if (name == "t") {
        add(it.text().get());
      } else if (name == "br" || name == "cr") {
        const char* type = attribute(it, "type");
        if (name == "br" && type && std::string_view(type) == "page") {
          // The text so far must go out before the break; what follows continues in a fresh piece.
          // Other kinds of break become a line feed.
          finish(filling, false);
          emit(filling, PageBreak{});
        } else {
          add("\n");
        }
      } else if (name == "tab" || name == "ptab") {
        add("\t");
      } else if (name == "sym") {
        const char *font = attribute(it, "font"), *code = attribute(it, "char");
        add(sign_of(font ? font : "", code ? std::strtoul(code, nullptr, 16) : 0));
      } else if (name == "footnoteReference" || name == "endnoteReference") {
        const char* id = attribute(it, "id");
        // Headers and footers are read after the notes were collected, so a reference there could
        // no longer get its text.
        if (!id || in_frame_) continue;
        // Cutting off the ending leaves "footnote" or "endnote", the kinds that read_notes looks
        // for.
        notes_.emplace_back(name.substr(0, name.size() - std::strlen("Reference")), id);
        // Footnotes and endnotes share one count, and the entry is added first so that numbering
        // starts at 1.
        add(raised_number(notes_.size()));
      } else if (name == "ruby") {
        read_inline(child(it, "rubyBase"), base, outer_link, filling, 1);
      } else if (name == "fldChar") {
        field_character(attribute(it, "fldCharType"), filling);
      } else if (name == "instrText") {
        // Appends, since programs split a code over several runs; once the result has begun the
        // code is closed.
        if (!fields_.empty() && !fields_.back().has_result) fields_.back().code += it.text().get();
      } else if (name == "noBreakHyphen") {
        add("-");
      } else if (name == "drawing" || name == "pict" || name == "object") {
        read_picture(it, filling);
      } else if (name == "AlternateContent") {
        // The same drawing, once for new programs and once for old ones.
        read_run_content(child(it, "Choice"), filling);
        // Emoji are letters for old programs only.
        for (xml_node old : child(it, "Fallback").children())
          if (local_name(old.name()) == "t") add(old.text().get());
      }
    }
  }
  // Takes pictures and leaves text alone, so that a letter does not appear twice beside the one
  // read from "Fallback".
  void read_run_content(xml_node container, Filling& filling) {
    for (xml_node it : container.children()) {
      const std::string_view name = local_name(it.name());
      if (name == "drawing" || name == "pict" || name == "object") read_picture(it, filling);
    }
  }

  // Charges the budget and notes that the paragraph has produced something.
  void emit(Filling& filling, Block block) {
    budget_.block();
    filling.has_emitted = true;
    filling.blocks.push_back(std::move(block));
  }

  // Closes the current piece and starts the next one from the pattern. A piece without runs or
  // marker is dropped unless forced.
  void finish(Filling& filling, bool force) {
    Paragraph paragraph = std::exchange(filling.paragraph, filling.empty);
    detect_list_marker(paragraph);
    // Guesses a heading from its looks if the styles named none. Lists and pieces of more than 160
    // characters stay as they are.
    if (paragraph.kind != ParagraphKind::Heading && !paragraph.marker && filling.characters > 0 &&
        filling.characters <= 160) {
      // So 20 points give level 1, 16 give level 2, and 13 give level 3 if every visible run is
      // bold; 13 points in plain type remain text.
      const int level = filling.largest >= 19.5f                    ? 1
                        : filling.largest >= 15                     ? 2
                        : filling.largest >= 13 && filling.all_bold ? 3
                                                                    : 0;
      if (level > 0)
        paragraph.kind = ParagraphKind::Heading, paragraph.level = static_cast<uint8_t>(level);
    }
    // Each piece is judged by its own text, not by what stood before a picture or break.
    filling.characters = 0, filling.largest = 0, filling.all_bold = true;
    if (force || !paragraph.runs.empty() || paragraph.marker) emit(filling, std::move(paragraph));
  }

  /// Pictures are mirrored first, then turned clockwise.
  static void turn(Image& image, float degrees, bool flips_x, bool flips_y) {
    // A vertical flip equals a horizontal one plus a half turn, and both flips together are just
    // the half turn. With 90 degrees and a vertical flip the image is mirrored and turned by 270.
    // An angle of 0 leaves "degrees" unset, which read_turn relies on.
    image.mirrored = flips_x != flips_y;
    degrees = std::fmod(degrees + (flips_y ? 180 : 0), 360.f);
    if (degrees != 0) image.degrees = degrees;
  }

  /// Old drawings: "width:54pt;height:38.25pt;rotation:90;flip:x". They are turned first.
  static void read_old_shape(const char* style, Image& image) {
    std::pair<float, float> size;
    float degrees = 0;
    bool flips_x = false, flips_y = false;
    for (std::string_view rest = style ? style : ""; !rest.empty();) {
      const std::string_view part = rest.substr(0, rest.find(';'));
      // Removes the part with its semicolon; the minimum covers a last part that has none.
      rest.remove_prefix(std::min(part.size() + 1, rest.size()));
      const std::string value(part.substr(std::min(part.find(':') + 1, part.size())));
      // Lengths in other units are ignored, and the picture then has no size from here.
      const bool is_length = value.ends_with("pt");
      if (is_length && part.starts_with("width:")) size.first = number(value.c_str());
      if (is_length && part.starts_with("height:")) size.second = number(value.c_str());
      constexpr float parts = 65536;  // of a degree, as "5898240fd"
      // With the ending "fd" the number is divided by 65536, so "5898240fd" is 90 degrees; without
      // it the number is in degrees.
      if (part.starts_with("rotation:"))
        degrees = number(value.c_str()) / (value.ends_with("fd") ? parts : 1);
      if (part.starts_with("flip:")) flips_x = value.contains('x'), flips_y = value.contains('y');
    }
    if (size.first > 0 && size.second > 0) image.size = size;
    // turn() mirrors first, while here the turn comes first. Swapping the two reverses the angle
    // under a single flip, so 90 with flip:x becomes -90. Two flips amount to a half turn, for
    // which the order makes no difference.
    turn(image, flips_x == flips_y ? degrees : -degrees, flips_x, flips_y);
  }

  /// Their text stands behind what was said before them.
  void read_text_boxes(xml_node element, Filling& filling) {
    std::vector<xml_node> boxes;
    each_element(element, [&](xml_node it) {
      const std::string_view name = local_name(it.name()), parent = local_name(it.parent().name());
      if (name == "txbxContent" && parent != "Fallback") boxes.push_back(it);
    });
    constexpr int most_nested = 4;
    // Boxes restart the depth of read_blocks at 1, so their nesting needs a limit of its own.
    if (boxes.empty() || boxes_ >= most_nested) return;
    finish(filling, false);
    ++boxes_;
    read_blocks(boxes.front(), filling.blocks, 1);
    for (size_t i = 1; i < boxes.size(); ++i) {
      bool is_inside = false;  // another box, and read with it
      // An inner box is met again when the paragraphs of the outer one are read; taking it here as
      // well would double its text.
      for (xml_node it = boxes[i].parent(); it && it != element; it = it.parent())
        is_inside |= local_name(it.name()) == "txbxContent";
      if (!is_inside) read_blocks(boxes[i], filling.blocks, 1);
    }
    --boxes_;
    // The blocks went in without emit(), so the flag is set by hand; otherwise an empty paragraph
    // would follow.
    filling.has_emitted = true;
  }

  /// Answers the size that a turned picture had before; in its place the text may have another.
  static std::optional<std::pair<float, float>> read_turn(xml_node form, Image& image) {
    const auto is_set = [&](const char* name) {
      const char* value = attribute(form, name);
      return value && (value == std::string_view("1") || value == std::string_view("true"));
    };
    constexpr float units = 60000;  // in a degree
    // A "rot" of 5400000 is 90 degrees.
    turn(image, number(attribute(form, "rot")) / units, is_set("flipH"), is_set("flipV"));
    // An unturned picture keeps the size given by the text.
    if (!image.degrees) return std::nullopt;
    constexpr float of_point = 12700;
    const xml_node size = child(form, "ext");
    const float w = number(attribute(size, "cx")), h = number(attribute(size, "cy"));
    return w > 0 && h > 0 ? std::optional(std::pair(w / of_point, h / of_point)) : std::nullopt;
  }

  void read_picture(xml_node element, Filling& filling) {
    const char* id = nullptr;
    xml_node extent, shape, cut, form;
    each_element(element, [&](xml_node it) {
      const std::string_view name = local_name(it.name());
      if (!id && name == "imagedata") id = attribute(it, "id");
      if (!id && name == "blip") id = attribute(it, "embed");
      if (!extent && name == "extent") extent = it;
      if (!shape && name == "shape") shape = it;
      if (!cut && name == "srcRect") cut = it;
      // Accepts the transform two levels below "pic", so that of a surrounding group or shape is
      // not mistaken for the picture's.
      if (!form && name == "xfrm" && local_name(it.parent().parent().name()) == "pic") form = it;
    });
    // Done before the search for a picture, since a drawing may hold text boxes and no picture at
    // all.
    read_text_boxes(element, filling);
    auto target = targets_.find(id ? id : "");
    if (target == targets_.end()) return;
    // A picture used many times is read and charged once, and its bytes are shared. A failed or
    // missing one stays as a null entry and is skipped below without another try.
    auto [picture, is_new] = pictures_.try_emplace(target->second);
    if (is_new) {
      auto bytes = package_.read(target->second, 64 << 20);
      if (!bytes) {
        // Keeps the first failure; must_stop() then ends the walk.
        if (!error_) error_ = bytes.error();
      } else if (*bytes) {
        budget_.picture((*bytes)->size());
        picture->second = std::make_shared<const std::string>(std::move(**bytes));
      }
    }
    if (!picture->second) return;
    Image image{picture->second};
    constexpr float units = 12700;  // in a point
    // Missing attributes read as 0, so an absent extent leads on to the older shape style. 914400
    // units make 72 points.
    if (const float w = number(attribute(extent, "cx")), h = number(attribute(extent, "cy"));
        w > 0 && h > 0)
      image.size = {w / units, h / units};
    else if (shape)
      read_old_shape(attribute(shape, "style"), image);
    if (form)
      if (const auto size = read_turn(form, image)) image.size = size;
    constexpr float whole = 100000;
    // The cut is given in 100000ths of a side: 25000 removes a quarter. Without a cut the four
    // values are 0.
    image.crop = sound({number(attribute(cut, "l")) / whole, number(attribute(cut, "t")) / whole,
                        number(attribute(cut, "r")) / whole, number(attribute(cut, "b")) / whole});
    // Text before the picture goes out first, which keeps the order of the document.
    finish(filling, false);
    emit(filling, std::move(image));
  }

  void read_table(xml_node element, std::vector<Block>& blocks, int depth) {
    auto table = std::make_shared<Table>();
    table->leftwards = on_off(child(child(element, "tblPr"), "bidiVisual")).value_or(false);
    for (xml_node it : child(element, "tblGrid").children())
      if (local_name(it.name()) == "gridCol")
        table->column_widths.push_back(number(attribute(it, "w")));
    read_rows(element, *table, depth);
    // Without a marked header, a first row that is all bold is taken for one.
    if (!table->rows.empty() && !table->rows.front().is_header)
      table->rows.front().is_header = is_all_bold(table->rows.front());
    blocks.push_back(std::move(table));
  }

  void read_rows(xml_node container, Table& table, int depth) {
    for (xml_node it : container.children()) {
      const std::string_view name = local_name(it.name());
      if (must_stop()) return;
      if (name == "tbl") continue;
      if (name != "tr") {
        // Rows may sit in content controls or insertions; their rows join the same table.
        read_rows(it, table, depth);
        continue;
      }
      budget_.block();
      TableRow row{.is_header = on_off(child(child(it, "trPr"), "tblHeader")).value_or(false)};
      read_cells(it, row, depth);
      table.rows.push_back(std::move(row));
    }
  }

  void read_cells(xml_node container, TableRow& row, int depth) {
    for (xml_node it : container.children()) {
      const std::string_view name = local_name(it.name());
      if (name == "sdt" || name == "sdtContent" || name == "customXml" || name == "ins")
        read_cells(it, row, depth);
      if (name != "tc") continue;
      const xml_node properties = child(it, "tcPr");
      TableCell cell;
      const auto span = small_number(child_value(properties, "gridSpan")).value_or(1);
      // Keeps the span between 1 and 64: a span of 0 becomes 1, and 100 becomes 64.
      cell.columns = static_cast<uint16_t>(std::clamp<int>(span, 1, 64));
      const xml_node merged = child(properties, "vMerge");
      const char* merge = attribute(merged, "val");
      // A merge mark without "restart" continues the cell above. Such a cell is still added, but
      // empty, so that the cells after it keep their columns.
      if (!merged || (merge && std::string_view(merge) == "restart"))
        read_blocks(it, cell.blocks, depth + 1);
      budget_.block();
      row.cells.push_back(std::move(cell));
    }
  }

  Package package_;
  std::string folder_;
  // Left for the text of all XML parts together, 48 MiB at the start; pictures have a limit of
  // their own.
  size_t part_bytes_ = 48 << 20, marks_ = 0;
  Styles styles_;
  Numbering numbering_;
  // Belongs to the part being read: the main part, then the notes, then each header or footer.
  std::map<std::string, std::string, std::less<>> targets_;
  std::map<std::string, std::shared_ptr<const std::string>> pictures_;
  std::vector<std::pair<std::string, std::string>> notes_;  ///< "footnote" and its number
  // Kept outside Filling, because a field such as a table of contents may begin in one paragraph
  // and end in a later one.
  std::vector<Field> fields_;                               ///< open ones, the innermost last
  bool in_frame_ = false;
  int boxes_ = 0;  ///< of text, within each other
  Budget budget_;
  // Set where a picture cannot be read, since the functions on that path return nothing.
  std::optional<Failure> error_;
};

}  // namespace

Result<Document, Failure> read_word(std::string_view package) {
  // With a password the package lies in a container of another kind, under this name.
  constexpr std::string_view container = "\xd0\xcf\x11\xe0";
  constexpr std::u16string_view name = u"EncryptedPackage";
  // The container stores names as two-byte characters with the low byte first, so the 16 letters
  // are compared as 32 bytes, without an end mark. This takes the machine to be little-endian.
  const std::string_view name_bytes(reinterpret_cast<const char*>(name.data()), 2 * name.size());
  // Both tests are needed: older Word files begin with the same container bytes without being
  // encrypted packages, and go on to Package::open.
  if (package.starts_with(container) && package.contains(name_bytes))
    return Err(Failure::Protected);
  return WordReader(TRY(Package::open(package))).read();
}

}  // namespace pdf_editor::convert
