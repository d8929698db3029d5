#pragma once

namespace zv {

// As ReportRequestError, for a server that answers again, but knows nothing of the session any
// more.
void ReportForgottenSession();

}  // namespace zv
