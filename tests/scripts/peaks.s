// Peaks found, fitted and averaged.

image a(96, 96)
number x = 48.3, y = 47.6
a = 100 + 50*exp(-sqrt((icol - x)**2 + (irow - y)**2)/6)
fitexponential(a, 48, 48, 2)
a = 200 - 0.3*(icol - x)**2 - 0.2*(irow - y)**2
fitparabola(a, 48, 48, 2)
a = 200 - 3*sqrt((icol - x)**2 + (irow - y)**2/0.64)
fitcone(a, 48, 48, 2)
a = 100 + 40*cos(0.25*(icol - x))*cos(0.2*(irow - y))
fitcosine(a, 48, 48, 2)

// A ring, shown with its dip marked
a = 100 - 0.3*(icol - x)**2 - 0.24*(irow - y)**2 - 40*exp(-((icol - x)**2 + (irow - y)**2)/36)
a.show()
findminima(a, 61, 0, 0, 10)
fitdonuts(a, 2)
try {
findmaxima(a, 1000)
}
catch {
print("no peaks, and the old one stays:")
}
print(getheight(getpeaklist(a)))

// An image without peaks doesn't end a series
image none(8, 8)
none.show()
try {
fitgaussians(none)
}
catch {
print("none to fit")
}

// Six peaks, as a table and as markers
image b(140, 100)
for (int n = 0; n < 3; n++) {
for (int m = 0; m < 2; m++) {
b = b + exp(-((icol - 30.3 - 31.7*n - 2.6*m)**2 + (irow - 28.6 - 1.9*n - 33.1*m)**2)/2.25)
}
}
image table = findmaxima(b, 0.3, 8, 3, 10)
print(getwidth(table) + " x " + getheight(table))
b.show()
table = findmaxima(b, 0.3, 8, 3, 10)
print(getwidth(table) + " x " + getheight(table))
fitgaussians(b)
image peaks = getpeaklist(b)
print(getheight(peaks))
image average = findaveragepeak(b, 9)
print(getwidth(average) + ": " + round(100*average[3, 4]) + " " + round(100*average[4, 4]))

// Two Gaussians at a time
image c(100, 100)
c = 20 + 60*exp(-((icol - 50.2)**2 + (irow - 50.4)**2)/9) + 45*exp(-((icol - 58.1)**2 + (irow - 50.9)**2)/9)
c.show()
findmaxima(c, 50)
fitdoublepeaks(c, 1)
print(getheight(getpeaklist(c)))

// Back to an image
image fits(8, 1)
fits[2, 0] = 20
fits[3, 0] = 10
fits[4, 0] = 5
fits[5, 0] = 2
fits[6, 0] = 1
image drawn = fittedpeaks(c, fits)
print(drawn[20, 10] + ", " + drawn[40, 40])

// The marker of a line stands on its curve
image spectrum(60, 1)
spectrum = 10 + 40*exp(-((icol - 30.3)**2)/8)
show(spectrum)
fitgaussian(spectrum, 30, 0)
image line = getpeaklist(spectrum)
print(round(10*line[0, 0]) + ", " + round(line[2, 0]))
closeimage(spectrum)

// A plane under everything
image d(64, 64)
d = 10 + 0.5*icol - 0.25*irow
number constant
image plane = fitramp(d, constant)
print(round(1000*constant) + ", " + round(1000*plane[10, 4]))
image under = removebackground(d)
print(max(abs(d)) < 0.001)
print(round(1000*under[10, 4]))

// Circles through complex values
compleximage z(20, 2)
z = complex(3 + 2*cos(0.3*icol), -1 + 2*sin(0.3*icol))
number x0, y0, r0
print(fitcircle(z, x0, y0, r0) < 0.001)
print(round(1000*x0) + ", " + round(1000*y0) + ", " + round(1000*r0))
fitcircles(z)
image circles
fitcircles(z, circles)
print(getwidth(circles) + " x " + getheight(circles))

// Volumes
image3d v(9, 9, 9)
v = 100*exp(-((icol - 4.3)**2 + (irow - 3.6)**2 + (iplane - 4.2)**2)/4)
image found = findmaxima(v, 30)
print(getwidth(found) + " x " + getheight(found))
print(round(found[0, 0]) + ", " + round(found[1, 0]) + ", " + round(found[2, 0]))
image motif = getpeakmotif(v, 3)
thresholdpeakswithmotif(v, motif)
print(getwidth(motif))
