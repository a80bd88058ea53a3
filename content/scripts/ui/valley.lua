-- What lies over the game itself, in every place.
local Question = require("ui.question")
local session = require("session")
local texts = require("texts")
local window = require("window")

local Valley = window.kind("UI/Windows/valley.prefab")

function Valley:opened()
    self:click("heroes", self.escape)
end

function Valley:escape()
    Question:open(texts.toHeroes, { yes = texts.toHeroesYes, no = texts.stay, confirmed = session.toHeroes })
end

return Valley
