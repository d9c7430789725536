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

void TImage::CenterOfMass(float &x, float &y)
{
    double sum = 0, sumX = 0, sumY = 0;
    const int step = isComplex ? 2 : 1;
    const float *value = std::as_const(array).Read();
    for (int row = 0; row < height; ++row) {
        for (int column = 0; column < width; ++column, value += step) {
            sum += *value;
            sumX += double(column) * *value;
            sumY += double(row) * *value;
        }
    }
    x = float(sumX / sum);
    y = float(sumY / sum);
}
