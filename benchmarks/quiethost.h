#pragma once

#include "core/host.h"

/// Keeps what is written to the log out of the report.
class TQuietHost : public Host {
    void Log(const QString &) override {}
};
