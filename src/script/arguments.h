#pragma once

#include "core/array3d.h"
#include "core/errors.h"
#include "core/matrix.h"
#include "core/numbers.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "script/interpreter.h"
#include "script/scriptvariable.h"

#include <span>
#include <vector>

class TWindow;
struct TExpression;

/// The arguments of a call of a built-in function or a member, evaluated from left
/// to right, and the checks that the functions make.
///
/// An argument is a copy. One that was written as a variable's name still knows the
/// variable: functions that change their argument in place take it with the …InPlace
/// getters, functions that give results through arguments with Output.
///
/// Failures take one of two routes:
/// - a text that "try" of a script catches, else it is shown and ends the run:
///   throw TScriptException{"…"}. Wrong counts of built-ins go this way, and what
///   depends on the data: a missing file, a number out of its range, no peaks;
/// - ScriptError("…") shows the text with the line and ends the run whatever
///   catches. Wrong types and missing objects go this way, and wrong counts of
///   members.
/// An operation that fails needs neither: what it tells the user with ShowMessage is
/// thrown when the function returns. What a script should only know of goes into the log,
/// with ShowNotice.
/// In all texts below, "%s" stands for the name of the argument.
class TScriptArguments {
public:
    int Count() const { return int(mValues.size()); }
    /// An empty value beyond the last one.
    TScriptVariable &operator[](int i);

    /// Fails with the text unless the count is right.
    void Expect(int count, const char *text) const { Expect(count, count, text); }
    void Expect(int least, int most, const char *text) const;

    // --- numbers; anything else throws "Variable is not a number"
    float Number(int i) { return VariableToNumber((*this)[i]); }
    float Number(int i, float otherwise) { return i < Count() ? Number(i) : otherwise; }
    int Int(int i);     ///< cut toward zero
    int Int(int i, int otherwise) { return i < Count() ? Int(i) : otherwise; }
    int Rounded(int i); ///< nearest
    int Rounded(int i, int otherwise) { return i < Count() ? Rounded(i) : otherwise; }
    bool Flag(int i, bool otherwise = false) { return i < Count() ? Number(i) != 0 : otherwise; }

    /// A string; anything else ends the run.
    const QString &Text(int i);

    // Objects. The first text is for arguments of another type, the second for
    // variables without an object; both end the run (but see ImageOrThrow).

    /// For reading only: may be the variable's own.
    const TImage &Image(int i, const char *wrongType = kNoImage, const char *missing = kMissingImage);
    const TImage3D &Volume(int i, const char *wrongType = kNoVolume, const char *missing = kMissingVolume);
    const Matrix &GetMatrix(int i, const char *wrongType = "Argument is not a Matrix");
    const Vector &GetVector(int i, const char *wrongType = "Argument is not a Vector");
    /// A copy to change and to give back; its pixels are shared until then.
    TRef<TImage> CopyOfImage(int i, const char *wrongType = kNoImage, const char *missing = kMissingImage);
    TRef<TImage3D> CopyOfVolume(int i, const char *wrongType = kNoVolume,
                                const char *missing = kMissingVolume);
    /// The variable's own object, to change in place. That of an expression is lost
    /// with the argument.
    TImage &ImageInPlace(int i, const char *wrongType = kNoImage, const char *missing = kMissingImage);
    TImage3D &VolumeInPlace(int i, const char *wrongType = kNoVolume,
                            const char *missing = kMissingVolume);
    /// The variable that the argument names, or the argument itself.
    TScriptVariable &InPlace(int i);
    /// The view that shows the image, volume or stack of that variable, or none.
    TView *View(int i);
    /// The variable that receives a result; anything but a variable ends the run.
    TScriptVariable &Output(int i);
    /// A number for that variable; an int stays one.
    void SetOutput(int i, float value) { TakeNumber(Output(i), value); }

    /// For functions that evaluate their arguments one by one (OneByOne in builtin.h):
    /// makes the next one the last of the list; false when there is none left.
    bool EvaluateNext();

    /// Ends the run, unless a volume or stack came where an image was expected: files bring that about.
    [[noreturn]] void WrongType(int i, const char *text);
    /// No peaks, no lattice: a series may go on with the next image.
    [[noreturn]] void Missing(int i, const char *text) { throw TScriptException{WithName(i, text)}; }
    QString Name(int i); ///< that of a variable, else what stands in the script
    QString WithName(int i, const char *text);

    static constexpr const char *kNoImage = "Argument %s is not an image";
    static constexpr const char *kNoVolume = "Argument %s is not an image3d";
    static constexpr const char *kMissingImage = "The Image %s does not exist";
    static constexpr const char *kMissingVolume = "The 3D Image %s does not exist";
    static constexpr const char *kNoPeaks = "The Image %s has no peaks defined";
    static constexpr const char *kNoLattice = "The Image %s has no lattice defined";

    /// The variable whose member runs; none for built-in functions.
    TScriptVariable *owner = nullptr;

    /// Tells in the log when the function has left its last arguments unread.
    void LogUnread(const QString &function) const;

private:
    friend void ParseArguments(int most, TScriptArguments &arguments);

    std::vector<TScriptVariable> mValues;
    std::vector<std::shared_ptr<ScriptArray>> mHeldArrays;
    int mRead = 0; ///< up to the last one that was asked for
    std::span<const std::unique_ptr<TExpression>> mWritten;
    std::span<const std::unique_ptr<TExpression>> mLeft; ///< not evaluated yet
};

/// The arguments of the call that is being evaluated. A most below 0 leaves their
/// evaluation to the function.
void ParseArguments(int most, TScriptArguments &arguments);

/// Shows the text in a box: for dialogs that the script asks for, and for its end.
void Tell(const QString &text);

/// An image value without an image as the result. The text says why, where an image is needed.
void GiveNoImage(TScriptArguments &arguments, const char *text);

/// Like ImageInPlace for functions where "try" catches that a variable has no image.
TImage &ImageOrThrow(TScriptArguments &arguments, int i, const char *wrongType,
                     const char *missing = TScriptArguments::kMissingImage);

/// For functions that don't work on an image of one row.
void RequireRows(const TImage &image, const char *function);

/// Sizes of new images, volumes, matrices and vectors: throws when one is below 1 or the
/// whole is beyond the memory of the machine.
void CheckNewSize(qint64 width, qint64 height, qint64 depth = 1);

/// Where a script reads and writes a file: names without a full path lie in the folder
/// that was opened last.
QString ScriptFilePath(const QString &name);
void CheckFolderOf(const QString &path); ///< fails where there is none to write the file into
/// The path that the first argument names; the file must exist.
QString ExistingFile(TScriptArguments &arguments, const char *noName);

/// Saves an image in the file that argument i names, as the type behind it. That type has
/// answered whether values may be scaled; without one the name decides.
void SaveToFile(TImage &image, TScriptArguments &arguments, int i);
/// In the log, unless the name says that it means them.
void LogBareNumbers(const QString &path);
/// A file of the script's own: its variable keeps it, whatever is assigned.
void RememberSavedFile(const QString &path);
/// The same for a volume or stack.
template<typename T>
void SaveToMRCFile(T &document, const QString &path)
{
    if (document.SaveAsMRC(path, TExistingFiles::kReplace) == TSaveResult::kWritten)
        RememberSavedFile(document.FilePath());
}

/// For functions that change a window, when the first argument has none of their kind.
void LogNoWindow(TScriptArguments &arguments);
