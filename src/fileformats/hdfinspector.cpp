/*
 * Shows what is in an HDF5 file and turns a chosen part of a data set into an image. Items of the
 * tree hold indices into the object list of the file; choosing a data set makes mObject, mData and
 * mAxes, and sets up a slot of widgets for each dimension. Changes that affect the preview lead to
 * SelectionChanged, which reads the plane anew and allows loading only when there is one. Loading
 * copies that plane or reads a volume. OpenHDFFile only makes the window, which deletes itself
 * when closed.
 */
#include "fileformats/hdfinspector.h"

#include "core/filenames.h"
#include "core/report.h"
#include "documents/image3d.h"
#include "fileformats/hdftexts.h"
#include "frame/imagewidget.h"
#include "frame/numberbox.h"
#include "frame/screen.h"
#include "frame/windowlist.h"

#include <QAbstractTableModel>
#include <QCheckBox>
#include <QCoreApplication>
#include <QDockWidget>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QScrollArea>
#include <QScrollBar>
#include <QSpinBox>
#include <QStackedWidget>
#include <QStatusBar>
#include <QTableView>
#include <QTreeWidget>

#include <climits>

namespace {

// The first is an index into mContents->objects and is set for every item. The second is the
// number of an attribute within its object, and is set for attributes only.
enum { kObjectRole = Qt::UserRole, kAttributeRole };

/// Values by row and column. A list may have millions of rows.
class TValueTable : public QAbstractTableModel {
public:
    using TText = std::function<QString(int row, int column)>;

    // The text of a cell is made when the view asks for it, so that long lists cost nothing in
    // advance. The function must hold its values itself, as it is called long after this.
    TValueTable(int rows, int columns, const QString &title, TText text, QObject *parent)
        : QAbstractTableModel(parent), mRows(rows), mColumns(columns), mTitle(title), mText(std::move(text))
    {
    }
    // A valid parent is a cell, and cells have no rows below them.
    int rowCount(const QModelIndex &parent) const override { return parent.isValid() ? 0 : mRows; }
    int columnCount(const QModelIndex &parent) const override { return parent.isValid() ? 0 : mColumns; }
    QVariant data(const QModelIndex &index, int role) const override
    {
        return role == Qt::DisplayRole ? QVariant(mText(index.row(), index.column())) : QVariant();
    }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        // Only the first column can have the title; other columns, and the rows, keep the numbers
        // of the base class.
        const bool isTitle = orientation == Qt::Horizontal && section == 0 && !mTitle.isEmpty();
        return isTitle && role == Qt::DisplayRole ? QVariant(mTitle)
                                                  : QAbstractTableModel::headerData(section, orientation, role);
    }

private:
    const int mRows, mColumns;
    const QString mTitle;
    const TText mText;
};

/// What the file calls the values, with their unit.
QString NameOfValues(const HDFFileContents &contents, const HDFFileObject &object)
{
    QString name, unit;
    // The first match wins, and a part of the attribute's name is enough, as in "long_name". A
    // unit such as "[n_m]" loses its underscore.
    for (const HDFAttribute &attribute : contents.Attributes(object)) {
        if (name.isEmpty() && attribute.name.contains("name"))
            name = attribute.Text();
        if (unit.isEmpty() && attribute.name.contains("units"))
            unit = attribute.Text().remove('_');
    }
    return unit.isEmpty() ? name : name + ' ' + unit;
}

/// Most data sets are called "data". Then the file has the name that a person knows, and the group
/// unless a program has numbered it, or has put a word like "__unnamed__" in the place of a name.
QString NameOfImage(const HDFFileContents &contents, const HDFFileObject &object)
{
    const QString values = NameOfValues(contents, object), own = object.Name().section('/', -1);
    if (!values.isEmpty())
        return values;
    if (own.compare("data", Qt::CaseInsensitive) != 0)
        return own;
    static const QRegularExpression ofProgram("^([0-9a-f]{32}|__.*__)$", QRegularExpression::CaseInsensitiveOption);
    const QString file = WithoutSuffix(QFileInfo(contents.path).fileName()), group = object.Name().section('/', -2, -2);
    // "data/si/data" in "scan.emd" is named "scan si", but "data/scan/data" just "scan".
    const bool tellsMore = !group.isEmpty() && !group.contains(ofProgram) && group != file;
    return tellsMore ? file + ' ' + group : file;
}

} // namespace

