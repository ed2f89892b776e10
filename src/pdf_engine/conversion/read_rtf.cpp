/*
 * Turns the bytes of an RTF file into a Document in one pass. Braces push and pop a copy of the
 * formatting state, a backslash leads to control words, and other bytes wait undecoded until the
 * state changes or text is added. Decoded text goes, by the destination of its group, into the
 * current paragraph or into a buffer that is used when the group closes. Finished paragraphs and
 * pictures are then handed to the open note or box, the inner cell, the cell or the document
 * itself. Pending bytes must be flushed before any change of state, because font, style and
 * destination decide what they become.
 */
#include <algorithm>
#include <charconv>
#include <map>
#include <tuple>

#include "foundation/hex_digit.h"
#include "foundation/lower_case.h"
#include "foundation/trim.h"
#include "foundation/utf8.h"
#include "pdf_engine/conversion/readers.h"
#include "pdf_engine/conversion/signs.h"

namespace pdf_editor::convert {
namespace {

// Checked before each step, so a file that nests its groups deeper fails as too large instead of
// growing the stack further.
constexpr size_t most_groups = 256;

// An empty result means that the page is not known; callers test for that and keep the encoding
// they have.
std::string encoding_of_page(int page) {
  switch (page) {
    case 437:
    case 850:
    case 1252:
      return "windows-1252";
    case 852:
    case 1250:
      return "windows-1250";
    case 866:
      return "IBM866";
    case 874:
      return "windows-874";
    case 932:
      return "Shift_JIS";
    case 936:
      return "GBK";
    case 949:
      return "EUC-KR";
    case 950:
      return "Big5";
    case 10000:
      return "macintosh";
    default:
      // 1251 and 1253 to 1258 carry their number in the name, so 1257 gives "windows-1257" and
      // 1259 gives "".
      return page == 1251 || (page >= 1253 && page <= 1258) ? "windows-" + std::to_string(page)
                                                            : "";
  }
}

// Goes by way of the code page: charset 204 leads to 1251 and so to "windows-1251". A charset that
// is not listed gives "", and flush() then falls back to the encoding of the whole file.
std::string encoding_of_charset(int charset) {
  constexpr std::pair<int, int> pages[] = {{0, 1252},   {77, 10000}, {128, 932},  {129, 949},
                                           {134, 936},  {136, 950},  {161, 1253}, {162, 1254},
                                           {163, 1258}, {177, 1255}, {178, 1256}, {186, 1257},
                                           {204, 1251}, {222, 874},  {238, 1250}};
  auto found = std::ranges::find(pages, charset, &std::pair<int, int>::first);
  return found == std::end(pages) ? "" : encoding_of_page(found->second);
}

// Says what the text of a group is for. A nested group inherits it from the group around it, and
// add() chooses by it where text goes.
enum class Destination : uint8_t {
  Body,
  Skipped,
  Fonts,
  Styles,
  ListText,
  Picture,
  InnerRow,  ///< says how a row of an inner table looks, and ends it
  Title,
  FieldCode
};

struct Font {
  std::string name, encoding;
  // Looks for parts of the name without regard to case, so "Wingdings" matches by "dings". Bytes
  // in such a font are pictures rather than letters and go through sign_of().
  bool is_symbol() const {
    const std::string small = foundation::lower_case(name);
    return small.find("symbol") != small.npos || small.find("dings") != small.npos;
  }
};

// The state that a closing brace undoes: an opening brace copies the present group, and whatever
// is changed in the copy is lost when it is popped.
struct Group {
  Destination destination = Destination::Body;
  RunStyle style;
  bool is_hidden = false, is_starred = false, is_capitals = false;
  bool is_left_out = false;  ///< a header of other pages, and the boxes in it
  bool is_aside = false;     ///< a note, header or footer begins with it
  std::string link;
  Height height = Height::OnLine;
  float size = 12;
  // The fallback is the number of characters that stand behind a Unicode character for older
  // readers and are to be skipped.
  int font = 0, fallback = 1;
};

struct PictureData {
  std::string bytes;
  bool is_known = false;
  // The first hexadecimal digit of a byte whose second has not been read yet, or -1 if there is
  // none.
  int half = -1;
  float width = 0, height = 0, x_scale = 1, y_scale = 1;
  Crop crop = {};  ///< in points
};

// One reader is for one file: it keeps only a view of the bytes, which must outlive it, and read()
// moves its results out.
class RtfReader {
 public:
  explicit RtfReader(std::string_view bytes) : bytes_(bytes) {}

