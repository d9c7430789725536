// Images turned, cut, resampled and made by formulas.

image a(300, 200)
a = icol + 1000*irow
a.setcalibration(0.1, 2)
image t = rotate(a, 90)
print(getwidth(t) + " x " + getheight(t) + ": " + (t[199, 0] - a[0, 0]) + ", " + (t[0, 7] - a[7, 199]))
print(max(abs(t - rotateright(a))) + ", " + max(abs(rotate(a, 270) - rotateleft(a))))
print(max(abs(fliphorizontal(flipvertical(a)) - rotate(a, 180))))
t = a
t.rotate(90)
print(max(abs(t - rotateright(a))))
t = rotate(a, 30)
print(getwidth(t) + " x " + getheight(t) + ", " + getcalibration(t))
image filled
rotate(a, 90, filled)
print(getwidth(filled))

// Shifts go around the edges.
image small(5, 4)
small = icol + 10*irow
shiftorigin(small)
print(small[3, 2])
image between = shift(small, 1.5, 0)
print(between[3, 2] + ", " + small[3, 2])

// Sizes
image s = scale(a, 50, 200)
print(getwidth(s) + " x " + getheight(s) + ", " + s.getscalex() + ", " + s.getcalibrationy())
s.adjustsampling()
print(getwidth(s) + " x " + getheight(s) + ", " + s.getscalex() + ", " + s.getscaley())
adjustsampling(s, 0.1)
print(getwidth(s) + " x " + getheight(s))
resize(s, 40, 30)
print(getwidth(s) + " x " + getheight(s))
s.resize(50)
print(getwidth(s) + " x " + getheight(s))
s.oversample(2)
print(getwidth(s) + " x " + getheight(s))
s = binimage(a, 3)
print(getwidth(s) + " x " + getheight(s) + ", " + s[0, 0] + ", " + getcalibration(s))
s = repeat(oversample(a, 2), 2, 1)
print(getwidth(s) + " x " + getheight(s) + ", " + getcalibration(s))
s = 7 + 0*a
s.padwithmean(400, 201)
print(getwidth(s) + " x " + getheight(s) + ", " + min(s) + ", " + max(s))
s.padwithzero(402, 201)
print(s[0, 5] + ", " + s[1, 5])
image part = extract(a, 30.5, 20, 10, 4)
print(getwidth(part) + " x " + getheight(part) + ", " + part[0, 0])
try { part = extract(a, 294.5, 20, 10, 4) }
catch { print("one pixel beyond the image") }

// Other places
image moved(64, 64)
image x(64, 64)
x = icol + 10
moved = warp(grid(64, 64), x, 5)
print(sum(moved) + ", " + moved[18, 5])
moved = warp(grid(64, 64), x, 5, 1)
print(moved[18, 5] + ", " + moved[19, 5])
print(polar(complex(3, 4)))
print(rect(polar(complex(3, 4))))
print(logrect(logpolar(complex(3, 4))))
image row(8, 1)
try { logpolar(row) } catch { print("a picture is needed") }

// Formulas
image g = grid(64, 64)
print(sum(g) + ", " + g[8, 24])
g = gaussian(65, 65, 4)
print(g[32, 32] + ", " + g[36, 32] + ", " + g[53, 32])
g = lorentzian(64, 64, 8)
print(g[40, 32]**2)
print(getwidth(spiral(2)) + " x " + getheight(spiral(2)))
print(getwidth(spiral(20, grid(64, 64), 0.5)))
grid(64, 64, 0)
