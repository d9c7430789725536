/*
 * Turns the written arguments of a script's call into values and hands them to the built-in
 * functions, checked for their type. ParseArguments takes the call from CurrentRun and either
 * evaluates everything at once or leaves it to EvaluateNext. The accessors then go through
 * operator[], which notes how far a function has read, so that LogUnread can report the rest.
 * Failures leave as a script error or a TScriptException. The functions at the end check sizes,
 * paths and files for those that create or save images.
 */
#include "script/arguments.h"

#include "core/filenames.h"
#include "core/programstate.h"
#include "core/report.h"
#include "fileformats/imagefiles.h"
#include "fileformats/imagesave.h"
#include "script/evaluator.h"
#include "script/imagevalues.h"

#include <QDir>
#include <QFileInfo>

// --- evaluation

/// An element stands for itself, as a variable does.
static bool EvaluateElement(const TExpression &argument, TScriptVariable &value, THeldArrays &held)
{
    const bool isElement = argument.evaluate == EvalIndex && argument.parts[0]->evaluate == EvalName;
    auto array = isElement ? HeldArray(argument) : nullptr;
    if (!array)
        return false;
    // The array must stay alive as long as the value is used, so the caller gets a hold on it.
    held.push_back(std::move(array));
    ReadVariable(NamedVariable(argument), value);
    return true;
}

/// False for parts of images too, which are images of their own.
static bool EvaluatePixel(const TExpression &argument, TScriptVariable &value, THeldArrays &held,
                          TPixelArgument &pixel)
{
    // Four parts are the name and up to three indexes; with more it is no single pixel.
    if (argument.evaluate != EvalIndex || argument.parts.size() > 4)
        return false;
    held.push_back(HeldArray(argument));
    pixel.image = &NamedVariable(*argument.parts[0]);
    pixel.indexes = ReadIndexes(argument);
    value = ReadElements(*pixel.image, pixel.indexes);
    // The number as it was before the call, next to the image and indexes it came from.
    pixel.before = value.number;
    return true;
}

// Writes by index, so there must be as many values as arguments before the call. An argument left
// out keeps its value untouched. The result holds the arrays whose elements were passed and must
// be kept while the values are in use.
THeldArrays EvaluateArguments(std::span<const TExpressionPtr> arguments, std::vector<TScriptVariable> &values,
                              std::vector<TPixelArgument> *pixels)
{
    THeldArrays held;
    for (size_t i = 0; i < arguments.size(); ++i) {
        if (!arguments[i])
            continue;
        // Later arguments must not change the value of earlier ones.
        for (size_t j = 0; j < i && arguments[i]->changesVariables; ++j)
            values[j] = Taken(values[j]);
        TPixelArgument pixel;
        pixel.argument = i;
        if (EvaluateElement(*arguments[i], values[i], held))
            continue;
        // Pixels are told apart only for a caller that asks for them. For others they are
        // evaluated like any expression.
        if (pixels && EvaluatePixel(*arguments[i], values[i], held, pixel))
            pixels->push_back(pixel);
        else
            Evaluate(*arguments[i], values[i]);
    }
    return held;
}

// The sign chooses the way: 3 evaluates up to three arguments now, −3 allows as many but leaves
// them to EvaluateNext. What was written is kept in both cases, since Name() quotes it.
void ParseArguments(int most, TScriptArguments &arguments)
{
    // A member call has its object in front.
    const TExpression &call = *CurrentRun.call;
    const std::span<const TExpressionPtr> all(call.parts);
    arguments.mLeft = arguments.mWritten = all.subspan(call.evaluate == EvalMember ? 1 : 0);
    if (int(arguments.mLeft.size()) > std::abs(most))
        SyntaxError(kParenthesesExpected);
    if (most >= 0) {
        arguments.mValues.resize(arguments.mLeft.size());
        arguments.mHeldArrays = EvaluateArguments(arguments.mLeft, arguments.mValues);
        arguments.mLeft = {};
        for (TScriptVariable &value : arguments.mValues) {
            if (arguments.owner && value.referent == arguments.owner)
                value.Own(); // the member may change its object while it reads
        }
    }
    CurrentRun.position = call.end;
    // Calls among the arguments may have left a result there, which must not pass for that of this
    // function.
    ResetVariable(ScriptResult);
}

bool TScriptArguments::EvaluateNext()
{
    if (mLeft.empty())
        return false;
    // An argument left out gets an empty value, so that the indexes still match what was written.
    // Adding a value may move the earlier ones in memory: references taken from operator[] before
    // don't hold after this.
    mValues.emplace_back();
    if (mLeft.front())
        Evaluate(*mLeft.front(), mValues.back());
    mLeft = mLeft.subspan(1);
    ResetVariable(ScriptResult);
    return true;
}

// --- checks

