#include "script/imageoperations.h"

namespace {

/// The texts of images and of stacks differ.
void ExpectOne(TScriptArguments &arguments, const char *ofImage, const char *ofStack)
{
    arguments.Expect(1, arguments.owner->IsStack() ? ofStack : ofImage);
}

} // namespace

void Exp1(TImage &image)
{
    image.Exp();
    image -= 1;
}

void Log1(TImage &image)
{
    image += 1;
    image.Log();
}

TImageOperation Ceiling(TScriptArguments &arguments)
{
    ExpectOne(arguments, "Wrong number of arguments to 'ceiling(number x'",
              "Wrong number of arguments to 'ceiling(number max)'");
    return [max = arguments.Number(0)](TImage &image) { image.Ceiling(max); };
}

TImageOperation Floor(TScriptArguments &arguments)
{
    ExpectOne(arguments, "Wrong number of arguments to 'floor(number x'",
              "Wrong number of arguments to 'floor(number min)'");
    return [min = arguments.Number(0)](TImage &image) { image.Floor(min); };
}

TImageOperation Clip(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to 'clip(number min, number max)'");
    return [min = arguments.Number(0), max = arguments.Number(1)](TImage &image) { image.Clip(min, max); };
}

TImageOperation Power(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to 'pow(number power)'");
    return [exponent = arguments.Number(0)](TImage &image) { image.Pow(exponent); };
}
