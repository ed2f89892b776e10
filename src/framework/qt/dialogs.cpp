#include "framework/qt/dialogs.h"

#include <QAbstractButton>
#include <QAction>
#include <QApplication>
#include <QCursor>
#include <QDir>
#include <QElapsedTimer>
#include <QFileDialog>
#include <QFileInfo>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLibraryInfo>
#include <QMessageBox>
#include <QMouseEvent>
#include <QPushButton>
#include <QShortcut>
#include <QStandardPaths>
#include <QStyleHints>
#include <QTimer>
#include <QTranslator>
#include <QTreeView>
#include <QWindow>

#include "foundation/texts.h"
#include "framework/app.h"
#include "framework/qt/open_dialog.h"
#include "framework/qt/own_translations.h"
#include "platform/ask_drive.h"

namespace framework::qt {
namespace {

QString text(const std::string& text) {
  return QString::fromStdString(text);
}

std::filesystem::path path_of(const QString& file) {
  return file.toStdString();
}

/// Only folders that are there: the dialog would take a missing one for the name of a file.
QString folder_or_documents(const std::filesystem::path& folder) {
  const QString wanted = text(folder.string());
  const auto is_there = [wanted] { return QFileInfo(wanted).isDir(); };
  if (!folder.empty() && platform::ask_drive(is_there).value_or(false)) return wanted;
  const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
  return QFileInfo(documents).isDir() ? documents : QDir::homePath();
}

/// Each new dialog looks first into the folder of the last one, whichever it is to show, and the
/// window waits for that folder's drive. So they end at home.
void leave_folder(QFileDialog* dialog) {
  QObject::connect(dialog, &QDialog::finished, dialog,
                   [dialog] { dialog->setDirectory(QDir::homePath()); });
}

/// Qt's own dialog, shown where the desktop has none, gives its columns the width of English words.
void fit_columns(QFileDialog& dialog) {
  auto* files = dialog.findChild<QTreeView*>("treeView");
  if (!files) return;
  files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
  files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
}

/// Where a file is only chosen, a key would delete or rename it. New folders still get their names.
void keep_files(const QFileDialog& dialog) {
  for (QShortcut* shortcut : dialog.findChildren<QShortcut*>())
    if (shortcut->key() == QKeySequence(Qt::Key_Delete)) shortcut->setEnabled(false);
  if (auto* remove = dialog.findChild<QAction*>("qt_delete_action")) remove->setVisible(false);
  for (const char* name : {"treeView", "listView"})
    if (auto* files = dialog.findChild<QAbstractItemView*>(name))
      files->setEditTriggers(QAbstractItemView::NoEditTriggers);
}

/// A message box that Escape closes even if it has no button for that.
class MessageBox final : public QMessageBox {
  void keyPressEvent(QKeyEvent* event) override {
    if (event->key() == Qt::Key_Escape && !escapeButton()) return done(-1);
    QMessageBox::keyPressEvent(event);
  }
};

QDialog* make_prompt(const PromptOptions& options, std::function<void(size_t)> answer) {
  auto* box = new MessageBox;
  box->setTextFormat(Qt::PlainText);
  box->setText(text(options.message));
  box->setInformativeText(text(options.detail));
  switch (options.level) {
    case PromptOptions::Level::Info:
      box->setIcon(QMessageBox::Information);
      break;
    case PromptOptions::Level::Warning:
      box->setIcon(QMessageBox::Warning);
      break;
    case PromptOptions::Level::Critical:
      box->setIcon(QMessageBox::Critical);
      break;
  }
  using Kind = PromptOptions::Button::Kind;
  for (size_t i = 0; i < options.buttons.size(); ++i) {
    const auto& wanted = options.buttons[i];
    auto role = wanted.kind == Kind::Cancel ? QMessageBox::RejectRole : QMessageBox::AcceptRole;
    QString label = text(wanted.label).replace('&', "&&");  // a single one marks a letter
    QPushButton* button = box->addButton(label, role);
    if (wanted.kind == Kind::Default) box->setDefaultButton(button);
    if (wanted.kind == Kind::Cancel) box->setEscapeButton(button);
    QObject::connect(button, &QAbstractButton::clicked, box, [answer, i] { answer(i); });
  }
  return box;
}

void set_filters(QFileDialog& dialog, const std::vector<OpenDialogOptions::Filter>& filters) {
  QStringList names;
  for (const auto& filter : filters) {
    QStringList patterns;
    // Some desktops tell "scan.JPG" from "scan.jpg".
    for (const auto& pattern : filter.patterns)
      patterns << text(pattern) << text(pattern).toUpper();
    patterns.removeDuplicates();
    names += text(filter.name) + " (" + patterns.join(' ') + ")";
  }
  if (!names.isEmpty()) dialog.setNameFilters(names);
}

struct Click {
  QPoint at;
  QElapsedTimer since;

  void happens(QPoint where) { at = where, since.start(); }
  bool is_doubled_by(QPointF press) const {
    constexpr int slack = 5;
    return since.isValid() &&
           !since.hasExpired(QGuiApplication::styleHints()->mouseDoubleClickInterval()) &&
           (press.toPoint() - at).manhattanLength() <= slack;
  }
};
Click last_in_dialog;

class DialogClicks : public QObject {
 public:
  explicit DialogClicks(QDialog* dialog) : QObject(dialog) { opening_.happens(QCursor::pos()); }
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::MouseButtonPress && event->type() != QEvent::MouseButtonDblClick)
      return false;
    const QPointF at = static_cast<QMouseEvent*>(event)->globalPosition();
    if (opening_.is_doubled_by(at)) return true;
    last_in_dialog.happens(at.toPoint());
    return false;
  }

