// Peaks are rows of x, y and value. Scripts put them over images, thin them and get them back.

image a("field", 40, 30)
a = icol
image rows(3, 3)
rows = icol*10 + irow*5
print(haspeaklist(a))
addpeaklist(a, rows)
show(a)
print(haspeaklist(a))
setpeaklist(a, rows)
image found = getpeaklist(a)
print(getpixel(found, 0, 0) + " " + getpixel(found, 1, 0) + " " + getpixel(found, 2, 2))

// The first of two close peaks stays.
image near(3, 2)
near = irow*2
addpeaklist(a, near)
removeclosepeaks(a)
print(getheight(getpeaklist(a)))
mergepeaklists(a)
print(getheight(getpeaklist(a)))

savepeaks(a, "peaks.txt")
image read = readpeaklist("peaks.txt")
print(getheight(read) + " rows of " + getwidth(read))
try { savepeaks(a, "peaks.txt", 4) } catch { print("No such type") }
image narrow(2, 2)
try { setpeaklist(a, narrow) } catch { print("Three columns are needed") }

// A table shows what its image holds.
image numbers("numbers", 3, 2)
numbers = icol + 10*irow
createtablefromimage(numbers)
image t := getfronttable()
settableentry(t, 3, 2, 7.5)
print(gettableentry(t, 3, 2) + " " + gettableentry(t, 1, 2))
try { gettableentry(t, 0, 1) } catch { print("Columns count from 1") }
deletetable(t)
try { t := getfronttable() } catch { print("No table is left") }
show(numbers)
setdisplaytype(numbers, 5)
numbers = 2*numbers
settableentry(numbers, 1, 1, 4)
image front := getfronttable()
print(getpixel(front, 0, 0) + " " + getpixel(front, 2, 1))
setdisplaytype(numbers, 1)
try { gettableentry(numbers, 1, 1) } catch { print("It is a picture again") }
