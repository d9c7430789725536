/*
 * Takes lens errors that a user has found out of a wave's transform and enters them into the
 * microscope it came from. The correction is a transfer function of the same errors with opposite
 * sign, and ReplaceCorrection adds only the difference to the last one, so it can run after each
 * change. TCorrectionFile stores both as lines of text; Read goes by the order of lines and not by
 * their labels, so it and Text must change together.
 */
#include "exitwave/wavecorrection.h"

#include "core/numbers.h"
#include "core/report.h"
#include "documents/image.h"
#include "documents/microscope.h"
#include "exitwave/wave.h"

#include <QStringList>

#include <cmath>

void CorrectWaveSpectrum(TArray &spectrum, const TWaveCorrection &correction, float kV, float samplingX,
                         float samplingY, float axisAngle)
{
    TMicroscope reverse;
    reverse.SetHighVoltage(kV);
    // Without spread and convergence Envelope is 1 at each frequency, so the correction damps
    // nothing.
    reverse.cs = reverse.focusSpread = reverse.convergence = 0;
    reverse.aperture = 1e9f;
    reverse.startFocus = -correction.focus;
    // The phase is linear in each size, so a minus sign at the same angle cancels the error.
    reverse.astigmatism2 = -correction.twofold;
    reverse.astigmatism2Angle = correction.twofoldAngle;
    reverse.astigmatism3 = -correction.threefold;
    reverse.astigmatism3Angle = correction.threefoldAngle;
    reverse.coma = -correction.coma;
    reverse.comaAngle = correction.comaAngle;
    spectrum *= TransferFunction(reverse, spectrum.width, spectrum.height, samplingX, samplingY, axisAngle);
}

namespace {

/// An error that repeats `fold` times around.
struct TDirectedError {
    float size, angle;

    std::complex<double> Vector(int fold) const
    {
        return double(size) * std::polar(1.0, fold * double(angle) * Pi / 180);
    }
};

void Replace(float &size, float &angle, int fold, const TDirectedError &before, const TDirectedError &now)
{
    const std::complex<double> change = now.Vector(fold) - before.Vector(fold);
    // Going through the vector would rewrite even an unchanged error, a twofold one at 190° as
    // 10°.
    if (change == 0.0)
        return;
    // As vectors, twofold errors of 100 at 0° and 100 at 90° point to 0° and 180° and cancel out.
    const std::complex<double> sum = TDirectedError{size, angle}.Vector(fold) + change;
    size = float(std::abs(sum));
    // The angle comes out within 180°/fold to either side of 0.
    angle = float(std::arg(sum) / fold * 180 / Pi);
}

} // namespace

void ReplaceCorrection(TShownMicroscope &microscope, const TWaveCorrection &before, const TWaveCorrection &now)
{
    microscope.startFocus += now.focus - before.focus;
    Replace(microscope.astigmatism2, microscope.astigmatism2Angle, 2, {before.twofold, before.twofoldAngle},
            {now.twofold, now.twofoldAngle});
    Replace(microscope.astigmatism3, microscope.astigmatism3Angle, 3, {before.threefold, before.threefoldAngle},
            {now.threefold, now.threefoldAngle});
    Replace(microscope.coma, microscope.comaAngle, 1, {before.coma, before.comaAngle}, {now.coma, now.comaAngle});
}

void CopyErrors(const TShownMicroscope &from, TShownMicroscope &to)
{
    to.startFocus = from.startFocus;
    to.astigmatism2 = from.astigmatism2;
    to.astigmatism2Angle = from.astigmatism2Angle;
    to.astigmatism3 = from.astigmatism3;
    to.astigmatism3Angle = from.astigmatism3Angle;
    to.coma = from.coma;
    to.comaAngle = from.comaAngle;
}

std::complex<float> TurnToReal(const TArray &wave)
{
    const std::complex<float> mean = wave.ComplexMean();
    // A mean that is 0, infinite or no number gives the factor 1, as the division could only yield
    // NaN.
    return std::isnormal(std::abs(mean)) ? std::conj(mean) / std::abs(mean) : 1.f;
}

void SetWaveSampling(TImage &wave, float sampling)
{
    // With old samplings of 1 and 2 along x and y, a new one of 0.5 gives 0.5 and 1.
    wave.SetCalibration(double(sampling), double(sampling) * double(wave.samplingY) / double(wave.samplingX), kAngstrom);
}