 private:
  Click opening_;
};

}  // namespace

void keep_double_click_out(QDialog* dialog) {
  dialog->windowHandle()->installEventFilter(new DialogClicks(dialog));
}

bool ends_double_click_in_dialog(QPointF press) {
  return last_in_dialog.is_doubled_by(press);
}

void dismiss(QDialog* dialog) {
  dialog->hide();
  bool is_asking = false;
  for (QDialog* question : dialog->findChildren<QDialog*>()) {
    // A message box goes when it is answered; others are hidden and stay.
    if (!question->isVisible() && !qobject_cast<QMessageBox*>(question)) continue;
    question->reject();
    is_asking = true;
  }
  if (!is_asking) return dialog->deleteLater();
  QTimer::singleShot(20, dialog, [dialog] { dismiss(dialog); });
}

void translate_dialogs() {
  static std::optional<foundation::Language> spoken;
  static QPointer<QTranslator> texts, own;
  if (spoken == foundation::language()) return;
  spoken = foundation::language();
  delete texts;
  delete own;
  texts = new QTranslator(qApp);
  // Asked last: Qt begins with the newest.
  own = new OwnTranslations(*spoken);
  own->setParent(qApp);
  QCoreApplication::installTranslator(own);
  // Where the package with Qt's translations is missing, the rest stays English.
  const std::string_view code = foundation::language_code(*spoken);
  const QString name = "qtbase_" + QString::fromUtf8(code.data(), code.size());
  if (texts->load(name, QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
    QCoreApplication::installTranslator(texts);
}

void dye_dialogs() {
  if (QCoreApplication::testAttribute(Qt::AA_SetPalette)) QApplication::setPalette(QPalette());
  const QPalette desktops = QApplication::palette();
  const bool is_dark = app().appearance() == Appearance::Dark;
  if ((desktops.color(QPalette::Window).lightness() < 128) == is_dark) return;
  const QPalette plain = is_dark ? QPalette(QColor(0x3a3a3c), QColor(0x2c2c2e))
                                 : QPalette(QColor(0xefefef), QColor(0xefefef));
  QPalette own;
  for (const auto group : {QPalette::Active, QPalette::Inactive, QPalette::Disabled})
    for (int i = 0; i < QPalette::NColorRoles; ++i) {
      const auto role = static_cast<QPalette::ColorRole>(i);
      const bool is_selection = role == QPalette::Highlight || role == QPalette::HighlightedText;
      own.setBrush(group, role, (is_selection ? desktops : plain).brush(group, role));
    }
  if (is_dark) own.setColor(QPalette::Base, QColor(0x1c1c1e));
  QApplication::setPalette(own);
}

Task<std::optional<size_t>> show_prompt(QWindow& owner, PromptOptions options) {
  return show<size_t>(owner, [&](std::function<void(size_t)> answer) {
    return make_prompt(options, std::move(answer));
  });
}

Task<std::optional<std::vector<std::filesystem::path>>> show_open_dialog(
    QWindow& owner, OpenDialogOptions options) {
  using Paths = std::vector<std::filesystem::path>;
  return show<Paths>(owner, [&](std::function<void(Paths)> answer) {
    auto* dialog =
        new QFileDialog(nullptr, text(options.title), folder_or_documents(options.folder));
    bool only_folders = options.folders && !options.files;
    dialog->setFileMode(only_folders      ? QFileDialog::Directory
                        : options.several ? QFileDialog::ExistingFiles
                                          : QFileDialog::ExistingFile);
    dialog->setOption(QFileDialog::ShowDirsOnly, only_folders);
    // Somebody who looks for a folder to write to may need a new one.
    dialog->setOption(QFileDialog::ReadOnly, !only_folders);
    set_filters(*dialog, options.filters);
    fit_columns(*dialog);
    keep_files(*dialog);
    leave_folder(dialog);
    QObject::connect(dialog, &QFileDialog::filesSelected, dialog,
                     [answer = std::move(answer)](const QStringList& files) {
                       Paths paths;
                       for (const auto& file : files) paths.push_back(path_of(file));
                       answer(std::move(paths));
                     });
    return dialog;
  });
}

Task<std::optional<std::filesystem::path>> show_save_dialog(QWindow& owner,
                                                            SaveDialogOptions options) {
  using Path = std::filesystem::path;
  return show<Path>(owner, [&](std::function<void(Path)> answer) {
    auto* dialog =
        new QFileDialog(nullptr, text(options.title), folder_or_documents(options.folder));
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    set_filters(*dialog, options.filters);
    fit_columns(*dialog);
    keep_files(*dialog);
    leave_folder(dialog);
    if (!options.filters.empty() && !options.filters[0].patterns.empty())
      dialog->setDefaultSuffix(text(Path(options.filters[0].patterns[0]).extension().string()));
    dialog->selectFile(text(options.name));
    QObject::connect(dialog, &QFileDialog::fileSelected, dialog,
                     [answer = std::move(answer)](const QString& file) { answer(path_of(file)); });
    return dialog;
  });
}

}  // namespace framework::qt
