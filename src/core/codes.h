#pragma once

#include <cstdint>

/// Four characters in 32 bits, the first in the highest byte. They name kinds
/// of objects and windows, messages, commands and file types.
using TCode = std::uint32_t;

/// The code of four characters: Code("latt").
consteval TCode Code(const char (&text)[5])
{
    return TCode(std::uint8_t(text[0])) << 24 | TCode(std::uint8_t(text[1])) << 16
           | TCode(std::uint8_t(text[2])) << 8 | TCode(std::uint8_t(text[3]));
}

/// Numbers of the tools in the tool palette.
enum TTool {
    kPointerTool = 0,
    kZoomTool = 1,
    kRectangleSelectionTool = 2,
    kPolygonSelectionTool = 4,
    kRulerTool = 5,
    kOvalSelectionTool = 11,
    kLatticeTool = 18,
    kHandTool = 19,
    kSpotMaskTool = 20,
    kLatticeMaskTool = 21,
    kAnnularMaskTool = 22,
    kWedgeMaskTool = 23,
    kLineMaskTool = 24,
    kLineTool = 25,
    kLineTraceTool = 26,
};

/// What a drag does to an object. Masks count their parts in a way of their own.
enum TDragMode {
    kNone = 0,
    kMove = 1,
    kTopLeft = 2,
    kTop = 3,
    kTopRight = 4,
    kRight = 5,
    kBottomRight = 6,
    kBottom = 7,
    kBottomLeft = 8,
    kLeft = 9,
    kStartPoint = 10,
    kEndPoint = 11,
};
