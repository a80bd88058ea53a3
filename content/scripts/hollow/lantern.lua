-- The hero's lantern, which floats beside him in the hollow. It is something that he wears, and only there.
local ITEM = 9

return function()
    local hero = Kestrun.SceneHelper.GetHeroData()
    local own, worn = hero.coreData.magicalList, {}
    for at = 0, own and #own - 1 or -1 do worn[#worn + 1] = own[at] end
    worn[#worn + 1] = ITEM
    hero.magicalList = worn
end