THDFFileInspectorWindow::THDFFileInspectorWindow(std::unique_ptr<HDFFileContents> contents)
    : mContents(std::move(contents))
{
    // Closing the window deletes it and mContents with it, whose handle then closes the file.
    setAttribute(Qt::WA_DeleteOnClose);
    connect(qApp, &QCoreApplication::aboutToQuit, this, &QWidget::close);
    setWindowTitle(mContents->path);
    setGeometry({OnMainScreen(164, 100), QSize(900, 650)});
    MoveIntoRoom(this);
    statusBar()->showMessage({});
    MakeDocks();
    FillTree();
    // Connected when the tree is filled and all widgets exist, as ShowItem uses them.
    connect(mTree, &QTreeWidget::currentItemChanged, this, &THDFFileInspectorWindow::ShowItem);
}

// Stands here, where the types that the window owns through pointers are complete.
THDFFileInspectorWindow::~THDFFileInspectorWindow() = default;

// --- the window

void THDFFileInspectorWindow::MakeDocks()
{
    const auto dock = [](const char *title, QWidget *widget) {
        auto *const made = new QDockWidget(title);
        made->setFeatures(QDockWidget::NoDockWidgetFeatures);
        made->setWidget(widget);
        return made;
    };
    mTree = new QTreeWidget;
    mTree->setHeaderLabel("/");
    addDockWidget(Qt::LeftDockWidgetArea, dock("File Items", mTree));

    mViews = new QStackedWidget;
    mPicture = new TImageWidget(mViews);
    mPicture->pressEnabled = mPicture->keyEnabled = mPicture->moveEnabled = false;
    // A double click can come while the buttons are disabled, so selectImage checks for a plane
    // itself.
    mPicture->doubleClickHook = [this](TImageWidget *) {
        selectImage();
        return true;
    };
    mTable = new QTableView;
    mViews->addWidget(mPicture);
    mViews->addWidget(mTable);
    // The central view is a dock too, for its title: SelectionChanged writes the name of the data
    // set there.
    mItemData = dock("Item Data", mViews);
    setCentralWidget(mItemData);

    mSelector = new QWidget;
    auto *const row = new QHBoxLayout(mSelector);
    auto *const buttons = new QVBoxLayout;
    const auto button = [&](const char *text, void (THDFFileInspectorWindow::*slot)()) {
        auto *const made = new QPushButton(text);
        connect(made, &QPushButton::clicked, this, slot);
        buttons->addWidget(made);
        return made;
    };
    mLoad = button("Load Image", &THDFFileInspectorWindow::selectImage);
    mLoadAndDismiss = button("Load and Dismiss", &THDFFileInspectorWindow::selectImageAndDismiss);
    button("Cancel", &THDFFileInspectorWindow::Dismiss);
    // Both stay off until SelectionChanged has a plane to load.
    mLoad->setEnabled(false);
    mLoadAndDismiss->setEnabled(false);
    row->addLayout(buttons);
    // MakeSlot puts its columns before this stretch, and relies on it being the last entry of the
    // row.
    row->addStretch();
    mSelectorFrame = new QScrollArea; // for data of many dimensions
    mSelectorFrame->setWidgetResizable(true);
    mSelectorFrame->setFrameShape(QFrame::NoFrame);
    // Not needed, as SetupDataSelector fits the height of the frame to the slots.
    mSelectorFrame->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    mSelectorFrame->setWidget(mSelector);
    addDockWidget(Qt::TopDockWidgetArea, dock("Data Selector", mSelectorFrame));

    mMetadata = new QPlainTextEdit;
    mMetadata->setReadOnly(true);
    mMetadata->setTabStopDistance(40);
    QDockWidget *const metadata = dock("Metadata", mMetadata);
    addDockWidget(Qt::BottomDockWidgetArea, metadata);
    resizeDocks({metadata}, {150}, Qt::Vertical);
}

