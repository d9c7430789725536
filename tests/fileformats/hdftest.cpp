/*
 * Writes small HDF5 files with the library itself and reads them back in two ways: directly,
 * through the functions for contents, axes, planes and volumes, and through the inspector window,
 * whose controls are set as a user would. Images that the inspector opens don't get windows but
 * land in Opened, where the tests look at them. All tests use one path, so each must have closed
 * its handles before it reads the file and again before the next test; inner blocks and
 * temporaries do the former, and cleanup() checks the latter.
 */
#include "core/openers.h"
#include "core/programstate.h"
#include "documents/image3d.h"
#include "fileformats/formats.h"
#include "fileformats/hdfinspector.h"
#include "fileformats/hdftexts.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QCheckBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSettings>
#include <QSpinBox>
#include <QTableView>
#include <QTemporaryDir>
#include <QTreeWidget>

namespace {

void SetText(hid_t object, const char *name, const char *text)
{
    // The predefined string type can't be altered, so a copy gets the variable length and the
    // character set.
    const THDFHandle type(H5Tcopy(H5T_C_S1), H5Tclose), space(H5Screate(H5S_SCALAR), H5Sclose);
    H5Tset_size(type, H5T_VARIABLE);
    H5Tset_cset(type, H5T_CSET_UTF8);
    const THDFHandle attribute(H5Acreate2(object, name, type, space, H5P_DEFAULT, H5P_DEFAULT), H5Aclose);
    // For a text of variable length the library wants the address of the pointer, not the pointer
    // itself.
    H5Awrite(attribute, type, &text);
}

void SetNumber(hid_t object, const char *name, hid_t type, double value)
{
    const THDFHandle space(H5Screate(H5S_SCALAR), H5Sclose);
    const THDFHandle attribute(H5Acreate2(object, name, type, space, H5P_DEFAULT, H5P_DEFAULT), H5Aclose);
    // The value is handed over as a double whatever the type in the file; the library converts it
    // while writing.
    H5Awrite(attribute, H5T_NATIVE_DOUBLE, &value);
}

THDFHandle AddGroup(hid_t parent, const char *name)
{
    return {H5Gcreate2(parent, name, H5P_DEFAULT, H5P_DEFAULT, H5P_DEFAULT), H5Gclose};
}

/// With sizes of chunks, the data are packed.
THDFHandle AddData(hid_t parent, const char *name, hid_t type, const THDFSizes &sizes,
                   const std::vector<double> &values, const THDFSizes &chunk = {})
{
    // The library reads as many values as the product of the sizes says, without knowing the
    // length of the vector: sizes {2, 3, 4} need 24 values. A shorter vector would be read beyond
    // its end.
    const THDFHandle space(H5Screate_simple(int(sizes.size()), sizes.data(), nullptr), H5Sclose);
    const THDFHandle properties(H5Pcreate(H5P_DATASET_CREATE), H5Pclose);
    // Filters work on chunked data alone, so packing needs the chunk to be set. It must have as
    // many dimensions as the data.
    if (!chunk.empty()) {
        H5Pset_chunk(properties, int(chunk.size()), chunk.data());
        H5Pset_deflate(properties, 1);
    }
    THDFHandle data(H5Dcreate2(parent, name, type, space, H5P_DEFAULT, properties, H5P_DEFAULT), H5Dclose);
    H5Dwrite(data, H5T_NATIVE_DOUBLE, H5S_ALL, H5S_ALL, H5P_DEFAULT, values.data());
    return data;
}

std::vector<double> Counting(int count)
{
    std::vector<double> values;
    for (int i = 0; i < count; ++i)
        values.push_back(i);
    return values;
}

/// What stands beside a picture of microscopes of one maker.
constexpr char kPixelSize[] =
    R"({"BinaryResult": {"PixelUnitX": "m", "PixelSize": {"width": "5e-11", "height": "7e-11"}}})";

/// The images that would come into windows.
std::vector<TRef<TImage>> Opened;

} // namespace

