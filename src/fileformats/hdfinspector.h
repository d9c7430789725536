#pragma once

#include "fileformats/emd.h"
#include "fileformats/hdffile.h"

#include <QMainWindow>

#include <map>

class QAbstractItemModel;
class QCheckBox;
class QDockWidget;
class QLabel;
class QPlainTextEdit;
class QPushButton;
class QScrollArea;
class QSpinBox;
class QStackedWidget;
class QTableView;
class QTreeWidget;
class QTreeWidgetItem;
class TImageWidget;

/// Shows what is in an HDF5 file: its tree, descriptions, and the values of the data set
/// that is selected, from which images and volumes open in windows of their own. It deletes
/// itself when closed; the file is open that long.
class THDFFileInspectorWindow : public QMainWindow {
    Q_OBJECT

public:
    explicit THDFFileInspectorWindow(std::unique_ptr<HDFFileContents> contents);
    ~THDFFileInspectorWindow() override;

    /// Selects the first data set of numbers that an EMD file marks as its data, if there is
    /// one. Transforms beside it may be of a type that can't be shown.
    void AutoSelectEMDData();

public slots:
    void selectImage(); ///< opens the chosen part
    void selectImageAndDismiss();
    void Dismiss() { close(); }

private:
    /// What the user chooses along one dimension of the data set.
    struct TSlot {
        QWidget *panel;
        QLabel *title, *range;
        QSpinBox *position; ///< from 1
        QCheckBox *whole;   ///< or whether it joins complex numbers
    };

    void MakeDocks();
    void FillTree();
    void ShowItem(QTreeWidgetItem *item);
    void SelectDataset(const HDFFileObject &object);
    TSlot MakeSlot();
    void SetupDataSelector();
    void SelectionChanged();
    TEMDSelection Selection() const;
    void ShowPlane();
    void ShowStrings();
    void ShowTable(QAbstractItemModel *values);

    std::unique_ptr<HDFFileContents> mContents;
    const HDFFileObject *mObject = nullptr; ///< the data set that is shown, or none
    std::unique_ptr<HDFDataset> mData;      ///< the same
    std::vector<TEMDAxis> mAxes;            ///< of it
    TRef<TImage> mPlane;                    ///< its chosen plane, or its list of numbers
    std::map<const HDFFileObject *, std::vector<int>> mPositions; ///< chosen before
    std::map<QString, int> mOpened; ///< images and volumes, by name
    std::vector<TSlot> mSlots;

    QTreeWidget *mTree;
    QDockWidget *mItemData;
    QStackedWidget *mViews; ///< picture or table
    TImageWidget *mPicture;
    QTableView *mTable;
    QPlainTextEdit *mMetadata;
    QScrollArea *mSelectorFrame;
    QWidget *mSelector;
    QPushButton *mLoad, *mLoadAndDismiss;
};

/// Opens the inspector. There is never an image, which is no failure.
TRef<TImage> OpenHDFFile(const QString &path);
