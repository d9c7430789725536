// Graphs are known by their name, and changed through their image.

image x(5, 1), y(5, 2)
x = icol*0.5
y = icol + 10*irow
graph(x, y, "nm", "Counts", "Steps")
print(doesimageexist("steps"))
compleximage g := getnamedimage("steps")
print(getwidth(g) + " x " + getheight(g))

image more(7, 1)
more = icol*icol
addgraphtograph(g, more)
print(getwidth(g) + " x " + getheight(g))
compleximage joined := getnamedimage("steps")
print(getheight(joined))

image colors(3, 3), circles(3, 2, 1), narrow(2, 2)
colors = 0.5
setgraphcolors(g, colors)
addcirclestograph(g, circles, colors)
addcircletograph(g, 1, 2, 3)
try { addcirclestograph(g, narrow) } catch { print("Three columns are needed") }
try { addcircletograph(x, 1, 2, 3) } catch { print("It needs a window") }

// Values of a curve of another length are rows of the image, which is 0 beyond its end.
image counts("counts", 5, 1)
counts = 8
show(counts)
addgraphtograph(counts, more)
counts = counts/2
print(getwidth(counts) + " x " + getheight(counts) + ", " + max(counts) + ", " + counts[6, 0])

// A shown line changes with its image, and its transform opens as a graph.
image line("line", 8, 1)
line = 1
show(line)
line = 2
updateimage(line)
line.fft()
print(doesimageexist("Fourier Transform of line"))
closeimage(line)
print(doesimageexist("line"))
