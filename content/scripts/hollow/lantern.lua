-- The hero's lantern, which floats beside him in the hollow. It is something that he wears, and only there.
local ITEM = 9

return function()
    local hero = Kestrun.SceneHelper.GetHeroData()
    local own, worn = hero.coreData.magicalList, {}
    -- Who comes back after a lost connection still has it.
    for at = 0, own and #own - 1 or -1 do
        if own[at] ~= ITEM then worn[#worn + 1] = own[at] end
    end
    worn[#worn + 1] = ITEM
    hero.magicalList = worn
end
