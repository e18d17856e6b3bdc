#pragma once
// Finds out which address of a server responds. Often one of them is dead, mostly the IPv6 address. The HTTP library
// tries them in turn, but one that stays silent uses up the time of the whole request.

#include <functional>
#include <string>

// Returns the first address that accepts a connection. Returns an empty text when the library may use the name: there
// is only one address, none responds, or the one that responds always comes first. Calls `whileWaiting` every 50 ms,
// which may throw to leave.
std::string FindRespondingAddress(const std::string& host, int port, const std::function<void()>& whileWaiting);