class THDFTest : public QObject {
    Q_OBJECT
private slots:
    void init();
    void cleanup();
    void numbers_data();
    void numbers();
    void blocks_data();
    void blocks();
    void namedAxes_data();
    void namedAxes();
    void calibration();
    void unevenAxis();
    void texts();
    void listing();
    void inspector();
    void unmarkedPicture();
    void complexData();
    void refused();
    void damagedTexts();

private:
    THDFHandle NewFile()
    {
        // An older file of this name is emptied, so nothing of the previous test remains. The
        // library refuses this while the file is still open somewhere.
        return {H5Fcreate(QFile::encodeName(mPath), H5F_ACC_TRUNC, H5P_DEFAULT, H5P_DEFAULT), H5Fclose};
    }
    /// Opens the file in the inspector, as its suffix does.
    THDFFileInspectorWindow *Inspect()
    {
        OpenHDFFile(mPath);
        // OpenHDFFile() is not asked for the window, so it is looked up among all of the
        // application. The first inspector found counts, which is why a test must wait until its
        // own is gone. Without one, as after a refused file, the result is null.
        for (QWidget *widget : QApplication::topLevelWidgets()) {
            if (auto *const inspector = qobject_cast<THDFFileInspectorWindow *>(widget))
                return inspector;
        }
        return nullptr;
    }

    // Must stand before mPath, which is made from it: members are initialised in the order of
    // their declaration.
    QTemporaryDir mFolder;
    const QString mPath = mFolder.filePath(QString::fromUtf8("Ünï 测试.emd"));
};

void THDFTest::init()
{
    // A fixed size keeps the tests independent of the memory of the machine they run on.
    PhysicalMemorySize = 4'000'000'000;
    Recorded().Clear();
    SetWindowOpener(kPicture, [](TImage *image) -> TView * {
        // The reference in Opened keeps the image alive after the inspector has closed. There is
        // no view to return.
        Opened.emplace_back(image);
        return nullptr;
    });
}

void THDFTest::cleanup()
{
    // The images go first, in case they still hold on to something.
    Opened.clear();
    SetWindowOpener(kPicture, nullptr);
    // Counts over all files that the library has open. Types and data spaces are not in the mask,
    // so a handle of those left open would go unnoticed here.
    constexpr unsigned kOpened = H5F_OBJ_FILE | H5F_OBJ_GROUP | H5F_OBJ_DATASET | H5F_OBJ_ATTR;
    QCOMPARE(H5Fget_obj_count(hid_t(H5F_OBJ_ALL), kOpened), 0); // all has been closed
}

void THDFTest::numbers_data()
{
    QTest::addColumn<qint64>("type");
    QTest::addColumn<QVector<double>>("values");
    // The numbers are chosen to show a wrong width or sign: 65535 would turn into -1 as a signed
    // 16-bit number, 3e9 doesn't fit into a signed 32-bit one, and 1e19 lies above the largest
    // signed 64-bit one, about 9.2e18. Both byte orders occur.
    QTest::newRow("int8") << qint64(H5T_STD_I8BE) << QVector<double>{-1, 127};
    QTest::newRow("uint16") << qint64(H5T_STD_U16BE) << QVector<double>{1, 65535};
    QTest::newRow("int32") << qint64(H5T_STD_I32LE) << QVector<double>{-70000, 5};
    QTest::newRow("uint32") << qint64(H5T_STD_U32LE) << QVector<double>{1, 3e9};
    QTest::newRow("int64") << qint64(H5T_STD_I64LE) << QVector<double>{-5e9, 5};
    QTest::newRow("uint64") << qint64(H5T_STD_U64BE) << QVector<double>{1, 1e19};
    QTest::newRow("float") << qint64(H5T_IEEE_F32BE) << QVector<double>{-0.5, 1e20};
    QTest::newRow("double") << qint64(H5T_IEEE_F64LE) << QVector<double>{-0.5, 1e20};
}

