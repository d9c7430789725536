#include "core/host.h"
#include "documents/imagestack.h"
#include "frame/commandtables.h"
#include "frame/imagechoice.h"
#include "frame/recordform.h"
#include "imagewindow/imagewindow.h"
#include "processing/origin.h"
#include "processing/templatematch.h"

#include <QButtonGroup>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>

// Motifs that repeat in an image, and where its cells begin.

namespace {

/// A pattern and the image in which it is searched.
struct TTemplateMatch {
    TRef<TImage> pattern, image;
    bool normalise = false;
};

/// Shows where the image has what is selected of it, or what another image shows. True when
/// the selection was the template.
bool MatchTemplate(TView &view, const std::function<TRef<TImage>(const TTemplateMatch &match)> &search)
{
    TTemplateMatch match{TRef<TImage>(view.ShownImage()), TRef<TImage>(view.ShownImage())};
    TRecordForm form("TTemplateMatchingDialog", "Template Matching Dialog", view.Widget());
    form.Row(new QLabel("If a selection exists on the image, it will be used as a template"));
    form.Check("normalize", "Normalize each instance by subtracting mean of the image", match.normalise);
    ImageChoice(form, "firstImage", "Choose Template", match.pattern, {Code("imag")});
    if (!form.Run() || !match.pattern)
        return false;
    const bool isSelected = match.pattern.Get() == match.image.Get() && SelectedRect(view);
    if (isSelected)
        match.pattern = CopySelected(view, false);
    const TRef<TImage> map = match.pattern ? search(match) : TRef<TImage>();
    if (!map)
        return false;
    if (isSelected) {
        match.pattern->SetName("template");
        match.pattern->Show();
    }
    map->Show();
    return isSelected;
}

void AskForTemplate(TView &view)
{
    MatchTemplate(view, [](const TTemplateMatch &match) {
        const TRef<TImage> map = FindPattern(*match.pattern, *match.image, match.normalise);
        if (map)
            map->SetName("Cross-Correlation Image");
        return map;
    });
}

/// The same without the means of both images, and with the moduli of waves.
void AskForTemplateWithoutMeans(TView &view)
{
    const bool wasSelected = MatchTemplate(view, [](const TTemplateMatch &match) {
        TImage pattern(*match.pattern), image(*match.image);
        const bool isWave = pattern.isComplex || image.isComplex;
        for (TImage *const each : {&pattern, &image}) {
            if (isWave) {
                each->MakeComplex();
                each->Modulus();
            }
            *each -= float(each->array.Mean());
        }
        return FindPattern(pattern, image, match.normalise);
    });
    if (wasSelected)
        view.DropSelection();
}

// --- the origin

/// Where the upper left corner of an image shall come from.
struct TOriginChoice {
    bool isGiven = true; ///< else it follows from the symmetry
    int group = 0;
    int place = kAbsolute;
    double x = 0, y = 0; ///< of the absolute place; below 0 from the other side

    /// The code of the absolute place. Those of the others have two digits: quarters of the
    /// width and of the height.
    static constexpr int kAbsolute = 0;

    bool AskFor(QWidget *parent);
    std::optional<DPoint> PlaceIn(const TImage &image) const;
};

bool TOriginChoice::AskFor(QWidget *parent)
{
    TRecordForm form("TChangeOriginDialog", "Change Origin", parent);
    auto *const automatic = new QRadioButton("Automatic Origin Refinement");
    automatic->setObjectName("automaticOrigin");
    auto *const fixed = new QRadioButton("Translate Origin To...");
    fixed->setObjectName("fixedOrigin");
    fixed->setChecked(true);
    form.Row(automatic);
    form.Row(new QLabel("Translate the unit cell based on the symmetry at the desired origin"));
    const auto *const groups = form.Choice("symmetryGroup", "2D Plane Group",
                                           QStringList(kPlaneGroups.begin(), kPlaneGroups.end()), group);
    form.Row(fixed);
    const auto *const places = form.Options({},
                                            {{"half_half", "1/2 , 1/2", 22},
                                             {"quarter_half", "1/4 , 1/2", 12},
                                             {"half_zero", "1/2 , 0", 20},
                                             {"quarter_zero", "1/4 , 0", 10},
                                             {"quarter_quarter", "1/4 , 1/4", 11},
                                             {"half_quarter", "1/2 , 1/4", 21},
                                             {"zero_half", "0 , 1/2", 2},
                                             {"zero_quarter", "0 , 1/4", 1},
                                             {"absoluteXY", "Absolute Position", kAbsolute}},
                                            place, 4);
    // Whatever the user touches is what he means.
    for (const auto chosen :
         {QOverload<int>::of(&QComboBox::activated), QOverload<int>::of(&QComboBox::currentIndexChanged)})
        QObject::connect(groups, chosen, automatic, &QAbstractButton::click);
    for (QAbstractButton *const button : places->buttons())
        QObject::connect(button, &QAbstractButton::clicked, fixed, &QAbstractButton::click);
    constexpr double kFar = 1e6; // parts of a pixel still count
    for (const QLineEdit *const field :
         {form.Number("originX", "X", x, -kFar, kFar), form.Number("originY", "Y", y, -kFar, kFar)})
        QObject::connect(field, &QLineEdit::textEdited, places->button(kAbsolute), &QAbstractButton::click);
    if (!form.Run())
        return false;
    isGiven = fixed->isChecked();
    return true;
}

/// None when the search was stopped or has told why there is none.
std::optional<DPoint> TOriginChoice::PlaceIn(const TImage &image) const
{
    if (!isGiven)
        return FindOriginBySymmetry(image, group);
    if (place != kAbsolute)
        return DPoint(image.width * (place / 10) / 4, image.height * (place % 10) / 4);
    return DPoint(x < 0 ? image.width + x : x, y < 0 ? image.height + y : y);
}

/// Moves the shown image itself. That of a stack on disk would be read again, so its copy
/// opens.
void ChangeOrigin(TView &view)
{
    static int lastGroup = 0;
    TOriginChoice choice{.group = lastGroup};
    if (!choice.AskFor(view.Widget()))
        return;
    if (!choice.isGiven)
        lastGroup = choice.group;
    const TRef<TImage> image(view.ShownImage());
    const std::optional<DPoint> origin = choice.PlaceIn(*image);
    if (!origin || *origin == DPoint())
        return;
    if (const TImageStack *const stack = StackOf(*image); stack && stack->fileBacked) {
        const auto moved = TRef<TImage>::Adopt(new TImage(*image));
        moved->Shift(float(origin->x), float(origin->y));
        moved->SetName(image->name);
        return moved->Show();
    }
    image->Shift(float(origin->x), float(origin->y));
}

} // namespace

TCommandTable TemplateCommands()
{
    static const TCommand rows[] = {
        {"doTemplateMatching", 0, kReal, AskForTemplate},
        {"doCommandTemplateMatching", Code("tmpl"), kReal, AskForTemplateWithoutMeans},
        {"doChangeImageOrigin", Code("sior"), kReal, ChangeOrigin},
    };
    return rows;
}
