#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "framework/text_system.h"
#include "framework/window.h"

namespace shell::learn {

/// A short text that shows how something is done. Its texts may be marked up, see `parse_markup`.
struct Guide {
  struct Block {
    enum class Kind : uint8_t { Paragraph, Steps, Tip } kind = Kind::Paragraph;
    std::vector<SharedString> texts;  ///< one, or a step each
  };

  SharedString id;  ///< never changes: what the user has read is kept by it
  SharedString title;
  SharedString summary;
  SharedString keywords;    ///< words that the search finds it by too
  SharedString topic = {};  ///< its heading; none: it is among those to start with
  SharedString picture = {};
  std::vector<Block> blocks;
  /// Opens a file to practise on and shows where to begin; none where there is nothing to open.
  std::function<void(framework::Window&)> show_me = {};
};

/// Marked-up text as it is shown.
struct MarkedText {
  struct Range {
    size_t start, end;
    enum class Kind : uint8_t { Control, Key } kind;
    bool operator==(const Range&) const = default;
  };
  std::string text;
  std::vector<Range> ranges;
};
/// "Choose [Open] with {key:ctrl-o}" names a control and a key; {app} is the program's name. There
/// is no way to escape these marks; one that is never closed stands for itself.
MarkedText parse_markup(std::string_view text);

/// Those without a topic first, then the topics in the order in which they first come.
std::vector<Guide> by_topic(std::vector<Guide> guides);
/// The ones that fit what the user typed, the best first.
std::vector<Guide> find_guides(const std::vector<Guide>& guides, std::string_view query);

size_t step_count(const Guide& guide);
size_t reading_minutes(const Guide& guide);

}  // namespace shell::learn
