#include "core/host.h"
#include "documents/image.h"

double TImage::DotProduct(const TImage &other, bool subtractMeans)
{
    if (width != other.width || height != other.height) {
        ShowMessage("Images need to have the same dimensions");
        return 0;
    }
    if (!realSpace || !other.realSpace) {
        ShowMessage("Images need to be real");
        return 0;
    }
    if (!subtractMeans)
        return array.DotProduct(other.array);
    TArray a = array, b = other.array;
    a -= float(a.Mean());
    b -= float(b.Mean());
    return a.DotProduct(b);
}
