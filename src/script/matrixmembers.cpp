/*
 * Matrix and vector members for scripts: a table row ties a name to a handler, directly or through
 * a shared code, and the handler gets the object itself with the arguments of the call. It changes
 * the object in place, writes into variables of the caller, or leaves a value in ScriptResult,
 * which RunMember passes on. Indices are checked before an element is read or written. Complex
 * objects keep real and imaginary parts in turn in data, so code that goes to data directly must
 * look at the complex flag first.
 */
#include "script/members.h"

namespace {

// Makes a handler from a member function without arguments. The operation is a template argument
// and not a captured value, so each use is a plain function that fits the handler pointer of the
// table.
template<typename T, void (T::*operation)()>
void Do(T &value, TScriptArguments &)
{
    (value.*operation)();
}

template<typename T>
void Print(T &value, TScriptArguments &)
{
    value.Print();
}

// Works on the stored numbers: in {1, 2, 3, -4}, which is 1+2i and 3-4i, the odd places change
// sign and give {1, -2, 3, 4}.
template<typename T>
void Conjugate(T &value, TScriptArguments &)
{
    // Real data has no imaginary parts; without this return every second element would change its
    // sign.
    if (!value.complex)
        return;
    for (size_t i = 1; i < value.data.size(); i += 2)
        value.data[i] = -value.data[i];
}

// The type of the result follows the container and not the value: an element of a complex matrix
// comes back complex even when its imaginary part is 0.
void GiveElement(std::complex<double> element, bool isComplex)
{
    if (isComplex)
        ScriptResult = std::complex<float>(element);
    else
        ScriptResult = element.real();
}

// ---- matrices

void CheckElement(const Matrix &matrix, int row, int col)
{
    // Counting starts at 0, so a matrix of 3 rows and 4 columns takes [2,3] and refuses [3,0].
    if (row < 0 || col < 0 || row >= matrix.rows || col >= matrix.cols)
        throw TScriptException{QString::asprintf("Element [%d,%d] is not within the matrix", row, col)};
}

void MatrixAt(Matrix &matrix, TScriptArguments &arguments)
{
    arguments.Expect(2, "number at(row,col) must be called with a row and a column");
    CheckElement(matrix, arguments.Int(0), arguments.Int(1));
    GiveElement(matrix.ElementComplex(arguments.Int(0), arguments.Int(1)), matrix.complex);
}

void MatrixSet(Matrix &matrix, TScriptArguments &arguments)
{
    arguments.Expect(3, "void set(row,col,value) must be called with an index into the MAtrix and a value");
    const int row = arguments.Int(0), col = arguments.Int(1);
    CheckElement(matrix, row, col);
    if (arguments[2].IsNumber())
        matrix.SetElement(row, col, VariableToDouble(arguments[2]));
    else if (arguments[2].type == kComplexType)
        matrix.SetElementComplex(row, col, arguments[2].ComplexOnPaper());
}

void MatrixResize(Matrix &matrix, TScriptArguments &arguments)
{
    arguments.Expect(2, "Create must be called with a size (nrows,ncols) of the Matrix");
    // Has to come before Resize, so that a refused size leaves the matrix as it was.
    CheckNewSize(arguments.Int(0), arguments.Int(1));
    matrix.Resize(arguments.Int(0), arguments.Int(1));
}

void MatrixSize(Matrix &matrix, TScriptArguments &arguments)
{
    arguments.Expect(2, "void size(row,col) must be called with 2 arguments to hold the values");
    arguments.SetOutput(0, matrix.rows);
    arguments.SetOutput(1, matrix.cols);
}

// The row for resize has no handler: it shares its code with create, and FindHandler goes from one
// to the other by that code. A new alias needs the code of its model, and a new operation a code
// that no other row of this table has.
const TScriptMember<Matrix> kMatrixMembers[] = {
    {"at", Code("__at"), "\t\tvoid at(number row,number col) - Returns the value at position (row,col), starting at 0,0",
     MatrixAt},
    {"create", Code("cret"),
     "\t\tvoid Create(number nrows,number ncols) - Initializes the declared Matrix to the size specified ",
     MatrixResize},
    {"cols", Code("cols"), "\t\tnumber cols() - Returns the number of columns in the Matrix",
     [](Matrix &matrix, TScriptArguments &) { ScriptResult = matrix.cols; }},
    {"print", Code("PRNT"), "\t\tvoid print() - Prints out the Matrix elements", Print<Matrix>},
    {"resize", Code("cret"), "\t\tvoid resize(number nrows,number ncols) -  Resizes the matrix"},
    {"rows", Code("rows"), "\t\tnumber rows() - Returns the number of rows in the Matrix",
     [](Matrix &matrix, TScriptArguments &) { ScriptResult = matrix.rows; }},
    {"set", Code("_set"), "\t\tvoid set(number row, number col, number value) - Sets the value at position (row,col)",
     MatrixSet},
    {"size", Code("size"), "\t\tvoid size(number nrows, number ncols) - Returns the size of the matrix", MatrixSize},
    {"transpose", Code("trns"), "\tvoid transpose() - Transposes the Matrix", Do<Matrix, &Matrix::TransposeInPlace>},
    {"real", Code("real"), "\t\tvoid real() - Replaces the Matrix with its real part of the complex number",
     Do<Matrix, &Matrix::ToReal>},
    {"imag", Code("imag"), "\t\tvoid imag() - Replaces the Matrix with its imaginary part of the complex number",
     Do<Matrix, &Matrix::ToImaginary>},
    {"modulus", Code("modu"),
     "\tvoid modulus() - Replaces the Matrix with the Modulus 'sqrt(x*x+y*y)'of the complex number",
     Do<Matrix, &Matrix::ToModulus>},
    {"phase", Code("phas"), "\t\tvoid phase() - Replaces the Matrix with the phase in radians 'atan2(y,x)'",
     Do<Matrix, &Matrix::ToPhase>},
    {"modsq", Code("mdsq"),
     "\t\tvoid modsq() - Replaces the Matrix with the modulus square '(x*x+y*y)' of the complex number",
     Do<Matrix, &Matrix::ToModulusSquared>},
    {"angle", Code("angl"), "\t\tvoid angle() - Replaces the Matrix with the phase in degrees ",
     Do<Matrix, &Matrix::ToPhaseDegrees>},
    {"conjugate", Code("conj"), "\tcomplexnumber conjugate() - Replaces the Matrix with its complex conjugate",
     Conjugate<Matrix>},
};

// ---- vectors

int CheckedIndex(const Vector &vector, TScriptArguments &arguments)
{
    const int index = arguments.Int(0);
    // Here size counts elements and not stored numbers: a complex vector of 5 elements takes 0 to
    // 4, though data holds 10 numbers.
    if (index < 0 || index >= vector.size)
        throw TScriptException{QString::asprintf("Element [%d] is not within the vector", index)};
    return index;
}

void VectorAt(Vector &vector, TScriptArguments &arguments)
{
    arguments.Expect(1, "number at(number) must be called with an index into the vector");
    GiveElement(vector.ElementComplex(CheckedIndex(vector, arguments)), vector.complex);
}

void VectorSet(Vector &vector, TScriptArguments &arguments)
{
    arguments.Expect(2, "void set(ndx,value) must be called with an index into the vector and a value");
    const int index = CheckedIndex(vector, arguments);
    const TScriptVariable &value = arguments[1];
    // Comes before the conversion below, so that a value of an unsuitable type does not turn a
    // real vector complex.
    if (!value.IsNumber() && value.type != kComplexType)
        return;
    // One complex value turns the whole vector complex. This changes the layout of data, so the
    // place in it is worked out afterwards.
    if (value.type == kComplexType && !vector.complex)
        vector.MakeComplex();
    const std::complex<double> number = value.ComplexOnPaper();
    if (vector.complex) {
        // Two numbers per element: index 3 goes to data[6] and data[7]. The cast makes the
        // multiplication run in size_t, as int could overflow.
        vector.data[2 * size_t(index)] = number.real();
        vector.data[2 * size_t(index) + 1] = number.imag();
    } else {
        vector.data[index] = number.real();
    }
}

void VectorResize(Vector &vector, TScriptArguments &arguments)
{
    arguments.Expect(1, "Create must be called with a size of the vector");
    // A vector passes the check for two-dimensional sizes as n by 1.
    CheckNewSize(arguments.Int(0), 1);
    vector.Resize(arguments.Int(0));
}

// As in the matrix table, resize finds its handler through the code of create. For sort, a missing
// argument counts as true.
const TScriptMember<Vector> kVectorMembers[] = {
    {"angle", Code("angl"), "\t\tvoid angle() - Replaces the complex vector with the phase in degrees ",
     Do<Vector, &Vector::ToPhaseDegrees>},
    {"at", Code("__at"), "\t\tnumber at(number n) - Returns the value at position n, starting at 0", VectorAt},
    {"conjugate", Code("conj"), "\tcomplexnumber conjugate() - Replaces the complex vector with its complex conjugate",
     Conjugate<Vector>},
    {"create", Code("cret"), "\t\tvoid Create(number numElements)", VectorResize},
    {"imag", Code("imag"),
     "\t\tvoid imag() - Replaces the complex vector with its imaginary part of the complex number",
     Do<Vector, &Vector::ToImaginary>},
    {"length", Code("_len"), "\t\tnumber length() - Returns the sqrt of the sum of the squares of the vector",
     [](Vector &vector, TScriptArguments &) { ScriptResult = vector.Length(); }},
    {"modulus", Code("modu"),
     "\tvoid modulus() - Replaces the complex vector with the Modulus 'sqrt(x*x+y*y)'of the complex number",
     Do<Vector, &Vector::ToModulus>},
    {"modsq", Code("mdsq"),
     "\t\tvoid modsq() - Replaces the complex vector with the modulus square '(x*x+y*y)' of the complex number",
     Do<Vector, &Vector::ToModulusSquared>},
    {"phase", Code("phas"), "\t\tvoid phase() - Replaces the complex vector with the phase in radians 'atan2(y,x)'",
     Do<Vector, &Vector::ToPhase>},
    {"print", Code("PRNT"), "\t\tvoid print() - Prints out the Vector elements", Print<Vector>},
    {"real", Code("real"), "\t\tvoid real() - Replaces the complex vector with its real part of the complex number",
     Do<Vector, &Vector::ToReal>},
    {"resize", Code("cret"), "\t\tvoid resize(number numElements)"},
    {"set", Code("_set"), "\t\tvoid set(number ndx, number value) - Sets the value at position ndx", VectorSet},
    {"size", Code("size"), "\t\tnumber size() - Returns the number of elements in the vector",
     [](Vector &vector, TScriptArguments &) { ScriptResult = vector.size; }},
    {"sort", Code("sort"), "\t\tvoid sort() - Sorts the vector with in ascending (default) or descending order ",
     [](Vector &vector, TScriptArguments &arguments) { vector.Sort(arguments.Flag(0, true)); }},
};

} // namespace

const TScriptMembers<Matrix> &MatrixMembers()
{
    // Built at the first call and then kept, so it does not depend on the order in which files
    // initialize their globals. The functions before and after stay null, and RunMember then runs
    // the handler alone.
    static const TScriptMembers<Matrix> members{"Matrix", "Available Matrix Member Functions:\n", kMatrixMembers};
    return members;
}

const TScriptMembers<Vector> &VectorMembers()
{
    static const TScriptMembers<Vector> members{"Vector", "Available Vector Member Functions:\n", kVectorMembers};
    return members;
}
