/*
 * Checks the C++ operators and assignment functions of script variables directly: which type a
 * result gets, when a value is truncated to an int, and when two variables share the data of an
 * image.
 */
#include "core/matrix.h"
#include "documents/image.h"
#include "script/scriptvariable.h"
#include "support/recordinghost.h"
#include "support/test.h"

/// What scripts can't show: they read every int as a number.
class TScriptVariableTest : public QObject {
    Q_OBJECT

private slots:
    void ints();
    void storedAndAssigned();
    void copiesAreIndependent();
    void matricesAndVectors();
};

namespace {

TScriptVariable Int(int value)
{
    TScriptVariable variable;
    SetVariableInt(variable, value);
    return variable;
}

bool IsTrue(const TScriptVariable &value)
{
    return VariableToNumber(value) == 1;
}

} // namespace

void TScriptVariableTest::ints()
{
    // Beside an int, == and != truncate the other value, so 2.7 counts as 2, while < compares with
    // 2.7 itself.
    QVERIFY(IsTrue(Int(2) == 2.7));
    QVERIFY(IsTrue(Int(2) < 2.7));
    QVERIFY(!IsTrue(Int(2) != 2.7));
    QCOMPARE((Int(2) == Int(2)).type, int(kIntType));
    QCOMPARE((Int(2) != 2.7).type, int(kNumberType));
    QCOMPARE((Int(2) == std::complex<float>(2)).type, int(kEmptyType));

    TScriptVariable three = Int(3);
    // 3 * 2.7 = 8.1 is truncated after the multiplication; truncating 2.7 first would give 6.
    // Below, 1e30 is truncated by itself and added to the 8 in unsigned arithmetic, which may wrap
    // around.
    QCOMPARE((three *= 2.7).number.real(), 8.0);
    QCOMPARE((three += 1e30).number.real(), double(int(8u + unsigned(TruncatedToInt(1e30f)))));
}

void TScriptVariableTest::storedAndAssigned()
{
    TScriptVariable complex = std::complex<float>(1, 2), number = 5;
    // StoreResult keeps the type of its target and converts the value; AssignVariable lets the
    // target take another type.
    StoreResult(complex, number);
    QCOMPARE(complex.number, std::complex<double>(5, 0));
    QCOMPARE(complex.type, int(kComplexType));
    AssignVariable(complex, number);
    QCOMPARE(complex.type, int(kNumberType));

    TScriptVariable nothing;
    // An int arrives as a number, and assigning an empty variable below leaves the target as it
    // was.
    AssignVariable(nothing, Int(3));
    QCOMPARE(nothing.type, int(kNumberType));
    AssignVariable(number, TScriptVariable());
    QCOMPARE(VariableToNumber(number), 5.0f);
}

void TScriptVariableTest::copiesAreIndependent()
{
    TScriptVariable image = TRef<TImage>::Adopt(new TImage(4, 4));
    const TScriptVariable copy = image;
    QVERIFY(copy.Image()->array.data.SharesWith(image.Image()->array.data));
    // Writing separates the shared data, so the copy keeps its zeros.
    image += 1;
    QCOMPARE(copy.Image()->PixelValue(0, 0), 0.0f);
    QCOMPARE(image.Image()->PixelValue(0, 0), 1.0f);
}

void TScriptVariableTest::matricesAndVectors()
{
    TScriptVariable matrix = Matrix(2, 2);
    AssignVariable(matrix, 2); // twice the identity
    TScriptVariable result = 3;
    // In this subtraction the number acts as a multiple of the identity: 3 - 2 on the diagonal, 0
    // beside it. The += below reaches the other elements too, where 0 becomes 3.
    result -= matrix;
    QCOMPARE(result.GetMatrix()->Element(0, 0), 1.0);
    QCOMPARE(result.GetMatrix()->Element(0, 1), 0.0);
    result = 3;
    result += matrix;
    QCOMPARE(result.GetMatrix()->Element(0, 1), 3.0);

    Vector ones(2);
    ones.Fill(1);
    // The product turns the variable from a matrix into a vector.
    matrix *= ones;
    QCOMPARE(matrix.type, int(kVectorType));
    QCOMPARE(matrix.GetVector()->data, std::vector<double>({2, 2}));
    result = 1;
    result /= matrix;
    QCOMPARE(result.GetVector()->data, std::vector<double>({0.5, 0.5}));
}

TAVRO_TEST(TScriptVariableTest)
#include "scriptvariabletest.moc"
