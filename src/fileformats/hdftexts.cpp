/*
 * Turns what is known of an HDF5 file into plain text, in two styles. The description of one
 * object goes through DescribeHDFObject, which gives a data set its type, sizes and members and
 * then adds the attributes with their values. The listing of the whole file goes through
 * ListHDFFile, which passes over the objects twice and names the attributes without their values.
 * Both make a new HDFDataset from `contents.file` when they come to a data set, and both take the
 * words for its type from one table.
 */
#include "fileformats/hdftexts.h"

#include "fileformats/hdffile.h"

namespace {

/// Words for the types: in the list, as members of others, before the dimensions.
const struct TClassWords {
    H5T_class_t typeClass;
    const char *listed, *name, *described;
} kClasses[] = {
    {H5T_INTEGER, "INTEGER", "Integer", "%d bit Integers: "},
    {H5T_FLOAT, "FLOAT", "Float", "%d bit Floating point numbers: "},
    {H5T_STRING, "STRING", "String", "Strings: "},
    {H5T_BITFIELD, "BITFIELD", "Bitfield", "Bit Fields: "},
    {H5T_OPAQUE, "OPAQUE", "Opaque", "OPAQUE type: "},
    {H5T_COMPOUND, "COMPOUND", "Compound", "COMPOUND type: "},
    {H5T_REFERENCE, "REFERENCE", "Reference", "Data References: "},
    {H5T_ENUM, "ENUM", "Enum", "Enums: "},
    {H5T_VLEN, "VECTOR", "Vector", "Vectors "},
    {H5T_ARRAY, "ARRAY", "Array", "Arrays: "},
    {H5T_NO_CLASS, "UNKNOWN", "", "Unknown type "},
};

const TClassWords &WordsFor(H5T_class_t typeClass)
{
    // The row of H5T_NO_CLASS ends the search, so it has to stay the last one. A class without a
    // row of its own, such as H5T_TIME, gets the words of that row.
    const TClassWords *row = kClasses;
    while (row->typeClass != typeClass && row->typeClass != H5T_NO_CLASS)
        ++row;
    return *row;
}

QString Joined(const THDFSizes &sizes, const char *separator)
{
    QStringList texts;
    for (const hsize_t size : sizes)
        texts << QString::number(size);
    return texts.join(separator);
}

/// The value of a signed byte is often a letter.
QString SingleValue(const HDFAttribute &attribute)
{
    // The list must not be empty. DescribeHDFAttribute comes here only with exactly one value.
    const QString &value = attribute.values.front();
    const int letter = value.toInt();
    // Only codes from 33 to 126 become letters: 65 is shown as "A", while 32 and 127 stay numbers.
    // A text that is no number gives 0 from toInt() and stays as it is.
    const bool isLetter = attribute.type.typeClass == H5T_INTEGER && attribute.type.isSigned
                          && attribute.type.size == 1 && letter > ' ' && letter < 127;
    return isLetter ? QString(QChar(letter)) : value;
}

/// Of a list of lists, only what it is like.
QString Shape(const HDFAttribute &attribute)
{
    const THDFType &type = attribute.type;
    // The size of a type is in bytes, so that 4 reads as "32 bit".
    const QString kind = type.typeClass == H5T_INTEGER  ? QString("is %1 bit Integers").arg(8 * type.size)
                         : type.typeClass == H5T_FLOAT  ? QString("is %1 bit Floats").arg(8 * type.size)
                         : type.typeClass == H5T_STRING ? "has String type"
                                                        : "has Unknown type";
    return QString("\t Rank : %1 \n\t Dimension sizes : %2 \n\t Attribute data %3 \n")
        .arg(QString::number(attribute.dimensions.size()), Joined(attribute.dimensions, " "), kind);
}

QString DescribeDataset(const HDFFileContents &contents, const HDFFileObject &object)
{
    const HDFDataset data(contents.file, object.path);
    const QString words = WordsFor(data.type.typeClass).described;
    // Only the words for integers and floats hold a "%d"; for the others the replacement does
    // nothing. Integers of 2 bytes with the sizes 512 and 256 read "16 bit Integers: dimension:
    // 512 x 256".
    QString text = "    " + QString(words).replace("%d", QString::number(8 * data.type.size))
                   + "dimension: " + Joined(data.dimensions, " x ") + '\n';
    int number = 0;
    // The three texts go into one arg() call, because a chain of calls would also replace a "%3"
    // that is part of a member's name.
    for (const auto &[name, typeClass] : data.Members())
        text += QString("        Item %1: Name: \"%2\"   Type: %3\n")
                    .arg(QString::number(++number), name, WordsFor(typeClass).name);
    return text;
}

qint64 CountMembers(const HDFFileContents &contents, const HDFFileObject &group)
{
    // Compares the group path of each object with the path of this group, so that only direct
    // members count and what lies deeper counts for its own group.
    return std::count_if(contents.objects.begin(), contents.objects.end(), [&](const HDFFileObject &object) {
        return object.GroupPath() == group.path && object.kind != HDFFileObject::kLink
               && object.kind != HDFFileObject::kUnidentified;
    });
}

/// The sizes of a data set, and its type before or after them.
QString ListDataset(const HDFFileContents &contents, const HDFFileObject &object, bool isWalk)
{
    const HDFDataset data(contents.file, object.path);
    const TClassWords &words = WordsFor(data.type.typeClass);
    const bool isPadded = isWalk && words.typeClass != H5T_INTEGER && words.typeClass != H5T_NO_CLASS;
    const QString type = QString("Data set has %1 type %2\n").arg(words.listed, isPadded ? " " : "");
    QString text = isWalk ? '\t' + type : QString();
    // Data that isn't little endian gets no line about its order.
    if (data.type.isLittleEndian)
        text += isWalk ? "\tLittle endian order \n" : "\t\t\tLittle endian order \n";
    text += QString(isWalk ? "\t\t" : "\t\t\t") + QString("Data size is %1 \n").arg(data.type.size);
    text += QString("\t\trank %1\n").arg(data.dimensions.size());
    for (const hsize_t size : data.dimensions)
        text += QString("\t\t\tdimension %1\n").arg(size);
    return isWalk ? text : text + "\t\t" + type;
}

QString ListInWalk(const HDFFileContents &contents, const HDFFileObject &object)
{
    // Only data sets are looked into here; the other kinds need no more than the object itself. An
    // unidentified one falls to the default, where no name is given.
    switch (object.kind) {
    case HDFFileObject::kGroup: return "\n\nObject with name " + object.Name() + " is a group \n";
    case HDFFileObject::kDataset:
        return " Object with name " + object.Name() + " is a dataset \n" + ListDataset(contents, object, true);
    case HDFFileObject::kDatatype: return " Object with name " + object.Name() + " is a named datatype \n";
    case HDFFileObject::kLink: return "\n\nObject with name " + object.Name() + " is a link \n";
    default: return " Unable to identify an object\n ";
    }
}

QString ListWithAttributes(const HDFFileContents &contents, const HDFFileObject &object)
{
    QString text;
    if (object.kind == HDFFileObject::kGroup)
        text = "\tType: Group \n";
    else if (object.kind == HDFFileObject::kDataset)
        text = "\tType: Dataset \n" + ListDataset(contents, object, false);
    for (const QString &attribute : object.attributes)
        text += "\t\tAttribute : " + attribute + '\n';
    return text;
}

} // namespace

