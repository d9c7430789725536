/*
 * Runs an operation on the image in the first argument, either on a copy that becomes the script's
 * result or on the image itself, and checks the rows before the operation can change anything.
 */
#include "script/builtins/imagechanges.h"
#include "script/refresh.h"

void GiveChanged(TScriptArguments &arguments, const char *wrongType, const char *forPictures,
                 const std::function<void(TImage &)> &operation)
{
    TRef<TImage> image = arguments.CopyOfImage(0, wrongType);
    if (forPictures)
        RequireRows(*image, forPictures);
    operation(*image);
    ScriptResult = std::move(image);
}

void ChangeInPlace(TScriptArguments &arguments, const char *wrongType, const char *forPictures,
                   const std::function<void(TImage &)> &operation)
{
    TImage &image = arguments.ImageInPlace(0, wrongType);
    if (forPictures)
        RequireRows(image, forPictures);
    operation(image);
    RefreshShown(image);
}