void THDFTest::numbers()
{
    QFETCH(qint64, type);
    QFETCH(QVector<double>, values);
    // The file and the data set are temporaries that close at the end of this statement, so the
    // file is complete before it is read.
    AddData(NewFile(), "a", type, {2, 1}, {values.begin(), values.end()});
    const auto contents = ReadHDFFileContents(mPath);
    const HDFDataset data(contents->file, "a");
    // The request holds a position for each dimension, then a flag for each that says whether it
    // spans the image. The position counts where the flag is false.
    const TRef<TImage> image = ReadEMDPlane(data, std::vector<TEMDAxis>(2), {{0, 0}, {true, true}});
    QVERIFY(image);
    QCOMPARE(image->width, 2);
    QCOMPARE(Values(image->array), TFloats(values.begin(), values.end()));
}

void THDFTest::blocks_data()
{
    QTest::addColumn<QVector<int>>("chunk");
    QTest::newRow("in one piece") << QVector<int>();
    // Neither 5 nor 3 is a multiple of 2, so the chunks at the far ends are partly empty.
    QTest::newRow("small chunks") << QVector<int>{2, 2, 2, 1};
    QTest::newRow("a chunk for each plane") << QVector<int>{5, 4, 1, 1};
}

/// The first dimension runs along x, the second along y, the others in depth.
void THDFTest::blocks()
{
    QFETCH(QVector<int>, chunk);
    AddData(NewFile(), "a", H5T_STD_I16LE, {5, 4, 3, 2}, Counting(120), {chunk.begin(), chunk.end()});
    const auto contents = ReadHDFFileContents(mPath);
    const HDFDataset data(contents->file, "a");
    const std::vector<TEMDAxis> axes(4);
    // The last dimension runs fastest in the file, and the values count up from 0, so each value
    // is its own index. The one at (3, 2, 2, 1) is ((3 * 4 + 2) * 3 + 2) * 2 + 1 = 89.
    const auto value = [](int x, int y, int z, int t) { return float(((x * 4 + y) * 3 + z) * 2 + t); };

    const TRef<TImage> plane = ReadEMDPlane(data, axes, {{0, 0, 2, 1}, {true, true, false, false}});
    QCOMPARE(plane->PixelValue(3, 2), value(3, 2, 2, 1));
    const TRef<TImage> part = ReadEMDVolume(data, axes, {{0, 0, 0, 1}, {true, true, true, false}});
    const TRef<TImage> all = ReadEMDVolume(data, axes, {{0, 0, 0, 0}, {true, true, true, true}});
    const TImage3D &first = *static_cast<TSectionImage &>(*part).volume;
    const TImage3D &second = *static_cast<TSectionImage &>(*all).volume;
    QCOMPARE(first.nz, 3);
    QCOMPARE(second.nz, 6);
    for (int x = 0; x < 5; ++x) {
        for (int y = 0; y < 4; ++y) {
            for (int z = 0; z < 3; ++z) {
                QCOMPARE(first.VoxelValue(x, y, z), value(x, y, z, 1));
                // Two dimensions share the depth here, the third running faster: depth is z + 3 *
                // t, so the sections of t = 1 start at 3.
                QCOMPARE(second.VoxelValue(x, y, z + 3), value(x, y, z, 1));
            }
        }
    }
}

void THDFTest::namedAxes_data()
{
    QTest::addColumn<QStringList>("names");
    QTest::addColumn<QVector<int>>("order"); ///< the dimensions along x, along y and in depth
    QTest::newRow("none") << QStringList{"", "", ""} << QVector<int>{0, 1, 2};
    QTest::newRow("x first") << QStringList{"R_x", "R_y", "bin"} << QVector<int>{0, 1, 2};
    // The order holds numbers of dimensions, not of directions: x is the second dimension here, y
    // the first, hence 1, 0.
    QTest::newRow("y first") << QStringList{"y", "x", "Energy"} << QVector<int>{1, 0, 2};
    QTest::newRow("series") << QStringList{"index", "height", "width"} << QVector<int>{2, 1, 0};
    QTest::newRow("volume") << QStringList{"z", "Y", "X"} << QVector<int>{2, 1, 0};
    // There are two candidates for x here; the one that has its partner, kx with ky, wins over the
    // lone x.
    QTest::newRow("patterns of a line") << QStringList{"x", "ky", "kx"} << QVector<int>{2, 1, 0};
    // An x without a y decides nothing, and the dimensions keep the order of the file.
    QTest::newRow("only one of them") << QStringList{"energy", "x", "intensity"} << QVector<int>{0, 1, 2};
}

