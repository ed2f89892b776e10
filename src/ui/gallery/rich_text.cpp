#include "framework/elements.h"
#include "ui/gallery/gallery.h"
#include "ui_base/text/text_view.h"

namespace ui::gallery {

using namespace framework;

namespace {

constexpr std::string_view kSample = R"(# The second edition

Words may be **bold**, *italic*, ~~gone~~, `code` or a [link](https://example.org), and
<mark>marked</mark> where they matter.

## What is new

1. Numbers go on by themselves
2. - [x] Tasks are ticked
   - [ ] or still open

> A quotation stands back a little.

| Item | Price |
| :-- | --: |
| Reading table, oak | 1,480.00 |
| Bench | 390.00 |

```toml
[page]
size = "A4"  # long lines scroll and do not wrap, whatever they have to say about the page
```

---

The end.
)";

Element rich_text(Window&) {
  return page().child(section(
      "Markdown",
      ui_base::text::TextView{
          .id = "sample", .text = SharedString(kSample), .on_link = [](const auto&, Window&) {}}));
}

}  // namespace

Page rich_text_page() {
  return {"rich-text", "Rich text", show(rich_text)};
}

}  // namespace ui::gallery
