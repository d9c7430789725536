// Making images, measuring and changing them by function.

image a = createimage("ramp", 64, 48)
a = icol
print(getname(a) + ": " + getwidth(a) + " x " + getheight(a))

// Calibration. The name of a unit sets the unit; results come back in variables.
setcalibration(a, 0.25, "Å")
print(getcalibrationunit(a))
setcalibration(a, 0.25, "µm")
print(getcalibrationunit(a))
setunitstring(a, "1/Ångstrøm")
print(getcalibrationunit(a))
setunitstring(a, "nanometer")
print(getcalibrationunit(a))
setcalibration(a, 0.25, "nm")
number x, y
setscale(a, 0.25, 0.5)
getscale(a, x, y)
print(x + " by " + y + " " + getunitstring(a))
setcalibrationunit(a, 1)
print(getunitstring(a))

// Pixels. Functions change the variable that they are given.
setpixel(a, 10, 20, 500)
print(getpixel(a, 10, 20) + ", " + getpixel(a, 11.4, 20))
setpixel(a + 1, 0, 0, 7)
print(getpixel(a, 0, 0))
print(getpixelreal(a, 30, 20, 2))

// Complex images have pixels with two parts.
image wave = createcompleximage(8, 8)
setpixel(wave, 2, 1, complex(3, 4))
print(getpixel(wave, 2, 1))
print(getpixelamplitude(wave, 2, 1) + ", " + getpixelphase(wave, 2, 1) + ", " + getpixelimag(wave, 2, 1))

// The same picture, stored in the order of a transform.
converttoreciprocalspace(a)
print(getpixel(a, 0, 0) + " is stored first, " + getpixelreal(a, 0, 0) + " is shown there")
converttorealspace(a)
print(getpixel(a, 0, 0))

// Images of a size that a formula fills
image disc = exprsize(32, 32, iradius < 8)
print(getpixel(disc, 16, 9) + ", " + getpixel(disc, 16, 8))
image3d ball = exprsize3(16, 16, 16, iradius)
print(ball[8, 8, 0])
