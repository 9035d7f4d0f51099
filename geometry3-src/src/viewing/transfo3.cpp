// A projective transformation of space, such as the one by which a view looks at the figure.

#include "zyvde-class.h"
#include "zyvde-geometry3.h"

using namespace names;

namespace de {

namespace {

struct Transfo {
    Transfo3 handle;
};

// The kernel's answers: 0, or -1 on failure.
int getMatrix(const Transfo& rep, double (&matrix)[16])
{
    return mk().MKGetTransfoDoubleMatrix3(rep.handle, matrix);
}

// Who changes the matrix tells the observers, since views change several at once.
int setMatrix(Transfo& rep, const double (&matrix)[16])
{
    return mk().MKSetTransfoDoubleMatrix3(matrix, rep.handle);
}

int getHandle(const Transfo& rep, sMKTransfo3*& handle)
{
    handle = rep.handle;
    return 0;
}

const Class<Transfo> transfo3_class{
    .id = transfo3,
    .stored = {{value, field<&Transfo::handle>, Value}},
    .messages = {{get_mk_handle, getHandle},
                 {get_transfo3_double_value, getMatrix},
                 {set_transfo3_double_value, setMatrix}},
};

} // namespace

DE_REGISTRATION(Transfo3, transfo3_class)

} // namespace de