/// The file tells which dimensions span the image; the rest chooses it.
void THDFTest::namedAxes()
{
    QFETCH(QStringList, names);
    QFETCH(QVector<int>, order);
    const hsize_t sizes[] = {3, 4, 5};
    {
        const THDFHandle file = NewFile(), group = AddGroup(file, "Ünï 测试");
        SetNumber(group, "emd_group_type", H5T_STD_I64LE, 1);
        AddData(group, "data", H5T_IEEE_F32LE, {3, 4, 5}, Counting(60));
        for (int i = 0; i < 3; ++i) {
            // Names count from dim1, the loop from 0. Two values are enough to tell the step,
            // which is 1 + i and so differs for each dimension; a mix-up would show in the
            // samplings.
            const THDFHandle axis =
                AddData(group, qPrintable(QString("dim%1").arg(i + 1)), H5T_IEEE_F64LE, {2}, {0, 1.0 + i});
            SetText(axis, "name", names[i].toUtf8());
            SetText(axis, "units", "nm");
        }
    }
    // How far the value moves with one step along each dimension of {3, 4, 5}: 4 * 5, 5 and 1.
    const int steps[] = {20, 5, 1}, x = order[0], y = order[1], z = order[2];
    const QPointer<THDFFileInspectorWindow> window = Inspect();
    // There is one for each dimension, in the order of the file, so the numbers from the row serve
    // as indices. The same holds for the check boxes below.
    const QList<QSpinBox *> positions = window->findChildren<QSpinBox *>();
    QVERIFY(positions[x]->isHidden() && positions[y]->isHidden() && !positions[z]->isHidden());
    // The box counts from 1, so this is index 1. With x first, the pixel (1, 2) is then 20 + 2 * 5
    // + 1 = 31; with y first, it is 5 + 2 * 20 + 1 = 46.
    positions[z]->setValue(2);
    window->selectImage();
    const TRef<TImage> image = Opened.back();
    QCOMPARE(image->name, QString("Ünï 测试")); // that of the group too
    QCOMPARE(hsize_t(image->width), sizes[x]);
    QCOMPARE(image->PixelValue(1, 2), float(steps[x] + 2 * steps[y] + steps[z]));
    QCOMPARE(image->samplingX, float(1 + x));
    QCOMPARE(image->samplingY, float(1 + y));

    // Joins the remaining dimension, so that the next image is a volume with that dimension as its
    // depth.
    window->findChildren<QCheckBox *>()[z]->setChecked(true);
    window->selectImageAndDismiss();
    const TImage3D &volume = *dynamic_cast<TSectionImage &>(*Opened.back()).volume;
    QCOMPARE(hsize_t(volume.nz), sizes[z]);
    QCOMPARE(volume.VoxelValue(1, 2, 1), float(steps[x] + 2 * steps[y] + steps[z]));
    QCOMPARE(volume.samplingZ, float(1 + z));
    // The window is deleted by a later event, and the QPointer turns null then. A plain check
    // would come too early.
    QTRY_VERIFY(!window);
}

