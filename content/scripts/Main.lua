-- The client runs this module first. What it tells the scripts goes on to the modules that asked for it.
local core = Kestrun.KxLuaCore
local events = require("events")
local routines = require("routines")

core.onEvent = events.raise
core.onLoop = routines.step
