-- A message that passes by itself. The next one takes its place.
local routines = require("routines")
local window = require("window")

local SECONDS = 3

local Hint = window.kind("UI/Windows/hint.prefab")
-- The keys stay with the window below.
Hint.layer = "Hints"

local hint = {}
local shown

function Hint:opened(text)
    self:write("panel/text", text)
    self:run(function()
        routines.wait(SECONDS)
        self:close()
    end)
end

function hint.show(text)
    if shown then shown:close() end
    shown = Hint:open(text)
end

return hint