QString DescribeHDFAttribute(const HDFAttribute &attribute)
{
    QString text = '\t' + attribute.name + " = ";
    // The shape is tested before the type, so that a table of any type, even an unknown one, is
    // described by its sizes. Ranks 0 and 1 go on.
    if (attribute.dimensions.size() > 1)
        return text + Shape(attribute);
    const bool isKnown = attribute.type.IsNumber() || attribute.type.typeClass == H5T_STRING;
    if (!isKnown)
        return text + "\t\tAttribute data has unknown type \n";
    if (attribute.values.size() == 1)
        return text + SingleValue(attribute) + '\n';
    // An empty list adds nothing here, which leaves the name and " = " alone on the line.
    for (const QString &value : attribute.values)
        text += value + "  ";
    return text + '\n';
}

QString DescribeHDFObject(const HDFFileContents &contents, const HDFFileObject &object)
{
    QString text;
    if (object.kind == HDFFileObject::kGroup)
        text = QString("Group: %1\n    Group size = %2\n")
                   .arg(object.Name(), QString::number(CountMembers(contents, object)));
    else if (object.kind == HDFFileObject::kDataset)
        text = "Dataset: " + object.Name() + '\n' + DescribeDataset(contents, object);
    else
        return "Type:" + object.Name() + '\n';
    // Only groups and data sets come this far. Other kinds have returned with their name behind
    // "Type:" and without attributes.
    text += QString("    Number of attributes = %1\n").arg(object.attributes.size());
    for (const HDFAttribute &attribute : contents.Attributes(object))
        text += DescribeHDFAttribute(attribute);
    return text;
}

QString ListHDFFile(const HDFFileContents &contents)
{
    QString text;
    for (const HDFFileObject &object : contents.objects)
        text += ListInWalk(contents, object);
    text += "\n\n";
    // The second pass numbers the objects from 1 in the order of the first, links and unidentified
    // ones included, so that "Object 3" is the third one that the walk lists.
    int number = 0;
    for (const HDFFileObject &object : contents.objects)
        text += QString("\n\nObject %1\tName: %2\n").arg(QString::number(++number), object.Name())
                + ListWithAttributes(contents, object);
    return text;
}
