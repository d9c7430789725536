#pragma once

#include "frame/window.h"

/// Base of the windows that show an image otherwise than as a picture: graphs, tables and
/// surfaces.
///
/// What they show can be made again, so they close without a question, and Save writes the
/// result. Only where View As has put one in the place of an image window it asks and saves as
/// that does.
class TRepresentationWindow : public TWindow {
    Q_OBJECT

public:
    bool IsModified() override;
    void SetModified(bool isModified) override;
    bool LosesChanges() override;
    bool MaybeSave() override;
    void Dismiss() override;
    void AssignWindowTag(int n) override; ///< the image remembers it
    void ImageRenamed() override;

    bool replacesImageWindow = false;

public slots:
    void doCommandDuplicate() override; ///< in the same representation
    void doCommandSave() override;
    void doCommandSaveAs() override;

protected:
    char TagLetter() const override { return 'A'; }
    bool SharesTags() const override { return false; }
    QString DocumentName() const override;
    virtual void SaveResult() = 0; ///< asks for the file
    /// Ends every tie to the image and to others. A closed window is deleted later; they
    /// must be free by then. Destructors call it too.
    virtual void LetGo() = 0;
    void TakePlace(TImage &image); ///< position, tag and title that the image wants
    void changeEvent(QEvent *event) override; ///< Info and Image Control follow the one in front
    void closeEvent(QCloseEvent *event) override;
};

/// Shows the image of a window in another way (TDisplayType): a window of that kind takes its place,
/// under its tag. What is drawn over the image comes back with the kind that it belongs to.
void ShowAs(TWindow &window, int displayType);
