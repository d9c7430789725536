#pragma once

#include <QByteArray>

#include <limits>

/// The values in a line of text, one after the other. Blanks, tabs and commas stand between
/// them.
class TLineValues {
public:
    explicit TLineValues(const QByteArray &line) : mRest(line) {}

    QByteArray Word();
    /// What is no number, or too large, leaves the field as it is; so does a line that has
    /// ended. YES is true, and every other word is false.
    void Read(float &field) { ReadNumber(field, double(std::numeric_limits<float>::max())); }
    void Read(double &field) { ReadNumber(field, std::numeric_limits<double>::max()); }
    void Read(int &field) { ReadNumber(field, std::numeric_limits<int>::max()); }
    void Read(qint64 &field) { ReadNumber(field, 1e15); }
    void Read(bool &field);

private:
    template<typename T>
    void ReadNumber(T &field, double largest)
    {
        const double value = Number();
        if (value >= -largest && value <= largest)
            field = T(value);
    }
    double Number(); ///< that the next word begins with, or no number

    QByteArray mRest;
};