void THDFFileInspectorWindow::FillTree()
{
    static const std::map<int, const char *> icons = {{HDFFileObject::kGroup, ":/Images/folder.png"},
                                                      {HDFFileObject::kDataset, ":/Images/dataset.png"},
                                                      {HDFFileObject::kDatatype, ":/Images/datatype.png"}};
    // Items of groups by path. The object list has each group before its members, so a parent is
    // here when a member looks for it. Objects in the root find none and go to the top level.
    std::map<QByteArray, QTreeWidgetItem *> groups;
    const std::vector<HDFFileObject> &objects = mContents->objects;
    for (size_t i = 0; i < objects.size(); ++i) {
        const HDFFileObject &object = objects[i];
        // Links and unidentified objects have no icon, and are left out of the tree.
        if (icons.count(object.kind) == 0)
            continue;
        const auto group = groups.find(object.GroupPath());
        auto *const item = new QTreeWidgetItem({object.Name().section('/', -1)});
        item->setIcon(0, QIcon(icons.at(object.kind)));
        item->setData(0, kObjectRole, int(i));
        if (group == groups.end())
            mTree->addTopLevelItem(item);
        else
            group->second->addChild(item);
        for (int n = 0; n < object.attributes.size(); ++n) {
            auto *const attribute = new QTreeWidgetItem(item, {object.attributes[n]});
            attribute->setIcon(0, QIcon(":/Images/attribute.png"));
            // The index of the owner, so that the object of an item is found in the same way for
            // attributes.
            attribute->setData(0, kObjectRole, int(i));
            attribute->setData(0, kAttributeRole, n);
        }
        if (object.kind == HDFFileObject::kGroup)
            groups[object.path] = item;
    }
}

void THDFFileInspectorWindow::AutoSelectEMDData()
{
    // The iterator visits attributes too, which stand for their object. The item of the object
    // itself comes before them, so that it is the one chosen.
    for (QTreeWidgetItemIterator item(mTree); *item; ++item) {
        const HDFFileObject &object = mContents->objects[size_t((*item)->data(0, kObjectRole).toInt())];
        if (!IsEMDData(*mContents, object) || !HDFDataset(mContents->file, object.path).type.IsNumber())
            continue;
        // Runs ShowItem through the signal, so the constructor must have connected it.
        mTree->setCurrentItem(*item);
        return;
    }
}

void THDFFileInspectorWindow::ShowItem(QTreeWidgetItem *item)
{
    if (!item)
        return;
    const HDFFileObject &object = mContents->objects[size_t(item->data(0, kObjectRole).toInt())];
    const QVariant attribute = item->data(0, kAttributeRole);
    if (attribute.isValid()) {
        const std::vector<HDFAttribute> attributes = mContents->Attributes(object);
        // Attributes are read anew at each choice and found by their number; one beyond the list
        // gets no description.
        const size_t n = size_t(attribute.toInt());
        mMetadata->setPlainText("Attribute : " + item->text(0) + '\n'
                                + (n < attributes.size() ? DescribeHDFAttribute(attributes[n]) : QString()));
        // The data set that was chosen before stays so, with its preview and slots.
        return;
    }
    mMetadata->setPlainText(DescribeHDFObject(*mContents, object));
    if (object.kind == HDFFileObject::kDataset)
        SelectDataset(object);
}

// --- the selector

void THDFFileInspectorWindow::SelectDataset(const HDFFileObject &object)
{
    // Points into mContents->objects, which the window does not change, and is the key of
    // mPositions.
    mObject = &object;
    // The order matters from here on: the axes need the rank of mData, the slots need both, and
    // SelectionChanged reads the slots.
    mData = std::make_unique<HDFDataset>(OpenEMDData(*mContents, object));
    mAxes = ReadEMDAxes(*mContents, object, int(mData->dimensions.size()));
    SetupDataSelector();
    SelectionChanged();
}

