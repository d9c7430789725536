/*
 * Lets the user pick or type a 3 × 3 or 5 × 5 kernel and convolves the image of a view with it.
 * The table of predefined kernels fills both the list of names and the grid of fields, and
 * choosing a name overwrites the fields. Only the fields are read in the end, so edited weights
 * count and the chosen name doesn't.
 */
#include "imagewindow/kerneldialog.h"

#include "core/kernelmatrix.h"
#include "documents/image.h"
#include "frame/commands.h"
#include "frame/controls.h"
#include "frame/recordform.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>

#include <array>
#include <cmath>
#include <vector>

namespace {

// Has to stay odd, so that a 3 × 3 kernel can lie exactly in the middle. TPredefined::Size() has
// the 5 written out and must change along with it.
constexpr int kMost = 5; ///< rows and columns of the dialog

/// Of 3 × 3 or 5 × 5 weights. One without weights is a line between two groups.
struct TPredefined {
    // Null for a separator, which is how the list and its handler recognize one.
    const char *name;
    std::vector<float> weights;

    // Whatever hasn't 9 weights counts as 5 × 5, even a separator with none. Separators therefore
    // must not reach TWeightGrid::Show(), which would read past their empty weights.
    int Size() const { return weights.size() == 9 ? 3 : 5; }
};

// Images are divided by the sum of the weights where it is above 0.
const TPredefined kPredefined[] = {
    {"Low Pass Light 3x3", {1, 2, 1, 2, 4, 2, 1, 2, 1}},
    {"Low Pass Medium 3x3", {1, 1, 1, 1, 2, 1, 1, 1, 1}},
    {"Low Pass Heavy 3x3", {1, 1, 1, 1, 1, 1, 1, 1, 1}},
    {"Low Pass Light 5x5", {1, 1, 1, 1, 1,
                            1, 4, 4, 4, 1,
                            1, 4, 12, 4, 1,
                            1, 4, 4, 4, 1,
                            1, 1, 1, 1, 1}},
    {"Low Pass Medium 5x5", {5, 5, 5, 5, 5,
                             5, 8, 8, 8, 5,
                             5, 8, 16, 8, 5,
                             5, 8, 8, 8, 5,
                             5, 5, 5, 5, 5}},
    {"Low Pass Heavy 5x5", {1, 1, 1, 1, 1,
                            1, 1, 1, 1, 1,
                            1, 1, 1, 1, 1,
                            1, 1, 1, 1, 1,
                            1, 1, 1, 1, 1}},
    {},
    {"High Pass Light 3x3", {1, -2, 1, -2, 5, -2, 1, -2, 1}},
    {"High Pass Medium 3x3", {0, -1, 0, -1, 5, -1, 0, -1, 0}},
    {"High Pass Heavy 3x3", {-1, -1, -1, -1, 9, -1, -1, -1, -1}},
    {"High Pass Light 5x5", {-1, 0, 1, 0, -1,
                             0, 3, -6, 3, 0,
                             1, -6, 13, -6, 1,
                             0, 3, -6, 3, 0,
                             -1, 0, 1, 0, -1}},
    {"High Pass Medium 5x5", {0, -1, 1, -1, 0,
                              -1, 3, -5, 3, -1,
                              1, -5, 13, -5, 1,
                              -1, 3, -5, 3, -1,
                              0, -1, 1, -1, 0}},
    {"High Pass Heavy 5x5", {0, -1, 1, -1, 0,
                             -1, 2, -4, 2, -1,
                             1, -4, 13, -4, 1,
                             -1, 2, -4, 2, -1,
                             0, -1, 1, -1, 0}},
    {},
    {"Laplacian 3x3", {-1, -1, -1, -1, 8, -1, -1, -1, -1}},
    {"Laplacian 5x5", {0, -1, 1, -1, 0,
                       -1, 2, -4, 2, -1,
                       1, -4, 12, -4, 1,
                       -1, 2, -4, 2, -1,
                       0, -1, 1, -1, 0}},
};

/// The fields for the weights. Those of a smaller kernel lie in the middle.
class TWeightGrid : public QWidget {
public:
    TWeightGrid()
    {
        auto *const layout = new QGridLayout(this);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(2);
        for (int i = 0; i < kMost * kMost; ++i) {
            // Numbered from 1, row by row over the full grid: i = 7 is K_8, in row 1 and column 2.
            // The numbers belong to the place in the grid, so a 3 × 3 kernel begins at K_7.
            mFields[i] = Named(NumberField(), QString("K_%1").arg(i + 1));
            mFields[i]->setMinimumWidth(mFields[i]->fontMetrics().horizontalAdvance("-00.00"));
            layout->addWidget(mFields[i], i / kMost, i % kMost);
        }
    }

