// What comes back from transforms that were taken apart and put together.

void check(string what, image transform, image expected)
{
	image back = ifft(transform)
	print(what + ": " + (back.iscomplex() ? "complex, " : "real, ") + (max(norm(back - expected)) < 1e-9))
}

// Values without any symmetry, of a square or a width and a height that are odd.
void compare(number width, number height)
{
	image a(width, height), b(width, height)
	a = (icol*icol*37 + irow*irow*57 + icol*irow*91) % 101/101 - 0.4
	b = (icol*icol*17 + irow*irow*7 + icol*irow*31) % 61/61 - 0.3
	complexnumber i(0, 1)
	image wave = a*exp(i*b), f = fft(a), g = fft(b), h = fft(wave), all = iradius > -1

	// Of real images
	check("difference", 2*f - g, 2*a - b)
	check("behind a mask", all*(f + g*all), a + b)
	check("chosen", all ? f : g, a)
	check("modulus and phase", modulus(f)*exp(i*phase(f)), a)
	check("real and imaginary part", real(f) + i*imaginary(f), a)
	image sum(width, height)
	sum += f
	sum += g
	check("sum", sum/2, (a + b)/2)

	// Of waves, and of what isn't real
	check("with a wave", f - h, a - wave)
	check("chosen from a wave", all ? h : f, wave)
	check("modulus and phase of a wave", modulus(h)*exp(i*phase(h)), wave)
	check("times i", i*f, i*a)
	check("times 1 + i", f*complex(1, 1), complex(a, a))
	check("modulus times i", i*modulus(f), i*ifft(modulus(f)))
	check("imaginary part", imaginary(f), ifft(f - real(f))/i)
}

main()
{
	compare(16, 16)
	compare(15, 9)

	// Parts of what has become real are those of complex numbers.
	image a(8, 8)
	a = icol - 4
	image back = ifft(fft(a) - fft(2*a))
	print(min(real(back)) + ", " + min(modulus(back)) + ", " + max(phase(back)) + ", " + max(imaginary(back)))
	back.modulus()
	print(max(back))

	// Phases that belong to two moduli, in real and in reciprocal space. It begins without any.
	image modulus(16, 16), wave(16, 16)
	modulus = 1 + (icol*icol*37 + irow*irow*57 + icol*irow*91) % 101/101
	wave = modulus*exp(complex(0, 1)*sin(2*pi*(icol + 2*irow)/16))
	image measured = modulus(fft(wave))
	wave = modulus
	for (int i = 0; i <= 40; i++)
	{
		image f = fft(wave)
		if (i % 20 == 0)
			print(i + ": " + sqrt(mean(sq(modulus(f) - measured))))
		wave = ifft(measured*exp(complex(0, 1)*phase(f)))
		wave = modulus*exp(complex(0, 1)*phase(wave))
	}
}
