// What images, parts of them and lists of numbers measure.

image a(256, 256)
a = icol + 256*irow
print(min(a) + " to " + max(a) + ", mean " + mean(a) + ", sum " + sum(a))
print(stdv(a) == sqrt(variance(a)))
number x, y
a[20, 30] = 1e6
print(max(a, x, y) + " at " + x + ", " + y)
print(max(a, 0, 0, 30, 20) + ", " + mean(a, 0, 0, 1, 4) + ", " + (mean(a, 1, 2) - mean(a)))

// Parts of transforms are those of the picture: here with the zero frequency, the sum.
image t = a
t.fft()
t.modulus()
print(max(t, 128, 128, 129, 129)/sum(a))

// Numbers, and two images pixel by pixel
print(max(3, 5) + ", " + max(3, 5, 4) + ", " + maximum(1, 7, 3, 9, 2, 8) + ", " + min(3, 5, 4))
image b(4, 1)
b = icol
image c(4, 1)
c = 3 - icol
print(sum(max(b, c)) + ", " + sum(min(b, c)) + ", " + vectorlength(b)**2 + ", " + rms(b)**2)
print(median(3, 1, 2, 10) + ", " + median(b) + ", " + median(b, 1))
centerofmass(b, x, y)
print(x + ", " + y)

// Complex images have a number for each part.
compleximage z(4, 1)
z = complex(b, 10*c)
print(max(z))
print(mean(z))
print(sum(z))
image both = max(z, complex(c, b))
print(both[0, 0])

// Positions and counts
image h = histogramdata(b, 2)
print(getwidth(h) + ": " + h[0, 0] + "; " + h[1, 0] + "; " + h[2, 0])
histogram(b, 2)
print(doesimageexist("Histogram of b"))

// Two images compared, whatever their brightness and contrast
image p(32, 32)
p = cos(icol) + sin(irow*irow)
print(round(chisquare(p, 3*p + 5)) + ", " + round(chisquare(p, 0 - p)))
image errors(32, 32)
errors = 0.02
print(round(chisquare(p, 0 - p, errors)*0.0004/variance(p)))
try { print(chisquare(p, b)) } catch { print("different sizes") }

// Parts without pixels end the run.
try { print(max(a, 1, 2, 3)) }
catch { print("four arguments are wrong") }
print(mean(a, 300, 0, 310, 10))