/// In two ways: by data sets for each dimension, and by a text beside the picture.
void THDFTest::calibration()
{
    {
        const THDFHandle file = NewFile(), marked = AddGroup(file, "marked"), plain = AddGroup(file, "plain");
        // This attribute is what sets the group apart from "plain", which holds data as well but
        // must not count as EMD.
        SetNumber(marked, "emd_group_type", H5T_STD_I64LE, 1);
        AddData(marked, "realslice", H5T_IEEE_F32LE, {2, 3, 4}, Counting(24));
        const char *const units[] = {"[n_m]", "nm", "um"};
        for (int i = 0; i < 3; ++i) {
            const THDFHandle axis =
                AddData(marked, qPrintable(QString("dim%1").arg(i + 1)), H5T_IEEE_F64LE, {2}, {1000, 1000.05 + i});
            SetText(axis, "name", "R_x");
            SetText(axis, "units", units[i]);
        }
        const THDFHandle spectrum = AddGroup(file, "spectrum");
        SetNumber(spectrum, "emd_group_type", H5T_STD_I64LE, 1);
        AddData(spectrum, "data", H5T_IEEE_F32LE, {4}, Counting(4));
        // Falls by 0.5 from -18.5 to -20, so the row has to be turned round and must start at -20.
        SetText(AddData(spectrum, "dim1", H5T_IEEE_F64LE, {4}, {-18.5, -19, -19.5, -20}), "units", "[e_V]");

        // Makes the lengths reciprocal: a width of 5e+7 and a height of 7e+7 in 1/m, which are
        // 0.05 and 0.07 in 1/nm.
        const QByteArray text = QByteArray(kPixelSize).replace("e-11", "e+7").replace("\"m\"", "\"1/m\"");
        std::vector<double> letters;
        for (const char letter : text)
            letters.insert(letters.end(), {double(letter), 0.0}); // for two pictures
        AddData(plain, "Data", H5T_STD_U16LE, {2, 3, 2}, Counting(12));
        AddData(plain, "Metadata", H5T_STD_U8LE, {hsize_t(text.size()), 2}, letters);
    }
    const auto contents = ReadHDFFileContents(mPath);
    const HDFFileObject &marked = *contents->Find("marked/realslice"), &plain = *contents->Find("plain/Data");
    QVERIFY(IsEMDData(*contents, marked) && !IsEMDData(*contents, plain));
    // Data sets that describe a dimension don't count as data, though they lie in a marked group.
    QVERIFY(!IsEMDData(*contents, *contents->Find("marked/dim1")));

    const std::vector<TEMDAxis> axes = ReadEMDAxes(*contents, marked, 3);
    QCOMPARE(axes[0].name, QString("R_x"));
    QCOMPARE(axes[2].unit, int(kNanometre));
    QCOMPARE(axes[2].foreignUnit, QString());
    const TRef<TImage> volume = ReadEMDVolume(HDFDataset(contents->file, marked.path), axes,
                                              {{0, 0, 0}, {true, true, true}});
    QCOMPARE(volume->samplingX, 0.05f);
    QCOMPARE(volume->samplingY, 1.05f);
    QCOMPARE(volume->unitCode, int(kNanometre));

    // The first dimension counts the rows of the picture. It is put along x here, so the height of
    // a pixel, 0.07, becomes samplingX and the width samplingY.
    const TRef<TImage> picture = ReadEMDPlane(HDFDataset(contents->file, plain.path),
                                              ReadEMDAxes(*contents, plain, 3), {{0, 0, 0}, {true, true, false}});
    const HDFFileObject &data = *contents->Find("spectrum/data");
    const TRef<TImage> spectrum =
        ReadEMDPlane(HDFDataset(contents->file, data.path), ReadEMDAxes(*contents, data, 1), {{0}, {true}});
    QCOMPARE(spectrum->unitCode, int(kElectronVolt));
    QCOMPARE(spectrum->samplingX, 0.5f);
    QCOMPARE(spectrum->xOrigin, -20.0f);
    QCOMPARE(Values(spectrum->array), (TFloats{3, 2, 1, 0})); // its axis fell

    QCOMPARE(picture->samplingX, 0.07f);
    QCOMPARE(picture->samplingY, 0.05f);
    QCOMPARE(picture->unitCode, int(kPerNanometre)); // a diffraction pattern
}

/// Of a grating, whose wavelengths fall ever faster.
void THDFTest::unevenAxis()
{
    {
        const THDFHandle file = NewFile(), group = AddGroup(file, "group");
        SetNumber(group, "emd_group_type", H5T_STD_I64LE, 1);
        AddData(group, "data", H5T_IEEE_F32LE, {4}, Counting(4));
        // The steps are -0.05, -0.25 and -0.3 µm, so no single sampling can describe this axis.
        SetText(AddData(group, "dim1", H5T_IEEE_F64LE, {4}, {0.9, 0.85, 0.6, 0.3}), "units", "um");
    }
    const QPointer<THDFFileInspectorWindow> window = Inspect();
    QCOMPARE(window->findChild<QTableView *>()->model()->index(1, 0).data().toString(), QString("1"));
    // Lines go to an opener of their own, so the one from init() is lent to them. It must be taken
    // back here, since cleanup() resets the one for pictures alone.
    SetWindowOpener(kLines, WindowOpenerFor(kPicture));
    window->selectImageAndDismiss();
    SetWindowOpener(kLines, nullptr);
    const TRef<TImage> image = Opened.back();
    // Pairs of position and value, by rising wavelength and in nm: the last value, 3, comes first,
    // at 300.
    QCOMPARE(Values(image->array), (TFloats{300, 3, 600, 2, 850, 1, 900, 0}));
    QCOMPARE(image->displayType, int(kLines));
    QCOMPARE(image->unitX, QString("nm"));
    QTRY_VERIFY(!window);
}