TScriptVariable &TScriptArguments::operator[](int i)
{
    if (i < Count()) {
        // Notes the highest index read, not how many: reading only argument 2 counts 0 and 1 as
        // read too.
        mRead = std::max(mRead, i + 1);
        return mValues[size_t(i)];
    }
    static TScriptVariable nothing;
    // Beyond the end there is one shared variable, emptied each time, so what was written to it
    // before is gone.
    nothing = TScriptVariable();
    return nothing;
}

void TScriptArguments::LogUnread(const QString &function) const
{
    // With four arguments and 1 as the highest index read, 2 and 3 are logged. A function without
    // an object that reads none at all stays silent.
    const bool isForOldScripts = !owner && mRead == 0; // without an effect at all
    if (mRead < Count() && !isForOldScripts)
        LogUnused(function, mRead, Count());
}

void TScriptArguments::Expect(int least, int most, const char *text) const
{
    if (Count() >= least && Count() <= most)
        return;
    // Calls of members report through ScriptError, plain functions by an exception.
    if (owner)
        ScriptError(text);
    throw TScriptException{text};
}

void TScriptArguments::WrongType(int i, const char *text)
{
    const TScriptVariable &value = (*this)[i];
    // An existing volume or stack in the place of something else ends in an exception, and other
    // values in a script error.
    if (value.HasObject() && (value.IsVolume() || value.IsStack()))
        throw TScriptException{WithName(i, text)};
    ScriptError(WithName(i, text));
}

// A value without a name is the result of an expression and is called by its source text, so a
// message about f(a + b) says "a + b".
QString TScriptArguments::Name(int i)
{
    const bool isResult = !(*this)[i].name && size_t(i) < mWritten.size() && mWritten[size_t(i)];
    return isResult ? SourceOf(*mWritten[size_t(i)]) : (*this)[i].Name();
}

QString TScriptArguments::WithName(int i, const char *text)
{
    return QString(text).replace("%s", Name(i));
}

int TScriptArguments::Int(int i)
{
    // Cuts off the fraction, where Rounded() goes to the nearest: 2.7 is 2 here and 3 there.
    return TruncatedToInt(SeenNumber((*this)[i]));
}

int TScriptArguments::Rounded(int i)
{
    return RoundToInt(SeenNumber((*this)[i]));
}

const QString &TScriptArguments::Text(int i)
{
    if ((*this)[i].type != kStringType)
        WrongType(i, "Argument %s is not a string");
    return (*this)[i].Text();
}

// --- objects

namespace {

// Tells two failures apart: a value of another type, and one of the right type that holds no
// object. It relies on WrongType() not returning, since the pointer is dereferenced next.
template<typename T>
T &Checked(TScriptArguments &arguments, int i, T *object, bool isRightType, const char *wrongType,
           const char *missing)
{
    if (!isRightType || !object)
        arguments.WrongType(i, isRightType ? missing : wrongType);
    return *object;
}

} // namespace

const TImage &TScriptArguments::Image(int i, const char *wrongType, const char *missing)
{
    const TScriptVariable &value = (*this)[i];
    return Checked(*this, i, value.Image(), value.IsImage(), wrongType, missing);
}

const TImage3D &TScriptArguments::Volume(int i, const char *wrongType, const char *missing)
{
    const TScriptVariable &value = (*this)[i];
    return Checked(*this, i, value.Volume(), value.IsVolume(), wrongType, missing);
}

const Matrix &TScriptArguments::GetMatrix(int i, const char *wrongType)
{
    const TScriptVariable &value = (*this)[i];
    return Checked(*this, i, value.GetMatrix(), value.IsMatrix(), wrongType, "The Matrix %s does not exist");
}

const Vector &TScriptArguments::GetVector(int i, const char *wrongType)
{
    const TScriptVariable &value = (*this)[i];
    return Checked(*this, i, value.GetVector(), value.IsVector(), wrongType, "The Vector %s does not exist");
}

// For functions that go on to change the image: the copy belongs to the caller, and the script's
// own image stays as it is.
TRef<TImage> TScriptArguments::CopyOfImage(int i, const char *wrongType, const char *missing)
{
    return TRef<TImage>::Adopt(new TImage(Image(i, wrongType, missing)));
}

TRef<TImage3D> TScriptArguments::CopyOfVolume(int i, const char *wrongType, const char *missing)
{
    return TRef<TImage3D>::Adopt(new TImage3D(Volume(i, wrongType, missing)));
}

// The script's own variable if the argument refers to one, so that changes reach it. Otherwise it
// is the value held here, and changes vanish with the arguments.
TScriptVariable &TScriptArguments::InPlace(int i)
{
    TScriptVariable &value = (*this)[i];
    return value.referent ? *value.referent : value;
}

TView *TScriptArguments::View(int i)
{
    const TImage *const image = ShownImage(InPlace(i));
    return image ? image->widget : nullptr;
}

TImage &TScriptArguments::ImageInPlace(int i, const char *wrongType, const char *missing)
{
    const TScriptVariable &value = InPlace(i);
    return Checked(*this, i, value.Image(), value.IsImage(), wrongType, missing);
}

