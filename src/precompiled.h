#pragma once

// What nearly every file needs. Only headers that change with the compiler or
// the toolkit belong here.
#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include <QtGui>
#include <QtWidgets>