void THDFTest::texts()
{
    {
        const THDFHandle file = NewFile(), group = AddGroup(file, "group");
        SetText(group, "text", "0.5 µm");
        // A number of one byte is shown as a letter, and 65 is A.
        SetNumber(group, "letter", H5T_STD_I8LE, 65);
        SetNumber(group, "long", H5T_STD_I64LE, -5e12);
        SetNumber(group, "small", H5T_IEEE_F64LE, 2e-10);
        const hsize_t two = 2;
        // Such texts have a fixed width, here 4, are filled up with spaces and carry no end mark.
        const THDFHandle type(H5Tcopy(H5T_FORTRAN_S1), H5Tclose), space(H5Screate_simple(1, &two, nullptr), H5Sclose);
        H5Tset_size(type, 4);
        const THDFHandle names(H5Dcreate2(group, "names", type, space, H5P_DEFAULT, H5P_DEFAULT, H5P_DEFAULT),
                               H5Dclose);
        // "ab" must lose its two spaces, and "four", which fills its width, must not run on into
        // what follows.
        H5Dwrite(names, type, H5S_ALL, H5S_ALL, H5P_DEFAULT, "ab  four");
    }
    const auto contents = ReadHDFFileContents(mPath);
    // The attributes are expected by name, not in the order of writing, where "text" was first.
    // The size of the group counts its one data set and not the attributes.
    QCOMPARE(DescribeHDFObject(*contents, *contents->Find("group")),
             QString::fromUtf8("Group: group\n    Group size = 1\n    Number of attributes = 4\n"
                               "\tletter = A\n\tlong = -5000000000000\n\tsmall = 2e-10\n\ttext = 0.5 µm\n"));
    QCOMPARE(HDFDataset(contents->file, "group/names").ReadStrings({0}, {2}), (QStringList{"ab", "four"}));
}

void THDFTest::listing()
{
    {
        const THDFHandle file = NewFile(), group = AddGroup(file, "data");
        SetText(group, "name", "a");
        AddData(group, "data", H5T_STD_U16BE, {3, 2}, Counting(6));
        // The link leads back to the group. It must be listed as a link and not followed, or
        // "data/data" would appear a second time.
        H5Lcreate_soft("/data", file, "link", H5P_DEFAULT, H5P_DEFAULT);
    }
    QCOMPARE(ListHDFFile(*ReadHDFFileContents(mPath)),
             QString("\n\nObject with name data is a group \n"
                     " Object with name data/data is a dataset \n"
                     "\tData set has INTEGER type \n\t\tData size is 2 \n\t\trank 2\n"
                     "\t\t\tdimension 3\n\t\t\tdimension 2\n"
                     "\n\nObject with name link is a link \n"
                     "\n\n"
                     "\n\nObject 1\tName: data\n\tType: Group \n\t\tAttribute : name\n"
                     "\n\nObject 2\tName: data/data\n\tType: Dataset \n"
                     "\t\t\tData size is 2 \n\t\trank 2\n\t\t\tdimension 3\n\t\t\tdimension 2\n"
                     "\t\tData set has INTEGER type \n"
                     "\n\nObject 3\tName: link\n"));
}

