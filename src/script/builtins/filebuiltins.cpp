/*
 * Opens and saves image files for scripts and sets the folder in which they work. Paths come from
 * arguments or from a dialog; files named by the script are read through Read, which turns the
 * messages of a reader into a notice or an exception. What is opened lands in ScriptResult as an
 * image, a stack or a volume. Two folders are kept apart: ScriptDirectory serves the running
 * script, and the stored open directory serves later dialogs and scripts. Saving without a name
 * first checks that the replaced file would lose nothing.
 */
#include "core/filenames.h"
#include "core/host.h"
#include "core/programstate.h"
#include "fileformats/imagefiles.h"
#include "fileformats/mrc.h"
#include "fileformats/rawimport.h"
#include "frame/windowlist.h"
#include "script/builtins/builtin.h"
#include "script/imagevalues.h"

#include <QDir>
#include <QSettings>

// Image files, and the folder in which names without a path lie.

namespace {

// The setting is written before LoadOpenDirectory runs, so that loading finds the new path; the
// other way round the old folder would stay in force.
void StoreOpenDirectory(const QString &path)
{
    QSettings().setValue("images/opendirectory", path);
    LoadOpenDirectory();
}

/// The next script begins where this one goes on.
void GoOnIn(const QString &path)
{
    ScriptDirectory = path;
    StoreOpenDirectory(path);
}

/// A dialog remembers the folder of its file for the next one. The next script begins in the
/// folder that was chosen before.
class TOpenDirectoryKeeper {
public:
    // Runs on each way out of the scope, also when OpenChosenImage throws because nothing was
    // chosen. The store is written only if the dialog has really changed the folder.
    ~TOpenDirectoryKeeper()
    {
        if (DefaultOpenDirectory != mDirectory)
            StoreOpenDirectory(mDirectory);
    }

private:
    // Copied when the keeper is created, so a keeper must stand before the dialog is opened;
    // created after it, it would remember the new folder.
    QString mDirectory = DefaultOpenDirectory;
};

// --- opening

bool IsRead(const TRef<TImage> &image)
{
    return bool(image);
}

// The readers of stacks and volumes always create an object, so failure shows in its being empty
// and not in a null reference. These overloads therefore need a reference that is not null.
bool IsRead(const TRef<TImageStack> &stack)
{
    return stack->Count() > 0;
}

bool IsRead(const TRef<TImage3D> &volume)
{
    return volume->voxels.count > 0;
}

/// Runs a reader. What went wrong comes in one text with the name of the file. The reader
/// says nothing when the user has cancelled, or when the file has got a window of its
/// own: then there is no image.
template<typename TReader>
auto Read(const QString &path, TReader reader)
{
    // The collector must exist before the reader starts, or its messages would not end up in the
    // text below.
    TMessageCollector messages;
    auto document = reader(path);
    const QString reasons = messages.Take().join('\n');
    // Three outcomes follow. Without messages the document is returned as it is, even null or
    // empty; with messages and a usable document they become a notice and the script goes on; with
    // messages and nothing usable they become the exception.
    if (reasons.isEmpty())
        return document;
    if (IsRead(document)) {
        ShowNotice(reasons);
        return document;
    }
    throw TScriptException{QString("The file %1 could not be read:\n").arg(QFileInfo(path).fileName()) + reasons};
}

TRef<TImage> ReadImage(const QString &path)
{
    TRef<TImage> image = Read(path, OpenImageFile);
    // Read lets a null image pass when the reader stayed silent. Here that becomes an exception,
    // so callers of ReadImage can use the reference without a test.
    if (!image)
        throw TScriptException{QString("The file %1 has given no image").arg(QFileInfo(path).fileName())};
    return image;
}

TRef<TImageStack> ReadMRCStack(const QString &path)
{
    return Read(path, [](const QString &file) { return TRef<TImageStack>::Adopt(new TImageStack(file)); });
}

TRef<TImage3D> ReadMRCVolume(const QString &path)
{
    return Read(path, [](const QString &file) { return TRef<TImage3D>::Adopt(new TImage3D(file)); });
}

TRef<TImage> OpenChosenImage()
{
    // A dialog that was cancelled ends as an exception too, so the callers need not handle a
    // missing image.
    auto image = OpenImageFileWithDialog();
    if (!image)
        throw TScriptException{"No image chosen"};
    return image;
}

/// Numbers without a header: (file, width, height [, type [, offset [, swap]]]).
void OpenNumbers(TScriptArguments &arguments)
{
    const QString path = ExistingFile(arguments, "Wrong number of arguments to openimage");
    TRawImportSettings layout;
    layout.width = arguments.Rounded(1);
    layout.height = arguments.Rounded(2);
    // The size comes from the script and not from the file, so it is checked before a reader sees
    // it.
    CheckNewSize(layout.width, layout.height);
    // From here on arguments may be left out, by default 32-bit real numbers from byte 0 on, not
    // swapped. OpenImage("a.raw", 512, 256, 3, 1024, 1) reads 512 x 256 numbers of type 3 behind
    // the first 1024 bytes, with their bytes swapped.
    layout.dataType = arguments.Rounded(3, kFloat32);
    layout.byteOffset = arguments.Rounded(4, 0);
    layout.swapBytes = arguments.Rounded(5, 0) != 0;
    ScriptResult = Read(path, [&layout](const QString &file) { return ReadRawImage(file, layout); });
}

/// A file with several images gives the first one, which knows the others; the second
/// argument asks for all of them. MRC files with several are volumes without it.
void OpenImage(TScriptArguments &arguments)
{
    if (arguments.Count() == 0) {
        // The keeper undoes the change of folder that the dialog makes, so this way of opening
        // does not move later scripts. OpenWithDialog has no keeper, because it is meant to move
        // them.
        const TOpenDirectoryKeeper keeper;
        ScriptResult = DocumentOf(OpenChosenImage().Get());
        return;
    }
    if (arguments.Count() > 2)
        return OpenNumbers(arguments);

    const QString path = ExistingFile(arguments, "openimage must be called with a string");
    const bool asStack = arguments.Flag(1);
    // An MRC file with 20 sections becomes a volume, or a stack if the flag is set. With one
    // section and no flag it goes on to ReadImage like any other format. Both branches are wrapped
    // in TScriptVariable because a conditional expression needs one common type.
    if (IsMRCFile(path) && (asStack || ReadMRCSectionCount(path) != 1))
        ScriptResult = asStack ? TScriptVariable(ReadMRCStack(path)) : TScriptVariable(ReadMRCVolume(path));
    else if (const TRef<TImage> image = ReadImage(path); asStack)
        ScriptResult = DocumentOf(image.Get());
    else
        ScriptResult = image;
}

/// A stack even of a single image, so that a script can treat all files alike.
TRef<TImageStack> MakeStack(const TImage &image)
{
    auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    // The stack image is made from the one that was read and is told its stack. The lines below
    // reach it through currentImage, so they count on AddImage having made it the current one.
    stack->AddImage(new TStackImage(image, stack.Get()));
    stack->currentImage->SetFileName(image.FilePath());
    // Comes after the file name has been set, so that the new image counts as unchanged: it holds
    // just what its file holds.
    stack->currentImage->modified = false;
    stack->SetFileName(image.FilePath());
    return stack;
}

void OpenStack(TScriptArguments &arguments)
{
    if (arguments.Count() == 0) {
        const TOpenDirectoryKeeper keeper;
        const TRef<TImage> image = OpenChosenImage();
        // A chosen file that is not a stack gives a notice and no result. A file given by name is
        // treated differently below: its single image is wrapped into a stack.
        if (TScriptVariable document = DocumentOf(image.Get()); document.IsStack())
            ScriptResult = std::move(document);
        else
            ShowNotice(QString("The Image %1 is not a Stack Image").arg(image->name));
        return;
    }
    const QString path = ExistingFile(arguments, "OpenStack must be called with a string");
    if (IsMRCFile(path)) {
        ScriptResult = ReadMRCStack(path);
    } else if (const TRef<TImage> image = ReadImage(path)) {
        ScriptResult = DocumentOf(image.Get());
        // ReadImage yields one image even from a file with several. Its document is the stack if
        // there is one; if not, the result just set is replaced by a new stack of one image.
        if (!ScriptResult.IsStack())
            ScriptResult = MakeStack(*image);
    }
}

/// The script goes on in the folder that the user has chosen.
void OpenWithDialog(TScriptArguments &)
{
    ScriptResult = OpenChosenImage();
    // Read after the dialog has returned, since the dialog is what changes DefaultOpenDirectory.
    // An exception for a cancelled dialog skips this line and the script stays where it was.
    ScriptDirectory = DefaultOpenDirectory;
}

// --- saving

/// To the file that the object came from.
void SaveToOwnFile(TScriptArguments &arguments)
{
    const TScriptVariable &value = arguments.InPlace(0);
    // SaveImage has already checked the type and that an image is there; called from elsewhere
    // without these checks, this would dereference null.
    TImage &image = *ShownImage(value);
    // Without a file nothing is written, and the script goes on after a notice. An image without a
    // name is called by the name of its argument.
    if (image.FilePath().isEmpty()) {
        const QString name = image.name.isEmpty() ? arguments.Name(0) : image.name;
        const char *const what = value.IsVolume() ? "path" : "specification";
        return ShowNotice(QString("The image %1 does not have a file %2").arg(name, what));
    }
    CheckFolderOf(image.FilePath());
    // Volumes and stacks become MRC files, whatever they come from.
    const bool losesNothing =
        value.IsImage() ? image.SavesUnasked()
                        : !image.HasOtherFile() && !LosesExtendedMRCHeader(image.FilePath(), MRCContentOf(image));
    // This must come before the writing, because kReplace overwrites the file without a question.
    // Images decide through SavesUnasked; volumes and stacks must have no other file and must not
    // drop an extended MRC header.
    if (!losesNothing)
        throw TScriptException{"The file " + image.FilePath()
                               + " may hold more than SaveImage would write into it. SaveImage needs a name"};
    if (TImage3D *const volume = value.Volume())
        volume->SaveAsMRC(image.FilePath(), TExistingFiles::kReplace);
    else if (TImageStack *const stack = value.Stack())
        stack->SaveAsMRC(image.FilePath(), TExistingFiles::kReplace);
    else
        image.Save();
}

void SaveImage(TScriptArguments &arguments)
{
    arguments.Expect(1, 3,
                     "Wrong number of arguments to SaveImage(Image [,string name ] [ , number fileType = "
                     "currentFileType]) ");
    // Taken in place, so that saving acts on the object of the script itself and not on a copy.
    const TScriptVariable &value = arguments.InPlace(0);
    // Other types get the name ImageStack here as well, but the next test stops them before the
    // name is used.
    const char *const kind = value.IsImage() ? "Image" : value.IsVolume() ? "Image3D" : "ImageStack";
    if (!value.IsImage() && !value.IsVolume() && !value.IsStack())
        arguments.WrongType(0, "Argument %s to SaveImage is not a valid image type");
    if (!ShownImage(value))
        throw TScriptException{QString("%1 argument to SaveImage does not exist").arg(kind)};
    if (arguments.Count() == 1)
        return SaveToOwnFile(arguments);

    const QString path = ScriptFilePath(arguments.Text(1));
    CheckFolderOf(path);
    // The file type in the third argument has no effect on volumes and stacks, which become MRC
    // files. For a plain image all arguments are passed on, with 1 as the index of the name.
    if (TImage3D *const volume = value.Volume())
        SaveToMRCFile(*volume, path);
    else if (TImageStack *const stack = value.Stack())
        SaveToMRCFile(*stack, path);
    else
        SaveToFile(*value.Image(), arguments, 1);
}

void ExportImage(TScriptArguments &arguments)
{
    arguments.Expect(2, 4,
                     "Wrong number of arguments to ExportImage(Image ,string filename [, number datatype = "
                     "4ByteReal(7)] [, number swapBytes = false(0)]) ");
    TImage &image = arguments.ImageInPlace(0, "Argument %s to ExportImage is not an image");
    const QString name = arguments.Text(1);
    // Nothing but pixels is written, so whoever reads the file must know size and type. An image
    // of 512 x 256 in the default type takes 512 * 256 * 4 = 524288 bytes and comes back through
    // OpenImage with the same width, height and type.
    image.ExportRaw(ScriptFilePath(name), arguments.Int(2, kFloat32), arguments.Int(3, 0) != 0);
}

// --- folders and names

void SetDirectory(TScriptArguments &arguments)
{
    if (arguments.Count() == 0) {
        const QString path = ChooseFolder("Choose Working Directory", StartFolder());
        // A cancelled dialog gives an empty path. QDir takes an empty path for the current
        // directory, which exists, so the second test is needed to leave the folder alone.
        if (QDir(path).exists() && !path.isEmpty())
            GoOnIn(path);
        return;
    }
    if (arguments[0].type != kStringType)
        throw TScriptException{"Directory path must be a string"};
    const QString path = arguments.Text(0), folder = ScriptFilePath(path);
    // Tests the text as it was passed and not the resolved folder, which need not be empty for an
    // empty text.
    if (path.isEmpty())
        throw TScriptException{
            "Could not set directory! A complete path such as /User/username must be used"};
    if (!QDir(folder).exists())
        throw TScriptException{"There is no folder " + folder};
    // Cleaning removes detours, so "/data/run1/../run2" is kept as "/data/run2". The folder is
    // stored after its existence has been checked, so a wrong path changes nothing.
    GoOnIn(QDir::cleanPath(folder));
}

void PathExtractBaseName(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to PathExtractBaseName(String)");
    if (arguments[0].type != kStringType)
        throw TScriptException{"Argument to PathExtractBaseName(String) is not a string"};
    const QString path = arguments.Text(0);
    // Cuts at the last dot and keeps the folder: "/data/a.b.mrc" gives "/data/a.b". Without a dot
    // the index is -1, for which left returns the whole text.
    ScriptResult = path.left(path.lastIndexOf('.'));
}

// Several names lead to one function, such as the four for SetDirectory, so a change to it reaches
// them all.
const TScriptBuiltin kBuiltins[] = {
    {"openimage", 6, OpenImage,
     "image OpenImage([string fileName [, number width, number height [, number type = 7 [, number offset = 0 [, "
     "bool swap = 0]]]]])\n"
     "\tOpens an image file, with 1 behind its name as a stack. Numbers alone need their size, and the type\n"
     "\tof ExportImage"},
    {"open", 6, OpenImage,
     "image Open([string fileName [, number width, number height [, number type = 7 [, number offset = 0 [, bool "
     "swap = 0]]]]])\n"
     "\tAs OpenImage"},
    {"openstack", 2, OpenStack, "imagestack OpenStack([string fileName])\n\tOpens an image file as a stack"},
    {"openwithdialog", 0, OpenWithDialog,
     "image OpenWithDialog()\n\tOpens an image file that the user chooses"},
    {"openimagewithdialog", 0, OpenWithDialog,
     "image OpenImageWithDialog()\n\tOpens an image file that the user chooses"},
    {"saveimage", 3, SaveImage,
     "void SaveImage(image source [, string fileName [, number fileType]])\n"
     "\tSaves an image, volume or stack. Type: 1 text, 2 numbers alone, 3 TIFF of 8 bits, 4 of 16 bits, 5\n"
     "\twith all values, 6 MAL, 7 MRC, 8 EBN; without it the name decides"},
    {"exportimage", 4, ExportImage,
     "void ExportImage(image source, string fileName [, number dataType = 7 [, bool swapBytes = 0]])\n"
     "\tWrites the pixels alone. Type: 1 and 2 whole numbers of 8 bits, with and without a sign, 3 and 4 of\n"
     "\t16, 5 and 6 of 32, 7 and 8 real numbers of 32 and 64 bits, 9 and 10 complex ones"},
    {"setdirectory", 1, SetDirectory,
     "void SetDirectory([string path])\n\tSets the folder of files without a path"},
    {"cd", 1, SetDirectory, "void CD([string path])\n\tSets the folder of files without a path"},
    {"choosedirectory", 1, SetDirectory,
     "void ChooseDirectory([string path])\n\tSets the folder of files without a path"},
    {"getdirectorydialog", 1, SetDirectory,
     "void GetDirectoryDialog([string path])\n\tSets the folder of files without a path"},
    {"getdirectory", 0, [](TScriptArguments &) { ScriptResult = QDir(StartFolder()).absolutePath(); },
     "string GetDirectory()\n\tThe folder of files without a path, which SetDirectory takes back"},
    {"pathextractbasename", 1, PathExtractBaseName,
     "string PathExtractBaseName(string path)\n\tPath without the last suffix"},
};

} // namespace

std::span<const TScriptBuiltin> FileBuiltins()
{
    return kBuiltins;
}
