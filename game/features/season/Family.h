#pragma once

// Four weeks in which won levels lead from gift to gift. Read this first.
//
//   pass/            points, stages, the free side and that of the golden ticket, and what waits at the end
//
// A season is a schedule and a bundle: the next one needs pictures and colours only (LIKE.txt in its bundle names the one whose
// views it takes). Its stages are a RewardTrack over the player's own record.