void THDFTest::inspector()
{
    {
        const THDFHandle file = NewFile(), group = AddGroup(file, "group");
        SetNumber(group, "emd_group_type", H5T_STD_I64LE, 1);
        AddData(group, "data", H5T_IEEE_F32LE, {2, 3, 4}, Counting(24));
        AddData(group, "dim1", H5T_IEEE_F32LE, {2}, {0, 1});
    }
    // An EMD file shows its data at once.
    const QPointer<THDFFileInspectorWindow> window = Inspect();
    QVERIFY(window);
    auto *const tree = window->findChild<QTreeWidget *>();
    QCOMPARE(tree->currentItem()->text(0), QString("data"));
    QVERIFY(window->findChild<QPlainTextEdit *>()->toPlainText().contains("dimension: 2 x 3 x 4"));

    QSpinBox *const depth = window->findChildren<QSpinBox *>()[2];
    // Counted from 1, so this is index 2, and the pixel below is 1 * 12 + 2 * 4 + 2 = 22.
    depth->setValue(3);
    window->selectImage();
    QCOMPARE(Opened.back()->PixelValue(1, 2), 22.0f);
    QVERIFY(!Opened.back()->modified);
    QCOMPARE(Opened.back()->name, QString("Ünï 测试 group"));
    QCOMPARE(Opened.back()->origin.path, mPath); // where it will be saved
    QCOMPARE(QSettings().value("recentFileList").toStringList().value(0), mPath);

    // Another data set, and back: the position is still there.
    QTreeWidgetItem *const data = tree->currentItem();
    // The table shows the values of "dim1", 0 and 1, so its second row reads 1.
    tree->setCurrentItem(data->parent()->child(2));
    QVERIFY(!window->findChild<QTableView *>()->isHidden());
    QCOMPARE(window->findChild<QTableView *>()->model()->index(1, 0).data().toString(), QString("1"));
    tree->setCurrentItem(data);
    QCOMPARE(depth->value(), 3);

    window->findChildren<QCheckBox *>()[2]->setChecked(true);
    window->selectImageAndDismiss();
    auto *const section = dynamic_cast<TSectionImage *>(Opened.back().Get());
    QVERIFY(section && section->volume);
    QCOMPARE(section->volume->nz, 4);
    QCOMPARE(section->volume->title, section->name);
    // The second image from the same group gets a number behind its name.
    QCOMPARE(section->name, QString("Ünï 测试 group 2"));
    QVERIFY(!section->modified);
    QTRY_VERIFY(!window);
}

/// Where microscopes of one maker put it, with its rows one after the other, behind a
/// transform that can't be shown.
void THDFTest::unmarkedPicture()
{
    {
        const THDFHandle file = NewFile(), data = AddGroup(file, "Data"), images = AddGroup(data, "Image");
        // "1a" sorts before the name of 32 letters, so the transform comes first and the inspector
        // has to pass over it to find the picture.
        const THDFHandle transform = AddGroup(images, "1a"), picture = AddGroup(images, QByteArray(32, 'b'));
        // A complex number of two floats, the second one 4 bytes behind the first.
        const THDFHandle complex(H5Tcreate(H5T_COMPOUND, 8), H5Tclose);
        H5Tinsert(complex, "realFloat", 0, H5T_IEEE_F32LE);
        H5Tinsert(complex, "imagFloat", 4, H5T_IEEE_F32LE);
        const hsize_t sizes[] = {2, 3, 2};
        const THDFHandle space(H5Screate_simple(3, sizes, nullptr), H5Sclose);
        // The handle closes at once and nothing is written, as the type alone matters here.
        THDFHandle(H5Dcreate2(transform, "Data", complex, space, H5P_DEFAULT, H5P_DEFAULT, H5P_DEFAULT), H5Dclose);
        AddData(picture, "Data", H5T_STD_U16LE, {2, 3, 2}, Counting(12));
        const QByteArray text = kPixelSize;
        AddData(picture, "Metadata", H5T_STD_U8LE, {hsize_t(text.size()), 1}, {text.begin(), text.end()});
    }
    const QPointer<THDFFileInspectorWindow> window = Inspect();
    window->selectImage();
    const TRef<TImage> image = Opened.back();
    // The last dimension chooses between two pictures, so every second value belongs to the first.
    // The second dimension, of 3, runs along x, which puts the rows one after the other.
    QCOMPARE(Values(image->array), (TFloats{0, 2, 4, 6, 8, 10}));
    QCOMPARE(image->width, 3);
    // Unlike a marked group, this one adds nothing to the name of the file.
    QCOMPARE(image->name, QString("Ünï 测试"));
    QCOMPARE(image->samplingX, 0.05f);
    QCOMPARE(image->samplingY, 0.07f);

    window->findChildren<QCheckBox *>()[2]->setChecked(true);
    window->selectImageAndDismiss();
    const TImage3D &volume = *dynamic_cast<TSectionImage &>(*Opened.back()).volume;
    // Third column, first row, second picture: (0 * 3 + 2) * 2 + 1 = 5.
    QCOMPARE(volume.VoxelValue(2, 0, 1), 5.0f);
    QCOMPARE(volume.samplingX, 0.05f);
    QTRY_VERIFY(!window);
}

