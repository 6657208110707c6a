// Where a connection joins the track of another one of its net, and runs on along that.
#pragma once

#include "zibdb/extents.h"
#include "zibdb/records.h"

/// An edit has made `is` of the connection `was`, whose track the branch joins and follows. Its own
/// last segment gets longer or shorter and meets the new track, if that has room and saves copper.
/// False, and nothing changed, where it joins no track that has moved, or is better off as it is.
bool leadBranchOn(int id, DbConn& branch, const DbConn& was, const DbConn& is, const Extents& area);
