// Members of every kind of value.
void main() {
    image a(4,3);
    a = icol + 10*irow;
    number x, y;
    int width, height;
    a.getsize(width, height);
    width /= 3;
    print("whole numbers stay whole " + width);
    print("size " + a.getwidth() + " x " + a.getheight() + ", mean " + a.mean());
    print("maximum " + a.max(x,y) + " at " + x + ", " + y);
    a.setpixel(1,1,99);
    print("pixel " + a.getpixel(1,1) + ", between two " + a.getpixel(0.5,0) + ", before the first " + a.getpixel(-0.4,1));
    print("new maximum " + a.max());

    image line(8,1);
    image f = a;
    f.fft();
    print("transform complex " + f.iscomplex() + ", source " + a.iscomplex());
    f.ifft();
    print("and back " + f.getpixel(1,1));
    a.ac();
    print("zero lag " + a.getpixel(2,1));

    image3d v(4,4,2);
    v = 1;
    v.setvoxel(1,2,1,7);
    print("neighbours stay " + v[2,2,1] + v[1,3,1] + v[2,3,1]);
    image section = v.getimage(1);
    v.setimage(line, 0);
    compleximage wave(4,4);
    v.setimage(wave, 0);
    v.setimage(section, 0);
    print("copied voxel " + v.getvoxel(1,2,0));
    print("voxel " + v.getvoxel(1,2,1) + ", section " + section.max());

    matrix m(2,2);
    m.set(0,1,5);
    m.transpose();
    print("element " + m.at(1,0));

    imagestack s;
    s.addimage(section);
    s.addimage(section*2);
    section = s.getimage(1);
    section[1,2] = 3;
    s.setimage(section, 0);
    section.repeat(2,1);
    s.updateimage(section, 1);
    section = s.getimage(1);
    print("another size " + section.width());
    s.deleteimage(1);
    print("images " + s.getnumberofimages() + ", pixel " + s[1,2,0]);

    try {
        line.polar();
    } catch {
        print("no polar map of a line");
    }
}
