// Images on screen: every function takes the variable or the image of the front window.

image a("radius", 200, 100)
a = iradius
show(a)
print(doesimageexist("Radius"))
print(getname(getfrontimage()))

// The image in the window and that of the variable are the same.
a[3, 2] = 500
updateimage(a)
image shown := getnamedimage("radius")
print(shown[3, 2])
setname(shown, "distance 0.5 nm")
print(getname(getnamedimage("distance 0")))
setname(shown, "distance")
print(getname(a))

// Zoom, place, selection
number x, y, top, left, bottom, right
setzoom(a, 2)
print(getzoom(a))
setwindowposition(a, 30, 20)
getwindowposition(a, x, y)
print(x + ", " + y)
getwindowsize(a, x, y)
print(x)
setwindowsize(a, 300, 250)
getwindowsize(a, x, y)
print(x + " x " + y)
print(getselection(a, top, left, bottom, right) + ": " + top + ", " + left + ", " + bottom + ", " + right)
setselection(a, 10, 20, 30, 1000)
print(getselection(a, top, left, bottom, right) + ": " + top + ", " + left + ", " + bottom + ", " + right)

// Members measure what the frame encloses, of a transform as it is shown.
image f(16, 16, 1)
f.fft()
f.modulus()
f.show()
setselection(f, 8, 8, 9, 9)
print(f.mean() + ", " + f.sigma())
delete(f)

setlimits(a, 0, 50)
setpalette(a, 2)
displayonlogscale(a, 1)
setdisplaytype(a, 2)

// A result gets a window of its own, which keeps it.
show(a*2)
image double = getfrontimage()
print(double[3, 2])

// Closing a window leaves other names of the image alone.
delete(a)
print(doesimageexist("distance") + ", " + shown[3, 2])
image3d v(8, 8, 8)
show(v)
delete(v)
imagestack s
s.addimage(shown)
show(s)
image top = getfrontimage()
print(getwidth(top))
image hidden(8, 8)
closeimage(hidden)
hidden.update()
print(getwidth(hidden))