  Result<Document, Failure> read() {
    while (at_ < bytes_.size() && !is_too_large()) step();
    if (is_too_large()) return Err(Failure::TooLarge);
    flush();
    // This brings back the interrupted paragraph, so it has to come before the next check, which
    // ends that paragraph. From here on the order is from the inside out: each part hands its
    // content to the one around it.
    if (aside_) end_aside();  // the file ends inside it
    if (!paragraph_.runs.empty() || !boxes_.empty()) end_paragraph();
    end_inner_table();
    if (!row_.cells.empty()) end_row();
    end_table();
    append_notes(document_.blocks, std::move(notes_));
    // Only \titlepg sets the document's first frame. Headers of a first page are gathered apart
    // and used here, or an empty frame if there were none; without \titlepg they are dropped.
    if (document_.first_frame) document_.first_frame = first_frame_.value_or(PageFrame());
    return std::move(document_);
  }

 private:
  /// What a paragraph is known to be before it ends.
  using Unfinished = std::tuple<Paragraph, std::optional<int>, std::optional<int>,
                                std::optional<std::string>, uint8_t, bool, bool, bool, float, bool>;
  // A tuple of references, so that one assignment saves, clears or restores all these fields.
  // Their order must be that of Unfinished, and a new field that describes the present paragraph
  // belongs in both.
  auto unfinished() {
    return std::tie(paragraph_, paragraph_style_, outline_, list_text_, list_level_, in_list_,
                    in_table_, is_inner_, largest_, all_bold_);
  }

  bool is_too_large() const { return budget_.is_spent() || groups_.size() > most_groups; }
  Group& group() { return groups_.back(); }

  void step() {
    const char c = bytes_[at_++];
    // Line breaks in the file are no text. They do not end the pending bytes either, so a two-byte
    // letter may be split by one.
    if (c == '\r' || c == '\n') return;
    if (c == '{') {
      flush();
      groups_.push_back(group());
      // Both belong to the very group that set them. If a nested group inherited is_aside, its
      // closing brace would end the note too early.
      groups_.back().is_starred = groups_.back().is_aside = false;
    } else if (c == '}') {
      flush();
      close_group();
    } else if (c == '\\') {
      control();
    } else {
      text_byte(c);
    }
  }

  void text_byte(char c) {
    if (skip_ > 0) {
      --skip_;
      return;
    }
    if (group().destination != Destination::Picture) {
      pending_ += c;
      return;
    }
    const int digit = foundation::hex_digit(c);
    if (digit < 0) return;
    if (picture_.half < 0) {
      picture_.half = digit;
    } else {
      // Two digits make a byte: "4" and then "a" give 0x4a. Other characters between them have
      // been passed over.
      picture_.bytes += static_cast<char>(picture_.half << 4 | digit);
      picture_.half = -1;
      budget_.picture(1);
    }
  }

  // Starts behind the backslash. Symbols are dealt with at once, while a word is read with its
  // number and handed to apply().
  void control() {
    if (at_ >= bytes_.size()) return;
    const char first = bytes_[at_];
    if (!std::isalpha(static_cast<unsigned char>(first))) {
      ++at_;
      if (first == '\'') {
        unsigned value = 0;
        const size_t digits = std::min<size_t>(2, bytes_.size() - at_);
        std::from_chars(bytes_.data() + at_, bytes_.data() + at_ + digits, value, 16);
        at_ += digits;
        // The byte joins the plain ones in pending_, so a letter of two bytes can be decoded as a
        // whole even if it is written partly as an escape.
        if (group().destination != Destination::Picture) text_byte(static_cast<char>(value));
      } else if (first == '*') {
        group().is_starred = true;
      } else if (first == '\n' || first == '\r') {
        // A backslash before a line break means the same as \par.
        flush();
        end_paragraph();
      } else if (first == '~') {
        add("\u00a0");
      } else if (first == '_') {
        add("-");
      } else if (first == '\\' || first == '{' || first == '}') {
        add(std::string_view(&first, 1));
      }
      return;
    }
    const size_t start = at_;
    while (at_ < bytes_.size() && at_ - start < 32 &&
           std::isalpha(static_cast<unsigned char>(bytes_[at_])))
      ++at_;
    const std::string_view word = bytes_.substr(start, at_ - start);
    std::optional<int> value;
    int number = 0;
    auto [end, error] = std::from_chars(bytes_.data() + at_, bytes_.data() + bytes_.size(), number);
    if (error == std::errc()) {
      value = number;
      at_ = static_cast<size_t>(end - bytes_.data());
    }
    // One space ends the word and belongs to it; a second one is text.
    if (at_ < bytes_.size() && bytes_[at_] == ' ') ++at_;
    // The pending bytes were written under the old state, so they must become text before the word
    // changes it.
    flush();
    apply(word, value);
  }