TImage3D &TScriptArguments::VolumeInPlace(int i, const char *wrongType, const char *missing)
{
    const TScriptVariable &value = InPlace(i);
    return Checked(*this, i, value.Volume(), value.IsVolume(), wrongType, missing);
}

TScriptVariable &TScriptArguments::Output(int i)
{
    // A result of an expression has no variable behind it that could take the output. The message
    // counts from 1, the index from 0.
    TScriptVariable *const variable = (*this)[i].referent;
    if (!variable)
        ScriptError(QString("Argument %1 is not a variable").arg(i + 1));
    return *variable;
}

void Tell(const QString &text)
{
    // Needs a name: a temporary would end with its own statement, before the message is shown.
    const TDirectMessages direct;
    ShowMessage(text);
}

TImage &ImageOrThrow(TScriptArguments &arguments, int i, const char *wrongType, const char *missing)
{
    const TScriptVariable &value = arguments.InPlace(i);
    // Takes the missing image out beforehand, so that it ends in an exception; ImageInPlace()
    // would pass it to WrongType(), which makes a script error of it.
    if (value.IsImage() && !value.Image())
        throw TScriptException{arguments.WithName(i, missing)};
    return arguments.ImageInPlace(i, wrongType);
}

// Doesn't stop the script: the text and the position are kept in CurrentRun, and the result is an
// image variable without an image. The name is that of the object, or of the first argument if
// there is none.
void GiveNoImage(TScriptArguments &arguments, const char *text)
{
    const QString name = arguments.owner ? arguments.owner->Name() : arguments.Name(0);
    CurrentRun.noImage = {CurrentRun.position, QString(text).replace("%s", name)};
    ScriptResult = TRef<TImage>();
}

void RequireRows(const TImage &image, const char *function)
{
    if (image.height == 1)
        throw TScriptException{QString("%1 is not implemented on a 1D image").arg(function)};
}

void CheckNewSize(qint64 width, qint64 height, qint64 depth)
{
    if (width < 1 || height < 1 || depth < 1)
        throw TScriptException{"The dimensions must be numbers above 0"};
    // Multiplied as doubles, since the product of three large sides could overflow 64 bits. One
    // layer must also have a pixel count that fits an int: 50000 × 50000 is refused however much
    // memory there is.
    const double elements = double(width) * double(height) * double(depth);
    if (elements * sizeof(float) > double(PhysicalMemorySize) || double(width) * double(height) > INT_MAX)
        throw TScriptException{"The dimensions are too large for the memory"};
}

// Takes the file name from argument i and the type from the next, 0 if there is none. When the
// image counts as copied out, a copy is saved in its place, so that the image doesn't take on the
// new file.
void SaveToFile(TImage &image, TScriptArguments &arguments, int i)
{
    const int type = arguments.Int(i + 1, 0);
    const QString path = ScriptFilePath(arguments.Text(i));
    const bool isCopiedOut = IsCopiedOut(image, path, type);
    const auto saved = isCopiedOut ? TRef<TImage>::Adopt(new TImage(image)) : TRef<TImage>(&image);
    if (saved->ExportScaled(path, type, type != 0) != TSaveResult::kWritten)
        return;
    // Asks the saved image for its path instead of using the one given, and comes after the return
    // above, so that failed files aren't remembered.
    RememberSavedFile(saved->FilePath());
    // The copy has overwritten the file that the image itself came from, so its own values now
    // count as unsaved.
    if (isCopiedOut && QFileInfo(saved->FilePath()) == QFileInfo(image.FilePath()))
        image.SetModified(true); // the others are in no file any more
    if (type == 0 && saved->origin.saveType == kSaveRawFloat)
        LogBareNumbers(saved->FilePath());
}

void LogBareNumbers(const QString &path)
{
    if (!HoldsRawNumbers(path))
        LogForLine(QFileInfo(path).fileName() + " has got bare numbers, without size and scale,",
                   ": a name with .tif or .mrc keeps both");
}

void RememberSavedFile(const QString &path)
{
    CurrentRun.savedFiles.insert(path);
}

// Relative names start at the start folder; an absolute one comes back as it is.
QString ScriptFilePath(const QString &name)
{
    return QDir(StartFolder()).absoluteFilePath(name);
}

void CheckFolderOf(const QString &path)
{
    const QString folder = QFileInfo(path).path();
    if (!QFileInfo(folder).isDir())
        throw TScriptException{"Failed to set path to the file: there is no folder " + folder};
}

QString ExistingFile(TScriptArguments &arguments, const char *noName)
{
    // Checked before Text(), so that a missing, empty or wrong argument gets the caller's own
    // message.
    if (arguments[0].type != kStringType || arguments[0].Text().isEmpty())
        throw TScriptException{noName};
    const QString name = arguments.Text(0), path = ScriptFilePath(name);
    // A folder of that name doesn't count as found. The message shows the name as the script has
    // it, not the full path.
    if (!QFileInfo(path).isFile())
        throw TScriptException{QString("The file %1 was not found").arg(name)};
    return path;
}
