-- Everybody's name above his head, also that of what lies there to be taken, and what life he has left once he was hurt.
local beings = require("beings")
local caption = require("caption")
local data = require("data")
local design = require("design")
local events = require("events")
local settings = require("settings")
local things = require("play.things")

local wrapper, helper = Kestrun.KxLuaWrapper, Kestrun.KxLuaHelper
-- By these numbers the client knows what hangs there and how.
local PICTURES, STRETCHED = 1, 1
local SKIN = "UI/Skin/skin.png"

-- In units of the design.
local SIZE = 15
local BAR = { width = 58, height = 7, edge = 1.5 }
-- The name stays where it is when the bar comes.
local ABOVE_BAR = 9

local NAMES = {
    [beings.HERO] = Engine.Color(1, 0.95, 0.84, 1),
    [beings.PLAYER] = Engine.Color(0.76, 0.89, 1, 1),
    [beings.NPC] = Engine.Color(1, 0.86, 0.55, 1),
    [beings.PET] = Engine.Color(0.83, 0.93, 0.73, 1),
    [beings.DEPUTY] = Engine.Color(0.76, 0.89, 1, 1),
    [beings.MONSTER] = Engine.Color(1, 0.8, 0.68, 1),
    [beings.DROP] = Engine.Color(1, 0.86, 0.55, 1),
}

-- The names and bars, by whose they are.
local names, bars = {}, {}

local plates = {}

-- Who guards a place has his name and life in the window. What lies there for others only confuses.
local function colorOf(being)
    return not being.isBare and not beings.isGuardian(being) and things.isFree(being) and NAMES[being.kind] or nil
end

-- When frames take too long, only strangers lose theirs: friends, and whom one looks for, keep them.
local function isNamed(being)
    if settings.get("showNames") == 0 then return false end
    return not settings.isLowered("showNames") or being.kind ~= beings.PLAYER or Kestrun.SceneHelper.IsHeroTeamMember(being.id)
end

local function sprite(name)
    return helper.LoadSubResource(SKIN, name, Engine.Sprite)
end

local function write(name, being) caption.write(name, beings.nameOf(being), colorOf(being), SIZE, ABOVE_BAR) end

local function hang(being)
    if not colorOf(being) or being.name == "" then return end
    local name = caption.hang("name", being.id)
    write(name, being)
    wrapper.ShowHudMesh(name, isNamed(being))
    names[being.id] = name
end

local function addBar(being)
    local bar = wrapper.CreateEntityHudMesh("life", being.id, PICTURES, Engine.TextAlign.LowerCenter)
    wrapper.SetHudMeshPixelOffset(bar, 0, 0)
    local scale = design.scale()
    local wide, high, edge = BAR.width * scale, BAR.height * scale, BAR.edge * scale
    wrapper.AddSpriteMeshSprite(bar, sprite("life_track"), STRETCHED, wide, high, 0, 0, 1)
    wrapper.AddSpriteMeshSprite(bar, sprite(being.kind == beings.MONSTER and "life_foe" or "life_friend"), STRETCHED,
        wide - 2 * edge, high - 2 * edge, 0, edge, 1)
    return bar
end

local function showLife(record)
    local being = beings.all[record.id]
    if not being or not colorOf(being) or not being.hp or not being.hpMax then return end
    local isHurt = not beings.isFallen(being) and being.hp < being.hpMax
    if not bars[being.id] then
        if not isHurt then return end
        bars[being.id] = addBar(being)
    end
    wrapper.ShowHudMesh(bars[being.id], isHurt)
    wrapper.SetSpriteFillAmount(bars[being.id], 1, being.hp / being.hpMax)
end

local function forget(id) names[id], bars[id] = nil, nil end

-- Who plays a part in a story is nobody by himself, and nothing hangs above him any more.
function plates.strip(being)
    wrapper.DestroyEntityHudMeshes(being.id)
    forget(being.id)
    being.isBare = true
end

events.listen(events.BEING_CAME, function(id)
    forget(id)
    hang(beings.all[id])
end)
events.listen(events.BEING_WENT, forget)

local function show()
    for id, name in pairs(names) do wrapper.ShowHudMesh(name, isNamed(beings.all[id])) end
    for id in pairs(bars) do showLife({ id = id }) end
end

-- One name, for as long as the player hasn't switched off all of them.
function plates.show(being, isShown)
    if names[being.id] then wrapper.ShowHudMesh(names[being.id], isShown and isNamed(being)) end
end

-- Behind the menu, and in a story, nothing hangs above anybody.
function plates.cover(isCovered)
    local camera = Engine.SceneObject.Find("HudCamera")
    if camera then camera:GetComponent(Engine.Camera).Enabled = not isCovered end
    show()
end

-- The player has switched them on or off, or the client can't bear so many.
events.listen(events.NAMES, show)
-- What others have hung there is theirs.
events.listen(events.RESIZED, function()
    for id, name in pairs(names) do write(name, beings.all[id]) end
    local old = bars
    bars = {}
    for id, bar in pairs(old) do
        wrapper.DestroyHudMesh(bar)
        showLife({ id = id })
    end
end)
events.listen(events.SCENE_CHANGE, function() names, bars = {}, {} end)

local function showRiders(record)
    if not record.driverId then return end
    for _, id in ipairs({ record.id, record.driverId }) do
        if names[id] then write(names[id], beings.all[id]) end
    end
end

for _, kind in ipairs({ data.HERO, data.ENTITY }) do
    data.listen(kind, showLife)
    data.listen(kind, showRiders)
end

return plates