  // The order of the tests matters. Words that open a destination come first, then those that
  // cause skipping, then those of pictures, then the few that count in each remaining destination,
  // and last those for body text.
  void apply(std::string_view word, std::optional<int> value) {
    // A switch without a number is on: \b and \b1 turn bold on, \b0 turns it off.
    const bool on = value.value_or(1) != 0;
    Group& state = group();
    constexpr std::pair<std::string_view, Destination> destinations[] = {
        {"fonttbl", Destination::Fonts},     {"stylesheet", Destination::Styles},
        {"listtext", Destination::ListText}, {"pntext", Destination::ListText},
        {"pict", Destination::Picture},      {"title", Destination::Title},
        {"fldinst", Destination::FieldCode}, {"nesttableprops", Destination::InnerRow}};
    for (auto [name, destination] : destinations)
      if (word == name) {
        // The title stands in a group that is skipped otherwise.
        if (state.destination != Destination::Skipped || destination == Destination::Title)
          state.destination = destination;
        // The destination is known, so the mark that allows unknown ones to be skipped no longer
        // counts.
        state.is_starred = false;
        collected_.clear();
        if (destination == Destination::Picture) picture_ = {};
        return;
      }
    // The blanks around each word, also at both ends, let the search below find whole words only:
    // "do" is not found inside another word.
    constexpr std::string_view skipped =
        " info colortbl headerl footerl annotation atnid atnauthor nonshppict objdata themedata "
        "colorschememapping "
        "datastore "
        "latentstyles listtable listoverridetable rsidtbl generator xmlnstbl wgrffmtfilter pgptbl "
        "revtbl bkmkstart bkmkend sp shpinst do tc xe pnseclvl nonesttables ";
    // The word that ends an inner row stands in the group of that row's properties, so it has to
    // work there as well as in the body.
    if (word == "nestrow" &&
        (state.destination == Destination::Body || state.destination == Destination::InnerRow))
      return end_inner_row();
    if (state.destination == Destination::Body && begin_aside(word)) return;
    // The instruction group has closed before, so read_field() has left its link here. For a page
    // number it has already put in a placeholder, and the number stored in the file is skipped.
    if (word == "fldrslt") {
      state.link = field_link_;
      if (field_is_number_) state.destination = Destination::Skipped;
      return;
    }
    if (word == "shptxt") begin_box();
    if (word == "shppict" || word == "shptxt") {
      // Without this, the next word in the group would be taken for an unknown starred destination
      // and the content would be lost.
      state.is_starred = false;
      return;
    }
    // Known starred destinations have returned above; what remains is unknown and is left out with
    // all its nested groups.
    if (state.is_starred || skipped.find(" " + std::string(word) + " ") != skipped.npos) {
      state.destination = Destination::Skipped;
      state.is_starred = false;
      // LibreOffice lists the headers of all its page styles.
      state.is_left_out |= word == "headerl" || word == "footerl" || word == "pgdsctbl";
      return;
    }
    if (state.destination == Destination::Picture) return picture_word(word, value);
    if (word == "bin") {
      // Raw bytes may hold braces and backslashes, so they are jumped over and not parsed. The
      // position stays within the file.
      at_ = std::min(bytes_.size(), at_ + static_cast<size_t>(std::max(value.value_or(0), 0)));
      return;
    }
    if (word == "ansicpg" && !encoding_of_page(value.value_or(0)).empty())
      encoding_ = encoding_of_page(*value);
    if (word == "f") {
      state.font = value.value_or(0);
      // In the font table this word starts a new entry, so the name is gathered afresh.
      if (state.destination == Destination::Fonts) collected_.clear();
    }
    if (word == "fcharset" && state.destination == Destination::Fonts)
      fonts_[state.font].encoding = encoding_of_charset(value.value_or(0));
    if (word == "s" && state.destination == Destination::Styles) style_ = value.value_or(0);
    if (word == "mac") encoding_ = "macintosh";
    // Stands before the test for body text because titles, font names and field codes can hold
    // such characters, too.
    if (word == "u") return unicode(value.value_or(0));
    if (word == "uc") state.fallback = std::clamp(value.value_or(1), 0, 8);
    if (state.destination != Destination::Body) return;

    // A section ends a paragraph only if there is text in it; otherwise each section would leave
    // an empty one.
    if (word == "par" || (word == "sect" && !paragraph_.runs.empty())) end_paragraph();
    if (word == "page") {
      if (!paragraph_.runs.empty()) end_paragraph();
      break_page();
    }
    if (word == "pagebb") begins_page_ = on;
    constexpr std::pair<std::string_view, std::string_view> texts[] = {
        {"line", "\n"},     {"tab", "\t"},    {"emdash", "—"},  {"endash", "–"},
        {"bullet", "•"},    {"lquote", "‘"},  {"rquote", "’"},  {"ldblquote", "“"},
        {"rdblquote", "”"}, {"emspace", " "}, {"enspace", " "}, {"qmspace", " "}};
    for (auto [name, text] : texts)
      if (word == name) add(text);
    if (word == "b") state.style.bold = on;
    if (word == "i") state.style.italic = on;
    if (word == "strike" || word == "striked") state.style.strike = on;
    if (word == "v" || word == "deleted") state.is_hidden = on;
    if (word == "caps" || word == "scaps") state.is_capitals = on;
    if (word == "titlepg" && !document_.first_frame) document_.first_frame.emplace();
    if (word == "chpgn" && in_frame_) add(std::string(1, page_number));
    if (word == "rtlpar" || word == "ltrpar") paragraph_.leftwards = word == "rtlpar";
    if (word == "ul" || word == "uld" || word == "ulw" || word == "uldb" || word == "ulth" ||
        word == "uldash")
      state.style.underline = on;
    if (word == "ulnone") state.style.underline = false;
    if (word == "super" || word == "sub")
      state.height = !on ? Height::OnLine : word == "sub" ? Height::Lowered : Height::Raised;
    constexpr int least_shift = 4;  // half points
    if (word == "up" || word == "dn")
      state.height = value.value_or(6) < least_shift ? Height::OnLine
                     : word == "dn"                  ? Height::Lowered
                                                     : Height::Raised;
    if (word == "nosupersub" || word == "plain") state.height = Height::OnLine;
    if (word == "plain")
      state.style = {}, state.is_hidden = state.is_capitals = false, state.size = 12;
    // \fs24 is 12 points; the limits allow sizes from 1 to 200 points.
    if (word == "fs") state.size = static_cast<float>(std::clamp(value.value_or(24), 2, 400)) / 2;
    if (word == "s") paragraph_style_ = value;
    if (word == "pard") {
      // The list text is left alone: it may stand before this word, and end_paragraph() clears it
      // after use.
      paragraph_style_.reset(), outline_.reset();
      in_list_ = in_table_ = is_inner_ = begins_page_ = false;
      list_level_ = 0;
      paragraph_.align = Align::Left;
      paragraph_.leftwards.reset();
    }
    if (word == "ql") paragraph_.align = Align::Left;
    if (word == "qc") paragraph_.align = Align::Centre;
    if (word == "qr") paragraph_.align = Align::Right;
    if (word == "qj" || word == "qd") paragraph_.align = Align::Justified;
    if (word == "ls") in_list_ = true;
    if (word == "ilvl") list_level_ = static_cast<uint8_t>(std::clamp(value.value_or(0), 0, 8));
    // 9 stands for body text and makes no heading in end_paragraph().
    if (word == "outlinelevel") outline_ = std::clamp(value.value_or(0), 0, 9);
    if (word == "intbl") in_table_ = true;
    if (word == "trowd") boundaries_.clear(), is_header_row_ = false;
    if (word == "cellx") boundaries_.push_back(static_cast<float>(value.value_or(0)));
    if (word == "trhdr") is_header_row_ = true;
    if (word == "cell") end_cell();
    if (word == "row") end_row();
    if (word == "nestcell") end_inner_cell();
    // Level 1 is the table itself. All deeper levels are taken as one inner table.
    if (word == "itap") is_inner_ = value.value_or(1) > 1;
  }

