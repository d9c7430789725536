#include "documents/image.h"
#include "frame/commandtables.h"
#include "frame/imagechoice.h"
#include "frame/recordform.h"
#include "processing/templatematch.h"

#include <QLabel>

// Motifs that repeat in an image, and where its cells begin.

namespace {

/// A pattern and the image in which it is searched.
struct TTemplateMatch {
    TRef<TImage> pattern, image;
    bool normalise = false;
};

/// Shows where the image has what is selected of it, or what another image shows. False
/// when there is nothing to show.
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
    return true;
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
    const bool isFound = MatchTemplate(view, [](const TTemplateMatch &match) {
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
    if (isFound)
        view.SetSelection(nullptr);
}

} // namespace

TCommandTable TemplateCommands()
{
    static const TCommand rows[] = {
        {"doTemplateMatching", 0, kReal, AskForTemplate},
        {"doCommandTemplateMatching", Code("tmpl"), kReal, AskForTemplateWithoutMeans},
        {"doChangeImageOrigin", Code("sior"), kReal},
    };
    return rows;
}
