// Images blurred, sharpened by nothing but shifts, and compared with each other.

image a(64, 48)
a = sqrt(icol*irow + 3) + (icol*irow)%7 + (icol + 3*irow)%5
image spot(5, 5)
spot[2, 2] = 2
image same = convolve(a, spot) - 2*a
print(max(abs(same)) < 0.001)
image moved = convolute(a, spot, 0)
print(abs(moved[32, 24] - 2*a[0, 0]) < 0.001)
image output
convolute(a, spot, output)
print(max(abs(output - 2*a)) < 0.001)

// 5 pixels to the right and 3 down, the maximum stands as far right of the middle and above it.
image b = a
b.shift(-5, -3)
number x, y
print(abs(max(crosscorrelation(a, b), x, y) - 1) < 0.001)
print(x + ", " + y)
max(phasecorrelation(a, b, 1), x, y)
print(x + ", " + y)
crosscorrelate(a, b, output)
max(output, x, y)
print(x + ", " + y)
max(ac(a), x, y)
print(x + ", " + y)
print(abs(dotproduct(a, a)/vectorlength(a)**2 - 1) < 0.001)

// What can't be compared is thrown.
image small(8, 8)
try { print(xcf(a, small)) }
catch { print("other sizes") }