  void break_page() {
    // Tables and asides are not torn apart, so a page break inside them is left out.
    if (in_table_ || aside_) return;
    end_table();
    document_.blocks.push_back(PageBreak{});
  }

  /// Notes, headers and footers stand in the middle of a text, which then goes on.
  bool begin_aside(std::string_view word) {
    // Stays null for a word that begins no aside, and apply() then goes on with that word.
    std::vector<Block>* place = nullptr;
    // A note within a note, header or box is skipped. This also keeps aside_ valid: notes_ does
    // not grow while aside_ may point to one of its elements.
    if (aside_ && word == "footnote") {
      group().destination = Destination::Skipped;
      return true;
    }
    const auto first = [&]() -> PageFrame& {
      if (!first_frame_) first_frame_.emplace();
      return *first_frame_;
    };
    if (word == "footnote") place = &notes_.emplace_back();
    if (word == "header" || word == "headerr") place = &document_.frame.header;
    if (word == "footer" || word == "footerr") place = &document_.frame.footer;
    if (word == "headerf") place = &first().header;
    if (word == "footerf") place = &first().footer;
    if (!place) return false;
    if (aside_ || (word != "footnote" && !place->empty())) {  // of a later section
      group().destination = Destination::Skipped;
      group().is_left_out = true;
      return true;
    }
    // Comes before the switch below, so the number lands in the paragraph that the note
    // interrupts. The new note is already counted, so the first one gets 1.
    if (word == "footnote") add(raised_number(notes_.size()));
    in_frame_ = word != "footnote";
    begin_aside(*place);
    return true;
  }
  void begin_aside(std::vector<Block>& place) {
    aside_ = &place;
    outer_ = Unfinished(unfinished());
    // Starts the aside with fresh paragraph state; the interrupted text gets its own back in
    // end_aside().
    unfinished() = Unfinished{};
    // An empty tuple holds false here, but add() can only turn this off, so it has to start as
    // true.
    all_bold_ = true;
    group().is_aside = true;
    group().is_starred = false;
  }
  /// The text in a drawn box stands among the box's measures, which are skipped. It comes behind
  /// the paragraph that the box belongs to.
  void begin_box() {
    if (group().is_left_out) return;
    group().destination = Destination::Body;
    // Inside a note or another box the text simply continues there, as just one interrupted state
    // can be kept.
    if (!aside_) begin_aside(boxes_);
  }
  void end_aside() {
    // The last paragraph must be ended while aside_ still points to its place and before the saved
    // state overwrites it.
    if (!paragraph_.runs.empty()) end_paragraph();
    unfinished() = std::exchange(outer_, {});
    aside_ = nullptr;
    in_frame_ = false;
  }

