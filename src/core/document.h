#pragma once

#include <QString>

#include <atomic>
#include <memory>
#include <utility>

struct TMRCFileHeader;

/// The file of a document, or of the one that it was made from. What is made of the document belongs
/// beside it.
struct TOrigin {
    enum TState {
        kSource, ///< the document was made of what the file holds, or is to lie there
        kLeft,   ///< it was opened or saved there, and has got other values since: Save needs a name
        kOwn,    ///< this is its file
    };
    /// Empty for a document without a file of its own.
    QString FilePath() const { return state == kOwn ? path : QString(); }
    void Leave() { state = state == kOwn ? kLeft : state; }
    /// That of the image so many further on in the file.
    TOrigin Behind(int count) const
    {
        TOrigin origin = *this;
        origin.image += image < 0 ? 0 : count;
        return origin;
    }

    QString path;
    TState state = kSource;
    int version = 0;      ///< of an own file, see FileVersion
    int saveType = 0;     ///< that Save writes there, a TSaveType; 0 where the file may hold more
    int sourceFormat = 0; ///< a TSourceFormat, by which the file can be read again
    /// What other programs have told of an MRC file; new ones take it over. It stays as it was when
    /// the file is written anew, or goes.
    std::shared_ptr<const TMRCFileHeader> header;
    int image = 0; ///< which one of that file it is, or its first; −1 where they lie in another order
};

/// Reference count and origin of images, volumes and stacks. They live as long as someone
/// uses them: a window, a script variable, a list.
///
/// Whoever makes a document on the heap has one reference to it and ends it
/// with Release, or hands it on. A document is never deleted directly; values
/// on the stack take no part in the counting.
///
/// A member of a stack and the section image of a volume are parts of their
/// holder: each reference to a part keeps the holder alive as well.
class TDocument {
public:
    TDocument() = default;
    TDocument(const TDocument &) {}
    TDocument &operator=(const TDocument &) { return *this; }
    virtual ~TDocument() = default;

    void Retain();
    void Release(); ///< deletes the document with its last reference
    int ReferenceCount() const { return mReferences; }

    /// Makes this document a part: the caller's reference passes to the holder,
    /// which deletes its parts when it dies or lets them leave.
    void JoinHolder(TDocument *holder);
    /// The document stands by itself again; the caller has one reference to it
    /// and must hold the former holder itself.
    void LeaveHolder();

    /// For what gets the values of another document. One with a file of its own stays there.
    void ComeFrom(const TDocument &source);
    void BelongTo(const QString &path, int saveType = 0); ///< its own file now
    QString FilePath() const { return origin.FilePath(); }
    /// Whether another program has written its own file since. Then that holds something else.
    bool HasOtherFile() const;

    TOrigin origin;

private:
    std::atomic<int> mReferences = 1;
    TDocument *mHolder = nullptr; ///< the stack or volume that this is a part of
};

/// A reference to a document that ends with its owner.
template<typename T>
class TRef {
public:
    TRef() = default;
    TRef(std::nullptr_t) {}
    /// One more reference to a document that others hold too.
    explicit TRef(T *document) : mDocument(document)
    {
        if (mDocument)
            mDocument->Retain();
    }
    /// Takes over the caller's reference, as to a new document.
    static TRef Adopt(T *document)
    {
        TRef reference;
        reference.mDocument = document;
        return reference;
    }
    TRef(const TRef &other) : TRef(other.mDocument) {}
    TRef(TRef &&other) noexcept : mDocument(std::exchange(other.mDocument, nullptr)) {}
    TRef &operator=(TRef other) noexcept
    {
        std::swap(mDocument, other.mDocument);
        return *this;
    }
    ~TRef()
    {
        if (mDocument)
            mDocument->Release();
    }

    T *Get() const { return mDocument; }
    T *operator->() const { return mDocument; }
    T &operator*() const { return *mDocument; }
    explicit operator bool() const { return mDocument; }
    /// Hands the reference to the caller.
    T *Take() { return std::exchange(mDocument, nullptr); }

private:
    T *mDocument = nullptr;
};
