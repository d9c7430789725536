// Diffraction patterns count in mrad, which has no code: what is made of them does too.

void tell(string name, image r)
{
	print(name + ": " + getscale(r) + " " + getunitstring(r))
}

main() {
	image pattern(64, 64)
	pattern = exp(0 - (sq(icol - 32) + sq(irow - 32))/50)
	setcalibration(pattern, 0.4, "mrad")
	tell("radial average", radialaverage(pattern))
	tell("sums of rows", horizontalprojection(pattern))
	tell("correlation", crosscorrelate(pattern, pattern))
	tell("matches", findpattern(pattern, extract(pattern, 32, 32, 16, 16)))
	tell("binned", binimage(pattern, 2))

	image3d v(64, 64, 2); v.setimage(pattern, 0); v.setimage(pattern, 1)
	tell("volume", v.getimage(1))
	v.fft(); tell("its transform", v.getimage(1))
	v.ifft(); tell("and back", v.getimage(1))

	// Cut-offs are in 1/mrad.
	image other = pattern; setunitstring(other, "nm")
	print(max(abs(gaussianlowpassfilter(pattern, 0.2) - gaussianlowpassfilter(other, 0.2))))
	pattern.lowpassfilter(0.2); other.lowpassfilter(0.2)
	print(max(abs(pattern - other)))
}