  void read_field(std::string_view code) {
    const std::string_view name = code.substr(0, code.find_first_of(" \t\""));
    field_link_.clear();
    // Page numbers are placeholders in headers and footers only; in the body the text stored as
    // the field's result is kept.
    field_is_number_ = in_frame_ && (name == "PAGE" || name == "NUMPAGES");
    if (field_is_number_)
      push_run(paragraph_, std::string(1, name == "PAGE" ? page_number : page_count));
    add(button_text(code));
    if (name != "HYPERLINK") return;
    const size_t start = code.find('"');
    // The target is what stands between the first two quotes. Without quotes, the ten characters
    // of the name and its blank are cut off, or fewer if the code is shorter.
    code.remove_prefix(start == code.npos ? std::min<size_t>(10, code.size()) : start + 1);
    code = code.substr(0, code.find('"'));
    if (is_link_target(code)) field_link_ = code;
  }

  void picture_word(std::string_view word, std::optional<int> value) {
    const auto number = static_cast<float>(value.value_or(0));
    // Pictures of other kinds are read as well but dropped when their group closes.
    if (word == "pngblip" || word == "jpegblip") picture_.is_known = true;
    // Twentieths of a point become points: 1440 gives 72.
    if (word == "picwgoal") picture_.width = number / 20;
    if (word == "pichgoal") picture_.height = number / 20;
    constexpr std::string_view sides[] = {"piccropl", "piccropt", "piccropr", "piccropb"};
    for (size_t i = 0; i < 4; ++i)
      if (word == sides[i]) picture_.crop[i] = number / 20;
    if (word == "picscalex") picture_.x_scale = value ? number / 100 : 1;
    if (word == "picscaley") picture_.y_scale = value ? number / 100 : 1;
    if (word == "bin") {
      // The raw bytes must be taken here, since step() would see digits and braces in them; a size
      // beyond the end of the file is cut.
      const size_t size =
          std::min(bytes_.size() - at_, static_cast<size_t>(std::max(value.value_or(0), 0)));
      picture_.bytes += bytes_.substr(at_, size);
      budget_.picture(size);
      at_ += size;
    }
  }

  void unicode(int value) {
    // The file writes 16 bits with a sign: -4051 is 61485, which is 0xf02d and so lies in the
    // range for symbol fonts below.
    uint32_t c = static_cast<uint32_t>(value < 0 ? value + 65536 : value);
    if (c >= 0xdc00 && c < 0xe000 && high_) {
      // Two halves make one character: 0xd83d and 0xde00 give 0x1f600.
      c = 0x10000 + ((high_ - 0xd800) << 10) + (c - 0xdc00);
      high_ = 0;
    } else if (c >= 0xd800 && c < 0xdc00) {
      // The first half waits for the second, but its own fallback characters still have to be
      // skipped.
      high_ = c;
      skip_ = group().fallback;
      return;
    }
    if (const Font& font = fonts_[group().font]; c >= 0xf000 && c < 0xf100 && font.is_symbol()) {
      add(sign_of(font.name, c));
      skip_ = group().fallback;
      return;
    }
    // A half without its partner is no character and becomes the replacement sign.
    if (c >= 0xd800 && c < 0xe000) c = 0xfffd;
    std::string text;
    add_character(text, c);
    add(text);
    skip_ = group().fallback;
  }

