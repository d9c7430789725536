// Images projected along lines, and averaged over rings.

image disc(128, 128)
disc = iradius < 40
image r = radon(disc)
print(getwidth(r) + " x " + getheight(r) + ", " + getname(r))
image sums = verticalprojection(r)
print(round(min(sums)) + " to " + round(max(sums)))
image few = radon(disc, 10, 0)
print(getwidth(few) + " x " + getheight(few))
print(getwidth(radon1(disc, 45)))

image spot(128, 128)
spot[20, 30] = 1
number x, y
max(iradon(radon(spot)), x, y)
print(x + ", " + y)
max(iradon(radon(spot, 90, 0), 1000, 0), x, y)
print(x + ", " + y)

// Filtered projections give the values of the image back.
image slice = backproject(filtersinogram(r))
print(getwidth(slice) + ", " + round(100*mean(slice, 50, 50, 78, 78)))
print(getwidth(backproject(filtersinogram(r, 1), 60, 20, 40)))
for (int side = 63; side <= 67; side++)
	print(getwidth(backproject(filtersinogram(radon(createimage(side, side), 4)))))
try { sinogram("none.txt") } catch { print("no file") }
try { backproject(r, 60, 0) } catch { print("no blocks") }
try { backproject(3) } catch { print("no projections") }

print(sum(horizontalprojection(disc)) + " in " + getwidth(horizontalprojection(disc)) + " rows")
image fine = disc
setcalibration(fine, 0.02, "nm")
image sums = verticalprojection(fine)
print(getscale(sums) + " " + getunitstring(sums))

// Averages: a profile, in the right half of the image, all around
image rings(64, 64)
rings = 10 + iradius
image profile = radialaverage(rings)
print(getwidth(profile) + " x " + getheight(profile) + ", " + round(profile[20, 0]))
image half = radialaverage(rings, 1)
image plane = radialaverage(rings, 2)
image extended = radialaverage(rings, 2, 1)
print(half[0, 0] - rings[0, 0])
print(half[63, 0] + ", " + plane[0, 0] + ", " + round(extended[0, 0]))
print(max(abs(radialprojection(rings) - profile)))

// A transform is averaged about its zero frequency and stays as it is.
image t(65, 65)
t = exp(0 - iradius**2/50)
t.fft()
t.modulus()
number first = t[0, 0]
profile = radialaverage(t)
print((profile[0, 0] - max(t)) + ", " + (t[0, 0] - first))

// Phases without their jumps
image row(4, 1)
row = 6*icol
image line = unwrapphase(row)
print(round(1000*line[1, 0]) + ", " + round(1000*line[3, 0]))
image ramp(30, 20)
ramp = 0.5*icol + 0.8*irow
image folded = atan2(sin(ramp), cos(ramp))
print(round(stdv(unwrapphasexy(folded) - ramp)*1000) + ", " + round(stdv(unwrapphaseyx(folded, 29, 19) - ramp)*1000))
try { unwrapphase(ramp) } catch { print("not a line") }
try { unwrapphasexy(ramp, 30) } catch { print("outside") }

// A transform is no real image
ramp.fft()
try { radon(ramp) } catch { print("complex") }
try { horizontalprojection(ramp) } catch { print("complex too") }
