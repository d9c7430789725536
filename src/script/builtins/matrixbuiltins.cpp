/*
 * Gives scripts their matrix and vector functions, and a cross product for small images.
 * MatrixBuiltins hands out a table that ties script names to functions and help texts, and several
 * names can lead to one function. Each table function begins by checking how many arguments came,
 * then looks at types and sizes where it needs to, and computes last. A result goes to
 * ScriptResult, or into the variable passed as the last argument where the call form has one. The
 * small helpers in between hold checks that several functions share.
 */
#include "core/leastsquares.h"
#include "script/builtins/builtin.h"

// Matrices and vectors. Sizes that don't fit throw the text of the operation.

namespace {

// The optional third number picks the storage order: absent or 0 gives row-major, any other value
// column-major. CheckNewSize has to stay ahead of the constructor, so that a size it rejects is
// never allocated.
void CreateMatrix(TScriptArguments &arguments)
{
    arguments.Expect(2, 3, "Wrong number of arguments to Matrix(int rows, int cols)");
    if (!arguments[0].IsNumber() || !arguments[1].IsNumber())
        throw TScriptException{"The dimensions must be numbers"};
    const int rows = arguments.Int(0), cols = arguments.Int(1);
    CheckNewSize(rows, cols);
    ScriptResult = Matrix(rows, cols, arguments.Int(2, 0) == 0 ? Matrix::kRowMajor : Matrix::kColumnMajor);
}

void CreateVector(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to Vector(int length)");
    if (!arguments[0].IsNumber())
        throw TScriptException{"The dimensions must be a number"};
    const int size = arguments.Int(0);
    // A vector is checked as a matrix of one column, so both creators obey the same limit.
    CheckNewSize(size, 1);
    ScriptResult = Vector(size);
}

/// Determinants and inverses are those of real numbers.
const Matrix &RealMatrix(TScriptArguments &arguments, int i)
{
    const Matrix &matrix = arguments.GetMatrix(i);
    // Existence is tested before complexity, so that an empty matrix gets the message that fits
    // it. Callers use the returned matrix without further checks and rely on WrongType not coming
    // back.
    if (matrix.data.empty())
        arguments.WrongType(i, "The Matrix %s does not exist");
    if (matrix.complex)
        arguments.WrongType(i, "The Matrix %s is complex");
    return matrix;
}

void RequireMatrices(TScriptArguments &arguments)
{
    // One argument of another type is enough to fail.
    if (!arguments[0].IsMatrix() || !arguments[1].IsMatrix())
        ScriptError("Both arguments are not a Matrix");
}

void Determinant(TScriptArguments &arguments)
{
    arguments.Expect(1, "The argument to MatrixDeterminant(Matrix inMatrix) is not a Matrix");
    ScriptResult = RealMatrix(arguments, 0).Determinant();
}

/// Written into a variable when there is a second argument.
void InvertMatrix(TScriptArguments &arguments)
{
    arguments.Expect(1, 2,
                     "Wrong number of arguments to InvertMatrix(Matrix inMatrix, Matrix outMatrix) or "
                     "MatrixInvert(Matrix inMatrix, Matrix outMatrix)");
    if (arguments.Count() == 2) {
        RequireMatrices(arguments);
        // The inverse is written straight into the caller's variable, and ScriptResult is not set
        // in this form.
        return RealMatrix(arguments, 0).Invert(*arguments.Output(1).GetMatrix());
    }
    const Matrix &matrix = RealMatrix(arguments, 0);
    // The copy gives the target the size and storage order of the source before Invert writes to
    // it.
    Matrix inverse = matrix;
    matrix.Invert(inverse);
    ScriptResult = std::move(inverse);
}

/// The inverse of a matrix, but the negative of an image.
void Invert(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to invert");
    // Matrices are sorted out first, because the check below accepts nothing but images. With a
    // single argument, InvertMatrix takes its branch that sets ScriptResult.
    if (arguments[0].IsMatrix())
        return InvertMatrix(arguments);
    if (ImageOrThrow(arguments, 0, "Argument %s to invert is not an image").height == 1)
        throw TScriptException{"Invert is not implemented on a 1D image"};
    // The sign is changed on a copy that already sits in ScriptResult, so the image of the caller
    // keeps its values.
    ScriptResult = arguments.CopyOfImage(0);
    NegateVariable(ScriptResult);
}

void MatrixMultiply(TScriptArguments &arguments)
{
    arguments.Expect(2, 3,
                     "Wrong number of arguments to MatrixMultiply(Matrix,Matrix,Matrix) or "
                     "MatrixMultiply(Matrix,Matrix)");
    RequireMatrices(arguments);
    const Matrix &a = arguments.GetMatrix(0), &b = arguments.GetMatrix(1);
    if (arguments.Count() == 3) {
        // The returned matrix is dropped; the call is there for the checks that GetMatrix makes,
        // ahead of the multiplication.
        arguments.GetMatrix(2);
        // The product is complete before the output is assigned, so the third argument may be the
        // same variable as one of the factors.
        const Matrix product = Matrix::Multiply(a, b);
        *arguments.Output(2).GetMatrix() = product;
        return;
    }
    if (a.rows != b.rows)
        throw TScriptException{"Matricies have different number of rows"};
    if (a.cols != b.cols)
        throw TScriptException{"Matricies have different number of columns"};
    ScriptResult = Matrix::Multiply(a, b);
}

void Transpose(TScriptArguments &arguments)
{
    arguments.Expect(1, 2,
                     "Wrong number of arguments to MatrixTranspose(Matrix inMatrix, Matrix outMatrix) or "
                     "TransposeMatrix(Matrix inMatrix, Matrix outMatrix)");
    if (arguments.Count() == 2) {
        // The target must already hold a matrix, because its contents are replaced through the
        // pointer that GetMatrix returns.
        RequireMatrices(arguments);
        *arguments.Output(1).GetMatrix() = arguments.GetMatrix(0).Transposed();
    } else {
        ScriptResult = arguments.GetMatrix(0).Transposed();
    }
}

void MatrixPrint(TScriptArguments &arguments)
{
    arguments.Expect(1, "The argument to MatrixPrint(Matrix matrix) is not a Matrix");
    arguments.GetMatrix(0).Print();
}

void SolveAXequalB(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to SolveAXequalB(Matrix A, Vector B)");
    if (!arguments[0].IsMatrix() || !arguments[1].IsVector())
        throw TScriptException{"The dimensions must be numbers"};
    // RealMatrix below also refuses an empty matrix, but testing here first gives a message that
    // speaks of A.
    if (arguments.GetMatrix(0).data.empty())
        throw TScriptException{"The Matrix A does not exist"};
    if (arguments.GetVector(1).size == 0)
        throw TScriptException{"The Vector b does not exist"};
    const Matrix &matrix = RealMatrix(arguments, 0);
    // RealMatrix covers only the matrix, so the right-hand side needs its own test for complex
    // values.
    if (arguments.GetVector(1).complex)
        arguments.WrongType(1, "The Vector %s is complex");
    ScriptResult = SolveLeastSquares(matrix, arguments.GetVector(1));
}

/// Of two images of 3 by 1 pixels.
void CrossProduct(TScriptArguments &arguments)
{
    arguments.Expect(2, 3,
                     "Wrong number of arguments to void CrossProduct(Image,Image,Image) orimage  "
                     "CrossProduct(Image,Image)");
    const TImage &a = arguments.Image(0, "First argument to CrossProduct is not an image");
    const TImage &b = arguments.Image(1, "Second argument to CrossProduct is not an image");
    if (a.width != 3 || a.height != 1 || b.width != 3 || b.height != 1)
        throw TScriptException{"Images do not have dimensions 3 by 1"};

    // The result is collected in a new image, so the output variable may be one of the two inputs.
    auto product = TRef<TImage>::Adopt(new TImage(3, 1));
    for (int i = 0; i < 3; ++i) {
        // The other two components follow i cyclically: i = 0 gives j = 1, k = 2, and i = 2 gives
        // j = 0, k = 1. For (1,0,0) and (0,1,0) only i = 2 is nonzero, 1 * 1 - 0 * 0 = 1, so the
        // product is (0,0,1).
        const int j = (i + 1) % 3, k = (i + 2) % 3;
        product->SetPixel(i, 0,
                          a.ValueAt(j, 0) * b.ValueAt(k, 0) - a.ValueAt(k, 0) * b.ValueAt(j, 0));
    }
    (arguments.Count() == 3 ? arguments.Output(2) : ScriptResult) = std::move(product);
}

// The number after a name equals the largest argument count that its function passes to Expect, so
// change the two together.
const TScriptBuiltin kBuiltins[] = {
    {"creatematrix", 3, CreateMatrix,
     "matrix CreateMatrix(number rows, number cols [, number order = 0])\n"
     "\tMatrix of zeros, kept by 0 rows, 1 columns"},
    {"createvector", 1, CreateVector, "vector CreateVector(number length)\n\tVector of zeros"},
    {"determinant", 1, Determinant, "number Determinant(matrix source)\n\tDeterminant"},
    {"matrixdeterminant", 1, Determinant, "number MatrixDeterminant(matrix source)\n\tDeterminant"},
    {"invert", 1, Invert,
     "matrix Invert(matrix source)\n\tInverse of a matrix, or image with the opposite sign"},
    {"invertmatrix", 2, InvertMatrix,
     "matrix InvertMatrix(matrix source [, matrix result])\n\tInverse of a matrix"},
    {"matrixinverse", 2, InvertMatrix,
     "matrix MatrixInverse(matrix source [, matrix result])\n\tInverse of a matrix"},
    {"matrixmultiply", 3, MatrixMultiply,
     "matrix MatrixMultiply(matrix first, matrix second [, matrix result])\n"
     "\tProduct of two square matrices of one size, as first*second. Matrices of any size are multiplied with\n"
     "\tvectors: first*v"},
    {"matrixprint", 1, MatrixPrint, "void MatrixPrint(matrix source)\n\tWrites a matrix to the log"},
    {"matrixtranspose", 2, Transpose,
     "matrix MatrixTranspose(matrix source [, matrix result])\n\tMatrix with rows and columns exchanged"},
    {"transpose", 2, Transpose,
     "matrix Transpose(matrix source [, matrix result])\n\tMatrix with rows and columns exchanged"},
    {"transposematrix", 2, Transpose,
     "matrix TransposeMatrix(matrix source [, matrix result])\n\tMatrix with rows and columns exchanged"},
    {"solveaxequalb", 2, SolveAXequalB,
     "vector SolveAXequalB(matrix A, vector b)\n\tSolution of A x = b by least squares"},
    {"crossproduct", 3, CrossProduct,
     "image CrossProduct(image first, image second [, image result])\n"
     "\tCross product of two images of 3 by 1 pixels"},
};

} // namespace

std::span<const TScriptBuiltin> MatrixBuiltins()
{
    // The table has static storage, so the span stays valid for as long as the program runs.
    return kBuiltins;
}