  /// Bytes become text once it is known where they end: some letters take two.
  void flush() {
    if (pending_.empty()) return;
    // Emptied before add() is called, because add() flushes when bytes are pending and would
    // otherwise call back without end.
    const std::string bytes = std::exchange(pending_, "");
    const Font& font = fonts_[group().font];
    if (group().destination == Destination::Body && font.is_symbol()) {
      std::string text;
      for (const char c : bytes) {
        const std::string sign = sign_of(font.name, static_cast<uint8_t>(c));
        // An ASCII character for which there is no more than a bullet stays as it is.
        text += static_cast<uint8_t>(c) < 0x80 && sign == "•" ? std::string(1, c) : sign;
      }
      return add(text);
    }
    add(std::ranges::all_of(bytes, [](char c) { return static_cast<uint8_t>(c) < 0x80; })
            ? bytes
            : decode_text(bytes, font.encoding.empty() ? encoding_ : font.encoding));
  }

  void add(std::string_view text) {
    // Some callers come straight from control() with bytes still pending; those stand earlier in
    // the text and must go first.
    if (!pending_.empty()) flush();
    const Group& state = group();
    // Counted before the destination is looked at, so skipped and hidden text uses up the budget,
    // too.
    budget_.text(text.size(), state.link.size());
    switch (state.destination) {
      case Destination::Body:
        if (state.is_hidden) return;
        push_run(paragraph_,
                 at_height(state.is_capitals ? in_capitals(text) : std::string(text), state.height),
                 state.style, state.link);
        // Blanks do not count for the guess at headings: a large or plain space says nothing about
        // the text around it.
        if (text.find_first_not_of(" \t\n") != text.npos) {
          largest_ = std::max(largest_, state.size);
          all_bold_ &= state.style.bold;
        }
        return;
      case Destination::Fonts:
      case Destination::Styles:
        for (char c : text) {
          // A semicolon ends a name in both tables; until then it may come in several pieces.
          if (c != ';') {
            collected_ += c;
            continue;
          }
          if (state.destination == Destination::Fonts)
            fonts_[state.font].name = collected_;
          else
            styles_[style_] = collected_;
          collected_.clear();
          style_ = 0;
        }
        return;
      case Destination::ListText:
      case Destination::Title:
      case Destination::FieldCode:
        collected_ += text;
        return;
      default:
        return;
    }
  }

  void close_group() {
    const Destination ended = group().destination;
    // The first group is the reader's own, so a brace that would close it is one too many, and
    // reading ends there.
    if (groups_.size() == 1) return void(at_ = bytes_.size());
    if (group().is_aside) end_aside();
    groups_.pop_back();
    // Nested groups share one destination and one buffer, so the text is used only when the
    // outermost of them closes.
    if (group().destination == ended) return;
    const std::string text(foundation::trimmed(collected_));
    if (ended == Destination::ListText) {
      const bool says_something = std::ranges::any_of(
          text, [](char c) { return std::isalnum(static_cast<unsigned char>(c)) != 0; });
      // Numbers and letters such as "3." are kept; a mere sign becomes a bullet.
      list_text_ = says_something ? text : "•";
    }
    if (ended == Destination::FieldCode) read_field(text);
    if (ended == Destination::Title) document_.title = text;
    if (ended == Destination::Picture && picture_.is_known && !picture_.bytes.empty()) {
      Image image{std::make_shared<const std::string>(std::move(picture_.bytes))};
      if (const float w = picture_.width, h = picture_.height; w > 0 && h > 0) {
        const auto [left, top, right, bottom] = picture_.crop;
        // Crops become fractions of the uncropped size: 20 points off each side of 200 are 0.1 and
        // 0.1, which leaves a width of 160 at full scale.
        const Crop crop = image.crop = sound({left / w, top / h, right / w, bottom / h});
        image.size = {w * (1 - crop[0] - crop[2]) * picture_.x_scale,
                      h * (1 - crop[1] - crop[3]) * picture_.y_scale};
      }
      if (!paragraph_.runs.empty()) end_paragraph();
      place(std::move(image));
    }
    collected_.clear();
  }

  // The aside is asked first because a note can interrupt a cell, whose table flags are set aside
  // meanwhile.
  void place(Block block) {
    budget_.block();
    if (aside_) {
      aside_->push_back(std::move(block));
    } else if (in_table_ && is_inner_) {
      inner_cell_.blocks.push_back(std::move(block));
    } else if (in_table_) {
      // What follows an inner table in the same cell must stand behind it, so that table is
      // finished first.
      end_inner_table();
      if (!cell_) cell_ = TableCell();
      cell_->blocks.push_back(std::move(block));
    } else {
      end_table();
      document_.blocks.push_back(std::move(block));
    }
  }

