-- The lantern that floats beside the hero in the hollow. For the client it is something that the hero wears. The hero's
-- own light is brighter there, too.
local place = require("place")
local routines = require("routines")
local server = require("server")

-- The lantern's row in the table "magical_list", and the strength of the light.
local LANTERN, LIGHT_INTENSITY = 9, 1.5
local LIGHT = "hero_point_light"

-- Returns a list of everything that the hero wears, except the lantern.
local function getOtherItems(hero)
    local worn, others = hero.coreData.magicalList, {}
    for index = 0, worn and #worn - 1 or -1 do
        if worn[index] ~= LANTERN then others[#others + 1] = worn[index] end
    end
    return others
end

-- After a lost connection the hero can still have the lantern. This doesn't add a second one.
local function putOn()
    local hero = Kestrun.SceneHelper.GetHeroData()
    local items = getOtherItems(hero)
    items[#items + 1] = LANTERN
    hero.magicalList = items
end

local lantern = {}

-- A routine that gives the hero the lantern.
function lantern.add()
    putOn()
    while not Engine.SceneObject.Find(LIGHT) do routines.wait() end
    Engine.SceneObject.Find(LIGHT):GetComponent(Engine.Light).Intensity = LIGHT_INTENSITY
end

-- Must be called before the hero appears in the next place.
function lantern.remove()
    local hero = Kestrun.SceneHelper.GetHeroData()
    if hero then hero.magicalList = getOtherItems(hero) end
end

-- When the hero gets an item, the server sends everything that the hero wears, without the lantern.
server.listen("Got", function()
    if place.id == place.HOLLOW then putOn() end
end)

return lantern
