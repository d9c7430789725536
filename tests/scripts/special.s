// Special functions and random numbers.

print(besselj0(1) + ", " + besselj1(1) + ", " + besselj(2, 1))
print(besselj(2e9, 100) + ", " + round(besselj(200, 190)*1e4))
try { besselj(1e9, 1e9) } catch { print("an order too large") }
print(bessely0(1) + ", " + bessely1(1) + ", " + bessely(2, 1))
print(sphericalbesselj(0, 0) + ", " + sphericalbesselj(1, 2) + ", " + sphericalbessely(0, 2))
print(gamma(5) + ", " + loggamma(10) + ", " + erf(0.5) + ", " + erfc(0.5))
print(factorial(0) + ", " + factorial(5) + ", " + factorial(20))

// A radial image: 0 in the centre, 5 at the middle of the edges
image j = sphericalbesselj(0, 64, 0)
print(j[32, 32] + ", " + j[0, 32])

// Random numbers take the size and kind of what they are assigned to.
image noise(32, 32)
noise = random()
number inside = noise[3, 3] > 0 && noise[3, 3] < 1 && noise[3, 3] != noise[4, 3]
compleximage waves(8, 8)
waves = random(5)
inside += modulus(waves[3, 3]) > 0 && modulus(waves[3, 3]) < 7.1
image strip = complexrandom(16, 8)
print(inside + ", " + getwidth(strip))
number sum, squares
for (int i = 0; i < 10000; i++)
{
	number g = gaussianrandom(2)
	sum += g
	squares += g*g
}
// The deviation is 2/sqrt(log(2)).
print(abs(sum/10000) < 0.15) // six deviations of the mean
print(abs(sqrt(squares/10000)*sqrt(log(2)) - 2) < 0.1)
