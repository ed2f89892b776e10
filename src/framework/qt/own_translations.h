#pragma once

#include <QTranslator>

#include "foundation/texts.h"

namespace framework::qt {

/// What Qt's own translations of its dialogs lack: Romanian altogether, some texts of the print
/// dialog in other languages.
class OwnTranslations final : public QTranslator {
 public:
  explicit OwnTranslations(foundation::Language language) : language_(language) {}
  bool isEmpty() const override { return false; }
  /// Empty if there is none.
  QString translate(const char* context, const char* source, const char* comment,
                    int count) const override;

 private:
  foundation::Language language_;
};

}  // namespace framework::qt
