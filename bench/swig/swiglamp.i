%module swiglamp
%{
#include "bench/swig/lamp.h"
%}
%include "lamp.h"
