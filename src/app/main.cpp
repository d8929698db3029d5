/*
 * Passes the arguments to ApplicationMain and returns its exit status.
 */
#include "app/application_main.h"

int main(int count, char** arguments) { return zv::ApplicationMain(count, arguments); }
