// Images in files. Names without a folder lie in that of the script's files.

image a("ramp", 40, 30)
a = icol*100 + irow
setscale(a, 2)
setcalibrationunit(a, 1)

// The name tells the format; values are kept.
saveimage(a, "ramp.tif")
image b = openimage("ramp.tif")
print(getname(b) + ": " + getwidth(b) + " x " + getheight(b) + ", " + getpixel(b, 39, 29) + ", " + getscale(b) + " " + getunitstring(b))

// MRC files hold volumes and stacks.
image3d v(8, 6, 4)
v = iplane
saveimage(v, "planes.mrc")
image3d w = openimage("planes.mrc")
print(w[1, 2, 3])
imagestack s = openimage("planes.mrc", 1)
print(s[1, 2, 3])
saveimage(a, "ramp.mrc")
image c = openimage("ramp.mrc")
print(getname(c) + ": " + getwidth(c) + " x " + getheight(c) + ", " + getscale(c) + " " + getunitstring(c))

// Numbers without a header need a size and a type.
exportimage(a, "ramp.bin")
b = openimage("ramp.bin", 40, 30)
print(getpixel(b, 39, 29))
exportimage(a, "swapped.bin", 8, 1)
b = openimage("swapped.bin", 40, 10, 8, 20*40*8, 1)
print(getpixel(b, 39, 9))

// Members follow the name too.
a.save("member.tif")
b = openimage("member.tif")
print(getpixel(b, 39, 29))
s.saveasimageseries("run.raw")
b = openimage("run_004.raw", 8, 6)
print(getpixel(b, 0, 0))

// A series of files
for (int i = 1; i <= 3; i++)
{
	a = i
	saveimage(a, "series" + i + ".mrc", 7)
}
number total
for (int i = 1; i <= 3; i++)
{
	image one = openimage("series" + i + ".mrc")
	total += getpixel(one, 0, 0)
}
print(total)

// What fails can be caught.
try { b = openimage("missing.tif") } catch { print("no such file") }
try { saveimage(a, "/no such folder/a.tif") } catch { print("no such folder") }
try { s.save("/no such folder/s.mrc") } catch { print("nor for the stack") }
try { setdirectory("/no such folder") } catch { print("still here") }
print(pathextractbasename("series1.mrc"))