  void end_paragraph() {
    // The next paragraph keeps the alignment until \pard or another word changes it.
    Paragraph paragraph = std::exchange(paragraph_, Paragraph{.align = paragraph_.align});
    const size_t length = plain_text(paragraph).size();
    std::optional<uint8_t> level;
    if (paragraph_style_)
      if (auto style = styles_.find(*paragraph_style_); style != styles_.end())
        level = heading_level_of_style(style->second);
    // Outline levels count from 0 and headings from 1, with 3 as the lowest: 0 gives 1, 1 gives 2,
    // and 2 to 8 give 3.
    if (!level && outline_ && *outline_ < 9)
      level = static_cast<uint8_t>(std::min(*outline_ + 1, 3));
    if (!level && in_list_) {
      paragraph.marker = list_text_.value_or("•");
      if (std::ranges::all_of(*paragraph.marker, [](char c) { return c >= '0' && c <= '9'; }))
        *paragraph.marker += '.';
      paragraph.list_level = list_level_;
    }
    if (level && list_text_ && !paragraph.runs.empty()) number_heading(paragraph, *list_text_);
    if (!level) detect_list_marker(paragraph);
    // Without a style or a list, a short text is judged by its largest size: 20 points make level
    // 1, 16 make level 2, and 13 make level 3 if all of it is bold.
    if (!level && !paragraph.marker && length >= 1 && length <= 160) {
      if (largest_ >= 19.5f)
        level = 1;
      else if (largest_ >= 15)
        level = 2;
      else if (largest_ >= 13 && all_bold_)
        level = 3;
    }
    if (level) paragraph.kind = ParagraphKind::Heading, paragraph.level = *level;
    largest_ = 0, all_bold_ = true;
    list_text_.reset();
    if (begins_page_) break_page();
    // Empty paragraphs are kept as blank lines in running text but dropped in tables.
    if (!in_table_ || !paragraph.runs.empty()) place(std::move(paragraph));
    // Boxes wait until their own paragraph has been placed. Within an aside they belong to the
    // interrupted paragraph, or are the very place being filled, and must stay.
    if (!aside_)
      for (Block& block : std::exchange(boxes_, {})) place(std::move(block));
  }

  void end_cell() {
    // Some writers do not say which paragraphs are in a table.
    if (!in_table_) in_table_ = in_untold_row_ = true;
    if (!paragraph_.runs.empty() || !boxes_.empty()) end_paragraph();
    end_inner_table();
    // A cell without content still counts, or the cells behind it would move to the left.
    row_.cells.push_back(cell_ ? std::move(*cell_) : TableCell());
    cell_.reset();
    budget_.block();
  }

  /// Of a table in a cell. The tables in its own cells add theirs to it.
  void end_inner_cell() {
    is_inner_ = in_table_ = true;
    if (!paragraph_.runs.empty() || !boxes_.empty()) end_paragraph();
    inner_row_.cells.push_back(std::exchange(inner_cell_, {}));
    budget_.block();
  }
  void end_inner_row() {
    if (inner_row_.cells.empty()) return;
    if (!inner_table_) inner_table_ = std::make_shared<Table>();
    inner_table_->rows.push_back(std::exchange(inner_row_, {}));
  }
  void end_inner_table() {
    // Content that no \nestcell has closed still becomes a cell.
    if (!inner_cell_.blocks.empty()) inner_row_.cells.push_back(std::exchange(inner_cell_, {}));
    end_inner_row();
    if (!inner_table_) return;
    if (!cell_) cell_ = TableCell();
    cell_->blocks.push_back(std::exchange(inner_table_, nullptr));
  }

  void end_row() {
    // Text behind the last \cell forms one more cell.
    if (cell_ || !paragraph_.runs.empty()) end_cell();
    // If only end_cell() found out that this was a table, the text behind the row is outside
    // again.
    if (std::exchange(in_untold_row_, false)) in_table_ = false;
    TableRow row = std::exchange(row_, TableRow());
    if (row.cells.empty()) return;
    if (!table_) table_ = std::make_shared<Table>();
    // One entry is kept for each row of the table. It is empty when the number of boundaries
    // differs from that of the cells, as they cannot be matched then.
    row_ends_.push_back(boundaries_.size() == row.cells.size() ? boundaries_
                                                               : std::vector<float>());
    // Without a mark in the file, a first row that is all bold is taken for the header.
    row.is_header = is_header_row_ || (table_->rows.empty() && is_all_bold(row));
    table_->rows.push_back(std::move(row));
  }

