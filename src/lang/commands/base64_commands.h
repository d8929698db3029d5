#pragma once

namespace zv {

void InstallBase64Commands();

}  // namespace zv
