// What is done to a series of files: filtered and measured, aligned and averaged, and
// shown with one contrast. The examples of docs/scripts.md do the same.

image a(96, 64)
for (int i = 1; i <= 4; i++)
{
	number x = 40 + 3*i, y = 40 - 2*i
	a = 100 + 50*exp(0 - ((icol - x)**2 + (irow - y)**2)/20)
	saveimage(a, "sample" + i + ".tif")
}

for (int i = 1; i <= 4; i++)
{
	image a = openimage("sample" + i + ".tif")
	a.fft()
	a = a*(iradius < iwidth/8)
	a.ifft()
	saveimage(a, "filtered" + i + ".tif")
	number x, y, top = a.max(x, y)
	print(getname(a) + ": " + round(a.mean()) + ", " + round(top) + " at " + x + ", " + y)
}

image first = openimage("sample1.tif")
image sum = first
number x, y
for (int i = 2; i <= 4; i++)
{
	image a = openimage("sample" + i + ".tif")
	image c = crosscorrelation(first, a)
	c.max(x, y)
	a.shift(x - a.width()/2, a.height()/2 - y)
	sum += a
}
sum = sum/4 - first
print("left after the alignment: " + round(max(sum.max(), 0 - sum.min())*1000))

for (int i = 1; i <= 4; i++)
{
	image a = openimage("sample" + i + ".tif")
	a.setlimits(100, 200)
	saveimage(a, "picture" + i + ".tif", 3)
	a = openimage("picture" + i + ".tif")
	print(getname(a) + ": " + a.min() + " to " + a.max())
}
