#include "framework/qt/recent_documents.h"

#include <QDateTime>
#include <QDir>
#include <QDomDocument>
#include <QFile>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QSaveFile>
#include <QUrl>

namespace framework::qt {
namespace {

constexpr const char* empty_list =
    R"(<?xml version="1.0" encoding="UTF-8"?>
<xbel version="1.0"
      xmlns:bookmark="http://www.freedesktop.org/standards/desktop-bookmarks"
      xmlns:mime="http://www.freedesktop.org/standards/shared-mime-info">
</xbel>
)";

QDomElement child(QDomElement parent, const QString& name) {
  QDomElement found = parent.firstChildElement(name);
  if (found.isNull()) {
    found = parent.ownerDocument().createElement(name);
    parent.appendChild(found);
  }
  return found;
}

}  // namespace

bool add_recent_document(const QString& list, const QString& file, const QString& application,
                         const QString& command) {
  QDomDocument document;
  QFile old(list);
  if (old.exists()) {
    // A list that cannot be read belongs to others: better no entry than an empty list.
    if (!old.open(QIODevice::ReadOnly) || !document.setContent(&old)) return false;
  } else {
    document.setContent(QByteArray(empty_list));
  }
  QDomElement root = document.documentElement();
  if (root.tagName() != "xbel") return false;

  QString address = QUrl::fromLocalFile(file).toString(QUrl::FullyEncoded);
  QString now = QDateTime::currentDateTimeUtc().toString(Qt::ISODateWithMs);
  QDomElement bookmark = root.firstChildElement("bookmark");
  while (!bookmark.isNull() && bookmark.attribute("href") != address)
    bookmark = bookmark.nextSiblingElement("bookmark");
  if (bookmark.isNull()) {
    bookmark = document.createElement("bookmark");
    bookmark.setAttribute("href", address);
    bookmark.setAttribute("added", now);
    root.appendChild(bookmark);
  }
  bookmark.setAttribute("modified", now);
  bookmark.setAttribute("visited", now);

  QDomElement metadata = child(child(bookmark, "info"), "metadata");
  metadata.setAttribute("owner", "http://freedesktop.org");
  child(metadata, "mime:mime-type")
      .setAttribute("type", QMimeDatabase().mimeTypeForFile(file).name());
  QDomElement applications = child(metadata, "bookmark:applications");
  QDomElement entry = applications.firstChildElement();
  while (!entry.isNull() && entry.attribute("name") != application)
    entry = entry.nextSiblingElement();
  if (entry.isNull()) {
    entry = document.createElement("bookmark:application");
    entry.setAttribute("name", application);
    applications.appendChild(entry);
  }
  entry.setAttribute("exec", "'" + command + " %u'");
  entry.setAttribute("modified", now);
  entry.setAttribute("count", entry.attribute("count", "0").toInt() + 1);

  QDir().mkpath(QFileInfo(list).absolutePath());
  QSaveFile changed(list);
  // What somebody reads is nobody else's business.
  return changed.open(QIODevice::WriteOnly) &&
         changed.setPermissions(QFileDevice::ReadOwner | QFileDevice::WriteOwner) &&
         changed.write(document.toByteArray(2)) >= 0 && changed.commit();
}

}  // namespace framework::qt