double AmplitudePeakWidth(TArray amplitude)
{
    constexpr int kMost = 64;
    amplitude.AutoCorrelate();
    const float *const row = amplitude.Read();
    int end = 1;
    // Walks from the top at element 0 to the first place where the row rises again, so
    // neighbouring peaks don't count.
    while (end < std::min(kMost, amplitude.width) && row[end] <= row[end - 1])
        ++end;
    const double top = double(row[0]), low = double(row[end - 1]);
    // No end within 64 pixels, or a flat row: the answer is the greatest width, 128. The negated
    // test also catches NaN.
    if (end == kMost || !(low < top))
        return 2 * kMost;
    const double level = top - (top - low) / std::exp(1.0);
    int below = 1;
    // Needs no other end, as the level lies above low and so row[end - 1] stops it.
    while (double(row[below]) > level)
        ++below;
    const double last = double(row[below - 1]);
    // The place between two pixels by a straight line, doubled for both sides: values 10 and 6 at
    // pixels 2 and 3 and a level of 8 give 2 · 2.5 = 5.
    return 2 * (below - 1 + (level - last) / (double(row[below]) - last));
}

// --- files: a line for each value or pair, whose label ends in a colon

QByteArray TCorrectionFile::Text() const
{
    const TShownMicroscope &m = microscope;
    const TWaveCorrection &c = correction;
    QString text;
    const auto line = [&text](const char *format, auto... values) {
        text += QString::asprintf(format, double(values)...) + '\n';
    };
    line("Sampling [Angstrom]:\t\t%.4f", sampling);
    line("Microscope Voltage [kV]:\t%.0f", m.voltage);
    line("Microscope Cs [mm]:\t\t%.4f", m.cs);
    line("Microscope Cs5 [mm]:\t\t%.4f", m.cs5);
    line("Microscope Spread of focus [Angstrom]:\t\t%.1f", m.focusSpread);
    line("Microscope Convergence angle [mrad]:\t\t%.4f", m.convergence);
    line("Microscope Aperture [1/Angstrom]:\t\t%.4f", m.aperture);
    line("Corrected Offset of Focus Plane [Angstrom]:\t\t%.1f", c.focus);
    line("Corrected 2-fold Astigmatism, Value [Angstrom] and Angle [Deg.]:\t\t%.0f\t%.1f", c.twofold, c.twofoldAngle);
    line("Corrected 3-fold Astigmatism, Value [Angstrom] and Angle [Deg.]:\t\t%.0f\t%.1f", c.threefold,
         c.threefoldAngle);
    line("Corrected Coma, Value [Angstrom] and Angle [Deg.]:\t\t%.0f\t%.1f", c.coma, c.comaAngle);
    return text.toUtf8();
}

bool TCorrectionFile::Read(const QByteArray &text)
{
    // Reading fills copies, which replace the members only after the last check.
    TShownMicroscope m = microscope;
    TWaveCorrection c = correction;
    float newSampling = sampling, voltage = m.voltage;
    // One entry for each line that Text writes, in its order.
    const std::initializer_list<std::vector<float *>> targets{
        {&newSampling}, {&voltage}, {&m.cs}, {&m.cs5}, {&m.focusSpread}, {&m.convergence}, {&m.aperture},
        {&c.focus}, {&c.twofold, &c.twofoldAngle}, {&c.threefold, &c.threefoldAngle}, {&c.coma, &c.comaAngle}};

    QStringList lines;
    for (const QString &line : QString::fromUtf8(text).split(QRegExp("[\r\n]")))
        if (!line.trimmed().isEmpty())
            lines << line;
    bool isGood = lines.size() >= int(targets.size());
    for (std::size_t i = 0; isGood && i < targets.size(); ++i) {
        const QString &line = lines[int(i)];
        if (!line.contains(':')) {
            ShowMessage("Missing : at the end of descriptive text");
            return false;
        }
        const QStringList values = line.mid(line.indexOf(':') + 1).simplified().split(' ');
        const std::vector<float *> &fields = targets.begin()[i];
        // A value that is missing or no number keeps what was there before: a twofold line with
        // only 12 after the colon changes the size and not the angle.
        for (std::size_t k = 0; k < fields.size() && int(k) < values.size(); ++k) {
            bool isNumber = false;
            const float value = values[int(k)].toFloat(&isNumber);
            if (isNumber)
                *fields[k] = value;
            isGood = isGood && std::isfinite(*fields[k]);
        }
    }
    // The limits of the dialog.
    if (!isGood || newSampling <= 0 || voltage <= 0 || m.aperture <= 0 || m.focusSpread < 0 || m.convergence < 0) {
        ShowMessage("The file holds no parameters of an aberration correction");
        return false;
    }
    // The voltage is handed over only once it is known to be above 0.
    m.SetHighVoltage(voltage);
    sampling = newSampling;
    microscope = m;
    correction = c;
    return true;
}
