-- The menu of the game: settings, and the ways back to the heroes and out of the game. The game goes on behind it, so it tells when a
-- foe strikes the hero there, and when he has fallen.
local Gear = require("ui.gear")
local Keylist = require("ui.keylist")
local entities = require("entities")
local beside = require("ui.panelLayout")
local choices = require("ui.settingControls")
local events = require("events")
local farewell = require("ui.quit")
local figure = require("ui.heroPreview")
local hint = require("hint")
local nameplates = require("play.nameplates")
local routines = require("routines")
local session = require("session")
local target = require("play.target")
local texts = require("texts")
local window = require("window")

-- Seconds after a blow for which it tells of that.
local CALM = 6

-- What only matters among other players: his own pet is always seen. For who plays alone, all else moves up by so much, in units of the
-- design.
local AMONG_OTHERS = { "playersLabel", "players", "playersCount", "showEffects", "showPets" }
local ELSE, HIGHER = { "showNames", "fightLabel", "lock" }, 128

local Menu = window.kind("UI/Windows/menu.prefab")
-- When a foe struck the hero last.
local struck = -CALM

-- "changed" hears whether it lies over the game.
function Menu:opened(changed)
    self:atEnd(function()
        hint.setPaused(false)
        changed(false)
    end)
    hint.setPaused(true)
    changed(true)
    local isLowered = {}
    -- Under one mark for all of them stands what it means.
    local function note(part)
        return function(isAny)
            isLowered[part] = isAny
            self:show("panel/lowered", isLowered.choices or isLowered.sight or false)
        end
    end
    choices.bind(self, "panel/choices", { "music", "effects", "quality", "frames", "fullScreen" }, note("choices"))
    if Kestrun.GlobalConstant.IS_NETWORK then
        choices.bind(self, "panel/sight", { "players", "showEffects", "showPets", "showNames", "lock" }, note("sight"))
        self:countPlayers()
    else
        choices.bind(self, "panel/sight", { "showNames", "lock" }, note("sight"))
        self:leaveOutOthers()
    end
    beside.panel(self)
    beside.figure(self, "figure")
    figure.show(self, "figure")
    self:blur()
    self:run(self.follow)
    self:click("panel/close", self.escape)
    self:click("panel/playOn", self.escape)
    self:click("panel/keys", function() Keylist:open() end)
    self:click("panel/gear", function() Gear:open() end)
    self:click("panel/heroes", session.returnToHeroes)
    self:click("panel/quit", farewell.start)
end

function Menu:countPlayers()
    local players = self:part("panel/sight/players", Engine.Slider)
    local function count(number) self:write("panel/sight/playersCount", ("%d"):format(number)) end
    self:listen(players.Changed, count)
    count(players.Value)
end

function Menu:leaveOutOthers()
    for _, name in ipairs(AMONG_OTHERS) do self:show("panel/sight/" .. name, false) end
    for _, name in ipairs(ELSE) do
        local part = self:part("panel/sight/" .. name)
        part.AnchoredPosition = part.AnchoredPosition + Engine.Vector2(0, HIGHER)
    end
end

-- What lies behind is only a mood.
function Menu:blur()
    local blur = Engine.Camera.Main.SceneObject:AddComponent(Kestrun.Effect.RapidBlurEffect)
    nameplates.setCovered(true)
    self:atEnd(function()
        Engine.EngineObject.Destroy(blur)
        nameplates.setCovered(false)
    end)
end

-- The list of keys or of his gear takes its place.
function Menu:covered() self:show("panel", false) end
function Menu:uncovered() self:show("panel", true) end

-- How the hero fares behind it; an empty text while he is in peace.
local function describe()
    local own = entities.getHero()
    if not own then return "" end
    if entities.isDefeated(own) then return texts.defeat end
    return Engine.Time.RealNow < struck + CALM and texts.struck:format(own.hp or own.hpMax) or ""
end

function Menu:follow()
    local last
    while true do
        local now = describe()
        if now ~= last then self:write("danger", now) end
        last = now
        routines.wait()
    end
end

events.listen(events.DAMAGE, function(hitter, id)
    local foe = entities.all[hitter]
    if id == entities.heroId and foe and target.isFoe(foe) then struck = Engine.Time.RealNow end
end)

Menu.enter = Menu.close
Menu.escape = Menu.close

return Menu
