// Matrices and vectors. An image of numbers fills them.

image numbers = exprsize(3, 3, icol == irow ? 2 : icol)
matrix a = numbers
matrixprint(a)
print(determinant(a))
print(invert(a))
matrix identity = matrixmultiply(a, matrixinverse(a))
matrixprint(identity)

matrix b = creatematrix(2, 3), c
transpose(b, c)
matrixprint(c)
try { b = matrixmultiply(b, c) } catch { print("not of one size") }

print(createvector(2))

// Of two images of three pixels
image x(3, 1), y(3, 1)
x[0, 0] = 1
y[1, 0] = 1
print(getpixel(crossproduct(x, y), 2, 0))
crossproduct(y, x, numbers)
print(getpixel(numbers, 2, 0))

// The line through (0, 1), (1, 2) and (2, 6), by least squares
image places = exprsize(2, 3, icol == 0 ? 1 : irow), heights = exprsize(1, 3, irow == 2 ? 6 : irow + 1)
matrix line = places
vector wanted = heights
print(solveaxequalb(line, wanted))