/// Real and imaginary parts stand behind each other.
void THDFTest::complexData()
{
    {
        const THDFHandle file = NewFile(), group = AddGroup(file, "__unnamed__");
        SetNumber(group, "emd_group_type", H5T_STD_I64LE, 1);
        AddData(group, "data", H5T_IEEE_F32LE, {1, 2, 2}, Counting(4));
        // The name of the last dimension makes its two entries the parts of one number.
        SetText(AddData(group, "dim3", H5T_IEEE_F32LE, {2}, {0, 1}), "name", "complex");
    }
    const QPointer<THDFFileInspectorWindow> window = Inspect();
    QCheckBox *const join = window->findChildren<QCheckBox *>()[2];
    QCOMPARE(join->text(), QString("join"));
    // No box has been touched yet: the parts are joined from the start, and give the pairs (0, 1)
    // and (2, 3).
    window->selectImage();
    QVERIFY(Opened.back()->isComplex);
    QCOMPARE(Opened.back()->name, QString("Ünï 测试"));
    QCOMPARE(Values(Opened.back()->array), (TFloats{0, 1, 2, 3}));
    join->setChecked(false);
    window->selectImage();
    // Without joining, the position in the last dimension chooses one part, here the real one.
    QCOMPARE(Values(Opened.back()->array), (TFloats{0, 2}));
    // selectImage() leaves the window open, so it has to be closed for the next test.
    window->close();
    QTRY_VERIFY(!window);
}

void THDFTest::refused()
{
    QFile file(mPath);
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write("no such file") > 0);
    file.close();
    // No window may appear for a file that can't be read, and the message must come exactly once.
    QVERIFY(!Inspect());
    QCOMPARE(Recorded().messages,
             QStringList("Error trying to open the file " + mPath + " Is it a valid HDF 5 File?"));
}

/// The library trusts the length that stands before a text; later versions leave that text empty.
void THDFTest::damagedTexts()
{
    // The temporaries close in reverse order, the group before its file, so all is on disk when
    // the bytes are changed below.
    SetText(AddGroup(NewFile(), "group"), "name", "a text");
    QFile file(mPath);
    QVERIFY(file.open(QIODevice::ReadWrite));
    // The mark of the heap in which the library keeps texts of variable length. Such a text is
    // stored there with its length before it, while the attribute merely refers to it.
    const int texts = file.readAll().indexOf("GCOL");
    constexpr int kLength = 24; // of the first one
    // Reading has moved to the end of the file, hence the seek. The length is stored with its
    // lowest byte first, so five bytes of 0xff claim at least 2^40 - 1 bytes, about a million
    // million, for a text of a few letters.
    QVERIFY(texts > 0 && file.seek(texts + kLength) && file.write("\xff\xff\xff\xff\xff") == 5);
    file.close();
    const auto contents = ReadHDFFileContents(mPath);
    // Both outcomes are accepted: the file is refused with one message, or it opens without any
    // and the text is empty.
    QCOMPARE(Recorded().messages.size(), contents ? 0 : 1);
    if (contents)
        QCOMPARE(contents->Attributes(*contents->Find("group")).at(0).Text(), QString());
}

TAVRO_TEST(THDFTest)
#include "hdftest.moc"
