#include <cstdio>
#include "first_visit.h"
int main(int, char** v) { for (auto& p : site_maker::playFirstVisit(v[1])) { std::puts("----"); for (auto& n : p) std::puts(n.c_str()); } }
