// Functions of numbers, complex numbers, images and volumes.

print(sqrt(2) + ", " + exp(1) + ", " + exp1(0) + ", " + pow(2, 10) + ", " + pow10(-2))
print(log(exp(2)) + ", " + log2(8) + ", " + log10(0.001) + ", " + log1(0))
print(sin(pi/6) + ", " + acos(0) + ", " + atan2(1, 0) + ", " + tanh(0.5))
print(round(-2.5) + ", " + trunc(-2.5) + ", " + int(2.5) + ", " + abs(-3) + ", " + sgn(0) + ", " + distance(3, 4))

complexnumber z = complex(0, 10)
print(log10(z))
print(sqrt(complex(-4, 0)))
print(square(complex(3, 4)))
print(modulus(complex(3, 4)) + ", " + phase(z) + ", " + intensity(complex(3, 4)) + ", " + modulus(-3) + ", " + phase(-3))
print(complexmodulussq(complex(3, 4)))
print(conjugate(complex(3, 4)))
print(cis(0))

// Every pixel at once; the argument stays as it is.
image a(4, 4)
a = icol - 3
image b = abs(a)
print(b[0, 0] + ", " + a[0, 0])
b = log(a)
print(b[0, 0] + ", " + b[3, 0])
b = clip(a, -2, -1)
print(b[0, 0] + ", " + b[3, 0])
b = floor(a, -1) + ceiling(a, -2)
print(b[0, 0] + ", " + b[3, 0])
b = atan2(a*0 + 1, 0)
print(b[2, 2])
b = negate(a)
print(b[0, 0])

// An image of two parts, and its parts
image wave = complex(a, 4)
print(wave[0, 0])
b = modulus(wave)
print(b[0, 0])
b = imaginary(wave) + real(wave)
print(b[0, 0])
b = phase(cis(a/2))
print(b[0, 0])
b = real(sin(complex(a, 0)) - sin(a))
print(b[1, 1])

image3d v(3, 3, 3)
v = iplane
v = sqrt(v)*2
print(v[0, 0, 2])
v = intensity(complex(v, 1))
print(v[0, 0, 1])
