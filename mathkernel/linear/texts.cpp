/*
 * Keeps one notation, (edge,t), for writing curve parameters and for reading them back.
 */
#include "linear/systems.h"
#include <ostream>

namespace mk {

void serialize(std::wostream& out, const CurveParameter& parameter)
{
    out << L'(' << parameter.edge << L',';
    serialize(out, parameter.t);
    out << L')';
}

bool parse(TextReader& reader, CurveParameter& parameter)
{
    // Read into a local first: a text that breaks off halfway leaves the caller's parameter
    // untouched.
    CurveParameter read;
    if (!reader.character(L'(') || !reader.integer(read.edge) || !reader.character(L',') || !reader.number(read.t) ||
        !reader.character(L')'))
        return false;
    parameter = read;
    return true;
}

} // namespace mk
