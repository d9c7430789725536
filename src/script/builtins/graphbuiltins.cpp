/*
 * Opens graph windows for scripts and adds circles, curves and colours to graphs that are already
 * shown. The functions for an existing graph check the number of arguments, go from the image of
 * the first argument to its window through GraphOf, and draw nothing when that variable is empty.
 * Tables of circles and colours pass through TableOf, which checks their shape before a value is
 * read. Graph goes another way and creates a window from one image or from two. The table near the
 * end ties the script names to these functions, and GraphBuiltins hands it out.
 */
#include "core/pictureorder.h"
#include "displayobjects/oval.h"
#include "graphs/graphwindow.h"
#include "script/builtins/builtin.h"

// Graphs that scripts open, and what they add to them. A script knows a graph by its image.

namespace {

// Stands in when a script gives no colour, and for circles beyond the last row of a colour table.
constexpr FRGBColor kRed{1, 0, 0, 1};

/// The graph window of the first argument; none for a variable without an image.
TGraphWindow *GraphOf(TScriptArguments &arguments, const char *noImage)
{
    const TScriptVariable &graph = arguments.InPlace(0);
    if (!graph.IsImage())
        throw TScriptException{noImage};
    const TImage *const image = graph.Image();
    // An empty variable is no error here, so callers must test for null before they draw.
    if (!image)
        return nullptr;
    // Has to come before the cast: a null widget would also cast to null and be reported as
    // another kind of window.
    if (!image->widget)
        throw TScriptException{"The specified image/graph is not yet displayed. It must have a window"};
    auto *const window = dynamic_cast<TGraphWindow *>(image->widget);
    if (!window)
        throw TScriptException{"The specified image/graph is not a graph window"};
    return window;
}

/// A table with three columns; each row is a circle or a colour.
const TArray &TableOf(TScriptArguments &arguments, int i, const char *noImage)
{
    // A value of another type and an empty image variable both end as null, so one message covers
    // them and complex images.
    const TImage *const table = arguments[i].IsImage() ? arguments[i].Image() : nullptr;
    if (!table || table->isComplex)
        throw TScriptException{noImage};
    // Wider tables pass, and the number of rows is left to the caller.
    if (table->width < 3)
        throw TScriptException{arguments.WithName(i, "The table %s needs three columns")};
    // A reference into the image of the argument, not a copy: it holds only as long as that image
    // does.
    return table->array;
}

void AddCircleToGraph(TScriptArguments &arguments)
{
    arguments.Expect(4, 7, "Wrong number of arguments to AddCircleToGraph(Image img, number x, number y, number rad)");
    TGraphWindow *const graph = GraphOf(arguments, "First argument to AddCircleToGraph is not an image");
    if (!graph)
        return;
    // The colour counts only as a full triple, so with five or six arguments the circle is red as
    // well.
    const FRGBColor color = arguments.Count() == 7
                                ? FRGBColor{arguments.Number(4), arguments.Number(5), arguments.Number(6), 1}
                                : kRed;
    graph->AddDisplayObject(
        new TGraphicsCircle(arguments.Number(1), arguments.Number(2), arguments.Number(3), color, graph));
}

void AddCirclesToGraph(TScriptArguments &arguments)
{
    arguments.Expect(2, 3, "Wrong number of arguments to AddCirclesToGraph(Image img, image circles [, image colors])");
    TGraphWindow *const graph = GraphOf(arguments, "First argument to AddCirclesToGraph is not an image");
    // The tables are checked before an empty graph is let pass, so a wrong table throws even when
    // there is nothing to draw on.
    const TArray &circles = TableOf(arguments, 1, "Second argument to AddCirclesToGraph is not an image");
    const TArray *const colors =
        arguments.Count() > 2 ? &TableOf(arguments, 2, "Third argument to AddCirclesToGraph is not an image") : nullptr;
    if (!graph)
        return;
    for (int i = 0; i < circles.height; ++i) {
        // The colour table may be shorter than the circle table. With 5 circles and 2 colours,
        // rows 0 and 1 take their own colour and rows 2 to 4 are red.
        const bool hasColor = colors && i < colors->height;
        const FRGBColor color =
            hasColor ? FRGBColor{colors->ValueAt(0, i), colors->ValueAt(1, i), colors->ValueAt(2, i), 1} : kRed;
        graph->AddDisplayObject(
            new TGraphicsCircle(circles.ValueAt(0, i), circles.ValueAt(1, i), circles.ValueAt(2, i), color, graph));
    }
}

/// The graph has another image then, and so has the variable.
void AddGraphToGraph(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to AddGraphToGraph(Image existingGraphWindow, image graphToAdd)");
    TGraphWindow *const graph = GraphOf(
        arguments, "First argument to AddGraphToGraph is not associated with an image in a graphwindow");
    // An empty image throws here, while an empty graph variable is passed over.
    if (!arguments[1].IsImage() || !arguments[1].Image())
        throw TScriptException{"Second argument to AddGraphToGraph is not an image"};
    // Later calls find the window through the image in the variable, so the variable must follow
    // the plot to its new image. When Paste returns false it keeps the one it has.
    if (graph && graph->plot.Paste(*arguments[1].Image()))
        arguments.InPlace(0) = TRef<TImage>(graph->ShownImage());
}

void SetGraphColors(TScriptArguments &arguments)
{
    arguments.Expect(2, 3, "Wrong number of arguments to SetGraphColors(image graphwindow, image colors)");
    TGraphWindow *const graph = GraphOf(arguments, "First argument to SetGraphColors is not an image");
    const TArray &colors = TableOf(arguments, 1, "Second argument to SetGraphColors is not an image");
    if (graph)
        graph->plot.SetColors(colors);
}

/// One image against another, or the imaginary against the real parts of one.
void Graph(TScriptArguments &arguments)
{
    arguments.Expect(1, 5,
                     "Wrong number of arguments to GraphXY(Image,Image [,string xunit] [,string xunit] [,string "
                     "windowname])");
    const TImage &first = arguments.Image(0, "First argument to GraphXY is not an image");
    if (arguments.Count() == 1) {
        // y is copied while x still has both parts; a pixel of 3+4i then gives 3 in x and 4 in y.
        TArray x = Picture(first.array), y = x;
        x.ToRealPart();
        y.ToImaginary(false);
        // x is a local passed by address, so the pointer is valid only until this function
        // returns.
        new TGraphWindow(first.name.isEmpty() ? "untitled" : first.name, &x, y);
        return;
    }
    const TImage &second = arguments.Image(1, "Second argument to GraphXY is not an image");
    // A complex first image is reduced to its real part further down, but the second has to be
    // real already.
    if (second.isComplex)
        ScriptError("Second argument to GraphXY is not an image");
    // Only the widths must agree; the heights are not compared.
    if (first.width != second.width)
        throw TScriptException{"Images have different width"};
    const auto text = [&arguments](int i, const QString &otherwise) {
        return i < arguments.Count() ? arguments.Text(i) : otherwise;
    };
    TArray x = Picture(first.array);
    x.ToRealPart();
    // The name comes from argument 4 and the units from 2 and 3, cut to 31 characters. GraphXY(a,
    // b, "nm") gives the x unit "nm", an empty y unit and the name "untitled".
    new TGraphWindow(text(4, "untitled"), &x, Picture(second.array), text(2, {}).left(31), text(3, {}).left(31));
}

// The number is the largest count of arguments that the function's Expect lets through. graph and
// graphxy stand here twice with the same function, once for each form of the call, so a change to
// one form's limit concerns both rows.
const TScriptBuiltin kBuiltins[] = {
    {"addcircletograph", 7, AddCircleToGraph,
     "void AddCircleToGraph(image graph, number x, number y, number radius [, number red = 1, number green = 0, "
     "number blue = 0])\n"
     "\tDraws a circle into a graph"},
    {"addcirclestograph", 3, AddCirclesToGraph,
     "void AddCirclesToGraph(image graph, image circles [, image colors])\n"
     "\tDraws many circles into a graph: x, y and radius in each row, and red, green and blue from 0 to 1"},
    {"addgraphtograph", 2, AddGraphToGraph,
     "void AddGraphToGraph(image graph, image data)\n"
     "\tAdds curves to a graph. Where both have the same unit, they keep their own x.\n"
     "\tBeyond the end of a shorter one the image is 0"},
    {"setgraphcolors", 3, SetGraphColors,
     "void SetGraphColors(image graph, image colors)\n"
     "\tSets the colors of the curves: red, green and blue from 0 to 1 in each row"},
    {"graph", 5, Graph, "void Graph(image wave)\n\tPlots the imaginary parts against the real parts"},
    {"graphxy", 5, Graph, "void GraphXY(image wave)\n\tPlots the imaginary parts against the real parts"},
    {"graph", 5, Graph,
     "void Graph(image x, image y [, string unitX [, string unitY [, string windowName]]])\n"
     "\tPlots one image against another"},
    {"graphxy", 5, Graph,
     "void GraphXY(image x, image y [, string unitX [, string unitY [, string windowName]]])\n"
     "\tPlots one image against another"},
};

} // namespace

// The span is a view of a static table, so it stays valid while the program runs.
std::span<const TScriptBuiltin> GraphBuiltins()
{
    return kBuiltins;
}
