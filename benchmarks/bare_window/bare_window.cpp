// The least that a Qt program can do: a window, one painted frame, the end. `start` measures the
// program beside it.

#include <QApplication>
#include <QBackingStore>
#include <QExposeEvent>
#include <QPainter>
#include <QWindow>

class BareWindow : public QWindow {
 public:
  BareWindow() : store_(this) { resize(1180, 820); }

 protected:
  void exposeEvent(QExposeEvent*) override {
    if (!isExposed()) return;
    store_.resize(size());
    store_.beginPaint(QRect(QPoint(), size()));
    QPainter painter(store_.paintDevice());
    painter.fillRect(0, 0, width(), height(), Qt::white);
    painter.drawText(24, 24, QStringLiteral("Kelvo PDF"));
    painter.end();
    store_.endPaint();
    store_.flush(QRect(QPoint(), size()));
    QCoreApplication::quit();
  }

 private:
  QBackingStore store_;
};

int main(int argc, char** argv) {
  QApplication application(argc, argv);
  BareWindow window;
  window.show();
  return QApplication::exec();
}