    void Show(const TPredefined &kernel)
    {
        // Comes first, as Field() derives the border from it.
        mSize = kernel.Size();
        // Hiding all of them first removes the outer ring that a 5 × 5 kernel leaves behind when a
        // 3 × 3 one follows. The hidden fields keep their old text, which Kernel() doesn't read.
        for (QLineEdit *const field : mFields)
            field->hide();
        for (int row = 0; row < mSize; ++row) {
            for (int column = 0; column < mSize; ++column) {
                Field(row, column)->setText(QString::number(kernel.weights[row * mSize + column]));
                Field(row, column)->show();
            }
        }
    }

    /// What is no number counts as 0.
    KernelMatrix Kernel() const
    {
        KernelMatrix kernel(mSize, mSize);
        for (int row = 0; row < mSize; ++row) {
            for (int column = 0; column < mSize; ++column) {
                // toFloat() gives 0 for text that it can't read, but it accepts "inf" and "nan",
                // which the next line turns into 0.
                const float weight = Field(row, column)->text().toFloat();
                kernel[row][column] = std::isfinite(weight) ? weight : 0;
            }
        }
        return kernel;
    }

private:
    QLineEdit *Field(int row, int column) const
    {
        // For a 3 × 3 kernel the border is 1: its first weight lies in field 1 * 5 + 1 = 6, its
        // last one in 3 * 5 + 3 = 18. For 5 × 5 it is 0.
        const int border = (kMost - mSize) / 2;
        return mFields[(row + border) * kMost + column + border];
    }

    std::array<QLineEdit *, kMost * kMost> mFields;
    // Stays 0 until the first Show(), and Kernel() has no weights before that.
    int mSize = 0;
};

} // namespace

void AskForKernelConvolution(TView &view)
{
    TRecordForm form("TKernelConvolutionDialog", "Convolution Kernel", view.Widget());
    auto *const names = new QComboBox;
    names->setObjectName("kernelName");
    // Separators take up an index in the list too, so an index there is also one into kPredefined.
    // "High Pass Light 3x3" is 7 in both, after six kernels and a separator.
    for (const TPredefined &kernel : kPredefined) {
        if (kernel.name)
            names->addItem(kernel.name);
        else
            names->insertSeparator(names->count());
    }
    names->setMaxVisibleItems(names->count());
    auto *const grid = new TWeightGrid;
    // The list has chosen its first entry while it was filled, before anything was connected, so
    // the matching weights are shown by hand.
    grid->Show(kPredefined[0]);
    QObject::connect(names, qOverload<int>(&QComboBox::currentIndexChanged), grid, [grid](int i) {
        // The index is -1 when nothing is chosen.
        if (i >= 0 && kPredefined[i].name)
            grid->Show(kPredefined[i]);
    });
    form.Row("Predefined Kernels", names);
    form.Row(new QLabel("Edit coefficients as needed to create your own kernel"));
    form.Row(grid);
    if (!form.Run("Convolve"))
        return;
    const KernelMatrix kernel = grid->Kernel();
    // The command holds its own copy of the kernel and needs neither the form nor its fields.
    TImageCommand{"Convoluted ", "Convolute", [=](TImage &image) { image.ApplyKernel(kernel); }}(view);
}
