/*
 * Holds the member functions that scripts can call on a complex number, as rows of name, code,
 * help text and, for most, the function that does the work. Those functions get the number by
 * reference: reading ones put their answer into ScriptResult, setting ones change the number in
 * place. ComplexMembers wraps the rows with a type name and a heading.
 */
#include "script/members.h"

namespace {

using TComplex = std::complex<double>;

// The number of arguments chooses the direction: none reads the part, otherwise the first is
// stored and further ones are ignored.
void RealPart(TComplex &z, TScriptArguments &arguments)
{
    if (arguments.Count() == 0)
        ScriptResult = z.real();
    else
        z.real(VariableToDouble(arguments[0]));
}

void ImaginaryPart(TComplex &z, TScriptArguments &arguments)
{
    if (arguments.Count() == 0)
        ScriptResult = z.imag();
    else
        z.imag(VariableToDouble(arguments[0]));
}

// "x" and "real" have the same code, as have "y" and "imag", so the code alone doesn't tell which
// name was used. For 3 + 4i modulus gives 5 and modsq 25, as std::norm is already the square. The
// phase lies between −π and π, the angle between −180 and 180.
const TScriptMember<TComplex> kMembers[] = {
    {"set", Code("valu"), "\tvoid set(number x, number y) - Sets the complex number to the x + iy",
     [](TComplex &z, TScriptArguments &arguments) {
         arguments.Expect(2, "wrong number of arguments to complexnumber.set(x,y)");
         // Both arguments are converted before z is assigned, so a conversion that throws leaves
         // the old number.
         z = {VariableToDouble(arguments[0]), VariableToDouble(arguments[1])};
     }},
    {"x", Code("real"),
     "\tnumber x() - Returns the real part of the complex number\n"
     "\t\t\t\t\tvoid x(number) - Sets the real part to number",
     RealPart},
    {"y", Code("imag"),
     "\tnumber y() - Returns the imaginary part of the complex number\n"
     "\t\t\t\t\tvoid y(number) - Sets the imaginary part to number",
     ImaginaryPart},
    {"setx", Code("setx"), "\tnumber x() - Sets the real part of the complex number",
     [](TComplex &z, TScriptArguments &arguments) {
         // Unlike x, which reads when it's called without an argument, this one insists on a
         // value.
         arguments.Expect(1, "wrong number of arguments to complexnumber.setX(value)");
         z.real(VariableToDouble(arguments[0]));
     }},
    {"sety", Code("sety"), "\tnumber y() - Sets the imaginary part of the complex number",
     [](TComplex &z, TScriptArguments &arguments) {
         arguments.Expect(1, "wrong number of arguments to complexnumber.setY(value)");
         z.imag(VariableToDouble(arguments[0]));
     }},
    {"real", Code("real"), "\tnumber real() - Returns the real part of the complex number"},
    {"imag", Code("imag"), "\tnumber imag() - Returns the imaginary part of the complex number"},
    {"modulus", Code("modu"), "\tnumber modulus() - Returns the modulus of the complex number",
     [](TComplex &z, TScriptArguments &) { ScriptResult = std::abs(z); }},
    {"phase", Code("phas"), "\tnumber phase() - Returns the phase of the complex number in radians",
     [](TComplex &z, TScriptArguments &) { ScriptResult = std::arg(z); }},
    {"modsq", Code("mdsq"),
     "\tnumber modsq() - Returns the modulus square (x*x+y*y) of the complex number",
     [](TComplex &z, TScriptArguments &) { ScriptResult = std::norm(z); }},
    {"angle", Code("angl"), "\tnumber angle() - Returns the phase of the complex number in degrees",
     [](TComplex &z, TScriptArguments &) { ScriptResult = std::arg(z) * DegreesPerRadian; }},
    {"conjugate", Code("conj"),
     "\tcomplexnumber conjugate() - Returns the complex conjugate  of the complex number",
     [](TComplex &z, TScriptArguments &) { ScriptResult = std::conj(z); }},
};

} // namespace

const TScriptMembers<TComplex> &ComplexMembers()
{
    // Made at the first call and kept, so the reference stays valid for the whole run of the
    // program.
    static const TScriptMembers<TComplex> members{
        "complexnumber", "Available Complex Number Member Functions:\n", kMembers};
    return members;
}
