#pragma once

#include <QString>

struct HDFAttribute;
struct HDFFileContents;
struct HDFFileObject;

/// What a group, data set or type is, with all its attributes.
QString DescribeHDFObject(const HDFFileContents &contents, const HDFFileObject &object);
QString DescribeHDFAttribute(const HDFAttribute &attribute);

/// Every object of the file for the log: first as a tree walk finds them, then numbered.
QString ListHDFFile(const HDFFileContents &contents);
