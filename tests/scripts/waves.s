// Electron waves and microscopes, as scripts compute with them.

microscope m
print(m.wavelength() + ", " + m.focus() + ", " + m.cs() + ", " + m.divergence())
print(abs(m.aperture() - 49.236) < 0.001)
image ctf = m.ctf()
print(getwidth(ctf) + ": " + ctf[552, 512] + ", " + ctf[592, 512] + ", " + ctf[652, 512] + ", " + ctf[712, 512])

// A copy has values of its own.
microscope other = m
other.setvoltage(200)
other.setcs(1.2)
print(m.wavelength() + ", " + other.wavelength() + ", " + other.getcs())
other.setimagesize(100, 50)
other.setimagesampling(0.1, 0.4)
other.setbeamtilt(5, 120)
number tilt, angle, h, k
other.getbeamtilt(tilt, angle)
other.getopticaxishk(h, k)
print(tilt + ", " + angle + ": " + h + ", " + k)
m = other
print(m.voltage())

// A narrow wave spreads, and comes back.
compleximage wave(256, 256)
wave = exp(-iradius**2*0.04/8)
image before = modulus(wave)
shiftwavefocus(wave, 1000)
print(max(modulus(wave)))
wave.shiftwavefocus(-1000, 300, 0.2)
print(max(abs(modulus(wave) - before)) < 0.00001)
image plate(256, 256)
plate = 1000
wave.applyfocusplate(plate, 300, 0.2)
print(max(modulus(wave)))
print(max(modulus(applyfocusplate(wave, -1*plate))))

// The sampling of a calibrated wave counts: these are planes of 1 by 1 nm.
wave.setscale(0.02, 2)
image3d planes = propagateexitwave(wave, 100, 0, 30)
int nx, ny, nz
planes.getsize(nx, ny, nz)
print(nz)
planes = propagateswavemodulussquare(wave, 0, 100, 50)
planes.getsize(nx, ny, nz)
print(nz)

// A lens that leans to a side, in two ways.
microscope tilted
tilted.setimagesize(64)
tilted.set2foldastigmatism(300, 30)
tilted.setcoma(4000, 75)
tilted.setvibration(0.5, 0.2)
compleximage atom(64, 64)
atom = complex(1, 0) + complex(-0.3, 0.9)*exp(-((icol - 20)**2 + (irow - 40)**2)/3)
image linear = calculatelinearimage(atom, tilted)
compleximage transform = fft(atom)*tilted.lensfunction()
compleximage through = ifft(transform)
print(max(abs(modulus(through)**2 - linear)) < 0.00001)
image nonlinear = calculateimagefromwave(atom, tilted)
print(max(abs(nonlinear - linear)) > 0.0005)
print(max(abs(calculateimagefromwave(atom, tilted, 0.2, 0) - linear)))

calculatectf(linear, -600, 300, 0.2)
print(getwidth(linear) + ", " + modulus(linear[32, 32]))
image mask = phaseplate(64, 64)
print(phase(mask[32, 32]) + ", " + modulus(mask[47, 32]))

// Two images, by both methods.
image a(64, 48)
a = cos(icol**2*0.02 + irow*0.3) + cos(irow**2*0.03 - icol*0.2)
image b = a
b.shift(-5, -3)
print(modulus(calculateimageshift(a, b, 0) - complex(5, 3)) < 0.02)
print(modulus(calculateimageshift(a, b, 1, 1) - complex(5, 3)) < 0.02)
print(modulus(aligntwoimages(a, b, 1) - complex(5, 3)) < 0.02)
print(max(abs(a - b)) < 0.05)
