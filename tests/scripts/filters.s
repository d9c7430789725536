// Transforms, filters and masks.

// A transform and back, of an image in Angstrom and of a part of one.
image a(256, 256)
a = 10 + cos(2*pi()*icol/16) + 100*(irow == 20)
a.setcalibration(0.5, 1)
image t = fft(a)
print(getcalibrationunit(t) + ", " + getcalibration(t) + ", " + t.iscomplex())
image back = ifft(t)
print(getcalibrationunit(back) + ", " + back.iscomplex() + ", " + (max(abs(back - a)) < 0.001))
// A mask that was drawn over the image has its unit, on whatever side of the transform it stands.
image mask = a > 10
image masked[4]
masked[0] = mask*t
masked[1] = t*mask
masked[2] = mask ? t : 0
masked[3] = mask < modulus(t)
for (int i = 0; i < 4; i++)
	print(getcalibrationunit(masked[i]) + ", " + getcalibration(masked[i]))
image3d box = mask, spectrum = a
spectrum.fft()
spectrum = box*spectrum
spectrum.ifft()
print(getcalibration(spectrum.getimage(0)))
spectrum.fft2()
print(getcalibration(spectrum.getimage(0)) + ", " + getcalibration(ifft(spectrum.getimage(0))))
print(getwidth(fft(a, 10, 20, 110, 220)) + " x " + getheight(fft(a, 10, 20, 110, 220)))
try { print(fft(a, 1)) }
catch { print("two arguments are wrong") }

// The cut-off is a part of the highest frequency, or reciprocal Angstrom.
image w(255, 255)
w = cos(2*pi()*((127*icol) % 255)/255)
image slow(255, 255)
slow = cos(2*pi()*5*icol/255)
w = w + slow
print(max(abs(lowpass(w, 0.2) - slow)) < 0.00001)
print(max(abs(highpass(w, 0.2) + slow - w)) < 0.00001)
print(round(1000*max(gaussianlowpassfilter(slow, 10/255))))
w.setcalibration(0.5, 1)
slow.setcalibration(0.5, 1)
print(max(abs(lowpass(w, 0.2) - slow)) < 0.00001)
print(round(1000*max(butterworthfilter(slow, 10/255, 1))))

// Members count pixels of the transform.
w.setcalibration(1, 0)
w.lowpassfilter(5)
print(max(abs(w - slow)) < 0.00001)
w.butterworth(5, 1)
print(round(1000*max(w)))
w.gaussianhighpassfilter(5)
print(round(1000*max(w)))

print(butterworthfilter(0.5, 2))
image b = butterworthfilter(256)
print(getcalibrationunit(b) + ", " + 1/getcalibration(b) + ", " + b[0, 0])

// In place and as copies
image spot(9, 9)
spot[4, 4] = 9
print(sum(smooth(spot)) + ", " + sum(spot))
laplacian(spot)
print(spot[4, 4] + ", " + spot[3, 3])
laplacian(spot + 1)
spot.invert()
print(spot[4, 4])
image camera(50, 40)
camera = 5 + icol
camera[4, 4] = 1e9
camera[2, 3] = -7
image good = removeccddefects(camera)
print(camera[2, 3] + ", " + good[2, 3] + ", " + good[4, 4])

// Masks
image ones(300, 200)
ones = 1
applycircularmask(ones)
print(ones[150, 0] + ", " + ones[150, 199] + ", " + ones[49, 100])
ones = 1
ones.mask(3)
print(ones[150 + 49, 100] + ", " + ones[150 + 50, 100] + ", " + ones[150, 0] + ", " + ones[50, 101])
ones = 1
applyannularmask(ones, 20, 40, 10, 1)
print(ones[150, 100] + ", " + ones[180, 100] + ", " + round(100*ones[195, 100]))

// Stacks filter all their images, and keep the mean.
imagestack stack
image wave(64, 64)
wave = 10 + cos(2*pi()*icol/16) + cos(2*pi()*icol/4)
stack.addimage(wave)
stack.addimage(2*wave)
stack.applyannularmask(0.2, 0.3)
image second = stack.getimage(1)
print(round(second[0, 0]) + ", " + round(second[2, 0]) + ", " + round(second[4, 0]))
stack.annularhighpassfilter(0.3, 0, 0)
second = stack.getimage(1)
print(round(second[0, 0]))
stack.scale(50)
print(getwidth(stack.getimage(0)))

// What a filter can't do it tells.
try { a = wienerfilter(a, -1) }
catch { print("no strength below 0") }