  /// Each row tells where its cells end: one that goes over two columns only says less.
  void find_columns() {
    constexpr float same = 40;  // a tenth of a millimetre is 5.7
    constexpr size_t most_columns = 64;
    std::vector<float> ends;
    for (const auto& row : row_ends_) ends.insert(ends.end(), row.begin(), row.end());
    std::ranges::sort(ends);
    // Ends that lie closer than this are one column: 1000, 1010 and 2000 leave 1000 and 2000.
    ends.erase(std::unique(ends.begin(), ends.end(), [](float a, float b) { return b - a < same; }),
               ends.end());
    const bool is_told = std::ranges::none_of(row_ends_, &std::vector<float>::empty);
    // If a row does not tell its ends, or there are too many, the first row alone gives the widths
    // and no cell spans columns.
    if (!is_told || ends.size() > most_columns) ends = row_ends_.front();
    float left = 0;
    for (const float right : ends)
      table_->column_widths.push_back(std::max(right - left, 1.f)), left = right;
    if (!is_told || ends.size() > most_columns) return;
    for (size_t row = 0; row < row_ends_.size(); ++row) {
      size_t first = 0;
      for (size_t i = 0; i < row_ends_[row].size(); ++i) {
        // With ends at 1000, 2000 and 3000, a row that has 2000 and 3000 gets cells of two columns
        // and one. Each cell takes at least one, even if its end was merged with the one before.
        const auto end =
            static_cast<size_t>(std::ranges::upper_bound(ends, row_ends_[row][i]) - ends.begin());
        table_->rows[row].cells[i].columns = static_cast<uint16_t>(end > first ? end - first : 1);
        first = std::max(end, first + 1);
      }
    }
  }

  void end_table() {
    if (table_) {
      find_columns();
      row_ends_.clear();
      document_.blocks.push_back(std::exchange(table_, nullptr));
    }
    // What stands behind the last row is no cell.
    if (!cell_ || !row_.cells.empty()) return;
    // Content gathered for a cell while no cell of the row was finished goes into the document as
    // ordinary blocks.
    std::ranges::move(cell_->blocks, std::back_inserter(document_.blocks));
    cell_.reset();
  }

  std::string_view bytes_;
  size_t at_ = 0;
  // Holds at least the reader's own group at all times, which group() relies on.
  std::vector<Group> groups_{Group()};
  std::string pending_, collected_, encoding_ = "windows-1252";
  int skip_ = 0, style_ = 0;
  uint32_t high_ = 0;
  std::map<int, Font> fonts_;
  std::map<int, std::string> styles_;
  PictureData picture_;
  std::string field_link_;
  bool field_is_number_ = false, in_frame_ = false;
  std::vector<std::vector<Block>> notes_;
  std::optional<PageFrame> first_frame_;
  std::vector<Block> boxes_;             ///< that belong to the present paragraph
  // Null while the main text is read; otherwise it points into the notes, a frame or boxes_.
  std::vector<Block>* aside_ = nullptr;  ///< where its paragraphs go
  Unfinished outer_;                     ///< what it has interrupted

  Document document_;
  Budget budget_;
  Paragraph paragraph_;
  std::optional<int> paragraph_style_, outline_;
  std::optional<std::string> list_text_;
  uint8_t list_level_ = 0;
  bool in_list_ = false, in_table_ = false, is_header_row_ = false, all_bold_ = true;
  bool in_untold_row_ = false;
  bool is_inner_ = false;  ///< the paragraph belongs to the inner table
  float largest_ = 0;
  bool begins_page_ = false;
  // Kept from row to row until the next \trowd, so a row without its own definition uses the last
  // one.
  std::vector<float> boundaries_;
  std::vector<std::vector<float>> row_ends_;  ///< of the table; empty where they are not told
  std::shared_ptr<Table> table_;
  TableRow row_;
  std::optional<TableCell> cell_;
  std::shared_ptr<Table> inner_table_;  ///< in the cell
  TableRow inner_row_;
  TableCell inner_cell_;
};

}  // namespace

Result<Document, Failure> read_rtf(std::string_view bytes) {
  // Input of nothing but blanks finds no position; the smaller value then leaves an empty view,
  // which fails the next test as damaged.
  bytes.remove_prefix(std::min(bytes.find_first_not_of(" \t\r\n\f"), bytes.size()));
  if (!bytes.starts_with("{\\rtf")) return Err(Failure::Damaged);
  return RtfReader(bytes).read();
}

}  // namespace pdf_editor::convert