/// A column for each dimension of the data set, also for those that span the plane.
void THDFFileInspectorWindow::SetupDataSelector()
{
    // Kept for each data set, counted from 1 as in the boxes, so that coming back to one restores
    // its positions. New entries begin at 1.
    std::vector<int> &positions = mPositions[mObject];
    positions.resize(mData->dimensions.size(), 1);
    // Slots are used again for the next data set. Their number only grows, and those left over are
    // hidden.
    while (mSlots.size() < positions.size())
        mSlots.push_back(MakeSlot());
    for (size_t i = 0; i < mSlots.size(); ++i) {
        const TSlot &slot = mSlots[i];
        slot.panel->setVisible(i < positions.size());
        if (i >= positions.size())
            continue;
        // A complex dimension in depth starts joined, so that real and imaginary parts make one
        // image instead of two positions.
        const bool isPlane = mData->IsOfPlane(i), joins = !isPlane && mAxes[i].IsComplex() && mData->dimensions[i] > 1;
        // A spin box counts in int, so longer dimensions are cut there.
        const int size = int(std::min<hsize_t>(mData->dimensions[i], INT_MAX));
        // Without these, each new value would call SelectionChanged, which would store positions
        // from slots that are still set for the previous data set.
        const QSignalBlocker blockers[] = {QSignalBlocker(slot.position), QSignalBlocker(slot.whole)};
        slot.title->setText(QString("Dim%1 %2").arg(QString::number(i + 1), mAxes[i].name));
        slot.range->setText(QString("[1-%1]").arg(size));
        // Comes before the value, which would be clipped to the old range otherwise. An empty
        // dimension still gets the range from 1 to 1.
        slot.position->setRange(1, std::max(size, 1));
        slot.position->setValue(positions[i]);
        slot.position->setVisible(!isPlane);
        slot.position->setEnabled(!joins);
        slot.whole->setText(joins ? "join" : "select all");
        slot.whole->setChecked(isPlane || joins);
        slot.whole->setEnabled(!isPlane);
    }
    // Room for the horizontal bar is always added, so that it doesn't cover the slots when they
    // are wider than the window.
    mSelectorFrame->setFixedHeight(mSelector->sizeHint().height() + mSelectorFrame->horizontalScrollBar()->height());
}

THDFFileInspectorWindow::TSlot THDFFileInspectorWindow::MakeSlot()
{
    TSlot slot{new QWidget, new QLabel, new QLabel, new TCountBox, new QCheckBox};
    auto *const column = new QVBoxLayout(slot.panel);
    column->setContentsMargins(8, 0, 0, 0);
    for (QWidget *widget : std::initializer_list<QWidget *>{slot.title, slot.range, slot.position, slot.whole})
        column->addWidget(widget);
    column->addStretch();
    auto *const row = static_cast<QHBoxLayout *>(mSelector->layout());
    row->insertWidget(row->count() - 1, slot.panel);
    connect(slot.position, qOverload<int>(&QSpinBox::valueChanged), this,
            &THDFFileInspectorWindow::SelectionChanged);
    // The text tells what the box is for, as SetupDataSelector changes it. Joining alters the
    // preview and takes the place of a position, while "select all" matters only when loading, so
    // nothing is read for it. The slot is captured as a copy, since the local one ends with this
    // method.
    connect(slot.whole, &QCheckBox::toggled, this, [this, slot](bool checked) {
        if (slot.whole->text() != "join")
            return;
        slot.position->setEnabled(!checked);
        SelectionChanged();
    });
    return slot;
}

// The boxes count from 1, the selection from 0. For 256 x 256 x 2 x 40 values with the third
// dimension joined and the fourth at 7, the positions are 0, 0, 0 and 6, whole is true for the
// first two, and complexAxis is 2.
TEMDSelection THDFFileInspectorWindow::Selection() const
{
    TEMDSelection selection;
    for (size_t i = 0; i < mData->dimensions.size(); ++i) {
        const bool joins = mSlots[i].whole->text() == "join", checked = mSlots[i].whole->isChecked();
        selection.positions.push_back(mSlots[i].position->value() - 1);
        selection.whole.push_back(checked && !joins);
        if (checked && joins)
            selection.complexAxis = int(i);
    }
    return selection;
}

// --- the values

void THDFFileInspectorWindow::SelectionChanged()
{
    std::vector<int> &positions = mPositions[mObject];
    for (size_t i = 0; i < positions.size(); ++i)
        positions[i] = mSlots[i].position->value();
    mItemData->setWindowTitle(mObject->Name());
    // ShowStrings does not set a plane, so texts leave the buttons below disabled.
    mPlane = nullptr;
    if (mData->type.typeClass == H5T_STRING)
        ShowStrings();
    else
        ShowPlane();
    mLoad->setEnabled(bool(mPlane));
    mLoadAndDismiss->setEnabled(bool(mPlane));
}

