-- The hero's lantern, which floats beside him in the hollow. It is something that he wears, and only there; and there the
-- light that he always carries is bright.
local routines = require("routines")

local ITEM, BRIGHT = 9, 1.5

-- Within a routine.
return function()
    local hero = Kestrun.SceneHelper.GetHeroData()
    local own, worn = hero.coreData.magicalList, {}
    -- Who comes back after a lost connection still has it.
    for at = 0, own and #own - 1 or -1 do
        if own[at] ~= ITEM then worn[#worn + 1] = own[at] end
    end
    worn[#worn + 1] = ITEM
    hero.magicalList = worn
    while not Engine.SceneObject.Find("hero_point_light") do routines.wait() end
    Engine.SceneObject.Find("hero_point_light"):GetComponent(Engine.Light).Intensity = BRIGHT
end
