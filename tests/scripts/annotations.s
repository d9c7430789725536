// What is drawn over an image: numbers, places and what doesn't fit.

image a("marked", 100, 50)
show(a)
fillcircle(a, 20, 20, 5)
print(createlineannotation(a, 80, 10, 90, 20) + ", " + createboxannotation(a, 0, 0, 50, 100) + ", " + createcircleannotation(a, 50, 25, 10))
createcircleannotation(a, 90, 25, 10)
createboxannotation(a, 0, 0, 51, 100)
print(countannotations(a) + ": " + getnthannotationid(a, 1) + ", " + getnthannotationid(a, 3) + ", " + getnthannotationid(a, 4))
print(annotationtype(a, 2) - annotationtype(a, 3))
print(annotationtype(a, 9))

// A number comes back, and the newest holder answers.
deleteannotation(a, 2)
number again = createarrowannotation(a, 10, 10, 40, 30, 1)
selectannotation(a, again)
print(again + ": " + isannotationselected(a, 4) + validannotation(a, 2) + validannotation(a, 3))
deselectannotation(a, 4)
print(isannotationselected(a, 4))

number top, left, bottom, right
setannotationrect(a, 3, 5, 10, 15, 60)
offsetannotation(a, 3, 2, 1)
getannotationrect(a, 3, top, left, bottom, right)
print(top + ", " + left + ", " + bottom + ", " + right)
setannotationrect(a, 4, 5, 10, 30, 60)
getannotationrect(a, 4, top, left, bottom, right)
print(top + ", " + left + ", " + bottom + ", " + right)
moveannotation(a, 3, 1, 2, 3, 4)
moveannotation(a, 99, 1, 2, 3, 4)
getannotationrect(a, 3, top, left, bottom, right)
print(top + ", " + left + ", " + bottom + ", " + right)

// Without a window there is nothing to draw on.
image hidden(20, 20)
createovalannotation(hidden, 1, 1, 5, 5)
print(countannotations(hidden))
try { createlineannotation(a, 1, 2) } catch { print("Four numbers are needed") }
fillrect(a, 1, 2, 3, 4)
try { framerect(a, 1, 2) } catch { print("Also where nothing is drawn") }

image u(100, 50), v(100, 50)
u = 1
vectormap(u, v, 20)
print(doesimageexist("VectorMap"))
createlineannotation(a, 10, 80, 20, 90)
print("A line beyond the image has ended the run")
