#pragma once

#include <QFile>
#include <QString>

#include <memory>

/// The file variable of scripts: a path and, once it was opened, the file.
class TFileRef {
public:
    TFileRef() = default;
    explicit TFileRef(const QString &path);
    void Close(); ///< forgets the path too

    std::unique_ptr<QFile> file; ///< none in an empty reference
    QString path;
    QString baseName; ///< without folder and last suffix
};
