// Statistics of an image that holds the distance from its centre.

void Measure(image &source, number &mean, number &rms, number &maximum)
{
	number total, squares
	maximum = source[0, 0]
	for (int y = 0; y < 256; y++)
	{
		// Sums of rows keep more digits than one long sum.
		number row, rowOfSquares
		for (int x = 0; x < 256; x++)
		{
			number value = source[x, y]
			row += value
			rowOfSquares += value**2
			if (value > maximum) maximum = value
		}
		total += row
		squares += rowOfSquares
	}
	mean = total/65536
	rms = (squares/65536)**0.5
}

main()
{
	number mean, rms, maximum
	image r(256, 256)
	r = iradius
	Measure(r, mean, rms, maximum)
	print("mean " + mean + ", rms " + rms + ", maximum " + maximum)

	image disc = r < 64
	Measure(disc, mean, rms, maximum)
	print("pixels within 64: " + mean*65536)
}
