/*
 * Ties a path to a QFile not yet opened, and drops both together.
 */
#include "core/fileref.h"

#include <QFileInfo>

TFileRef::TFileRef(const QString &path)
    : file(std::make_unique<QFile>(path)), path(path), baseName(QFileInfo(path).completeBaseName())
{
}

void TFileRef::Close()
{
    file.reset();
    path.clear();
    baseName.clear();
}