void THDFFileInspectorWindow::ShowPlane()
{
    mPlane = ReadEMDPlane(*mData, mAxes, Selection());
    if (mPlane) {
        mPlane->SetName(NameOfImage(*mContents, *mObject));
        mPlane->origin.path = mContents->path; // dialogs to save it begin there
    }
    if (mPlane && mData->dimensions.size() < 2) {
        // Read a second time without axes, because calibrating turns a row with a falling axis
        // round.
        const TArray values = ReadEMDPlane(*mData, {}, Selection())->array; // in the order of the file
        const auto text = [values](int row, int) { return QString::number(double(values.Read()[row])); };
        ShowTable(new TValueTable(values.width, 1, NameOfValues(*mContents, *mObject), text, mTable));
        return;
    }
    mPicture->SetImage(mPlane.Get());
    mViews->setCurrentWidget(mPicture);
    if (mPlane)
        mItemData->setWindowTitle(mObject->Name() + " --- Double Click in Image to Load Images(s) ---");
}

void THDFFileInspectorWindow::ShowStrings()
{
    THDFSizes start, count;
    for (size_t i = 0; i < mData->dimensions.size(); ++i) {
        // The first two dimensions become rows and columns in full; deeper ones are taken at the
        // chosen position.
        start.push_back(i < 2 ? 0 : hsize_t(mSlots[i].position->value() - 1));
        count.push_back(i < 2 ? mData->dimensions[i] : 1);
    }
    const QStringList texts = mData->ReadStrings(start, count);
    // At least 1, as it divides the number of texts. With 3 columns, the cell at row 2 and column
    // 1 shows text 7. When reading fails there are no texts, so the table has no rows and asks for
    // none.
    const int columns = count.size() < 2 ? 1 : std::max(int(count[1]), 1);
    const auto text = [texts, columns](int row, int column) { return texts[row * columns + column]; };
    ShowTable(new TValueTable(texts.size() / columns, columns, NameOfValues(*mContents, *mObject), text, mTable));
}

void THDFFileInspectorWindow::ShowTable(QAbstractItemModel *values)
{
    // The view does not delete a model that is replaced. This does, at the end of the method, when
    // the view has let go of it.
    const std::unique_ptr<QAbstractItemModel> old(mTable->model());
    mTable->setModel(values);
    mViews->setCurrentWidget(mTable);
}

void THDFFileInspectorWindow::selectImage()
{
    if (!mPlane)
        return;
    const TEMDSelection selection = Selection();
    const bool isVolume = SpansVolume(*mData, selection);
    // A plane is copied, so that the preview keeps an image of its own. A volume is read only now,
    // as the preview needs no more than the plane.
    const TRef<TImage> image =
        isVolume ? ReadEMDVolume(*mData, mAxes, selection) : TRef<TImage>::Adopt(new TImage(*mPlane));
    if (!image) {
        ShowMessage(QString("The data set %1 can't be read. It may be too large for the memory.").arg(mObject->Name()));
        return;
    }
    // Counted after the read has worked, so that a failure uses up no number. The second image
    // named "scan" becomes "scan 2".
    const int count = ++mOpened[mPlane->name];
    const QString name = count == 1 ? mPlane->name : mPlane->name + ' ' + QString::number(count);
    if (isVolume) {
        TImage3D &volume = *VolumeOf(*image);
        volume.SetTitle(name); // what is made from it is named after it
        volume.origin.path = image->origin.path = mContents->path;
    } else {
        image->SetName(name);
    }
    // Comes after names and paths are set, so that the image starts out unmodified.
    image->SetModified(false);
    image->Show();
}

void THDFFileInspectorWindow::selectImageAndDismiss()
{
    // Loading comes first, as closing deletes the window with its plane. The window also closes
    // when loading has failed, after the message.
    selectImage();
    close();
}

// The result is null in every case, as images come later, when the user loads them from the
// window. Only a file that could be read is added to the recent ones.
TRef<TImage> OpenHDFFile(const QString &path)
{
    if (path.isEmpty())
        return nullptr;
    if (auto contents = ReadHDFFileContents(path)) {
        // No pointer is kept, since the window deletes itself when closed.
        auto *const inspector = new THDFFileInspectorWindow(std::move(contents));
        inspector->AutoSelectEMDData();
        inspector->show();
        AddRecentFile(path);
    }
    return nullptr;
}
