-- What lies over the game itself, in every place.
local Question = require("ui.question")
local controls = require("play.controls")
local curtain = require("ui.curtain")
local session = require("session")
local texts = require("texts")
local window = require("window")

local Valley = window.kind("UI/Windows/valley.prefab")

-- Metres ahead of the camera to the middle of what the player sees, and how many sixteen metres around it are needed.
local AHEAD, AROUND = 20, 2

function Valley:opened()
    curtain.open()
    Kestrun.KxLuaWrapper.SetChunkLoadParams(Engine.Camera.Main.Transform, AHEAD, AROUND)
    self:click("heroes", self.escape)
end

function Valley:hearKeys()
    if Engine.Input.GetKeyDown(Engine.Key.Escape) then self:escape() else controls.step() end
end

Valley.covered = controls.release

function Valley:escape()
    Question:open(texts.toHeroes, { yes = texts.toHeroesYes, no = texts.stay, confirmed = session.toHeroes })
end

return Valley
