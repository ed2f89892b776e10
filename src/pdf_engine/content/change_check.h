#pragma once

#include <vector>

#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/engine/page_lookup.h"

// A page is drawn before and after an edit: what must not change has to look the same. An edit that
// answers the error of `check_change` is taken back by the engine as a whole.
//
//   auto before = TRY(draw_for_check(document, page, {box}, DrawComments::Yes));
//   TRY(std::move(*objects).commit(document));
//   TRY(check_change(before, TRY(draw_for_check(document, page, {box}, DrawComments::Yes)),
//                    MustChange::Yes));

namespace pdf_editor::content {

enum class DrawComments : bool { No, Yes };
enum class MustChange : bool { No, Yes };

struct CheckedLook {
  engine::PageBitmap picture;
  float scale = 1;                    ///< pixels a point
  std::vector<engine::Rect> allowed;  ///< as the page is shown
};

/// `allowed` are the places that the edit may change, in the page's own space.
Result<CheckedLook, engine::EngineError> draw_for_check(engine::EngineDocument& document,
                                                        uint32_t engine_page,
                                                        const std::vector<engine::PageBox>& allowed,
                                                        DrawComments comments);

/// `TextWouldMoveOthers` when anything else changed, `TextCovered` when nothing did that must, and
/// `TextNotEditable` when the page has another size now. Edges that moved by less than a pixel do
/// not count.
Result<void, engine::EngineError> check_change(const CheckedLook& before, const CheckedLook& after,
                                               MustChange must_change);

/// Whether new letters lie on or touch something else, such as a line, that was clear of the old
/// text. `own`: the places of that and of all that belongs to it, as the page is shown; `others`:
/// letters of other texts that reach into them. On pictures nobody can tell.
bool touches_others(const CheckedLook& before, const CheckedLook& after,
                    const std::vector<engine::Rect>& own,
                    const std::vector<engine::Rect>& others = {});

/// Whether there is one colour and nothing else, as where something lies over a text. Not for
/// places of a pixel or two.
bool is_empty(const CheckedLook& look, const engine::Rect& area);

}  // namespace pdf_editor::content
