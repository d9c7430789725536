// Volumes turned, resampled, filtered and filled as a whole; a stack whose images are
// laid onto each other.
number w, h, d, x, y, z

image3d v(31, 20, 9)
v = icol + 100*irow + 10000*iplane
v.rotatez(90); v.getsize(w, h, d)
print("turned " + w + " " + h + " " + d + ": " + v.getvoxel(4, 7, 3))
v.rotatex(450); v.rotatey(-180); v.getsize(w, h, d)
print("turned on " + w + " " + h + " " + d)

image3d waves(32, 32, 32)
waves = 5 + cos(2*Pi*2*icol/32) + cos(2*Pi*8*iplane/32)
image3d low = waves, high = waves
low.lowpassfilter(0.1); high.fft(); high.highpassfilter(0.1); high.ifft()
print("low " + round(1000*low.getvoxel(0, 3, 4)) + ", high " + round(1000*high.getvoxel(5, 3, 4)))
low.wilsonfilter(0.1); low.fft2(); print(low.iscomplex()); low.ifft2(); print(low.iscomplex())

low.repeat(2, 1); setsampling(low, 2); low.getsize(w, h, d); low.getcalibration(x, y, z)
print("resampled " + w + " " + h + " " + d + ", " + x + " " + z)
low.adjustangle(); low.adjustsampling(1); low.getsize(w, h, d); print(d)

image plane(8, 8); plane = 1 + icol + 10*irow
image3d body(8, 8, 8); body.beginfill()
body.fillfromprojection(plane, 0); body.fillfromprojection(plane, 0, 45); body.endfill()
print("filled " + body.getvoxel(0, 1, 4) + " " + body.getvoxel(7, 7, 4))

image spot(64, 64), moved(64, 64)
spot = exp(0 - (sq(icol - 30) + sq(irow - 33))/4); moved = exp(0 - (sq(icol - 34) + sq(irow - 31))/4)
imagestack s; s.addimage(spot); s.addimage(moved); s.align(1)
moved = s.getimage(1); moved.max(x, y); print("aligned " + x + " " + y)
try { body.rotatex(0/0) } catch print("refused")

// Transformed sections keep the units of images, also in a file. A single one is a transform.
plane.setscale(0.5, 1); imagestack planes; planes.addimage(plane); planes.addimage(plane); planes.save("planes.mrc")
image3d sections = openimage("planes.mrc"); sections.fft2(); sections.save("sections.mrc")
sections = openimage("sections.mrc"); image section = sections.getimage(1); print("transform " + getscale(section))
section.ifft(); print("image " + getscale(section)); sections.ifft2(); section = sections.getimage(1); print("sections " + getscale(section))

// Sections bring their scale, and voxels without one stay cubes. A formula has none, and another unit moves nothing.
image3d cubes(8, 8, 3); plane.setscale(2, 1)
for (int k = 0; k < 3; k++) cubes.setimage(plane, k)
image formula(8, 8); cubes.setimage(formula, 1)
cubes.getcalibration(x, y, z); print("cubes " + x + " " + y + " " + z)
plane.setscale(0.1, 2); cubes.setimage(plane, 1); cubes.getcalibration(x, y, z); print("and in nm " + x + " " + z)
imagestack pile; pile.addimage(plane); pile.addimage(plane)
cubes = pile; cubes.getcalibration(x, y, z); print("from a stack " + x + " " + z)
