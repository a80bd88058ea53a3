-- The menu of the game, with settings, the hero, and the ways back to the list of heroes and out of the game. The game continues behind
-- it, so the menu tells when a foe attacks the hero, and when the hero is defeated.
local Gear = require("ui.gear")
local Keylist = require("ui.keylist")
local entities = require("entities")
local events = require("events")
local heroPreview = require("ui.heroPreview")
local hint = require("hint")
local panelLayout = require("ui.panelLayout")
local nameplates = require("play.nameplates")
local quit = require("ui.quit")
local routines = require("routines")
local session = require("session")
local settingControls = require("ui.settingControls")
local target = require("play.target")
local texts = require("texts")
local window = require("window")

-- The menu tells of an attack for this many seconds.
local ATTACK_TIME = 6

-- The parts of the menu that only matter if there are other players. In single-player mode they are hidden, and the parts below them move
-- up by a distance in design units.
local MULTIPLAYER_PARTS = { "playersLabel", "players", "playersCount", "showEffects", "showPets" }
local PARTS_BELOW, MOVE_UP = { "showNames", "fightLabel", "lock" }, 128

local Menu = window.kind("UI/Windows/menu.prefab")
local lastAttackTime = -ATTACK_TIME

-- "onChange" is called with true now, and with false when the menu closes.
function Menu:onOpened(onChange)
    self:onClose(function()
        hint.setPaused(false)
        onChange(false)
    end)
    hint.setPaused(true)
    onChange(true)

    self:createSettings()
    panelLayout.placePanel(self)
    panelLayout.placeHero(self, "figure")
    heroPreview.show(self, "figure")
    self:blur()
    self:run(self.updateWarning)
    self:onClick("panel/close", self.escape)
    self:onClick("panel/playOn", self.escape)
    self:onClick("panel/keys", function() Keylist:open() end)
    self:onClick("panel/gear", function() Gear:open() end)
    self:onClick("panel/heroes", session.returnToHeroes)
    self:onClick("panel/quit", quit.start)
end

function Menu:createSettings()
    -- If the client has reduced a setting of one of the two groups, a note explains the mark at its name.
    local haveLowered = {}
    local function updateNote(group)
        return function(hasLowered)
            haveLowered[group] = hasLowered
            self:setVisible("panel/lowered", haveLowered.choices or haveLowered.sight or false)
        end
    end
    settingControls.bind(self, "panel/choices", { "music", "effects", "quality", "frames", "fullScreen" }, updateNote("choices"))
    if Kestrun.GlobalConstant.IS_NETWORK then
        local names = { "players", "showEffects", "showPets", "showNames", "lock" }
        settingControls.bind(self, "panel/sight", names, updateNote("sight"))
        self:showPlayerCount()
    else
        settingControls.bind(self, "panel/sight", { "showNames", "lock" }, updateNote("sight"))
        self:hideMultiplayerParts()
    end
end

-- Shows the number of players beside its slider.
function Menu:showPlayerCount()
    local slider = self:getPart("panel/sight/players", Engine.Slider)
    local function update(count) self:setText("panel/sight/playersCount", ("%d"):format(count)) end
    self:listen(slider.Changed, update)
    update(slider.Value)
end

function Menu:hideMultiplayerParts()
    for _, name in ipairs(MULTIPLAYER_PARTS) do self:setVisible("panel/sight/" .. name, false) end
    for _, name in ipairs(PARTS_BELOW) do
        local part = self:getPart("panel/sight/" .. name)
        part.AnchoredPosition = part.AnchoredPosition + Engine.Vector2(0, MOVE_UP)
    end
end

-- Blurs the world behind the menu, and hides the names there.
function Menu:blur()
    local blur = Engine.Camera.Main.SceneObject:AddComponent(Kestrun.Effect.RapidBlurEffect)
    nameplates.setCovered(true)
    self:onClose(function()
        Engine.EngineObject.Destroy(blur)
        nameplates.setCovered(false)
    end)
end

-- The list of keys and the hero's gear take the place of the panel.
function Menu:onCovered() self:setVisible("panel", false) end
function Menu:onUncovered() self:setVisible("panel", true) end

-- Returns what the player must know about the hero, or an empty text if it isn't in danger.
local function getWarning()
    local hero = entities.getHero()
    if not hero then return "" end
    if entities.isDefeated(hero) then return texts.defeat end
    local isUnderAttack = Engine.Time.RealNow < lastAttackTime + ATTACK_TIME
    return isUnderAttack and texts.underAttack:format(hero.hp or hero.hpMax) or ""
end

function Menu:updateWarning()
    local shownText
    while true do
        local text = getWarning()
        if text ~= shownText then self:setText("danger", text) end
        shownText = text
        routines.wait()
    end
end

events.listen(events.DAMAGE, function(attackerId, id)
    local attacker = entities.all[attackerId]
    if id == entities.heroId and attacker and target.isFoe(attacker) then lastAttackTime = Engine.Time.RealNow end
end)

Menu.enter = Menu.close
Menu.escape = Menu.close

return Menu
